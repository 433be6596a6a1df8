/*
 * Writes small artificial rides, loads them and checks what becomes of them: rows, channels, laps,
 * devices and errors. The times given to the helpers are seconds after the start of the ride, and
 * the heart rate helper writes a record for each second of its range. Messages land in the file in
 * the order of the calls, and several tests depend on that order, since a late event or a clock
 * that was set shows itself only by following a later time. Expectations are in the units of the
 * channels, such as kilometres for distance.
 */
#include "import/FitRecording.h"

#include "import/fit/fitChannels.h"
#include "import/fit/fitFiles.h"
#include "support/TestApp.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

TEST(FitRecords, SecondsBecomeRowsAndAPauseBecomesAGap)
{
    if (!inPlace("de_DE.UTF-8", "America/New_York"))
        return;
    FitRecording ride;
    ride.fileId(1, 2067, 77);
    ride.timer(0, 0);
    ride.heartRates(1, 20);
    ride.heartRates(31, 40);
    // Two hours ahead of Greenwich, as the device says, must outrank the zone of the computer. New
    // York would give 21:46:41 on the day before.
    ride.activity(7200);
    const std::string bytes = ride.finish();
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, bytes));

    auto seconds = wholeSeconds(1, 20);
    // The pause gets one extra row, a second before the samples go on: the rows run 20, 30, 31.
    // That row at index 20 has no heart rate, so nothing is drawn or averaged across the pause.
    for (const double second : wholeSeconds(30, 40))
        seconds.push_back(second);
    EXPECT_EQ(valuesOf(workout, Channel::elapsedtime), seconds);
    const auto heartRates = valuesOf(workout, Channel::heartrate);
    EXPECT_EQ(heartRates[19], 120);
    EXPECT_EQ(heartRates[20], missingValue);
    EXPECT_EQ(heartRates[21], 131);
    EXPECT_EQ(workout.fields().recordingInterval, 1);
    EXPECT_EQ(workout.startDateTime().isoString(), "2021-09-08T03:46:41"); // of the first record
    EXPECT_THAT(workout.devices(), ElementsAre("logger_garmin_edge520_77"));
    EXPECT_THAT(workout.tags(), ElementsAre("Garmin EDGE520"));
    EXPECT_EQ(workout.originalFileType(), "fit");
    EXPECT_EQ(workout.originalFileData(), bytes);
    EXPECT_EQ(workout.entireRange()->length(), 40);
}

TEST(FitRecords, SmartRecordingHasLongStepsButNoRowsWhileStopped)
{
    FitRecording ride;
    ride.timer(0, 0);
    // The heart rate helper gets the same second twice to write a single record, which leaves
    // uneven steps of 4 or 5 seconds.
    for (const int second : { 3, 7, 12, 16 })
        ride.heartRates(second, second);
    ride.timer(20, 4);
    ride.heartRates(22, 22);
    ride.timer(100, 0);
    ride.heartRates(105, 105);
    ride.heartRates(150, 150);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, ride.finish()));
    // The sample of 16 moves to the stop at 20, the one of 22 falls into the pause and is dropped,
    // and the start at 100 gets a row. The 45 seconds from 105 to 150 are too long for a step, so
    // a row at 120 marks a gap.
    EXPECT_THAT(valuesOf(workout, Channel::elapsedtime), ElementsAre(3, 7, 12, 20, 100, 105, 120, 150));
    // Steps of different lengths leave no interval to report.
    EXPECT_EQ(workout.fields().recordingInterval, missingValue);
}

TEST(FitRecords, ASampleHoldsUntilTheStopUnlessItIsTooOld)
{
    constexpr int start = 0, stop = 4;
    struct Case {
        const char* what;
        std::vector<std::pair<int, int>> timer; // second, event of the timer
        std::vector<double> rows;
    };
    // The sample of 16 stands for the time up to a stop at 20, so its row moves there, but 31
    // seconds later, at 47, it is too old and stays. A stop and start in the same second give one
    // row, not two. In the last case no sample falls between 30 and 35, so that stretch gives no
    // row at all.
    const Case cases[] = {
        { "a pause", { { 20, stop }, { 40, start } }, { 7, 20, 40, 45 } },
        { "none at all", { { 20, stop }, { 20, start } }, { 7, 20, 45 } },
        { "too old", { { 47, stop }, { 50, start } }, { 7, 16, 50, 55 } },
        { "older than the pause before", { { 20, stop }, { 30, start }, { 35, stop }, { 40, start } },
            { 7, 20, 40, 45 } },
    };
    for (const auto& [what, timer, rows] : cases) {
        FitRecording ride;
        ride.timer(0, start);
        ride.heartRates(7, 7);
        ride.heartRates(16, 16);
        for (const auto& [second, event] : timer)
            ride.timer(second, event);
        // The last expected row is also when the last sample is written, so a new case has to end
        // its list with a time after the last event.
        ride.heartRates(int(rows.back()), int(rows.back()));
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, ride.finish()));
        EXPECT_EQ(valuesOf(workout, Channel::elapsedtime), rows) << what;
    }
}

TEST(FitRecords, AClockThatIsSetMovesSamplesAndLapsTogether)
{
    FitRecording back;
    back.timer(0, 0);
    back.heartRates(1, 50);
    back.lap(0, 50);
    // Second 45 comes after 50 in the file, yet must not count as a jump, or all that follows
    // would be moved by the wrong amount.
    back.timer(45, 3); // an event that is written late says nothing about the clock
    // The clock was set back by 20 seconds: 31 follows 50 and becomes 51, and 80 becomes 100. The
    // second lap moves by the same 20, from 30 to 50.
    back.heartRates(31, 80);
    back.lap(30, 50);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, back.finish()));
    EXPECT_EQ(valuesOf(workout, Channel::elapsedtime), wholeSeconds(1, 100));
    EXPECT_THAT(lapsOf(workout), ElementsAre(NamedRange { "Lap 1", 0, 50 }, NamedRange { "Lap 2", 50, 50 }));

    constexpr int jump = 900'000'000, day = 86400;
    // Both halves have 40 seconds of samples and a lap, with the jump between them. The event at
    // the jump carries the new time before any record does.
    const auto setForward = [&](double start) {
        FitRecording ride;
        ride.start = start;
        ride.timer(0, 0);
        ride.heartRates(1, 40);
        ride.lap(0, 40);
        ride.event(jump + 40, 38, 3, 1);
        ride.heartRates(jump + 41, jump + 80);
        ride.lap(jump + 40, 40);
        return ride.finish();
    };
    // Without a satellite the watch begins at its epoch: it rode on, and began when it was in truth.
    const std::string fromEpoch = setForward(1000);
    ASSERT_TRUE(loadFit(workout, fromEpoch));
    EXPECT_EQ(valuesOf(workout, Channel::elapsedtime), wholeSeconds(1, 80));
    EXPECT_THAT(lapsOf(workout), ElementsAre(NamedRange { "Lap 1", 0, 40 }, NamedRange { "Lap 2", 40, 40 }));
    // The clock after the jump is the one believed, so the start is counted back from it: the
    // first record, a second into the ride, lies at 1000 + jump + 1. The quick look gives the
    // start itself, a second earlier.
    EXPECT_EQ(workout.startDateTime(), dateTimeFromFitTime(jump + 1001));
    PKMemoryReader reader(fromEpoch);
    PKDateTime sniffed;
    EXPECT_TRUE(garminWorkoutDateTime(reader, sniffed));
    EXPECT_EQ(sniffed, dateTimeFromFitTime(jump + 1000));

    // Of any other jump at most a day stays.
    ASSERT_TRUE(loadFit(workout, setForward(day)));
    auto seconds = wholeSeconds(1, 40);
    // The jump shrinks to 86,400 seconds: the sample after second 40 lands at day + 40, with the
    // row of the gap a second before it. The start stays where the first clock put it.
    for (const double second : wholeSeconds(day + 39, day + 79))
        seconds.push_back(second);
    EXPECT_EQ(valuesOf(workout, Channel::elapsedtime), seconds);
    EXPECT_THAT(
        lapsOf(workout), ElementsAre(NamedRange { "Lap 1", 0, 40 }, NamedRange { "Lap 2", day + 39, 40 }));
    EXPECT_EQ(workout.startDateTime(), dateTimeFromFitTime(day + 1));
}

TEST(FitRecords, LapsMeetAndCoverTheSession)
{
    struct Case {
        const char* what;
        std::vector<std::pair<double, double>> laps;
        std::vector<NamedRange> ranges;
    };
    // Starts are stored in whole seconds, so a lap is joined to the end of the one before if they
    // nearly meet: 41 becomes 40.4. With the last seconds missing, the shift adds up: 10 moves to
    // 9 and 20 to 18, but 30 would have to move by three to 27, so it stays and the count begins
    // anew. A wide gap, from 40 to 60, is kept. A remainder of ten seconds becomes a lap, one of a
    // second or less does not.
    const Case cases[] = {
        { "one lap is the whole ride", { { 0, 99.5 } }, {} },
        { "one lap of a part is kept", { { 0, 60 } }, { { "Lap 1", 0, 60 }, { "Lap 2", 60, 40 } } },
        { "starts are whole seconds", { { 0, 40.4 }, { 41, 58.1 } },
            { { "Lap 1", 0, 40.4 }, { "Lap 2", 40.4, 58.1 } } },
        { "the rest is a lap", { { 0, 40 }, { 40, 50 } },
            { { "Lap 1", 0, 40 }, { "Lap 2", 40, 50 }, { "Lap 3", 90, 10 } } },
        { "the last second of each is missing",
            { { 0, 9 }, { 10, 9 }, { 20, 9 }, { 30, 9 }, { 40, 9 }, { 50, 9 }, { 60, 9 }, { 70, 9 },
                { 80, 9 }, { 90, 9 } },
            { { "Lap 1", 0, 9 }, { "Lap 2", 9, 9 }, { "Lap 3", 18, 9 }, { "Lap 4", 30, 9 },
                { "Lap 5", 39, 9 }, { "Lap 6", 48, 9 }, { "Lap 7", 60, 9 }, { "Lap 8", 69, 9 },
                { "Lap 9", 78, 9 }, { "Lap 10", 90, 9 } } },
        { "with a pause between them", { { 0, 40 }, { 60, 30 } },
            { { "Lap 1", 0, 40 }, { "Lap 2", 60, 30 } } },
        { "one after the last sample is none", { { 0, 40 }, { 40, 60 }, { 100, 5 } },
            { { "Lap 1", 0, 40 }, { "Lap 2", 40, 60 } } },
    };
    for (const Case& test : cases) {
        FitRecording ride;
        ride.timer(0, 0);
        ride.heartRates(1, 100);
        for (const auto& [start, length] : test.laps)
            ride.lap(start, length);
        // The session comes after its laps and lasts 100 seconds, the same as the samples, so what
        // the laps leave uncovered can be told.
        ride.session(100);
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, ride.finish()));
        EXPECT_EQ(lapsOf(workout), test.ranges) << test.what;
        EXPECT_EQ(workout.sportType(), Sport::roadBike);
    }
}

TEST(FitRecords, APauseAtTheEndIsNoLap)
{
    struct Case {
        std::vector<std::pair<double, double>> laps;
        std::vector<NamedRange> ranges;
    };
    // The device goes on writing until 300, but the ride is over at 100. Measured against 300, the
    // first case would get a second lap for the remaining 200 seconds. In the second, the start of
    // 60 is joined to 60.3 and the lap ends at 99.8.
    const Case cases[] = {
        { { { 0, 99.8 } }, {} },
        { { { 0, 60.3 }, { 60, 39.5 } }, { { "Lap 1", 0, 60.3 }, { "Lap 2", 60.3, 39.5 } } },
    };
    for (const auto& [laps, ranges] : cases) {
        FitRecording ride;
        ride.timer(0, 0);
        for (int second = 1; second <= 300; ++second) {
            // Five metres a second up to 500 metres, then the distance stands still. The records
            // go on after the stop at 100, and a second stop follows at 300.
            ride.record(second, { { FitRecord::distance, UInt32, 500. * std::min(second, 100) } });
            if (second == 100 || second == 300)
                ride.timer(second, 4);
        }
        for (const auto& [start, length] : laps)
            ride.lap(start, length);
        ride.session(300);
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, ride.finish()));
        EXPECT_EQ(lapsOf(workout), ranges);
    }
}

// From 40 to 60 she had a coffee.
TEST(FitRecords, LapsHoldTheirPausesWhateverTheirMakerTells)
{
    constexpr int karoo = 289, another = 1;
    // A time with this value is left out of the message altogether, which is not the same as
    // writing an invalid one.
    constexpr double untold = missingValue;
    // Seconds after the start of the ride. The timestamp is when the lap ended, if its maker keeps
    // to that.
    struct Lap {
        double start, elapsed, timestamp;
    };
    struct Case {
        const char* what;
        int maker;
        std::vector<Lap> laps;
        std::vector<NamedRange> ranges;
        double session = 100;
    };
    // Maker 289 leaves pauses out of the elapsed time: a lap of 50 seconds from 0 that was closed
    // at 70 lasts 70. If its timestamp is no later than its start, it cannot be an end and the
    // elapsed 70 is used. For the other maker the elapsed time outranks a late timestamp, so the
    // lap ends at 70, not 75. Where just the end is known, the start is counted back: 100 - 30 =
    // 70. With neither there is no lap.
    const Case cases[] = {
        { "nobody pressed a button", karoo, { { 0, 80, 100 } }, {} },
        { "nor does the session count the pause", karoo, { { 0, 80, 100 } }, {}, 80 },
        { "she did", karoo, { { 0, 50, 70 }, { 70, 30, 100 } }, { { "Lap 1", 0, 70 }, { "Lap 2", 70, 30 } } },
        { "the timestamp is the start of the ride", karoo, { { 0, 70, 0 }, { 70, 30, 0 } },
            { { "Lap 1", 0, 70 }, { "Lap 2", 70, 30 } } },
        { "the timestamp came late", another, { { 0, 70, 75 }, { 70, 30, 100 } },
            { { "Lap 1", 0, 70 }, { "Lap 2", 70, 30 } } },
        { "only the ends are told", another, { { untold, 70, 70 }, { untold, 30, 100 } },
            { { "Lap 1", 0, 70 }, { "Lap 2", 70, 30 } } },
        { "neither start nor end", another, { { untold, 70, untold }, { untold, 30, untold } }, {} },
    };
    for (const auto& [what, maker, laps, ranges, session] : cases) {
        FitRecording ride;
        // The maker has to be in the file id, since the laps of the same numbers are read
        // differently for each.
        ride.fileId(maker, 1, 1);
        ride.timer(0, 0);
        ride.heartRates(1, 40);
        ride.heartRates(61, 100);
        for (const auto& [start, elapsed, timestamp] : laps) {
            std::vector<FitStoredField> fields { { FitLap::totalElapsedTime, UInt32, elapsed * 1000 } };
            for (const auto& [field, second] :
                { std::pair(FitLap::startTime, start), { fitTimestamp, timestamp } })
                if (!isMissingValue(second))
                    fields.emplace_back(field, UInt32, ride.start + second);
            ride.add(FitMessageNumber::lap, fields);
        }
        ride.session(session);
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, ride.finish()));
        EXPECT_EQ(lapsOf(workout), ranges) << what;
    }
}

// Less than nothing reads as a day and a half.
TEST(FitRecords, ARestThatEndedBeforeItBeganIsNoLap)
{
    constexpr double less = 131'067'500; // ms
    FitRecording swimAndRun;
    swimAndRun.heartRates(0, 100);
    swimAndRun.lap(0, 40);
    // The rest begins at 40 and is stamped 36, four seconds earlier, while its length claims
    // 131,067.5 seconds, more than 36 hours. Taken at its word it would swallow the run that
    // follows. It is dropped without using up a number, and the next lap keeps its own start of
    // 36, although that overlaps the first.
    swimAndRun.add(FitMessageNumber::lap,
        { { FitLap::startTime, UInt32, swimAndRun.start + 40 }, { FitLap::totalElapsedTime, UInt32, less },
            { fitTimestamp, UInt32, swimAndRun.start + 36 } });
    swimAndRun.lap(36, 64);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, swimAndRun.finish()));
    EXPECT_THAT(lapsOf(workout), ElementsAre(NamedRange { "Lap 1", 0, 40 }, NamedRange { "Lap 2", 36, 64 }));
}

TEST(FitRecords, TimeCountsFromTheFirstRecord)
{
    FitRecording ride; // its session began five seconds before
    // No timer event marks the start, so the first record at second 5 becomes 0. The laps move by
    // the same five seconds: the first keeps 5 of its 10, and the second begins at 5 instead of
    // 10.
    ride.heartRates(5, 25);
    ride.lap(0, 10);
    ride.lap(10, 15);
    ride.session(25);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, ride.finish()));
    EXPECT_EQ(valuesOf(workout, Channel::elapsedtime), wholeSeconds(0, 20));
    EXPECT_THAT(lapsOf(workout), ElementsAre(NamedRange { "Lap 1", 0, 5 }, NamedRange { "Lap 2", 5, 15 }));
}

TEST(FitRecords, FieldsBecomeChannelsInTheirUnits)
{
    struct Case {
        std::vector<FitStoredField> fields;
        std::string_view channel;
        double value;
    };
    using namespace FitRecord;
    // A precise field outranks the plain one in either order, but not when it is invalid: 6000
    // mm/s give 21.6 km/h, and 0xFFFFFFFF falls back to 5000 and 18. Altitude is in fifths of a
    // metre above -500: 3000 / 5 - 500 = 100. A fraction of 64 / 128 makes the cadence 90.5,
    // rounded to 91. For balance the top bit tells the side: 47 without it becomes 0.53, with it
    // 0.47. Shares above 100 percent count as missing.
    const Case cases[] = {
        { { { speed, UInt16, 5000 } }, Channel::speed, 18 },
        { { { speed, UInt16, 5000 }, { enhancedSpeed, UInt32, 6000 } }, Channel::speed, 21.6 },
        { { { enhancedSpeed, UInt32, 6000 }, { speed, UInt16, 5000 } }, Channel::speed, 21.6 },
        { { { enhancedSpeed, UInt32, 0xFFFFFFFF }, { speed, UInt16, 5000 } }, Channel::speed, 18 },
        { { { enhancedAltitude, UInt32, 3000 }, { altitude, UInt16, 3500 } }, Channel::elevation, 100 },
        { { { fractionalCadence, UInt8, 64 }, { cadence, UInt8, 90 } }, "cadence",
            91 }, // whole in the channel
        { { { cadence256, UInt16, 88 * 256 }, { cadence, UInt8, 90 } }, Channel::cadence, 88 },
        { { { latitude, Int32, 0x1p30 } }, Channel::latitude, 90 },
        { { { stanceTime, UInt16, 2500 } }, Channel::stancetime, 0.25 },
        { { { verticalOscillation, UInt16, 1061 } }, Channel::verticaloscillation, 0.1061 },
        { { { saturatedHemoglobin, UInt16, 655 } }, Channel::sathb, 0.655 },
        { { { saturatedHemoglobin, UInt16, 1001 } }, Channel::sathb, missingValue },
        { { { leftSmoothness, UInt8, 41 } }, Channel::smoothnessleft, 0.205 },
        { { { balance, UInt8, 47 } }, Channel::balance, 0.53 },
        { { { balance, UInt8, 0x80 | 47 } }, Channel::balance, 0.47 },
        { { { balance, UInt8, 0x80 | 101 } }, Channel::balance, missingValue },
        { { { 69, UInt8, { 64, 128 } } }, Channel::leftppend, 180 },
        { { { 69, UInt8, { 0xFF, 128 } } }, Channel::leftppend, 180 }, // no start, but an end
        { { { 9, Int16, 450 } }, "@grade", 4.5 },
        // 0x123 hundredths of a metre a second; 0x234 sixteenths of a metre more than before
        { { { compressedSpeedDistance, Byte, { 0x23, 0x41, 0x24 } } }, Channel::speed, 10.5 },
        { { { compressedSpeedDistance, Byte, { 0x23, 0x41, 0x24 } } }, Channel::elapseddistance, 0.03625 },
        { { { compressedSpeedDistance, Int32, { 1, -2e9, 1 } } }, Channel::speed, missingValue },
        { { { power, UInt16, 0xFFFF } }, Channel::power, missingValue },
    };
    for (const Case& test : cases) {
        FitRecording ride;
        ride.timer(0, 0);
        // Other values first: a pedal that never changes gives no channel.
        auto others = test.fields;
        // The two records before the tested one differ from it and from each other, but keep the
        // top bit, so that the side of a balance does not change. Byte fields stay as they are:
        // their 580 sixteenths of a metre count once, as 36.25 m, and add nothing when repeated.
        for (const int second : { 1, 2 }) {
            for (FitStoredField& field : others)
                if (field.type != Byte)
                    field.values[0] = (test.fields[0].values[0] >= 0x80 ? 0x80 : 0) + second;
            ride.record(second, others);
        }
        ride.record(3, test.fields);
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, ride.finish()));
        const auto values = valuesOf(workout, test.channel);
        // The row count has to be right before the last value is taken, since an empty channel has
        // none.
        ASSERT_EQ(values.size(), 3) << test.channel;
        EXPECT_DOUBLE_EQ(values.back(), test.value) << test.channel;
    }
}

TEST(FitRecords, DistanceNeverFalls)
{
    FitRecording ride;
    ride.timer(0, 0);
    int second = 0;
    // A counter that starts again goes on from the old total: after 12.3 km the 700 metres make
    // 13. The second 0 is different, because 1200 is beyond the 700 before it: it was a dropout,
    // and just the 500 metres of difference are added, giving 13.5, not 14.2. The last value is
    // capped at 9999 km.
    for (const double metres : { 1000.0, 12300.0, 0.0, 700.0, 0.0, 1200.0, 1e7 })
        ride.record(++second, { { FitRecord::distance, UInt32, metres * 100 } });
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, ride.finish()));
    EXPECT_THAT(valuesOf(workout, Channel::elapseddistance), ElementsAre(1, 12.3, 12.3, 13, 13, 13.5, 9999));
}

// Else she would stop for each heart rate. In the pause nobody moves.
TEST(FitRecords, TheWayGoesOnBetweenTwoDistances)
{
    constexpr int start = 0, stopAll = 4;
    FitRecording run;
    const auto distance = [&](int second, double metres) {
        run.record(second, { { FitRecord::distance, UInt32, metres * 100 } });
    };
    run.timer(0, start);
    run.heartRates(1, 2);
    distance(3, 30);
    run.heartRates(4, 4);
    distance(5, 50);
    run.timer(5, stopAll);
    run.timer(90, start);
    run.heartRates(91, 91);
    distance(92, 70);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, run.finish()));
    EXPECT_THAT(valuesOf(workout, Channel::elapsedtime), ElementsAre(1, 2, 3, 4, 5, 90, 91, 92));
    // Rows between two distances are filled in by time: second 4 lies halfway between 30 and 50
    // metres. The restart at 90 still has the 50 metres of the stop, so the next 20 are spread
    // over the two seconds after it and not over the 87 since the last distance.
    EXPECT_THAT(valuesOf(workout, Channel::elapseddistance),
        Pointwise(DoubleNear(1e-9), { 0.01, 0.02, 0.03, 0.04, 0.05, 0.05, 0.06, 0.07 }));
}

TEST(FitRecords, RecordsOfOneMomentAreOneRow)
{
    FitRecording ride;
    ride.timer(0, 0);
    ride.record(1, { { FitRecord::power, UInt16, 200 }, { FitRecord::heartRate, UInt8, 120 } });
    ride.record(2, { { FitRecord::power, UInt16, 210 }, { FitRecord::heartRate, UInt8, 121 } });
    // The later record replaces the power of the same second, but its 0xFF is no heart rate and
    // must not erase the 121 already there.
    ride.record(2, { { FitRecord::power, UInt16, 220 }, { FitRecord::heartRate, UInt8, 0xFF } });
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, ride.finish()));
    EXPECT_THAT(valuesOf(workout, Channel::power), ElementsAre(200, 220));
    EXPECT_THAT(valuesOf(workout, Channel::heartrate), ElementsAre(120, 121));
}

TEST(FitRecords, EventsTellGearsAndPosition)
{
    constexpr int rearGearChange = 43, positionChange = 44, marker = 3;
    FitRecording ride;
    ride.timer(0, 0);
    ride.heartRates(1, 1);
    // One number packs four bytes. The test relies on two of them: the highest gives the front
    // gear, 50, and the second lowest the rear gear, 17.
    ride.event(1, rearGearChange, marker, 50u << 24 | 1 << 16 | 17 << 8 | 5);
    ride.event(1, positionChange, marker, 1);
    ride.heartRates(2, 2);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, ride.finish()));
    // The events follow the record of their second in the file, so they take effect from the next
    // row and the first has no value.
    EXPECT_THAT(valuesOf(workout, Channel::frontgear), ElementsAre(missingValue, 50));
    EXPECT_THAT(valuesOf(workout, Channel::reargear), ElementsAre(missingValue, 17));
    EXPECT_THAT(valuesOf(workout, Channel::riderposition), ElementsAre(missingValue, 1));
}

TEST(FitRecords, HeartbeatsHaveAFrameOfTheirOwn)
{
    FitRecording ride;
    ride.heartRates(1, 3);
    // Intervals are in milliseconds and 0xFFFF fills unused places. Twelve seconds is too long for
    // a heartbeat and is dropped.
    ride.add(FitMessageNumber::hrv, { { FitHrv::time, UInt16, { 800, 12000, 0xFFFF } } });
    ride.add(FitMessageNumber::hrv, { { FitHrv::time, UInt16, { 900, 0xFFFF, 0xFFFF } } });
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, ride.finish()));
    const auto beats = workout.findDataFrame(Channel::hrv);
    ASSERT_TRUE(beats);
    EXPECT_THAT(beats->findVector(Channel::hrv)->values(), ElementsAre(0.8, 0.9));
    // The times are the running sum of the kept intervals, 0.8 + 0.9 = 1.7. The dropped 12 seconds
    // do not count, and the sum goes on across messages.
    EXPECT_THAT(beats->findVector(Channel::elapsedtime)->values(), ElementsAre(0.8, 1.7));
}

TEST(FitRecords, AppsAddChannelsButDoNotReplaceSensors)
{
    // A name that matches a known channel gets that channel. Others get an @, small letters and
    // underscores. Oxygen and haemoglobin sensors whose name begins with "Current" are shortened
    // to quantity and place, and a place that is not set leaves the end empty.
    const std::pair<std::string_view, std::string_view> names[] = {
        { "Ground Time", "stancetime" },
        { "Power", "power" },
        { "Current SmO2 Sensor on L. Quad", "@smo2_left_quad" },
        { "SmO2 Sensor on L. Quad", "@smo2_sensor_on_l._quad" },
        { "Current THb Sensor on Location Not Set", "@thb_" },
        { "Form Power", "@form_power" },
    };
    for (const auto& [name, channel] : names)
        EXPECT_EQ(channelNameForDeveloperField(name), channel);

    FitRecording ride;
    ride.timer(0, 0);
    // The last name is split in two because e is a hexadecimal digit: unsplit, the escape would
    // take it in as well.
    const std::string_view fieldNames[] = { "Ground Time", "Power", "Cadence",
        "Stra\xDF"
        "e" }; // the last in Windows-1252
    std::vector<FitStoredField> values;
    // The position in the list serves as field number in both the description and the value, which
    // is how the two find each other.
    for (uint8_t number = 0; number < std::size(fieldNames); ++number) {
        ride.add(FitMessageNumber::fieldDescription,
            { { FitDescription::developerDataIndex, UInt8, 0 },
                { FitDescription::fieldNumber, UInt8, double(number) },
                { FitDescription::baseType, UInt8, double(Float32) },
                { FitDescription::fieldName, fieldNames[number] } });
        values.emplace_back(number, Float32, 250);
    }
    const FitStoredField noCadence(FitRecord::cadence, UInt8, 0xFF); // the device has no sensor for it
    ride.record(1, { { FitRecord::power, UInt16, 200 }, noCadence }, values);
    ride.record(2, { { FitRecord::power, UInt16, 201 }, noCadence }, values);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, ride.finish()));
    // The app's 250 is in milliseconds, the channel in seconds.
    EXPECT_THAT(valuesOf(workout, Channel::stancetime), ElementsAre(0.25, 0.25));
    EXPECT_THAT(valuesOf(workout, Channel::power), ElementsAre(200, 201));
    // The device writes a cadence field, but it is invalid throughout, so the app may fill the
    // channel. Power has valid values of the device, 200 and 201, so the app's 250 is ignored.
    EXPECT_THAT(valuesOf(workout, Channel::cadence), ElementsAre(250, 250));
    EXPECT_THAT(valuesOf(workout, "@straße"), ElementsAre(250, 250));
}

TEST(FitRecords, SensorsAndTheirMakersAreListed)
{
    FitRecording ride;
    const auto device = [&](double type, double manufacturer, double serialNumber, double product) {
        ride.add(FitMessageNumber::deviceInfo,
            { { FitDeviceInfo::deviceType, UInt8, type },
                { FitDeviceInfo::manufacturer, UInt16, manufacturer },
                { FitDeviceInfo::serialNumber, UInt32z, serialNumber },
                { FitDeviceInfo::product, UInt16, product } });
    };
    device(120, 41, 77, 1);
    device(11, 1, 5, 2161);
    // There is no file id here, so the recording device stays a plain "logger" and the tag says
    // unknown, even though this message has a maker and a serial number.
    device(0, 1, 99, 2067);
    ride.heartRates(1, 3);
    PKWorkoutDocument workout;
    ASSERT_TRUE(loadFit(workout, ride.finish()));
    // A sensor whose maker has no name is listed by kind and serial number alone, and adds no tag.
    EXPECT_THAT(workout.devices(), testing::UnorderedElementsAre("hr_77", "power_garmin_5", "logger"));
    EXPECT_THAT(workout.tags(), testing::UnorderedElementsAre("Unknown FIT", "Garmin VECTOR_2"));
}

TEST(FitRecords, AFileWithoutARideSaysWhy)
{
    FitRecording empty;
    empty.fileId(1, 2067, 77);
    const std::string noRecords = empty.finish();
    std::string damaged = noRecords;
    // The checksum is at the end of the file, so a single flipped bit there makes it disagree
    // while the contents stay intact.
    damaged.back() ^= 1;
    const std::pair<std::string, std::string_view> cases[] = {
        { noRecords, "No records found in FIT file." },
        { damaged, "The file is damaged: its checksum does not match." },
    };
    for (const auto& [bytes, reason] : cases) {
        PKMemoryReader reader(bytes, "empty.fit");
        PKWorkoutDocument workout;
        std::string error;
        EXPECT_FALSE(workout.loadFIT(reader, error));
        EXPECT_EQ(error, reason);
        // The bytes are kept even if loading fails, so the original is not lost along with the
        // ride.
        EXPECT_EQ(workout.originalFileData(), bytes);
    }

    const TestFolder folder;
    const std::string path = folder / "huge.fit";
    // Resizing needs a file that exists, so an empty one is created and closed first.
    std::ofstream(path).close();
    // This is 2 to the power of 31, one more than a signed 32-bit number can hold.
    std::filesystem::resize_file(path, 0x80000000); // takes no room on the disk
    PKFileReader reader(path);
    PKWorkoutDocument workout;
    std::string error;
    EXPECT_FALSE(workout.loadFIT(reader, error));
    EXPECT_EQ(error, "The file is too large.");
}
