#include "import/intake/duplicates.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/unreadableWorkouts.h"
#include "core/documents/OpenedDocument.h"
#include "core/text/paragraphs.h"
#include "core/units/conversions.h"
#include "import/intake/Recording.h"
#include "workout/workoutFileNames.h"

#include <algorithm>

namespace {

double duration(const PKWorkoutDocument& workout)
{
    const double recorded = workout.recordedLength();
    return isMissingValue(recorded) ? workout.completedTotals().duration : recorded;
}

// What she calls a workout that she has typed in: its title or, in those of the older products, its
// description. A title made of the date does not count, as that may have been corrected since.
std::string titleWithoutDate(const PKWorkoutDocument& workout)
{
    PKWorkoutFields fields = workout.fields();
    fields.start = {};
    return workoutTitle(fields);
}

// Whether a workout was planned for that minute. Its file keeps the name of its first start, whenever she has
// done it since. One that she made herself may have got its day later, so an open plan's own start counts,
// too.
bool wasPlannedFor(const PKDateTime& start, const PKWorkoutDocument& workout)
{
    const auto isSameMinute = [minute = start.millisecondsSinceStart() / 60000](const PKDateTime& other) {
        return other.millisecondsSinceStart() / 60000 == minute;
    };
    std::string owner;
    PKDateTime named;
    return (parseWorkoutFileName(workout.fileName(), owner, named) && isSameMinute(named))
        || (workout.isPlan() && isSameMinute(workout.startDateTime()));
}

std::string textsOf(const PKWorkoutDocument& workout)
{
    std::string texts = workout.description();
    for (const PKWorkoutNote& note : workout.notes())
        texts = joinParagraphs(texts, note.text());
    return texts;
}

// Whether all numbers of a plan stand in the other. The online service may have rounded those of either.
bool hasNumbersOf(const PKWorkoutTotals& plan, const PKWorkoutTotals& other)
{
    constexpr std::pair<double PKWorkoutTotals::*, Exponent> steps[]
        = { { &PKWorkoutTotals::stress, Exponent(0) }, { &PKWorkoutTotals::duration, Exponent(0) },
              { &PKWorkoutTotals::distance, Exponent(-1) }, { &PKWorkoutTotals::work, Exponent(3) } };
    return std::ranges::all_of(steps, [&](const auto& total) {
        const auto& [value, step] = total;
        const double ours = plan.*value, theirs = other.*value;
        return isMissingValue(ours) || nearlyEqual(ours, theirs)
            || nearlyEqual(roundToDecimals(step, ours), theirs)
            || nearlyEqual(ours, roundToDecimals(step, theirs));
    });
}

// Whether the known workout is that plan, open or done: it says all that the plan says, and what she has
// added since. A plan that her coach has changed is another one.
bool isPlanOf(const PKWorkoutDocument& known, const PKWorkoutDocument& plan)
{
    return wasPlannedFor(plan.startDateTime(), known) && plan.sportType() == known.sportType()
        && (plan.title().empty() || plan.title() == known.title())
        && hasNumbersOf(plan.plannedTotals(), known.plannedTotals())
        && paragraphsNotIn({ textsOf(known) }, textsOf(plan)).empty();
}

bool areOfOneFile(const PKWorkoutDocument& a, const PKWorkoutDocument& b)
{
    const std::string bytes = a.originalFileData().value_or("");
    return !bytes.empty() && bytes == b.originalFileData();
}

bool areSameWorkout(const PKWorkoutDocument& workout, const Recording& recording,
    const PKWorkoutDocument& known, const Recording& knownRecording)
{
    if (const auto areSame = haveSameSamples(recording, knownRecording))
        return *areSame;
    if (areOfOneFile(workout, known)) // whatever its owner, or an earlier version, has made of it
        return true;
    if (workout.isPlan())
        return isPlanOf(known, workout);
    if (known.isPlan())
        return false;
    const bool isSameStart = recording.start() == knownRecording.start()
        || recording.recordedStart() == knownRecording.recordedStart();
    // Titles tell apart the workouts of a day that were typed in: they begin at the same time until somebody
    // sets one.
    const bool hasOtherTitle = !workout.isRecording() && titleWithoutDate(workout) != titleWithoutDate(known);
    return !recording.isMeasured() && !knownRecording.isMeasured() && isSameStart
        && workout.sportType() == known.sportType() && duration(workout) == duration(known) && !hasOtherTitle;
}

// By how many seconds the known recording is shorter.
double missingPart(const Recording& recording, const Recording& known)
{
    constexpr double leastShare = 0.05; // some programs leave out a pause at the end
    const double whole = recording.length(), part = known.length();
    return !isMissingValue(whole) && whole - part > whole * leastShare ? whole - part : 0;
}

} // namespace

DuplicateTest findDuplicate(PKAthleteDocument& athlete, const PKWorkoutDocument& workout,
    const PKThread& thread, KnownWorkout& known, std::string& error)
{
    error.clear();
    const Milliseconds start = workout.startDateTime().millisecondsSinceStart();
    const auto isNear = [](Milliseconds start, const PKDateTime& other) {
        return std::abs(start - other.millisecondsSinceStart()) < millisecondsPerDay;
    };
    // A file's name keeps the start that the device told, whatever its owner has made of it since. Most names
    // are of other days, and need not be read.
    std::vector<std::string> days;
    for (const int offset : { -1, 0, 1 }) {
        const PKDate day = workout.startDateTime().date + offset;
        days.push_back(formatString("_%04u_%02u_%02u_", day.year(), day.month(), day.day()));
    }
    const Milliseconds startMinute = start - start % 60000; // names tell no seconds
    const auto isNamedNear = [&](std::string_view path) {
        std::string owner;
        PKDateTime named;
        return std::ranges::any_of(days, [path](const auto& day) { return path.find(day) != path.npos; })
            && parseWorkoutFileName(path, owner, named) && isNear(startMinute, named);
    };
    std::vector<std::string> damaged; // by path below her folder
    std::optional<Recording> recording; // decoded once there is something to compare it with
    for (const auto& listed : athlete.workouts()) {
        if (!isNear(start, listed->fields.start) && !isNamedNear(listed->path))
            continue;
        if (thread.shouldQuit())
            return DuplicateTest::Interrupted;
        const std::string path = PKApp::current()->joinPath(athlete.folderPath(), listed->path);
        const OpenedDocument<PKWorkoutDocument> candidate(path);
        if (!candidate) {
            PKApp::current()->log("[SYNC]    ERROR OPENING WORKOUT %s (%s)", path, candidate.error());
            if (listed->fields.start != workout.startDateTime() || PKApp::current()->isMissing(path))
                tellOfUnreadableWorkouts({ path });
            else if (isDamagedWorkout(path))
                damaged.push_back(listed->path);
            else
                error = candidate.error();
            continue;
        }
        if (!recording)
            recording.emplace(workout);
        const Recording other(*candidate);
        if (!areSameWorkout(workout, *recording, *candidate, other))
            continue;
        known = { path, missingPart(*recording, other) };
        return DuplicateTest::Duplicate;
    }
    if (!error.empty())
        return DuplicateTest::Failed;
    for (const std::string& path : damaged) {
        if (!putDamagedWorkoutAside(PKApp::current()->joinPath(athlete.folderPath(), path), error))
            return DuplicateTest::Failed;
        athlete.safeRemoveWorkoutFromCache(path);
    }
    return DuplicateTest::New;
}
