/*
 * Checks how the lengths and laps of a swim become rows of a workout, one for each length or rest,
 * with the time at which it ends and the distance swum so far. Swim adds length messages, and laps
 * that carry totals, to the recording that FitRecording builds; loadFit then reads the finished
 * bytes. Lengths say how many rows there are, while laps correct their times and distances where a
 * watch wrote starts or durations that can't be true. The later tests cover what remains when one
 * of the two, or the length of the pool, is absent.
 */
#include "import/fit/codec/FitDecoder.h"
#include "import/FitRecording.h"

#include <gmock/gmock.h>

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

namespace {

class Swim : public FitRecording {
public:
    // The defaults suit an active length: 20 strokes at 1 m/s. A rest gets them too unless told
    // otherwise, so the tests also show that the strokes and speed of a rest are not taken over.
    void length(double from, double seconds, bool isActive, double strokes = 20, double stroke = 0,
        double metresPerSecond = 1)
    {
        // The fields hold milliseconds and millimetres per second, and a length type of 1 means
        // active, 0 idle.
        add(FitMessageNumber::length,
            { { FitLength::startTime, UInt32, start + from },
                { FitLength::totalElapsedTime, UInt32, seconds * 1000 },
                { FitLength::totalStrokes, UInt16, strokes },
                { FitLength::averageSpeed, UInt16, metresPerSecond * 1000 },
                { FitLength::swimStroke, Enum, stroke }, { FitLength::lengthType, Enum, double(isActive) } });
    }
    void lapWithTotals(double from, double seconds, double metres)
    {
        // A lap of unknown start would end beyond the largest FIT time, so its end is capped at
        // noFitTime, which marks it as unknown too. Times are in milliseconds and the distance in
        // centimetres.
        add(FitMessageNumber::lap,
            { { fitTimestamp, UInt32, std::min(start + from + seconds, double(noFitTime)) },
                { FitLap::startTime, UInt32, start + from },
                { FitLap::totalTimerTime, UInt32, seconds * 1000 },
                { FitLap::totalDistance, UInt32, metres * 100 } });
    }
};

std::vector<std::string> strokesOf(const PKWorkoutDocument& workout)
{
    return workout.findDataFrame(Channel::stroketype)->findVector(Channel::stroketype)->texts();
}

constexpr int swimming = 5, lapSwimming = 17;
// Added to a recording's start of fitStart, this gives noFitTime, the mark of a time that is not
// known.
constexpr double unknownStart = noFitTime - double(fitStart);

} // namespace

TEST(FitSwim, LengthsAndRestsBecomeRows)
{
    Swim swim;
    swim.length(0, 25, true);
    swim.length(25, 26, true, 22, 2);
    swim.lap(0, 51);
    // The parts touch each other, 51 to 61 to 71 to 81, and must end up as a single row at 81.
    for (const int second : { 51, 61, 71 }) // one rest in three parts
        swim.length(second, 10, false);
    swim.lap(51, 30);
    // Both parts start at 81, which makes them one length: 12 and 13 s add up to an end at 106, 10
    // and 11 strokes to 21, and two different strokes to "Mixed".
    swim.length(81, 12, true, 10, 0); // one length in two parts
    swim.length(81, 13, true, 11, 1);
    swim.length(106, 25, true, 20, 7);
    // It would start at 30, long after the row that ends at 106 was begun, and leaves no row of
    // its own.
    swim.length(30, 25, true); // out of order
    swim.lap(81, 50);
    swim.session(131, swimming, lapSwimming);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, swim.finish()));

    EXPECT_THAT(valuesOf(workout, Channel::elapsedtime), ElementsAre(25, 51, 81, 106, 131));
    EXPECT_THAT(valuesOf(workout, Channel::elapseddistance), ElementsAre(0.025, 0.05, 0.05, 0.075, 0.1));
    // The second length took 26 s for 25 m, which would be 3.46 km/h. The expected 3.6 shows that
    // the speed is the one the watch wrote, 1 m/s.
    EXPECT_THAT(valuesOf(workout, Channel::speed), ElementsAre(3.6, 3.6, 0, 3.6, 3.6));
    EXPECT_THAT(valuesOf(workout, Channel::strokecount), ElementsAre(20, 22, 0, 21, 20));
    // A stroke without a name keeps its number, so that it isn't lost or taken for another one.
    EXPECT_THAT(
        strokesOf(workout), ElementsAre("Freestyle", "Breast Stroke", "Rest", "Mixed", "FIT_SWIM_STROKE_7"));
    // A lap that holds nothing but rest is named as a rest and doesn't use up a lap number: the
    // swim goes on with "Lap 2".
    EXPECT_THAT(lapsOf(workout),
        ElementsAre(
            NamedRange { "Lap 1", 0, 51 }, NamedRange { "Rest 1", 51, 30 }, NamedRange { "Lap 2", 81, 50 }));
    EXPECT_EQ(workout.sportType(), Sport::swim);
    EXPECT_EQ(workout.startDateTime().isoString(), "2021-09-08T01:46:40");
}

// Today's watches write the laps after all lengths. The pool has 25 m.
TEST(FitSwim, TheLengthsOfALapShareItsTotals)
{
    // This is 131072 s less 4.5 s, a negative duration that has wrapped around.
    constexpr double lessThanNothing = 131067.5; // s; -4.5 of them
    // In centimetres this is 2^32 - 2500, which is how -25 m look in an unsigned 32-bit field.
    constexpr double lessThanNoWay = 42949647.96; // m; -25 of them
    struct Case {
        const char* what;
        int subSport;
        std::vector<std::tuple<double, double, bool>> lengths; // from, seconds, active
        std::vector<std::tuple<double, double, double>> laps; // from, seconds, metres
        std::vector<double> times;
        std::vector<double> ways;
        std::vector<NamedRange> ranges;
    };
    // A lap's time and distance are shared out among its lengths. In the second case the lap
    // starts at 56 but the one before ends at 60, so it is moved to 60; its 54 s are split between
    // two equal lengths, which end at 87 and 114 instead of 86 and 113. A lap of 50 m with one
    // length gives that length 50 m, whatever the pool. Where a lap's distance is zero or has
    // wrapped around, 25 m for each length count instead.
    const Case cases[] = {
        { "one length of an unknown start", lapSwimming,
            { { 0, 25, true }, { unknownStart, 26, true }, { 51, 30, false }, { 81, 25, true } },
            { { 0, 51, 50 }, { 51, 30, 0 }, { 81, 25, 25 } }, { 25, 51, 81, 106 },
            { 0.025, 0.05, 0.05, 0.075 }, { { "Lap 1", 0, 51 }, { "Rest 1", 51, 30 }, { "Lap 2", 81, 25 } } },
        { "a rest that was over before it began, and then lengths that overlap", lapSwimming,
            { { 0, 30, true }, { 30, 30, true }, { 60, lessThanNothing, false }, { 56, 30, true },
                { 83, 30, true } },
            { { 0, 60, 50 }, { 60, lessThanNothing, 0 }, { 56, 54, 50 } }, { 30, 60, 87, 114 },
            { 0.025, 0.05, 0.075, 0.1 }, { { "Lap 1", 0, 60 }, { "Lap 2", 60, 54 } } },
        { "turns that were not seen, and a rest without a length", 0, { { 0, 50, true }, { 70, 52, true } },
            { { 0, 50, 50 }, { 50, 20, 0 }, { 70, 52, 50 } }, { 50, 70, 122 }, { 0.05, 0.05, 0.1 },
            { { "Lap 1", 0, 50 }, { "Rest 1", 50, 20 }, { "Lap 2", 70, 52 } } },
        { "a drill, whose lengths have one start", lapSwimming, { { 0, 30, true }, { 0, 30, true } },
            { { 0, 60, 50 } }, { 60 }, { 0.05 }, { { "Lap 1", 0, 60 } } },
        { "a length after the last lap", lapSwimming, { { 0, 30, true }, { 30, 30, true }, { 60, 35, true } },
            { { 0, 60, 50 } }, { 30, 60, 95 }, { 0.025, 0.05, 0.075 }, { { "Lap 1", 0, 60 } } },
        { "laps without times", lapSwimming, { { 0, 30, true }, { 30, 30, true } },
            { { unknownStart, 30, 25 }, { unknownStart, 30, 25 } }, { 30, 60 }, { 0.025, 0.05 },
            { { "Lap 1", 0, 30 }, { "Lap 2", 30, 30 } } },
        { "a way of less than nothing", lapSwimming, { { 0, 30, true }, { 30, 30, true } },
            { { 0, 30, lessThanNoWay }, { 30, 30, 25 } }, { 30, 60 }, { 0.025, 0.05 },
            { { "Lap 1", 0, 30 }, { "Lap 2", 30, 30 } } },
        { "laps that do not know their way", lapSwimming, { { 0, 30, true }, { 30, 30, true } },
            { { 0, 60, 0 } }, { 30, 60 }, { 0.025, 0.05 }, { { "Lap 1", 0, 60 } } },
    };
    for (const Case& test : cases) {
        Swim swim;
        for (const auto& [from, seconds, isActive] : test.lengths)
            swim.length(from, seconds, isActive);
        for (const auto& [from, seconds, metres] : test.laps)
            swim.lapWithTotals(from, seconds, metres);
        // The session's time is 0 here, so the expected times can only come from the lengths and
        // laps.
        swim.session(0, swimming, test.subSport);
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, swim.finish())) << test.what;
        EXPECT_EQ(valuesOf(workout, Channel::elapsedtime), test.times) << test.what;
        EXPECT_EQ(valuesOf(workout, Channel::elapseddistance), test.ways) << test.what;
        EXPECT_EQ(lapsOf(workout), test.ranges) << test.what;
    }
}

// Laps of 50 m, a minute each, with or without a part of a second.
TEST(FitSwim, AfterTheLastLapLengthsCountOnlyWhereTheLapsLeaveRoom)
{
    constexpr double threeDays = 3 * 86400;
    struct Case {
        const char* what;
        double timer;
        std::vector<std::tuple<double, double, bool>> lengths; // from, seconds, active
        std::vector<double> laps; // s
        std::vector<double> times;
        std::vector<double> ways;
    };
    // In the first case three laps of 60 s fill the timer's 180 s, so no length is left over,
    // however late it claims to begin. The first lap gives one row with its whole 50 m, as the
    // length of three days leaves no sensible split. The last lap divides 60 s in the ratio 30 to
    // 30.5: 120 + 60 * 30 / 60.5 is 149.752. In the second case the timer leaves 90.4 - 60.4 = 30
    // s for one more length; in the third it leaves nothing for the rest.
    const Case cases[] = {
        { "a broken length, and all later ones begin late", 180,
            { { 0, 30, true }, { 30, threeDays, true }, { threeDays + 60, 30, true },
                { threeDays + 90, 30, true }, { threeDays + 120, 30, true },
                { threeDays + 150, 30.5, true } },
            { 60, 60, 60 }, { 60, 90, 120, 149.752, 180 }, { 0.05, 0.075, 0.1, 0.125, 0.15 } },
        { "one without a lap", 90.4, { { 0, 30, true }, { 30, 30.4, true }, { 60, 30, true } }, { 60.4 },
            { 30, 60.4, 90.4 }, { 0.025, 0.05, 0.075 } },
        { "a rest after the swim", 60, { { 0, 30, true }, { 30, 30, true }, { 60, 40, false } }, { 60 },
            { 30, 60 }, { 0.025, 0.05 } },
    };
    for (const Case& test : cases) {
        Swim swim;
        for (const auto& [from, seconds, isActive] : test.lengths)
            swim.length(from, seconds, isActive);
        // Each lap starts where the one before ended, so the laps have no gaps into which a length
        // could fall.
        double end = 0;
        for (const double seconds : test.laps) {
            swim.lapWithTotals(end, seconds, 50);
            end += seconds;
        }
        // Written by hand because the timer's time has to differ from the sum of the laps in one
        // case. The pool length is in centimetres.
        swim.add(FitMessageNumber::session,
            { { FitSession::startTime, UInt32, swim.start }, { FitSession::sport, Enum, swimming },
                { FitSession::totalTimerTime, UInt32, test.timer * 1000 },
                { FitSession::poolLength, UInt16, 2500 } });
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, swim.finish())) << test.what;
        EXPECT_THAT(valuesOf(workout, Channel::elapsedtime), Pointwise(DoubleNear(0.001), test.times))
            << test.what;
        EXPECT_THAT(valuesOf(workout, Channel::elapseddistance), Pointwise(DoubleNear(1e-6), test.ways))
            << test.what;
    }
}

// The pool has 25 m. A drill has no speed either.
TEST(FitSwim, WhatIsLeftOfALapAfterItsLastTurnIsARest)
{
    Swim swim;
    swim.length(0, 30, true);
    // No strokes and no speed, like the piece after it, but this one is a length: the lap's 50 m
    // need two lengths of 25 m, and it is the second.
    swim.length(30, 40, true, 0, 4, 0);
    // Marked as active, yet the lap's distance is already used up by the two before it. These 2 s
    // therefore become a rest, and the distance stays at 0.05 km.
    swim.length(70, 2, true, 0, 0, 0);
    swim.lapWithTotals(0, 72, 50);
    swim.session(72, swimming, lapSwimming);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, swim.finish()));
    EXPECT_THAT(valuesOf(workout, Channel::elapsedtime), ElementsAre(30, 70, 72));
    EXPECT_THAT(valuesOf(workout, Channel::elapseddistance), ElementsAre(0.025, 0.05, 0.05));
    EXPECT_EQ(strokesOf(workout).back(), "Rest");
}

TEST(FitSwim, ALapWithoutLengthsIsNoPause)
{
    Swim swim;
    swim.length(0, 25, true);
    swim.lapWithTotals(0, 25, 25);
    // This lap has 50 m but no length. Taken for a pause, its 60 s would be missing from the
    // duration of the second range.
    swim.lapWithTotals(25, 60, 50);
    swim.session(85, swimming);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, swim.finish()));
    workout.updateDocument(nullptr);
    EXPECT_EQ(workout.ranges().at(1)->metricValue(Metric::duration), 60);
}

TEST(FitSwim, WhatTheWatchDoesNotKnowIsNoReasonToDropALength)
{
    Swim swim;
    // A length that took no time gives no row. The other two have no start either and are lined up
    // by their durations, 25 and 25 + 26 = 51.
    swim.length(unknownStart, 0, true);
    swim.length(unknownStart, 25, true);
    swim.length(unknownStart, 26, true);
    swim.add(FitMessageNumber::session, // without the length of the pool
        { { FitSession::sport, Enum, swimming }, { FitSession::subSport, Enum, lapSwimming } });
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, swim.finish()));
    EXPECT_THAT(valuesOf(workout, Channel::elapsedtime), ElementsAre(25, 51));
    // Neither a pool length nor a lap tells how far a length goes, so the rows stay but the
    // distance remains 0.
    EXPECT_THAT(valuesOf(workout, Channel::elapseddistance), ElementsAre(0, 0));
}

TEST(FitSwim, WithoutLengthsTheRecordsCount)
{
    Swim swim;
    // A pool swim without a single length message must not end up empty: the 30 records become its
    // rows.
    swim.heartRates(1, 30);
    swim.session(30, swimming, lapSwimming);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, swim.finish()));
    EXPECT_EQ(valuesOf(workout, Channel::heartrate).size(), 30);
    EXPECT_EQ(workout.sportType(), Sport::swim);
}

// A watch may write the whole swim as one length.
TEST(FitSwim, InOpenWaterALengthSaysLessThanTheRecords)
{
    constexpr double openWater = 18;
    // With 60 records the length must not replace them; with 0 records it must not stand in for
    // them as a sample, and duration and distance have to come from the session.
    for (const int records : { 60, 0 }) {
        Swim swim;
        swim.timer(0, 0);
        swim.heartRates(1, records);
        swim.length(0, 60, true);
        swim.add(FitMessageNumber::session,
            { { FitSession::startTime, UInt32, swim.start }, { FitSession::totalElapsedTime, UInt32, 60000 },
                { FitSession::totalDistance, UInt32, 7500 }, { FitSession::sport, Enum, swimming },
                { FitSession::subSport, Enum, openWater } });
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, swim.finish()));
        workout.updateDocument(nullptr);
        EXPECT_EQ(valuesOf(workout, Channel::heartrate).size(), records);
        EXPECT_EQ(workout.entireRange()->metricValue(Metric::duration), 60);
        // The session's 7500 cm are 0.075 km. They are told in both passes, as heart rates say
        // nothing of a distance.
        EXPECT_EQ(workout.completedTotals().distance, 0.075);
    }
}
