#pragma once

#include <cstdint>

// From the units of files and clocks to those in which values are stored.

using Milliseconds = int64_t;

constexpr double toSeconds(double milliseconds)
{
    return milliseconds / 1000;
}

constexpr double kilometresPerHour(double metresPerSecond)
{
    return metresPerSecond * 3600 / 1000;
}
