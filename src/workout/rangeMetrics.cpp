#include "workout/rangeMetrics.h"

#include "core/channelTables.h"
#include "core/keys.h"
#include "core/samples/PKVectorReader.h"
#include "metrics/PKMeanMaxSweep.h"
#include "workout/rows.h"

#include <algorithm>
#include <array>

namespace {

bool isNear0(double value)
{
    return std::fabs(value) < 1e-9;
}

double ratio(double numerator, double denominator)
{
    return isMissingValue(numerator) || isMissingValue(denominator) || isNear0(denominator)
        ? missingValue
        : numerator / denominator;
}

// One stretch of a workout. Each channel is cut from the frame that recorded it, together with its time.
class Stretch {
public:
    Stretch(const PKDataFrameList& frames, double start, double length)
        : _frames(frames)
        , _start(start)
        , _length(length)
    {
    }

    // Empty when there is no such channel.
    PKDataFrame cut(std::string_view channel) const
    {
        const PKDataFrame* frame = _frames.findFrameWithChannel(channel);
        const PKVector* time = frame ? frame->findVector(Channel::elapsedtime) : nullptr;
        if (!time)
            return {};
        PKDataFrame pair;
        pair.addVector(Channel::elapsedtime, *time);
        pair.addVector(channel, *frame->findVector(channel));
        return *pair.sliceByKeyInterpolated(_start, _length, Channel::elapsedtime);
    }
    PKDataFrame cut(const PKDataFrame& frame) const
    {
        return frame.sliceByKeyInterpolated(_start, _length, Channel::elapsedtime).value_or(PKDataFrame());
    }

    double end() const { return _start + _length; }
    double mean(std::string_view channel) const { return cut(channel).timeWeightedMean(channel).valueAt(0); }

    // Calls step(value, seconds) for each row that has a value. False when none has.
    template <class Step> bool forEachRow(std::string_view channel, Step step) const
    {
        const PKDataFrame frame = cut(channel);
        const PKVector* vector = frame.findVector(channel);
        if (!vector)
            return false;
        const auto values = vector->values();
        const auto seconds = rowDurations(frame);
        bool hasValues = false;
        for (size_t row = 0; row < std::min(values.size(), seconds.size()); ++row) {
            if (isMissingValue(values[row]))
                continue;
            step(values[row], seconds[row]);
            hasValues = true;
        }
        return hasValues;
    }

    // How long the channel stood above a limit.
    double timeAbove(std::string_view channel, double limit) const
    {
        double total = 0;
        const bool exists = forEachRow(
            channel, [&](double value, double seconds) { total += value > limit ? seconds : 0; });
        return exists ? total : missingValue;
    }

    // The sum of value times seconds: the joules of a power in watts.
    double integral(std::string_view channel) const
    {
        double total = 0;
        const bool exists
            = forEachRow(channel, [&](double value, double seconds) { total += value * seconds; });
        return exists ? total : missingValue;
    }

    // How much less of the channel a heart beat yields in the second half than in the first.
    double decoupling(std::string_view channel) const
    {
        std::array<double, 2> perBeat;
        for (int half = 0; half < 2; ++half) {
            const Stretch part(_frames, _start + half * _length / 2, _length / 2);
            perBeat[half] = ratio(part.mean(channel), part.mean(Channel::heartrate));
        }
        const double kept = ratio(perBeat[1], perBeat[0]);
        return isMissingValue(kept) ? missingValue : 1 - kept;
    }

private:
    const PKDataFrameList& _frames;
    double _start;
    double _length;
};

// Calls step(end, seconds) for each row of one frame that is no pause. A frame of time and distance alone has
// no pauses. False without any frame.
template <class Step>
bool forEachRecordedRow(const PKDataFrameList& frames, const Stretch& stretch, Step step)
{
    const PKDataFrame* counted = nullptr;
    for (const auto& frame : frames.frames()) {
        const PKVector* time = frame->findVector(Channel::elapsedtime);
        if (time && !time->isEmpty()
            && (!counted || (!hasSensorSamples(*counted) && hasSensorSamples(*frame))))
            counted = frame.get();
    }
    if (!counted)
        return false;
    const PKDataFrame frame = stretch.cut(*counted);
    const auto ends = frame.findVector(Channel::elapsedtime)->values();
    const auto recorded = recordedRows(frame);
    const auto seconds = rowDurations(frame);
    for (size_t row = 0; row < seconds.size(); ++row)
        if (recorded[row] || !hasSensorSamples(*counted))
            step(ends[row], seconds[row]);
    return true;
}

double recordedDuration(const PKDataFrameList& frames, const Stretch& stretch)
{
    double total = 0;
    const bool exists
        = forEachRecordedRow(frames, stretch, [&](double, double seconds) { total += seconds; });
    return exists ? total : missingValue;
}

// Whether a recording tells when she moved. A speed that stays 0 comes from a missing sensor.
bool knowsMovement(const PKDataFrameList& recording)
{
    const PKDataFrame* frame = findRecorded(recording, Channel::speed);
    if (!frame)
        return false;
    const PKVector& speeds = *frame->findVector(Channel::speed);
    const PKVectorLock lock(speeds);
    const PKVectorReader values(speeds);
    uint32_t row = 0;
    while (row < values.count() && (isMissingValue(values[row]) || values[row] <= standingOnLand))
        ++row;
    return row < values.count();
}

// The time of a ride that counts for its stress: all but time without power in which she did not move. A
// watch that is stopped long after the trainer was switched off has recorded her pulse until then. All of it
// counts without a power meter, or where nothing tells when she moved: power meters also die on the way.
double ridingTime(
    const PKDataFrameList& frames, const PKDataFrameList& moving, const Stretch& stretch, double duration)
{
    if (!findRecorded(moving, Channel::power) || !knowsMovement(moving))
        return duration;
    std::vector<double> ends, seconds;
    forEachRecordedRow(frames, stretch, [&](double end, double length) {
        ends.push_back(end);
        seconds.push_back(length);
    });
    PKDataFrame rows;
    rows.addVector(Channel::elapsedtime, PKVector(ends));
    const auto valuesOf = [&](std::string_view channel) {
        auto values = valuesAtRows(moving, rows, channel);
        values.resize(seconds.size(), missingValue);
        return values;
    };
    const auto power = valuesOf(Channel::power), speed = valuesOf(Channel::speed);
    // Up to a minute without power and speed counts, too, when she rides on after it. Some apps write them
    // in every few samples only, and a trainer may lose its connection.
    constexpr double longestSilence = 60;
    double total = 0, sinceLastValue = 0;
    for (size_t row = 0; row < seconds.size(); ++row) {
        const bool hasPower = !isMissingValue(power[row]), hasSpeed = !isMissingValue(speed[row]);
        sinceLastValue += seconds[row];
        if (hasPower || (hasSpeed && speed[row] > standingOnLand))
            total += sinceLastValue <= longestSilence ? sinceLastValue : seconds[row];
        if (hasPower || hasSpeed)
            sinceLastValue = 0;
    }
    return total;
}

// Rests at the wall are no swimming.
double swimmingTime(double movingDuration, double duration)
{
    return isMissingValue(movingDuration) || isNear0(movingDuration) ? duration : movingDuration;
}

// Keeps the values that could be computed, and hands each back for those that follow from it.
class Collected {
public:
    double put(std::string_view name, double value)
    {
        if (std::isfinite(value) && !isMissingValue(value))
            _metrics[std::string(name)] = value;
        return value;
    }
    double mean(std::string_view channel) const
    {
        const auto found = _metrics.find(std::string(channel) + ":avg");
        return found == _metrics.end() ? missingValue : found->second;
    }
    PKMetricMap take() { return std::move(_metrics); }

private:
    PKMetricMap _metrics;
};

double putDistance(Collected& metrics, const Stretch& stretch)
{
    double distance = missingValue;
    const PKDataFrame rows = stretch.cut(Channel::elapseddistance);
    if (const PKVector* counted = rows.findVector(Channel::elapseddistance); counted && !counted->isEmpty()) {
        const auto known = [](double value, const PKVector& other) {
            return isMissingValue(value) ? other.valueAt(0) : value;
        };
        const double begin
            = metrics.put(Metric::begindistance, known(counted->previousValue(), counted->firstValid()));
        const double end
            = metrics.put(Metric::enddistance, known(counted->lastValue(), counted->lastValid()));
        if (!isMissingValue(begin) && !isMissingValue(end))
            distance = end - begin;
    }
    if (isMissingValue(distance))
        distance = ratio(stretch.integral(Channel::speed), 3600);
    return metrics.put(Metric::distance, distance);
}

// The mean as the mean-maximal curve has it: gaps count as 0, unless they are short.
double peakMean(const PKDataFrame& frame, std::string_view channel, double length)
{
    const PKVector& time = *frame.findVector(Channel::elapsedtime);
    std::vector<PKMeanMaxEntry> whole { PKMeanMaxEntry(length) };
    return computeMeanMaxWindows(time, *frame.findVector(channel), time, GapMode::CountsAsZero, whole)
        ? whole.front().bestMean
        : missingValue;
}

void putSummaries(Collected& metrics, const Stretch& stretch, double length, std::string_view peakChannel)
{
    for (const auto channel : { Channel::power, Channel::heartrate, Channel::cadence, Channel::speed }) {
        const PKDataFrame frame = stretch.cut(channel);
        if (frame.isEmpty())
            continue;
        const std::string name(channel);
        metrics.put(name + ":min", frame.minimumOfChannel(channel).valueAt(0));
        metrics.put(name + ":max", frame.maximumOfChannel(channel).valueAt(0));
        metrics.put(name + ":avg",
            channel == peakChannel ? peakMean(frame, channel, length)
                                   : frame.timeWeightedMean(channel).valueAt(0));
    }
}

// Whether the power of a stretch says how hard all of it was. A ride goes on as before when the power meter
// dies. But "Other" may be a triathlon in one file, where only the ride may have power that counts.
bool isPowerTelling(const Stretch& stretch, std::string_view sportGroup, double duration)
{
    if (sportGroup != SportGroup::other)
        return true;
    constexpr double leastShare = 0.9;
    double measured = 0;
    stretch.forEachRow(Channel::rollingPower4, [&](double, double seconds) { measured += seconds; });
    return measured >= leastShare * duration;
}

// Reads what putSummaries put.
void putIntensity(Collected& metrics, const Stretch& stretch, std::string_view sportGroup, double duration)
{
    const double power4
        = isPowerTelling(stretch, sportGroup, duration) ? stretch.mean(Channel::rollingPower4) : missingValue;
    const double normalizedPower
        = metrics.put(Metric::np, isMissingValue(power4) ? missingValue : fourthRoot(power4));
    double speed4 = 0, seconds = 0;
    stretch.forEachRow(Channel::rollingGradedPace, [&](double speed, double step) {
        speed4 += speed * speed * speed * speed * step;
        seconds += step;
    });
    const double gradedSpeed = ratio(speed4, seconds);
    const double gradedPace = metrics.put(
        Metric::ngp, isMissingValue(gradedSpeed) ? missingValue : ratio(60, fourthRoot(gradedSpeed)));
    metrics.put(Metric::vi, ratio(normalizedPower, metrics.mean(Channel::power)));
    const double metresPerMinute = ratio(1000, gradedPace);
    metrics.put(Metric::ef,
        ratio(sportGroup == SportGroup::run ? metresPerMinute : normalizedPower,
            metrics.mean(Channel::heartrate)));
    metrics.put(Metric::pwhr, stretch.decoupling(Channel::power));
    metrics.put(Metric::pahr, stretch.decoupling(Channel::speed));
}

// How much had been climbed (direction 1) or descended (-1) at each row with a height, up to the last row
// that is asked for. A climb counts whole, from valley to peak, and lasts until as much height is lost again
// as makes a climb.
std::vector<double> climbedAtRows(const std::vector<double>& heights, double direction, size_t lastRow)
{
    // 1.5 m, less a little for rounding, as heights are kept in tenths. A smaller climb is noise that the
    // smoothing has left.
    constexpr double smallestClimb = 1.45;
    std::vector<double> climbed(heights.size(), missingValue);
    double before = 0; // what the earlier climbs add up to
    double valley = missingValue, peak = missingValue;
    size_t first = 0; // the row of the valley
    const auto endClimb = [&](size_t end) {
        if (peak - valley >= smallestClimb)
            before += peak - valley;
        else // too small, so its rows climb nothing after all
            for (size_t row = first; row < end; ++row)
                climbed[row] = isMissingValue(climbed[row]) ? missingValue : before;
        first = end;
    };
    for (size_t row = 0; row < heights.size(); ++row) {
        // What comes later only tells whether the last row's climb is large enough.
        if (row > lastRow && (first > lastRow || peak - valley >= smallestClimb))
            break;
        if (isMissingValue(heights[row]))
            continue;
        const double height = heights[row] * direction;
        if (height < valley || peak - height >= smallestClimb) {
            endClimb(row);
            valley = peak = height;
        }
        peak = std::max(peak, height);
        climbed[row] = before + peak - valley;
    }
    endClimb(heights.size());
    return climbed;
}

// A stretch has its part of the workout's climbs: five seconds on a hill are too short for one of their own.
void putClimbing(
    Collected& metrics, const PKDataFrameList& frames, const Stretch& stretch, double distance, double length)
{
    const PKDataFrame* recorded = frames.findFrameWithChannel(Channel::smoothedElevation);
    if (!recorded || !recorded->findVector(Channel::elapsedtime))
        return;
    const PKVector& time = *recorded->findVector(Channel::elapsedtime);
    const PKVector& elevation = *recorded->findVector(Channel::smoothedElevation);
    const auto heights = elevation.values();
    const size_t lastRow = time.findFirstAtOrAbove(stretch.end()); // beyond all rows where none is
    PKDataFrame rows;
    rows.addVector(Channel::elapsedtime, time);
    rows.addVector(Metric::elevationchange, elevation);
    rows.addVector(Metric::climbing, PKVector(climbedAtRows(heights, 1, lastRow)));
    rows.addVector(Metric::descending, PKVector(climbedAtRows(heights, -1, lastRow)));
    const PKDataFrame part = stretch.cut(rows);
    if (part.findVector(Metric::elevationchange)->firstValid().isMissing(0))
        return;
    const auto putGrowth = [&](std::string_view metric) {
        const PKVector& values = *part.findVector(metric);
        return metrics.put(metric, values.lastValid().valueAt(0) - values.firstValid().valueAt(0));
    };
    const double change = putGrowth(Metric::elevationchange);
    const double climbing = putGrowth(Metric::climbing);
    putGrowth(Metric::descending);
    metrics.put(Metric::grade, ratio(change / 1000, distance));
    metrics.put(Metric::vam, ratio(climbing * 3600, length));
}

} // namespace

PKMetricMap computeRangeMetrics(const PKDataFrameList& frames, double start, double length,
    std::string_view sportGroup, std::string_view peakChannel)
{
    const PKDataFrameList moving = withSpeed(frames, sportGroup);
    const Stretch stretch(moving, start, length);
    Collected metrics;
    metrics.put(Metric::elapsedduration, length);
    metrics.put(Metric::begintime, start);
    metrics.put(Metric::endtime, start + length);
    const double duration = metrics.put(Metric::duration, recordedDuration(frames, stretch));
    const double standing = sportGroup == SportGroup::swim ? 0 : standingOnLand;
    const double movingDuration
        = metrics.put(Metric::movingduration, stretch.timeAbove(Channel::speed, standing));
    metrics.put(Metric::tssduration,
        sportGroup == SportGroup::swim       ? swimmingTime(movingDuration, duration)
            : sportGroup == SportGroup::bike ? ridingTime(frames, moving, stretch, duration)
                                             : duration);
    const double turning = stretch.timeAbove(Channel::cadence, 0);
    metrics.put(
        Metric::pedalingduration, isMissingValue(turning) ? stretch.timeAbove(Channel::power, 0) : turning);
    const double distance = putDistance(metrics, stretch);
    metrics.put(Metric::work, stretch.integral(Channel::power));
    putSummaries(metrics, stretch, length, peakChannel);
    putIntensity(metrics, stretch, sportGroup, duration);
    putClimbing(metrics, moving, stretch, distance, length);
    return metrics.take();
}

double lengthOfRecorded(const PKDataFrameList& frames, double start, double length, double seconds)
{
    double end = start + length;
    forEachRecordedRow(frames, Stretch(frames, start, length), [&](double rowEnd, double rowSeconds) {
        if (seconds > 0 && seconds <= rowSeconds)
            end = rowEnd - rowSeconds + seconds;
        seconds -= rowSeconds;
    });
    return end - start;
}

PKLoad computeLoad(const std::function<double(std::string_view metric)>& metric, std::string_view sport,
    const PKThresholds& thresholds, double stressOverride)
{
    const double duration = metric(Metric::tssduration);
    if (!isMissingValue(stressOverride)) {
        const double square = ratio(stressOverride * 36, duration);
        return { isMissingValue(square) || square < 0 ? missingValue : std::sqrt(square), stressOverride };
    }
    PKLoad load;
    const auto group = sportGroup(sport);
    if (group == SportGroup::run) {
        load.intensity = ratio(thresholds.pace, metric(Metric::ngp));
    } else if (group == SportGroup::swim) {
        const double secondsPerKilometre = ratio(duration, metric(Metric::distance));
        load.intensity = ratio(thresholds.swimPace,
            isMissingValue(secondsPerKilometre) ? missingValue : secondsPerKilometre / 600);
    } else {
        load.intensity = ratio(metric(Metric::np), thresholds.power);
    }
    if (!isMissingValue(load.intensity) && !isMissingValue(duration))
        load.stress = duration / 36 * load.intensity * load.intensity;
    return load;
}
