/*
 * Checks the search for the stretch of a given length with the highest mean. A plain
 * implementation on whole seconds serves as the reference for random recordings with gaps, and
 * fixed cases add the place of the best stretch, decimal positions and sums by day. A sample
 * covers the span from the position before it to its own, so the position before the first sample
 * has to be given or that sample's length is unknown.
 */
#include "metrics/PKMeanMaxSweep.h"

#include <gtest/gtest.h>

#include <random>

namespace {
constexpr double gap = missingValue;

// Runs one sweep for one length. The default of 0 for the previous position makes the first sample
// last from 0 to its own position.
PKMeanMaxEntry best(const std::vector<double>& x, const std::vector<double>& y, double length,
    GapMode gaps = GapMode::CountsAsZero, double previous = 0)
{
    PKMeanMaxEntry entry(length);
    PKMeanMaxSweep({ x, previous }, y, { x, previous }).findBest(entry, gaps);
    return entry;
}

// The plain definition, on a grid of whole seconds.
double bruteForce(const std::vector<double>& seconds, size_t length)
{
    double highest = missingValue;
    for (size_t first = 0; first + length <= seconds.size(); ++first) {
        double sum = 0;
        size_t valid = 0;
        for (size_t i = first; i < first + length; ++i) {
            if (seconds[i] != gap) {
                sum += seconds[i];
                ++valid;
            }
        }
        if (!valid)
            continue;
        // With at least 98 % of the seconds valid the gaps are left out, otherwise they count as
        // zero. Of 100 s with 2 missing the sum is divided by 98, with 3 missing by 100. Integers
        // avoid rounding at the limit.
        double mean = sum / double(valid * 100 >= length * 98 ? valid : length);
        if (highest == missingValue || mean > highest)
            highest = mean;
    }
    return highest;
}

// Holds one ride twice: as samples of differing length in x and y for the sweep, and second by
// second for the plain definition. A pause of 90 s is one sample but 90 entries.
struct Recording {
    std::vector<double> x;
    std::vector<double> y;
    std::vector<double> seconds;

    void add(size_t length, double value)
    {
        x.push_back((x.empty() ? 0 : x.back()) + double(length));
        y.push_back(value);
        seconds.insert(seconds.end(), length, value);
    }
};
} // namespace

TEST(MeanMaxSweep, EqualsBruteForceWithGapsAndPauses)
{
    std::mt19937 random(20260);
    auto below = [&](unsigned limit) { return random() % limit; };
    for (int ride = 0; ride < 60; ++ride) {
        Recording recording;
        while (recording.seconds.size() < 400) {
            if (below(100) < 2)
                recording.add(1 + below(120), gap); // a pause is one long step
            else if (below(100) < 3)
                recording.add(1, gap);
            else
                recording.add(1, below(1000));
        }
        // Lengths grow by about a ninth each time. The last ones may reach one second more than
        // the recording, where both sides have to give missingValue.
        for (size_t length = 1; length <= recording.seconds.size() + 1; length += 1 + length / 9) {
            EXPECT_NEAR(best(recording.x, recording.y, double(length)).bestMean,
                bruteForce(recording.seconds, length), 1e-9)
                << "ride " << ride << ", " << length << " s";
        }
    }
}

TEST(MeanMaxSweep, TellsWhereTheBestStretchLies)
{
    std::vector<double> x, y;
    for (int second = 1; second <= 20; ++second) {
        x.push_back(second);
        y.push_back(second <= 16 ? 100 : 1000);
    }
    // Ten seconds from 10 to 20 hold 600 + 4000, a mean of 460. Four single seconds share the mean
    // of 1000, and the earliest, 16 to 17, is expected.
    const struct {
        double length, mean, start, end;
    } cases[] = { { 10, 460, 10, 20 }, { 5, 820, 15, 20 }, { 1, 1000, 16, 17 }, { 20, 280, 0, 20 } };
    for (auto& expected : cases) {
        PKMeanMaxEntry entry = best(x, y, expected.length);
        EXPECT_EQ(entry.bestMean, expected.mean) << expected.length;
        EXPECT_EQ(entry.bestStart, expected.start) << expected.length;
        EXPECT_EQ(entry.bestEnd, expected.end) << expected.length;
    }
    EXPECT_EQ(best(x, y, 21).bestMean, missingValue);
    // Without a position before the first sample nobody knows how long it lasted.
    EXPECT_EQ(best(x, y, 19, GapMode::CountsAsZero, missingValue).bestStart, 1);
}

TEST(MeanMaxSweep, PausesWeighTheSameBeforeAndAfterAnEffort)
{
    // The fourth sample is a gap of 600 s, so longer stretches must reach into it. Three seconds
    // at 300 make 900, which gives 900 / 5 = 180 and 900 / 600 = 1.5. With LeftOut the mean covers
    // the valid seconds alone and stays at 300.
    const std::vector<double> x { 1, 2, 3, 603, 604, 605, 606 };
    const std::vector<double> efforts[]
        = { { 200, 200, 200, gap, 300, 300, 300 }, { 300, 300, 300, gap, 200, 200, 200 } };
    for (auto& y : efforts) {
        EXPECT_EQ(best(x, y, 3).bestMean, 300);
        EXPECT_EQ(best(x, y, 5).bestMean, 180);
        EXPECT_EQ(best(x, y, 60).bestMean, 15);
        EXPECT_EQ(best(x, y, 600).bestMean, 1.5);
        EXPECT_EQ(best(x, y, 60, GapMode::LeftOut).bestMean, 300);
    }
}

TEST(MeanMaxSweep, DecimalPositionsKeepTheirDigits)
{
    std::vector<double> x, y;
    for (int i = 1; i <= 5000; ++i) {
        // Hundredths have no exact binary form, so differences between positions are slightly off.
        // The sweep must still count seven samples for 0.07.
        x.push_back(i / 100.0);
        y.push_back(i % 7 ? 31.3 : 31.7);
    }
    EXPECT_TRUE(nearlyEqual(best(x, y, 0.01).bestMean, 31.7));
    // One high sample in seven: a stretch with a sample too many would find two.
    EXPECT_NEAR(best(x, y, 0.07).bestMean, (6 * 31.3 + 31.7) / 7, 1e-12);
    // Any seven samples in a row contain one high one, so all stretches tie. Rounding must not let
    // a later one win over the first.
    EXPECT_EQ(best(x, y, 0.07).bestStart, 0);
}

TEST(MeanMaxSweep, DaysAddUpTheirValuesAndRestDaysCount)
{
    // The fractions of the days are dropped. Days 102.25 and 102.75 add up to 70, as much as day
    // 100 alone.
    const std::vector<double> days { 100.3, 102.25, 102.75, 106.9, 107.1 };
    const std::vector<double> stress { 70, 30, 40, 7, gap };
    std::vector<PKMeanMaxEntry> windows { PKMeanMaxEntry(7), PKMeanMaxEntry(1), PKMeanMaxEntry(9) };
    ASSERT_TRUE(computeMeanMaxWindowsByStep(days, stress, windows));
    // Days 100 to 106 hold 70 + 70 + 7 = 147, and days without an entry count in the 7. The start
    // is the end of the day before, 99. Nine days are more than the eight from 100 to 107, so that
    // window stays missing.
    EXPECT_EQ(windows[0].bestMean, 147 / 7.0);
    EXPECT_EQ(windows[0].bestStart, 99);
    EXPECT_EQ(windows[0].bestEnd, 106);
    EXPECT_EQ(windows[1].bestMean, 70);
    EXPECT_EQ(windows[2].bestMean, missingValue);

    EXPECT_FALSE(computeMeanMaxWindowsByStep({}, {}, windows));
    // A span of 1e12 days has to be refused, as does empty input, by returning false.
    const std::vector<double> endless { 1, 1e12 };
    EXPECT_FALSE(computeMeanMaxWindowsByStep(endless, endless, windows));
}
