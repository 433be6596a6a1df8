#include "core/app/PKApp.h"
#include "core/keys.h"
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

// In the pool a watch has no position: it counts lengths. Each becomes a row, and a rest between them one,
// too.
class PoolSwim {
public:
    PoolSwim(PKWorkoutDocument& workout, const FitData& data)
        : _workout(workout)
        , _data(data)
    {
    }
    void run();

private:
    struct Row {
        double elapsedTime = 0;
        double distance = 0; // km
        double speed = missingValue;
        double cadence = missingValue;
        double strokes = missingValue;
        std::string strokeType;
    };

    void addLength(size_t index);
    double durationOf(size_t index) const;
    void fillRow(const FitMessage& length, bool isActive);
    void addLap(const FitMessage&);
    std::unique_ptr<PKDataFrame> makeFrame() const;

    PKWorkoutDocument& _workout;
    const FitData& _data;
    std::vector<Row> _rows;
    double _poolLength = 0; // m
    double _distance = 0; // m
    double _elapsed = 0; // s
    uint32_t _lastStart = noFitTime;
    bool _isResting = false;
    bool _hasSwum = false; // since the last lap
    unsigned _laps = 0;
    unsigned _rests = 0;
    double _lapEnd = 0; // s
};

// How long a length took, which some watches write in parts of the same start. Missing when nothing tells.
double PoolSwim::durationOf(size_t index) const
{
    constexpr int mostParts = 100;
    const auto& messages = _data.messages;
    const uint32_t start = messages[index].time(FitLength::startTime);
    const auto elapsedOf = [](const FitMessage& length) { return length.value(FitLength::totalElapsedTime); };
    double duration = elapsedOf(messages[index]);
    auto next = messages.begin() + index;
    for (int parts = 0; parts < mostParts; ++parts) {
        next = std::find_if(next + 1, messages.end(), isLength);
        if (next == messages.end())
            break;
        const double more = elapsedOf(*next);
        if (start == noFitTime || next->time(FitLength::startTime) != start || std::isnan(more))
            break;
        duration = std::isnan(duration) ? more : toMilliseconds(duration + more);
    }
    if ((std::isnan(duration) || duration == 0) && next != messages.end() && start != noFitTime)
        if (const uint32_t nextStart = next->time(FitLength::startTime);
            nextStart != noFitTime && nextStart > start)
            duration = nextStart - start;
    return std::isnan(duration) ? missingValue : duration;
}

void PoolSwim::addLength(size_t index)
{
    constexpr double active = 1, shortest = 0.001;
    const FitMessage& length = _data.messages[index];
    const uint32_t start = length.time(FitLength::startTime);
    const bool isActive = length.value(FitLength::lengthType) == active;
    const bool hasStart = start != noFitTime;
    const bool isKnown = !_rows.empty() && hasStart && _lastStart != noFitTime && start <= _lastStart;
    const double duration = isKnown ? missingValue : durationOf(index);
    if (isMissingValue(duration) || duration < shortest) {
        if (hasStart && start == _lastStart && !_rows.empty())
            fillRow(length, isActive);
        return;
    }
    if (isActive) {
        _distance += _poolLength;
        _hasSwum = true;
    }
    if (isActive || !_isResting)
        _rows.emplace_back();
    _isResting = !isActive;
    _elapsed = toMilliseconds(_elapsed + duration);
    _rows.back().elapsedTime = _elapsed;
    _lastStart = start;
    fillRow(length, isActive);
}

void PoolSwim::fillRow(const FitMessage& length, bool isActive)
{
    Row& row = _rows.back();
    row.distance = _distance / 1000;
    if (!isActive) {
        row.speed = row.cadence = row.strokes = 0;
        row.strokeType = "Rest";
        return;
    }
    if (const double speed = length.value(FitLength::averageSpeed); !std::isnan(speed))
        row.speed = speed * 3600 / 1000;
    if (const double cadence = length.value(FitLength::averageCadence); !std::isnan(cadence))
        row.cadence = cadence;
    if (const double strokes = length.value(FitLength::totalStrokes); !std::isnan(strokes))
        row.strokes = isMissingValue(row.strokes) ? strokes : row.strokes + strokes;
    constexpr uint8_t noStroke = 0xFF;
    if (const auto stroke = length.number(FitLength::swimStroke, noStroke); stroke != noStroke)
        row.strokeType = row.strokeType.empty() ? fitSwimStrokeName(stroke) : "Mixed";
}

void PoolSwim::addLap(const FitMessage& lap)
{
    double duration = lap.value(FitLap::totalElapsedTime);
    if (std::isnan(duration)) {
        const uint32_t start = lap.time(FitLap::startTime);
        if (start == noFitTime || lap.timestamp == noFitTime || start >= lap.timestamp)
            return;
        duration = lap.timestamp - start;
    }
    const double start = std::max(_elapsed - duration, _lapEnd);
    const double length = toMilliseconds(_elapsed - start);
    _lapEnd = _elapsed;
    if (length < 0.001 || _laps + _rests >= mostLaps)
        return;
    const std::string name = _hasSwum ? formatString("Lap %u", ++_laps) : formatString("Rest %u", ++_rests);
    _hasSwum = false;
    const auto range = std::make_shared<PKWorkoutRangeItem>(
        name, _workout.newRangeId(), PKWorkoutRangeItem::Kind::Device, start, length);
    range->addTag(RangeTag::device);
    _workout.addRange(range);
}

std::unique_ptr<PKDataFrame> PoolSwim::makeFrame() const
{
    auto frame = std::make_unique<PKDataFrame>();
    const auto rows = uint32_t(_rows.size());
    const auto add = [&](std::string_view channel, double Row::*member) -> PKVector& {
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
    add(Channel::elapsedtime, &Row::elapsedTime).setPreviousValue(0);
    add(Channel::elapseddistance, &Row::distance).setPreviousValue(0);
    if (isMeasured(FitLength::averageSpeed))
        add(Channel::speed, &Row::speed);
    if (isMeasured(FitLength::averageCadence))
        add(Channel::cadence, &Row::cadence);
    if (isMeasured(FitLength::totalStrokes))
        add(Channel::strokecount, &Row::strokes);
    if (isMeasured(FitLength::swimStroke)) {
        std::vector<std::string> types(rows);
        std::ranges::transform(_rows, types.begin(), &Row::strokeType);
        frame->addVector(Channel::stroketype, PKVector(std::move(types)));
    }
    return frame;
}

void PoolSwim::run()
{
    if (_data.firstSession)
        if (const double metres = _data.firstSession->value(FitSession::poolLength); !std::isnan(metres))
            _poolLength = metres;
    for (size_t i = 0; i < _data.messages.size(); ++i)
        if (isLength(_data.messages[i]))
            addLength(i);
        else if (_data.messages[i].definition->message == FitMessageNumber::lap)
            addLap(_data.messages[i]);
    (void)_workout.addDataFrame(makeFrame());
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
