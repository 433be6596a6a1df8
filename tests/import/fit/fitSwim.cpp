#include "import/FitRecording.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class Swim : public FitRecording {
public:
    void length(double from, double seconds, bool isActive, double strokes = 20, double stroke = 0)
    {
        add(FitMessageNumber::length,
            { { FitLength::startTime, UInt32, start + from },
                { FitLength::totalElapsedTime, UInt32, seconds * 1000 },
                { FitLength::totalStrokes, UInt16, strokes }, { FitLength::averageSpeed, UInt16, 1000 },
                { FitLength::swimStroke, Enum, stroke }, { FitLength::lengthType, Enum, double(isActive) } });
    }
};

std::vector<std::string> strokesOf(const PKWorkoutDocument& workout)
{
    return workout.findDataFrame(Channel::stroketype)->findVector(Channel::stroketype)->texts();
}

constexpr int swimming = 5, lapSwimming = 17;

} // namespace

TEST(FitSwim, LengthsAndRestsBecomeRows)
{
    Swim swim;
    swim.length(0, 25, true);
    swim.length(25, 26, true, 22, 2);
    swim.lap(0, 51);
    for (const int second : { 51, 61, 71 }) // one rest in three parts
        swim.length(second, 10, false);
    swim.lap(51, 30);
    swim.length(81, 12, true, 10, 0); // one length in two parts
    swim.length(81, 13, true, 11, 1);
    swim.length(106, 25, true, 20, 7);
    swim.length(30, 25, true); // out of order
    swim.lap(81, 50);
    swim.session(131, swimming, lapSwimming);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, swim.finish()));

    EXPECT_THAT(valuesOf(workout, Channel::elapsedtime), ElementsAre(25, 51, 81, 106, 131));
    EXPECT_THAT(valuesOf(workout, Channel::elapseddistance), ElementsAre(0.025, 0.05, 0.05, 0.075, 0.1));
    EXPECT_THAT(valuesOf(workout, Channel::speed), ElementsAre(3.6, 3.6, 0, 3.6, 3.6));
    EXPECT_THAT(valuesOf(workout, Channel::strokecount), ElementsAre(20, 22, 0, 21, 20));
    EXPECT_THAT(
        strokesOf(workout), ElementsAre("Freestyle", "Breast Stroke", "Rest", "Mixed", "FIT_SWIM_STROKE_7"));
    EXPECT_THAT(lapsOf(workout),
        ElementsAre(
            NamedRange { "Lap 1", 0, 51 }, NamedRange { "Rest 1", 51, 30 }, NamedRange { "Lap 2", 81, 50 }));
    EXPECT_EQ(workout.sportType(), Sport::swim);
    EXPECT_EQ(workout.startDateTime().isoString(), "2021-09-08T01:46:40");
}

TEST(FitSwim, WhatTheWatchDoesNotKnowIsNoReasonToDropALength)
{
    constexpr double unknown = 0xFFFFFFFF - double(fitStart);
    Swim swim;
    swim.length(unknown, 0, true);
    swim.length(unknown, 25, true);
    swim.length(unknown, 26, true);
    swim.add(FitMessageNumber::session, // without the length of the pool
        { { FitSession::sport, Enum, swimming }, { FitSession::subSport, Enum, lapSwimming } });
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, swim.finish()));
    EXPECT_THAT(valuesOf(workout, Channel::elapsedtime), ElementsAre(25, 51));
    EXPECT_THAT(valuesOf(workout, Channel::elapseddistance), ElementsAre(0, 0));
}

TEST(FitSwim, WithoutLengthsTheRecordsCount)
{
    Swim swim;
    swim.heartRates(1, 30);
    swim.session(30, swimming, lapSwimming);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, swim.finish()));
    EXPECT_EQ(valuesOf(workout, Channel::heartrate).size(), 30);
    EXPECT_EQ(workout.sportType(), Sport::swim);
}
