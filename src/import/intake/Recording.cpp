#include "import/intake/Recording.h"

#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/encoding/PKReader.h"
#include "core/samples/middleValue.h"
#include "core/units/conversions.h"
#include "import/fit/fitData.h"

#include <algorithm>

namespace {

constexpr std::string_view comparedChannels[]
    = { Channel::latitude, Channel::power, Channel::cadence, Channel::heartrate };

// Each place as one number, in steps of about a metre. Latitudes alone would not do: two walks on one road
// pass the same ones. Missing without a latitude.
std::vector<double> placesOf(const PKDataFrame& frame)
{
    constexpr double stepsPerDegree = 1e5;
    // Other programs keep five or six digits after the point. Rounded to six first, all give the same step.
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
        if (!isMissingValue(longitudes[row])) // without whole degrees, which rides of a day share
            places[row] += std::remainder(stepOf(longitudes[row]), stepsPerDegree);
    }
    return places;
}

// Whether both cover the same time, in whatever zone the computer was when each came in.
bool haveSameTimes(const Recording& a, const Recording& b)
{
    constexpr double tolerance = 2;
    constexpr double zoneStep = 15 * 60;
    const auto agree = [](const PKDateTime& a, const PKDateTime& b) {
        const double apart = toSeconds(a.millisecondsSinceStart() - b.millisecondsSinceStart());
        return std::abs(std::remainder(apart, zoneStep)) <= tolerance;
    };
    return std::abs(a.length() - b.length()) <= tolerance
        && (agree(a.start(), b.start()) || agree(a.recordedStart(), b.recordedStart()));
}

// Short recordings must be equal; the longer they are, the more may differ. Where both are of the same time,
// one may leave out what a watch recorded while it was paused.
bool areAlike(const PKVector& a, const PKVector& b, bool areOfSameTime)
{
    constexpr double tolerance = 0.2;
    constexpr double strictCount = 30;
    constexpr double tolerantCount = 300;
    const double shorter = std::min(a.count(), b.count()), longer = std::max(a.count(), b.count());
    const double share
        = std::clamp((shorter - strictCount) / (tolerantCount - strictCount), 0., 1.) * tolerance;
    const double leftOut = areOfSameTime ? longer - shorter : 0;
    return PKVector::withinEditDistance(a, b, roundToInt(longer * share + leftOut));
}

// Whether one value makes up most of the channel, like the zeros of a missing sensor. Such a channel says
// nothing of the workout.
bool standsStill(const PKVector& vector)
{
    constexpr double most = 0.8;
    const std::vector<double> values = vector.values();
    return double(std::ranges::count(values, middleValue(values))) >= most * double(values.size());
}

// Whether the heart rates are the same. Empty where one side has none that tell anything.
std::optional<bool> haveSameHeartRates(const Recording& a, const Recording& b)
{
    const PKVector ofA = a.values(Channel::heartrate), ofB = b.values(Channel::heartrate);
    if (ofA.isEmpty() || ofB.isEmpty() || standsStill(ofA) || standsStill(ofB))
        return {};
    return areAlike(ofA, ofB, haveSameTimes(a, b));
}

} // namespace

Recording::Recording(const PKWorkoutDocument& workout)
    : _workout(workout)
{
    const std::string type = workout.originalFileType(), path = workout.path();
    // A workout just read from its recording is as the device wrote it.
    if (type.empty() || path.empty() || type == PKApp::current()->fileExtension(path))
        return;
    const auto bytes = workout.originalFileData();
    if (!bytes)
        return;
    PKMemoryReader reader(*bytes, workout.fileName());
    std::string error;
    _hasOriginal = _original.loadDocument(reader, type, error);
}

PKVector Recording::values(std::string_view channel) const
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

bool Recording::isMeasured() const
{
    return std::ranges::any_of(
        comparedChannels, [this](std::string_view channel) { return !values(channel).isEmpty(); });
}

PKVector Recording::heartRatesBesideLengths() const
{
    if (_workout.originalFileType() != "fit" || !values(Channel::heartrate).isEmpty())
        return {};
    FitData data;
    data.bytes = _workout.originalFileData().value_or("");
    PKWorkoutDocument samples;
    std::string error;
    return decodeFitFile(data, _workout.path()) && loadFITRecords(samples, data, error)
        ? Recording(samples).values(Channel::heartrate)
        : PKVector();
}

PKDateTime Recording::recordedStart() const
{
    const PKDateTime recorded = _original.startDateTime();
    return _hasOriginal && recorded.isSet() ? recorded : start();
}

bool Recording::isRun() const
{
    return sportGroup(_workout.sportType()) == SportGroup::run;
}

std::optional<bool> haveSameSamples(const Recording& a, const Recording& b)
{
    // A pool swim has a row for each length, another program's copy one for each sample. The heart rates that
    // the watch recorded beside the lengths tell whether they are the same.
    for (const auto& [swim, copy] : { std::pair(&a, &b), std::pair(&b, &a) }) {
        const PKVector ofCopy = copy->values(Channel::heartrate);
        const PKVector ofSwim = ofCopy.isEmpty() ? ofCopy : swim->heartRatesBesideLengths();
        if (!ofSwim.isEmpty() && !standsStill(ofSwim))
            return areAlike(ofSwim, ofCopy, haveSameTimes(a, b));
    }
    // The first channel that both have and that does not stand still decides. One that stands still can only
    // tell them apart. The heart rates have a say in two of them. Workouts on a trainer differ in nothing
    // else, as the same programme gives the same power every day. And a run's cadence is the same in half
    // steps and in whole ones, where time and heart rates agree.
    bool hasCommonChannels = false;
    for (const std::string_view channel : comparedChannels) {
        const PKVector ofA = a.values(channel), ofB = b.values(channel);
        if (ofA.isEmpty() || ofB.isEmpty())
            continue;
        hasCommonChannels = true;
        if (channel == Channel::cadence && (a.isRun() || b.isRun()) && haveSameTimes(a, b)
            && haveSameHeartRates(a, b) == true)
            return true;
        if (!areAlike(ofA, ofB, haveSameTimes(a, b)))
            return false;
        if (standsStill(ofA) || standsStill(ofB))
            continue;
        return channel == Channel::latitude || channel == Channel::heartrate
            || haveSameHeartRates(a, b) != false;
    }
    return hasCommonChannels ? std::optional(haveSameTimes(a, b)) : std::nullopt;
}

bool hasPower(const Recording& recording)
{
    const PKVector power = recording.values(Channel::power);
    return !power.isEmpty() && !(standsStill(power) && middleValue(power.values()) == 0);
}

bool lacksPowerOf(const Recording& a, const Recording& b)
{
    return !b.isRun() && hasPower(b) && !hasPower(a) && !haveSameTimes(a, b);
}
