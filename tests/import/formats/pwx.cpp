/*
 * Checks reading and writing of PWX. Small texts go through the loader, and documents are exported
 * to memory and loaded again, to show that a copy keeps its channels, totals and metrics. The
 * samples of the format begin at their timeoffset and last until the next one, while the rows of a
 * document carry the time at which they end. So a sample at offset 0 with another at 1 becomes a
 * row at 1, and most expected times follow from that.
 */
#include "import/LoadedWorkout.h"

#include "core/encoding/PKWriter.h"
#include "core/text/text.h"
#include "support/soakRounds.h"

#include <array>
#include <cmath>
#include <functional>
#include <gmock/gmock.h>
#include <random>

namespace {

struct Loaded : LoadedWorkout {
    explicit Loaded(const std::string& text)
        : LoadedWorkout(text, "pwx")
    {
    }
};

// %g keeps six significant digits, which is enough for the offsets used here, the largest being
// 30039.
std::string sample(double time, std::string_view values)
{
    return formatStringLocale("<sample><timeoffset>%g</timeoffset>%s</sample>", time, values);
}

std::string workout(std::string_view elements)
{
    return formatString("<pwx><workout><time>2017-05-01T07:30:00Z</time>%s</workout></pwx>", elements);
}

// A ride, on the road or indoors, or a run, with pauses, of which she has cut up to three stretches.
void fillWithCutWorkout(PKWorkoutDocument& workout, unsigned seed)
{
    // The seed alone decides the workout, so a failure can be repeated from the seed in its
    // message. Taking the remainder gives the same numbers with each standard library, which its
    // distributions do not promise. Another call of roll() in between changes whatever comes after
    // it.
    std::mt19937 random(seed);
    const auto roll = [&](unsigned count) { return unsigned(random() % count); };
    // Indoors is rolled for a ride only. An indoor ride has even steps of a second without a
    // further roll.
    const bool isRun = roll(2), isIndoors = !isRun && roll(2), isEven = isIndoors || roll(2);
    std::vector<double> times, pulses, efforts, distances;
    double time = 0, kilometres = 0;
    // Moves the time on but not the way, so kilometres has to be raised before the call. A pause
    // leaves it alone, and its row repeats the last distance without a pulse or an effort.
    const auto addRow = [&](double seconds, double pulse, double effort) {
        times.push_back(time += seconds);
        pulses.push_back(pulse);
        efforts.push_back(effort);
        distances.push_back(kilometres);
    };
    for (unsigned stretch = 0, count = 1 + roll(4); stretch < count; ++stretch) {
        if (stretch)
            addRow(20 + roll(600), missingValue, missingValue);
        // The end is fixed when the stretch begins, 300 to 1199 s after it. The last step may go
        // beyond it.
        for (const double end = time + 300 + roll(900); time < end;) {
            // The longest is no pause: a phone slept, or she rested at the wall.
            const double seconds = isEven ? 1 : roll(300) ? std::array { 1, 2, 3, 5, 7 }[roll(5)] : 400;
            // Swings between 0.7 and 1.3, once in about 377 s, so that the normalized figures have
            // uneven efforts to work on.
            const double share = 1 + 0.3 * std::sin(time / 60); // of her usual effort
            // 0.003 km a second is 10.8 km/h, the speed that the row of a run tells, so its
            // distance and its speed agree.
            kilometres += seconds * share * (isRun ? 0.003 : 0.008);
            addRow(seconds, std::round(140 * share), isRun ? 10.8 * share : std::round(200 * share));
        }
    }
    auto frame = std::make_unique<PKDataFrame>();
    frame->addVector(Channel::elapsedtime, PKVector(times));
    frame->addVector(Channel::heartrate, PKVector(pulses));
    frame->addVector(isRun ? Channel::speed : Channel::power, PKVector(efforts));
    if (!isIndoors)
        frame->addVector(Channel::elapseddistance, PKVector(distances));
    ASSERT_TRUE(workout.addDataFrame(std::move(frame)));
    workout.setSportType(isRun ? Sport::run : Sport::roadBike);
    // Indoors no channel tells a distance, so the total has to. Outdoors it is set at random, to
    // stand beside a distance that the samples tell.
    if (isIndoors || roll(2))
        workout.setCompletedTotals({ .distance = 30 });
    const double length = 10 + roll(80);
    // The cuts may fall at the beginning, in the middle and at the very end, each 10 to 89 s long.
    // Each is made or not by a roll of its own, so a workout may also stay whole.
    for (const double start : { 0., time / 2, time - length })
        if (roll(2))
            workout.cutSamples(*workout.makeRange(start, length), RangeId::all);
    workout.updateDocument(nullptr);
}

// The pulse is there because samples with nothing but a time would not count as a recording.
std::vector<double> timesOf(std::initializer_list<double> offsets)
{
    std::string samples;
    for (const double offset : offsets)
        samples += sample(offset, "<hr>120</hr>");
    return Loaded(workout(samples)).channel("elapsedtime");
}

} // namespace

TEST(PWX, ComesBackAsItWasWritten)
{
    // Twenty samples from 0 to 19 and twenty from 100 to 119. With the row for the pause they make
    // 41.
    std::string samples;
    for (int second = 0; second < 120; ++second)
        if (second < 20 || second >= 100)
            samples += sample(second,
                formatString("<pwr>%d</pwr><pwrright>%d</pwrright><torque_effectiveness_left>80</"
                             "torque_effectiveness_left>"
                             "<stance_time>0.25</stance_time>",
                    200 + second, 100 + second / 2));
    // The title has spaces around it that must go, and the segment has an empty name, for which
    // the loader puts Lap 1.
    Loaded ride(workout("<sportType>bike</sportType><title> Morning </title><segment><name/><summarydata>"
                        "<beginning>5</beginning><duration>10</duration></summarydata></segment>"
        + samples));
    ASSERT_TRUE(ride.succeeded) << ride.error;
    EXPECT_EQ(ride.document.title(), "Morning");
    EXPECT_EQ(ride.document.startDateTime().isoString(), "2017-05-01T07:30:00");
    const std::vector<double> times = ride.channel("elapsedtime");
    ASSERT_EQ(times.size(), 41u);
    // Sample 19 ends at 20. The pause that follows ends at 100, where the next sample begins.
    EXPECT_EQ(times[19], 20);
    EXPECT_EQ(times[20], 100); // the pause
    EXPECT_TRUE(isMissingValue(ride.channel("power")[20]));
    // The file writes 80 percent, the channel holds the share.
    EXPECT_DOUBLE_EQ(ride.channel("effectivenessleft")[0], 0.8);
    EXPECT_DOUBLE_EQ(ride.channel("stancetime")[0], 0.25);
    ASSERT_TRUE(ride.document.findRange("range13"));
    EXPECT_EQ(ride.document.findRange("range13")->displayName(), "Lap 1");

    // A second frame with times of its own joins the document before the export. The channels
    // compared below must come back as if it were not there.
    auto heartbeats = std::make_unique<PKDataFrame>();
    heartbeats->createVector("elapsedtime", 3, 3)->setValues({ 0.8, 1.6, 2.4 });
    heartbeats->createVector("hrv", 3, 3)->setValues({ 0.8, 0.8, 0.8 });
    ASSERT_TRUE(ride.document.addDataFrame(std::move(heartbeats)));
    PKMemoryWriter writer;
    ASSERT_TRUE(ride.document.exportPWX(writer));
    const Loaded again(writer.bytes());
    ASSERT_TRUE(again.succeeded) << again.error;
    EXPECT_EQ(again.document.sportType(), ride.document.sportType());
    // Compared without tolerance. The balance is not written as such: it travels as the power of
    // the right leg.
    for (const std::string_view channel :
        { "elapsedtime", "power", "balance", "effectivenessleft", "stancetime" })
        EXPECT_EQ(again.channel(channel), ride.channel(channel)) << channel;
}

TEST(PWX, ACopyOfACutWorkoutHasItsFigures)
{
    // The number of workouts comes from soakRounds, which is given 30 here; each round number is
    // the seed.
    for (unsigned seed = 0; seed < unsigned(soakRounds(30)); ++seed) {
        PKWorkoutDocument workout;
        fillWithCutWorkout(workout, seed);
        PKMemoryWriter writer;
        ASSERT_TRUE(workout.exportPWX(writer));
        Loaded copy(writer.bytes());
        ASSERT_TRUE(copy.succeeded) << copy.error;
        // The metrics of the copy are worked out anew from what was loaded, as those of the
        // original were after its cuts.
        copy.document.updateDocument(nullptr);
        EXPECT_EQ(copy.document.completedTotals(), workout.completedTotals()) << seed;
        for (const std::string_view metric :
            { Metric::duration, Metric::distance, Metric::np, Metric::ngp }) {
            const double expected = workout.entireRange()->metricValue(metric);
            // A thousandth of the figure is allowed, so an hour may differ by 3.6 s.
            EXPECT_NEAR(copy.document.entireRange()->metricValue(metric), expected, expected * 0.001)
                << metric << " of seed " << seed;
        }
    }
}

TEST(PWX, WritesWhatOtherProgramsRead)
{
    // Adds a frame whose channels must each have as many values as there are times.
    const auto addFrame
        = [](PKWorkoutDocument& workout, std::vector<double> times,
              std::initializer_list<std::pair<std::string_view, std::vector<double>>> channels) {
              auto frame = std::make_unique<PKDataFrame>();
              const auto rows = uint32_t(times.size());
              frame->createVector("elapsedtime", rows, rows)->setValues(times);
              for (const auto& [name, values] : channels)
                  frame->createVector(name, rows, rows)->setValues(values);
              ASSERT_TRUE(workout.addDataFrame(std::move(frame)));
          };
    PKWorkoutDocument ride;
    ride.setStartDateTime(PKDateTime(2017, 5, 1, 7, 30, 0, 250));
    ride.setSportType("Row");
    ride.setTitle("Up & down");
    ride.setDeviceMakeAndModel("A", "B");
    // Rows at 1 to 4 s, of which the second and the fourth have no value at all. They are not
    // written, so the samples begin at 0 and 2, where the rows of 1 and 3 s do.
    addFrame(ride, { 1, 2, 3, 4 },
        { { "heartrate", { 120, missingValue, 122, missingValue } },
            { "speed", { 36, missingValue, 18, missingValue } },
            { "power", { 301, missingValue, 300, missingValue } },
            { "balance", { 0.5, missingValue, missingValue, missingValue } },
            { "smoothnessleft", { 0.25, missingValue, missingValue, missingValue } } });
    // This frame has a row at 3 s too, so its latitude must join the sample of that row. The @gear
    // channel is not written.
    addFrame(ride, { 3 }, { { "latitude", { -48.1234567 } }, { "@gear", { 2 } } });
    ride.addEntireWorkoutRange();
    // The range is 2 s long and its duration metric 1.5 s, so 0.5 s are written as stopped. The
    // distance of 0.02 km is written as 20 m.
    const auto addRange = [&](std::string_view name, double start, std::string_view tag) {
        auto range = std::make_shared<PKWorkoutRangeItem>(
            name, ride.newRangeId(), PKWorkoutRangeItem::Kind::User, start, 2);
        range->addTag(tag);
        range->setMetricValue("duration", 1.5);
        range->setMetricValue("distance", 0.02);
        ride.addRange(range);
    };
    addRange("Hill", 1, "\tuser");
    // Neither this range nor the next is exported: the one lacks the tab and tag of a user's
    // range, the other has no beginning.
    addRange("Not mine", 1, "other");
    addRange("Nowhere", missingValue, "\tuser");

    PKMemoryWriter writer;
    ASSERT_TRUE(ride.exportPWX(writer));
    std::string text = writer.bytes();
    EXPECT_THAT(text,
        testing::StartsWith(
            "<pwx xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\" xsi:schemaLocation=\""));
    EXPECT_THAT(text, testing::HasSubstr("/PWX/1/0/pwx.xsd\" version=\"1.0\" creator=\"ZEQ\" xmlns=\""));
    // The head was checked above. Line breaks and indentation are removed so that the rest can be
    // compared as one text; the single space in the athlete's name survives, since only pairs of
    // spaces go.
    text.erase(0, text.find("<workout>"));
    std::erase(text, '\n');
    replaceAll(text, "  ", "");
    // Speeds are turned into m/s, 36 / 3.6 = 10, and the smoothness into percent. Half of 301 W is
    // written rounded, as 151. The second sample has no balance and therefore no pwrright. Row is
    // written as Rowing.
    EXPECT_EQ(text,
        "<workout><athlete><name> </name></athlete><sportType>Rowing</sportType><title>Up &amp; down</title>"
        "<code></code><device id=\"\"><make>A</make><model>B</model></device>"
        "<time>2017-05-01T07:30:00.250</time>"
        "<summarydata><beginning>0.000000</beginning><duration>4.000000</duration>"
        "<durationstopped>0.000000</durationstopped></summarydata>"
        "<segment><name>Hill</name><summarydata><beginning>1.000000</beginning><duration>2.000000</duration>"
        "<durationstopped>0.500000</durationstopped><dist>20.000000</dist></summarydata></segment>"
        "<sample><timeoffset>0.000000</timeoffset><hr>120</hr><spd>10.000000</spd><pwr>301</pwr>"
        "<pwrright>151.000000</pwrright><pedal_smoothness_left>25.000000</pedal_smoothness_left></sample>"
        "<sample><timeoffset>2.000000</timeoffset><hr>122</hr><spd>5.000000</spd><pwr>300</pwr>"
        "<lat>-48.1234567</lat></sample></workout></pwx>");
}

TEST(PWX, SamplesHoldUntilTheNextOne)
{
    // The last sample has no next one and lasts a second here.
    EXPECT_EQ(timesOf({ 0, 1, 2 }), (std::vector<double> { 1, 2, 3 }));
    // Two samples at the same time share one row.
    EXPECT_EQ(timesOf({ 0, 0, 1 }), (std::vector<double> { 1, 2 }));
    // Pauses beyond six hours are shortened, and everything after them moves up.
    std::string samples;
    // Sample 19 is followed by one at 30020, so the pause after second 20 would last 30000 s. It
    // is cut to six hours, 21600 s, and the next sample ends one second after that.
    for (int second = 0; second < 40; ++second)
        samples += sample(second < 20 ? second : second + 30000, "<hr>120</hr>");
    const std::vector<double> times = Loaded(workout(samples)).channel("elapsedtime");
    ASSERT_EQ(times.size(), 41u);
    EXPECT_EQ(times[20], 20 + 21600);
    EXPECT_EQ(times[21], 21 + 21600);
}

TEST(PWX, DistancesNeverFall)
{
    std::string samples;
    int second = 0;
    // The fall from 2000 to 1500 is held at 2 km. The step from 1500 to 2500 then counts in full,
    // which gives 3. The first distance stays 1 km and is not taken off.
    for (const int metres : { 1000, 2000, 1500, 2500 })
        samples += sample(second++, formatString("<dist>%d</dist><temp>100</temp>", metres));
    const Loaded ride(workout(samples));
    EXPECT_EQ(ride.channel("elapseddistance"), (std::vector<double> { 1, 2, 2, 3 }));
    // 100 degrees is not accepted as a temperature.
    EXPECT_TRUE(isMissingValue(ride.channel("temperature")[0]));
}

// 3 m a second, in steps of different lengths. Some programs write how far she was when a sample begins,
// others how far when it ends, and some write each distance in a sample of its own.
TEST(PWX, ADistanceStandsWhereItWasCounted)
{
    // The steps are 1, 1 and 10 s in turn: 0, 1, 2, 12, 13, 14, 24. With even steps and an even
    // speed one could not see whether a distance belongs to the beginning or the end of its
    // sample.
    std::vector<double> times;
    for (double time = 0; times.size() < 31; time += times.size() % 3 ? 1 : 10)
        times.push_back(time);
    // The loop below writes 30 samples, one less than there are times. Without the last one 29
    // rows are left to compare.
    const size_t rows = times.size() - 2; // and the last one, whose end no sample tells
    const std::string pulse = "<hr>120</hr>";
    const auto distance = [&](size_t row) { return formatStringLocale("<dist>%g</dist>", 3 * times[row]); };
    // Whichever way the file writes them, row n has to end up with the distance at its end. In the
    // first case each distance must therefore move by one sample; in the last one, samples with a
    // pulse lack a distance and get it from their neighbours.
    const std::pair<const char*, std::function<std::string(size_t)>> cases[] = {
        { "at the beginning", [&](size_t row) { return pulse + distance(row); } },
        { "at the end", [&](size_t row) { return pulse + distance(row + 1); } },
        { "alone", [&](size_t row) { return row % 2 ? distance(row) : pulse; } },
    };
    for (const auto& [what, valuesOf] : cases) {
        std::string samples = sample(0, pulse); // shares its row with the next one
        for (size_t row = 0; row + 1 < times.size(); ++row)
            samples += sample(times[row], valuesOf(row));
        const Loaded run(workout(samples));
        const auto ends = run.channel("elapsedtime"), distances = run.channel("elapseddistance");
        ASSERT_GE(ends.size(), rows) << what;
        for (size_t row = 0; row < rows; ++row)
            EXPECT_DOUBLE_EQ(distances[row], 0.003 * ends[row]) << what << " in row " << row;
        // Moving the distances must leave the pulse where it was.
        EXPECT_EQ(run.channel("heartrate")[rows - 1], 120) << what;
    }
}

// Equal lengths do not say at which end of a sample they were counted.
TEST(PWX, EqualLengthsOfASwimStayWhereTheyAre)
{
    // Each length is 25 m though the times differ, so the distances keep the samples they were
    // written in. The fifth one, whose end no sample tells, makes no row.
    std::string lengths;
    int metres = 0;
    for (const int start : { 0, 28, 46, 75, 96 })
        lengths += sample(start, formatString("<cad>30</cad><dist>%d</dist>", metres += 25));
    EXPECT_EQ(Loaded(workout(lengths)).channel("elapseddistance"),
        (std::vector<double> { 0.025, 0.05, 0.075, 0.1 }));
}

TEST(PWX, WithoutSamplesTheTotalsCount)
{
    struct Case {
        std::string elements;
        double duration, distance;
    };
    // Without a total for the workout the end of its segment counts: 60 + 600 = 660 s. Two samples
    // with nothing but times still tell a duration: the second begins at 2 and lasts 1 s, so 3.
    // Totals of 0 are taken as not told.
    const Case cases[] = {
        { "<summarydata><beginning>0</beginning><duration>3600</duration><dist>40000</dist></summarydata>",
            3600, 40 },
        { "<summarydata><duration>777600</duration></summarydata>", 777600, missingValue }, // nine days
        { "<summarydata><dist>40000</dist></summarydata>", missingValue, 40 },
        { "<segment><summarydata><beginning>60</beginning><duration>600</duration></summarydata></segment>",
            660, missingValue },
        { "<title>A plan</title>", missingValue, missingValue },
        { "<sample><timeoffset>1</timeoffset></sample><sample><timeoffset>2</timeoffset></sample>", 3,
            missingValue }, // nothing but the time
        { "<summarydata><duration>0</duration><dist>0</dist><work>0</work></summarydata>", missingValue,
            missingValue },
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.elements);
        Loaded ride(workout(test.elements));
        ASSERT_TRUE(ride.succeeded);
        // The first and the last of the four totals are expected to be missing in each case, also
        // where the file gives a work of 0.
        const PKWorkoutTotals totals { missingValue, test.duration, test.distance, missingValue };
        EXPECT_EQ(ride.document.completedTotals(), totals);
        PKMemoryWriter writer;
        ASSERT_TRUE(ride.document.exportPWX(writer));
        EXPECT_EQ(Loaded(writer.bytes()).document.completedTotals(), totals);
        // A summary is written just if there is a total to put in it, and a plan without totals
        // gets none.
        EXPECT_EQ(writer.bytes().find("summarydata") != std::string::npos, totals != PKWorkoutTotals());
    }
}

TEST(PWX, AWildBeginningLetsNoSampleLastForDays)
{
    // The beginning lies twenty days before the start, so the summary would end at 2000000 -
    // 1728000 = 272000 s. If the last sample were stretched to that end, it would last for more
    // than three days; it has to last one second.
    const std::string summary
        = "<summarydata><beginning>-1728000</beginning><duration>2000000</duration></summarydata>";
    const Loaded ride(workout(summary + sample(0, "<hr>120</hr>") + sample(1, "<hr>121</hr>")));
    EXPECT_EQ(ride.channel("elapsedtime"), (std::vector<double> { 1, 2 }));
}

TEST(PWX, TheTotalTellsADistanceThatNoSampleTells)
{
    // Samples that stay at 0 m tell no way, so the 3000 m of the summary are kept as 3 km. As soon
    // as they tell 9 m, the total gives way to them.
    const std::string summary = "<summarydata><duration>2</duration><dist>3000</dist></summarydata>";
    const auto distanceWith = [&](std::string_view values) {
        return Loaded(workout(summary + sample(0, values) + sample(1, values)))
            .document.completedTotals()
            .distance;
    };
    EXPECT_EQ(distanceWith("<hr>120</hr><dist>0</dist>"), 3);
    EXPECT_TRUE(isMissingValue(distanceWith("<hr>120</hr><dist>9</dist>")));
}

TEST(PWX, TextsOfOlderProgramsKeepTheirLetters)
{
    // F6 is the ö of ISO-8859-1 and no valid UTF-8 in this place, so the encoding named in the
    // head has to be followed.
    EXPECT_EQ(Loaded("<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>" + workout("<title>K\xF6ln</title>"))
                  .document.title(),
        "Köln");
}

TEST(PWX, SaysWhatIsWrong)
{
    EXPECT_EQ(Loaded("").error, "File is empty.");
    EXPECT_EQ(Loaded("<tcx/>").error, "Missing pwx root.");
    // A time that cannot be read makes the whole file fail; the ride is not loaded without a date.
    EXPECT_FALSE(Loaded("<pwx><workout><time>yesterday</time></workout></pwx>").succeeded);
}

// Either may come first.
TEST(PWX, APartWithoutSamplesHidesNothing)
{
    // The second pulse is nan. It must become a missing value, while its row stays.
    const std::string ridden
        = "<workout>" + sample(0, "<hr>100</hr>") + sample(1, "<hr>nan</hr>") + "</workout>";
    const std::string rest = "<workout><title>Rest</title></workout>";
    for (const std::string& parts : { ridden + rest, rest + ridden }) {
        const Loaded both("<pwx>" + parts + "</pwx>");
        ASSERT_TRUE(both.succeeded) << both.error;
        EXPECT_EQ(both.channel("heartrate"), (std::vector<double> { 100, missingValue }));
        // The samples tell the duration, so the part without any must not leave a total in its
        // place.
        EXPECT_TRUE(isMissingValue(both.document.completedTotals().duration));
    }
    // Two parts with samples are two workouts, and the file is refused with the words that TCX
    // files get.
    EXPECT_EQ(Loaded("<pwx>" + ridden + ridden + "</pwx>").error,
        "The file holds several workouts. Export each into a file of its own.");
}
