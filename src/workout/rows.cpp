#include "workout/rows.h"

#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/encoding/digest.h"
#include "core/keys.h"

#include <algorithm>
#include <limits>

bool isSensorChannel(std::string_view name)
{
    return name != Channel::elapsedtime && name != Channel::elapseddistance && !name.starts_with('_');
}

PKDataFrame* findRecorded(const PKDataFrameList& frames, std::string_view channel)
{
    PKDataFrame* frame = frames.findFrameWithChannel(channel);
    return frame && !frame->findVector(channel)->firstValid().isMissing(0) ? frame : nullptr;
}

bool hasSensorSamples(const PKDataFrame& frame)
{
    return std::ranges::any_of(frame.channels(),
        [](const auto& channel) { return isSensorChannel(channel.first) && channel.first != Channel::hrv; });
}

enum class Place { OnLand, InPool, InOpenWater };

// Swim watches count late: a length when it is done, open water when the satellites are back. The distance
// stands still, then jumps. Removes it from the rows in between, so that they share the jump: those after the
// last one in which it grew or, in the pool, after the last one with a speed.
static void forgetDistanceBetweenCounts(const PKDataFrame& frame, Place place, std::vector<double>& distances)
{
    constexpr double fastest = 9;
    const bool isInPool = place == Place::InPool;
    const double shortestStop = isInPool ? 0 : 10; // in less, a distance in whole metres may not grow
    const auto durations = rowDurations(frame);
    const PKVector* speed = isInPool ? frame.findVector(Channel::speed) : nullptr;
    auto speeds = speed ? speed->values() : std::vector<double>();
    speeds.resize(distances.size(), missingValue);
    double standingTime = 0;
    for (size_t row = 1, last = 0; row < std::min(durations.size(), distances.size()); ++row) {
        const bool hasGrown = !isMissingValue(distances[row]) && distances[row] != distances[row - 1];
        if (hasGrown
            && ((distances[row] - distances[row - 1]) * 3600 > fastest * durations[row]
                || standingTime < shortestStop))
            std::fill(distances.begin() + last + 1, distances.begin() + row, missingValue);
        standingTime += durations[row];
        if (hasGrown || (!isMissingValue(speeds[row]) && speeds[row] > 0)) {
            last = row;
            standingTime = 0;
        }
    }
}

// A distance may stand in every few rows only; the rows between two of them share one speed.
static std::vector<double> speedsFromDistance(
    const PKDataFrame& frame, Place place, double fastest = jumpSpeed)
{
    constexpr double shortestPause = 5; // in less, as between two laps, she moves on
    const PKVector& time = *frame.findVector(Channel::elapsedtime);
    const PKVector& distance = *frame.findVector(Channel::elapseddistance);
    const auto times = time.values();
    auto distances = distance.values();
    if (place != Place::OnLand)
        forgetDistanceBetweenCounts(frame, place, distances);
    const auto recorded = recordedRows(frame);
    const bool knowsPauses = std::ranges::count(recorded, true);
    std::vector<double> speeds(times.size(), missingValue);
    double timeBefore = time.previousValue();
    double distanceBefore = distance.previousValue();
    for (size_t row = 0, first = 0; row < std::min(times.size(), distances.size()); ++row) {
        if (isMissingValue(times[row]) || isMissingValue(distances[row])
            || (knowsPauses && !recorded[row] && times[row] - timeBefore < shortestPause))
            continue;
        if (!isMissingValue(timeBefore) && !isMissingValue(distanceBefore) && times[row] > timeBefore) {
            const double speed = (distances[row] - distanceBefore) * 3600 / (times[row] - timeBefore);
            for (; first <= row; ++first)
                if (speed >= 0 && speed <= fastest && (recorded[first] || !knowsPauses))
                    speeds[first] = speed;
        }
        first = row + 1;
        timeBefore = times[row];
        distanceBefore = distances[row];
    }
    return speeds;
}

// Caps the first speed after a pause at those of the samples around it. How far she moved in the pause is
// told in that one sample, where 30 m to a café would be a sprint of 108 km/h.
static void capSpeedsAfterPauses(const std::vector<double>& durations, std::vector<double>& speeds)
{
    constexpr double shortestPause = 10; // in a single row
    const auto speedAt
        = [&](size_t row) { return row < speeds.size() && !isMissingValue(speeds[row]) ? speeds[row] : 0; };
    double before = 0; // the last speed above 0
    for (size_t row = 0; row < std::min(durations.size(), speeds.size()); ++row) {
        if (speedAt(row) <= 0)
            continue;
        const double around = std::max(before, speedAt(row + 1));
        if (row && durations[row - 1] > shortestPause && speedAt(row - 1) <= 0 && around > 0)
            speeds[row] = std::min(speeds[row], around);
        before = speeds[row];
    }
}

static void replaceSpeeds(PKDataFrame& frame, std::vector<double> speeds)
{
    frame.deleteVector(Channel::speed);
    frame.addVector(Channel::speed, PKVector(std::move(speeds)));
}

// Takes two kinds of speeds from the distance. Where it grows although the watch tells 0 or none, a length
// was swum whose strokes the watch did not recognize, like a drill's. And where both agree, the distance is
// more exact: speeds are kept in tenths of km/h, which are three seconds on 100 m.
static void mendPoolSpeeds(PKDataFrame& frame)
{
    constexpr double rounding = 0.051; // half a tenth, and a little for the distance
    auto speeds = frame.findVector(Channel::speed)->values();
    const auto fromDistance = speedsFromDistance(frame, Place::InPool);
    for (size_t row = 0; row < std::min(speeds.size(), fromDistance.size()); ++row) {
        if (isMissingValue(fromDistance[row]) || fromDistance[row] <= 0)
            continue;
        const bool isDrill = speeds[row] == 0 || isMissingValue(speeds[row]);
        if (isDrill || std::fabs(speeds[row] - fromDistance[row]) <= rounding)
            speeds[row] = fromDistance[row];
    }
    replaceSpeeds(frame, std::move(speeds));
}

static double kilometres(double speed, double seconds)
{
    return speed * seconds / 3600;
}

// A recording on land, in which the distance corrects the speeds that the device told.
class LandRows {
public:
    explicit LandRows(PKDataFrame& frame)
        : _frame(frame)
        , _speeds(frame.findVector(Channel::speed)->values())
        , _durations(rowDurations(frame))
    {
        _speeds.resize(_durations.size(), missingValue);
    }

    void mendFalseStops();
    void mendLongRows();
    void store()
    {
        if (_isMended)
            replaceSpeeds(_frame, std::move(_speeds));
    }

private:
    void readDistance();

    PKDataFrame& _frame;
    std::vector<double> _speeds;
    std::vector<double> _durations;
    bool _isMended = false;

    // Filled by readDistance, once a speed is in doubt.
    std::vector<double> _speedsFromDistance; // however fast, so that jumps show
    double _step = 0; // by which the distance grows: some devices count in whole 10 or 100 m
};

// Finds the step, too: the least distance that a row covers, or by which two neighbours differ.
void LandRows::readDistance()
{
    constexpr double unlimited = std::numeric_limits<double>::max();
    constexpr double finest = 1e-6;
    if (!_speedsFromDistance.empty())
        return;
    _speedsFromDistance = speedsFromDistance(_frame, Place::OnLand, unlimited);
    _step = unlimited; // stays so when the distance never grows, as a sensor is missing
    double before = 0;
    for (size_t row = 0; row < _speedsFromDistance.size(); ++row) {
        const double distance = kilometres(_speedsFromDistance[row], _durations[row]);
        for (const double step : { distance, std::fabs(distance - before) })
            if (step > finest)
                _step = std::min(_step, step);
        before = distance;
    }
}

// Takes the speeds from the distance where it grows at walking pace or faster although the device tells 0, as
// some watches do for half an hour. Others write 0 until they have satellites again, and then the distance
// jumps: a jump does not count, however far, nor does a single step of a distance in whole 100 m.
void LandRows::mendFalseStops()
{
    constexpr double shortest = 60;
    constexpr double slowest = 3;
    // No row counts for more, or a single jump would do. It is enough for a run with rests.
    constexpr double mostOfARow = 8;
    const auto isUnknown = [](double speed) { return speed > jumpSpeed; };
    for (size_t row = 0; row < _speeds.size(); ++row) {
        const size_t first = row;
        double seconds = 0, distance = 0;
        for (; row < _speeds.size() && _speeds[row] == 0; ++row)
            seconds += _durations[row];
        if (seconds < shortest)
            continue;
        readDistance();
        for (size_t i = first; i < row; ++i)
            if (!isUnknown(_speedsFromDistance[i]))
                distance += std::min(kilometres(_speedsFromDistance[i], _durations[i]),
                    kilometres(mostOfARow, _durations[i]) + _step);
        if (distance - _step < kilometres(slowest, seconds))
            continue;
        std::replace_copy_if(_speedsFromDistance.begin() + first, _speedsFromDistance.begin() + row,
            _speeds.begin() + first, isUnknown, missingValue);
        _isMended = true;
    }
}

// A distance that stands still and then jumps was counted late. Spreads the jump over all that time, but for
// the rows in which the device told that she stood.
static void spreadJumps(std::vector<double>& speeds, const std::vector<double>& told,
    const std::vector<double>& durations, double fastest)
{
    double seconds = 0;
    for (size_t row = 0, first = 0; row < speeds.size(); ++row) {
        if (told[row] > standingOnLand)
            seconds += durations[row];
        if (speeds[row] == 0)
            continue;
        if (!isMissingValue(speeds[row]) && speeds[row] > fastest && seconds > 0)
            std::fill(
                speeds.begin() + first, speeds.begin() + row + 1, speeds[row] * durations[row] / seconds);
        first = row + 1;
        seconds = 0;
    }
}

// Takes the speeds of long rows from their distance. Many watches write nothing while she stands, and the
// speed of the next sample would count for all that time. The device's speed stays where both agree to within
// a step of the distance, and where the distance gives more than any sample has: then it has jumped, as when
// lost satellites are back.
void LandRows::mendLongRows()
{
    constexpr double longestStep = 7; // between two samples while she moves
    const PKVector& distance = *_frame.findVector(Channel::elapseddistance);
    std::vector<size_t> longRows;
    for (size_t row = 0; row < _speeds.size(); ++row)
        // Most long rows without a speed are pauses, in which the distance does not grow.
        if (_durations[row] > longestStep
            && (isMissingValue(_speeds[row]) ? distance.deltaAt(uint32_t(row)) > 0
                                             : _speeds[row] > standingOnLand))
            longRows.push_back(row);
    if (longRows.empty())
        return;
    readDistance();
    double fastest = 0;
    for (const double speed : _speeds)
        fastest = isMissingValue(speed) ? fastest : std::max(fastest, speed);
    spreadJumps(_speedsFromDistance, _speeds, _durations, fastest);
    for (const size_t row : longRows) {
        const double speed = _speedsFromDistance[row];
        const bool isSame = !isMissingValue(_speeds[row])
            && kilometres(std::fabs(speed - _speeds[row]), _durations[row]) <= _step;
        if (!isSame && speed <= fastest)
            _speeds[row] = speed;
    }
    _isMended = true;
}

PKDataFrameList withSpeed(const PKDataFrameList& recordings, std::string_view sportGroup, LongRows longRows)
{
    PKDataFrameList frames(recordings);
    const Place place = sportGroup != SportGroup::swim ? Place::OnLand
        : findRecorded(frames, Channel::latitude)      ? Place::InOpenWater
                                                       : Place::InPool;
    PKDataFrame* recorded = findRecorded(frames, Channel::speed);
    // In open water a watch often loses its satellites. It tells no speed then, or a wrong one.
    if (recorded && place != Place::InOpenWater) {
        if (!recorded->findVector(Channel::elapsedtime) || !recorded->findVector(Channel::elapseddistance))
            return frames;
        if (place == Place::InPool) {
            mendPoolSpeeds(*recorded);
            return frames;
        }
        LandRows rows(*recorded);
        rows.mendFalseStops();
        if (longRows == LongRows::ByDistance)
            rows.mendLongRows();
        rows.store();
        return frames;
    }
    PKDataFrame* frame = findRecorded(frames, Channel::elapseddistance);
    if (!frame || !frame->findVector(Channel::elapsedtime))
        return frames;
    auto speeds = speedsFromDistance(*frame, place);
    if (place == Place::OnLand)
        capSpeedsAfterPauses(rowDurations(*frame), speeds);
    // A distance that never grows comes from a missing sensor.
    if (std::ranges::none_of(speeds, [](double speed) { return !isMissingValue(speed) && speed > 0; }))
        return frames;
    for (const auto& other : frames.frames())
        other->deleteVector(Channel::speed);
    frame->addVector(Channel::speed, PKVector(std::move(speeds)));
    return frames;
}

std::string recordingStamp(const PKDataFrameList& frames, std::string_view sport)
{
    std::string versions = formatStringLocale("%u %s", metricRulesVersion, sport);
    for (const auto& frame : frames.frames())
        for (const auto& [name, vector] : frame->channels())
            if (!name.starts_with('_'))
                versions += formatStringLocale(" %s %d %u", name, vector.version(), vector.count());
    return hexDigest(PKApp::current()->digest(versions));
}

std::vector<double> rowDurations(const PKDataFrame& frame)
{
    const PKVector* time = frame.findVector(Channel::elapsedtime);
    if (!time)
        return {};
    std::vector<double> durations = time->values();
    double before = time->previousValue();
    for (double& duration : durations) {
        const double now = duration;
        duration = isMissingValue(now) || isMissingValue(before) ? 0 : now - before;
        before = now;
    }
    return durations;
}

uint32_t firstRowAfter(const PKVector& time, double start)
{
    const uint32_t row = time.findFirstAbove(start);
    return row == 1 && time.valueAt(0) == 0 ? 0 : row;
}

std::vector<bool> recordedRows(const PKDataFrame& frame)
{
    const PKVector* time = frame.findVector(Channel::elapsedtime);
    std::vector<bool> recorded(time ? time->count() : 0);
    size_t missing = recorded.size();
    for (const auto& [name, vector] : frame.channels()) {
        if (!missing)
            break; // mostly the first channel says it all
        if (!isSensorChannel(name))
            continue;
        const auto mark = [&](size_t row, bool hasValue) {
            if (hasValue && row < recorded.size() && !recorded[row]) {
                recorded[row] = true;
                --missing;
            }
        };
        if (vector.isText()) {
            const auto texts = vector.texts();
            const auto isFilled = [](const std::string& text) {
                return !text.empty() && text != missingText; // which stands where a cell was cut
            };
            // In the pool each row is a length, which was swum even where the watch recognized no stroke.
            // Other recordings may name this field and never fill it.
            const bool isOfLengths = name == Channel::stroketype && std::ranges::any_of(texts, isFilled);
            for (size_t row = 0; row < texts.size(); ++row)
                mark(row, isFilled(texts[row]) || (isOfLengths && texts[row].empty()));
            continue;
        }
        const auto values = vector.values();
        for (size_t row = 0; row < values.size(); ++row)
            mark(row, !isMissingValue(values[row]));
    }
    return recorded;
}

std::vector<double> valuesAtRows(
    const PKDataFrameList& frames, const PKDataFrame& rows, std::string_view channel)
{
    const PKDataFrame* frame = rows.findVector(channel) ? &rows : frames.findFrameWithChannel(channel);
    return frame ? valuesAtRows(*frame, rows, frame->findVector(channel)->values()) : std::vector<double>();
}

std::vector<double> valuesAtRows(
    const PKDataFrame& computedFor, const PKDataFrame& rows, std::vector<double> values)
{
    if (&computedFor == &rows)
        return values;
    const PKVector* otherTime = computedFor.findVector(Channel::elapsedtime);
    const PKVector* time = rows.findVector(Channel::elapsedtime);
    if (!otherTime || !time)
        return {};
    const auto ends = otherTime->values();
    std::vector<double> result = time->values();
    size_t row = 0;
    for (double& element : result) {
        while (row < ends.size() && ends[row] < element)
            ++row;
        element = row < values.size() ? values[row] : missingValue;
    }
    return result;
}
