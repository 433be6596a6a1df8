/*
 * Picks the timer's starts and stops out of the event messages, and keeps the start of a recording
 * in step with its samples when the clock is set on the way.
 */
#include "import/fit/fitTimes.h"

#include "import/formats/deviceClock.h"

FitTimerChange fitTimerChange(const FitMessage& message)
{
    constexpr double timer = 0, start = 0, stop = 1, stopAll = 4;
    if (message.definition->message != FitMessageNumber::event || message.value(FitEvent::event) != timer)
        return FitTimerChange::None;
    const double type = message.value(FitEvent::eventType);
    return type == start                  ? FitTimerChange::Start
        : type == stop || type == stopAll ? FitTimerChange::Stop
                                          : FitTimerChange::None;
}

void FitStart::begin(uint32_t time)
{
    if (_first == noFitTime)
        _first = _last = time;
}

void FitStart::addSample(uint32_t time)
{
    if (time == noFitTime)
        return;
    begin(time);
    // The span before the jump is kept: with _first 100, _last 130 and time 5000, _first becomes
    // 4970 less the step, as if _last lay one step before time.
    if (isClockSetting(_first, _last, time))
        _first = time - uint32_t(stepOfClockSetting) - (_last - _first);
    _last = time;
}
