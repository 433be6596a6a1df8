#include "online/service/CobaltMeadows.h"
#include "online/sync/rules/measuredWorkout.h"
#include "online/sync/rules/mergeNotes.h"
#include "online/sync/rules/mergeValues.h"
#include "online/sync/rules/serviceRecord.h"
#include "online/sync/WorkoutSync.h"

namespace {

// What is kept of a PUT until it is answered. Of the comments only those that it changes: the others are the
// service's own, and their being there proves nothing.
std::string unconfirmedText(PKJson body, const PKJson& noteEdits)
{
    body.member("workoutComments").assignValue(noteEdits);
    return body.stringify();
}

// A request that failed may have arrived. What it brought there is ours, not a change of the service's.
void settleUnconfirmed(PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes, const PKJsonMember& record)
{
    const std::string text = std::exchange(fields.serviceSnapshot.unconfirmed, {});
    if (PKJson sent; !text.empty() && sent.parse(text)) {
        confirmValues(fields.serviceSnapshot, sent, record);
        confirmNoteEdits(notes, sent.lookupMember("workoutComments"), record);
    }
}

std::string takeModificationStamp(PKServiceSnapshot& snapshot, const PKJsonMember& record)
{
    const std::string stamp = lastModificationOf(record);
    const std::string before = std::exchange(snapshot.lastModification, stamp);
    return before == stamp
        ? ""
        : formatString("[SYNC]                Changing lastModified from %s to %s\n", before, stamp);
}

} // namespace

// Whatever has come down stays and is saved, also when it fails on the way.
bool WorkoutSync::syncWorkout(
    PKWorkoutDocument& workout, const PKJsonMember& listed, ServiceVersion serviceVersion, std::string& error)
{
    _app.log("[SYNC]        Syncing workoutId %d (%s)", workoutIdOf(listed), workout.documentTitle());
    PKJson record(listed);
    editWorkout(
        workout, [&](PKWorkoutFields& fields, auto& notes) { settleUnconfirmed(fields, notes, record); });
    const bool isSynced = syncSensorData(workout, record, std::move(serviceVersion), error)
        && syncWorkoutMetaData(workout, record, error);
    return saveChanges(workout, error) && isSynced;
}

bool WorkoutSync::syncWorkoutMetaData(PKWorkoutDocument& workout, const PKJson& record, std::string& error)
{
    const int id = workoutIdOf(record);
    const std::string title = workout.documentTitle();
    _app.log("[SYNC]            Syncing metadata for workoutId %d (%s)", id, title);
    const MeasuredWorkout measured = measureWorkout(workout);
    PKJson detailData;
    if (measured.hasSamples && workout.fields().serviceSnapshot.totals == PKWorkoutTotals()
        && !_client.getWorkoutDetailData(_athleteId, id, detailData, error)) {
        _app.log("[SYNC]                ERROR: Unable to download detail data: %s", error);
        return false;
    }

    const std::string sportBefore = workout.sportType(), path = workout.relativePath();
    PKJson body(record);
    NoteMerge noteMerge;
    std::string log;
    bool hasNews = false; // for the service
    const bool isChanged = editWorkout(workout, [&](PKWorkoutFields& fields, auto& notes) {
        PKServiceSnapshot& snapshot = fields.serviceSnapshot;
        if (measured.hasSamples)
            takeServiceTotals(
                snapshot, detailData.lookupMember("totalStats"), record, measured.totals.duration);
        else
            snapshot.totals = {};
        log = mergeValues({ record, measured, _permissions, path }, fields, body);
        noteMerge = mergeNotes(notes, fields.start, _permissions, body);
        log += formatString("[SYNC]                Syncing notes for workoutId %d (%s)\n", id, title)
            + noteMerge.log;
        hasNews = _permissions.upload && !body.equals(record);
        if (hasNews)
            snapshot.unconfirmed = unconfirmedText(body, noteMerge.edits);
        else
            log += takeModificationStamp(snapshot, record);
    });
    _app.logText(log);
    if (isChanged && (!measured.hasSamples || workout.sportType() != sportBefore))
        workout.fastUpdateDocument();
    return !hasNews || (saveChanges(workout, error) && putWorkout(workout, body, noteMerge.edits, error));
}

bool WorkoutSync::putWorkout(
    PKWorkoutDocument& workout, const PKJson& body, const PKJson& noteEdits, std::string& error)
{
    const int id = workoutIdOf(body);
    PKJson answer;
    if (!_client.putWorkout(_athleteId, body, answer, error))
        return false;
    _app.log("[SYNC]                Put workoutId %d (%s) to CobaltMeadows.", id,
        workout.startDateTime().longDateTimeString());
    if (std::string ignored; !fetchIfBare(id, answer, ignored))
        answer = body;
    // The values themselves stay as they are: the user may have gone on typing.
    editWorkout(workout, [&](PKWorkoutFields& fields, auto& notes) {
        refillSnapshot(fields.serviceSnapshot, answer);
        confirmNoteEdits(notes, noteEdits, body);
        pairNewNotes(notes, answer);
    });
    return true;
}

// Taken for a record, an answer that only acknowledges would be one with everything emptied.
bool WorkoutSync::fetchIfBare(int workoutId, PKJson& answer, std::string& error)
{
    if (!isBareAnswer(answer))
        return true;
    if (!_client.getWorkout(_athleteId, workoutId, answer, error))
        return false;
    if (isBareAnswer(answer))
        error = noResponseMessage;
    return !isBareAnswer(answer);
}
