#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/units/conversions.h"
#include "import/fit/fitData.h"
#include "import/fit/fitNames.h"
#include "import/formats/fillWorkout.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>
#include <cmath>

namespace {

bool isLength(const FitMessage& message)
{
    return message.definition->message == FitMessageNumber::length;
}

// The seconds that a watch tells; 0 where it tells none, or a day and more. Some watches end a rest before it
// began. The negative duration overflows and reads as some 36 hours.
double believableSeconds(double told)
{
    constexpr double day = 86400;
    return told < day ? told : 0;
}

// Makes a row of each length that the watch counted in the pool, where it has no position, and of each rest
// between them.
//
// The lengths of a lap share its totals, which are right even where the watch missed the turns of a drill, or
// noticed the end of a rest only when the next length had begun.
class PoolSwim {
public:
    PoolSwim(PKWorkoutDocument& workout, const FitData& data)
        : _workout(workout)
        , _data(data)
    {
    }
    void run();

private:
    // A length of the pool, or a rest at its wall.
    struct Length {
        uint32_t start = noFitTime;
        double duration = 0; // as the watch measured it
        bool isSwum = false;
        double speed = missingValue;
        double cadence = missingValue;
        double strokes = missingValue;
        std::string strokeType {};
        double endTime = 0; // since the workout began
        double endDistance = 0;

        void addPart(const FitMessage&);
    };
    struct Lap {
        double start = 0;
        double duration = 0; // 0 when the watch does not tell it
        double metres = NAN; // NaN when the watch does not tell them
        bool isOfWatch = false;
        std::vector<Length> lengths {};
    };

    void readLaps();
    std::vector<Length> readLengths() const;
    void mendStarts(std::vector<Length>&) const;
    void addLap(Lap&);
    void addRange(bool isRest, double start);
    std::unique_ptr<PKDataFrame> makeFrame() const;

    PKWorkoutDocument& _workout;
    const FitData& _data;
    double _poolMetres = 0;
    std::vector<Lap> _laps;
    double _end = INFINITY; // of the last lap, where the laps fill the session
    std::vector<Length> _rows;
    double _elapsed = 0;
    double _metres = 0;
    unsigned _swumLaps = 0;
    unsigned _rests = 0;
};

void PoolSwim::run()
{
    constexpr double fastest = 2.5; // m/s
    if (_data.firstSession)
        if (const double metres = _data.firstSession->value(FitSession::poolLength); !std::isnan(metres))
            _poolMetres = metres;
    readLaps();
    auto current = _laps.begin();
    uint32_t lastStart = 0;
    for (Length& length : readLengths()) {
        if (!length.duration || length.start < lastStart)
            continue;
        // A lap ends where the next one begins, even if the file tells of all laps at its end.
        if (length.start != noFitTime) {
            lastStart = length.start;
            while (current + 1 != _laps.end() && (current + 1)->start <= length.start)
                ++current;
        }
        // A length counts as a rest when its speed is 0 and nobody swims that far in its time: a watch may
        // write what is left of a lap after its last turn as one more length.
        if (length.speed == 0 && _poolMetres > fastest * length.duration)
            length.isSwum = false;
        auto& lengths = current->lengths;
        if (!length.isSwum && !lengths.empty() && !lengths.back().isSwum)
            lengths.back().duration += length.duration; // the same rest
        else
            lengths.push_back(std::move(length));
    }
    for (Lap& lap : _laps)
        addLap(lap);
    (void)_workout.addDataFrame(makeFrame());
}

void PoolSwim::readLaps()
{
    constexpr double longestDistance = 1e6; // m; a negative distance reads as 42,949 km
    constexpr double rounding = 1;
    double end = _data.sessionStartTime; // of the laps before
    double total = 0; // of all laps
    for (const FitMessage& message : _data.messages) {
        if (message.definition->message != FitMessageNumber::lap)
            continue;
        const uint32_t start = message.time(FitLap::startTime);
        const double timer = message.value(FitLap::totalTimerTime);
        const double metres = message.value(FitLap::totalDistance);
        Lap lap { .start = start == noFitTime ? end : start,
            .duration
            = believableSeconds(std::isnan(timer) ? message.value(FitLap::totalElapsedTime) : timer),
            .metres = metres < longestDistance ? metres : NAN,
            .isOfWatch = true };
        end = std::max({ end, lap.start + lap.duration, message.number(fitTimestamp, 0.0) });
        total += lap.duration;
        _laps.push_back(std::move(lap));
    }
    if (!_laps.empty() && _data.sessionTimerTime > 0 && total >= _data.sessionTimerTime - rounding)
        _end = end;
    else
        _laps.push_back({ .start = std::floor(end) }); // what was swum after the last one
    // No lap begins after the next one: a rest that was over before it began holds no length.
    for (size_t i = _laps.size() - 1; i-- > 0;)
        _laps[i].start = std::min(_laps[i].start, _laps[i + 1].start);
    // Where no lap has a distance above 0, the watch does not know the distances.
    if (std::ranges::none_of(_laps, [](const Lap& lap) { return lap.metres > 0; }))
        for (Lap& lap : _laps)
            lap.metres = NAN;
}

// Messages with the same start become one length: some watches write a length in parts, others give all
// lengths of a drill one start.
auto PoolSwim::readLengths() const -> std::vector<Length>
{
    constexpr size_t mostLengths = 100'000; // 2,500 km; a damaged file may tell of millions
    std::vector<Length> lengths;
    for (const FitMessage& message : _data.messages) {
        if (!isLength(message) || lengths.size() == mostLengths)
            continue;
        const uint32_t start = message.time(FitLength::startTime);
        if (lengths.empty() || start == noFitTime || start != lengths.back().start) {
            if (!lengths.empty() && !lengths.back().duration && start > lengths.back().start)
                lengths.back().duration = believableSeconds(start - lengths.back().start);
            lengths.push_back({ .start = start });
        }
        lengths.back().addPart(message);
    }
    mendStarts(lengths);
    return lengths;
}

// Moves back the lengths that begin after the end of the last lap, so that the last of them ends there. After
// a length with a broken duration, all others begin days late.
void PoolSwim::mendStarts(std::vector<Length>& lengths) const
{
    const auto isLate
        = [this](const Length& length) { return length.start != noFitTime && length.start >= _end; };
    if (lengths.empty() || !isLate(lengths.back()))
        return;
    const Length& last = lengths.back();
    if (!last.isSwum && std::ranges::count_if(lengths, isLate) == 1) {
        lengths.pop_back(); // the rest after the swim
        return;
    }
    // Rounded down, as a length that moves farther may leave its lap.
    const double delay = std::floor(last.start + last.duration - _end);
    for (Length& length : lengths)
        if (isLate(length))
            length.start = uint32_t(std::max(length.start - delay, 0.0));
}

void PoolSwim::Length::addPart(const FitMessage& part)
{
    constexpr double active = 1;
    duration += believableSeconds(part.value(FitLength::totalElapsedTime));
    if (part.value(FitLength::lengthType) != active)
        return;
    isSwum = true;
    if (const double metresPerSecond = part.value(FitLength::averageSpeed); !std::isnan(metresPerSecond))
        speed = kilometresPerHour(metresPerSecond);
    if (const double average = part.value(FitLength::averageCadence); !std::isnan(average))
        cadence = average;
    if (const double more = part.value(FitLength::totalStrokes); !std::isnan(more))
        strokes = isMissingValue(strokes) ? more : strokes + more;
    constexpr uint8_t noStroke = 0xFF;
    if (const auto stroke = part.number(FitLength::swimStroke, noStroke); stroke != noStroke)
        strokeType = strokeType.empty() ? fitSwimStrokeName(stroke) : "Mixed";
}

void PoolSwim::addLap(Lap& lap)
{
    constexpr double shortest = 0.001;
    const auto swum = double(std::ranges::count_if(lap.lengths, &Length::isSwum));
    const bool isRest = std::isnan(lap.metres) ? !swum : !lap.metres;
    double measured = 0;
    for (const Length& length : lap.lengths)
        measured += length.duration;
    if (!lap.duration)
        lap.duration = measured;
    if (lap.duration < shortest)
        return;
    if (isRest || !swum) { // nothing says more than the lap itself
        measured = lap.duration;
        lap.lengths = { Length {
            .duration = measured, .isSwum = !isRest, .speed = kilometresPerHour(lap.metres / measured) } };
    }
    const double metresPerLength = std::isnan(lap.metres) ? _poolMetres : lap.metres / std::max(swum, 1.0);
    const double start = _elapsed;
    double passed = 0;
    for (Length& length : lap.lengths) {
        passed += length.duration;
        _elapsed = roundToThousandths(start + lap.duration * passed / measured);
        if (length.isSwum) {
            _metres += metresPerLength;
        } else {
            length.speed = length.cadence = length.strokes = 0;
            length.strokeType = "Rest";
        }
        length.endTime = _elapsed;
        length.endDistance = _metres / 1000;
        _rows.push_back(std::move(length));
    }
    if (lap.isOfWatch)
        addRange(isRest, start);
}

void PoolSwim::addRange(bool isRest, double start)
{
    if (_swumLaps + _rests >= mostLaps)
        return;
    const std::string name = isRest ? formatString("Rest %u", ++_rests) : formatString("Lap %u", ++_swumLaps);
    const auto range = std::make_shared<PKWorkoutRangeItem>(name, _workout.newRangeId(),
        PKWorkoutRangeItem::Kind::Device, start, roundToThousandths(_elapsed - start));
    range->addTag(RangeTag::device);
    _workout.addRange(range);
}

std::unique_ptr<PKDataFrame> PoolSwim::makeFrame() const
{
    auto frame = std::make_unique<PKDataFrame>();
    const auto rows = uint32_t(_rows.size());
    const auto add = [&](std::string_view channel, double Length::*member) -> PKVector& {
        std::vector<double> values(rows);
        std::ranges::transform(_rows, values.begin(), member);
        PKVector& vector = *frame->createVector(channel, rows, rows);
        vector.setValues(values);
        return vector;
    };
    const auto isMeasured = [&](uint8_t field) {
        return std::ranges::any_of(_data.messages, [&](const FitMessage& message) {
            return isLength(message) && !std::isnan(message.value(field));
        });
    };
    add(Channel::elapsedtime, &Length::endTime).setPreviousValue(0);
    add(Channel::elapseddistance, &Length::endDistance).setPreviousValue(0);
    if (isMeasured(FitLength::averageSpeed))
        add(Channel::speed, &Length::speed);
    if (isMeasured(FitLength::averageCadence))
        add(Channel::cadence, &Length::cadence);
    if (isMeasured(FitLength::totalStrokes))
        add(Channel::strokecount, &Length::strokes);
    if (isMeasured(FitLength::swimStroke)) {
        std::vector<std::string> types(rows);
        std::ranges::transform(_rows, types.begin(), &Length::strokeType);
        frame->addVector(Channel::stroketype, PKVector(std::move(types)));
    }
    return frame;
}

} // namespace

bool loadFITPoolSwim(PKWorkoutDocument& workout, const FitData& data, std::string& error)
{
    workout.setSportType(Sport::swim);
    if (data.messages.empty()) {
        error = "No records found in FIT file.";
        return false;
    }
    PoolSwim(workout, data).run();
    return true;
}
