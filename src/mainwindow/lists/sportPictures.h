/*
 * Pairs each listed sport with the names of two pictures, in a table fixed at compile time. A
 * reader that walks the table gets the sports in the order of the filter, so a new row belongs at
 * its place there.
 */
#pragma once

#include "core/keys.h"

struct SportPictures {
    std::string_view sport;
    std::string_view onGround; // cut out of a square
    std::string_view alone;
};

// In the order of the sport filter
inline constexpr SportPictures sportPictures[] = {
    { Sport::roadBike, "BikeNeg", "BikePos" },
    { Sport::mountainBike, "MountainBikeNeg", "MountainBikePos" },
    { Sport::run, "RunNeg", "RunPos" },
    { Sport::walk, "WalkNeg", "WalkPos" },
    { Sport::swim, "SwimNeg", "SwimPos" },
    { Sport::row, "RowNeg", "RowPos" },
    { Sport::xCSki, "SkiNeg", "SkiPos" },
    { Sport::strength, "StrengthNeg", "StrengthPos" },
    { Sport::dayOff, "DayOffNeg", "DayOffPos" },
    { Sport::other, "OtherNeg", "OtherPos" },
};
