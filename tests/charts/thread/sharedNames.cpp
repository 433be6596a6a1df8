#include "charts/thread/SharedNames.h"
#include "core/app/PKApp.h"
#include "core/keys.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
using Names = std::vector<std::string>;
} // namespace

TEST(SharedNames, NewOnesGoInBetween)
{
    const struct {
        std::string_view units;
        std::vector<Names> series;
        Names shared;
    } cases[] = {
        { UnitsKey::none, { { "Bike", "Swim" }, { "Run", "Strength", "Walk" } },
            { "Bike", "Run", "Strength", "Swim", "Walk" } },
        { UnitsKey::none, { { "Swim", "Bike", "Run" }, { "bike", "run", "Swim" } },
            { "Swim", "Bike", "Run" } },
        { UnitsKey::none,
            { { "Tuesday", "Thursday" }, { "Monday", "Tuesday", "Wednesday", "Thursday", "Friday" } },
            { "Monday", "Tuesday", "Wednesday", "Thursday", "Friday" } },
        { UnitsKey::none, { { "Lap", "Rest", "Lap" }, { "Lap", "Lap", "Lap" } },
            { "Lap", "Rest", "Lap", "Lap" } },
        { UnitsKey::watts, { { "950 - 1,000", "1,000 - 1,050" }, { "50 - 100", "100 - 150" }, { "-50 - 0" } },
            { "-50 - 0", "50 - 100", "100 - 150", "950 - 1,000", "1,000 - 1,050" } },
        { UnitsKey::kph, { { "10.5 - 11" }, { "9.5 - 10", "10 - 10.5" } },
            { "9.5 - 10", "10 - 10.5", "10.5 - 11" } },
        { UnitsKey::hhmmss, { { "10:00:00 - 11:00:00" }, { "9:00:00 - 10:00:00" } },
            { "9:00:00 - 10:00:00", "10:00:00 - 11:00:00" } },
    };
    for (const auto& [units, series, expected] : cases) {
        SharedNames shared;
        for (const Names& names : series)
            shared.add(PKVector(names), PKApp::current()->unitsByName(units));
        EXPECT_EQ(shared.texts(), expected);
    }
}

TEST(SharedNames, ValuesAndLinksMoveTogether)
{
    const PKVector names(Names { "Run", "Bike", "Run" });
    SharedNames shared;
    shared.add(PKVector(Names { "Bike", "Hike", "Run" }), unitlessUnits());
    shared.add(names, unitlessUnits());
    ASSERT_THAT(shared.texts(), ElementsAre("Bike", "Hike", "Run", "Run"));
    const auto samples
        = shared.samples(names, PKVector(std::vector { 1., 2., 3. }), PKVector(Names { "a", "b", "c" }));
    EXPECT_THAT(samples->y.values, ElementsAre(2, missingValue, 1, 3));
    EXPECT_THAT(samples->link.texts(), ElementsAre("b", "", "a", "c"));
}
