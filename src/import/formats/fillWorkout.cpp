#include "import/formats/fillWorkout.h"

#include "core/channelTables.h"
#include "core/keys.h"
#include "core/samples/metresBetween.h"
#include "core/text/text.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/rows.h"

#include <algorithm>
#include <optional>

double outsideNumber(double value)
{
    constexpr double largest = 1e15;
    return std::isfinite(value) && std::fabs(value) <= largest ? value : missingValue;
}

double outsideNumber(std::string_view text)
{
    const double value = parseDouble(text);
    if (value != 0)
        return outsideNumber(value);
    // A device without a reading may write "nan" or "inf". To parseDouble they are 0, as any other word.
    const std::string_view word = text.substr(std::min(text.find_first_not_of(" \t\r\n+-"), text.size()), 3);
    return equalsIgnoreCase(word, "nan") || equalsIgnoreCase(word, "inf") ? missingValue : value;
}

bool isMeasured(std::string_view channel, double stored)
{
    constexpr int noTorque = 4627; // tenths of Nm, written by a hub without a reading
    constexpr double noPower = -100; // between this and 0 the meter is only not calibrated
    if (channel == Channel::torque)
        return roundToInt(stored * 10) != noTorque;
    if (channel == Channel::power)
        return stored > noPower && stored <= clampChannelValue(channel, stored);
    return channel != Channel::speed || nearlyEqual(stored, clampChannelValue(channel, stored));
}

// A first distance that takes a higher speed than this was counted before the start.
static constexpr double fastestStart = 0.028; // km/s

double DistanceCounter::next(double metres, double time)
{
    if (isMissingValue(metres))
        return _last;
    // A 0 after other distances does not tell yet whether the count begins anew: some watches write it while
    // they are paused. The next distance tells.
    if (metres == 0 && _last > 0) {
        _hasRead0 = true;
        return _last;
    }
    const double count = metres / 1000, highestCount = _last - _shift;
    // A count that falls, but keeps this share, was corrected: the distance waits until it has grown again.
    constexpr double leastKept = 0.9;
    if (_last == 0 && count + _shift > fastestStart * std::max(time, 1.0))
        _shift = -count;
    else if (count < highestCount * leastKept) // only after a 0 is all of the count known to be new
        _shift = _last - (_hasRead0 ? 0 : count);
    _hasRead0 = false;
    constexpr double farthest = 9999;
    return _last = std::clamp(count + _shift, _last, farthest);
}

void fillMetres(const std::vector<double>& times, const std::vector<bool>& hasValues,
    std::vector<double>& metres, const PauseRule& pauseRule)
{
    constexpr double shortestPause = 5; // without a value; in less, she moves on
    const size_t rows = std::min(times.size(), metres.size());
    const size_t counted = std::ranges::find_if_not(metres, isMissingValue) - metres.begin();
    if (counted > 0 && counted < rows && metres[counted] / 1000 <= fastestStart * (times[counted] - times[0]))
        metres[0] = 0;
    std::vector<double> ridden(rows); // without the pauses, in which nobody moves
    double idle = 0; // since the last value
    std::optional<size_t> last, before; // the last sample, and the last one with a distance
    for (size_t row = 0; row < rows; ++row) {
        ridden[row] = last ? ridden[*last] : 0;
        if (isMissingValue(times[row]))
            continue;
        double step = last ? std::max(times[row] - times[*last], 0.0) : 0;
        if (step > pauseRule.longestStep)
            step = pauseRule.stepBeside;
        idle = hasValues[row] ? 0 : idle + step;
        if (idle < shortestPause)
            ridden[row] += step;
        last = row;
        const double knownMetres = metres[row];
        if (isMissingValue(knownMetres))
            continue;
        if (before && knownMetres == 0 && metres[*before] > 0)
            continue; // which decides nothing, as for the DistanceCounter
        if (before && knownMetres >= metres[*before] && ridden[row] > ridden[*before])
            for (size_t i = *before + 1; i < row; ++i)
                if (isMissingValue(metres[i]))
                    metres[i] = std::lerp(metres[*before], knownMetres,
                        (ridden[i] - ridden[*before]) / (ridden[row] - ridden[*before]));
        before = row;
    }
}

void SampleSteps::add(double seconds)
{
    if (const Milliseconds milliseconds = std::llround(seconds * 1000); milliseconds > 0) {
        ++_counts[milliseconds];
        ++_count;
    }
}

double SampleSteps::dominant(double share, size_t ofSteps) const
{
    for (const auto& [milliseconds, count] : _counts)
        if (double(count) / double(ofSteps) > share)
            return toSeconds(milliseconds);
    return missingValue;
}

// Steps up to this one are no pauses, even when the file's total is too short for them: it may be wrong, or
// leave out a swimmer's short rests.
double SampleSteps::usual() const
{
    constexpr double usualShare = 0.75;
    size_t count = 0;
    for (const auto& [milliseconds, ofThem] : _counts)
        if (count += ofThem; double(count) >= usualShare * double(_count))
            return toSeconds(milliseconds);
    return 0;
}

// The longest step that is no pause, in whole seconds: if each longer one counts for no more than it, all
// steps together last as long as the time that was ridden.
double SampleSteps::longestRidden(double riddenTime) const
{
    if (riddenTime <= 0)
        return 0;
    double remaining = riddenTime;
    size_t longerSteps = _count;
    for (const auto& [milliseconds, count] : _counts) {
        const double step = toSeconds(milliseconds);
        if (step * double(longerSteps) > remaining)
            return std::min(limit, std::max(usual(), std::ceil(remaining / double(longerSteps))));
        remaining -= step * double(count);
        longerSteps -= count;
    }
    return limit;
}

PauseRule SampleSteps::pauseRule(double commonStep, double riddenTime, double accepted) const
{
    constexpr double rounding = 1.01; // each lap may leave out a second between two samples
    const double ridden = longestRidden(riddenTime), longestSleep = longestRidden(riddenTime * rounding);
    if (isMissingValue(commonStep)) {
        const double longestStep = riddenTime > 0 ? ridden : accepted;
        return { longestStep, longestStep, longestSleep };
    }
    // A longer gap between samples is a stop: some bike computers write none at lights while their timer
    // runs.
    constexpr double longestLoss = 10;
    const double longestStep = riddenTime > 0 ? std::min(longestLoss, ridden) : longestLoss;
    return { std::max(commonStep, longestStep), commonStep, longestSleep };
}

// Drops heart rates of 0, as from a strap that is not worn yet. Where a row has nothing else the 0 stays:
// without it the row would be a pause.
static void dropIdleHeartRates(PKDataFrame& frame)
{
    auto heartRate = frame.takeVector(Channel::heartrate);
    if (!heartRate)
        return;
    const auto isMeasuredOtherwise = recordedRows(frame);
    auto values = heartRate->values();
    for (size_t row = 0; row < std::min(values.size(), isMeasuredOtherwise.size()); ++row)
        if (values[row] == 0 && isMeasuredOtherwise[row])
            values[row] = missingValue;
    heartRate->setValues(values);
    frame.addVector(Channel::heartrate, std::move(*heartRate));
}

// Lets each heart rate hold until the next where many samples lack one: some watches and apps tell it every 4
// to 10 s, and all else each second. The samples between would count for no level. A row without any value
// stays a pause.
static void holdHeartRates(PKDataFrame& frame)
{
    constexpr double mostTold = 0.6; // of the samples
    constexpr double longestHold = 15;
    PKVector* heartRate = frame.findVector(Channel::heartrate);
    const PKVector* time = frame.findVector(Channel::elapsedtime);
    if (!heartRate || !time)
        return;
    const auto recorded = recordedRows(frame);
    if (heartRate->countValid().valueAt(0) >= mostTold * double(std::ranges::count(recorded, true)))
        return;
    auto values = heartRate->values();
    const auto times = time->values();
    std::optional<size_t> last; // the last row with a heart rate
    for (size_t row = 0; row < std::min(values.size(), times.size()); ++row) {
        if (isMissingValue(values[row]) || isMissingValue(times[row]))
            continue;
        if (last && times[row] - times[*last] <= longestHold)
            for (size_t i = *last + 1; i < row; ++i)
                if (recorded[i])
                    values[i] = values[*last];
        last = row;
    }
    heartRate->setValues(values);
}

// The distance at each row. Empty without positions. Where some are missing, as in a tunnel, it grows evenly.
// How far she went in a pause does not count: in the first step after it she is no faster than before.
static std::vector<double> distancesByPosition(const PKDataFrame& frame)
{
    constexpr double fastest = jumpSpeed / 3600; // km/s
    if (!frame.findVector(Channel::latitude) || !frame.findVector(Channel::longitude))
        return {};
    const auto latitudes = frame.findVector(Channel::latitude)->values();
    const auto longitudes = frame.findVector(Channel::longitude)->values();
    const auto seconds = rowDurations(frame);
    const auto recorded = recordedRows(frame);
    std::vector<double> distances(seconds.size()), ridden(seconds.size()); // without the pauses
    std::optional<size_t> before; // the last row with a position
    std::optional<double> kilometresPerSecond; // between the last two positions without a pause between them
    bool isPaused = false; // since the last position
    for (size_t row = 0; row < std::min({ distances.size(), latitudes.size(), longitudes.size() }); ++row) {
        distances[row] = row ? distances[row - 1] : 0;
        ridden[row] = (row ? ridden[row - 1] : 0) + (recorded[row] ? seconds[row] : 0);
        isPaused |= !recorded[row];
        if (!isPosition(latitudes[row], longitudes[row]))
            continue;
        const size_t first = std::exchange(before, row).value_or(row);
        const double time = ridden[row] - ridden[first];
        double step
            = metresBetween(latitudes[first], longitudes[first], latitudes[row], longitudes[row]) / 1000;
        const bool isAfterPause = std::exchange(isPaused, false);
        if (isAfterPause && kilometresPerSecond)
            step = std::min(step, *kilometresPerSecond * time);
        if (time <= 0 || step > fastest * time)
            continue;
        if (!isAfterPause)
            kilometresPerSecond = step / time;
        for (size_t i = first + 1; i <= row; ++i)
            distances[i] = distances[first] + step * (ridden[i] - ridden[first]) / time;
    }
    return distances;
}

// Replaces a distance that is missing or stays 0 by that between the positions, scaled to the file's total
// unless that is 0. A total that is far from it belongs to another ride: the recording then gets no distance.
static void mendDistance(PKDataFrame& frame, double total)
{
    if (const PKVector* counted = frame.findVector(Channel::elapseddistance)) {
        const auto isCounted = [](double value) { return !isMissingValue(value) && value > 0; };
        if (std::ranges::any_of(counted->values(), isCounted))
            return;
        frame.deleteVector(Channel::elapseddistance);
    }
    std::vector<double> distances = distancesByPosition(frame);
    if (distances.empty() || distances.back() <= 0)
        return;
    constexpr double mostOff = 2; // times
    const double scale = total > 0 ? total / distances.back() : 1;
    if (scale > mostOff || scale < 1 / mostOff)
        return;
    for (double& distance : distances)
        distance *= scale;
    const auto rows = uint32_t(distances.size());
    PKVector& distance = *frame.createVector(Channel::elapseddistance, rows, rows);
    distance.setValues(distances);
    distance.setPreviousValue(0);
}

// By how much the distance has grown in each row.
static std::vector<double> growthAtRows(const PKVector& distance)
{
    std::vector<double> growth = distance.values();
    double before = distance.previousValue();
    for (double& element : growth) {
        const double now = element;
        element = isMissingValue(now) || isMissingValue(before) ? 0 : now - before;
        before = isMissingValue(now) ? before : now;
    }
    return growth;
}

// Fills in the speeds between two told ones: these samples share what the distance has grown by, less what
// the told speed covers. None is faster than the fastest told, or a distance that the device corrects at the
// end would be a sprint. What is left over, up to 10 m, goes to the next samples, as distances tremble or
// grow in steps. But where no speed is told for long, the distance alone says how fast she was.
static void shareDistance(std::vector<double>& speeds, const std::vector<double>& growth,
    const std::vector<double>& durations, const std::vector<bool>& recorded, double fastest)
{
    constexpr double longestShared = 10, longestSilence = 30;
    constexpr double mostKilometresLeft = 0.01;
    double silence = 0; // since the last told speed
    double kilometres = 0, seconds = 0; // that the rows from the first one on share
    const size_t rows = std::min({ speeds.size(), growth.size(), recorded.size() });
    for (size_t row = 0, first = 0; row < rows; ++row) {
        const bool isTold = !isMissingValue(speeds[row]);
        kilometres += growth[row];
        if (isTold) {
            kilometres -= speeds[row] * durations[row] / 3600;
        } else if (recorded[row] || growth[row] > 0) {
            seconds += durations[row];
            silence += durations[row];
        }
        const bool isEnough = kilometres > 0 && (seconds >= longestShared || row + 1 == rows);
        if (!isTold && !isEnough)
            continue;
        const double highest = silence >= longestSilence ? jumpSpeed : fastest;
        const double speed = seconds > 0 ? std::clamp(kilometres * 3600 / seconds, 0.0, highest) : 0;
        for (; first <= row; ++first)
            if (seconds > 0 && recorded[first] && isMissingValue(speeds[first]))
                speeds[first] = speed;
        kilometres = std::clamp(kilometres - speed * seconds / 3600, 0.0, mostKilometresLeft);
        seconds = 0;
        silence = isTold ? 0 : silence;
    }
}

// Fills in speeds where many samples lack one: some apps tell it in a few samples only, and the others would
// pass for a rest.
static void fillSpeeds(PKDataFrame& frame)
{
    constexpr double mostMissing = 0.1; // of the samples
    PKVector* speed = frame.findVector(Channel::speed);
    const PKVector* distance = frame.findVector(Channel::elapseddistance);
    if (!speed || !distance)
        return;
    const auto recorded = recordedRows(frame); // a pause tells a distance, too, but never a speed
    const auto samples = double(std::ranges::count(recorded, true));
    if (speed->countValid().valueAt(0) >= (1 - mostMissing) * samples)
        return;
    const double fastest = speed->maximum().valueAt(0);
    if (isMissingValue(fastest) || fastest <= 0) { // a missing sensor
        frame.deleteVector(Channel::speed);
        return;
    }
    auto speeds = speed->values();
    shareDistance(speeds, growthAtRows(*distance), rowDurations(frame), recorded, fastest);
    speed->setValues(speeds);
}

// A row in which only the distance has grown gets what was measured last, or else what comes first. Some apps
// write each distance in a sample of its own, which would pass for a pause.
static void holdValuesWhileMoving(PKDataFrame& frame)
{
    const PKVector* distance = frame.findVector(Channel::elapseddistance);
    const auto recorded = recordedRows(frame);
    const auto firstRecorded = std::ranges::find(recorded, true);
    if (!distance || firstRecorded == recorded.end())
        return;
    const auto growth = growthAtRows(*distance);
    auto lastRecorded = uint32_t(firstRecorded - recorded.begin());
    bool isNeeded = false;
    std::vector<uint32_t> sources(recorded.size()); // the row whose values each row has
    for (uint32_t row = 0; row < sources.size(); ++row) {
        sources[row] = row;
        if (recorded[row]) {
            lastRecorded = row;
        } else if (growth[row] > 0) {
            sources[row] = lastRecorded;
            isNeeded = true;
        }
    }
    if (!isNeeded)
        return;
    for (const auto& [name, vector] : frame.channels())
        if (isSensorChannel(name))
            *frame.findVector(name) = vector.pick(sources);
}

// Drops the channels of a recording in which at most one row has a value, as of a strap that nobody wore. The
// other rows would pass for a pause, but all rows count where there is no sensor at all.
static void dropIdleSensors(PKDataFrame& frame)
{
    constexpr size_t fewestRows = 10; // in a shorter recording, a single value may tell enough
    const auto recorded = recordedRows(frame);
    if (recorded.size() < fewestRows || std::ranges::count(recorded, true) > 1)
        return;
    const PKDataFrame::Channels channels = frame.channels();
    for (const auto& [name, vector] : channels)
        if (isSensorChannel(name))
            frame.deleteVector(name);
}

void addRecording(PKWorkoutDocument& document, std::unique_ptr<PKDataFrame> recording, double totalDistance)
{
    dropIdleHeartRates(*recording);
    if (!document.findDataFrame(Channel::elapseddistance)) // else another frame has counted it
        mendDistance(*recording, totalDistance);
    fillSpeeds(*recording); // first: speeds that holdValuesWhileMoving repeats would pass for told ones
    holdHeartRates(*recording);
    holdValuesWhileMoving(*recording);
    dropIdleSensors(*recording);
    document.editFrames([&](PKDataFrameList& frames) { (void)frames.addFrame(recording); });
    // On the screen a completed distance hides a measured one.
    const auto frames = document.frames();
    const bool isMeasured
        = findRecorded(*frames, Channel::elapseddistance) || findRecorded(*frames, Channel::speed);
    document.setCompletedTotals(
        { .distance = totalDistance > 0 && !isMeasured ? totalDistance : missingValue });
}

void setTotalsWithoutSamples(PKWorkoutDocument& document, const PKWorkoutTotals& totals)
{
    if (document.frames()->frames().empty())
        document.setCompletedTotals(totals);
}

void addLap(
    PKWorkoutDocument& document, std::string_view name, double start, double length, double samplesEnd)
{
    constexpr double shortest = 0.001;
    length = std::min(length, samplesEnd - start);
    if (start < 0 || length < shortest || document.ranges().size() >= mostLaps)
        return;
    auto lap = std::make_shared<PKWorkoutRangeItem>(
        name, document.newRangeId(), PKWorkoutRangeItem::Kind::Device, start, length);
    if (startsWith(name, "Lap "))
        lap->addTag(RangeTag::device);
    document.addRange(std::move(lap));
}

void SessionSports::add(std::string_view sport)
{
    _groups.emplace(sportGroup(sport.empty() ? Sport::other : sport));
}
