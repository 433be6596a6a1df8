/*
 * These tests feed small synthetic recordings to the workout code and compare what comes out with
 * values worked out by hand. Most build a frame of channels with makeFrame, whose optional last
 * number is the seconds per row, add it to a PKWorkoutDocument, call updateDocument and then read
 * channels or metrics. Others call deriveChannel, withSpeed or levelledHeights directly. A sport
 * has to be set before updateDocument, since the graded pace and its limits depend on it. Speeds
 * are in km/h, distances in km and heights in m, and a row's time is the moment at which it ends.
 */
#include "workout/support.h"

#include "core/encoding/compression.h"
#include "core/encoding/PKWriter.h"
#include "workout/derivedChannels.h"
#include "workout/levelledHeights.h"
#include "workout/PKWorkoutExpressionParser.h"
#include "workout/rows.h"

#include <algorithm>
#include <cmath>

namespace {

// Marks a row without a sample. The tests find it with ==, so they rely on a value that equals
// itself, which NaN would not.
constexpr double none = missingValue;

// Compares row by row with a tolerance that grows with the expected value: 1e-6 near zero, about
// 2e-4 at 200. A row that is missing on either side has to match exactly, so that a gap never
// passes for a number. If the sizes differ, ASSERT_EQ leaves only this helper, and the calling
// test goes on.
void expectNear(const std::vector<double>& actual, const std::vector<double>& expected, std::string_view what)
{
    ASSERT_EQ(actual.size(), expected.size()) << what;
    for (size_t row = 0; row < actual.size(); ++row)
        if (expected[row] == none || actual[row] == none)
            EXPECT_EQ(actual[row], expected[row]) << what << ", row " << row;
        else
            EXPECT_NEAR(actual[row], expected[row], 1e-6 * (1 + std::fabs(expected[row])))
                << what << ", row " << row;
}

} // namespace

TEST(Recordings, ArePutInOrderWhenTheyArrive)
{
    PKWorkoutDocument workout;
    auto frame = std::make_unique<PKDataFrame>();
    // Times out of order: sorting them has to move the other channels along, so the 100 that came
    // with second 1 ends up first.
    frame->addVector(Channel::elapsedtime, PKVector(std::vector<double> { 2, 1, 3 }));
    // One value fewer than there are times. The third row has to become missing instead of
    // shortening the recording.
    frame->addVector(Channel::power, PKVector(std::vector<double> { 200, 100 }));
    // One value more than there are times. The 84 belongs to no row and is dropped.
    frame->addVector(Channel::cadence, PKVector(std::vector<double> { 82, 81, 83, 84 }));
    ASSERT_TRUE(workout.addDataFrame(std::move(frame)));
    EXPECT_FALSE(workout.addDataFrame(makeFrame({ { Channel::power, { 1 } } }))) << "the channel is taken";
    expectNear(valuesOf(workout, Channel::elapsedtime), { 1, 2, 3 }, "time");
    expectNear(valuesOf(workout, Channel::power), { 100, 200, none }, "power");
    expectNear(valuesOf(workout, Channel::cadence), { 81, 82, 83 }, "cadence");
    EXPECT_EQ(workout.recordedLength(), 3);
}

// Rows of 10 s, so that the window of 30 s is three of them, and the first three with a power share one. The
// fifth is a pause; in the third the power meter was silent.
TEST(Recordings, RollingPowerReachesAcrossAPause)
{
    PKWorkoutDocument workout;
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, { 100, 200, none, 300, none, 400, 100 } },
                                                   { Channel::cadence, { 80, 80, 80, 80, none, 80, 80 } } },
        10)));
    // The rolling channel exists only after this call.
    workout.updateDocument(nullptr);
    // Only rows with a power count for the window. Rows 0, 1 and 3 share (100 + 200 + 300) / 3 =
    // 200, row 5 has (200 + 300 + 400) / 3 = 300 and row 6 has (300 + 400 + 100) / 3 = 800 / 3.
    // The channel holds the fourth power of these means, and rows without a power stay missing.
    std::vector<double> expected;
    for (const double mean : { 200.0, 200.0, none, 200.0, none, 300.0, 800 / 3.0 })
        expected.push_back(mean == none ? none : std::pow(mean, 4));
    expectNear(valuesOf(workout, Channel::rollingPower4), expected, "_rapower4");
    // Seven rows of 10 s less the pause. The third row counts, as its cadence shows that the
    // recording went on.
    EXPECT_EQ(workout.entireRange()->metricValue(Metric::duration), 60);
    // Channels that updateDocument computes are not listed among the recorded ones.
    EXPECT_EQ(workout.channelNames(), (std::vector<std::string> { "elapsedtime", "power", "cadence" }));
}

TEST(Recordings, RunningUphillCountsAsRunningFaster)
{
    // 12 km/h at 10 %: 1 m up for 10 m.
    std::vector<double> speed(200, 12), distance(200), elevation(200);
    for (size_t row = 0; row < 200; ++row) {
        // 12 km/h are 1/300 km a second. At 100 m of height for each km this makes the slope of
        // 0.1 that is expected below.
        distance[row] = double(row + 1) / 300;
        elevation[row] = distance[row] * 100;
    }
    PKWorkoutDocument workout;
    workout.setSportType(Sport::run);
    // The frame brings a rollingGradedPace of its own, filled with 1. It has to be replaced by the
    // computed one, or the check below would find 1 instead of about 19.9.
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::speed, speed },
        { Channel::elapseddistance, distance }, { Channel::elevation, elevation },
        { Channel::rollingGradedPace, std::vector<double>(200, 1) } })));
    workout.updateDocument(nullptr);
    // The cost of running as a polynomial of the slope, with 0.1 put in: the terms run from the
    // fifth power down to the constant 3.6, which is the cost on the flat. The sum is about 5.968,
    // so 12 km/h count as 12 * 5.968 / 3.6 = 19.89 km/h.
    const double cost = 155.4e-5 - 30.4e-4 - 43.3e-3 + 46.3e-2 + 1.95 + 3.6;
    EXPECT_NEAR(valuesOf(workout, Channel::rollingGradedPace)[150], 12 * cost / 3.6, 0.1);
    EXPECT_NEAR(
        deriveChannel(workout, Channel::rgrade)->findVector(Channel::rgrade)->valueAt(150), 0.1, 0.005);
    // Graded pace belongs to running. After a change of sport the next update has to take the old
    // channel away, not just stop refreshing it.
    workout.setSportType(Sport::roadBike);
    workout.updateDocument(nullptr);
    EXPECT_TRUE(valuesOf(workout, Channel::rollingGradedPace).empty());
}

// 2 m/s over hills of 9 m that take a minute each. Means over 15 s before and after leave 61.55 % of them,
// and those over 8 s 87.3 %.
TEST(Recordings, SlopesAreSmoothedFurtherThanHeights)
{
    std::vector<double> speed(600, 7.2), distance(600), elevation(600);
    for (size_t row = 0; row < 600; ++row) {
        distance[row] = 0.002 * double(row + 1);
        // Row 0 is a trough at 100 m, and crests of 109 m follow at rows 30, 90, 150 and so on.
        elevation[row] = 104.5 - 4.5 * std::cos(2 * std::numbers::pi * double(row) / 60);
    }
    PKWorkoutDocument workout;
    workout.setSportType(Sport::run);
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::speed, speed },
        { Channel::elapseddistance, distance }, { Channel::elevation, elevation } })));
    workout.updateDocument(nullptr);
    // A crest, as 330 is five and a half periods of 60 rows, far enough from both ends for full
    // windows.
    constexpr size_t peak = 330;
    // The means over 8 s to each side cover 17 rows and leave 87.3 % of the swing of 4.5 m: 104.5
    // + 3.93 = 108.43 m.
    EXPECT_NEAR(valuesOf(workout, Channel::smoothedElevation)[peak], 104.5 + 4.5 * 0.873, 0.06);
    // From the trough 30 s earlier she has come 60 m and climbed 9 m, of which the wider smoothing
    // leaves 5.54 m. That is a slope of 0.0923. With the narrower smoothing of the heights it
    // would be about 0.131, far outside the tolerance.
    EXPECT_NEAR(deriveChannel(workout, Channel::rgrade)->findVector(Channel::rgrade)->valueAt(peak),
        0.6155 * 9 / 60, 0.0005);
}

// 2 m/s on the flat. In a pause of a minute a lift takes her 40 m up.
TEST(Recordings, ASlopeStartsAnewAfterAPause)
{
    // The pause covers rows 100 to 159, and row 160 is the first one after it.
    constexpr size_t pause = 100, end = 160;
    std::vector<double> speed(300, 7.2), distance(300), elevation(300, 100);
    // Rows after the pause subtract its 60 rows, so the distance goes on where it stopped: 0.2 km
    // in row 99 and 0.202 km in row 160. What this writes into the pause itself is overwritten
    // next.
    for (size_t row = 0; row < 300; ++row)
        distance[row] = 0.002 * double(row + 1 - (row < pause ? 0 : end - pause));
    for (auto* channel : { &speed, &distance, &elevation })
        std::fill(channel->begin() + pause, channel->begin() + end, none);
    std::fill(elevation.begin() + end, elevation.end(), 140);
    PKWorkoutDocument workout;
    workout.setSportType(Sport::run);
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::speed, speed },
        { Channel::elapseddistance, distance }, { Channel::elevation, elevation } })));
    workout.updateDocument(nullptr);
    const auto grades = deriveChannel(workout, Channel::rgrade);
    // Both rows are less than 30 s into the new stretch. A slope that looked back across the pause
    // would find the 40 m of the lift within a few dozen metres of way.
    for (const size_t row : { end + 5, end + 20 })
        EXPECT_NEAR(grades->findVector(Channel::rgrade)->valueAt(uint32_t(row)), 0, 1e-9) << row;
}

// Ten minutes at 5 km/h, a minute of them in a bus.
TEST(Recordings, ABusOnTheWayWasNotRun)
{
    // Sport, speed of the bus and the rolling speed at the end of its minute. The highest speed
    // that still counts is taken as it is, while one km/h more counts as no way at all: 15 against
    // 16 for a walk, 30 against 31 for a run.
    const std::tuple<std::string_view, double, double> cases[]
        = { { Sport::walk, 15, 15 }, { Sport::walk, 16, 0 }, { Sport::run, 30, 30 }, { Sport::run, 31, 0 } };
    for (const auto& [sport, speedOfBus, expected] : cases) {
        std::vector<double> speed(600, 5);
        std::fill_n(speed.begin() + 300, 60, speedOfBus);
        PKWorkoutDocument workout;
        workout.setSportType(sport);
        ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::speed, speed } })));
        workout.updateDocument(nullptr);
        const auto rolling = valuesOf(workout, Channel::rollingGradedPace);
        // Row 359 is the last one in the bus, so the average has had a whole minute to settle on
        // its speed.
        EXPECT_NEAR(rolling[359], expected, 1e-3) << sport << speedOfBus;
        // Four minutes later nothing of the bus may be left in the average.
        EXPECT_NEAR(rolling[599], 5, 1e-3);
    }
}

// 13 m each 5 s are 9.36 km/h. In a tunnel a watch finds no satellites for a minute, and counts the way at
// its end.
TEST(Recordings, TheWayOfSeveralSecondsMayBeCountedInOne)
{
    // Seconds between two counts, and the metres counted at each. Both pairs make 2.6 m/s.
    for (const auto& [seconds, metres] : { std::pair(5, 13), std::pair(60, 156) }) {
        std::vector<double> speed(600);
        for (size_t row = seconds - 1; row < speed.size(); row += seconds)
            speed[row] = metres * 3.6;
        PKWorkoutDocument workout;
        workout.setSportType(Sport::run);
        ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::speed, speed } })));
        workout.updateDocument(nullptr);
        // The metric is in minutes per km, and 60 divided by it gives km/h.
        EXPECT_NEAR(60 / workout.entireRange()->metricValue(Metric::ngp), 9.36, 0.001) << seconds;
    }
}

// 9 km/h, down and up for two minutes each. The speed of a single second trembles.
TEST(Recordings, HeightsThatAWatchGuessesAreNoHills)
{
    // The climb is in metres a second. At 2.5 m/s, 0.375 is the slope of 15 % and gives 9 * 2.06 =
    // 18.54 km/h. 1 would be a slope of 40 %, climbed at 3,600 m an hour, and leaves the plain 9
    // km/h.
    const std::tuple<const char*, double, double> cases[] = {
        { "a slope of 15 %, which costs 2.06 as much", 0.375, 18.54 },
        { "3,600 m an hour", 1, 9 },
    };
    for (const auto& [what, climb, expected] : cases) {
        std::vector<double> speed(3600), distance(3600), elevation(3600);
        for (size_t row = 0; row < speed.size(); ++row) {
            // Alternates between 18 and 0, so that only the mean is the 9 km/h by which the
            // distance grows.
            speed[row] = row % 2 ? 18 : 0;
            distance[row] = 0.0025 * double(row + 1);
            elevation[row] = 100 + climb * std::fabs(double(row % 240) - 120);
        }
        PKWorkoutDocument workout;
        workout.setSportType(Sport::run);
        ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::speed, speed },
            { Channel::elapseddistance, distance }, { Channel::elevation, elevation } })));
        workout.updateDocument(nullptr);
        // 90 s into the eighth climb and 30 s before its crest, so the windows see one even slope.
        constexpr size_t onTheWayUp = 7 * 240 + 210;
        EXPECT_NEAR(valuesOf(workout, Channel::rollingGradedPace)[onTheWayUp], expected, 0.1) << what;
        // Only the pace disregards the guessed climb. The smoothed heights keep it in both cases,
        // and on an even slope smoothing changes nothing.
        EXPECT_NEAR(valuesOf(workout, Channel::smoothedElevation)[onTheWayUp], elevation[onTheWayUp], 0.1);
    }
}

// Each row is 10 s.
TEST(Recordings, HeightsKeepTheirClimbsAndLoseTheirJumps)
{
    const auto flat = [](size_t rows, double height) { return std::vector<double>(rows, height); };
    const auto joined = [](std::initializer_list<std::vector<double>> parts) {
        std::vector<double> all;
        for (const auto& part : parts)
            all.insert(all.end(), part.begin(), part.end());
        return all;
    };
    struct Case {
        const char* what;
        std::vector<double> recorded, levelled;
    };
    // A steady climb stays, even at 100 m a row. Heights between two jumps are treated by how long
    // they last: a stretch of 40 s becomes missing, while one of 80 s or more is shifted to fit
    // its neighbour. The longest stretch stays where it is. With the sensor set twice that is the
    // one of eleven rows at 500, so the first moves up by 380 and the last down by 400. A shift
    // also holds after a pause, where 550 becomes 150 just as 500 becomes 100.
    const Case cases[] = {
        { "a cable car is no jump", { 1000, 1100, 1200, none, 1400 }, { 1000, 1100, 1200, none, 1400 } },
        { "no place at first", joined({ { 0 }, flat(20, 1139) }), joined({ { none }, flat(20, 1139) }) },
        { "none for a while", joined({ flat(9, 800), { 0, 0, none, 0 }, flat(9, 810) }),
            joined({ flat(9, 800), flat(4, none), flat(9, 810) }) },
        { "the place is lost again and again", { 800, 801, 0, 802, 803, 0, 804, 805, 0, 806, 807 },
            { 800, 801, none, 802, 803, none, 804, 805, none, 806, 807 } },
        { "wrong before a pause", joined({ flat(9, 800), { 0 }, flat(9, none), flat(9, 800) }),
            joined({ flat(9, 800), flat(10, none), flat(9, 800) }) },
        { "wrong until a pause, and at last after one",
            joined({ { 0 }, flat(9, none), flat(9, 800), flat(9, none), { 0 } }),
            joined({ flat(10, none), flat(9, 800), flat(10, none) }) },
        { "wrong for two minutes before a pause",
            joined({ flat(20, 800), flat(12, 0), flat(9, none), flat(9, 810) }),
            joined({ flat(32, 800), flat(9, none), flat(9, 810) }) },
        { "set once, and 50 m higher after a pause",
            joined({ flat(12, 100), flat(8, 500), flat(9, none), flat(8, 550) }),
            joined({ flat(12, 100), flat(8, 100), flat(9, none), flat(8, 150) }) },
        { "the sensor was set twice",
            joined({ { 100, 110 }, flat(8, 120), flat(11, 500), flat(7, 900), { 910 } }),
            joined({ { 480, 490 }, flat(8, 500), flat(11, 500), flat(7, 500), { 510 } }) },
        { "shorter than a minute, but the longest", { 0, 500, 500, 500, 0 }, { none, 500, 500, 500, none } },
    };
    for (const Case& test : cases) {
        std::vector<double> times(test.recorded.size());
        for (size_t row = 0; row < times.size(); ++row)
            times[row] = 10 * double(row + 1);
        expectNear(levelledHeights(times, test.recorded), test.levelled, test.what);
    }
}

// 10 s a row, 12 km/h by its distance.
TEST(Recordings, AStopEndsWhereTheDistanceGrows)
{
    constexpr double step = 10 * 12.0 / 3600; // km
    struct Case {
        const char* what;
        size_t zeros; // from the third row on
        size_t standing; // how many of them truly stand
        double speed; // of the first of them
        double jump = 0; // km, in the last of them
    };
    // Zeros for 50 s are left alone, even though the distance grew. From 60 s on the distance
    // decides: rows in which it grows get its speed back, and only the rest is a stop. Two rows of
    // way beside ten of standing are too little to change anything, and 0.35 km that arrive in the
    // last row of a minute are taken for a correction of the place, not for way.
    const Case cases[] = {
        { "too short to tell", 5, 0, 0 },
        { "a minute", 6, 0, 12 },
        { "a traffic light on the way", 12, 7, 12 },
        { "a rest", 12, 12, 0 },
        { "a rest and a little way", 12, 10, 0 },
        { "a minute until the satellites are back", 6, 6, 0, 0.35 },
    };
    for (const Case& test : cases) {
        std::vector<double> speed(20, 12), distance(20);
        double way = 0;
        for (size_t row = 0; row < 20; ++row) {
            const bool isZero = row >= 2 && row < 2 + test.zeros;
            if (isZero)
                speed[row] = 0;
            // The standing rows are the last of the zeros. With 12 zeros and 7 standing, rows 2 to
            // 6 still move and rows 7 to 13 do not.
            way += isZero && row >= 2 + test.zeros - test.standing ? 0 : step;
            // The jump comes in the last zero row and stays in the way for the rows after it.
            distance[row] = way += row + 1 == 2 + test.zeros ? test.jump : 0;
        }
        PKWorkoutDocument workout;
        ASSERT_TRUE(workout.addDataFrame(
            makeFrame({ { Channel::speed, speed }, { Channel::elapseddistance, distance } }, 10)));
        workout.updateDocument(nullptr);
        // The correction lives only in what is evaluated. The channel that was recorded must not
        // change.
        EXPECT_EQ(valuesOf(workout, Channel::speed), speed) << test.what; // as recorded
        PKWorkoutExpressionParser parser;
        const auto pace = parser.evaluate("speed", &workout, workout.entireRange().get());
        ASSERT_TRUE(pace) << parser.errorText();
        // Row 2 is the first zero. The parser returns its result as the vector "y".
        EXPECT_NEAR(pace->findVector("y")->valueAt(2), test.speed, 0.05) << test.what;
        // If the first zero got a speed, only the truly standing rows are missing from the 200 s:
        // 130 s for the traffic light. If it stayed 0, all the zeros are missing, so a rest and a
        // little way leave 80 s although two of those rows moved.
        EXPECT_NEAR(workout.entireRange()->metricValue(Metric::movingduration),
            test.speed ? 200 - 10. * double(test.standing) : 200 - 10. * double(test.zeros), 1e-6)
            << test.what;
    }
}

// A sample each 5 s at 12 km/h, with a sprint at 20, and nothing while she stood.
TEST(Recordings, ARestWithoutSamplesHasTheSpeedOfItsDistance)
{
    struct Case {
        const char* what;
        double speedAfter, seconds, metres, speed;
    };
    // The tenth sample comes after a gap and may get the speed of the gap's distance: 50 m in 60 s
    // are 3 km/h, and 250 m are 15. 500 m would be 30, faster than her sprint at 20, so the
    // recorded 12 stays. A recorded speed below that of the distance stays too, as the 1 does, and
    // a gap of 7 s is none.
    const Case cases[] = {
        { "a rest", 12, 60, 50, 3 },
        { "on the way, and slower at its end", 12, 60, 250, 15 },
        { "satellites are back, and the way jumps", 12, 60, 500, 12 },
        { "she still stands", 1, 60, 50, 1 },
        { "no rest", 12, 7, 0, 12 },
        { "no speed told", none, 60, 50, 3 },
    };
    for (const Case& test : cases) {
        std::vector<double> time, distance, speed(20, 12);
        for (int row = 1; row <= 20; ++row) {
            // The gap replaces the usual 5 s before the tenth row, and the later rows are moved by
            // the same amount.
            time.push_back(5 * row + (row >= 10 ? test.seconds - 5 : 0));
            distance.push_back(12 / 3.6e3 * 5 * (row - (row >= 10)) + (row >= 10 ? test.metres / 1000 : 0));
        }
        speed[3] = 20;
        speed[9] = test.speedAfter;
        auto frame = makeFrame({ { Channel::heartrate, std::vector<double>(20, 130) },
            { Channel::speed, speed }, { Channel::elapseddistance, distance } });
        // makeFrame spaces its rows evenly, so the uneven times are set afterwards.
        frame->findVector(Channel::elapsedtime)->setValues(time);
        PKDataFrameList frames;
        ASSERT_TRUE(frames.addFrame(frame));
        // From here on the vector holds what is expected: only the tenth row may differ from the
        // recording.
        speed[9] = test.speed;
        expectNear(withSpeed(frames, SportGroup::run)
                       .findFrameWithChannel(Channel::speed)
                       ->findVector(Channel::speed)
                       ->values(),
            speed, test.what);
    }
}

// A sample each 10 s at 10.8 km/h, with a sprint at 12.6. She stands for 50 s in a tunnel.
TEST(Recordings, TheWayOfATunnelIsNotRunInARest)
{
    std::vector<double> distance, speed(20, 10.8);
    speed[2] = 12.6;
    // The 50 s of standing, in the middle of the time without satellites.
    std::fill_n(speed.begin() + 7, 5, 0);
    double way = 0;
    for (size_t row = 0; row < 20; ++row) {
        way += speed[row] / 360;
        // The distance stands still from row 5 to row 14 and catches up in row 15, where the 180 m
        // of six moving rows arrive at once. Spread over the whole tunnel they would give the
        // resting rows a speed. The recorded zeros have to stay.
        distance.push_back(row >= 5 && row < 15 ? distance[4] : way);
    }
    auto frame = makeFrame({ { Channel::speed, speed }, { Channel::elapseddistance, distance } }, 10);
    PKDataFrameList frames;
    ASSERT_TRUE(frames.addFrame(frame));
    expectNear(withSpeed(frames, SportGroup::run)
                   .findFrameWithChannel(Channel::speed)
                   ->findVector(Channel::speed)
                   ->values(),
        speed, "speed");
}

// A sample each 5 s at 9 km/h, and every four minutes a rest of one without any.
TEST(Recordings, HeightsThatDriftInRestsAreNoHills)
{
    std::vector<double> time, distance, elevation;
    double seconds = 0, way = 0;
    for (int row = 0; row < 49 * 12; ++row) {
        // Each round has 48 samples of 5 s, which are the four minutes, and then one row of 60 s.
        const bool isRest = row % 49 == 48;
        time.push_back(seconds += isRest ? 60 : 5);
        distance.push_back(way += isRest ? 0.005 : 0.0125);
        // The heights sink by 20 m while she runs and are back at 120 m after each rest. Taken at
        // their word, she would run downhill all the time and climb only while resting.
        elevation.push_back(100 + 20 * (isRest ? 1 : 1 - (row % 49 + 1) / 48.));
    }
    double paces[2];
    for (const bool hasHeights : { false, true }) {
        auto frame = makeFrame({ { Channel::speed, std::vector<double>(time.size(), 9) },
            { Channel::elapseddistance, distance } });
        frame->findVector(Channel::elapsedtime)->setValues(time);
        if (hasHeights)
            frame->addVector(Channel::elevation, PKVector(elevation));
        PKWorkoutDocument workout;
        workout.setSportType(Sport::run);
        ASSERT_TRUE(workout.addDataFrame(std::move(frame)));
        workout.updateDocument(nullptr);
        // Index 0 is the pace without heights and 1 the one with them.
        paces[hasHeights] = workout.entireRange()->metricValue(Metric::ngp);
    }
    EXPECT_NEAR(paces[1], paces[0], 0.1) << "as without heights";
}

// 4 lengths of 25 m in 30 s each, and 20 s at the wall after the second. Nothing tells how much of the third
// one's time without a speed was a rest.
TEST(Recordings, ASwimMayCountItsWayByWholeLengths)
{
    // The speed told in the last two lengths, and the moving time of 140 s in all. With 3 km/h
    // there, the 20 zeros at the wall stand out as a rest. With 0 or nothing the zeros of the wall
    // run into a length that was swum, and no rest is taken off.
    const std::pair<double, double> cases[] = { { 3, 120 }, { 0, 140 }, { none, 140 } };
    for (const auto& [speedOfDrills, moving] : cases) {
        std::vector<double> speed, distance;
        for (int length = 0; length < 4; ++length) {
            if (length == 2) {
                speed.insert(speed.end(), 20, 0);
                distance.insert(distance.end(), 20, 0.05);
            }
            speed.insert(speed.end(), 30, length < 2 ? 3 : speedOfDrills);
            // The distance stands for 29 s and grows by 25 m in the last second of the length.
            // Such standing is no stop.
            distance.insert(distance.end(), 29, 0.025 * length);
            distance.push_back(0.025 * (length + 1));
        }
        PKWorkoutDocument workout;
        workout.setSportType(Sport::swim);
        ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::heartrate, std::vector<double>(140, 130) },
            { Channel::speed, speed }, { Channel::elapseddistance, distance } })));
        workout.updateDocument(nullptr);
        EXPECT_EQ(workout.entireRange()->metricValue(Metric::movingduration), moving) << speedOfDrills;
    }
}

// 1 m a second for 20 s; 10 m in 20 s without satellites, which are counted when they are back; 20 s at a
// buoy.
TEST(Recordings, InOpenWaterOnlyTheDistanceTellsTheSpeed)
{
    const auto joined = [](double first, double second, double third) {
        std::vector<double> values(20, first);
        values.insert(values.end(), 20, second);
        values.insert(values.end(), 20, third);
        return values;
    };
    std::vector<double> way = joined(0, 0.02, 0.03);
    for (int second = 0; second < 20; ++second)
        way[second] = 0.001 * (second + 1);
    // The 10 m of the stretch without satellites are all counted in its last second, for which the
    // watch tells 9 km/h.
    way[39] = 0.03;
    std::vector<double> told = joined(3.6, none, 2);
    told[39] = 9;
    PKWorkoutDocument workout;
    workout.setSportType(Sport::swim);
    ASSERT_TRUE(workout.addDataFrame(makeFrame(
        { { Channel::heartrate, std::vector<double>(60, 130) }, { Channel::latitude, joined(50, none, 50) },
            { Channel::speed, told }, { Channel::elapseddistance, way } })));
    // A latitude tells open water from a pool. The 10 m are spread over their 20 s, which gives
    // 1.8 km/h, and at the buoy the 2 km/h told are overruled by a distance that does not grow.
    const PKDataFrameList frames = withSpeed(*workout.frames(), SportGroup::swim);
    expectNear(frames.findFrameWithChannel(Channel::speed)->findVector(Channel::speed)->values(),
        joined(3.6, 1.8, 0), "speed");
}

// She is as fast in all of the 60 rows.
TEST(Recordings, ADistanceThatIsCountedLateMakesNoStops)
{
    struct Case {
        const char* what;
        std::string_view sport;
        double seconds, speed, told; // in each row
        double (*counted)(double way);
    };
    // Each function turns the true way into the one a device counts. At 9 km/h a row of 10 s is 25
    // m, so whole 100 m grow only in each fourth row. In the tunnel the distance stands at 0.3 km
    // for 1.4 km of way. If it never grows, the speed told is kept.
    const Case cases[] = {
        { "whole metres", Sport::swim, 1, 1.8, 1.8,
            [](double way) { return std::floor(way * 1000) / 1000; } },
        { "whole 10 m", Sport::walk, 8, 4, 4, [](double way) { return std::floor(way * 100) / 100; } },
        { "whole 10 m, and speed 0", Sport::run, 1, 12, 0,
            [](double way) { return std::floor(way * 100) / 100; } },
        { "whole 100 m", Sport::run, 10, 9, 9, [](double way) { return std::floor(way * 10) / 10; } },
        { "a tunnel", Sport::run, 10, 12, 12, [](double way) { return way > 0.3 && way < 1.7 ? 0.3 : way; } },
        { "none", Sport::run, 10, 9, 9, [](double) { return 0.; } },
    };
    for (const Case& test : cases) {
        std::vector<double> way;
        // The tiny addition keeps rounding from pushing a way that is just whole, such as 0.001
        // km, below the mark, where floor would count it one row late.
        for (int row = 1; row <= 60; ++row)
            way.push_back(test.counted(row * test.seconds * test.speed / 3600 + 1e-9));
        PKWorkoutDocument workout;
        workout.setSportType(test.sport);
        ASSERT_TRUE(workout.addDataFrame(makeFrame(
            { { Channel::latitude, std::vector<double>(60, 50) },
                { Channel::speed, std::vector<double>(60, test.told) }, { Channel::elapseddistance, way } },
            test.seconds)));
        workout.updateDocument(nullptr);
        const auto all = workout.entireRange();
        EXPECT_NEAR(all->channelSummary(Channel::speed).average, test.speed, 0.2) << test.what;
        if (test.told > 0) {
            // The moving time may be wrong by one row, since the first or last step of the counted
            // distance need not fall on a row.
            EXPECT_NEAR(all->metricValue(Metric::movingduration), 60 * test.seconds, test.seconds)
                << test.what;
        }
    }
}

// A row without samples stands between them; who pauses for longer leaves no way behind.
TEST(Recordings, TheWayGoesOnBetweenTwoLaps)
{
    PKWorkoutDocument workout;
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::heartrate, { 120, 120, none, 120, 120 } },
        { Channel::elapseddistance, { 0.01, 0.02, 0.02, 0.04, 0.05 } } })));
    const auto speed = deriveChannel(workout, Channel::speed);
    ASSERT_TRUE(speed);
    // The fourth row gains 20 m, but over two rows, as the distance stood in the empty one. So it
    // has 36 km/h like the others and not 72, and the empty row itself gets no speed.
    expectNear(speed->findVector(Channel::speed)->values(), { 36, 36, none, 36, 36 }, "speed");
}

TEST(Recordings, DerivedChannels)
{
    DatedAthlete athlete;
    // The formulas for running need the weight and height of the athlete, which the workout
    // reaches through its parent document.
    athlete.values = { { "weight", 70 }, { "height", 1.75 } };
    PKWorkoutDocument workout;
    athlete.addChildDocument(workout);
    workout.setCrankLength(0.175);
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, { 200, none } },
        { Channel::cadence, { 90, 90 } }, { Channel::balance, { 0.6, none } },
        { Channel::effectivenessleft, { 0.8, 0.8 } }, { Channel::smoothnessleft, { 0.25, 0 } },
        { Channel::speed, { 12, 12 } }, { Channel::stancetime, { 0.25, 0 } } })));
    const double pedalSpeed = 90 * 2 * M_PI / 60 * 0.175;
    // A cadence of 90 means a step each 30 / 90 = 0.333 s. Less the 0.25 s on the ground, this
    // leaves 0.083 s in the air.
    const double flight = 30.0 / 90 - 0.25;
    const double force = 70 * 9.80665 * M_PI / 2 * (flight / 0.25 + 1);
    const double leg = 0.53 * 1.75;
    // Two parts: how far the leg's end sinks while she moves on for half of the contact, and how
    // far the body sinks under the force. 0.125 is half of the contact time and 0.0625 its square.
    const double compression = leg - std::sqrt(leg * leg - std::pow(12 / 3.6 * 0.125, 2))
        + force * 0.0625 / (70 * M_PI * M_PI) - 9.80665 * 0.0625 / 8;
    // The balance of 0.6 is the share of the right leg, so the left one has 80 of the 200 W. At an
    // effectiveness of 0.8 it pushes with 100 W and loses 20 W. The second row lacks a power or
    // has a 0 that would be divided by, and gives a missing value there instead of infinity.
    const std::pair<std::string_view, std::vector<double>> cases[] = {
        { Channel::deltatime, { 1, 1 } },
        { Channel::cpv, { pedalSpeed * 3.6, pedalSpeed * 3.6 } },
        { Channel::aepf, { 200 / pedalSpeed, none } },
        { Channel::gprleft, { 100, none } },
        { Channel::gpaleft, { 20, none } },
        { Channel::mepfleft, { 80 / 0.25 / pedalSpeed, none } },
        { Channel::kileft, { 4, none } },
        { Channel::fmax, { force, none } },
        { Channel::kleg, { force / 1000 / compression, none } },
        { Channel::ecpower, { std::pow(200 * 100 / 99.9, 4), none } },
    };
    for (const auto& [channel, expected] : cases) {
        const auto derived = deriveChannel(workout, channel);
        ASSERT_TRUE(derived) << channel;
        expectNear(derived->findVector(channel)->values(), expected, channel);
    }
    // These cannot be derived. The frame has an effectiveness for the left side alone, and the
    // power is recorded already.
    for (const auto channel :
        { Channel::gprright, Channel::rngp, Channel::power, std::string_view("nothing") })
        EXPECT_FALSE(deriveChannel(workout, channel)) << channel;
}

TEST(Recordings, CuttingLeavesOldSnapshotsAlone)
{
    PKWorkoutDocument workout;
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, { 1, 2, 3, 4, 5 } },
        { Channel::cadence, { 1, 2, 3, 4, 5 } }, { Channel::elapseddistance, { 1, 2, 4, 7, 11 } } })));
    // Taken before any cut, to show at the end that cutting does not reach into a frame that
    // somebody still holds.
    const auto before = workout.findDataFrame(Channel::power);
    // From the first row that ends after 1 s to the first that ends at 2.5 s or later.
    const PKWorkoutRangeItem range("", "r", PKWorkoutRangeItem::Kind::User, 1, 1.5);
    workout.cutSamples(range, Channel::power);
    expectNear(valuesOf(workout, Channel::power), { 1, none, none, 4, 5 }, "power");
    expectNear(valuesOf(workout, Channel::cadence), { 1, 2, 3, 4, 5 }, "cadence");
    workout.cutSamples(range, "all");
    expectNear(valuesOf(workout, Channel::cadence), { 1, none, none, 4, 5 }, "cadence");
    // Distances do not go missing: they stand at 1 during the cut, and later rows lose the 3 km
    // that were cut, so 7 becomes 4 and 11 becomes 8.
    expectNear(valuesOf(workout, Channel::elapseddistance), { 1, 1, 1, 4, 8 }, "distance");
    expectNear(valuesOf(workout, Channel::elapsedtime), { 1, 2, 3, 4, 5 }, "time");
    expectNear(before->findVector(Channel::power)->values(), { 1, 2, 3, 4, 5 }, "snapshot");
}

TEST(Recordings, AStretchThatIsCutTwiceKeepsItsSmoothedHeights)
{
    PKWorkoutDocument workout;
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::elevation, std::vector<double>(60, 500) } })));
    // In the second round the smoothed heights of the first are already there when "all" is cut.
    // They have to come out whole again, without a gap or a dent at the cut.
    for (int time = 1; time <= 2; ++time) {
        workout.cutSamples(PKWorkoutRangeItem("", "r", PKWorkoutRangeItem::Kind::User, 20, 5), "all");
        workout.updateDocument(nullptr);
        EXPECT_EQ(valuesOf(workout, Channel::smoothedElevation), std::vector<double>(60, 500)) << time;
    }
}

TEST(Recordings, CutDistancesCountFromTheLastOneKnown)
{
    PKWorkoutDocument workout;
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::elapseddistance, { 1, none, 4, none, 11 } } })));
    workout.cutSamples(PKWorkoutRangeItem("", "r", PKWorkoutRangeItem::Kind::User, 2, 2), "all");
    // The cut covers the third and fourth rows. The row before it has no distance, so counting
    // goes back to the 1 of the first row, and the 3 km up to the 4 are taken from the 11. Rows
    // without a distance stay without one.
    expectNear(valuesOf(workout, Channel::elapseddistance), { 1, none, 1, none, 8 }, "distance");
}

TEST(Recordings, AFilledPlanHasTheDevicesFileToo)
{
    PKWorkoutDocument recorded, plan;
    recorded.addDevice("123");
    recorded.addTag("Garmin Edge 530");
    ASSERT_TRUE(recorded.addDataFrame(makeFrame({ { Channel::power, { 100, 200 } } })));
    // The second frame goes in empty and gets its power afterwards through the reference, because
    // a document turns away a channel that is taken. The plan has to receive both frames.
    recorded.editFrames([](PKDataFrameList& frames) { // older versions kept one for each sport
        auto frame = std::make_unique<PKDataFrame>();
        PKDataFrame& second = *frame;
        ASSERT_TRUE(frames.addFrame(frame));
        second = *makeFrame({ { Channel::power, { 300 } } });
    });
    recorded.addEntireWorkoutRange();
    recorded.setOriginalFile("fit", "bytes");
    plan.setTitle("Plan");
    plan.addTag("Race");
    plan.addEntireWorkoutRange();
    plan.copySensorDataFrom(recorded);
    // The plan keeps its own title and takes over the file and the devices, while the tags of both
    // are joined.
    EXPECT_EQ(plan.title(), "Plan");
    EXPECT_EQ(plan.originalFileData(), "bytes");
    EXPECT_EQ(plan.devices(), PKTagSet { "123" });
    EXPECT_EQ(plan.tags(), PKTagSet({ "Garmin Edge 530", "Race" }));
    // The range had no length before the copy and has to grow to the two recorded seconds.
    EXPECT_EQ(plan.entireRange()->length(), 2);
    EXPECT_EQ(plan.frames()->frames().size(), 2u);
    // Cutting the source afterwards must not change the plan, even if the two share frames until
    // then.
    recorded.cutSamples(*recorded.entireRange(), "all");
    expectNear(valuesOf(plan, Channel::power), { 100, 200 }, "power");
}

TEST(Recordings, SportsAreGuessedFromSensorsAndSpeed)
{
    // A sensor that only one sport has decides first. Otherwise the speed does: one row of 3600 s
    // makes the distance in km the speed in km/h, so 5.5 is just a run and 5.4 no longer is.
    const std::pair<std::unique_ptr<PKDataFrame>, std::string_view> cases[] = {
        { makeFrame({ { Channel::smoothnessleft, { 0.2 } } }), Sport::roadBike },
        { makeFrame({ { Channel::strokecount, { 1 } } }), Sport::row },
        { makeFrame({ { Channel::stancetime, { 0.2 } } }), Sport::run },
        { makeFrame({ { Channel::elapseddistance, { 20 } } }, 3600), Sport::roadBike },
        { makeFrame({ { Channel::elapseddistance, { 5.5 } } }, 3600), Sport::run },
        { makeFrame({ { Channel::elapseddistance, { 5.4 } } }, 3600), Sport::other },
        { makeFrame({ { Channel::heartrate, { 100 } } }), Sport::other },
    };
    for (const auto& [frame, sport] : cases) {
        PKWorkoutDocument workout;
        // The array is const and its pointers cannot be moved out, so the document gets a copy.
        ASSERT_TRUE(workout.addDataFrame(std::make_unique<PKDataFrame>(*frame)));
        EXPECT_EQ(workout.guessSportType(), sport);
    }
}

TEST(Recordings, ExportedRowsAreMergedByTime)
{
    PKWorkoutDocument workout;
    ASSERT_TRUE(workout.addDataFrame(
        makeFrame({ { Channel::power, { 100, none, 300 } }, { "@Gear, rear", { 1.5, 2, 3 } } })));
    // Three frames with rows of 1 s, 2 s and 0.5 s. Their times are joined: the latitude lands in
    // the row of second 2, and the 0.5 s get a row of their own.
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::latitude, { -48.1234567 } } }, 2)));
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::hrv, { 0.8 } } }, 0.5)));
    workout.updateDocument(nullptr);
    PKMemoryWriter csv, text;
    EXPECT_TRUE(workout.exportCSV(csv));
    // Missing values are empty cells, a name with a comma is quoted, and the latitude keeps all of
    // its seven decimals. The columns do not follow the frames: the latitude stands before the
    // gear of the first one.
    EXPECT_EQ(csv.bytes(),
        "elapsedtime,power,latitude,\"@Gear, rear\",hrv\n"
        "0.5,,,,0.8\n"
        "1,100,,1.5,\n"
        "2,,-48.1234567,2,\n"
        "3,300,,3,\n");
    EXPECT_TRUE(workout.exportText(text));
    // Columns are 13 characters wide and aligned to the right, so the first 26 hold two of them.
    EXPECT_EQ(text.bytes().substr(0, 26), " elapsedtime        power ");
    // The names and four rows, as in the CSV.
    EXPECT_EQ(std::ranges::count(text.bytes(), '\n'), 5);
}

TEST(Recordings, AKeptFileThatDoesNotInflateIsNotHandedOut)
{
    std::string packed;
    ASSERT_TRUE(gzipString("What the device wrote", packed));
    // A gzip stream ends with four bytes of checksum and four of length, so the sixth byte from
    // the end belongs to the checksum. The packed data still inflate, and only the comparison at
    // the end can tell that something is wrong.
    packed[packed.size() - 6] ^= 1; // in its checksum
    PKWorkoutDocument workout;
    workout.setOriginalFile("fit", packed);
    // Neither the packed bytes nor the inflated text may come back. Contents that were never
    // packed, such as the "bytes" of the plan above, are returned as they are.
    EXPECT_EQ(workout.originalFileData(), std::nullopt);
}
