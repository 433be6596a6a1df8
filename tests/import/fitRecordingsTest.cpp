/*
 * Compares recordings from a folder outside the project with known figures, in two steps. The
 * decoder alone is checked first, by the number and times of its records and the number of laps.
 * Then the same bytes are loaded as a workout, whose channels must have the expected count of
 * valid values and the expected mean. Without the folder the test is skipped.
 */
#include "FitRecording.h"

#include "import/fit/FitDecoder.h"

#include <cmath>
#include <cstdlib>

// Recordings of real devices, which the project does not hold. What the decoder finds is compared with
// another decoder's figures, and what the workout holds with the same figures in its own units.

namespace {

// Mean and tolerance are in the workout's units, not the file's; count is the number of valid
// values, which may be below the number of records.
struct Channels {
    std::string_view channel;
    double mean;
    double tolerance;
    uint32_t count;
};

struct Recording {
    std::string_view name;
    int records;
    uint32_t first, last; // FIT times
    int laps;
    std::vector<Channels> channels;
};

} // namespace

TEST(FitRecordings, AgreeWithAnotherDecoder)
{
    // The variable is unset on most machines, and a null pointer must not reach the std::string
    // that builds the path.
    const char* folder = std::getenv("ZEQ_RECORDINGS");
    if (!folder)
        GTEST_SKIP() << "ZEQ_RECORDINGS names no folder";

    constexpr double ms = 0.001, kmh = 3.6;
    // Counts may differ from the records for a reason: 10686 records, of which 15 share a second
    // with another, leave 10671 values. Speeds are given in m/s and multiplied by 3.6, so their
    // tolerance is in km/h.
    const Recording recordings[] = {
        { "sample-activity-indoor-trainer", 2263, 689172859, 689175122, 5,
            { { "power", 201.424, ms, 2222 }, { "heartrate", 147.747, ms, 2263 },
                { "cadence", 80.878, ms, 2222 } } },
        // Fifteen of its records share their second with another one.
        { "garmin-edge-500-activity", 10686, 685890022, 685902713, 9,
            { { "heartrate", 162.848, ms, 10671 }, { "cadence", 70.1, 0.01, 10550 },
                { "speed", 8.670 * kmh, 0.05, 10671 } } },
        { "activity-small-fenix2-run", 2809, 808584308, 808587141, 4,
            { { "heartrate", 153.976, ms, 2808 }, { "verticaloscillation", 0.106136, 1e-6, 2795 },
                { "stancetime", 0.241625, 0.0005, 2684 } } },
        { "developer-types-sample", 3424, 853607207, 853610630, 1,
            { { "power", 218.730, ms, 3424 }, { "@form_power", 92.917, ms, 3424 },
                { "@leg_spring_stiffness", 14.323, ms, 3424 } } },
        // The first record stands at the start itself, where no step ends.
        { "garmin-fenix-5-walk", 17, 866125971, 866126017, 1, { { "heartrate", 75.625, ms, 16 } } },
        { "compressed-speed-distance", 755, 17217864, 17221744, 11,
            { { "speed", 2.722 * kmh, 0.005, 754 }, { "heartrate", 170.521, ms, 754 } } },
    };
    for (const Recording& recording : recordings) {
        SCOPED_TRACE(recording.name);
        const std::string path = std::string(folder) + '/' + std::string(recording.name) + ".fit";
        PKFileReader reader(path);
        std::string bytes;
        ASSERT_GT(reader.readAll(bytes), 0);

        std::vector<uint32_t> times;
        std::map<uint16_t, int> counts;
        FitDecoder decoder(bytes);
        // Times are kept in the order of the file, without sorting, so that the first and last
        // record can be compared below.
        EXPECT_TRUE(decoder.decode([&](const FitMessage& message) {
            ++counts[message.definition->message];
            if (message.definition->message == FitMessageNumber::record)
                times.push_back(message.timestamp);
            return true;
        })) << decoder.error();
        // Has to stop the test on a mismatch, since front() and back() need a vector that isn't
        // empty.
        ASSERT_EQ(times.size(), recording.records);
        EXPECT_EQ(times.front(), recording.first);
        EXPECT_EQ(times.back(), recording.last);
        EXPECT_EQ(counts[FitMessageNumber::lap], recording.laps);

        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, bytes, path));
        // A single lap spans the whole workout and is not expected as a range of its own, so one
        // lap in the file means none here.
        EXPECT_EQ(lapsOf(workout).size(), recording.laps == 1 ? 0 : recording.laps);
        for (const auto& [channel, mean, tolerance, count] : recording.channels) {
            const auto frame = workout.findDataFrame(channel);
            // Stops before the frame is used: a channel that wasn't found gives nothing to ask for
            // a vector.
            ASSERT_TRUE(frame) << channel;
            EXPECT_EQ(frame->findVector(channel)->countValid().valueAt(0), count) << channel;
            EXPECT_NEAR(frame->findVector(channel)->mean().valueAt(0), mean, tolerance) << channel;
        }
    }

    // Cut off by the device: what it holds counts.
    PKFileReader cut(std::string(folder) + "/activity-unexpected-eof.fit");
    // Only success is required here, as there are no figures to compare this recording with.
    PKWorkoutDocument workout;
    std::string error;
    EXPECT_TRUE(workout.loadDocument(cut, {}, error));
}
