#pragma once

#include "core/text/numbers.h"

#include <cmath>
#include <numbers>

// False where there is none: some devices write 0 for both while they have no satellite.
inline bool isPosition(double latitude, double longitude)
{
    return !isMissingValue(latitude) && !isMissingValue(longitude) && (latitude != 0 || longitude != 0);
}

// The positions are in degrees, and not far from each other.
inline double metresBetween(double latitude, double longitude, double otherLatitude, double otherLongitude)
{
    constexpr double earthRadius = 6371000; // m
    constexpr double radians = std::numbers::pi / 180;
    const double north = (otherLatitude - latitude) * radians;
    // The shorter way round: 180 and -180 degrees are the same meridian.
    const double east
        = std::remainder(otherLongitude - longitude, 360) * radians * std::cos(latitude * radians);
    return earthRadius * std::sqrt(east * east + north * north);
}
