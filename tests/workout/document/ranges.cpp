/*
 * Builds workouts from made-up samples and checks what their ranges measure, how the texts for
 * their ends are evaluated, and which ranges an update adds, moves or removes. Most tests add
 * frames and set the sport or the totals typed by the athlete, call updateDocument(), and then
 * read metrics from the entire range or from a range found by its id. Thresholds come from the
 * values of an athlete to whom the workout is added as a child and from whom it is removed again.
 * The expected numbers follow from constant speeds and powers, so they can be worked out by hand.
 */
#include "workout/support.h"

#include "core/encoding/PKDecoder.h"
#include "core/objects/PKThread.h"
#include "metrics/levelSupport.h"

#include <algorithm>

namespace {

using Kind = PKWorkoutRangeItem::Kind;

// 100 s and 1 km, the first half at 100 W, the second at 200 W.
std::unique_ptr<PKWorkoutDocument> makeRide()
{
    // Row n stands for the second from n to n + 1, and its distance is the one reached at the end:
    // 0.01 km in row 0 and 1 km in row 99. The entire range is added by hand, as no update has run
    // yet.
    auto workout = std::make_unique<PKWorkoutDocument>();
    std::vector<double> power(100, 100), distance(100);
    for (size_t row = 0; row < 100; ++row) {
        power[row] = row < 50 ? 100 : 200;
        distance[row] = 0.01 * double(row + 1);
    }
    EXPECT_TRUE(workout->addDataFrame(
        makeFrame({ { Channel::power, power }, { Channel::elapseddistance, distance } })));
    workout->addEntireWorkoutRange();
    return workout;
}

} // namespace

TEST(WorkoutRanges, SayWhatLiesBetweenTheirEnds)
{
    const auto workout = makeRide();
    // From 40 to 60 s there are 10 s at 100 W and 10 s at 200 W, hence 3000 J and a mean of 150 W.
    // The result of updateMetrics() tells whether anything changed, so the second call returns
    // false.
    PKWorkoutRangeItem range("Middle", "range20", Kind::User, 40, 20);
    EXPECT_TRUE(range.updateMetrics(*workout));
    EXPECT_FALSE(range.updateMetrics(*workout)) << "nothing changed";
    const std::pair<std::string_view, double> cases[] = {
        { Metric::work, 3000 },
        { "power:avg", 150 },
        { "power:max", 200 },
        { Metric::begindistance, 0.4 },
        { Metric::enddistance, 0.6 },
        { Metric::distance, 0.2 },
    };
    for (const auto& [metric, expected] : cases)
        EXPECT_NEAR(range.metricValue(metric), expected, 1e-9) << metric;

    // 80 + 50 s would end after the ride of 100 s, so the length becomes 20 s and the work 20 ×
    // 200 = 4000 J.
    range.setStart(80);
    range.setLength(50);
    EXPECT_TRUE(range.updateMetrics(*workout));
    EXPECT_EQ(range.length(), 20) << "cut to the workout";
    EXPECT_EQ(range.metricValue(Metric::work), 4000);

    // A start at the very end leaves no sample to measure. The call returns false, yet the old
    // 4000 J must not stay. Comparing with missingValue like this works because it equals itself,
    // which a NaN would not.
    range.setStart(100);
    EXPECT_FALSE(range.updateMetrics(*workout));
    EXPECT_EQ(range.metricValue(Metric::work), missingValue);
}

TEST(WorkoutRanges, TextsAndNumbersSayTheSame)
{
    const auto workout = makeRide();
    PKWorkoutRangeItem range("Lap", "range20", Kind::User, 0.0004, 65.25);
    EXPECT_EQ(range.start(), 0);
    EXPECT_EQ(range.fromText(), "0:00:00");
    EXPECT_EQ(range.toText(), "0:01:05.25");
    EXPECT_TRUE(range.evaluateToText(*workout));

    // A new start leaves the end where it was, at 65.25 s, so the range gets shorter instead of
    // moving. White space around the text does not matter.
    range.setFromText("  0:00:30 ");
    EXPECT_EQ(range.fromText(), "0:00:30");
    EXPECT_TRUE(range.evaluateFromText(*workout));
    EXPECT_TRUE(range.updateMetrics(*workout));
    EXPECT_EQ(range.start(), 30);
    EXPECT_DOUBLE_EQ(range.end(), 65.25);

    // An expression is welcome as long as it gives a single number. The name of a channel gives
    // one for each sample and is refused.
    range.setFromText("sum(deltatime) / 4");
    EXPECT_TRUE(range.evaluateFromText(*workout));
    range.setFromText("power");
    EXPECT_FALSE(range.evaluateFromText(*workout)) << "many numbers";
    range.setFromText("5'30");
    EXPECT_FALSE(range.evaluateFromText(*workout)) << "more than a number";

    range.setToText("0:01:41");
    EXPECT_FALSE(range.evaluateToText(*workout)) << "after the end";
    // This lap ends at 80 + 23.275 = 103.275 s, later than the 101 s just refused, but it comes
    // from a device and is accepted.
    PKWorkoutRangeItem lastLap("Lap 2", "range22", Kind::Device, 80, 23.275);
    lastLap.addTag(RangeTag::device);
    EXPECT_TRUE(lastLap.evaluateToText(*workout)) << "between two samples";
    range.setToText("");
    EXPECT_FALSE(range.evaluateToText(*workout));

    // A fraction that its text does not hold survives the file, so that nothing counts as changed.
    PKWorkoutRangeItem precise("Lap", "range21", Kind::User, 10.0 / 3, 10), copy;
    PKEncoder encoder(1);
    // Measured before it is encoded, so the copy reads metrics along with the ends. The copy then
    // finds nothing to change, which it would if the start had been rounded on the way.
    precise.updateMetrics(*workout);
    precise.encode(encoder);
    ASSERT_TRUE(copy.decode(encoder.payload()));
    EXPECT_EQ(copy.start(), precise.start());
    EXPECT_FALSE(copy.updateMetrics(*workout));
}

TEST(WorkoutRanges, FollowWhatTheyAreMadeOf)
{
    DatedAthlete athlete;
    athlete.values["sftp"] = 50;
    const auto workout = makeRide();
    athlete.addChildDocument(*workout);
    const auto range = std::make_shared<PKWorkoutRangeItem>("Lap", "range20", Kind::User, 0, 10);
    // The end is now a formula on a value of the athlete, and the 10 s from the constructor give
    // way to 50 s with the next update.
    range->setToText("sftp");
    ASSERT_TRUE(workout->addRange(range));
    workout->setTransientRange(0, 50);
    const auto selection = std::static_pointer_cast<PKWorkoutRangeItem>(workout->transientRange());
    workout->updateDocument(nullptr);
    selection->updateMetrics(*workout);
    EXPECT_EQ(range->length(), 50);
    EXPECT_DOUBLE_EQ(selection->metricValue(Metric::np), 100);

    // Nobody touches the range here. The update evaluates its text again and finds the new value.
    athlete.values["sftp"] = 80;
    workout->updateDocument(nullptr);
    EXPECT_EQ(range->length(), 80);

    workout->editFrames([](PKDataFrameList& frames) {
        *frames.findFrameWithChannel(Channel::power)->findVector(Channel::power)
            = PKVector(std::vector<double>(100, 300));
    });
    // Charts measure the selection at once, before the update has smoothed the new power.
    selection->updateMetrics(*workout);
    // What the selection measured a moment ago rests on old smoothed values and must not be kept:
    // after the update the same call has to give 300.
    workout->updateDocument(nullptr);
    selection->updateMetrics(*workout);
    EXPECT_DOUBLE_EQ(selection->metricValue(Metric::np), 300);
    athlete.removeChildDocument(*workout);
}

TEST(WorkoutRanges, AreFoundByIdAndNamedApart)
{
    const auto workout = makeRide();
    const auto add = [&](std::string_view name, std::string_view id) {
        return workout->addRange(std::make_shared<PKWorkoutRangeItem>(name, id, Kind::User, 0, 10));
    };
    // An id must be present and not yet taken, whereas names may repeat. The suggested name counts
    // on from #2 and ignores case, so "new range #2" leads to #3.
    EXPECT_TRUE(add("New Range", "range14"));
    EXPECT_FALSE(add("Other", "range14"));
    EXPECT_FALSE(add("Other", ""));
    EXPECT_EQ(workout->uniqueRangeName(), "New Range #2");
    EXPECT_TRUE(add("new range #2", "x"));
    EXPECT_EQ(workout->uniqueRangeName(), "New Range #3");
    // The count starts at 13, skips range14 because a range has it, and does not give out 13
    // twice, although no range with that id was added.
    EXPECT_EQ(workout->newRangeId(), "range13");
    EXPECT_EQ(workout->newRangeId(), "range15");
    EXPECT_TRUE(workout->removeRange("x"));
    EXPECT_FALSE(workout->removeRange("x"));

    EXPECT_FALSE(workout->findRange(RangeId::transient));
    workout->setTransientRange(5, 10);
    ASSERT_TRUE(workout->findRange(RangeId::transient));
    EXPECT_EQ(workout->findRange(RangeId::transient)->displayName(), "Selection");
    // Two missing values take the selection away, and its id then finds nothing.
    workout->setTransientRange(missingValue, missingValue);
    EXPECT_FALSE(workout->transientRange());
}

TEST(WorkoutRanges, TagsGoByTheirDisplayNamesToo)
{
    PKWorkoutRangeItem range("Lap 1", "range13", Kind::Device, 60, 30);
    range.addTag(RangeTag::device);
    range.addTag("Hills");
    // The device tag is found by its key with the leading tab as well as by the name shown, and
    // case does not matter. An empty tag matches nothing.
    const std::pair<std::string_view, bool> cases[]
        = { { "\tdevice", true }, { "laps", true }, { "HILLS", true }, { "Climbs", false }, { "", false } };
    for (const auto& [tag, expected] : cases)
        EXPECT_EQ(range.hasTag(tag), expected) << tag;
    EXPECT_EQ(workoutRangeTagDisplayName("\tbestpower"), "Peak Power");

    const PKWorkoutRangeItem longer("", "range14", Kind::Device, 60, 40),
        later("", "range15", Kind::Device, 600, 5), all("", RangeId::all, Kind::Device, 0, 1000);
    // The entire range comes first. Between the other two the start decides, although the later
    // one is much shorter.
    EXPECT_LT(all.sortKey(), range.sortKey());
    EXPECT_LT(longer.sortKey(), later.sortKey());
}

TEST(WorkoutRanges, BestEffortsFollowTheRecording)
{
    const auto workout = makeRide();
    workout->setSportType(Sport::roadBike);
    workout->updateDocument(nullptr);
    // The best minute must hold all 50 s at 200 W, which leaves 10 s at 100 W before them, so it
    // starts at 40 s.
    const auto peak = workout->findRange("best_power_60");
    ASSERT_TRUE(peak);
    EXPECT_EQ(peak->start(), 40);
    EXPECT_TRUE(peak->hasTag("Peak Power"));
    EXPECT_FALSE(workout->findRange("best_power_300")) << "the ride was too short";

    // Without the last 10 s of power, the minute from 30 to 90 s still holds the remaining 40 s at
    // 200 W and beats the one from 40 s on. The range has to move, but stay the same object for
    // those who hold it.
    workout->setTransientRange(90, 10);
    workout->cutSamples(*workout->transientRange(), Channel::power);
    workout->updateDocument(nullptr);
    EXPECT_EQ(workout->findRange("best_power_60"), peak) << "it moved, but is the same range";
    EXPECT_LT(peak->start(), 40);
    // The sport decides whether there are best efforts at all, so those found earlier have to go.
    workout->setSportType(Sport::strength);
    workout->updateDocument(nullptr);
    EXPECT_FALSE(workout->findRange("best_power_60"));
}

// The curve takes a gap for 0, unless it is short.
TEST(WorkoutRanges, APeakHasTheMeanThatFoundIt)
{
    struct Case {
        size_t gap; // s, in the middle of 300 s at 200 W
        double peak, lap;
    };
    // With 30 s missing, the peak has 270 × 200 / 300 = 180 W, while a lap leaves the gap out and
    // keeps 200 W. The gap of 6 s is short enough to be bridged, so both give 200 W.
    for (const Case& test : { Case { 6, 200, 200 }, Case { 30, 180, 200 } }) {
        std::vector<double> power(300, 200);
        std::fill_n(power.begin() + 150, test.gap, missingValue);
        PKWorkoutDocument workout;
        workout.setSportType(Sport::roadBike);
        ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, power } })));
        workout.addRange(std::make_shared<PKWorkoutRangeItem>("Lap", "range20", Kind::Device, 0, 300));
        workout.updateDocument(nullptr);
        const auto peak = workout.findRange("best_power_300");
        ASSERT_TRUE(peak);
        EXPECT_NEAR(peak->metricValue("power:avg"), test.peak, 1e-9);
        // The variability index must divide by the same mean that the peak shows, not by the mean
        // of a lap.
        EXPECT_NEAR(peak->metricValue(Metric::vi), peak->metricValue(Metric::np) / test.peak, 1e-9);
        EXPECT_NEAR(workout.findRange("range20")->metricValue("power:avg"), test.lap, 1e-9);
    }
}

TEST(WorkoutRanges, WithoutSamplesTheWorkoutIsWhatItsOwnerSays)
{
    PKWorkoutDocument workout;
    // The totals are stress, seconds, kilometres and work, in this order. The work is missing and
    // stays so.
    workout.setCompletedTotals({ 50, 3600, 30, missingValue });
    workout.updateDocument(nullptr);
    const auto all = workout.entireRange();
    EXPECT_EQ(all->start(), missingValue);
    EXPECT_EQ(all->metricValue(Metric::duration), 3600);
    EXPECT_EQ(all->metricValue(Metric::distance), 30);
    EXPECT_EQ(all->metricValue(Metric::work), missingValue);
    const double sftp = 200;
    // Passes the threshold power and the typed stress. Stress is 100 × hours × the square of the
    // intensity, so 50 in one hour means an intensity of √0.5, about 0.71, and a normalized power
    // of about 141 W. With no stress typed there is nothing to derive it from.
    const auto load = [&](auto compute, double stress) {
        return compute(*all, Sport::roadBike, sftp, missingValue, missingValue, stress);
    };
    EXPECT_DOUBLE_EQ(load(rangeIntensityFactor, 50), std::sqrt(0.5));
    EXPECT_DOUBLE_EQ(load(rangeNormalizedPower, 50), 200 * std::sqrt(0.5));
    EXPECT_EQ(load(rangeTrainingStressScore, 50), 50);
    EXPECT_EQ(load(rangeTrainingStressScore, missingValue), missingValue);
}

// 45 minutes over 5.2 miles, with a threshold of 7:10 a mile.
TEST(WorkoutRanges, ATypedRunHasItsPace)
{
    constexpr double mile = 1.609344;
    PKWorkoutDocument workout;
    workout.setCompletedTotals({ .duration = 2700, .distance = 5.2 * mile });
    for (const auto sport : { Sport::run, Sport::roadBike }) {
        const bool isRun = sport == Sport::run;
        workout.setSportType(sport);
        workout.updateDocument(nullptr);
        const auto all = workout.entireRange();
        EXPECT_EQ(isMissingValue(all->metricValue(Metric::ngp)), !isRun);
        // 45 minutes over 5.2 miles are 8.65 minutes a mile, against 7.17 at threshold. The
        // intensity is 0.828, and 100 × 0.75 h × 0.828² gives 51.4. A bike ride has no use for
        // pace, so its stress stays missing.
        const double stress = rangeTrainingStressScore(
            *all, sport, missingValue, (7 + 10 / 60.) / mile, missingValue, missingValue);
        EXPECT_NEAR(stress, isRun ? 51.4 : missingValue, 0.1);
    }
}

// Her watch counted 6 km in an hour, which is her threshold on foot as well as in the water.
TEST(WorkoutRanges, ACorrectedDistanceCorrectsPaceAndStress)
{
    DatedAthlete athlete;
    // 6 km/h are 10 minutes a kilometre or 1 minute per 100 m, so the recorded hour is exactly at
    // threshold in both sports and gives a stress of 100.
    athlete.values = { { "tpace", 10 }, { "tswimpace", 1 } };
    for (const auto sport : { Sport::run, Sport::swim }) {
        PKWorkoutDocument workout;
        athlete.addChildDocument(workout);
        workout.setSportType(sport);
        std::vector<double> distance(3600);
        for (size_t row = 0; row < distance.size(); ++row)
            distance[row] = double(row + 1) / 600;
        ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::speed, std::vector<double>(3600, 6) },
            { Channel::heartrate, std::vector<double>(3600, 150) },
            { Channel::elapseddistance, distance } })));
        workout.addRange(std::make_shared<PKWorkoutRangeItem>("Lap 1", "range20", Kind::Device, 0, 1800));
        // The typed 5 km instead of 6 lower the intensity to 5/6, which gives a stress of 69.4 and
        // a pace of 12 minutes a kilometre. The last round clears the distance and must bring back
        // the first results. The lap of half an hour keeps its 50 throughout.
        for (const double typed : { missingValue, 5., missingValue }) {
            const double share = isMissingValue(typed) ? 1 : typed / 6;
            workout.setCompletedTotals({ .distance = typed });
            workout.updateDocument(nullptr);
            const auto all = workout.entireRange();
            EXPECT_NEAR(all->metricValue(Metric::tss), 100 * share * share, 0.01) << sport;
            EXPECT_NEAR(all->metricValue(Metric::distance), 6, 0.001) << "what was recorded";
            EXPECT_NEAR(workout.findRange("range20")->metricValue(Metric::tss), 50, 0.01) << sport;
            if (sport == Sport::run) {
                EXPECT_NEAR(all->metricValue(Metric::ngp), 10 / share, 0.001);
                EXPECT_NEAR(all->metricValue(Metric::ef), 100 * share / 150, 0.001);
            }
        }
        athlete.removeChildDocument(workout);
    }
}

// 12 km/h, at nine tenths of her threshold, with a pause. Her watch recorded 40 minutes, which end as each
// case says.
TEST(WorkoutRanges, ARecordingOfAPartStandsForTheWhole)
{
    DatedAthlete athlete;
    // 12 km/h take 5 minutes a kilometre or 0.5 per 100 m, against 4.5 and 0.45 at threshold. That
    // is an intensity of 0.9 and a stress of 81 an hour.
    athlete.values = { { "tpace", 4.5 }, { "tswimpace", 0.45 } };
    struct Case {
        const char* what;
        double lastSpeed; // of 20 minutes
        double typedDistance, typedDuration, stress;
    };
    // The first four cases keep the pace of 12 km/h, so the stress goes by the typed time: 81 for
    // an hour, 27 for 20 minutes. In the last one, 8 km in half an hour are 16 km/h and an
    // intensity of 1.2, which gives 100 × 0.5 × 1.44 = 72.
    const Case cases[] = {
        { "the battery died", 12, 12, 3600, 81 },
        { "it lost the way before that", 0, 12, 3600, 81 },
        { "it came along in the car", 60, 4, 1200, 27 },
        { "it went on after the finish", 0, 4, 1200, 27 },
        { "she was faster than it says", 12, 8, 1800, 72 },
    };
    for (const auto sport : { Sport::run, Sport::swim })
        for (const Case& test : cases) {
            PKWorkoutDocument workout;
            athlete.addChildDocument(workout);
            workout.setSportType(sport);
            std::vector<double> speed(2400, 12);
            std::fill(speed.begin() + 1200, speed.end(), test.lastSpeed);
            // The pause has missing values rather than zeros and does not count in the recorded
            // 2400 s. It goes in after the fill, as it shifts the later rows.
            speed.insert(speed.begin() + 600, 300, missingValue);
            ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::speed, speed } })));
            // Measures once before the totals are typed, so that they meet a workout that already
            // has its metrics.
            workout.updateDocument(nullptr);
            workout.setCompletedTotals({ .duration = test.typedDuration, .distance = test.typedDistance });
            workout.updateDocument(nullptr);
            const auto all = workout.entireRange();
            EXPECT_NEAR(all->metricValue(Metric::tss), test.stress, 0.1) << sport << ": " << test.what;
            EXPECT_EQ(all->metricValue(Metric::duration), 2400) << "what was recorded";
            athlete.removeChildDocument(workout);
        }
}

// 10 km in 50 minutes, which is her threshold on foot as well as in the water, with a stop after half of
// them. The pace of a run is a mean over 30 s, which make the stop a little longer.
TEST(WorkoutRanges, ATypedTimeLeavesOutTheStopsFirst)
{
    DatedAthlete athlete;
    athlete.values = { { "tpace", 5 }, { "tswimpace", 0.5 } };
    struct Case {
        const char* what;
        size_t stop; // s
        double typedMinutes, run, swim;
    };
    // With the whole stop left out, 50 minutes at threshold give 83.3. Typing 52.5 minutes changes
    // nothing for a swim but raises the stress of a run. In 45 minutes the intensity is 50/45, and
    // 100 × 0.75 × 1.235 gives 92.6. Runs stay slightly below because of the smoothed pace.
    const Case cases[] = {
        { "without it", 300, 50, 83.1, 83.3 },
        { "without a short one", 50, 50, 83.1, 83.3 },
        { "without half of it", 300, 52.5, 85.1, 83.3 },
        { "she was faster, too", 300, 45, 92.3, 92.6 },
    };
    for (const auto sport : { Sport::run, Sport::swim })
        for (const Case& test : cases) {
            PKWorkoutDocument workout;
            athlete.addChildDocument(workout);
            workout.setSportType(sport);
            std::vector<double> speed(3000, 12);
            speed.insert(speed.begin() + 1500, test.stop, 0);
            ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::speed, speed } })));
            workout.setCompletedTotals({ .duration = test.typedMinutes * 60, .distance = 10 });
            workout.updateDocument(nullptr);
            EXPECT_NEAR(workout.entireRange()->metricValue(Metric::tss),
                sport == Sport::run ? test.run : test.swim, 0.1)
                << sport << ": " << test.what;
            athlete.removeChildDocument(workout);
        }
}

// 20 lengths of 50 m in a minute each, with as long a rest after every fourth. The watch took them for 25 m
// and missed the last.
TEST(WorkoutRanges, APoolOfTheWrongLengthKeepsItsRests)
{
    // 1.5 km/h for a minute are 25 m, so 19 lengths record 0.475 km against the typed 1 km. Rests
    // follow the lengths 4, 8, 12 and 16.
    std::vector<double> speed;
    for (int length = 1; length < 20; ++length) {
        speed.insert(speed.end(), 60, 1.5);
        if (length % 4 == 0)
            speed.insert(speed.end(), 60, 0);
    }
    PKWorkoutDocument workout;
    workout.setSportType(Sport::swim);
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::speed, speed } })));
    workout.setCompletedTotals({ .distance = 1 });
    workout.updateDocument(nullptr);
    // The distance typed is more than twice the recorded one, but it must count as faster swimming
    // and not as more time. The four rests are left out as well.
    EXPECT_EQ(workout.entireRange()->metricValue(Metric::tssduration), 19 * 60);
}

// 10 km in an hour, indoors. The satellites told of a few steps, or there was only a strap.
TEST(WorkoutRanges, AWatchThatSawNothingOfTheWayKnowsNoPace)
{
    // 20 s at 4 km/h in every five minutes add up to less than 0.3 km, far too little to take a
    // pace from.
    std::vector<double> drift(3600);
    for (size_t row = 0; row < drift.size(); ++row)
        drift[row] = row % 300 < 20 ? 4 : 0;
    for (const auto& speeds : { drift, std::vector<double>(3600, missingValue) }) {
        PKWorkoutDocument workout;
        workout.setSportType(Sport::run);
        ASSERT_TRUE(workout.addDataFrame(makeFrame(
            { { Channel::speed, speeds }, { Channel::heartrate, std::vector<double>(3600, 125) } })));
        workout.setCompletedTotals({ .distance = 10 });
        workout.updateDocument(nullptr);
        // Time comes from the recording and distance from the typed total: 10 km in an hour are 6
        // minutes a kilometre. That is 166.7 m a minute, which divided by 125 beats gives 4/3.
        EXPECT_NEAR(workout.entireRange()->metricValue(Metric::ngp), 6, 1e-6);
        EXPECT_NEAR(workout.entireRange()->metricValue(Metric::ef), 4 / 3., 1e-6);
    }
}

TEST(WorkoutRanges, TheWorkoutEndsWithItsLastValue)
{
    // An empty end of 50 or 40 s shortens the workout, one of 25 s does not. With everything cut
    // there is no last value, and the length stays 100.
    const std::pair<double, double> cases[] = { { 50, 50 }, { 60, 60 }, { 75, 100 }, { 0, 100 } };
    for (const auto& [cutFrom, end] : cases) {
        const auto workout = makeRide();
        workout->setSportType(Sport::roadBike);
        // RangeId::all in place of a channel cuts the samples of all channels, unlike the cut of
        // the power alone further down, where the distance still reaches the end.
        workout->cutSamples(PKWorkoutRangeItem("", "r", Kind::User, cutFrom, 100 - cutFrom), RangeId::all);
        workout->updateDocument(nullptr);
        EXPECT_EQ(workout->entireRange()->length(), end) << cutFrom;
        // A best minute needs 60 s of power, which are left when the cut begins at 60 or 75 s.
        EXPECT_EQ(workout->findRange("best_power_60") != nullptr, cutFrom >= 60);
        EXPECT_EQ(workout->recordedLength(), 100) << "by which the import knows it again";
    }
    const auto workout = makeRide();
    workout->cutSamples(PKWorkoutRangeItem("", "r", Kind::User, 60, 40), Channel::power);
    workout->updateDocument(nullptr);
    EXPECT_EQ(workout->entireRange()->length(), 100) << "only the battery was empty";
}

TEST(WorkoutRanges, IntervalsOfARide)
{
    LeveledAthlete athlete;
    PKWorkoutDocument workout;
    athlete.addChildDocument(workout);
    workout.setStartDateTime({ 2018, 4, 27, 10, 30, 0 });
    workout.setSportType(Sport::roadBike);
    // Ten minutes of work in half an hour.
    std::vector<double> power(1800, 120);
    std::fill(power.begin() + 600, power.begin() + 1200, 245);
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, power } })));
    workout.updateDocument(nullptr);
    const auto interval = workout.findRange("interval_1");
    ASSERT_TRUE(interval);
    // The borders are found from the power itself, so they may be off by two seconds.
    EXPECT_NEAR(interval->start(), 600, 2);
    EXPECT_NEAR(interval->length(), 600, 2);
    EXPECT_TRUE(interval->hasTag("Intervals"));
    EXPECT_NEAR(interval->metricValue("power:avg"), 245, 1);
    EXPECT_FALSE(workout.findRange("interval_2"));

    // Harder work is of another level, and the interval is named after it.
    const std::string level = interval->displayName();
    std::fill(power.begin() + 600, power.begin() + 1200, 400);
    workout.editFrames([&](PKDataFrameList& frames) {
        *frames.findFrameWithChannel(Channel::power)->findVector(Channel::power) = PKVector(power);
    });
    workout.updateDocument(nullptr);
    // The update has to keep the object and change its name, as others may hold the range.
    EXPECT_EQ(workout.findRange("interval_1"), interval);
    EXPECT_NE(interval->displayName(), level);
    athlete.removeChildDocument(workout);
}

// Opening documents while one is locked ends in a deadlock.
TEST(WorkoutRanges, TextsThatNeedOtherWorkoutsWaitForAnUpdate)
{
    LeveledAthlete athlete;
    const auto workout = makeRide();
    athlete.addChildDocument(*workout);
    PKThread quitting;
    // Asked to quit before it is used, so that evaluateTexts() breaks off at once.
    quitting.requestQuit();
    for (const char* text : { "levelto(\"iLevels\", 3) / 10", "levelto(\"vantreloptimized\", 3) / 10" }) {
        const auto range = std::make_shared<PKWorkoutRangeItem>("", "range20", Kind::User, 0, 90);
        range->setFromText(text);
        athlete.evaluations.clear();
        // The new stamp makes levels from the previous round out of date, so each text starts
        // without a usable result.
        ++athlete.stamp;
        // These two calls must not evaluate anything in the athlete, so they return false and
        // leave the list of evaluations empty.
        EXPECT_FALSE(range->evaluateFromText(*workout)) << text;
        EXPECT_FALSE(range->updateMetrics(*workout)) << text;
        EXPECT_TRUE(athlete.evaluations.empty()) << text;
        range->evaluateTexts(*workout, &quitting); // broken off, it says nothing either
        workout->addRange(range);
        // The update is where the levels may be worked out. Afterwards the same call that failed
        // above finds its value and the start moves away from 0.
        workout->updateDocument(nullptr);
        EXPECT_TRUE(range->evaluateFromText(*workout)) << text;
        EXPECT_GT(range->start(), 0) << text;
        workout->removeRange("range20");
    }
    athlete.removeChildDocument(*workout);
}
