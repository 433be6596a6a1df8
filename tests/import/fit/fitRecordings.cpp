/*
 * Compares recordings from a folder outside the project with figures that another decoder found in
 * them. Each file is read once and its bytes take two paths: through the bare decoder, to check
 * counts, times and means of the raw fields, and through the loader, to check the channels made
 * from them. Without the environment variable that names the folder the test is skipped.
 */
#include "import/FitRecording.h"

#include "import/fit/codec/FitDecoder.h"

#include <cmath>
#include <cstdlib>
#include <numeric>

// Recordings of real devices, which the project does not hold, and what another decoder finds in their
// messages.

namespace {

// The mean is in the unit of the field, and the factor turns it into the channel's: 8.670 m/s
// times 3.6 is 31.212 km/h. An empty field name means that just the channel is compared.
struct Figure {
    std::string_view field; // of the profile, or of an app
    double mean;
    int count; // of valid values
    std::string_view channel;
    double factor = 1; // from the unit of the field to that of the channel
};

// The name is without folder and extension. The map goes from message number to count and may be
// left empty: kinds that are not listed are not checked.
struct Recording {
    std::string_view name;
    int records;
    uint32_t first, last; // FIT times
    std::map<uint16_t, int> messages;
    std::vector<Figure> figures;
};

// The first time starts at noFitTime, so that the minimum can replace it with the time of a
// record. A file without records keeps that value in both times.
struct Found {
    int records = 0;
    uint32_t first = noFitTime;
    uint32_t last = noFitTime;
    std::map<uint16_t, int> messages;
    std::map<std::string, std::vector<double>, std::less<>> values;
};

// Tallies messages of every kind, but takes times and values from records alone. It does not stop
// at damage: the failed expectation is noted and what was found so far is returned.
Found decode(std::string_view bytes)
{
    Found found;
    FitDecoder decoder(bytes);
    const bool isDecoded = decoder.decode([&](const FitMessage& message) {
        const FitDefinition& definition = *message.definition;
        ++found.messages[definition.message];
        if (definition.message != FitMessageNumber::record)
            return true;
        ++found.records;
        // The earliest time is searched for, while the last one is simply that of the latest
        // record in the order of the file.
        found.first = std::min(found.first, message.timestamp);
        found.last = message.timestamp;
        // Fields of the profile and of apps go into one map by name, so fields with equal names
        // share a list. Missing values, which are NaN here, and fields that neither source names
        // are left out, otherwise the counts and means would be off.
        for (const auto* fields : { &definition.fields, &definition.developerFields })
            for (const FitField& field : *fields)
                if (const double value = message.value(field);
                    !std::isnan(value) && (field.profile || field.description))
                    found.values[std::string(field.profile ? field.profile->name : field.description->name)]
                        .push_back(value);
        return true;
    });
    EXPECT_TRUE(isDecoded) << decoder.error();
    return found;
}

// Without values this is 0 / 0, NaN, which fails the comparison instead of passing unnoticed. The
// 0.0 matters: starting from a whole 0 would cut off the fraction at each step.
double meanOf(const std::vector<double>& values)
{
    return std::accumulate(values.begin(), values.end(), 0.0) / double(values.size());
}

} // namespace

TEST(FitRecordings, AgreeWithAnotherDecoder)
{
    using namespace FitMessageNumber;
    const char* folder = std::getenv("ZEQ_RECORDINGS");
    if (!folder)
        GTEST_SKIP() << "ZEQ_RECORDINGS names no folder";

    constexpr double kilometresPerHour = 3.6, thousandths = 0.001;
    // Counts may be below the number of records, because a record can lack a sensor: the first
    // file has 2263 records but 2222 values of power.
    const Recording recordings[] = {
        { "sample-activity-indoor-trainer", 2263, 689172859, 689175122, { { lap, 5 } },
            { { "power", 201.424, 2222, "power" }, { "heart_rate", 147.747, 2263, "heartrate" },
                { "cadence", 80.878, 2222, "cadence" } } },
        { "garmin-edge-500-activity", 10686, 685890022, 685902713, { { lap, 9 }, { event, 98 } },
            { { "heart_rate", 162.848, 10686, "heartrate" }, { "cadence", 70.100, 10565, "cadence" },
                { "speed", 8.670, 10686, "speed", kilometresPerHour } } },
        { "activity-small-fenix2-run", 2809, 808584308, 808587141, { { lap, 4 } },
            { { "heart_rate", 153.976, 2808, "heartrate" },
                { "vertical_oscillation", 106.136, 2795, "verticaloscillation", thousandths },
                { "stance_time", 241.625, 2684, "stancetime", thousandths } } },
        { "developer-types-sample", 3424, 853607207, 853610630, {},
            { { "power", 218.730, 3424, "power" }, { "Form Power", 92.917, 3424, "@form_power" },
                { "Leg Spring Stiffness", 14.323, 3424, "@leg_spring_stiffness" } } },
        { "garmin-fenix-5-walk", 17, 866125971, 866126017, { { hrv, 49 } },
            { { "heart_rate", 75.353, 17, "heartrate" } } },
        { "compressed-speed-distance", 755, 17217864, 17221744, { { lap, 11 } },
            { { "heart_rate", 170.521, 754, "heartrate" }, { "", 2.722, 754, "speed", kilometresPerHour } } },
    };
    for (const Recording& recording : recordings) {
        SCOPED_TRACE(recording.name);
        const std::string path = std::string(folder) + '/' + std::string(recording.name) + ".fit";
        PKFileReader reader(path);
        std::string bytes;
        ASSERT_GT(reader.readAll(bytes), 0);
        // Not const, because looking up with brackets inserts what is absent: a message that did
        // not occur counts as 0 and fails the comparison.
        Found found = decode(bytes);
        EXPECT_EQ(found.records, recording.records);
        EXPECT_EQ(found.first, recording.first);
        EXPECT_EQ(found.last, recording.last);
        for (const auto& [message, count] : recording.messages)
            EXPECT_EQ(found.messages[message], count) << message;

        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, bytes, path));
        for (const Figure& figure : recording.figures) {
            SCOPED_TRACE(figure.channel);
            if (!figure.field.empty()) {
                const auto& values = found.values[std::string(figure.field)];
                EXPECT_EQ(values.size(), figure.count);
                // The figures are rounded to three places and so can be off by 0.0005. The
                // tolerance is just above that.
                EXPECT_NEAR(meanOf(values), figure.mean, 0.0006);
            }
            // Records of the same second share a row. Those that a device wrote in a pause, where it stood
            // still, have none.
            const auto frame = workout.findDataFrame(figure.channel);
            ASSERT_TRUE(frame);
            const PKVector& channel = *frame->findVector(figure.channel);
            // The merged and dropped records may cost up to 65 values. A channel with more values
            // than the field passes as well.
            EXPECT_LE(figure.count - channel.countValid().valueAt(0), 65);
            const double expected = figure.mean * figure.factor;
            // Half a percent covers the rows that were merged, dropped or added: for a mean power
            // of 201.424 that is about one watt.
            EXPECT_NEAR(channel.mean().valueAt(0), expected, expected * 0.005);
        }
    }

    // Its last bytes are missing.
    PKFileReader cut(std::string(folder) + "/activity-unexpected-eof.fit");
    PKWorkoutDocument workout;
    std::string error;
    // The missing end must not cost the ride: loading succeeds, and the 14 seconds before the cut
    // are there.
    EXPECT_TRUE(workout.loadDocument(cut, {}, error));
    EXPECT_EQ(valuesOf(workout, Channel::elapsedtime), wholeSeconds(1, 14));
}
