/*
 * Feeds short CSV and JSON texts to LoadedWorkout and checks the channels, ranges and errors that
 * come out. The JSON texts are mostly put together by channel() and json(), which set lists of
 * samples into a fixed frame. Channels are compared as whole vectors in most places, so the number
 * of rows and the place of a missing value count as much as the numbers. The tests share no state.
 */
#include "import/LoadedWorkout.h"

namespace {

using Values = std::vector<double>;

std::string json(std::string_view channels, std::string_view laps = "")
{
    return formatString(
        R"({"startTime":"2018-04-27T10:00:00","workoutId":77,"detaildata":{"flatSamples":{"channels":[%s]},)"
        R"("lapsStats":[%s]}})",
        channels, laps);
}

// Samples get one decimal, so 30 is written as 30.0. A test that needs null or a whole number in
// the text has to write the array itself.
std::string channel(std::string_view name, const Values& samples)
{
    std::string text;
    for (const double sample : samples)
        text += formatStringLocale("%s%.1f", text.empty() ? "" : ",", sample);
    return formatString(R"({"name":"%s","samples":[%s]})", name, text);
}

} // namespace

TEST(LoadCSV, ColumnsByTheirNames)
{
    // Half a minute becomes 30 s. The quoted cell reads 1"2 once its doubled quote is undone, and
    // the number at its front, 1, is what counts.
    const LoadedWorkout ride(
        "Minutes,Watts,My Field,id,power,mi\r\n0.5,200,\"1\"\"2\",9,1,1\r\n1,,7\r\n", "csv");
    ASSERT_TRUE(ride.succeeded) << ride.error;
    EXPECT_EQ(ride.channel("elapsedtime"), (Values { 30, 60 }));
    EXPECT_EQ(ride.channel("power"), (Values { 200, 0 })); // the second "power" does not count
    EXPECT_EQ(ride.channel("@my field"), (Values { 1, 7 }));
    // One mile is 1.60934 km. A cell that is there but empty gives 0, as in Watts, while a cell
    // that the line does not reach is missing.
    EXPECT_EQ(ride.channel("elapseddistance"), (Values { 1.60934, missingValue })); // the line was too short
    EXPECT_TRUE(ride.channel("@id").empty());
    // A spreadsheet of Windows, and one of today.
    for (const char* header : { "H\xF6he", "Höhe" })
        EXPECT_EQ(
            LoadedWorkout(formatString("%s,seconds\n5,1\n", header), "csv").channel("@höhe"), Values { 5 });
}

TEST(LoadCSV, TabsAndOrder)
{
    // The last line has an empty time, which counts as 0, and so it moves to the front: the heart
    // rates come out as 130, missing, 120.
    const LoadedWorkout ride("seconds\twatts\thrate\n2\t220\t120\n1\t210\n\t\t130\n", "csv");
    EXPECT_EQ(ride.channel("elapsedtime"), (Values { 0, 1, 2 }));
    EXPECT_EQ(ride.channel("heartrate"), (Values { 130, missingValue, 120 }));
    EXPECT_EQ(LoadedWorkout("watts\n1\n", "csv").error, "Unable to determine delimiter.");
    EXPECT_EQ(LoadedWorkout("secs,watts\n1,200\n", "csv").error,
        "No column tells the time: the first line names neither Seconds nor Minutes.");
    // No text at all is a success, unlike a text whose first line has no delimiter.
    EXPECT_TRUE(LoadedWorkout("", "csv").succeeded);
}

TEST(LoadCSV, WhatIsNoNumber)
{
    // No number gives 0, and a number may have a unit behind it. What is not finite is missing,
    // and so is 1e308, though a double can hold it.
    const std::pair<const char*, double> cases[]
        = { { "", 0 }, { "n/a", 0 }, { " 7 W", 7 }, { "0", 0 }, { "NaN", missingValue },
              { "-inf", missingValue }, { "1e308", missingValue }, { "1e999", missingValue } };
    for (const auto& [cell, stored] : cases)
        EXPECT_EQ(
            LoadedWorkout(formatString("\xEF\xBB\xBFwatts,seconds\n%s,1", cell), "csv").channel("power"),
            Values { stored })
            << cell;
}

TEST(LoadCSV, NoMoreColumnsThanAnybodyNeeds)
{
    std::string header = "seconds", line = "1";
    for (int column = 0; column < 5000; ++column) {
        header += formatString(",c%d", column);
        line += ",5";
    }
    // The text has 5001 columns, of which 1000 channels are kept without an error.
    const LoadedWorkout wide(header + '\n' + line, "csv");
    ASSERT_TRUE(wide.succeeded);
    EXPECT_EQ(wide.document.allChannelNames().size(), 1000u);
}

TEST(LoadJSON, PausesDistancesAndLaps)
{
    Values times, power, metres;
    for (int second = 0; second <= 40; ++second) {
        // Sample 20 lies at 20 s and sample 21 at 621 s, which makes a pause of ten minutes.
        times.push_back(second < 21 ? second * 1000 : (second + 600) * 1000);
        power.push_back(second);
        metres.push_back(second < 30 ? second * 10 : second * 10 - 100); // began again
    }
    const LoadedWorkout ride(
        json(channel("MillisecondOffset", times) + ',' + channel("Power", power) + ','
                + channel("distance", metres),
            R"({"name":"Lap 1","begin":0.0,"end":20000.0},{"name":"Rest","begin":20000.0,"end":9e9})"),
        "json");
    ASSERT_TRUE(ride.succeeded);
    EXPECT_EQ(ride.document.serviceWorkoutId(), 77);
    const Values elapsed = ride.channel("elapsedtime");
    ASSERT_EQ(elapsed.size(), 41u); // 1..20, the row before the pause ends, 621..640
    EXPECT_EQ(elapsed[20], 620);
    EXPECT_TRUE(isMissingValue(ride.channel("power")[20]));
    EXPECT_EQ(ride.channel("power")[21], 21);
    const Values distances = ride.channel("elapseddistance");
    EXPECT_TRUE(std::is_sorted(distances.begin(), distances.end()));
    // The distance rises to 290 m, falls to 200 m and ends at 300 m. The fall adds nothing, so 290
    // + 100 = 390 m are left.
    EXPECT_DOUBLE_EQ(distances.back(), 0.39);
    const auto rest = ride.document.findRange("range14");
    ASSERT_TRUE(rest);
    // The lap claims to end at 9e9 ms and is cut at the last row.
    EXPECT_EQ(rest->start() + rest->length(), 640);
    EXPECT_FALSE(rest->hasTag("\tdevice"));
}

TEST(LoadJSON, TheWayGoesOnBetweenTwoDistances)
{
    // The two nulls lie at thirds of the way from 10 m to 40 m, hence 20 m and 30 m.
    const std::string distances = R"({"name":"Distance","samples":[10.0,null,null,40.0]})";
    EXPECT_EQ(LoadedWorkout(
                  json(channel("MillisecondOffset", { 1000, 2000, 3000, 4000 }) + ',' + distances), "json")
                  .channel("elapseddistance"),
        (Values { 0.01, 0.02, 0.03, 0.04 }));
}

TEST(LoadJSON, WholeNumbersNeedNoFraction)
{
    const LoadedWorkout ride(json(R"({"name":"MillisecondOffset","samples":[1000,2000,3000]},)"
                                  R"({"name":"Power","samples":[150,0,151.0]})",
                                 R"({"name":"Lap 1","begin":1000,"end":3000})"),
        "json");
    EXPECT_EQ(ride.channel("elapsedtime"), (Values { 1, 2, 3 }));
    EXPECT_EQ(ride.channel("power"), (Values { 150, 0, 151 }));
    const auto lap = ride.document.findRange("range13");
    ASSERT_TRUE(lap);
    EXPECT_EQ(lap->length(), 2);
}

TEST(LoadJSON, WithoutSamples)
{
    const LoadedWorkout plan(R"({"workoutDay":"2018-04-27T00:00:00"})", "json");
    ASSERT_TRUE(plan.succeeded);
    EXPECT_EQ(plan.document.startDateTime().date.isoString(), "2018-04-27");
    EXPECT_EQ(plan.document.serviceWorkoutId(), 0);
    // A text without samples will do, but one that breaks off is refused.
    EXPECT_FALSE(LoadedWorkout("{", "json").succeeded);
}
