/*
 * Puts small PWX texts together, loads them through the importer and checks the channels, totals,
 * ranges and errors that come out. The helpers nest: sample() makes one element, workout() wraps
 * elements in a root with a fixed start time, and timesOf() goes from bare offsets to the elapsed
 * times. The first test also exports what it has loaded and loads that again, so reader and writer
 * are held against each other.
 */
#include "LoadedWorkout.h"

#include "core/PKWriter.h"

namespace {

struct Loaded : LoadedWorkout {
    explicit Loaded(const std::string& text)
        : LoadedWorkout(text, "pwx")
    {
    }
};

std::string sample(double time, std::string_view values)
{
    return formatStringLocale("<sample><timeoffset>%g</timeoffset>%s</sample>", time, values);
}

std::string workout(std::string_view elements)
{
    return formatString("<pwx><workout><time>2017-05-01T07:30:00Z</time>%s</workout></pwx>", elements);
}

// The heart rate is the same in each sample, so only the offsets can make a difference to the
// result.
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
    std::string samples;
    // Leaves out the seconds 20 to 99, which makes 40 samples with a pause between them.
    for (int second = 0; second < 120; ++second)
        if (second < 20 || second >= 100)
            samples += sample(second,
                formatString("<pwr>%d</pwr><pwrright>%d</pwrright><torque_effectiveness_left>80</"
                             "torque_effectiveness_left>"
                             "<stance_time>0.25</stance_time>",
                    200 + second, 100 + second / 2));
    const Loaded ride(
        workout("<sportType>bike</sportType><title> Morning </title><segment><name/><summarydata>"
                "<beginning>5</beginning><duration>10</duration></summarydata></segment>"
            + samples));
    ASSERT_TRUE(ride.succeeded) << ride.error;
    EXPECT_EQ(ride.document.title(), "Morning");
    EXPECT_EQ(ride.document.startDateTime().isoString(), "2017-05-01T07:30:00");
    const std::vector<double> times = ride.channel("elapsedtime");
    // One row more than the 40 samples: the pause has a row of its own at index 20.
    ASSERT_EQ(times.size(), 41u);
    // A row bears the time at which its sample ends: the one written at 19 holds until 20. The row
    // of the pause ends at 100, where the samples go on, and has no power.
    EXPECT_EQ(times[19], 20);
    EXPECT_EQ(times[20], 100); // the pause
    EXPECT_TRUE(isMissingValue(ride.channel("power")[20]));
    EXPECT_DOUBLE_EQ(ride.channel("effectivenessleft")[0], 0.8);
    EXPECT_DOUBLE_EQ(ride.channel("stancetime")[0], 0.25);
    // The name of the segment is empty, so the range gets a numbered one.
    ASSERT_TRUE(ride.document.findRange("range13"));
    EXPECT_EQ(ride.document.findRange("range13")->displayName(), "Lap 1");

    PKMemoryWriter writer;
    ASSERT_TRUE(ride.document.exportPWX(writer));
    const Loaded again(writer.bytes());
    ASSERT_TRUE(again.succeeded) << again.error;
    EXPECT_EQ(again.document.sportType(), ride.document.sportType());
    for (const std::string_view channel :
        { "elapsedtime", "power", "balance", "effectivenessleft", "stancetime" })
        EXPECT_EQ(again.channel(channel), ride.channel(channel)) << channel;
}

TEST(PWX, SamplesHoldUntilTheNextOne)
{
    EXPECT_EQ(timesOf({ 0, 1, 2 }), (std::vector<double> { 1, 2, 3 }));
    // Two samples at the same offset make one row, not a row that lasts no time.
    EXPECT_EQ(timesOf({ 0, 0, 1 }), (std::vector<double> { 1, 2 }));
    // Pauses beyond six hours are shortened, and everything after them moves up.
    std::string samples;
    for (int second = 0; second < 40; ++second)
        samples += sample(second < 20 ? second : second + 30000, "<hr>120</hr>");
    // The pause lasts from 20 to 30020. It is cut to 21600 seconds, so its row ends at 21620 and
    // the next sample at 21621.
    const std::vector<double> times = Loaded(workout(samples)).channel("elapsedtime");
    ASSERT_EQ(times.size(), 41u);
    EXPECT_EQ(times[20], 20 + 21600);
    EXPECT_EQ(times[21], 21 + 21600);
}

TEST(PWX, DistancesNeverFall)
{
    std::string samples;
    int second = 0;
    for (const int metres : { 1000, 2000, 1500, 2500 })
        samples += sample(second++, formatString("<dist>%d</dist><temp>100</temp>", metres));
    const Loaded ride(workout(samples));
    // In kilometres. The fall from 2000 to 1500 adds nothing, and the count goes on from there:
    // the next 1000 metres make 3 out of 2, not 2.5.
    EXPECT_EQ(ride.channel("elapseddistance"), (std::vector<double> { 1, 2, 2, 3 }));
    EXPECT_TRUE(isMissingValue(ride.channel("temperature")[0]));
}

TEST(PWX, WithoutSamplesTheTotalsCount)
{
    const Loaded ride(workout("<summarydata><beginning>0</beginning><duration>3600</duration><dist>40000</"
                              "dist><work>900</work></summarydata>"));
    ASSERT_TRUE(ride.succeeded);
    EXPECT_EQ(ride.document.completedTotals().duration, 3600);
    EXPECT_EQ(ride.document.completedTotals().distance, 40);
}

TEST(PWX, SaysWhatIsWrong)
{
    EXPECT_EQ(Loaded("").error, "File is empty.");
    EXPECT_EQ(Loaded("<tcx/>").error, "Missing pwx root.");
    // A time that can't be read fails the import. One that is left out does not, as the workouts
    // below show.
    EXPECT_FALSE(Loaded("<pwx><workout><time>yesterday</time></workout></pwx>").succeeded);
    // Two workouts, the second one without samples.
    EXPECT_TRUE(Loaded("<pwx><workout>" + sample(0, "<hr>100</hr>") + sample(1, "<hr>100</hr>")
        + "</workout><workout><title>Rest</title></workout></pwx>")
                    .succeeded);
}
