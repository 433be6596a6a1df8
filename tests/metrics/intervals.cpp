/*
 * Checks how intervals are found in a power series, first as a whole through the expression
 * findintervals and then in its two steps, findEdges and buildIntervals. The fixture supplies an
 * athlete with a known power model and a workout attached to her, from which the training levels
 * are derived. Synthetic rides with known starts and ends make the expected positions plain
 * arithmetic.
 */
#include "metrics/intervals.h"
#include "core/objects/PKThread.h"
#include "metrics/levelSupport.h"
#include "metrics/PKTrainingLevelCalculatorBase.h"

#include <numeric>
#include <random>

namespace {
// 15 minutes easy, three times ten minutes at 260 W with five between them, ten minutes easy.
std::vector<double> intervalTraining(double noise = 0)
{
    // The seed is fixed, but the standard leaves the algorithm of normal_distribution to the
    // library, so noisy values may differ between platforms.
    std::mt19937 random(1);
    std::normal_distribution<double> deviation;
    std::vector<double> power;
    for (auto [seconds, watts] : { std::pair(900, 120), { 600, 260 }, { 300, 120 }, { 600, 260 },
             { 300, 120 }, { 600, 260 }, { 600, 120 } })
        for (int i = 0; i < seconds; ++i)
            power.push_back(watts + noise * deviation(random));
    return power;
}

class FindIntervals : public testing::Test {
protected:
    // Raises the FTP of the model from 245 to 250, so that the efforts of 260 W lie just above it.
    FindIntervals() { athlete.model.ftp = 250; }

    PKExpressionValue find(
        const std::vector<double>& power, const PKRangeItemBase* range = nullptr, PKThread* thread = nullptr)
    {
        // A new parser for each call keeps series and errors apart. The thread may be null, and a
        // null range takes the whole workout.
        SeriesParser parser(thread);
        std::vector<double> seconds(power.size());
        std::iota(seconds.begin(), seconds.end(), 1);
        parser.give("power", power, UnitsKey::watts, seconds);
        return parser.evaluate("findintervals(power)", &workout, range);
    }

    // The workout attaches itself to the athlete when constructed and detaches when destroyed, so
    // the athlete has to be declared first and thereby outlive it.
    LeveledAthlete athlete;
    LeveledWorkout workout { athlete };
};
} // namespace

TEST_F(FindIntervals, EachEffortOfATraining)
{
    for (double noise : { 0, 30 }) {
        const auto steps = find(intervalTraining(noise));
        const std::vector<double> x = numbers(steps, "x");
        const std::vector<double> y = numbers(steps);
        const std::vector<std::string> links = texts(steps, "link");
        ASSERT_EQ(x.size(), 9u) << noise;
        // Each effort takes three points: a missing one that breaks the line, its start and its
        // end. Gaps 0, 3 and 6 give starts at 900, 1800 and 2700 s. The tolerance is 0 without
        // noise and 3 with a noise of 30.
        for (int gap : { 0, 3, 6 }) {
            const double start = 900 + 300 * gap;
            EXPECT_EQ(y[gap], missingValue);
            EXPECT_NEAR(x[gap + 1], start, noise / 10) << noise;
            EXPECT_NEAR(x[gap + 2], start + 600, noise / 10) << noise;
            EXPECT_NEAR(y[gap + 2], 260, noise / 10) << noise;
            // The link ends with the start and the length, not the end, in seconds with six
            // decimals.
            const std::string place = formatStringLocale("\t%.6f\t%.6f", x[gap + 1], x[gap + 2] - x[gap + 1]);
            EXPECT_TRUE(links[gap + 2].ends_with("\tFTP" + place)) << links[gap + 2];
        }
    }
}

TEST_F(FindIntervals, InAPartOfTheWorkout)
{
    // The part runs from 1000 to 2000 s. The first effort is cut to 1000 to 1500, and the 200 s of
    // the second that fall into the part make no interval.
    const TestRange part(1000, 1000);
    expectNumbers(numbers(find(intervalTraining(), &part), "x"), { 1000, 1000, 1500 }, "x");
}

TEST_F(FindIntervals, NothingIsMadeUp)
{
    PKThread thread;
    thread.requestQuit();
    EXPECT_FALSE(find(intervalTraining(), nullptr, &thread));
    // Constant power is well above the FTP but has no edge, so it yields no interval.
    EXPECT_TRUE(numbers(find(std::vector<double>(2000, 260))).empty());
    // Efforts of up to 1000 s are too short for levels. The stamp changes with them, as the
    // athlete's data are no longer those of stamp 1. The result is then a value with an empty y,
    // unlike the null of a cancelled search.
    athlete.longestEffort = 1000;
    athlete.stamp = 2;
    const auto withoutLevels = find(intervalTraining());
    ASSERT_TRUE(withoutLevels);
    EXPECT_TRUE(withoutLevels->findVector("y")->isEmpty());
}

// Another rule would move the intervals of stored rides.
TEST(FindEdges, WorkAlsoBeginsWhereABendBecomesStraight)
{
    // The edge lies on the first sample of the rise and has the size of its first step, 20. The
    // equal steps after it add none.
    const double bend[] = { 100, 100, 120, 140, 160 };
    expectNumbers(findEdges(bend), { 0, 0, 20, 0, 0 }, "edges");
}

TEST_F(FindIntervals, ShortRestsBelongToTheWork)
{
    const auto levels = createTrainingLevelCalculator("vantreloptimized");
    levels->buildLevels(athlete, workout.startDateTime().date);
    // The pairs sit on both sides of a limit: a rest at 100 W joins its neighbours up to 30 s, one
    // at 150 W up to 60 s. At 200 W even 300 s do not split the work, but 3000 s do.
    const struct {
        double power, seconds;
        size_t intervals;
    } rests[] = { { 100, 30, 1 }, { 100, 31, 2 }, { 150, 60, 1 }, { 150, 61, 2 }, { 200, 300, 1 },
        { 200, 3000, 2 } };
    for (const auto& [power, seconds, intervals] : rests) {
        // One sample for each stretch: easy, work, rest, work, easy.
        const double values[] = { 100, 260, power, 260, 100, 100 };
        // A sample ends at its entry here and begins at the one before. The edge 1 at index 1 thus
        // starts the work at 100, and the −1 at index 4 ends it at 1300 plus the rest.
        const double ends[] = { 100, 700, 700 + seconds, 1300 + seconds, 1400 + seconds, 1401 + seconds };
        const double edges[] = { 0, 1, -1, 1, -1, 0 };
        const auto found = buildIntervals(values, ends, 0, edges, *levels);
        ASSERT_EQ(found.size(), intervals) << power << " W for " << seconds << " s";
        EXPECT_EQ(found.front().start, 100);
        EXPECT_EQ(found.back().end, 1300 + seconds);
    }
}
