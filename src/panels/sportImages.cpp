/*
 * Looks for a sport's figure by its own name, then by its group, and falls back to a general one.
 */
#include "panels/sportImages.h"

#include "core/channelTables.h"
#include "core/keys.h"

std::string_view sportImageName(std::string_view sport)
{
    using Figure = std::pair<std::string_view, std::string_view>;
    // The tables are local, but the views returned point to string literals and stay valid after
    // the call.
    constexpr Figure ofSports[] = { { Sport::mountainBike, "MountainBikeNeg" }, { Sport::walk, "WalkNeg" },
        { Sport::dayOff, "DayOffNeg" }, { Sport::strength, "StrengthNeg" } };
    constexpr Figure ofGroups[] = { { SportGroup::bike, "BikeNeg" }, { SportGroup::run, "RunNeg" },
        { SportGroup::swim, "SwimNeg" }, { SportGroup::row, "RowNeg" }, { SportGroup::xCSki, "SkiNeg" } };
    for (const auto& [name, image] : ofSports) {
        if (sport == name)
            return image;
    }
    for (const auto& [group, image] : ofGroups) {
        if (sportGroup(sport) == group)
            return image;
    }
    return "OtherNeg";
}
