/*
 * Times expressions that work with an athlete's levels: finding intervals, a level for each day of
 * a year, and the names of levels. Athletes and parsers are static, so they last from one call to
 * the next. What the first call has to work out weighs on one round, and the fastest round shows
 * the repeated case.
 */
#include "harness.h"
#include "metrics/levelSupport.h"

#include <random>

namespace {
struct Year {
    LeveledAthlete athlete;
    SeriesParser parser;
    TestRange days { 43000, 365, UnitsKey::date };
};

Year& year()
{
    static Year year;
    return year;
}

// Six hours, half an hour easy and half an hour hard in turn.
struct Ride {
    LeveledAthlete athlete;
    // Refers to the athlete, which therefore has to be declared first.
    LeveledWorkout workout { athlete };
    SeriesParser parser;

    Ride()
    {
        std::mt19937 random(1);
        std::vector<double> seconds;
        std::vector<double> power;
        for (int i = 1; i <= 21'600; ++i) {
            seconds.push_back(i);
            // Whole half hours count up from 0, and the odd ones are hard. Seconds 1800 to 3599
            // get 230 to 289 watts, the seconds before them 100 to 159, which makes six hard
            // blocks.
            power.push_back((i / 1800 % 2 ? 230 : 100) + double(random() % 60));
        }
        parser.give("power", power, UnitsKey::watts, seconds);
    }
};

const Benchmark intervals({
    .name = "findintervals",
    .what = "the intervals of a 6 h ride, when the levels of its day are kept",
    .measured =
        [] {
            static Ride ride;
            keep(ride.parser.evaluate("findintervals(power)", &ride.workout, nullptr));
        },
    .milliseconds = 50,
});

const Benchmark keptLevels({
    .name = "levels-kept",
    .what = "a model-based level on every day of a year, the second time",
    .measured =
        [] {
            keep(year().parser.evaluate("levelfrom(\"vantreloptimized\", 4)", &year().athlete, &year().days));
        },
    .milliseconds = 1,
});

const Benchmark levelNames({
    .name = "levels-names",
    .what = "the names of model-based levels, as at every keystroke of the series editor",
    .measured =
        [] {
            keep(year().parser.evaluateUnits(
                "levelname(\"vantreloptimized\", {0:8})", &year().athlete, nullptr));
        },
    .milliseconds = 0.1,
});
} // namespace
