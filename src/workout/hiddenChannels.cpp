#include "workout/hiddenChannels.h"

#include "core/channelTables.h"
#include "core/keys.h"
#include "workout/levelledHeights.h"
#include "workout/rows.h"

#include <algorithm>

namespace {

constexpr double window = 30;
constexpr double steepest = 0.45;

// The last 30 s at each row that counts. All other rows are pauses.
class TrailingWindow {
public:
    // Whether the window reaches back across a pause. An effort goes on after a red light, but a slope does
    // not, as she may have moved on unrecorded.
    enum class AtPauses { GoesOn, StartsAnew };

    TrailingWindow(const PKDataFrame& rows, std::vector<bool> counted, AtPauses atPauses)
        : _durations(rowDurations(rows))
        , _counted(std::move(counted))
        , _atPauses(atPauses)
    {
        _ends.reserve(_durations.size());
        double countedTime = 0;
        for (size_t row = 0; row < _durations.size(); ++row) {
            if (!_counted[row])
                _durations[row] = 0;
            _ends.push_back(countedTime += _durations[row]);
        }
    }

    struct Edge {
        size_t row; // the window begins within this one
        double part; // of the row that belongs to the window, 0 to 1
        double seconds; // length of the window
    };
    // Calls step(row, edge) for each row that counts. The window holds a part of edge.row and all rows after
    // it.
    template <class Step> void forEach(Step step) const
    {
        size_t segment = 0, first = 0;
        double segmentStart = 0;
        for (size_t row = 0; row < _ends.size(); ++row) {
            if (!_counted[row]) {
                if (_atPauses == AtPauses::StartsAnew)
                    segment = first = row + 1;
                continue;
            }
            if (row == segment)
                segmentStart = _ends[row] - _durations[row];
            const double start = std::max(_ends[row] - window, segmentStart);
            while (first < row && _ends[first] <= start)
                ++first;
            const double part
                = _durations[first] > 0 ? std::min((_ends[first] - start) / _durations[first], 1.0) : 1;
            step(row, Edge { first, part, std::min(_ends[row] - segmentStart, window) });
        }
    }
    const std::vector<double>& durations() const { return _durations; } // 0 in pauses

private:
    std::vector<double> _ends; // in seconds that count
    std::vector<double> _durations;
    std::vector<bool> _counted;
    AtPauses _atPauses;
};

// Puts the channel into that frame only. Without values no frame keeps it.
void setHidden(PKDataFrameList& frames, PKDataFrame* frame, std::string_view name, std::vector<double> values)
{
    for (const auto& other : frames.frames())
        other->deleteVector(name);
    if (!frame || values.empty())
        return;
    const uint32_t count = uint32_t(values.size());
    frame->createVector(name, count, count)->setValues(values);
}

// The distance at each row, which stays where it was until the next one is known. Without any it is 0.
std::vector<double> distanceAtRows(const PKDataFrameList& frames, const PKDataFrame& rows)
{
    auto distances = valuesAtRows(frames, rows, Channel::elapseddistance);
    distances.resize(rows.findVector(Channel::elapsedtime)->count(), missingValue);
    double known = 0;
    for (double& distance : distances)
        known = distance = isMissingValue(distance) ? known : distance;
    return distances;
}

PKDataFrame* findTimed(const PKDataFrameList& frames, std::string_view channel)
{
    PKDataFrame* frame = findRecorded(frames, channel);
    return frame && frame->findVector(Channel::elapsedtime) ? frame : nullptr;
}

// The channel of the recorded heights and its frame, which is null where there are none. Corrected heights go
// before others.
struct RecordedHeights {
    explicit RecordedHeights(const PKDataFrameList& frames)
        : channel(findTimed(frames, Channel::elevation3) ? Channel::elevation3 : Channel::elevation)
        , frame(findTimed(frames, channel))
    {
    }
    std::string_view channel;
    PKDataFrame* frame;
};

// How far heights are smoothed, before and after each row: both limits hold. Without the distance, a hill
// that a fast rider passes in a few seconds would be levelled. The half metre is for devices that write whole
// ones.
struct Reach {
    double seconds;
    double kilometres;
};
constexpr Reach reachOfClimbing { 8, 0.0405 }; // more would level the tops of a runner's hills
constexpr Reach reachOfSlopes { 15, 0.0405 }; // less would leave noise, which is steep
constexpr Reach reachOfGuessedSlopes { 120, 0.324 };

// Each height as the mean of those within reach. On each side three samples count however far she moved,
// and the nearest even 15 s away: a mean of fewer would leave the sensor's noise, which passes for climbing.
std::vector<double> smoothedHeights(
    const PKDataFrameList& frames, const RecordedHeights& recorded, const Reach& reach)
{
    const PKDataFrame& frame = *recorded.frame;
    const auto time = frame.findVector(Channel::elapsedtime)->values();
    const auto heights = levelledHeights(time, frame.findVector(recorded.channel)->values());
    const auto distances = distanceAtRows(frames, frame);

    std::vector<size_t> samples; // the rows with a height
    // The sum of all heights before each sample: hundredths stay exact, however long the ride.
    std::vector<double> hundredths { 0 };
    samples.reserve(heights.size());
    hundredths.reserve(heights.size() + 1);
    for (size_t row = 0; row < std::min(time.size(), heights.size()); ++row)
        if (!isMissingValue(time[row]) && !isMissingValue(heights[row])) {
            samples.push_back(row);
            hundredths.push_back(hundredths.back() + std::round(heights[row] * 100));
        }

    // Whether a sample counts for a row, as the nth on its side.
    const auto isWithinReach = [&](size_t sample, size_t nth, size_t row) {
        const double seconds = std::fabs(time[samples[sample]] - time[row]);
        const double kilometres = std::fabs(distances[samples[sample]] - distances[row]);
        return (seconds <= reach.seconds || (nth <= 1 && seconds <= 15))
            && (kilometres <= reach.kilometres || nth <= 3);
    };
    std::vector<double> smoothed(heights.size(), missingValue);
    size_t first = 0, next = 0, end = 0; // among the samples; the next is the row's own, where it has one
    for (size_t row = 0; row < std::min(time.size(), heights.size()); ++row) {
        if (isMissingValue(time[row]))
            continue;
        while (next < samples.size() && samples[next] < row)
            ++next;
        while (end < samples.size() && (end < next || isWithinReach(end, end - next, row)))
            ++end;
        while (first < next && !isWithinReach(first, next - first, row))
            ++first;
        if (first < end)
            smoothed[row] = (hundredths[end] - hundredths[first]) / 100 / double(end - first);
    }
    return smoothed;
}

// What running at a slope costs, against the same speed on the flat.
double costOfGrade(double grade)
{
    constexpr double coefficients[] = { 155.4, -30.4, -43.3, 46.3, 19.5, 3.6 };
    double cost = 0;
    for (const double coefficient : coefficients)
        cost = cost * grade + coefficient;
    return cost / coefficients[5];
}

// The speeds of a runner or walker, 0 where none is known. What nobody reaches on foot counts as 0, too: it
// was a bus or a jump of the position. Some phones count the distance of several seconds in one, and a watch
// that of a tunnel at its end: such a distance is spread over all the time since it last grew.
std::vector<double> speedsOnFoot(const PKDataFrame& rows, std::string_view sport)
{
    const double fastest = sport == Sport::walk ? 15 : 30;
    auto speeds = rows.findVector(Channel::speed)->values();
    const auto durations = rowDurations(rows);
    const auto recorded = recordedRows(rows);
    double seconds = 0;
    for (size_t row = 0, first = 0; row < std::min(speeds.size(), recorded.size()); ++row) {
        if (!recorded[row])
            continue;
        seconds += durations[row];
        const double speedTimesTime = isMissingValue(speeds[row]) ? 0 : speeds[row] * durations[row];
        speeds[row] = 0;
        if (speedTimesTime <= 0)
            continue;
        const double speed = speedTimesTime / seconds;
        for (; first <= row; ++first)
            if (recorded[first])
                speeds[first] = speed > fastest ? 0 : speed;
        seconds = 0;
    }
    return speeds;
}

// Drops each slope that reaches back into a gap between samples in which she would have climbed faster than
// anybody can. A phone that slept may tell a false height then, and the gap would count as minutes on a wall.
void dropFalseSlopes(const PKDataFrameList& frames, const PKDataFrame& rows, std::vector<double>& grades)
{
    constexpr double longestStep = 10;
    constexpr double fastest = 1; // m/s, upwards
    const auto heights = valuesAtRows(frames, rows, Channel::smoothedElevation);
    const auto durations = rowDurations(rows);
    double falseTime = 0; // until the window has left such a gap
    for (size_t row = 1; row < std::min({ heights.size(), durations.size(), grades.size() }); ++row) {
        const bool isKnown = !isMissingValue(heights[row]) && !isMissingValue(heights[row - 1]);
        if (isKnown && durations[row] > longestStep
            && heights[row] - heights[row - 1] > fastest * durations[row])
            falseTime = durations[row] + window;
        if (falseTime > 0)
            grades[row] = missingValue;
        falseTime -= durations[row];
    }
}

// Whether a watch has guessed the heights: by them she climbed faster than anybody does on foot, again and
// again.
bool areHeightsGuessed(const std::vector<double>& speeds, const std::vector<double>& grades)
{
    constexpr double fastest = 1.8; // km/h, upwards
    constexpr double mostRows = 0.005; // of all
    size_t tooFast = 0;
    for (size_t row = 0; row < std::min(speeds.size(), grades.size()); ++row)
        tooFast += !isMissingValue(speeds[row]) && !isMissingValue(grades[row])
            && speeds[row] * grades[row] > fastest;
    return double(tooFast) > mostRows * double(speeds.size());
}

} // namespace

std::vector<double> trailingMean(const PKDataFrame& rows, const std::vector<double>& values)
{
    std::vector<bool> measured(rows.findVector(Channel::elapsedtime)->count());
    for (size_t row = 0; row < std::min(measured.size(), values.size()); ++row)
        measured[row] = !isMissingValue(values[row]);
    const TrailingWindow trailing(rows, measured, TrailingWindow::AtPauses::GoesOn);
    const auto& seconds = trailing.durations();
    const auto valueAt = [&](size_t row) { return measured[row] ? values[row] : 0; };
    std::vector<double> totals(seconds.size()); // any window is a difference of two
    double total = 0;
    for (size_t row = 0; row < totals.size(); ++row)
        totals[row] = total += valueAt(row) * seconds[row];

    std::vector<double> means(seconds.size(), missingValue);
    size_t firstFull = means.size();
    trailing.forEach([&](size_t row, const TrailingWindow::Edge& edge) {
        const double inWindow
            = totals[row] - totals[edge.row] + valueAt(edge.row) * seconds[edge.row] * edge.part;
        means[row] = edge.seconds > 0 ? inWindow / edge.seconds : valueAt(row);
        if (firstFull == means.size() && edge.seconds == window)
            firstFull = row;
    });
    // The first rows get the first mean of 30 s, so that a kick at the start counts like any other.
    if (firstFull < means.size())
        for (size_t row = 0; row < firstFull; ++row)
            if (!isMissingValue(means[row]))
                means[row] = means[firstFull];
    return means;
}

std::vector<double> trailingGrade(const PKDataFrameList& frames, const PKDataFrame& rows, Heights origin)
{
    const TrailingWindow trailing(rows, recordedRows(rows), TrailingWindow::AtPauses::StartsAnew);
    const auto& seconds = trailing.durations();
    std::vector<double> grades(seconds.size(), missingValue);
    const RecordedHeights recorded(frames);
    if (!recorded.frame)
        return grades;
    const Reach& reach = origin == Heights::Guessed ? reachOfGuessedSlopes : reachOfSlopes;
    const auto heights = valuesAtRows(*recorded.frame, rows, smoothedHeights(frames, recorded, reach));
    auto distances = valuesAtRows(frames, rows, Channel::elapseddistance);
    if (distances.empty()) {
        distances = valuesAtRows(frames, rows, Channel::speed);
        double distance = 0;
        for (size_t row = 0; row < distances.size(); ++row)
            distances[row] = distance
                += isMissingValue(distances[row]) ? 0 : distances[row] * seconds[row] / 3600;
    }
    if (distances.empty())
        return grades;
    // Where the window begins within a row, the value there lies between those of two rows.
    const auto atEdge = [](const std::vector<double>& values, const TrailingWindow::Edge& edge) {
        const double after = values[edge.row];
        const double before = edge.row ? values[edge.row - 1] : after;
        return isMissingValue(before) || isMissingValue(after) ? after : after - (after - before) * edge.part;
    };
    trailing.forEach([&](size_t row, const TrailingWindow::Edge& edge) {
        const double values[]
            = { heights[row], atEdge(heights, edge), distances[row], atEdge(distances, edge) };
        if (std::ranges::any_of(values, isMissingValue))
            return;
        constexpr double leastDistance = 1; // m; who stands climbs nothing
        const double metres = 1000 * (values[2] - values[3]);
        if (metres >= leastDistance)
            grades[row] = std::clamp((values[0] - values[1]) / metres, -steepest, steepest);
    });
    return grades;
}

std::vector<double> fourthPower(std::vector<double> values)
{
    for (double& value : values)
        if (!isMissingValue(value))
            value *= value * value * value;
    return values;
}

// The speeds on the flat that would have cost a runner as much, as means of 30 s. Empty for other sports.
static std::vector<double> rollingGradedSpeeds(const PKDataFrameList& frames, std::string_view sport)
{
    if (sportGroup(sport) != SportGroup::run)
        return {};
    const PKDataFrameList moving = withSpeed(frames, SportGroup::run);
    const PKDataFrame* rows = findTimed(moving, Channel::speed);
    if (!rows)
        return {};
    auto speeds = speedsOnFoot(*rows, sport);
    auto grades = trailingGrade(moving, *rows);
    dropFalseSlopes(moving, *rows, grades);
    // Means of 30 s show whether the heights are guessed: the speeds of single seconds tremble, and would
    // have her fly up real hills. A rest has the speed of the sample after it here, not that of its distance:
    // guessed heights drift while she stands, and so give themselves away as a climb that nobody can run.
    const PKDataFrameList recorded = withSpeed(frames, SportGroup::run, LongRows::AsRecorded);
    const auto recordedSpeeds = speedsOnFoot(*findTimed(recorded, Channel::speed), sport);
    if (areHeightsGuessed(trailingMean(*rows, recordedSpeeds), grades))
        grades = trailingGrade(moving, *rows, Heights::Guessed);
    for (size_t row = 0; row < std::min(speeds.size(), grades.size()); ++row)
        if (!isMissingValue(speeds[row]) && !isMissingValue(grades[row]))
            speeds[row] *= costOfGrade(grades[row]);
    return trailingMean(*rows, speeds);
}

// The power by which stress counts. "Other" may be a ride and a run in one file: what a watch measures on
// foot, beside the stance time, is left out there, as it is far more than on a bicycle, by whose FTP the
// stress counts. Some apps write a stance time of 0 in any sport.
static std::vector<double> powerForStress(
    const PKDataFrameList& frames, const PKDataFrame& rows, std::string_view sport)
{
    auto powers = rows.findVector(Channel::power)->values();
    if (sportGroup(sport) != SportGroup::other)
        return powers;
    const auto stanceTimes = valuesAtRows(frames, rows, Channel::stancetime);
    for (size_t row = 0; row < std::min(powers.size(), stanceTimes.size()); ++row)
        if (!isMissingValue(stanceTimes[row]) && stanceTimes[row] > 0)
            powers[row] = missingValue;
    return powers;
}

void deriveHiddenChannels(PKDataFrameList& frames, std::string_view sport)
{
    PKDataFrame* frame = findTimed(frames, Channel::power);
    setHidden(frames, frame, Channel::rollingPower4,
        frame ? fourthPower(trailingMean(*frame, powerForStress(frames, *frame, sport)))
              : std::vector<double>());
    const RecordedHeights heights(frames);
    setHidden(frames, heights.frame, Channel::smoothedElevation,
        heights.frame ? smoothedHeights(frames, heights, reachOfClimbing) : std::vector<double>());
    frame
        = findTimed(frames, findRecorded(frames, Channel::speed) ? Channel::speed : Channel::elapseddistance);
    setHidden(frames, frame, Channel::rollingGradedPace, rollingGradedSpeeds(frames, sport));
}
