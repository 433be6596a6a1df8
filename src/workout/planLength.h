#pragma once

#include "workout/document/PKWorkoutDocument.h"

// How long she would take for what is planned. Where a plan only says how far, the pace of what she has done
// tells. Missing when it says neither.
inline double lengthOfPlan(const PKWorkoutTotals& planned, const PKWorkoutTotals& done)
{
    const auto isSet = [](double value) { return !isMissingValue(value) && value > 0; };
    if (isSet(planned.duration))
        return planned.duration;
    return isSet(planned.distance) && isSet(done.distance) && isSet(done.duration)
        ? done.duration / done.distance * planned.distance
        : missingValue;
}

// Whether what she has done is only a small part of what was planned, like the ride to work on the day of a
// long ride, or the jog after a race: it leaves the plan to the real one. False where a length is missing.
inline bool isTooShortForPlan(const PKWorkoutTotals& done, const PKWorkoutTotals& planned)
{
    constexpr double leastShare = 1. / 3;
    const double length = lengthOfPlan(planned, done);
    return !isMissingValue(done.duration) && !isMissingValue(length) && done.duration < length * leastShare;
}
