/*
 * Checks the expression functions that look up training levels by name and the bin function that
 * adds up time or distance by value. The same lookup is tried in two settings: a workout gives one
 * bound for each level asked for, while an athlete with a range of days gives a row for each day.
 * Units and level names are also asked for on their own, which must work without evaluating
 * anything for the athlete. The last test pins the exact error messages.
 */
#include "metrics/levelSupport.h"

#include <numeric>

namespace {
// 600 s at 100 W, 600 s at 200 W and 300 s at 300 W.
class Ride : public SeriesParser {
public:
    // Seconds run from 1 to 1500, so each sample, the first included, stands for one second and
    // the sums in the bins are plain sample counts.
    Ride()
    {
        std::vector<double> power(600, 100);
        power.resize(1200, 200);
        power.resize(1500, 300);
        std::vector<double> seconds(power.size());
        std::iota(seconds.begin(), seconds.end(), 1);
        give("power", power, UnitsKey::watts, seconds);
    }
};

constexpr double none = missingValue;
} // namespace

// Case doesn't matter in the names. Level 5 is the open top level and level 6 doesn't exist, yet
// levelto gives a missing value for both. The third argument of levelto is a day. An unknown name
// makes levelcount missing, not zero.
TEST(LevelBuiltins, BoundsInAWorkout)
{
    LeveledAthlete athlete;
    LeveledWorkout workout(athlete);
    Ride parser;
    check(parser,
        {
            { "levelfrom(\"VantrelClassic\", 0)", { 0 }, "WATTS" },
            { "levelto(\"vantrelclassic\", {0, 5, 6})", { 140, none, none }, "WATTS" },
            { "levelfrom(\"kesbyhr\", 4)", { 160 }, "BPM" },
            { "levelto(\"kesbypace\", {0, 1}, 43000)", { 5.16, 4.56 }, "PACEKM" },
            { "trunc(levelfrom(\"vantreloptimized\", {0, 5}))", { 0, 257 }, "WATTS" },
            { "levelcount({\"pzipace\", \"ctspower\", \"x\"})", { 10, 0, none } },
        },
        &workout);
    // In a workout the bounds have no x channel, whereas for an athlete x holds the days.
    EXPECT_FALSE(parser.evaluate("levelto(\"usachr\", 0)", &workout, nullptr)->findVector("x"));
}

TEST(LevelBuiltins, BoundsOfAnAthleteFollowTheDays)
{
    LeveledAthlete athlete;
    Ride parser;
    // The range ends at 43000.4 + 29.2 = 43029.6. Days that are partly covered count in full, so
    // 43000 to 43029 make 30 rows.
    const TestRange month(43000.4, 29.2, UnitsKey::date);
    const auto days = parser.evaluate("levelfrom(\"vantrelclassic\", 3)", &athlete, &month);
    expectNumbers(numbers(days), std::vector<double>(30, 227.5), "a level");
    EXPECT_EQ(numbers(days, "x").front(), 43000);
    EXPECT_EQ(unitsText(*days, "unitsx"), "DATE");
    // Over a range of days, a level that doesn't exist gives no rows, where a workout gives a
    // missing value.
    EXPECT_TRUE(numbers(parser.evaluate("levelfrom(\"vantrelclassic\", 6)", &athlete, &month)).empty());

    // Dates passed in replace the days of the range. They keep their fractions in x, and one
    // without a bound keeps its row with a missing value.
    const auto dates = parser.evaluate("levelto(\"usachr\", 0, {43000.7, 43000.9, 99999})", &athlete, &month);
    expectNumbers(numbers(dates), { 118.8, 118.8, none }, "dates");
    expectNumbers(numbers(dates, "x"), { 43000.7, 43000.9, 99999 }, "dates");

    // A range outside the allowed years fails as a whole, unlike a single date above.
    const TestRange tooLong(0, 80000, UnitsKey::date);
    EXPECT_FALSE(parser.evaluate("levelfrom(\"vantrelclassic\", 3)", &athlete, &tooLong));
    EXPECT_EQ(parser.errorText(), "The days must lie between 1901 and 2099.");
}

// Asking for units alone must already follow the athlete's choice of miles, with or without dates.
// Names come back even from evaluateUnits, since they depend on no threshold.
TEST(LevelBuiltins, UnitsAndNamesNeedNoLevels)
{
    LeveledAthlete athlete;
    athlete.isMetric = false;
    Ride parser;
    EXPECT_EQ(unitsText(*parser.evaluateUnits("levelto(\"pzipace\", 1)", &athlete, nullptr)), "PACEMI");
    EXPECT_EQ(
        unitsText(*parser.evaluateUnits("levelto(\"pzipace\", 1, {43000})", &athlete, nullptr)), "PACEMI");
    const char* text = "levelname(\"vantreloptimized\", {0, 8, 9})";
    const std::vector<std::string> names { "Recovery", "Pmax", "" };
    EXPECT_EQ(texts(parser.evaluate(text, &athlete, nullptr)), names);
    EXPECT_TRUE(parser.evaluateUnits(text, &athlete, nullptr));
    EXPECT_EQ(texts(parser.evaluateUnits("levelname(\"vantrelhr\", 0)", &athlete, nullptr)),
        std::vector<std::string> { "Active Recovery" });
    // Nothing above may have made the athlete evaluate an expression.
    EXPECT_TRUE(athlete.evaluations.empty());
}

// Each sample adds its distance from the one before it to the bin of its value. For laps these are
// 2, 3, 1 and 4 km, and the kilometre with the missing value is left out, so a width of 4 gives 3,
// 4 and 2. A bound belongs to the bin above it: with {100, 200} the samples at 100 W go to the
// second bin. In floating point 0.3 / 0.1 is slightly less than 3, and the shares case makes sure
// that 0.3 still opens its own bin. A width of 0 puts everything into one bin.
TEST(Binning, SumsTheTimeInEachBin)
{
    LeveledAthlete athlete;
    LeveledWorkout workout(athlete);
    Ride parser;
    parser.give("laps", { 9, 3, none, 5 }, UnitsKey::watts, { 2, 5, 6, 10 }, UnitsKey::km);
    parser.give("ratios", { 1.7, 1.8 }, UnitsKey::wattskg, { 1, 3 });
    parser.give("shares", { 0.1, 0.2, 0.3 }, UnitsKey::wattskg, { 1, 3, 6 });
    const struct {
        const char* text;
        std::vector<double> sums;
        std::vector<std::string> labels;
        const char* units = "HHMMSS";
    } cases[] = {
        { "bin(power, \"vantrelclassic\")", { 600, 0, 600, 0, 300, 0 },
            { "Active Recovery", "Endurance", "Tempo", "Threshold", "VO2max", "Anaerobic Capacity" } },
        { "bin(power, {100, 200})", { 0, 600, 900 }, { "1", "2", "3" } },
        { "bin(power, 80)", { 600, 600, 300 }, { "80 - 160", "160 - 240", "240 - 320" } },
        { "bin(laps, 4)", { 3, 4, 2 }, { "0 - 4", "4 - 8", "8 - 12" }, "KM" },
        { "bin(ratios, 0.1)", { 1, 2 }, { "1.7 - 1.8", "1.8 - 1.9" } },
        { "bin(shares, 0.1)", { 1, 2, 3 }, { "0.1 - 0.2", "0.2 - 0.3", "0.3 - 0.4" } },
        { "bin(laps, 0)", { 9 }, { "0 - --" }, "KM" },
    };
    for (const auto& [text, sums, labels, units] : cases) {
        const auto bins = parser.evaluate(text, &workout, nullptr);
        ASSERT_TRUE(bins) << text << ": " << parser.errorText();
        expectNumbers(numbers(bins), sums, text);
        EXPECT_EQ(texts(bins, "x"), labels) << text;
        EXPECT_EQ(unitsText(*bins), units) << text;
        // The units must be the same whether or not the sums are worked out, on both axes.
        const auto unitsOnly = parser.evaluateUnits(text, &workout, nullptr);
        for (const char* channel : { "unitsy", "unitsx" })
            EXPECT_EQ(unitsText(*unitsOnly, channel), unitsText(*bins, channel)) << text;
    }

    // Without settings the six levels stay, each with no time, instead of an error.
    athlete.settings.clear();
    expectNumbers(numbers(parser.evaluate("bin(power, \"vantrelclassic\")", &workout, nullptr)),
        std::vector<double>(6, 0), "without a threshold");
}

// Messages are compared letter by letter, including the lowercased name and the differing spelling
// of levelTo. From 100 to 300 W a width of 0.001 would take 200,000 bins, far above the limit.
// Naming levels in bin needs a workout, so the athlete alone isn't enough.
TEST(LevelBuiltins, Errors)
{
    LeveledAthlete athlete;
    Ride parser;
    const std::pair<const char*, const char*> cases[] = {
        { "levelfrom(\"Nobody\", 0)", "Unknown training level name \"nobody\"." },
        { "levelfrom(1, 0)", "Unrecognized argument to levelfrom" },
        { "levelto(1, 0)", "Unrecognized argument to levelTo" },
        { "levelto(\"usachr\", \"1\")", "Unrecognized argument to levelto" },
        { "levelto(\"usachr\", 1)", "Internal error: Missing range." },
        { "levelto(\"usachr\", {1, 2}, {1, 2})", "Unrecognized argument to levelto" },
        { "levelname(\"usachr\", \"1\")", "Unrecognized argument to levelname" },
        { "levelname(\"nobody\", 1)", "Unknown training levels." },
        { "bin(1, 2)", "Unrecognized arguments to bin" },
        { "bin(power, -1)", "Unrecognized arguments to bin" },
        { "bin(power, 0.001)", "A series has at most 10000 bins." },
        { "bin(power, {200, 100})", "Bins must be increasing order." },
        { "bin(power, \"usachr\")", "Internal error workout document." },
    };
    for (const auto& [text, error] : cases) {
        EXPECT_FALSE(parser.evaluate(text, &athlete, nullptr)) << text;
        EXPECT_EQ(parser.errorText(), error) << text;
    }
}
