/*
 * Checks the daily training load and the moving average, first as a plain function over days and
 * stress, then through the tl and ewma expressions. Both move a fraction 1/constant of the way
 * towards each new value. The expression tests add what the parser brings in: ranges, units, dates
 * and error texts.
 */
#include "metrics/trainingLoad.h"

#include "expression/support.h"
#include "support/ExpressionDocuments.h"

TEST(TrainingLoad, MovesTowardsTheStressOfEachDay)
{
    // Time 10.7 belongs to day 10, the third from day 8. It gives 100 / 42 = 2.381, and each day
    // without stress keeps 41/42 of that: after 42 more days 2.381 * 0.3635 = 0.8654.
    const std::vector<double> once
        = dailyTrainingLoad(std::vector { 10.7 }, std::vector { 100.0 }, 8, 50, 42);
    EXPECT_EQ(once[0], 0);
    EXPECT_EQ(once[1], 0);
    EXPECT_NEAR(once[2], 2.381, 0.0005);
    EXPECT_NEAR(once[44], 0.8654, 0.00005);

    std::vector<double> days, stress;
    for (int day = 0; day < 60; ++day) {
        days.insert(days.end(), { day + 0.3, day + 0.8 });
        stress.insert(stress.end(), { 40, 60 });
    }
    // Two workouts a day add up to 100. After 42 such days the load is 100 * (1 - (41/42)^42) =
    // 63.654; with a constant of 1 it equals the stress of the day.
    EXPECT_NEAR(dailyTrainingLoad(days, stress, 0, 42, 42).back(), 63.654, 0.0005);
    EXPECT_NEAR(dailyTrainingLoad(days, stress, 0, 7, 7).back(), 66.008, 0.0005);
    EXPECT_EQ(dailyTrainingLoad(days, stress, 0, 3, 1), (std::vector<double> { 100, 100, 100 }));
    // Days before the first one asked for count as well.
    EXPECT_EQ(
        dailyTrainingLoad(days, stress, 0, 42, 42).back(), dailyTrainingLoad(days, stress, 41, 1, 42)[0]);

    // Of these four on the same day just 5000 counts: 6000, the negative one and the missing one
    // are left out.
    const std::vector<double> mistakes { 6000, -5, missingValue, 5000 };
    EXPECT_EQ(dailyTrainingLoad(std::vector<double> { 1, 1, 1, 1 }, mistakes, 1, 1, 1)[0], 5000);
}

TEST(TrainingLoad, CoversTheRangeAndFadesBeyondTheLastWorkout)
{
    ExpressionAthlete athlete;
    athlete.ranges[std::string(RangeId::all)] = athlete.makeRange(40000, 10);
    SeriesParser parser;
    parser.give("stress", { 70, 30, 100 }, "TSS", { 40000.3, 40000.8, 40002.5 }, "DATE");

    const auto evaluate = [&](const char* text, double start, double length) {
        const auto range = athlete.makeRange(start, length);
        return parser.evaluate(text, &athlete, range.get());
    };
    // Day 40000 lies before the range but counts: 100 / 2 = 50, then 25 on the empty day 40001,
    // then 25 + (100 - 25) / 2 = 62.5.
    auto value = evaluate("tl(stress, 2)", 40001, 2);
    EXPECT_EQ(numbers(value, "x"), (std::vector<double> { 40001, 40002 }));
    EXPECT_EQ(numbers(value), (std::vector<double> { 25, 62.5 }));
    EXPECT_EQ(numbers(evaluate("tl(stress, 2)", 40002.5, 0.4)), std::vector<double> { 62.5 });
    EXPECT_EQ(unitsText(*value), "TSSPERDAY");
    EXPECT_EQ(unitsText(*value, "unitsx"), "DATE");
    // All data ends with day 40009, and the load is drawn for 90 days beyond it, however long the
    // range is.
    EXPECT_EQ(numbers(evaluate("tl(stress, 2)", 40005, 1000), "x").back(), 40099);
    EXPECT_TRUE(numbers(evaluate("tl(stress, 2)", 40001, 0)).empty());

    const std::pair<const char*, const char*> errors[] = {
        { "tl(stress, 0)", "Training load constant must be non-zero." },
        { "tl(stress, na)", "Training load constant must be non-zero." },
        { "tl(5, 42)", "Missing X value with date." },
    };
    for (auto [text, error] : errors) {
        EXPECT_FALSE(evaluate(text, 40000, 5)) << text;
        EXPECT_EQ(parser.errorText(), error) << text;
    }
    EXPECT_FALSE(parser.evaluate("tl(stress, 42)", &athlete, nullptr));
    EXPECT_EQ(parser.errorText(), "Range is required.");

    ExpressionWorkout workout;
    const TestRange ride(0, 3600);
    // The second text has no dates either, but the complaint about the level comes first.
    for (const char* text : { "tl(stress, 42)", "tl(5, 42)" }) {
        EXPECT_FALSE(parser.evaluate(text, &workout, &ride));
        EXPECT_EQ(parser.errorText(), "The tl function only works at the athlete level.");
    }
}

TEST(TrainingLoad, MovingAverageRepeatsItselfOverGaps)
{
    SeriesParser parser;
    parser.give("gap", { missingValue, 10, missingValue, 20 }, "WATTS", { 5, 6, 7, 8 });
    parser.give("plain", { 10, 20 }, "WATTS", { 1, 2 }, "NONE");
    // The missing value at the start is dropped, the one in the middle repeats the 10, and 20 then
    // moves the average to 10 + (20 - 10) / 2 = 15.
    check(parser, { { "ewma(gap, 2)", { 10, 10, 15 }, "WATTS" }, { "ewma(plain, 2)", { 10, 15 }, "WATTS" } });
    checkErrors(parser, { { "ewma(gap, 0)", "Constant must be non-zero." } });

    const auto value = parser.evaluate("ewma(gap, 2)", nullptr, nullptr);
    EXPECT_EQ(numbers(value, "x"), (std::vector<double> { 6, 7, 8 }));
    // The dropped first point still says where the first interval began.
    EXPECT_EQ(value->findVector("x")->previousValue(), 5);
    const TestRange part(5, 2);
    EXPECT_EQ(numbers(parser.evaluate("ewma(gap, 2)", nullptr, &part), "x"), (std::vector<double> { 6, 7 }));
}
