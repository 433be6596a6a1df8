/*
 * Tests how SharedNames merges the names of several series into one list of places and then moves
 * a series' values, and their links, to the places of its names. All lists are added before
 * samples() is asked, because a later list can put new names between earlier ones. Fixed cases
 * check the order, random ones the matching of repeated names, and a last small one values and
 * links together.
 */
#include "charts/thread/SharedNames.h"
#include "core/app/PKApp.h"
#include "core/keys.h"

#include <gmock/gmock.h>

#include <numeric>
#include <random>

using testing::ElementsAre;

namespace {
using Names = std::vector<std::string>;
} // namespace

TEST(SharedNames, NewOnesGoInBetween)
{
    // Names found in both lists anchor the order, so Monday goes in before Tuesday although its
    // list comes second; case is ignored and the first spelling stays. With units, spans go by
    // number: as text, 1,000 would come before 950 and 10:00:00 before 9:00:00.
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
        { UnitsKey::none, // the last days, and more of them
            { { "Swim", "", "Run" }, { "Run", "Swim", "Ride", "Run", "Swim", "", "Run" } },
            { "Run", "Swim", "Ride", "Run", "Swim", "", "Run" } },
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

TEST(SharedNames, EveryValueHasAPlaceOfItsOwnAboveItsName)
{
    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round) {
        SharedNames shared;
        std::vector<Names> series(3);
        for (Names& names : series) {
            for (size_t left = random() % 7; left > 0; --left)
                names.emplace_back(1, char('a' + random() % 5)); // so few that they repeat
            shared.add(PKVector(names), unitlessUnits());
        }
        for (const Names& names : series) {
            std::vector<double> numbers(names.size());
            // Each value is its own index, so finding it among the moved values tells where the
            // name of that index went.
            std::iota(numbers.begin(), numbers.end(), 0);
            const auto moved = shared.samples(PKVector(names), PKVector(numbers), {})->y.values;
            std::vector<ptrdiff_t> places;
            for (const double number : numbers)
                places.push_back(std::ranges::find(moved, number) - moved.begin());
            for (size_t i = 0; i < names.size(); ++i)
                ASSERT_EQ(shared.texts().at(size_t(places[i])), names[i]);
            // Only the first list has to keep its order; later ones may cross it, as "bike, run,
            // Swim" does in the cases above.
            EXPECT_TRUE(&names != &series.front() || std::ranges::is_sorted(places));
        }
    }
}

TEST(SharedNames, ValuesAndLinksMoveTogether)
{
    const PKVector names(Names { "Run", "Bike", "Run" });
    SharedNames shared;
    shared.add(PKVector(Names { "Bike", "Hike", "Run", "Run" }), unitlessUnits());
    shared.add(names, unitlessUnits());
    ASSERT_THAT(shared.texts(), ElementsAre("Bike", "Hike", "Run", "Run"));
    const auto samples
        = shared.samples(names, PKVector(std::vector { 1., 2., 3. }), PKVector(Names { "a", "b", "c" }));
    // Hike has no value in this series, so its place gets missingValue and an empty link. The two
    // Runs take their places in turn, 1 with a and 3 with c.
    EXPECT_THAT(samples->y.values, ElementsAre(2, missingValue, 1, 3));
    EXPECT_THAT(samples->link.texts(), ElementsAre("b", "", "a", "c"));
}
