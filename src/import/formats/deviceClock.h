#pragma once

// Without a satellite devices count from the end of 1989 until they learn the time. Nobody knows how long
// that step took, so the sample behind it stands a second after the one before. All in seconds; the first
// time is that of the recording since the epoch.
inline constexpr double stepOfClockSetting = 1;
constexpr bool isClockSetting(double firstTime, double before, double after)
{
    constexpr double day = 86400, longestPause = 30 * day;
    return firstTime >= 0 && firstTime < day && after - before > longestPause;
}
