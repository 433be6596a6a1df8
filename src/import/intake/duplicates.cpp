#include "import/intake/duplicates.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/unreadableWorkouts.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKReader.h"
#include "workout/workoutFileNames.h"

#include <algorithm>

namespace {

constexpr std::string_view comparedChannels[]
    = { Channel::latitude, Channel::power, Channel::cadence, Channel::heartrate };

// Each place as one number, in steps of about a metre. Latitudes alone would not do: two walks on one road
// pass the same ones. Missing where the latitude is.
std::vector<double> placesOf(const PKDataFrame& frame)
{
    constexpr double stepsPerDegree = 1e5;
    // Other programs keep six digits or five. Rounded to six first, all of them give the same step.
    const auto stepOf
        = [](double degrees) { return std::round(std::round(degrees * stepsPerDegree * 10) / 10); };
    std::vector<double> places = frame.findVector(Channel::latitude)->values();
    const PKVector* longitude = frame.findVector(Channel::longitude);
    std::vector<double> longitudes = longitude ? longitude->values() : std::vector<double>();
    longitudes.resize(places.size(), missingValue);
    for (size_t row = 0; row < places.size(); ++row) {
        if (isMissingValue(places[row]))
            continue;
        places[row] = stepOf(places[row]) * stepsPerDegree;
        if (!isMissingValue(longitudes[row])) // whole degrees tell no two rides of a day apart
            places[row] += std::remainder(stepOf(longitudes[row]), stepsPerDegree);
    }
    return places;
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

    // The measured values of a channel, without the rows that each program writes in its own way for pauses.
    // For the latitude they are whole places, and none when the ride was indoors.
    PKVector values(std::string_view channel) const
    {
        for (const PKWorkoutDocument* source : { &_original, &_workout }) {
            if (source == &_original && !_hasOriginal)
                continue;
            const auto frame = source->findDataFrame(channel);
            if (!frame)
                continue;
            std::vector<double> values
                = channel == Channel::latitude ? placesOf(*frame) : frame->findVector(channel)->values();
            std::erase_if(values, [](double value) { return isMissingValue(value); });
            if (!values.empty())
                return PKVector(std::move(values));
        }
        return {};
    }

    PKDateTime start() const { return _workout.startDateTime(); }
    PKDateTime recordedStart() const // before its owner corrected it
    {
        const PKDateTime recorded = _original.startDateTime();
        return _hasOriginal && recorded.isSet() ? recorded : start();
    }
    double length() const { return (_hasOriginal ? _original : _workout).recordedLength(); }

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
    const double valid = std::min(a.count(), b.count());
    const double share
        = std::clamp((valid - strictCount) / (tolerantCount - strictCount), 0., 1.) * tolerance;
    return PKVector::withinEditDistance(a, b, roundToInt(std::max(a.count(), b.count()) * share));
}

// Whether one value makes up most of the channel: the zeros of a sensor that is not there, for instance. It
// says nothing of the workout.
bool standsStill(const PKVector& vector)
{
    constexpr double most = 0.8;
    std::vector<double> values = vector.values();
    const auto middle = values.begin() + ptrdiff_t(values.size() / 2);
    std::ranges::nth_element(values, middle);
    return double(std::ranges::count(values, *middle)) >= most * double(values.size());
}

// The same programme on a trainer gives the same power on every day.
bool haveOtherHeartRates(const Recording& a, const Recording& b)
{
    const PKVector ofA = a.values(Channel::heartrate), ofB = b.values(Channel::heartrate);
    return !ofA.isEmpty() && !ofB.isEmpty() && !standsStill(ofA) && !standsStill(ofB) && !areAlike(ofA, ofB);
}

// The computer may have been in another time zone when one of them came in.
bool haveSameTimes(const Recording& a, const Recording& b)
{
    constexpr double tolerance = 2; // s
    constexpr double zoneStep = 15 * 60;
    const auto agree = [](const PKDateTime& a, const PKDateTime& b) {
        const double apart = double(a.millisecondsSinceStart() - b.millisecondsSinceStart()) / 1000;
        return std::abs(std::remainder(apart, zoneStep)) <= tolerance;
    };
    return std::abs(a.length() - b.length()) <= tolerance
        && (agree(a.start(), b.start()) || agree(a.recordedStart(), b.recordedStart()));
}

double duration(const PKWorkoutDocument& workout)
{
    const double recorded = workout.recordedLength();
    return isMissingValue(recorded) ? workout.completedTotals().duration : recorded;
}

bool areSameWorkout(const PKWorkoutDocument& a, const Recording& recordingOfA, const PKWorkoutDocument& b,
    const Recording& recordingOfB)
{
    // The first channel that both have and that does not stand still decides. One that stands still can only
    // tell them apart.
    bool hasChannels = false, hasCommonChannels = false;
    for (const std::string_view channel : comparedChannels) {
        const PKVector ofA = recordingOfA.values(channel), ofB = recordingOfB.values(channel);
        hasChannels |= !ofA.isEmpty() || !ofB.isEmpty();
        if (ofA.isEmpty() || ofB.isEmpty())
            continue;
        hasCommonChannels = true;
        if (!areAlike(ofA, ofB))
            return false;
        if (standsStill(ofA) || standsStill(ofB))
            continue;
        return channel == Channel::latitude || channel == Channel::heartrate
            || !haveOtherHeartRates(recordingOfA, recordingOfB);
    }
    if (hasCommonChannels)
        return haveSameTimes(recordingOfA, recordingOfB);
    const bool isSameStart = recordingOfA.start() == recordingOfB.start()
        || recordingOfA.recordedStart() == recordingOfB.recordedStart();
    // A day may have several plans, which begin at the same time as long as nobody gives them one.
    const bool hasOtherTitle = !a.isRecording() && a.title() != b.title();
    return !hasChannels && isSameStart && a.sportType() == b.sportType() && duration(a) == duration(b)
        && !hasOtherTitle;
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
    const int64_t start = workout.startDateTime().millisecondsSinceStart();
    const auto isNear = [](int64_t start, const PKDateTime& other) {
        return std::abs(start - other.millisecondsSinceStart()) < millisecondsPerDay;
    };
    // A name keeps the start that the device told, whatever its owner has made of it since. Most names are of
    // other days, and need not be read.
    std::vector<std::string> days;
    for (const int offset : { -1, 0, 1 }) {
        const PKDate day = workout.startDateTime().date + offset;
        days.push_back(formatString("_%04u_%02u_%02u_", day.year(), day.month(), day.day()));
    }
    const int64_t startMinute = start - start % 60000; // names tell no seconds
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
