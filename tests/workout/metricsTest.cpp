/*
 * Checks the metrics of a made-up hour at steady power, heart rate and speed, for which the
 * expected values can be worked out by hand.
 */
#include "support.h"

TEST(WorkoutMetrics, AnHourAtThreshold)
{
    DatedAthlete athlete;
    athlete.values["sftp"] = 250;
    PKWorkoutDocument workout;
    athlete.addChildDocument(workout);
    workout.setSportType(Sport::roadBike);
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, std::vector<double>(3600, 250) },
        { Channel::heartrate, std::vector<double>(3600, 125) },
        { Channel::speed, std::vector<double>(3600, 36) } })));
    workout.updateDocument(nullptr);

    // At the threshold of 250 W, the intensity is 250 / 250 = 1. The work is 250 W * 3600 s =
    // 900000 J, and ef is 250 / 125 = 2. The frame has no elevation, so climbing has no value.
    const std::pair<std::string_view, double> cases[] = {
        { Metric::np, 250 },
        { Metric::if_, 1 },
        { Metric::tss, 100 },
        { Metric::work, 900000 },
        { Metric::vi, 1 },
        { Metric::ef, 2 },
        { Metric::duration, 3600 },
        { Metric::elapsedduration, 3600 },
        { Metric::movingduration, 3600 },
        { Metric::pedalingduration, 3600 },
        { Metric::distance, 36 },
        { Metric::pwhr, 0 },
        { Metric::climbing, missingValue },
        { "power:avg", 250 },
    };
    const auto all = workout.entireRange();
    for (const auto& [metric, expected] : cases)
        EXPECT_DOUBLE_EQ(all->metricValue(metric), expected) << metric;
}
