/*
 * Follows recordings through import, computation and expressions to single figures such as
 * duration, np or tss. A test builds a file in memory, as FIT, TCX, PWX or CSV, hands it to
 * load(), and reads figures by shown() or computeRangeMetrics(). The fixture holds one recording
 * and one workout for the whole test. Loops therefore clear the recording with fit = {} before
 * each round, and load the next file into the same workout.
 */
#include "import/FitRecording.h"

#include "import/formats/fillWorkout.h"
#include "workout/PKWorkoutExpressionParser.h"
#include "workout/rangeMetrics.h"

#include <numbers>
#include <random>

// From a device's file to the figure that a coach reads. Every expected one is worked out by hand.

namespace {

// The first four are sports of a FIT session. The last one is a sub-sport and goes into the third
// argument of session().
constexpr int running = 1, cycling = 2, transition = 3, swimming = 5, lapSwimming = 17;

// GoogleTest makes a new object for each test, so nothing is left over from another test. Within a
// test the rounds of a loop share it.
class ShownNumbers : public testing::Test {
protected:
    void load(const std::string& bytes, std::string_view name = "ride.fit")
    {
        registerWorkoutExpressions();
        // A failure ends load() but not the test, which then goes on with what the workout holds.
        ASSERT_TRUE(loadFit(workout, bytes, name));
        // The thresholds must be there before updateDocument(), or the figures that rest on them
        // would lack their base. 200 W against 250 give an intensity of 0.8, for instance. Paces
        // are minutes for 1 km, and for 100 m in the water.
        workout.editFields([](PKWorkoutFields& fields) {
            fields.athleteValues = { .weight = 70,
                .height = 1.75,
                .thresholdPower = 250,
                .thresholdPace = 5,
                .thresholdSwimPace = 2 };
        });
        workout.updateDocument(nullptr);
    }
    double shown(std::string_view expression)
    {
        PKWorkoutExpressionParser parser;
        const auto value = parser.evaluate(expression, &workout, workout.entireRange().get());
        // Tells an expression that failed from a figure that is missing, since both return
        // missingValue.
        EXPECT_TRUE(value) << expression << ": " << parser.errorText();
        return value ? singleNumber(*value) : missingValue;
    }

    FitRecording fit;
    PKWorkoutDocument workout;
};

FitStoredField height(double metres)
{
    // FIT stores heights in fifths of a metre above -500 m: 100 m become (100 + 500) * 5 = 3000.
    // Heights are thus rounded to 0.2 m.
    return { FitRecord::altitude, UInt16, std::round((metres + 500) * 5) };
}

} // namespace

TEST_F(ShownNumbers, SeveralSportsInOneFileAreNoneOfThem)
{
    // A transition does not count as a sport of its own, so two runs around one are still a run. A
    // ride between two runs makes the file one of several sports.
    const std::pair<std::vector<int>, std::string_view> cases[] = {
        { { swimming, transition, cycling }, Sport::other },
        { { running, cycling, running }, Sport::other },
        { { running, transition, running }, Sport::run },
    };
    for (const auto& [sports, expected] : cases) {
        fit = {};
        // FIT speeds are in mm/s: 1 m/s for the first 180 s, then 10 m/s.
        for (int second = 1; second <= 540; ++second)
            fit.record(second, { { FitRecord::speed, UInt16, second <= 180 ? 1000. : 10000. } });
        for (const int sport : sports)
            fit.session(180, sport);
        load(fit.finish());
        EXPECT_EQ(workout.sportType(), expected);
        // Stress has to be missing for several sports, and present for the run.
        EXPECT_EQ(isMissingValue(shown("tss")), expected == Sport::other);
    }

    const auto activity = [](const char* sport, int minute) {
        // The seconds are written behind a fixed 0, so the format holds for ten points at most,
        // and minutes need two digits. Points are 10 m apart.
        std::string text
            = formatString("<Activity Sport=\"%s\"><Id>2021-09-08T03:%d:00Z</Id><Lap><Track>", sport, minute);
        for (int second = 0; second < 10; ++second)
            text += formatString("<Trackpoint><Time>2021-09-08T03:%d:0%dZ</Time><DistanceMeters>%d"
                                 "</DistanceMeters></Trackpoint>",
                minute, second, 10 * second);
        return text + "</Track></Lap></Activity>";
    };
    // Running and walking go together as a run, while running and biking do not.
    for (const auto& [second, expected] :
        { std::pair("Biking", Sport::other), std::pair("Walking", Sport::run) }) {
        load("<TrainingCenterDatabase><Activities>" + activity("Running", 10) + activity(second, 11)
                + "</Activities></TrainingCenterDatabase>",
            "sports.tcx");
        EXPECT_EQ(workout.sportType(), expected) << second;
    }
}

TEST_F(ShownNumbers, PausesLeaveNormalizedPowerAsItIs)
{
    // The same 30 rounds of 2 minutes, with and without 20 s between them, must give the same
    // figure.
    for (const int pause : { 20, 0 }) {
        fit = {};
        fit.timer(0, 0);
        // With 5 s at 500 W and 25 s at 180 W a mean over 30 s reaches (2500 + 4500) / 30 = 233 W.
        // A pause that counted as zeros, or that broke up these means, would move the result by
        // more than 0.01 W.
        for (int start = 0; start < 30; ++start)
            for (int second = 1; second <= 120; ++second)
                fit.record(start * (120 + pause) + second,
                    { { FitRecord::power, UInt16, second <= 5 ? 500. : 180. } });
        fit.session(30 * (120 + pause));
        load(fit.finish());
        EXPECT_NEAR(shown("np"), 197.45, 0.01) << pause;
    }
}

// Programs for indoor rides name fields of texts in every record, and never fill them.
TEST_F(ShownNumbers, ATextThatIsNeverFilledDoesNotRideThroughAPause)
{
    constexpr uint8_t strokeType = 49, noStroke = 0xFF;
    // The description has to stand before the records that use its field, or a reader could not
    // tell the type of their values.
    fit.add(FitMessageNumber::fieldDescription,
        { { FitDescription::developerDataIndex, UInt8, 0 }, { FitDescription::fieldNumber, UInt8, 0 },
            { FitDescription::baseType, UInt8, double(Text) }, { FitDescription::fieldName, "Route" } });
    // Two blocks of 300 s, with 25 minutes between them that have no record.
    for (const int start : { 0, 1800 })
        for (int second = 1; second <= 300; ++second)
            fit.record(start + second, { { FitRecord::power, UInt16, 200 }, { strokeType, Enum, noStroke } },
                { { 0, "" } });
    load(fit.finish());
    // Both channels are kept, so it is in spite of them that the gap remains a pause.
    EXPECT_TRUE(workout.findDataFrame("@route") && workout.findDataFrame(Channel::stroketype));
    // 300 + 300 s. A gap that was bridged would bring it to about 2100.
    EXPECT_EQ(shown("duration"), 600);
    EXPECT_NEAR(shown("np"), 200, 1e-6);

    // Nor does it once a part of the ride was cut.
    workout.cutSamples(*workout.makeRange(100, 50), RangeId::all);
    workout.updateDocument(nullptr);
    EXPECT_EQ(shown("duration"), 550);
}

// 160 bpm, once the strap is on.
TEST_F(ShownNumbers, AStrapThatIsPutOnLateLowersNoHeartRate)
{
    for (const bool hasPower : { true, false }) {
        fit = {};
        for (int second = 1; second <= 600; ++second) {
            // For the first 300 s the sensor sends 0, which is a value, unlike the 255 that FIT
            // uses for none.
            std::vector<FitStoredField> fields { { FitRecord::heartRate, UInt8, second <= 300 ? 0. : 160. } };
            if (hasPower)
                fields.emplace_back(FitRecord::power, UInt16, 200);
            fit.record(second, fields);
        }
        load(fit.finish());
        // Next to power the zeros are left out, and the mean is 160. Where the row has nothing
        // else they stay: (300 * 0 + 300 * 160) / 600 = 80.
        EXPECT_NEAR(shown("avg(heartrate)"), hasPower ? 160 : 80, 1e-6);
        EXPECT_EQ(shown("duration"), 600) << "a row that has nothing else is no pause";
    }
}

// The strap hangs at home, or is felt for a single second.
TEST_F(ShownNumbers, AStrapThatIsNotWornMakesNoPause)
{
    for (const int worn : { 0, 1 }) {
        fit = {};
        std::string samples;
        for (int second = 1; second <= 600; ++second) {
            // With worn = 0 no second fits. With worn = 1 it is second 300 alone.
            const bool isWorn = second <= 300 && second > 300 - worn;
            // 255 is how FIT writes that a byte has no value, and the PWX below says NaN for the
            // same.
            fit.record(second, { { FitRecord::heartRate, UInt8, isWorn ? 120. : 255. } });
            samples += formatString("<sample><timeoffset>%d</timeoffset><hr>%s</hr></sample>", second - 1,
                isWorn ? "120" : "NaN");
        }
        load(fit.finish());
        // The rows themselves prove that the recording went on, even if they hold no value.
        EXPECT_EQ(shown("duration"), 600) << worn;
        load("<pwx><workout><time>2021-09-08T03:10:00</time>" + samples + "</workout></pwx>", "yoga.pwx");
        EXPECT_EQ(shown("duration"), 600) << worn;
    }
}

TEST_F(ShownNumbers, AStretchWithoutPowerHasNoNormalizedPower)
{
    for (int second = 1; second <= 600; ++second)
        fit.record(second,
            { { FitRecord::heartRate, UInt8, 140 },
                { FitRecord::power, UInt16, second <= 300 ? 200. : 0xFFFF } });
    fit.session(600);
    load(fit.finish());
    // Seconds 100 to 200 lie in the half with power. at() throws if there is no figure.
    EXPECT_NEAR(computeRangeMetrics(*workout.frames(), 100, 100, SportGroup::bike).at("np"), 200, 1e-6);
    // Seconds 400 to 500 have no power at all. The figure must be absent, as a 0 would look like a
    // result.
    EXPECT_FALSE(computeRangeMetrics(*workout.frames(), 400, 100, SportGroup::bike).contains("np"));
}

TEST_F(ShownNumbers, PowerThatNobodyHasIsMissing)
{
    std::string points, samples, lines = "seconds,watts\n";
    int second = 0;
    // 47140 and -53523 are beyond what a rider can do, while 2350 can be a sprint and has to stay.
    for (const int watts : { 300, 47140, -53523, 2350, 200 }) {
        // Int32 instead of the usual UInt16, which could not hold the negative number. The second
        // is raised here and used by the other formats below.
        fit.record(++second, { { FitRecord::power, Int32, double(watts) } });
        points += formatString("<Trackpoint><Time>2021-09-08T03:10:0%dZ</Time><Extensions><TPX><Watts>%d"
                               "</Watts></TPX></Extensions></Trackpoint>",
            second, watts);
        samples
            += formatString("<sample><timeoffset>%d</timeoffset><pwr>%d</pwr></sample>", second - 1, watts);
        lines += formatString("%d,%d\n", second, watts);
    }
    const std::pair<std::string, std::string_view> files[] = {
        { fit.finish(), "ride.fit" },
        { "<TrainingCenterDatabase><Activities><Activity><Lap><Track>" + points
                + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>",
            "ride.tcx" },
        { "<pwx><workout><time>2021-09-08T03:10:00</time>" + samples + "</workout></pwx>", "ride.pwx" },
        { lines, "ride.csv" },
    };
    // The limit must hold for each of the four formats, and the other samples keep their places.
    for (const auto& [bytes, name] : files) {
        load(bytes, name);
        EXPECT_EQ(valuesOf(workout, Channel::power),
            (std::vector<double> { 300, missingValue, missingValue, 2350, 200 }))
            << name;
    }
    // Small negative numbers are kept, so the limit does not lie at 0.
    EXPECT_TRUE(isMeasured(Channel::power, -99)) << "by a meter that is not calibrated";
}

// On foot a watch measures 500 W, which say nothing of the swim and the ride.
TEST_F(ShownNumbers, ATriathlonHasStressOnlyByThePowerOfARide)
{
    // Legs last 180 s: the swim to 180, the ride to 360, the last leg to 540. firstStep is the
    // second from which a stance time is written, and 541 means none. In the fourth row the run
    // begins at 501 and takes just 40 s, too little to spoil the 250 W of the rest. In the last
    // row a stance time of 0 is no step.
    const struct {
        const char* measured;
        int firstWithPower, firstStep;
        double stanceTime, expected, expectedOfLastLeg;
    } cases[] = {
        { "all along", 1, 541, 250, 250, 250 },
        { "on the last leg alone", 361, 541, 250, missingValue, 250 },
        { "all along, but in the end on foot", 1, 361, 250, missingValue, missingValue },
        { "all along, with a short run", 1, 501, 250, 250, 250 },
        { "by an app that writes a stance time of 0", 1, 1, 0, 250, 250 },
    };
    for (const auto& [measured, firstWithPower, firstStep, stanceTime, expected, expectedOfLastLeg] : cases) {
        fit = {};
        for (int second = 1; second <= 540; ++second) {
            // Steps come with 500 W, so power on foot that slipped into a figure would lift it far
            // above 250.
            const double watts = second >= firstStep && stanceTime > 0 ? 500 : 250;
            fit.record(second,
                { { FitRecord::heartRate, UInt8, 140 },
                    { FitRecord::power, UInt16, second >= firstWithPower ? watts : 0xFFFF },
                    { FitRecord::stanceTime, UInt16, second >= firstStep ? 10 * stanceTime : 0xFFFF } });
        }
        for (const int sport : { swimming, cycling, running })
            fit.session(180, sport);
        load(fit.finish());
        ASSERT_EQ(workout.sportType(), Sport::other);
        // Intensity and stress must be missing in the same cases as the normalized power.
        for (const char* metric : { "if", "tss" })
            EXPECT_EQ(isMissingValue(shown(metric)), isMissingValue(expected)) << measured << metric;
        EXPECT_NEAR(shown("np"), expected, 1e-6) << measured;
        // Seconds 400 to 500 lie within the last leg, and end just before the short run that
        // starts at 501.
        const PKMetricMap lastLeg = computeRangeMetrics(*workout.frames(), 400, 100, SportGroup::other);
        const auto np = lastLeg.find("np");
        EXPECT_NEAR(np == lastLeg.end() ? missingValue : np->second, expectedOfLastLeg, 1e-6) << measured;
    }
}

TEST_F(ShownNumbers, SmallHillsAreClimbingAndNoiseIsNot)
{
    // Ten hills between 100 and 109 m have 90 m of ascent. Smoothing may take some of it, but not
    // more than 15 m, whether a hill lasts one minute or five.
    for (const int secondsOfHill : { 60, 300 }) {
        fit = {};
        for (int second = 1; second <= 10 * secondsOfHill; ++second)
            fit.record(
                second, { height(104.5 - 4.5 * std::cos(2 * std::numbers::pi * second / secondsOfHill)) });
        load(fit.finish());
        EXPECT_GT(shown("climbing"), 75) << secondsOfHill;
        EXPECT_LE(shown("climbing"), 90) << secondsOfHill;
    }
    for (const int secondsOfSample : { 1, 10 }) {
        fit = {};
        // Without a seed this generator gives the same numbers in each run, so the test cannot
        // fail by chance.
        std::minstd_rand random;
        for (int second = 1; second <= 3600; second += secondsOfSample)
            fit.record(second, { height(100 + 0.4 * (int(random() % 5) - 2)) });
        load(fit.finish());
        EXPECT_LT(shown("climbing"), 5) << secondsOfSample;
    }
}

// 36 km/h over hills of 9 m, each of them passed in half a minute; and over a flat road.
TEST_F(ShownNumbers, AFastRiderClimbsEveryHill)
{
    std::minstd_rand random;
    // 3000 s hold 100 hills of 30 s, so 900 m are due, within 150 m. With a hill of 0 just the
    // noise of 0.2 m up and down is left, which may add 5 m at most.
    for (const double hill : { 9, 0 }) {
        fit = {};
        for (int second = 1; second <= 3000; ++second)
            fit.record(second,
                { { FitRecord::distance, UInt32, second * 1000. },
                    height(100 + hill / 2 * (1 - std::cos(2 * std::numbers::pi * second / 30))
                        + 0.2 * (int(random() % 3) - 1)) });
        load(fit.finish());
        EXPECT_NEAR(shown("climbing"), 100 * hill, hill ? 150 : 5);
    }
}

// Ten minutes at 36 km/h, 200 W and 90 rpm on cranks of 172.5 mm, up a slope of 2 %.
TEST_F(ShownNumbers, EveryValueIsInItsUnit)
{
    fit.timer(0, 0);
    for (int second = 1; second <= 600; ++second)
        fit.record(second,
            { { FitRecord::power, UInt16, 200 }, { FitRecord::cadence, UInt8, 90 },
                { FitRecord::heartRate, UInt8, 125 }, { FitRecord::speed, UInt16, 10000 },
                { FitRecord::distance, UInt32, second * 1000. }, height(0.2 * second) });
    fit.session(600);
    load(fit.finish());
    // The records above lack these channels, so they are put into the first frame after loading.
    // 600 values match its 600 samples.
    workout.editFrames([](PKDataFrameList& frames) {
        for (const auto& [channel, value] : { std::pair(Channel::effectivenessleft, 0.8),
                 std::pair(Channel::smoothnessleft, 0.25), std::pair(Channel::stancetime, 0.25) })
            frames.frames()[0]->addVector(channel, PKVector::makeFilled(600, value));
    });
    // The crank turns 1.5 times a second on a circle of 1.084 m, so the pedal moves at 1.626 m/s,
    // and 200 / 1.626 gives 123 N. The left leg has 100 W at an effectiveness of 0.8: 125 W
    // forward and 25 W against it. For fmax, 180 steps a minute of 0.333 s with 0.25 s of contact
    // leave 0.083 s in the air, and 70 * 9.80665 * pi / 2 * (0.083 / 0.25 + 1) is 1437.73 N.
    // Stress is 600 / 3600 * 0.8 * 0.8 * 100 = 10.667.
    const struct {
        const char* expression;
        double value, tolerance = 0.001;
    } cases[] = {
        { "avg(cpv)", 1.626 }, // m/s
        { "avg(aepf)", 123.018 }, // N
        { "avg(aepf*cpv)", 200 },
        { "avg(mepfleft)", 246.037 },
        { "avg(gprleft)", 125 }, // W
        { "avg(gpaleft)", 25 },
        { "avg(kileft)", 4 },
        { "avg(fmax)", 1437.73, 0.01 }, // N
        { "max(deltadistance)", 0.01 }, // km
        { "max(deltatime)", 1 },
        { "rgrade[300]", 0.02, 0.0001 }, // percentages are shares until they are printed
        { "avg(pace)", 1.667 }, // min/km
        { "distance", 6, 0.011 },
        { "work", 120 }, // kJ
        { "np", 200 },
        { "if", 0.8 },
        { "tss", 10.667 },
        { "vi", 1 },
        { "ef", 1.6 },
        { "pwhr", 0 },
        { "grade", 0.02, 0.0006 }, // the smoothing takes 3 of 120 m
        { "climbing", 120, 4 },
        { "vam", 720, 24 }, // m/h
        { "movingduration", 600 },
    };
    // A row without a tolerance takes the 0.001 of the struct.
    for (const auto& [expression, value, tolerance] : cases)
        EXPECT_NEAR(shown(expression), value, tolerance) << expression;
}

// 4 m a second are 14.4 km/h or 4:10 min/km, against a threshold of 5:00. The phone rests for a minute.
TEST_F(ShownNumbers, ARunWithoutSpeedHasOneFromItsDistance)
{
    for (int second = 1; second <= 600; ++second)
        fit.record(second <= 300 ? second : second + 60,
            { { FitRecord::distance, UInt32, second * 400. }, { FitRecord::heartRate, UInt8, 150 } });
    fit.session(660, running);
    load(fit.finish());
    EXPECT_NEAR(shown("avg(speed)"), 14.4, 0.05);
    EXPECT_NEAR(shown("ngp"), 4.167, 0.03);
    EXPECT_NEAR(shown("movingduration"), 600, 1);
    // 300 / 250 s for a km give an intensity of 1.2, and 600 / 3600 * 1.2 * 1.2 * 100 is 24.
    EXPECT_NEAR(shown("tss"), 24, 0.3);
    EXPECT_TRUE(workout.findRange("best_speed_60"));
    // The speed is worked out for the figures and the best ranges, but not added to the frames as
    // if it had been recorded.
    EXPECT_FALSE(workout.findDataFrame(Channel::speed)) << "nothing to store or to export";
}

// 45 minutes at the threshold of 5:00 min/km are 75 TSS. Apps that tell the speed in some samples only leave
// the others to the distance, or she would seem to rest there.
TEST_F(ShownNumbers, ARunWhoseSpeedIsSeldomToldHasOneFromItsDistance)
{
    struct Case {
        const char* what;
        int toldEach; // so many samples
        double speed = 10 / 3.; // m/s
        int countedEach = 1; // so many samples; in the others the distance stands
        int correction = 0; // m, in the last samples
        int lastPulse = 2700; // s
    };
    // The first row is the plain case, and the others change one or two things: the share of
    // samples with a speed, a distance that moves in steps, a speed of 0 throughout, or a pulse
    // that stops early. The figures are the same for all of them.
    const Case cases[] = {
        { "an eighth", 8 },
        { "a fifth, and a distance that is corrected at the end", 5, 10 / 3., 1, 30 },
        { "a fifth, and a distance in whole 10 m", 5, 10 / 3., 3 },
        { "half, and the distance with it", 2, 10 / 3., 2 },
        { "a sixth, and the distance with it", 6, 10 / 3., 6 },
        { "always 0", 2, 0 },
        { "a pulse that ends after 35 minutes", 8, 10 / 3., 1, 0, 2100 },
        { "a pulse that ends after 15 minutes", 8, 10 / 3., 1, 0, 900 },
        { "a pulse that ends after 4 minutes", 8, 10 / 3., 1, 0, 240 },
    };
    for (const auto& [what, toldEach, speed, countedEach, correction, lastPulse] : cases) {
        std::string track;
        for (int second = 0; second <= 2700; ++second)
            track += formatStringLocale(
                "<Trackpoint><Time>2021-09-08T03:%02d:%02dZ</Time><DistanceMeters>%.3f</DistanceMeters>%s%s"
                "</Trackpoint>",
                second / 60, second % 60,
                second / countedEach * countedEach * 10 / 3. + (second > 2696 ? correction : 0),
                second > lastPulse ? "" : "<HeartRateBpm><Value>150</Value></HeartRateBpm>",
                second % toldEach
                    ? ""
                    : formatStringLocale("<Extensions><TPX><Speed>%.3f</Speed></TPX></Extensions>", speed));
        load("<TrainingCenterDatabase><Activities><Activity Sport=\"Running\"><Lap><Track>" + track
                + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>",
            "run.tcx");
        // A sample without a speed must not count as rest, and a pulse that ends must not end the
        // run.
        EXPECT_NEAR(shown("movingduration"), 2700, 1) << what;
        EXPECT_NEAR(shown("tss"), 75, 0.5) << what;
        EXPECT_NEAR(shown("max(speed)"), 12, 0.1) << what;
    }
}

// Half an hour at 18 km/h. The phone writes a sample each 5 s, and adds the metres of 30 s at once. It may
// sleep for half a minute, also while they change.
TEST_F(ShownNumbers, ARideWhoseDistanceGrowsInJumpsGoesOnBetweenThem)
{
    const char* const missingSensor = "<Extensions><TPX><Speed>0</Speed></TPX></Extensions>";
    // With 70 of 100 s awake, nothing is written from second 70 to 95, so the step of the distance
    // at 90 falls into the gap. The third case adds a speed of 0 to all samples, which the growing
    // distance has to outweigh.
    for (const auto& [awake, values] :
        { std::pair(100, ""), { 70, "" }, { 100, missingSensor } }) { // of 100 s
        std::string track;
        for (int second = 0; second <= 1800; second += 5)
            if (second % 100 < awake)
                track += formatString("<Trackpoint><Time>2021-09-08T03:%02d:%02dZ</Time><DistanceMeters>%d"
                                      "</DistanceMeters>%s</Trackpoint>",
                    second / 60, second % 60, second / 30 * 30 * 5, values);
        load("<TrainingCenterDatabase><Activities><Activity Sport=\"Biking\"><Lap><TotalTimeSeconds>1800"
             "</TotalTimeSeconds><Track>"
                + track + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>",
            "ride.tcx");
        // The steps must be spread over the time between them, so there is neither a rest nor a
        // speed above the true 18 km/h.
        EXPECT_EQ(shown("movingduration"), 1800) << awake << values;
        EXPECT_NEAR(shown("max(speed)"), 18, 0.01) << awake << values;
    }
}

// Ten times 100 m in 2:00, and 40 s at the wall, where most samples repeat the distance of the last length.
TEST_F(ShownNumbers, ASwimmerRestsWhereHerDistanceIsRepeated)
{
    for (const int step : { 1, 5, 10 }) { // s
        std::string track;
        for (int second = 0; second <= 1600; second += step) {
            // Counts the seconds of swimming alone: second 200 is 120 from the first round and 40
            // from the second, 160 in all. That makes 160 / 30 = 5 full lengths or 125 m.
            const int swum = second / 160 * 120 + std::min(second % 160, 120);
            // A sample tells of the time before it, so second 160 still belongs to the rest
            // although the next 100 m begin there.
            const bool isRest = second % 160 == 0 || second % 160 > 120;
            track += formatString("<Trackpoint><Time>2021-09-08T03:%02d:%02dZ</Time><DistanceMeters>%d"
                                  "</DistanceMeters><Extensions><TPX><Speed>%s</Speed></TPX></Extensions>"
                                  "</Trackpoint>",
                second / 60, second % 60, swum / 30 * 25, isRest ? "0" : "0.833");
        }
        load("<TrainingCenterDatabase><Activities><Activity Sport=\"Swimming\"><Lap><Track>" + track
                + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>",
            "swim.tcx");
        // Ten times 120 s. The steps between lengths are no rest, whereas the 40 s at the wall
        // are, at whatever interval the watch writes.
        EXPECT_EQ(shown("movingduration"), 1200) << step;
    }
}

// Twenty minutes at 12 km/h, of which a phone sleeps for 20 s each minute. At a threshold of 5:00 min/km they
// are 33.3 TSS on the flat, and 56.4 up a slope of 5 %, which costs 1.301 times as much. The second lap
// begins while it sleeps.
TEST_F(ShownNumbers, ARunGoesOnWhileThePhoneSleeps)
{
    struct Case {
        const char* what;
        double duration, tss;
        double speedInGaps = 10 / 3.; // m/s
        int lapTime = 600; // s
        const char* values = "";
        double slope = 0;
        int falseHeight = 0; // m, after the tenth gap
    };
    // 1200 s at the threshold are 33.3 TSS. Without the gaps 20 * 40 = 800 s and 22.2 remain. On
    // the slope the cost counts squared, as intensity does: 33.3 * 1.301 * 1.301 = 56.4. A gap is
    // run through if the distance goes on and the time of the lap has room for it, unless there is
    // power. A height that jumps by 40 m must not pass for a climb.
    const Case cases[] = {
        { "on the flat", 1200, 33.3 },
        { "standing at lights", 800, 22.2, 0.5 },
        { "with pauses that the lap leaves out", 800, 22.2, 10 / 3., 400 },
        { "with power, as a sprint would last for the whole gap", 800, 22.2, 10 / 3., 600,
            "<Extensions><TPX><Watts>250</Watts></TPX></Extensions>" },
        { "up a hill", 1200, 56.4, 10 / 3., 600, "", 0.05 },
        { "with a height that jumps", 1200, 33.3, 10 / 3., 600, "", 0, 40 },
    };
    for (const auto& [what, duration, tss, speedInGaps, lapTime, values, slope, falseHeight] : cases) {
        std::string track;
        double metres = 0;
        for (int second = 0; second <= 1200; ++second) {
            // The last 20 s of a minute are not written, though the metres below go on growing in
            // them.
            const bool isAsleep = second % 60 >= 40;
            if (!isAsleep)
                track += formatStringLocale("<Trackpoint><Time>2021-09-08T03:%02d:%02dZ</Time>"
                                            "<AltitudeMeters>%.2f</AltitudeMeters><DistanceMeters>%.2f"
                                            "</DistanceMeters>%s</Trackpoint>",
                    second / 60, second % 60, 100 + slope * metres + (second >= 600 ? falseHeight : 0),
                    metres, values);
            // At 0.5 m/s a gap adds 10 m instead of 67, which is too slow for a run.
            metres += isAsleep ? speedInGaps : 10 / 3.;
            // Second 590 lies in the tenth gap, from 580 to 599. The new lap thus starts at a time
            // that has no sample, at 03:09:50.
            if (second == 590)
                track += formatString("</Track></Lap><Lap StartTime=\"2021-09-08T03:09:50Z\">"
                                      "<TotalTimeSeconds>%d</TotalTimeSeconds><Track>",
                    lapTime);
        }
        // Both laps state the same time: twice 600 s cover the 20 minutes, twice 400 s leave out
        // the gaps.
        load(formatString("<TrainingCenterDatabase><Activities><Activity Sport=\"Running\"><Lap>"
                          "<TotalTimeSeconds>%d</TotalTimeSeconds><Track>%s</Track></Lap></Activity>"
                          "</Activities></TrainingCenterDatabase>",
                 lapTime, track),
            "run.tcx");
        EXPECT_NEAR(shown("duration"), duration, 10) << what;
        EXPECT_NEAR(shown("tss"), tss, 0.07 * tss) << what;
        EXPECT_NEAR(shown("max(speed)"), 12, 0.1) << what;
    }
}

// Five minutes at 6 km/h, and half an hour at 12.
TEST_F(ShownNumbers, ARunIsNotHeldToTheSpeedsOfItsBeginning)
{
    double metres = 0;
    for (int second = 1; second <= 2100; ++second) {
        const double speed = second <= 300 ? 5 / 3. : 10 / 3.; // m/s
        std::vector<FitStoredField> fields { { FitRecord::distance, UInt32, (metres += speed) * 100 },
            { FitRecord::heartRate, UInt8, 150 } };
        // Speeds are told in the slow part alone, in every other sample. The faster half hour
        // after it has just the distance to show its speed.
        if (second <= 300 && second % 2)
            fields.emplace_back(FitRecord::speed, UInt16, speed * 1000);
        fit.record(second, fields);
    }
    fit.session(2100, running);
    load(fit.finish());
    // (300 * 6 + 1800 * 12) / 2100 = 11.14. Held to the speeds told at the start, it would come
    // out near 6.
    EXPECT_NEAR(shown("avg(speed)"), 11.14, 0.05);
}

// Ten times 100 m in 1:46, and 40 s at the wall. Of a drill a watch tells no speed and no stroke, or 0.
TEST_F(ShownNumbers, NeitherRestsNorDrillsChangeTheSpeedOfASwim)
{
    // The first 20 lengths are the drill: with the true speed, with 0, or with 0xFFFF for no
    // value. The three must not differ in their figures.
    for (const double speedOfDrills : { 943, 0, 0xFFFF }) {
        fit = {};
        for (int length = 0; length < 50; ++length) {
            // Four lengths and a rest make a round of 4 * 26.5 + 40 = 146 s, and ten rounds make
            // 1460.
            const bool isRest = length % 5 == 4;
            // Starts are whole seconds, at 0, 26, 53, 79 and 106 of a round. The lengths therefore
            // last 26 and 27 s in turn, which leaves no hole and no overlap between them.
            fit.add(FitMessageNumber::length,
                { { FitLength::startTime, UInt32,
                      fit.start + length / 5 * 146 + std::floor(length % 5 * 26.5) },
                    { FitLength::totalElapsedTime, UInt32,
                        isRest               ? 40000.
                            : length % 5 % 2 ? 27000.
                                             : 26000. },
                    { FitLength::averageSpeed, UInt16, length < 20 ? speedOfDrills : 943 },
                    { FitLength::swimStroke, Enum, length < 20 && speedOfDrills == 0xFFFF ? 255. : 0. },
                    { FitLength::lengthType, Enum, double(!isRest) } });
        }
        fit.session(1460, swimming, lapSwimming);
        load(fit.finish());
        EXPECT_EQ(shown("duration"), 1460) << speedOfDrills;
        // The rests drop out: 1460 - 10 * 40 = 1060.
        EXPECT_EQ(shown("tssduration"), 1060) << speedOfDrills;
        // 100 m in 106 s against a threshold of 120 s: 120 / 106 = 1.132.
        EXPECT_NEAR(shown("if"), 1.132, 0.001) << speedOfDrills;
    }
}

// 100 m in 2:16, of which the watch writes 0.735 m a second. In tenths of km/h that would be 2:18.
TEST_F(ShownNumbers, ASwimHasItsPaceToTheSecond)
{
    // 25 m in 34 s are 0.735 m/s, and four of them take 136 s. Rounded to 2.6 km/h the pace would
    // be 138 s, which the tolerance of 0.1 s refuses.
    for (int length = 0; length < 8; ++length)
        fit.add(FitMessageNumber::length,
            { { FitLength::startTime, UInt32, fit.start + length * 34 },
                { FitLength::totalElapsedTime, UInt32, 34000 }, { FitLength::averageSpeed, UInt16, 735 },
                { FitLength::swimStroke, Enum, 0 }, { FitLength::lengthType, Enum, 1 } });
    fit.session(272, swimming, lapSwimming);
    load(fit.finish());
    EXPECT_NEAR(shown("avg(swimpace)") * 60, 136, 0.1);
}

TEST_F(ShownNumbers, HeartBeatsDoNotLengthenAWorkout)
{
    fit.heartRates(1, 60);
    // The beats add up to 80 s, 20 more than the records cover. Their sum must not be taken for
    // the time of the workout.
    for (int beat = 0; beat < 80; ++beat)
        fit.add(FitMessageNumber::hrv, { { FitHrv::time, UInt16, 1000 } });
    load(fit.finish());
    EXPECT_EQ(workout.entireRange()->length(), 60);
}

TEST_F(ShownNumbers, ALastMessageThatIsCutLeavesTheOthers)
{
    fit.heartRates(1, 60);
    const std::string whole = fit.finish();
    // The first byte of a FIT file tells the length of its header, and the last two are its
    // checksum. Three more bytes are taken off, so the last record is incomplete.
    const size_t header = uint8_t(whole[0]), checksum = 2, lost = 3;
    // The records get a new frame around them, so the cut record is what is tested and not a file
    // that ends too early.
    load(fitFileOfRecords(whole.substr(header, whole.size() - header - checksum - lost)));
    // Of 60 records the last one is lost, and the 59 before it must still be read.
    EXPECT_EQ(workout.recordedLength(), 59);
}
