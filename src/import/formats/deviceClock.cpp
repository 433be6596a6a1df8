#include "import/formats/deviceClock.h"

#include "core/time/PKDateTime.h"

#include <algorithm>
#include <optional>

namespace {

class Clock {
public:
    Clock(std::span<const NotedTime> notes, Milliseconds lag)
        : _notes(notes)
        , _lag(lag)
    {
    }
    Milliseconds mend();

private:
    void mendSample(size_t index);
    bool isSetBack(size_t index) const;
    void followLatest(Milliseconds time);
    bool isSetAfter(Milliseconds earlier, Milliseconds time) const;
    void moveAllBefore(size_t index);

    const std::span<const NotedTime> _notes;
    Milliseconds _lag;
    Milliseconds* _lapStart = nullptr; // until the lap has a sample

    // Of the samples so far.
    std::optional<Milliseconds> _first;
    Milliseconds _latest = 0;
    Milliseconds _step = 1000; // that led to the latest
    double _metres = missingValue; // at the latest
};

// Whether a sample that lies before the latest one was taken after it, by a clock that was set back. Then its
// distance is longer; else the file is only out of order. While the distance stands still, as at a traffic
// light, the next samples decide, until one reaches the latest time.
bool Clock::isSetBack(size_t index) const
{
    constexpr size_t longestWait = 1000; // samples
    const auto rest = _notes.subspan(index);
    for (const NotedTime& note : rest.first(std::min(rest.size(), longestWait))) {
        if (note.of != NotedTime::Sample || isMissingValue(_metres) || *note.time + _lag >= _latest)
            return false;
        if (!isMissingValue(note.metres) && note.metres != _metres)
            return note.metres > _metres;
    }
    return false;
}

// Follows a clock that was set back: the sample of that time moves to one step after the latest.
void Clock::followLatest(Milliseconds time)
{
    const Milliseconds change = _latest + _step - time;
    if (_lapStart && *_lapStart <= time)
        *_lapStart += change;
    _lag += change;
}

bool Clock::isSetAfter(Milliseconds earlier, Milliseconds time) const
{
    const Milliseconds epoch = PKDateTime(1989, 12, 31, 0, 0, 0).millisecondsSinceStart();
    const auto seconds = [&](Milliseconds time) { return toSeconds(time - epoch); };
    return isClockSetting(seconds(*_first), seconds(earlier), seconds(time));
}

// Follows a clock that has learned the time: what it noted until then moves up to this sample.
void Clock::moveAllBefore(size_t index)
{
    const Milliseconds time = *_notes[index].time + _lag;
    const Milliseconds change = time - Milliseconds(stepOfClockSetting * 1000) - _latest;
    for (const NotedTime& earlier : _notes.first(index))
        if (isSetAfter(*earlier.time, time))
            *earlier.time += change;
    *_first += change;
}

void Clock::mendSample(size_t index)
{
    constexpr Milliseconds longestStep = 30000; // a longer one was a pause
    Milliseconds& time = *_notes[index].time;
    if (!_first)
        _first = _latest = _lapStart ? *_lapStart : time + _lag;
    const Milliseconds step = time + _lag - _latest;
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
    if (!isMissingValue(_notes[index].metres))
        _metres = _notes[index].metres;
}

Milliseconds Clock::mend()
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

Milliseconds mendTimes(std::span<const NotedTime> notes, Milliseconds lag)
{
    return Clock(notes, lag).mend();
}
