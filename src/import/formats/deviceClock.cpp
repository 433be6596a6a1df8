#include "import/formats/deviceClock.h"

#include "core/time/PKDateTime.h"
#include "core/units/conversions.h"

#include <algorithm>
#include <optional>

namespace {

class Clock {
public:
    Clock(std::span<const NotedTime> notes, int64_t lag)
        : _notes(notes)
        , _lag(lag)
    {
    }
    int64_t mend();

private:
    void mendSample(size_t index);
    bool isSetBack(size_t index) const;
    void followLatest(int64_t time);
    bool isSetAfter(int64_t earlier, int64_t time) const;
    void moveAllBefore(size_t index);

    const std::span<const NotedTime> _notes;
    int64_t _lag;
    int64_t* _lapStart = nullptr; // until the lap has a sample

    // Of the samples so far.
    std::optional<int64_t> _first;
    int64_t _latest = 0;
    int64_t _step = 1000; // ms, that led to the latest
    double _distance = missingValue; // m, at the latest
};

// Whether a sample that lies before the latest one was taken after it, by a clock that was set back. Then its
// distance is longer; else the file is only out of order. While the distance stands still, as at a traffic
// light, the next samples decide, until one reaches the latest time.
bool Clock::isSetBack(size_t index) const
{
    constexpr size_t longestWait = 1000; // samples
    const auto rest = _notes.subspan(index);
    for (const NotedTime& note : rest.first(std::min(rest.size(), longestWait))) {
        if (note.of != NotedTime::Sample || isMissingValue(_distance) || *note.time + _lag >= _latest)
            return false;
        if (!isMissingValue(note.distance) && note.distance != _distance)
            return note.distance > _distance;
    }
    return false;
}

// Follows a clock that was set back: the sample of that time moves a step behind the latest.
void Clock::followLatest(int64_t time)
{
    const int64_t change = _latest + _step - time;
    if (_lapStart && *_lapStart <= time)
        *_lapStart += change;
    _lag += change;
}

bool Clock::isSetAfter(int64_t earlier, int64_t time) const
{
    const int64_t epoch = PKDateTime(1989, 12, 31, 0, 0, 0).millisecondsSinceStart();
    const auto seconds = [&](int64_t time) { return toSeconds(time - epoch); };
    return isClockSetting(seconds(*_first), seconds(earlier), seconds(time));
}

// Follows a clock that has learned the time: what it noted until then moves up to this sample.
void Clock::moveAllBefore(size_t index)
{
    const int64_t time = *_notes[index].time + _lag;
    const int64_t change = time - int64_t(stepOfClockSetting * 1000) - _latest;
    for (const NotedTime& earlier : _notes.first(index))
        if (isSetAfter(*earlier.time, time))
            *earlier.time += change;
    *_first += change;
}

void Clock::mendSample(size_t index)
{
    constexpr int64_t longestStep = 30000; // a longer one was a pause
    int64_t& time = *_notes[index].time;
    if (!_first)
        _first = _latest = _lapStart ? *_lapStart : time + _lag;
    const int64_t step = time + _lag - _latest;
    const bool isOutOfOrder = step < 0 && !isSetBack(index);
    if (step < 0 && !isOutOfOrder)
        followLatest(time + _lag);
    else if (isSetAfter(_latest, time + _lag))
        moveAllBefore(index);
    else if (step > 0)
        _step = std::min(step, longestStep);
    time += _lag;
    if (_lapStart && time >= *_lapStart)
        _lapStart = nullptr;
    if (isOutOfOrder)
        return;
    _latest = time;
    if (!isMissingValue(_notes[index].distance))
        _distance = _notes[index].distance;
}

int64_t Clock::mend()
{
    for (size_t index = 0; index < _notes.size(); ++index) {
        const NotedTime& note = _notes[index];
        if (note.of == NotedTime::Sample) {
            mendSample(index);
            continue;
        }
        *note.time += _lag;
        if (note.of == NotedTime::Lap)
            _lapStart = note.time;
    }
    return _lag;
}

} // namespace

int64_t mendTimes(std::span<const NotedTime> notes, int64_t lag)
{
    return Clock(notes, lag).mend();
}
