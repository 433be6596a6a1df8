#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/keys.h"
#include "core/samples/metresBetween.h"
#include "import/fit/fitData.h"
#include "import/fit/fitPauses.h"
#include "import/fit/FitSamples.h"
#include "import/fit/fitTimes.h"
#include "import/formats/deviceClock.h"
#include "import/formats/fillWorkout.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/rows.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

namespace {

constexpr double sameMoment = 0.001;
constexpr double secondsPerDay = 86400;
constexpr double notSet = missingValue;
constexpr double longestOnLand = 30, longestInWater = 300; // a longer step is a pause

constexpr bool isSet(double value)
{
    return !isMissingValue(value);
}

// Makers whose head units need rules of their own.
namespace Maker {
constexpr uint16_t quarq = 7, saris = 9, timex = 16, hammerhead = 289;
}

bool hasRowTime(const FitMessage& message)
{
    return message.timestamp != noFitTime
        && (isRecord(message) || message.definition->message == FitMessageNumber::event);
}

// A lap as the device wrote it, in seconds of the device's clock.
struct FitLapEntry {
    double start;
    double duration;
    size_t message; // where in the file it stands: laps are written when they end
    bool isOfOneClock; // whether the clock was not set back while it ran

    double end() const { return start + duration; }
};

class FitConversion {
public:
    FitConversion(PKWorkoutDocument& workout, const FitData& data)
        : _workout(workout)
        , _data(data)
    {
    }
    void run();

private:
    void findBaseTime();
    const FitPause* pauseAfter(size_t message) const;
    bool survey();
    void findSwims();
    double sessionLength() const;
    std::optional<FitLapEntry> lapAt(size_t message) const;
    void collectLaps();
    void closeLapGaps();
    void convertSamples();
    double correctedTime(const FitMessage& source, size_t index);
    void setClockBack(double& time, size_t index);
    void cutJump(double& time, double remaining);
    void addRecord(const FitMessage&, double time);
    void endRowAt(double stop);
    double longestStep() const;
    void addLapRanges();
    void correctDistance();

    PKWorkoutDocument& _workout;
    const FitData& _data;
    FitSamples _samples;
    FitRiderState _rider;
    std::vector<FitPause> _pauses;
    std::vector<FitLapEntry> _laps;

    double _base = noFitTime; // the moment of elapsed time 0
    double _sessionStart = noFitTime;
    double _interval = notSet; // when nearly all steps are equal
    PauseRule _pauseRule;
    std::map<double, double> _swims; // of a triathlon: the start of each by its end

    double _lastTime = 0; // of the last row's record
    double _rowEnd = 0; // of the same row, which may reach beyond its record
    double _correction = 0; // what the clock is off by
    double _timerStart = notSet; // while the timer runs
};

void FitConversion::findBaseTime()
{
    for (const FitMessage& message : _data.messages) {
        uint32_t time = noFitTime;
        if (isRecord(message) || fitTimerChange(message) == FitTimerChange::Start)
            time = message.timestamp;
        else if (message.definition->message == FitMessageNumber::lap)
            time = message.time(FitLap::startTime);
        if (time != noFitTime) {
            _base = time;
            break;
        }
    }
    constexpr double longestDifference = 60;
    _sessionStart = _data.sessionStartTime;
    if (_data.sessionStartTime == noFitTime) {
        _sessionStart = _base;
    } else if (const double difference = std::fabs(_sessionStart - _base); difference > longestDifference) {
        PKApp::current()->log(
            "[FIT] Session timestamp %u is different than the first record timestamp %u by %f seconds.",
            _data.sessionStartTime, uint32_t(_base), difference);
        _sessionStart = _base;
    }
}

// Null where none begins right after the message.
const FitPause* FitConversion::pauseAfter(size_t message) const
{
    const auto pause = std::ranges::lower_bound(_pauses, message, {}, &FitPause::before);
    return pause != _pauses.end() && pause->before == message ? &*pause : nullptr;
}

// Looks at everything once, so that the columns and the gaps are known before the first row. False when all
// records are of one moment.
bool FitConversion::survey()
{
    SampleSteps steps;
    uint32_t stepCount = 0;
    double last = _base;
    size_t pauseEnd = 0; // of the last pause
    FitRiderState rider;
    for (size_t i = 0; i < _data.messages.size(); ++i) {
        const FitMessage& message = _data.messages[i];
        if (message.definition->message == FitMessageNumber::event) {
            if (pauseEnd && i == pauseEnd && message.timestamp != noFitTime)
                last = message.timestamp;
            rider.update(message);
        } else if (isRecord(message) && message.timestamp != noFitTime) {
            if (i >= pauseEnd && message.timestamp != last) {
                steps.add(message.timestamp - last);
                ++stepCount;
                last = message.timestamp;
            }
            _samples.announce(*message.definition);
            if (message.number<uint8_t>(FitRecord::balance, 0) & 0x80)
                _samples.setRightLegBalance();
        }
        if (const FitPause* pause = pauseAfter(i))
            pauseEnd = pause->end;
    }
    if (!stepCount)
        return false;
    _samples.announce(rider);
    _samples.createColumns(uint32_t(std::lround(stepCount * 1.1)));

    _interval = steps.dominant(0.95, stepCount);
    const bool isMixed = _data.sports.areMixed();
    if (isMixed)
        findSwims();
    _pauseRule = steps.pauseRule(_interval, _data.sessionTimerTime,
        _data.isInOpenWater() && !isMixed ? longestInWater : longestOnLand);
    _workout.setRecordingInterval(_interval);
    return true;
}

// Finds the times of a triathlon's swims. A session may tell only when it ended, and the first one's clock
// may have been wrong.
void FitConversion::findSwims()
{
    for (const FitMessage& swim : _data.swims) {
        const double length = swim.value(FitSession::totalElapsedTime);
        const uint32_t told = swim.time(FitSession::startTime);
        const bool isFirstSession = swim.bytes == _data.firstSession->bytes;
        const double start = isFirstSession ? _sessionStart
            : told != noFitTime             ? told
                                            : swim.timestamp - length;
        if (length > 0)
            _swims.emplace(start + length, start);
    }
}

// Without a pause at its end.
double FitConversion::sessionLength() const
{
    const double elapsed = _data.sessionElapsedTime;
    if (_pauses.empty() || _pauses.back().end < _data.messages.size())
        return elapsed;
    return std::min(elapsed, _data.messages[_pauses.back().before].timestamp - _sessionStart);
}

// Reads when a lap began and how long it lasted, its pauses included. Empty where the device does not tell.
std::optional<FitLapEntry> FitConversion::lapAt(size_t index) const
{
    const FitMessage& lap = _data.messages[index];
    const uint32_t start = lap.time(FitLap::startTime);
    const bool hasStart = start != noFitTime, hasEnd = lap.timestamp != noFitTime;
    // Below 0 where the clock was set back meanwhile
    const double span = hasStart && hasEnd ? double(lap.timestamp) - start : NAN;
    double duration = std::fmax(lap.value(FitLap::totalElapsedTime), lap.value(FitLap::totalTimerTime));
    if (std::isnan(duration) && span >= 0)
        duration = span;
    // Some watches end a rest before it began. The negative duration overflows and reads as some 36 hours.
    if (duration >= secondsPerDay && span < secondsPerDay)
        duration = std::max(span, 0.0);
    // Laps of this maker's devices last until their timestamp, as the elapsed time leaves out their pauses.
    // The timestamps of some others tell no end, but the start of the ride.
    if (_data.manufacturer == Maker::hammerhead && span > duration)
        duration = span;
    if (std::isnan(duration) || (!hasStart && !hasEnd))
        return {};
    duration = roundToThousandths(duration);
    // Some bike computers tell only the end of a lap.
    return FitLapEntry { hasStart ? start : lap.timestamp - duration, duration, index, !(span < 0) };
}

void FitConversion::collectLaps()
{
    for (size_t i = 0; i < _data.messages.size() && _laps.size() < mostLaps; ++i)
        if (_data.messages[i].definition->message == FitMessageNumber::lap)
            if (const auto lap = lapAt(i))
                _laps.push_back(*lap);
    // One lap that is the whole workout says nothing new.
    const double session = sessionLength();
    if (_laps.size() == 1 && session > 0 && _laps.front().duration >= session - 1)
        _laps.clear();
    if (!_laps.empty())
        closeLapGaps();
}

// Lets laps that follow one another meet: devices write their start in whole seconds, their duration in
// thousandths. The rest of the session after the last press of the button becomes a lap, too. A lap that
// would move too far keeps its start: some devices leave out the last second of each lap with a stop, and
// these gaps add up.
void FitConversion::closeLapGaps()
{
    constexpr double rounding = 1, farthest = 2.5, shortestRest = 10;
    double expected = _sessionStart;
    for (const FitLapEntry& lap : _laps) {
        if (std::fabs(lap.start - expected) > rounding)
            return;
        expected = lap.end();
    }
    double start = _sessionStart;
    for (FitLapEntry& lap : _laps) {
        if (std::fabs(lap.start - start) < farthest)
            lap.start = start;
        start = roundToThousandths(lap.end());
    }
    const double end = roundToThousandths(_sessionStart + sessionLength());
    if (end - start >= shortestRest)
        _laps.push_back({ start, end - start, _data.messages.size(), true });
}

// Follows a clock that went back: the record stands one step after the last row, and all that is later moves
// along.
void FitConversion::setClockBack(double& time, size_t index)
{
    const double step = isSet(_interval) ? _interval : 1;
    const double shift = _lastTime - time + step;
    for (FitLapEntry& lap : _laps)
        if (lap.message >= index && lap.isOfOneClock && lap.start >= time - step)
            lap.start += shift;
    _correction += shift;
    time += shift;
}

// Follows a clock that jumped ahead: the step is cut to the remaining seconds, and all that is later moves
// along.
void FitConversion::cutJump(double& time, double remaining)
{
    const double shift = time - _lastTime - remaining;
    for (FitLapEntry& lap : _laps)
        if (lap.start > _lastTime)
            lap.start = std::max(lap.start - shift, _lastTime);
        else if (lap.end() >= time)
            lap.duration -= shift;
    _correction -= shift;
    time -= shift;
}

double FitConversion::correctedTime(const FitMessage& source, size_t index)
{
    double time = source.timestamp + _correction;
    const bool isOfRecord = isRecord(source);
    if (isOfRecord)
        time += source.number(FitRecord::time128, 0.0);

    if (std::fabs(time - _lastTime) < sameMoment) {
        time = _lastTime;
        // A row stands at the end of its step, so the first one cannot be at 0.
        if (_samples.isEmpty() && isSet(_interval) && isRecord(_data.messages[index])) {
            _correction += _interval;
            time += _interval;
        }
    } else if (time < _lastTime) {
        // Events may be written late; only a record tells that the clock went back.
        if (isOfRecord)
            setClockBack(time, index);
        else
            time = _lastTime;
    } else if (isClockSetting(_base, _lastTime, time)) {
        // The start is counted back from the first record after the jump, so no event may take its place.
        if (isOfRecord)
            cutJump(time, stepOfClockSetting);
        else
            time = _lastTime;
    } else if (_lastTime >= _base && time - _lastTime > secondsPerDay) {
        cutJump(time, secondsPerDay); // nobody rides on for longer without a record
    }
    return time;
}

void FitConversion::convertSamples()
{
    constexpr uint16_t timexRunTrainer = 255;
    const auto& messages = _data.messages;
    // Some devices write a record or two before the session begins.
    _lastTime = _rowEnd = std::min(_sessionStart, _base);
    if (_data.manufacturer != Maker::timex || _data.product != timexRunTrainer || isSet(_interval))
        _timerStart = _lastTime;
    double lastInPause = _lastTime;
    size_t pauseEnd = 0; // of the last pause
    size_t next = 0;
    for (size_t i = 0; i < messages.size(); ++i) {
        const FitMessage& message = messages[i];
        const FitMessage* source = &message;
        if (_data.manufacturer == Maker::saris) {
            // Devices of this maker write the time of a record into the one after it.
            while (next < messages.size() && (next <= i || !hasRowTime(messages[next])))
                ++next;
            if (next < messages.size())
                source = &messages[next];
            else
                _correction += 1;
        }
        const double time = hasRowTime(*source) ? correctedTime(*source, i) : _lastTime;
        _rider.update(message);
        if (time < _lastTime || time - _base > longestWorkout)
            continue;
        if (isRecord(message)) {
            if (isSet(_timerStart))
                addRecord(message, time);
            else // the watch went on recording in a pause
                lastInPause = time;
        } else if (fitTimerChange(message) != FitTimerChange::None && !isSet(_timerStart) && i >= pauseEnd) {
            _timerStart = time;
        }
        if (const FitPause* pause = pauseAfter(i)) {
            endRowAt(time);
            _samples.leaveOutWay(pause->metres);
            _timerStart = notSet;
            pauseEnd = pause->end;
        }
    }
    // A pause at the end counts, as it does in other programs' copies: a duplicate is known by its length,
    // too.
    if (lastInPause - _rowEnd >= sameMoment && !_samples.isEmpty())
        _samples.appendPause(roundToThousandths(lastInPause - _base));
}

// In a swim records are rare: a watch finds no satellite under water, and in a pool it may write one only at
// the wall.
double FitConversion::longestStep() const
{
    const auto swim = _swims.upper_bound(_lastTime); // the first one that ends later
    const bool isSwimming = swim != _swims.end() && swim->second <= _lastTime + _pauseRule.longestStep;
    return isSwimming ? longestInWater : _pauseRule.longestStep;
}

void FitConversion::addRecord(const FitMessage& record, double time)
{
    constexpr uint16_t repeatingProducts[] = { 47807, 36881 };
    if (time <= _rowEnd) {
        // Where steps differ in length, the row of the second in which the timer starts again belongs to the
        // pause.
        const bool isOfPause = !isSet(_interval) && time == _timerStart;
        if (!_samples.isEmpty() && !isOfPause)
            _samples.fillLastRow(record, _rider);
        return;
    }
    const double step = time - _rowEnd;
    // A restart of the timer ends a pause of any length, unless the next row comes as soon as it would
    // without a pause.
    const bool isRestart
        = _timerStart - _rowEnd >= sameMoment && (!isSet(_interval) || step - _interval > sameMoment);
    const bool endsPause = isRestart || step - longestStep() > sameMoment;
    _lastTime = _rowEnd = time;
    if (endsPause) {
        double gap = time - _pauseRule.stepBeside;
        if (!isSet(_interval))
            gap = std::max(gap, _timerStart);
        if (gap >= _base)
            _samples.appendPause(roundToThousandths(gap - _base));
        if (time - gap < sameMoment)
            return;
    }
    if (time < _base)
        return;
    const bool repeatsValues = _data.manufacturer == Maker::quarq
        && std::ranges::find(repeatingProducts, _data.product) != std::end(repeatingProducts);
    _samples.appendRow(roundToThousandths(time - _base), repeatsValues);
    _samples.fillLastRow(record, _rider);
}

// Lets the last row before a pause last until the stop, as samples may come every few seconds only.
void FitConversion::endRowAt(double stop)
{
    const bool isPaused = _timerStart > _lastTime; // or no row has come since the pause ended
    if (isSet(_interval) || _samples.isEmpty() || isPaused || stop - _lastTime > longestStep())
        return;
    _rowEnd = stop;
    _samples.moveLastRow(roundToThousandths(stop - _base));
}

void FitConversion::addLapRanges()
{
    unsigned number = 0;
    for (const FitLapEntry& lap : _laps) {
        if (lap.start >= _lastTime)
            continue;
        double start = roundToThousandths(lap.start - _base);
        double length = roundToThousandths(lap.duration);
        if (start < 0) {
            length += start;
            start = 0;
        }
        if (length < sameMoment)
            continue;
        const auto range = std::make_shared<PKWorkoutRangeItem>(formatString("Lap %u", ++number),
            _workout.newRangeId(), PKWorkoutRangeItem::Kind::Device, start, length);
        range->addTag(RangeTag::device);
        _workout.addRange(range);
    }
}

// Scales the samples to the distance that a runner typed in from the treadmill. Indoors her watch only
// guesses: the records keep the guess, the session alone holds her correction.
void FitConversion::correctDistance()
{
    constexpr double rounding = 0.01;
    constexpr double largestFactor = 2; // beyond it the samples tell nothing of the pace
    const double corrected = _data.sessionDistance;
    const auto frames = _workout.frames();
    const PKDataFrame* placed = findRecorded(*frames, Channel::latitude);
    const auto isPlace = [](double latitude) { return isPosition(latitude, 0); };
    if (corrected <= 0
        || (placed && std::ranges::any_of(placed->findVector(Channel::latitude)->values(), isPlace)))
        return;
    const PKDataFrame* counted = findRecorded(*frames, Channel::elapseddistance);
    const double distance
        = counted ? counted->findVector(Channel::elapseddistance)->lastValid().valueAt(0) : 0;
    if (std::fabs(corrected - distance) < rounding)
        return;
    if (corrected > distance * largestFactor || distance > corrected * largestFactor) {
        PKWorkoutTotals totals = _workout.completedTotals();
        totals.distance = corrected;
        _workout.setCompletedTotals(totals);
        return;
    }
    _workout.editFrames([&](PKDataFrameList& edited) {
        for (const auto channel : { Channel::elapseddistance, Channel::speed })
            if (PKDataFrame* frame = findRecorded(edited, channel)) {
                PKVector& vector = *frame->findVector(channel);
                auto values = vector.values();
                for (double& value : values)
                    if (!isMissingValue(value))
                        value *= corrected / distance;
                vector.setValues(values);
            }
    });
}

void FitConversion::run()
{
    findBaseTime();
    _pauses = findFitPauses(_data, _base);
    const bool hasRows = survey();
    if (hasRows) {
        collectLaps();
        convertSamples();
        addRecording(_workout, _samples.makeFrame(), _data.sessionDistance);
        addLapRanges();
    }
    _workout.updateRangesFromData();
    _workout.setSportType(_data.sportName.empty() ? _workout.guessSportType() : _data.sportName);
    if (hasRows && sportGroup(_workout.sportType()) == SportGroup::run)
        correctDistance();
}

// The times between heartbeats, in a frame of their own.
void addHeartbeats(PKWorkoutDocument& workout, const std::vector<FitMessage>& messages)
{
    constexpr double longestInterval = 10; // the strap lost contact
    std::vector<double> times, intervals;
    double elapsed = 0;
    for (const FitMessage& message : messages) {
        const FitField* field = message.definition->findField(FitHrv::time);
        for (unsigned i = 0; field && i < field->count(); ++i) {
            const double interval = message.value(*field, i);
            if (!(interval < longestInterval)) // also skips missing values
                continue;
            times.push_back(elapsed += interval);
            intervals.push_back(interval);
        }
    }
    auto frame = std::make_unique<PKDataFrame>();
    const auto rows = uint32_t(times.size());
    frame->createVector(Channel::elapsedtime, rows, rows)->setValues(times);
    frame->createVector(Channel::hrv, rows, rows)->setValues(intervals);
    (void)workout.addDataFrame(std::move(frame));
}

} // namespace

bool loadFITRecords(PKWorkoutDocument& workout, const FitData& data, std::string& error)
{
    if (data.messages.empty())
        error = "No records found in FIT file.";
    else
        FitConversion(workout, data).run();
    if (!data.hrvMessages.empty())
        addHeartbeats(workout, data.hrvMessages);
    return !data.messages.empty();
}
