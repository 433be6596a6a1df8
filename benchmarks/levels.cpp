#include "harness.h"
#include "metrics/levelSupport.h"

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
