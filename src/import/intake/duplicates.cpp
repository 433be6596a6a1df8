#include "import/intake/duplicates.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/unreadableWorkouts.h"
#include "core/documents/OpenedDocument.h"
#include "core/text/paragraphs.h"
#include "core/text/text.h"
#include "core/units/conversions.h"
#include "import/intake/plans.h"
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

// Whether two workouts that were typed in are one by what they are called. Titles tell apart those of a day:
// they begin at the same time until somebody sets one. But she and her coach may call one workout by two.
bool areOfOneName(const PKWorkoutDocument& a, const PKWorkoutDocument& b)
{
    if (titleWithoutDate(a) == titleWithoutDate(b))
        return true;
    const PKWorkoutTotals planned = a.plannedTotals();
    if (a.title().empty() != b.title().empty() && planned != PKWorkoutTotals()
        && planned == b.plannedTotals()) // she has emptied the title of its plan, and he still has it
        return true;
    const auto notes = b.notes();
    return std::ranges::any_of(a.notes(), [&](const PKWorkoutNote& note) { // which keep their ids
        return std::ranges::count(notes, note.name(), &PKWorkoutNote::name) > 0;
    });
}

// Whether the known workout is that plan, open or done: it says all that the plan says, and what she has
// added since. A plan that her coach has changed is another one.
bool isPlanOf(const PKWorkoutDocument& known, const PKWorkoutDocument& plan)
{
    const PKDateTime openPlan = known.isPlan() ? known.startDateTime() : PKDateTime();
    return wasPlannedFor(plan.startDateTime(), known.fileName(), openPlan)
        && plan.sportType() == known.sportType()
        && (plan.title().empty() || trimmedText(plan.title()) == trimmedText(known.title()))
        && hasNumbersOf(plan.plannedTotals(), known.plannedTotals())
        && paragraphsNotIn({ textsOf(known) }, textsOf(plan)).empty();
}

bool areOfOneFile(const PKWorkoutDocument& a, const PKWorkoutDocument& b)
{
    const std::string bytes = a.originalFileData().value_or("");
    return !bytes.empty() && bytes == b.originalFileData();
}

bool areSameWorkout(const WaitingRecording& waiting, const Recording& recording,
    const PKWorkoutDocument& known, const Recording& knownRecording)
{
    const PKWorkoutDocument& workout = *waiting;
    if (const auto areSame = haveSameSamples(recording, knownRecording))
        return *areSame;
    // Of one file are the same, whatever its owner, or an earlier version, has made of it. But a ZEQ4 file
    // still holds the PWX plan that it once was, as does every copy of that plan, changed or done since.
    const bool mayBeOfCopiedPlan = waiting.isZeq4File() && !workout.isRecording() && recording.wasPlan();
    if (!mayBeOfCopiedPlan && areOfOneFile(workout, known))
        return true;
    if (workout.isPlan())
        return isPlanOf(known, workout);
    if (known.isPlan())
        return false;
    const bool isSameStart = recording.start() == knownRecording.start()
        || recording.recordedStart() == knownRecording.recordedStart();
    return !recording.isMeasured() && !knownRecording.isMeasured() && isSameStart
        && workout.sportType() == known.sportType() && duration(workout) == duration(known)
        && (workout.isRecording() || areOfOneName(workout, known));
}

// By how many seconds the known recording is shorter.
double missingPart(const Recording& recording, const Recording& known)
{
    constexpr double leastShare = 0.05; // some programs leave out a pause at the end
    const double length = recording.length(), knownLength = known.length();
    if (isMissingValue(length) || isMissingValue(knownLength))
        return 0;
    const double missing = length - knownLength;
    return std::abs(missing) > std::max(length, knownLength) * leastShare ? missing : 0;
}

// What the workout that comes in has more. Nothing counts where only the known one has the power or the
// course: the user would delete it for a few minutes. Indoors an app may record the trainer's power, and the
// watch beside it the whole time.
KnownWorkout withWhatItLacks(const std::string& path, const Recording& recording, const Recording& known)
{
    const bool lacksCourse
        = recording.values(Channel::latitude).isEmpty() && !known.values(Channel::latitude).isEmpty();
    if (lacksCourse || lacksPowerOf(recording, known))
        return { path };
    return { path, missingPart(recording, known), lacksPowerOf(known, recording) };
}

} // namespace

DuplicateTest findDuplicate(PKAthleteDocument& athlete, const WaitingRecording& waiting,
    const PKThread& thread, KnownWorkout& known, std::string& error)
{
    error.clear();
    known = {};
    const PKWorkoutDocument& workout = *waiting;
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
    // A finished ride may have got another day since it came in first. Both files keep the name of the plan
    // that it was, or of its recording.
    const std::string firstStart = workoutFileStem({}, waiting.firstStart());
    std::vector<std::string> damaged; // by path below her folder
    std::optional<Recording> recording; // decoded once there is something to compare it with
    for (const auto& listed : athlete.workouts()) {
        const bool isNearby = isNear(start, listed->fields.start) || isNamedNear(listed->path);
        if (!isNearby && listed->path.find(firstStart) == std::string::npos)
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
        if (!isNearby && recording->recordedStart() != other.recordedStart())
            continue;
        if (!areSameWorkout(waiting, *recording, *candidate, other))
            continue;
        // She may have two recordings of it, and the watch's lacks the power that the trainer's has.
        known = withWhatItLacks(path, *recording, other);
        if (!known.lacksPower)
            return DuplicateTest::Duplicate;
    }
    if (!known.path.empty())
        return DuplicateTest::Duplicate;
    if (!error.empty())
        return DuplicateTest::Failed;
    for (const std::string& path : damaged) {
        if (!putDamagedWorkoutAside(PKApp::current()->joinPath(athlete.folderPath(), path), error))
            return DuplicateTest::Failed;
        athlete.safeRemoveWorkoutFromCache(path);
    }
    return DuplicateTest::New;
}
