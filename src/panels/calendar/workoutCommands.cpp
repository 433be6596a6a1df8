/*
 * Adds, moves and copies an athlete's workouts by working on their documents. New workouts and
 * copies start as a new document from the athlete, are filled in and end in saveAndClose, whose
 * empty path means failure with a reason in the error. A move changes the start of the existing
 * document instead. A copy takes one of two ways: a finished workout copied to a later day becomes
 * a plan, anything else is duplicated through its written form.
 */
#include "panels/calendar/workoutCommands.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "workout/newWorkoutTitle.h"
#include "workout/serviceLink.h"

namespace {

std::string_view sportForNewWorkout(const PKAthleteDocument& athlete)
{
    // The order decides: an athlete who both runs and swims gets a run. If none is in use, it is a
    // road ride.
    for (const std::string_view sport :
        { Sport::roadBike, Sport::mountainBike, Sport::run, Sport::swim, Sport::row, Sport::xCSki }) {
        if (athlete.isSportTypeInUse(sport))
            return sport;
    }
    return Sport::roadBike;
}

OpenedDocument<PKWorkoutDocument> openWorkoutOf(const PKAthleteDocument& athlete, std::string_view path)
{
    return OpenedDocument<PKWorkoutDocument>(PKApp::current()->joinPath(athlete.folderPath(), path));
}

// The document is closed afterwards, also when the save fails.
std::string saveAndClose(PKWorkoutDocument& workout, std::string& error)
{
    workout.setModified(true);
    workout.fastUpdateDocument();
    std::string handle;
    // The handle has two uses: after a failure it holds the reason, after a success it is what
    // closeDocument needs.
    if (!workout.saveDocumentAsNew(handle)) {
        error = handle;
        workout.discardDocument();
        return {};
    }
    // Read before closing, as the document may not outlive closeDocument.
    const std::string path = workout.relativePath();
    workout.closeDocument(handle);
    return path;
}

// With the original's ids, deleting the copy would delete the original on the service.
bool forgetService(PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes)
{
    unlinkFromService(fields, notes);
    return true;
}

// What a finished workout asks of her when she is to do it again: what was planned for it, else what she did.
PKWorkoutTotals totalsToRepeat(const PKWorkoutCacheItem& done)
{
    // One planned value is enough to choose the plan. If just a duration was planned, the copy
    // asks for that duration and leaves out the stress that was reached.
    if (done.fields.planned != PKWorkoutTotals())
        return done.fields.planned;
    return { .stress = done.metricValue(Metric::tss),
        .duration = done.metricValue(Metric::duration),
        .distance = done.metricValue(Metric::distance),
        .work = done.metricValue(Metric::work) };
}

bool planAgain(
    PKAthleteDocument& athlete, const PKWorkoutCacheItem& done, const PKDate& day, std::string& error)
{
    PKWorkoutDocument& plan = *athlete.newWorkoutDocument({ day, done.fields.start.time });
    // Only these texts and the totals go into the plan; the recorded data stays with the finished
    // workout.
    plan.editFields([&](PKWorkoutFields& fields) {
        for (const auto text : { &PKWorkoutFields::title, &PKWorkoutFields::sport, &PKWorkoutFields::subsport,
                 &PKWorkoutFields::code, &PKWorkoutFields::description })
            fields.*text = done.fields.*text;
        fields.planned = totalsToRepeat(done);
    });
    return !saveAndClose(plan, error).empty();
}

} // namespace

std::string addWorkoutOnDay(PKAthleteDocument& athlete, const PKDate& day, std::string& error)
{
    PKWorkoutDocument& workout = *athlete.newWorkoutDocument({ day, {} });
    workout.setSportType(sportForNewWorkout(athlete));
    workout.setTitle(newWorkoutTitle);
    return saveAndClose(workout, error);
}

bool moveWorkoutToDay(
    PKAthleteDocument& athlete, std::string_view path, const PKDate& day, std::string& error)
{
    const auto workout = openWorkoutOf(athlete, path);
    if (!workout) {
        error = workout.error();
        return false;
    }
    workout->setStartDateTime({ day, workout->startDateTime().time });
    workout->startUpdateDocument();
    return true;
}

bool copyWorkoutToDay(
    PKAthleteDocument& athlete, std::string_view path, const PKDate& day, std::string& error)
{
    const auto listed = athlete.findWorkoutByPath(path);
    // Today itself does not count as later, so a finished workout copied to today keeps its data.
    if (listed && listed->hasWorkoutData && day > PKDate::today())
        return planAgain(athlete, *listed, day, error);
    const auto source = openWorkoutOf(athlete, path);
    PKMemoryWriter writer;
    if (!source || !source->writeDocument(writer)) {
        error = source.error();
        return false;
    }
    const PKDateTime start(day, source->startDateTime().time);
    PKWorkoutDocument& copy = *athlete.newWorkoutDocument(start);
    PKMemoryReader reader(writer.bytes());
    // The new document exists by now, so a failed load has to discard it.
    if (!copy.loadDocument(reader, workoutExtension, error)) {
        copy.discardDocument();
        return false;
    }
    copy.setStartDateTime(start); // loading has put the source's back
    copy.editFieldsAndNotes(forgetService);
    return !saveAndClose(copy, error).empty();
}
