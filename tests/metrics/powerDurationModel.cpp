/*
 * Draws mean-max points from power curves with known parameters and expects the fit to give those
 * parameters back. The same rider is also scaled, bent or cut short to provoke a refusal or a
 * limit. Other tests question a model directly, share fits between threads, or look up standards
 * by gender and level.
 */
#include "metrics/PKPowerDuration.h"

#include <gtest/gtest.h>

#include <thread>

namespace {
// Leaves pmax and tte unset: modelPower() does without them, and the fit has to find them.
PKPowerDuration strongAmateur()
{
    PKPowerDuration model;
    model.frc = 18746;
    model.tau1 = 16;
    model.ftp = 245;
    model.tau2 = 25;
    model.dmax = 2571;
    model.s = -28.63;
    return model;
}

// Offers a point for each second, but setMeanMaxPoint() keeps standard durations alone, so the fit
// sees a sparse curve. The scale multiplies the power and leaves the durations as they are.
PKPowerDuration pointsOf(const PKPowerDuration& model, int longest, double scale = 1)
{
    PKPowerDuration points;
    for (int seconds = 1; seconds <= longest; ++seconds)
        points.setMeanMaxPoint(seconds, scale * model.modelPower(seconds));
    return points;
}
} // namespace

TEST(PowerDurationModel, FitReturnsTheModelBehindThePoints)
{
    PKPowerDuration fit = pointsOf(strongAmateur(), 7200);
    ASSERT_TRUE(fit.fitModel());
    EXPECT_NEAR(fit.ftp, 245, 0.01);
    EXPECT_NEAR(fit.frc, 18746, 1);
    EXPECT_NEAR(fit.tau1, 16, 0.001);
    EXPECT_NEAR(fit.dmax, 2571, 0.1);
    EXPECT_NEAR(fit.s, -28.63, 0.001);
    // The peak is the curve at one second: 18746 * (1 - exp(-1/16)) = 1135.76 W, and 245 * (1 -
    // exp(-1/25)) adds 9.61 W.
    EXPECT_NEAR(fit.pmax, 1145.37, 0.005);
    // Here the curve is back at ftp: the decline, 28.63 * ln(3162 / 2571) = 5.92 W, has eaten up
    // what frc still adds, 18746 / 3162 = 5.93 W.
    EXPECT_NEAR(fit.tte, 3162, 1);
    EXPECT_NEAR(fit.modelPower(300), 307.49, 0.01);
    EXPECT_EQ(fit.tau2, 25);
    EXPECT_EQ(fit.tau2e, 0);
    EXPECT_EQ(fit.phenotype(), Phenotype::AllRounder);
}

TEST(PowerDurationModel, NothingIsMadeUpFromTooLittle)
{
    PKPowerDuration shortRides = pointsOf(strongAmateur(), 2455);
    // One second short of the standard duration 2456, so 2339 is the last point kept and the fit
    // refuses.
    EXPECT_EQ(shortRides.points().rbegin()->first, 2339u);
    EXPECT_FALSE(shortRides.fitModel());

    // Long efforts alone: the guesses would look like a rider with a threshold of 250 W.
    PKPowerDuration longRides;
    longRides.setMeanMaxPoint(2228, 200);
    longRides.setMeanMaxPoint(2339, 199);
    longRides.setMeanMaxPoint(2456, 198);
    EXPECT_FALSE(longRides.fitModel());
    EXPECT_EQ(longRides.tte, missingValue);

    PKPowerDuration motorcycle = pointsOf(strongAmateur(), 7200, 3);
    EXPECT_FALSE(motorcycle.fitModel());
    PKPowerDuration spike = strongAmateur(); // 3,408 W for a second
    spike.tau1 = 5;
    EXPECT_FALSE(pointsOf(spike, 7200).fitModel());
    PKPowerDuration standingStill = pointsOf(strongAmateur(), 7200, 0);
    EXPECT_FALSE(standingStill.fitModel());
}

TEST(PowerDurationModel, KeepsStandardDurationsOnly)
{
    PKPowerDuration model;
    for (double seconds : { 0.0, 0.4, -5.0, 40.0, 300.0, 1200.0, 373927.0, missingValue })
        model.setMeanMaxPoint(seconds, 1);
    EXPECT_TRUE(model.points().empty());
    // 29.6 is rounded to the standard 30, while 0.4 above was dropped; 373926 is still taken and
    // one second more is not.
    for (double seconds : { 29.6, 60.0, 2456.0, 373926.0 })
        model.setMeanMaxPoint(seconds, 1);
    EXPECT_EQ(model.points(), (PKPowerDuration::Points { { 30, 1 }, { 60, 1 }, { 2456, 1 }, { 373926, 1 } }));
}

TEST(PowerDurationModel, DeclineStartsBetweenHalfAnHourAndAnHour)
{
    PKPowerDuration early = strongAmateur();
    early.dmax = 1200;
    PKPowerDuration late = strongAmateur();
    late.dmax = 7000;
    for (auto& [rider, expected] : { std::pair(early, 1800.0), std::pair(late, 3600.0) }) {
        PKPowerDuration fit = pointsOf(rider, 20000);
        ASSERT_TRUE(fit.fitModel());
        // Exact equality, as these are the limits themselves: 1200 is raised to 1800 and 7000
        // lowered to 3600.
        EXPECT_EQ(fit.dmax, expected);
    }
}

// All out for a while, and two hours at an even power, beside which no decline can be found.
TEST(PowerDurationModel, ALongEvenRideTakesNothingFromTheModel)
{
    const PKPowerDuration rider = strongAmateur();
    for (const auto& [allOut, evenPower] : { std::pair(300.0, 200.0), std::pair(1200.0, 240.0) }) {
        PKPowerDuration fit;
        for (double seconds = 1; seconds <= 7200; ++seconds) {
            const double effort = std::min(seconds, allOut);
            // After the all-out part its work is spread over a longer time. 307.49 W for 300 s
            // falls to the even 200 W at about 461 s, and from there the curve is flat.
            fit.setMeanMaxPoint(seconds, std::max(evenPower, rider.modelPower(effort) * effort / seconds));
        }
        ASSERT_TRUE(fit.fitModel()) << evenPower;
        EXPECT_NEAR(fit.pmax, 1145, 30);
        EXPECT_NEAR(fit.frc, 18746, 3500);
        EXPECT_NEAR(fit.ftp, evenPower, 7);
    }
}

TEST(PowerDurationModel, APowerThatIsHeldForEverHasNoDuration)
{
    PKPowerDuration tireless = strongAmateur();
    // Without a decline the curve stays above 245 W, so no duration belongs to 200 W.
    tireless.s = 0;
    EXPECT_EQ(tireless.durationForPower(200), missingValue);
    EXPECT_NEAR(strongAmateur().durationForPower(307.485), 300, 1);
}

TEST(PowerDurationModel, PhenotypeFollowsTheShapeOfTheCurve)
{
    auto rider = [](double pmax, double frc, double ftp) {
        PKPowerDuration model;
        model.pmax = pmax;
        model.frc = frc;
        model.ftp = ftp;
        return model.phenotype();
    };
    EXPECT_EQ(rider(1145, 18746, 245), Phenotype::AllRounder);
    EXPECT_EQ(rider(1500, 22000, 280), Phenotype::Sprinter);
    EXPECT_EQ(rider(800, 12000, 280), Phenotype::TTer);
    EXPECT_EQ(rider(900, 27000, 280), Phenotype::Pursuiter);
    EXPECT_EQ(rider(missingValue, 18746, 245), Phenotype::None);
    EXPECT_EQ(rider(1145, 18746, 0), Phenotype::None);
}

TEST(PowerDurationModel, TheSamePointsAreFittedOnce)
{
    const PKPowerDuration::Points points = pointsOf(strongAmateur(), 7200).points();
    PKFittedPowerDuration fits[4];
    {
        // The threads join at the end of this block, so the fits are complete before they are
        // compared.
        std::jthread threads[4];
        for (int i = 0; i < 4; ++i)
            threads[i] = std::jthread([&, i] { fits[i] = fittedPowerDuration(points); });
    }
    ASSERT_TRUE(fits[0]);
    for (auto& fit : fits)
        EXPECT_EQ(fit, fits[0]);
    EXPECT_NE(fittedPowerDuration(pointsOf(strongAmateur(), 7200, 1.01).points()), fits[0]);
    EXPECT_FALSE(fittedPowerDuration({}));
    // Neither do the days of ten years push each other out.
    for (int day = 1; day < 3650; ++day)
        EXPECT_FALSE(fittedPowerDuration({ { 3000, day } }));
    EXPECT_EQ(fittedPowerDuration(points), fits[0]);
}

TEST(PowerDurationModel, StandardsGoByGenderAndLevel)
{
    const PKPowerDuration* moderate = standardPowerDuration("female", 3);
    ASSERT_TRUE(moderate);
    EXPECT_EQ(moderate->frc, 210.6);
    EXPECT_EQ(moderate->s, -0.431);
    EXPECT_EQ(moderate->pmax, missingValue);
    EXPECT_EQ(standardPowerDuration("male", 8)->ftp, 5.85);
    EXPECT_FALSE(standardPowerDuration("male", 9));
    EXPECT_FALSE(standardPowerDuration("male", 0));
    EXPECT_FALSE(standardPowerDuration("", 3));
}
