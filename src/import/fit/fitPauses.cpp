#include "import/fit/fitPauses.h"

#include "import/fit/fitTimes.h"

#include <algorithm>
#include <cmath>

namespace {

// A stop of the timer, and what follows until the timer's next event.
struct TimerStop {
    size_t message;
    size_t lastRidden; // the last message before the pause: the stop, or a later sample of its second
    double time;
    double ridden; // for which the timer ran before
    double metres; // counted before
    bool isInPause; // as a recording is often stopped once more when it is saved
    bool isRecordedOn = false, isCountedOn = false, hasMoved = false;

    void addRecord(const FitMessage&, size_t place);
};

void TimerStop::addRecord(const FitMessage& record, size_t place)
{
    constexpr double standstill = 10; // m
    const double countedMetres = record.value(FitRecord::distance);
    const bool isCounted = countedMetres > 0;
    if (record.timestamp <= time) {
        lastRidden = place;
        metres = isCounted ? countedMetres : metres;
        return;
    }
    isRecordedOn = true;
    isCountedOn |= isCounted;
    hasMoved |= isCounted && std::fabs(countedMetres - metres) >= standstill; // or the count begins anew
}

// Whether the device stood still after a stop. Many count no distance indoors, so one that is missing or
// still 0 tells nothing.
bool standsStill(const TimerStop& stop)
{
    return stop.isCountedOn && stop.metres > 0 && !stop.hasMoved;
}

// Whether a stop begins a pause, or is part of one. It does where the timer starts next, and where it is
// stopped once more without a sample in between: the device has paused by itself, and later she presses stop.
// The stop that ends the recording begins none.
//
// When samples follow a stop, but no start, the start may be missing, and the ride goes on. But some devices
// record on while they are paused, until the ride is saved: so it is a pause where she stood still, or where
// the timer had run for just as long as the file says. That it had run for longer proves nothing: the time
// told for a day on skis leaves out the lifts.
bool beginsPause(const TimerStop& stop, FitTimerChange next, const std::vector<double>& toldTimes)
{
    constexpr double rounding = 5;
    const auto isAllOf = [&](double told) { return std::fabs(stop.ridden - told) <= rounding; };
    if (next == FitTimerChange::Start)
        return true;
    if (!stop.isRecordedOn)
        return stop.isInPause || next == FitTimerChange::Stop;
    return standsStill(stop) || std::ranges::any_of(toldTimes, isAllOf);
}

// For how long the timer ran: by the session, and by all laps together, as some apps tell it for laps only.
// Without a session the laps do not count: the device went off, and the last one is missing, too.
std::vector<double> toldTimerTimes(const FitData& data)
{
    double ofLaps = 0;
    for (const FitMessage& message : data.messages)
        if (message.definition->message == FitMessageNumber::lap)
            if (const double ofLap = message.value(FitLap::totalTimerTime); !std::isnan(ofLap))
                ofLaps += ofLap;
    std::vector<double> times { data.sessionTimerTime, data.firstSession ? ofLaps : 0 };
    std::erase(times, 0);
    return times;
}

struct CountedSample {
    size_t message;
    double time;
    double metres;
};

// The distance at an event. Between two samples it grows evenly.
double metresAt(const std::vector<CountedSample>& samples, size_t event, double time)
{
    const auto next = std::ranges::upper_bound(samples, event, {}, &CountedSample::message);
    if (next == samples.begin())
        return 0;
    const auto last = std::prev(next);
    if (next == samples.end())
        return last->metres;
    const double step = next->time - last->time;
    return std::lerp(
        last->metres, next->metres, step > 0 ? std::clamp((time - last->time) / step, 0.0, 1.0) : 1);
}

// Tells each pause how far the device counted on in it, where the file's total is nearer to the distance
// without that. Some apps leave it out of the total, but that of a day on skis holds the lifts.
void measureWays(std::vector<FitPause>& pauses, const FitData& data)
{
    const auto& messages = data.messages;
    std::vector<CountedSample> samples;
    for (size_t i = 0; i < messages.size(); ++i)
        if (isRecord(messages[i]))
            if (const double metres = messages[i].value(FitRecord::distance); metres > 0)
                samples.push_back({ i, double(messages[i].timestamp), metres });
    const auto at = [&](size_t event) { return metresAt(samples, event, messages[event].timestamp); };

    double wholeMetres = samples.empty() ? 0 : samples.back().metres, metresInPauses = 0;
    for (FitPause& pause : pauses) {
        if (pause.end == messages.size()) { // it has no rows
            wholeMetres = at(pause.before);
        } else {
            pause.metres = std::max(at(pause.end) - at(pause.before), 0.0);
            metresInPauses += pause.metres;
        }
    }
    const double totalMetres = data.sessionDistance * 1000;
    if (totalMetres <= 0
        || std::fabs(totalMetres - wholeMetres) <= std::fabs(totalMetres - (wholeMetres - metresInPauses)))
        for (FitPause& pause : pauses)
            pause.metres = 0;
}

} // namespace

std::vector<FitPause> findFitPauses(const FitData& data, double recordingStart)
{
    const std::vector<double> toldTimes = toldTimerTimes(data);
    std::vector<FitPause> pauses;
    std::optional<TimerStop> stop; // the timer's last event, if that was one
    double ridden = 0, runningSince = recordingStart, metres = 0;
    // Answers whether the timer stood until this message, and keeps that pause.
    const auto judgeStop = [&](size_t place, FitTimerChange next) {
        if (!stop || !beginsPause(*stop, next, toldTimes))
            return false;
        if (stop->isInPause)
            pauses.back().end = place;
        else // only where no start follows does a sample of the stop's second still count
            pauses.push_back({ next == FitTimerChange::Start ? stop->message : stop->lastRidden, place });
        return true;
    };
    for (size_t i = 0; i < data.messages.size(); ++i) {
        const FitMessage& message = data.messages[i];
        if (isRecord(message)) {
            if (const double countedMetres = message.value(FitRecord::distance); countedMetres > 0)
                metres = countedMetres;
            if (stop)
                stop->addRecord(message, i);
        } else if (const FitTimerChange change = fitTimerChange(message); change != FitTimerChange::None) {
            const double time = message.timestamp;
            if (stop && change == FitTimerChange::Stop && time == stop->time && !stop->isRecordedOn) {
                stop->message = stop->lastRidden = i; // the same stop, told twice
                continue;
            }
            const bool isInPause = judgeStop(i, change);
            if (isInPause) {
                ridden = stop->ridden;
                runningSince = time;
            }
            stop.reset();
            if (change == FitTimerChange::Stop)
                stop = { i, i, time, ridden + time - runningSince, metres, isInPause };
        }
    }
    judgeStop(data.messages.size(), FitTimerChange::None);
    measureWays(pauses, data);
    return pauses;
}
