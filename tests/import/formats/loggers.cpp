/*
 * Loads the binary logs of two kinds of bike computers through LoadedWorkout, "srm" and "log", and
 * checks times, channels, markers and refusals. The bytes come from srmFile and factorFile;
 * several tests then change single bytes at fixed offsets, so those offsets must match what the
 * two functions write.
 */
#include "import/LoadedWorkout.h"
#include "import/loggerFiles.h"

TEST(LoadSRM, BlocksMarkersAndComment)
{
    // Ten hours in hundredths of a second, the unit of the block times: 60000 more is ten minutes.
    const uint32_t morning = 10 * 360000;
    // Markers count records from 1 and include their last one. There are 300 + 0 + 100 records, so
    // the marker up to 401 goes beyond the end, and the block without records must do no harm.
    std::string bytes = srmFile({ { "Warm \xF8up", 1, 10 }, { "", 301, 400 }, { "Until the break", 201, 300 },
                                    { "To the end", 351, 401 } },
        { { morning, 300 }, { morning + 40000, 0 }, { morning + 60000, 100 } }, "Windy");
    bytes[15] = char(255); // the comment claims to be longer than its field
    const LoadedWorkout ride(bytes, "srm");
    ASSERT_TRUE(ride.succeeded) << ride.error;
    EXPECT_EQ(ride.document.startDateTime().isoString(), "2020-01-31T10:00:00");
    const std::vector<double> times = ride.channel("elapsedtime");
    ASSERT_EQ(times.size(), 401u);
    // Row 300 is added for the pause, hence 401 rows for 400 records.
    EXPECT_EQ(times[300], 600); // the second block begins ten minutes after the first
    EXPECT_EQ(times[301], 601);
    EXPECT_TRUE(isMissingValue(ride.channel("elapseddistance")[300]));
    EXPECT_TRUE(isMissingValue(ride.channel("speed")[300]));
    // A hundred seconds at 36 km/h, or 10 m/s, make 1 km.
    EXPECT_DOUBLE_EQ(ride.channel("elapseddistance")[99], 1);
    EXPECT_EQ(ride.channel("speed")[0], 36);
    EXPECT_EQ(ride.channel("temperature")[0], -5);
    ASSERT_EQ(ride.document.notes().size(), 1u);
    EXPECT_EQ(ride.document.notes()[0].text(), "Windy");

    const auto warmUp = ride.document.findRange("range13");
    const auto last = ride.document.findRange("range14");
    ASSERT_TRUE(warmUp && last);
    // The byte F8 is a degree sign here, so the text is not read as Latin-1.
    EXPECT_EQ(warmUp->displayName(), "Warm \u00B0up");
    EXPECT_EQ(warmUp->length(), 10);
    EXPECT_EQ(last->displayName(), "Marker 2");
    EXPECT_EQ(last->start() + last->length(), 700); // it ends with the last record
    EXPECT_EQ(ride.document.findRange("range15")->length(), 100);
    ASSERT_TRUE(ride.document.findRange("range16"));
    // Cut at the last record: 351 to 400 are 50.
    EXPECT_EQ(ride.document.findRange("range16")->length(), 50);
}

TEST(LoadSRM, RefusesWhatItCannotRead)
{
    std::string noInterval = srmFile({}, { { 0, 10 } });
    noInterval[9] = 0;
    for (const std::string& bytes : { std::string("SRM6"), noInterval }) {
        const LoadedWorkout ride(bytes, "srm");
        EXPECT_FALSE(ride.succeeded);
        EXPECT_EQ(ride.error, "Contents of file not recognized.");
    }
}

TEST(LoadFactorLog, ThreeRates)
{
    // The distance counter has 16 bits and passes its end between the two records: 65536 - 65000 +
    // 200 = 736 cm, which is 0.00736 km.
    const LoadedWorkout ride(factorFile({ 65000, 200 }), "log");
    ASSERT_TRUE(ride.succeeded) << ride.error;
    EXPECT_EQ(ride.document.startDateTime().isoString(), "2018-04-27T10:30:05");
    EXPECT_EQ(ride.document.frames()->frames().size(), 3u);
    const auto torque = ride.document.findDataFrame("torqueleft");
    ASSERT_TRUE(torque);
    const std::vector<double> times = torque->findVector("elapsedtime")->values();
    // Two records of 200 torque samples each, so the samples lie 0.005 s apart.
    ASSERT_EQ(times.size(), 400u);
    EXPECT_DOUBLE_EQ(times[1], 1.005);
    EXPECT_DOUBLE_EQ(times[200], 2);
    EXPECT_DOUBLE_EQ(ride.channel("elapseddistance")[1], 0.00736); // the counter began again
    EXPECT_DOUBLE_EQ(ride.channel("latitude")[0], 47.4);
    EXPECT_DOUBLE_EQ(ride.channel("longitude")[0], -8.5);
    EXPECT_DOUBLE_EQ(ride.channel("balance")[0], 0.52);
    EXPECT_EQ(ride.channel("elevation")[0], 500);
}

TEST(LoadFactorLog, StopsAtADamagedRecord)
{
    std::string bytes = factorFile({ 1, 2, 3 });
    // Records of 2209 bytes follow a header of 32. One changed bit in the second ends the reading,
    // and the intact third is not used either.
    bytes[32 + 2209 + 100] ^= 1;
    EXPECT_EQ(LoadedWorkout(bytes, "log").channel("power").size(), 1u);
    EXPECT_EQ(LoadedWorkout("hello", "log").error, "Contents of file not recognized.");
}

// The logger's clock trembles, so the last samples of a second may come after the first ones of the next.
TEST(LoadFactorLog, SamplesStandInTheOrderOfTheirTime)
{
    std::string bytes = factorFile({ 1, 2 });
    std::string second = bytes.substr(32 + 2209);
    put<uint32_t>(second, 4, 5950);
    put<uint16_t>(second, 8, 32768 + 7);
    // The record has to be sealed after the changes, or it would count as damaged.
    seal(second);
    bytes.replace(32 + 2209, second.size(), second);
    const LoadedWorkout ride(bytes, "log");
    const auto frame = ride.document.findDataFrame("torqueleft");
    ASSERT_TRUE(frame);
    const std::vector<double> times = frame->findVector("elapsedtime")->values();
    EXPECT_TRUE(std::is_sorted(times.begin(), times.end()));
    // 1.95 s is also the time of sample 190, so the one that was moved comes right behind it.
    EXPECT_EQ(times[191], 1.95);
    EXPECT_EQ(frame->findVector("torqueleft")->valueAt(191), 7); // it moved along with its time
}
