#include "core/network/logFailure.h"
#include "core/text/paragraphs.h"
#include "online/service/CobaltMeadows.h"
#include "online/sync/rules/measuredWorkout.h"
#include "online/sync/rules/mergeNotes.h"
#include "online/sync/rules/mergeValues.h"
#include "online/sync/rules/serviceRecord.h"
#include "online/sync/WorkoutSync.h"

namespace {

// What is kept of a PUT until it is answered: only what it changes. The rest is the service's own, and its
// being there proves nothing.
std::string unconfirmedText(const PKJson& body, const PKJson& noteEdits, const PKJsonMember& record)
{
    PKJson changes = changesOf(body, record);
    changes.member("workoutId").setInt(workoutIdOf(record)); // tells it from a POST
    changes.member("workoutComments").assignValue(noteEdits);
    return changes.stringify();
}

// Finds what has reached the service although its request failed: that is ours, not a change of the
// service's.
void settleUnconfirmed(PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes, const PKJsonMember& record)
{
    const std::string text = std::exchange(fields.serviceSnapshot.unconfirmed, {});
    if (PKJson sent; !text.empty() && sent.parse(text)) {
        confirmValues(fields.serviceSnapshot, sent, record);
        confirmNoteEdits(notes, sent.lookupMember("workoutComments"), record);
    }
}

// What both sides make together. The body of the PUT is the record with what it lacks.
struct Merged {
    PKJson body;
    PKJson noteEdits;
    std::string log;
    bool hasNews = false; // for the service
};

// Keeps paragraphs written on the service, on a phone for instance, below ours: our text never gets them
// through a login that may only upload.
void keepTheirParagraphs(PKJson& body, const PKJsonMember& record, const PKServiceSnapshot& snapshot)
{
    for (const auto& [name, known] : { std::pair("description", &PKServiceSnapshot::description),
             { "coachComments", &PKServiceSnapshot::coachComments } }) {
        const std::string ours = body.lookupMember(name).stringValue(),
                          theirs = record.lookupMember(name).stringValue();
        if (ours != theirs)
            body.member(name).setString(
                joinParagraphs(ours, paragraphsNotIn({ ours, snapshot.*known }, theirs)));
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

// The detail data is null when the workout knows the service's totals already.
Merged mergeRecord(const ValueMerge& merge, const PKJson* detailData, PKWorkoutFields& fields,
    std::vector<PKWorkoutNote>& notes)
{
    Merged merged;
    merged.body = PKJson(merge.record);
    PKServiceSnapshot& snapshot = fields.serviceSnapshot;
    if (!merge.measured.hasSamples)
        snapshot.totals = {};
    else if (detailData)
        takeServiceTotals(
            snapshot, detailData->lookupMember("totalStats"), merge.record, merge.measured.totals.duration);
    merged.log = mergeValues(merge, fields, merged.body)
        + formatString("[SYNC]                Syncing notes for workoutId %d (%s)\n",
            workoutIdOf(merge.record), workoutTitle(fields));
    const NoteMerge noteMerge = mergeNotes(notes, fields.start, merge.permissions, merged.body);
    merged.log += noteMerge.log;
    merged.noteEdits = noteMerge.edits;
    merged.hasNews = merge.permissions.upload && !merged.body.equals(merge.record);
    if (merged.hasNews) {
        snapshot.unconfirmed = unconfirmedText(merged.body, merged.noteEdits, merge.record);
        if (!merge.permissions.download) // after the line above: the snapshot is to learn only our own text
            keepTheirParagraphs(merged.body, merge.record, snapshot);
    } else
        merged.log += takeModificationStamp(snapshot, merge.record);
    return merged;
}

} // namespace

// Brings a workout and its record together. What has come down is saved even when a later step fails.
bool WorkoutSync::syncWorkout(
    PKWorkoutDocument& workout, const PKJsonMember& listed, ServiceVersion serviceVersion, std::string& error)
{
    _app.log("[SYNC]        Syncing workoutId %d (%s)", workoutIdOf(listed), workout.documentTitle());
    PKJson record(listed);
    const std::string unconfirmed = workout.fields().serviceSnapshot.unconfirmed;
    constexpr int mostAttempts = 3;
    Outcome outcome = Outcome::Overtaken;
    for (int attempt = 0; attempt < mostAttempts && outcome == Outcome::Overtaken; ++attempt) {
        editWorkout(workout, [&](PKWorkoutFields& fields, auto& notes) {
            fields.serviceSnapshot.unconfirmed = unconfirmed;
            settleUnconfirmed(fields, notes, record);
        });
        // The samples come before the values: with these the record gets a new stamp, which would hide a new
        // file.
        outcome = syncSensorData(workout, record, std::move(serviceVersion), error)
            ? syncWorkoutMetaData(workout, record, error)
            : Outcome::Failed;
    }
    if (outcome == Outcome::Overtaken) {
        error = "It keeps changing on CobaltMeadows.";
        _troubles.leaveUnfinished(error);
    }
    return saveChanges(workout, error) && outcome == Outcome::Synced;
}

// With news for the service, fetches the record once more, and only then decides which way each value goes.
WorkoutSync::Outcome WorkoutSync::syncWorkoutMetaData(
    PKWorkoutDocument& workout, PKJson& record, std::string& error)
{
    const int id = workoutIdOf(record);
    _app.log("[SYNC]            Syncing metadata for workoutId %d (%s)", id, workout.documentTitle());
    const MeasuredWorkout measured = measureWorkout(workout);
    PKJson detailData;
    const bool needsTotals
        = measured.hasSamples && workout.fields().serviceSnapshot.totals == PKWorkoutTotals();
    if (needsTotals && !_client.getWorkoutDetailData(_athleteId, id, detailData, error)) {
        logFailure(error, "[SYNC]                ERROR: Unable to download detail data: %s", error);
        if (_client.wasOutage())
            return Outcome::Failed;
    }

    const std::string path = workout.relativePath();
    Merged merged;
    bool isChanged = false;
    for (bool isFresh = false;; isFresh = true) {
        isChanged = editWorkout(workout, [&](PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes) {
            PKWorkoutFields newFields = fields;
            std::vector<PKWorkoutNote> newNotes = notes;
            merged = mergeRecord({ record, measured, _permissions, path },
                needsTotals ? &detailData : nullptr, newFields, newNotes);
            if (merged.hasNews && !isFresh)
                return;
            fields = std::move(newFields);
            notes = std::move(newNotes);
        });
        if (isFresh || !merged.hasNews)
            break;
        if (const Outcome outcome = fetchAgain(record, error); outcome != Outcome::Synced)
            return outcome;
    }
    _app.logText(merged.log);
    if (isChanged)
        workout.fastUpdateDocument();
    return !merged.hasNews
            || (saveChanges(workout, error) && putWorkout(workout, merged.body, merged.noteEdits, error))
        ? Outcome::Synced
        : Outcome::Failed;
}

// Called before a PUT, which would undo what somebody has changed there meanwhile.
WorkoutSync::Outcome WorkoutSync::fetchAgain(PKJson& record, std::string& error)
{
    PKJson now;
    if (!_client.getWorkout(_athleteId, workoutIdOf(record), now, error)) {
        noteRefusalToShow(record, error);
        return Outcome::Failed;
    }
    if (isBareAnswer(now))
        return Outcome::Synced;
    const std::string before = lastModificationOf(std::exchange(record, now));
    return before == lastModificationOf(record) ? Outcome::Synced : Outcome::Overtaken;
}

bool WorkoutSync::putWorkout(
    PKWorkoutDocument& workout, const PKJson& body, const PKJson& noteEdits, std::string& error)
{
    const int id = workoutIdOf(body);
    PKJson answer;
    if (!_client.putWorkout(_athleteId, body, answer, error)) {
        _troubles.noteRefusal(workout, error);
        return false;
    }
    _app.log("[SYNC]                Put workoutId %d (%s) to CobaltMeadows.", id,
        workout.startDateTime().longDateTimeString());
    if (std::string ignored; !fetchIfBare(id, answer, ignored))
        answer = body;
    // Only the snapshot learns from the answer. The workout's own values stay, as the user may have gone on
    // typing.
    editWorkout(workout, [&](PKWorkoutFields& fields, auto& notes) {
        if (_permissions.download)
            refillSnapshot(fields.serviceSnapshot, answer);
        else {
            // Takes only what was sent. If the snapshot also had the service's own changes, our older values
            // would look like new edits.
            settleUnconfirmed(fields, notes, answer);
            takeModificationStamp(fields.serviceSnapshot, answer);
        }
        confirmNoteEdits(notes, noteEdits, body);
        pairNewNotes(notes, answer);
    });
    return true;
}

// Fetches the record when the answer only acknowledges: taken for a record, that would be empty throughout.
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
