/*
 * Tests workoutrange() and athleterange(), which evaluate their last argument over other stretches
 * of time than the surrounding expression. The fixture offers one workout with power and an
 * athlete with three days of tss. Both forms hand their inside to parsers made through hooks, so
 * the tests also check what has to pass between parsers: errors, variables, bracket positions,
 * requests to quit and nesting depth.
 */
#include "core/objects/PKThread.h"
#include "expression/documents.h"

namespace {
class RangeForms : public testing::Test {
protected:
    RangeForms()
    {
        std::vector<double> seconds;
        for (int i = 1; i <= 100; ++i)
            seconds.push_back(i);
        // Second i has i watts, so a result tells directly which seconds were taken.
        parser.give("power", seconds, "WATTS", seconds);
        // Each date has a time of day, to show whether a range covers its last day in full.
        parser.give("tss", { 10, 20, 30 }, "TSS", { 42850.4, 42851.9, 42852.5 }, "DATE");
        athlete.addChildDocument(workout);
    }
    // The workout is destroyed before the athlete, being declared later, so it is taken out of the
    // athlete first.
    ~RangeForms() override { athlete.removeChildDocument(workout); }

    SeriesParser parser;
    TestSubParsers subParsers { parser };
    SeasonAthlete athlete;
    SeasonWorkout workout;
};
} // namespace

TEST_F(RangeForms, WorkoutRangeJoinsItsStretches)
{
    // A stretch leaves out its start and includes its end: 0 to 2 gives seconds 1 and 2. A
    // reversed stretch gives one missing value, but an empty list of stretches gives no values and
    // keeps the units. An inner range replaces the outer one, so the nested call yields second 2
    // once for each of the two outer stretches.
    check(parser,
        {
            { "workoutrange({0, 50}, {2, 51}, power)", { 1, 2, 51 }, "WATTS" },
            { "workoutrange(98, 1000, power)", { 99, 100 }, "WATTS" },
            { "workoutrange(50, 10, power)", { miss }, "WATTS" },
            { "workoutrange({1:0}, {1:0}, power)", {}, "WATTS" },
            { "workoutrange({1:0}, {1:0}, 5)", {} },
            { "workoutrange({0, 10}, {5, 15}, workoutrange(1, 2, power))", { 2, 2 }, "WATTS" },
            { "workoutrange(0, 1, power)[0] + 1", { 2 }, "WATTS" },
        },
        &workout);
    EXPECT_FALSE(parser.evaluate("workoutrange({0, 1}, {2, 3}, nosuch * 2)", &workout, nullptr));
    EXPECT_EQ(parser.errorText(), "Unknown symbol 'nosuch'.");
    parser.evaluate("workoutrange(0, 10, power)", &athlete, nullptr);
    EXPECT_EQ(parser.errorText(), "Unable to get a workout document.");
}

TEST_F(RangeForms, AthleteRangeGivesOneElementARange)
{
    // A single range returns what its inside gives, but a list of ranges gets exactly one element
    // each: the range over days 42850 and 42851 holds two values, so its element is missing. The
    // end is taken to the close of its day, which is why 42851.8 to 42851 still finds the value at
    // 42851.9. A variable holding one number can be used inside, and so can r from repeat().
    check(parser,
        {
            // A last day counts to its end.
            { "athleterange(2018-04-27, 2018-04-28, tss)", { 10, 20 }, "TSS" },
            { "athleterange({42850, 42852}, {42850, 42852}, tss)", { 10, 30 }, "TSS" },
            { "athleterange({42850, 42852}, {42851, 42852}, tss)", { miss, 30 }, "TSS" },
            { "athleterange(42851.8, 42851, tss)", { 20 }, "TSS" },
            { "athleterange({1:0}, {1:0}, tss)", {}, "TSS" },
            { "firstworkoutdate", { 42734 }, "DATE" },
            { "@a := 2, athleterange(2018-04-27, 2018-04-28, tss * @a)", { 20, 40 }, "TSS" },
            { "@a := tss[1]/10, athleterange(2018-04-27, 2018-04-28, tss * @a)", { 20, 40 }, "TSS" },
            { "repeat({1, 2}, athleterange(42850, 42850, tss * r))", { 10, 20 }, "TSS" },
        },
        &workout);
    // Mistakes inside a range must surface with their own message, also when several ranges
    // evaluate the same inside. A variable that holds a series is refused, as its values were
    // already taken over another range.
    const std::pair<const char*, const char*> errors[] = {
        { "athleterange(1, 2)", "Expected 3 parameters to athleterange()." },
        { "athleterange(\"a\", 2, tss)", "Expected from date for first parameter to athleterange()." },
        { "athleterange(1, 2018-11-31, tss)", "2018-11-31 is no date." },
        { "athleterange(1, 2, tss", "Expected ')'." },
        { "athleterange(1, 2, nosuch)", "Unknown symbol 'nosuch'." },
        { "athleterange({1, 2}, {2, 3}, nosuch * 2)", "Unknown symbol 'nosuch'." },
        { "@a := tss, athleterange(1, 2, @a)", "Inside a range, write out what @a stands for." },
    };
    for (const auto& [text, error] : errors) {
        EXPECT_FALSE(parser.evaluate(text, &athlete, nullptr)) << text;
        EXPECT_EQ(parser.errorText(), error) << text;
    }
    parser.evaluate("athleterange(1, 2, tss)", nullptr, nullptr);
    EXPECT_EQ(parser.errorText(), "Unable to get athlete document.");
}

TEST_F(RangeForms, EditorsSeeBracketsInsideThem)
{
    ASSERT_TRUE(parser.evaluate("workoutrange(0, 1, (power))", &workout, nullptr));
    // Positions count from 0 in the whole text, not from the start of the inner expression. The
    // inner pair comes first because it closes first.
    const std::vector<std::pair<int, int>> pairs { { 19, 25 }, { 12, 26 } };
    EXPECT_EQ(parser.bracketPairs(), pairs);
}

TEST_F(RangeForms, GivenUpTheyHaveNeitherResultNorError)
{
    // Its thread is asked to quit when it reads "stop".
    class StoppedParser : public SeriesParser {
    public:
        using SeriesParser::SeriesParser;

    protected:
        Value evaluateSymbol(std::string_view name) override
        {
            if (name == "stop" && !unitsOnly())
                thread()->requestQuit();
            // Reads on as pi, so the symbol itself causes no error and only the request to quit
            // can explain a missing result.
            return SeriesParser::evaluateSymbol(name == "stop" ? "pi" : name);
        }
    };
    const auto make = [](PKThread* thread) { return std::make_unique<StoppedParser>(thread); };
    // Both hooks have to be replaced, since the inner parsers read "stop" too.
    expressionHooks() = { make, make };
    for (const char* text : { "workoutrange({0, 10}, {5, 15}, stop)",
             "athleterange({42850, 42852}, {42851, 42852}, stop)", "repeat({1:3}, stop)", "stop + nosuch" }) {
        // A fresh thread for each text, so that an earlier request to quit cannot stop the next
        // one.
        PKThread thread;
        StoppedParser stopped(&thread);
        EXPECT_FALSE(stopped.evaluate(text, &workout, nullptr)) << text;
        EXPECT_EQ(stopped.errorText(), "") << text;
    }
}

TEST_F(RangeForms, NestingIsCountedThroughTheirParsers)
{
    // Each level has a parser of its own, so the depth has to be handed on from one to the next. A
    // count that began anew in each would never reach its limit.
    std::string text = "1";
    for (int i = 0; i < 300; ++i)
        text = "workoutrange(0, 1, " + text + ")";
    EXPECT_FALSE(parser.evaluateUnits(text, &workout, nullptr));
    EXPECT_NE(parser.errorText(), "");

    // Deep nesting that is allowed takes no longer than its length.
    text = "power";
    for (int i = 0; i < 60; ++i)
        text = "workoutrange(0, 1, " + text + ")";
    // If a level evaluated its inside twice, the work would double each time, and 60 levels would
    // mean 2 to the power of 60 evaluations.
    const auto value = parser.evaluateUnits(text, &workout, nullptr);
    ASSERT_TRUE(value) << parser.errorText();
    EXPECT_EQ(unitsText(*value), "WATTS");
}
