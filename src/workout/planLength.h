#pragma once

#include "core/text/numbers.h"

// Whether a recording is only a small part of what was planned, like the ride to work on the day of a long
// ride: it leaves the plan to the real one. Lengths are in seconds; false where one is missing.
inline bool isTooShortForPlan(double recorded, double planned)
{
    constexpr double leastShare = 1. / 3;
    return !isMissingValue(recorded) && !isMissingValue(planned) && recorded < planned * leastShare;
}
