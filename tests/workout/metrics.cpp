/*
 * Builds workouts from made-up samples, measures them with updateDocument and compares the metrics
 * with values that can be worked out by hand. Tests of the stress score attach the workout to an
 * athlete whose sftp is 250, declared first so that she outlives it. The later tests are about
 * gaps: when missing samples count as riding, when they end the ride, and when a channel says
 * nothing at all.
 */
#include "support.h"
#include "workout/rangeMetrics.h"

TEST(WorkoutMetrics, AnHourAtThreshold)
{
    DatedAthlete athlete;
    athlete.values["sftp"] = 250;
    PKWorkoutDocument workout;
    athlete.addChildDocument(workout);
    workout.setSportType(Sport::roadBike);
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, std::vector<double>(3600, 250) },
        { Channel::heartrate, std::vector<double>(3600, 125) },
        { Channel::speed, std::vector<double>(3600, 36) } })));
    workout.updateDocument(nullptr);

    // Power equals the threshold, so if_ is 1 and an hour of it scores 100. Work is 250 * 3600 =
    // 900000, ef is 250 / 125 = 2, and an hour at 36 km/h gives a distance of 36. Without an
    // elevation channel climbing is missing, not 0.
    const std::pair<std::string_view, double> cases[] = {
        { Metric::np, 250 },
        { Metric::if_, 1 },
        { Metric::tss, 100 },
        { Metric::work, 900000 },
        { Metric::vi, 1 },
        { Metric::ef, 2 },
        { Metric::duration, 3600 },
        { Metric::elapsedduration, 3600 },
        { Metric::movingduration, 3600 },
        { Metric::pedalingduration, 3600 },
        { Metric::distance, 36 },
        { Metric::pwhr, 0 },
        { Metric::climbing, missingValue },
        { "power:avg", 250 },
    };
    const auto all = workout.entireRange();
    for (const auto& [metric, expected] : cases)
        EXPECT_DOUBLE_EQ(all->metricValue(metric), expected) << metric;
}

// Samples of 20 s, so that each height counts as it is.
TEST(WorkoutMetrics, AClimbCountsFromValleyToPeak)
{
    // A rise or fall of 1.5 m counts, one of 1.4 m does not. Smaller turns are absorbed, so 100,
    // 104, 103, 107 is one climb of 7 and not 4 + 4. In the fifth row 110 falls to 100 despite a
    // bump of 1 m, then rises by 6. Missing heights are passed over.
    const struct {
        std::vector<double> heights;
        double climbing, descending;
    } cases[] = {
        { { 100, 101, 102, 103, 102 }, 3, 0 },
        { { 100, 101.4, 100 }, 0, 0 },
        { { 100, 101.5, 100 }, 1.5, 1.5 },
        { { 100, 104, 103, 107 }, 7, 0 }, // a dip on the way up
        { { 110, 101, 102, 100, 106 }, 6, 10 },
        { { missingValue, 100, missingValue, 110 }, 10, 0 },
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        PKWorkoutDocument workout;
        ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::elevation, cases[i].heights } }, 20)));
        workout.updateDocument(nullptr);
        EXPECT_NEAR(workout.entireRange()->metricValue(Metric::climbing), cases[i].climbing, 1e-6) << i;
        EXPECT_NEAR(workout.entireRange()->metricValue(Metric::descending), cases[i].descending, 1e-6) << i;
    }
}

TEST(WorkoutMetrics, AShortStretchOfAHillIsClimbedToo)
{
    PKWorkoutDocument workout;
    ASSERT_TRUE(
        workout.addDataFrame(makeFrame({ { Channel::elevation, { 99, 100, 101, 102, 101, 102 } } }, 20)));
    workout.updateDocument(nullptr);
    const auto climbing = [&](double start) {
        return computeRangeMetrics(*workout.frames(), start, 40, SportGroup::run).at("climbing");
    };
    // Seconds 20 and 40 have the heights 100 and 101. That metre counts, though it is less than
    // 1.5, because it is part of the hill from 99 to 102. From second 80 the rise from 101 to 102
    // just makes up for the dip before it and counts nothing.
    EXPECT_NEAR(climbing(20), 1, 1e-6);
    EXPECT_NEAR(climbing(80), 0, 1e-6); // out of a dip
}

// Head units write the channels of sensors that are not there. A ride without a power meter was not easy.
TEST(WorkoutMetrics, ChannelsWithoutValuesSayNothing)
{
    DatedAthlete athlete;
    athlete.values["sftp"] = 250;
    PKWorkoutDocument workout;
    athlete.addChildDocument(workout);
    workout.setSportType(Sport::roadBike);
    const std::vector<double> nothing(600, missingValue);
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, nothing }, { Channel::cadence, nothing },
        { Channel::balance, nothing }, { Channel::heartrate, std::vector<double>(600, 125) },
        { Channel::elapseddistance, std::vector<double>(600, 1) } })));
    workout.updateDocument(nullptr);
    const auto all = workout.entireRange();
    EXPECT_EQ(all->metricValue(Metric::duration), 600);
    // A 0 would not do here. The comparison uses ==, so missingValue must equal itself, which a
    // NaN does not.
    for (const auto metric : { Metric::np, Metric::if_, Metric::tss, Metric::work, Metric::ef,
             Metric::pedalingduration, Metric::movingduration })
        EXPECT_EQ(all->metricValue(metric), missingValue) << metric;
    // The elapsed distance stands at 1 km for 600 s, and that speed suggests a run although the
    // sport was set to a road bike.
    EXPECT_EQ(workout.guessSportType(), Sport::run) << "6 km/h";
}

// Half an hour at 250 W and half an hour of a dead battery.
TEST(WorkoutMetrics, ARideGoesOnWhenThePowerMeterDies)
{
    DatedAthlete athlete;
    athlete.values["sftp"] = 250;
    PKWorkoutDocument workout;
    athlete.addChildDocument(workout);
    workout.setSportType(Sport::roadBike);
    std::vector<double> power(3600, 250);
    std::fill(power.begin() + 1800, power.end(), missingValue);
    ASSERT_TRUE(workout.addDataFrame(
        makeFrame({ { Channel::power, power }, { Channel::heartrate, std::vector<double>(3600, 125) } })));
    workout.updateDocument(nullptr);
    EXPECT_NEAR(workout.entireRange()->metricValue(Metric::np), 250, 1e-6);
    // The score spreads the np of the measured half over the whole hour. A score of 50 would mean
    // that the silent half hour had been taken as rest.
    EXPECT_NEAR(workout.entireRange()->metricValue(Metric::tss), 100, 1e-6);
}

// 39 minutes at 210 W, and 22 more until she stopped her watch.
TEST(WorkoutMetrics, WhatFollowsARideIsNoRiding)
{
    // 210 / 250 = 0.84, so an hour scores 0.84 * 0.84 * 100 = 70.56. Over 61 minutes that makes
    // 71.7, over the 39 ridden ones 45.9.
    constexpr size_t ridden = 39 * 60, recorded = 61 * 60;
    constexpr double wholeTime = 71.7, ride = 45.9;
    struct Case {
        const char* what;
        std::string_view sport;
        double speed, speedAfter, stress;
    };
    // The power stops after 39 minutes in each case. The rest is cut off where a bike had a speed
    // above 0 that then stops too, as 0 or as missing. A speed that goes on, one that was absent
    // or 0 from the start, and a rower's speed leave the whole time in.
    const Case cases[] = {
        { "the trainer says 0", Sport::roadBike, 30, 0, ride },
        { "the trainer says nothing", Sport::roadBike, 30, missingValue, ride },
        { "only the power meter died", Sport::roadBike, 30, 30, wholeTime },
        { "no sensor of speed", Sport::roadBike, missingValue, missingValue, wholeTime },
        { "one that is not there", Sport::roadBike, 0, 0, wholeTime },
        { "another sport", Sport::row, 15, 0, wholeTime },
    };
    DatedAthlete athlete;
    athlete.values["sftp"] = 250;
    for (const auto& [what, sport, speed, speedAfter, stress] : cases) {
        PKWorkoutDocument workout;
        athlete.addChildDocument(workout);
        workout.setSportType(sport);
        std::vector<double> power(recorded, 210), speeds(recorded, speed);
        std::fill(power.begin() + ridden, power.end(), missingValue);
        std::fill(speeds.begin() + ridden, speeds.end(), speedAfter);
        ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, power }, { Channel::speed, speeds },
            { Channel::heartrate, std::vector<double>(recorded, 100) } })));
        workout.updateDocument(nullptr);
        EXPECT_NEAR(workout.entireRange()->metricValue(Metric::tss), stress, 0.1) << what;
        // The duration stays at 3660 s in each case: the cut touches the score, not the length.
        EXPECT_EQ(workout.entireRange()->metricValue(Metric::duration), recorded) << what;
        // The athlete outlives the workout of each round, so the workout is taken from her before
        // it is destroyed.
        athlete.removeChildDocument(workout);
    }
}

// An hour at 250 W, of which only the last seconds of each minute tell power and speed.
TEST(WorkoutMetrics, ARideGoesOnWhileTheTrainerIsSilent)
{
    std::vector<double> power(3600, missingValue), speed = power;
    // Rows 50 to 59 of each minute have values, which leaves gaps of 50 s. The last row, 3599, is
    // one of them, so nothing trails behind the ride.
    for (size_t row = 0; row < power.size(); ++row)
        if (row % 60 >= 50) {
            power[row] = 250;
            speed[row] = 30;
        }
    DatedAthlete athlete;
    athlete.values["sftp"] = 250;
    PKWorkoutDocument workout;
    athlete.addChildDocument(workout);
    workout.setSportType(Sport::roadBike);
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, power }, { Channel::speed, speed },
        { Channel::heartrate, std::vector<double>(3600, 140) } })));
    workout.updateDocument(nullptr);
    // Counting the measured seconds alone, ten of each 60, would give about 16.7.
    EXPECT_NEAR(workout.entireRange()->metricValue(Metric::tss), 100, 1e-6);
}
