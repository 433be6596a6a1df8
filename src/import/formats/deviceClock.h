#pragma once

#include "core/text/numbers.h"
#include "core/units/conversions.h"

#include <span>

// Satellites and networks set a device's clock while it records.

// Two samples between which the device learned the time count as so many seconds apart. Nobody knows the true
// number: until it has found a satellite, it counts from the end of 1989.
inline constexpr double stepOfClockSetting = 1;
// Whether the clock learned the time between two samples. Times are seconds since the end of 1989, the first
// that of the recording's first sample.
constexpr bool isClockSetting(double firstTime, double before, double after)
{
    constexpr double day = 86400, longestPause = 30 * day;
    return firstTime >= 0 && firstTime < day && after - before > longestPause;
}

// What a device's clock said when an activity or a lap began, or when it took a sample.
struct NotedTime {
    Milliseconds* time; // universal
    enum { Activity, Lap, Sample } of;
    double metres = missingValue; // of a sample that knows its distance
};

// Mends the times of one activity, in the order in which the device noted them: where the clock was set, they
// go on as if it had not been. The lag says how far the clock is behind since it was set back in an
// earlier activity; the answer says so for the next.
Milliseconds mendTimes(std::span<const NotedTime> notes, Milliseconds lag);
