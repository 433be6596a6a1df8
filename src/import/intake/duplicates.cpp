#include "import/intake/duplicates.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/unreadableWorkouts.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKReader.h"

#include <algorithm>

namespace {

constexpr std::string_view comparedChannels[]
    = { Channel::latitude, Channel::power, Channel::cadence, Channel::heartrate };

uint32_t validCount(const PKVector& vector)
{
    const double count = vector.countValid().valueAt(0);
    return isMissingValue(count) ? 0 : uint32_t(count);
}

// A workout as its device recorded it: its owner may have cut and mended the samples since.
class Recording {
public:
    explicit Recording(const PKWorkoutDocument& workout)
        : _workout(workout)
    {
        const std::string type = workout.originalFileType();
        // What was just read from the recording itself is as its device wrote it.
        if (type.empty() || type == PKApp::current()->fileExtension(workout.path()))
            return;
        const auto bytes = workout.originalFileData();
        if (!bytes)
            return;
        PKMemoryReader reader(*bytes, workout.fileName());
        std::string error;
        _hasOriginal = _original.loadDocument(reader, type, error);
    }

    // Null without any valid value: a ride indoors has no place.
    std::shared_ptr<const PKDataFrame> findFrame(std::string_view channel) const
    {
        for (const PKWorkoutDocument* source : { &_original, &_workout }) {
            if (source == &_original && !_hasOriginal)
                continue;
            auto frame = source->findDataFrame(channel);
            if (frame && validCount(*frame->findVector(channel)) > 0)
                return frame;
        }
        return nullptr;
    }

private:
    const PKWorkoutDocument& _workout;
    PKWorkoutDocument _original;
    bool _hasOriginal = false;
};

bool areAlike(const PKVector& a, const PKVector& b)
{
    // Short recordings must be equal; the longer they are, the more may differ.
    constexpr double tolerance = 0.2;
    constexpr double strictCount = 30;
    constexpr double tolerantCount = 300;
    const double valid = std::min(validCount(a), validCount(b));
    const double share
        = std::clamp((valid - strictCount) / (tolerantCount - strictCount), 0., 1.) * tolerance;
    return PKVector::withinEditDistance(a, b, roundToInt(std::max(a.count(), b.count()) * share));
}

double duration(const PKWorkoutDocument& workout)
{
    const double recorded = workout.recordedLength();
    return isMissingValue(recorded) ? workout.completedTotals().duration : recorded;
}

bool areSameWorkout(const PKWorkoutDocument& a, const Recording& recordingOfA, const PKWorkoutDocument& b)
{
    const Recording recordingOfB(b);
    bool hasChannels = false;
    for (const std::string_view channel : comparedChannels) {
        const auto ofA = recordingOfA.findFrame(channel);
        const auto ofB = recordingOfB.findFrame(channel);
        if (ofA && ofB)
            return areAlike(*ofA->findVector(channel), *ofB->findVector(channel));
        hasChannels |= ofA || ofB;
    }
    return !hasChannels && a.startDateTime() == b.startDateTime() && a.sportType() == b.sportType()
        && duration(a) == duration(b);
}

} // namespace

DuplicateTest findDuplicate(PKAthleteDocument& athlete, const PKWorkoutDocument& workout,
    const PKThread& thread, std::string& error, std::string* original)
{
    error.clear();
    const double start = workout.startDateTime().fractionalDayNumber();
    std::vector<std::string> damaged; // by path below her folder
    std::optional<Recording> recording; // decoded once there is something to compare it with
    for (const auto& listed : athlete.workouts()) {
        if (std::abs(listed->fields.start.fractionalDayNumber() - start) >= 1)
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
        if (!areSameWorkout(workout, *recording, *candidate))
            continue;
        if (original)
            *original = path;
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
