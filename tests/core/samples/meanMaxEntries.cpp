/*
 * Checks the lists of spans that the two mean-max builders return for rides of different lengths.
 * A helper reduces the entries to their target spans, so that whole lists can be compared for
 * short or missing rides. Long rides are checked by the number or the spacing of their entries
 * instead.
 */
#include "core/samples/PKMeanMaxEntry.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

static std::vector<double> spansOf(const std::vector<PKMeanMaxEntry>& entries)
{
    std::vector<double> spans;
    for (auto& entry : entries)
        spans.push_back(entry.targetSpan);
    return spans;
}

TEST(MeanMaxEntries, DurationsKeepTheNamedOnesAndGrowWithTheRide)
{
    auto named = ElementsAre(5, 10, 20, 30, 40, 50, 60, 120, 180, 240, 300, 360, 420, 480, 540, 600, 900,
        1200, 1800, 2400, 2700, 3600);
    EXPECT_THAT(spansOf(buildMeanMaxDurations(0)), named);
    EXPECT_THAT(spansOf(buildMeanMaxDurations(missingValue)), named);
    // A ride of 10 adds the whole numbers from 1 to 10; 5 and 10 are named as well, yet appear
    // once.
    EXPECT_THAT(spansOf(buildMeanMaxDurations(10)),
        ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 20, 30, 40, 50, 60, 120, 180, 240, 300, 360, 420, 480, 540,
            600, 900, 1200, 1800, 2400, 2700, 3600));
    EXPECT_EQ(buildMeanMaxDurations(21600).size(), 179u);
}

TEST(MeanMaxEntries, DistancesAreWholeHundredthsWithoutRepeats)
{
    EXPECT_THAT(
        spansOf(buildMeanMaxDistances(0.005)), ElementsAre(0.1, 0.2, 0.5, 1, 2, 5, 10, 20, 40, 50, 100));
    EXPECT_THAT(spansOf(buildMeanMaxDistances(0.02)),
        ElementsAre(0.01, 0.02, 0.1, 0.2, 0.5, 1, 2, 5, 10, 20, 40, 50, 100));
    auto spans = spansOf(buildMeanMaxDistances(200));
    // Reaching the end means that no neighbours lie closer than 0.009, a little under one
    // hundredth to allow for rounding.
    EXPECT_EQ(
        std::adjacent_find(spans.begin(), spans.end(), [](double a, double b) { return b - a < 0.009; }),
        spans.end());
}
