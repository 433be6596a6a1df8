/*
 * Tests expression functions that join series or point back to workouts: pairing two series,
 * searching texts and tags, and making links to parts of a ride. The fixture sets up an athlete
 * with three dated workouts for the tag search and a separate ride with a fixed path for the range
 * links. Results are read by channel, since the links and the times of a pair are stored beside
 * the y values.
 */
#include "expression/support.h"
#include "support/ExpressionDocuments.h"

namespace {
constexpr double na = missingValue;

struct SavedRide : ExpressionWorkout {
    std::string relativePath() const override { return "2018/ride.zeq4"; }
};

class Links : public testing::Test {
protected:
    Links()
    {
        athlete.workouts.resize(3);
        athlete.workouts[0].start = PKDateTime(2018, 4, 1, 12, 0, 0);
        athlete.workouts[0].path = "2018/first.zeq4";
        athlete.workouts[0].tags = { "race" };
        athlete.workouts[1].start = PKDateTime(2018, 4, 2, 12, 0, 0);
        athlete.workouts[1].sport = "Run";
        athlete.workouts[2].start = PKDateTime(2018, 5, 1, 12, 0, 0);
        athlete.addChildDocument(workout);
    }
    // workout is declared after athlete and so is destroyed first. It has to leave its parent
    // here, while both still exist.
    ~Links() override { athlete.removeChildDocument(workout); }

    SeriesParser parser;
    ExpressionAthlete athlete;
    SavedRide workout;
};
} // namespace

// Only times found in both series are paired. Seconds 2 and 3 are shared, so power moves to x,
// heart rate is y and the time goes to x'. A single number is repeated for each sample, but lists
// without times must be equally long.
TEST_F(Links, CrossPairsSeriesInTime)
{
    parser.give("power", { 100, 200, 300 }, "WATTS", { 1, 2, 3 });
    parser.give("heartrate", { 120, 140 }, "BPM", { 2, 3 });
    const auto value = parser.evaluate("(power, heartrate)", nullptr, nullptr);
    EXPECT_EQ(numbers(value, "x"), (std::vector<double> { 200, 300 }));
    EXPECT_EQ(numbers(value), (std::vector<double> { 120, 140 }));
    EXPECT_EQ(numbers(value, "x'"), (std::vector<double> { 2, 3 }));
    EXPECT_EQ(unitsText(*value, "unitsx"), "WATTS");
    EXPECT_EQ(unitsText(*value), "BPM");
    EXPECT_EQ(
        numbers(parser.evaluate("cross(power, 5)", nullptr, nullptr)), (std::vector<double> { 5, 5, 5 }));
    checkErrors(parser, { { "({1, 2}, {1, 2, 3})", "Mismatched count while merging." } });
}

// A text matches anywhere inside another and in either case, so ab is found in Cab and ABC.
TEST_F(Links, FindsTextsAndTags)
{
    check(parser,
        {
            { "has({\"Cab\", \"ABC\", \"a\", \"\"}, \"ab\")", { 1, 1, 0, 0 } },
            { "has({\"Cab\", \"ABC\"}, \"\")", { 0, 0 } },
            { "has({1, 2}, 1)", {} },
        });

    // Thirty days from 1 April leave out the workout of 1 May, so two rows remain, the untagged
    // one with 0.
    const auto april = athlete.makeRange(PKDate(2018, 4, 1).dayNumber(), 30);
    const auto value = parser.evaluate("hastag(\"Race\")", &athlete, april.get());
    EXPECT_EQ(numbers(value), (std::vector<double> { 1, 0 }));
    // The workout starts at noon, which is half a day.
    EXPECT_EQ(numbers(value, "x")[0], PKDate(2018, 4, 1).dayNumber() + 0.5);
    EXPECT_EQ(texts(value, "link")[0],
        "UNIFORM:2018/first.zeq4\t" + athlete.workouts[0].start.shortDateTimeString()
            + "\t0.000000\t0.000000");
    // The last argument keeps only the run, which was given no tags.
    EXPECT_EQ(numbers(parser.evaluate("hastag(\"\")", &athlete, april.get(), { "Run" })),
        std::vector<double> { 1 });

    EXPECT_FALSE(parser.evaluate("hastag(5)", &athlete, april.get()));
    EXPECT_EQ(parser.errorText(), "Must specify a tag name.");
    EXPECT_FALSE(parser.evaluate("hastag(\"race\")", &workout, april.get()));
    EXPECT_EQ(parser.errorText(), "");
}

// A link holds the path, a label, the start and the length, separated by tabs. The second range
// ends at 200, before its start at 300, so its length becomes 0 while the label still shows both
// ends. Rows stop at the shortest list: the single label Hill leaves one link from three starts.
TEST_F(Links, RangesAreNamedAfterTheirEnds)
{
    const std::string path = "UNIFORM:2018/ride.zeq4";
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        { "range({60, 300}, {120, 200})",
            { path + "\t0:01:00 to 0:02:00\t60.000000\t60.000000",
                path + "\t0:05:00 to 0:03:20\t300.000000\t0.000000" } },
        { "range({60, 300, 600}, {120, 400}, \"Hill\")", { path + "\tHill\t60.000000\t60.000000" } },
        { "range({60, na}, {na, 80})", { "", "" } },
    };
    for (const auto& [text, links] : cases) {
        const auto value = parser.evaluate(text, &workout, nullptr);
        EXPECT_EQ(texts(value, "link"), links) << text;
        // A range has no number of its own, so y is missing in each row.
        expectNumbers(numbers(value), std::vector<double>(links.size(), na), text);
    }
    EXPECT_EQ(
        texts(parser.evaluate("range(60, 120)", nullptr, nullptr), "link"), std::vector<std::string> { "" });
}
