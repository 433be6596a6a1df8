/*
 * Follows a closed ride into the athlete's list and checks its metrics there. Then the threshold
 * changes after the file is deleted, so the new stress can only come from what the list holds.
 */
#include "support.h"

TEST_F(AthleteTest, AWorkoutIsInTheListWithTheLoadOfItsDay)
{
    const PKDateTime start(2020, 5, 1, 10, 30, 0);
    closeRide(start);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));

    // Asks the list anew each time, as an update may change the entry.
    const auto metrics = [&] { return athlete->findWorkoutByDateTime(start); };
    ASSERT_TRUE(metrics());
    const std::pair<std::string_view, double> expected[] = { { Metric::np, 250 }, { Metric::if_, 1 },
        { Metric::tss, 100 }, { Metric::work, 900000 }, { Metric::vi, 1 } };
    for (const auto& [metric, value] : expected)
        EXPECT_NEAR(metrics()->metricValue(metric), value, 1e-9 * value) << metric;

    // No workout is opened for a new threshold.
    std::string error;
    ASSERT_TRUE(PKApp::current()->deleteFile(store->path("Ann/" + metrics()->path), error)) << error;
    athlete->setDatedValue(200, AthleteSetting::sftp, start.date);
    athlete->startUpdateDocument();
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // 250 / 200 is an intensity of 1.25, and 100 * 1.25 * 1.25 is 156.25.
    EXPECT_NEAR(metrics()->metricValue(Metric::tss), 156.25, 1e-9);
}
