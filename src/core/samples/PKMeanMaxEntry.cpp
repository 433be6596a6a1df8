/*
 * Builds the target lengths of mean-maximal curves from a fixed list of named spans and a series
 * growing by a constant factor up to the longest length given. Both go into a set, which sorts
 * them and drops duplicates before entriesFor turns them into entries without a result.
 */
#include "core/samples/PKMeanMaxEntry.h"

#include <set>

static constexpr double namedDurations[] = { 5, 10, 20, 30, 40, 50, 60, 120, 180, 240, 300, 360, 420, 480,
    540, 600, 900, 1200, 1800, 2400, 2700, 3600 };
static constexpr double namedDistances[] = { 0.1, 0.2, 0.5, 1, 2, 5, 10, 20, 40, 50, 100 };

static constexpr double growth = 1.05;

// Gives 0 for a missing length: with that, the largest double, the loop over distances would never end.
static double usableLength(double length)
{
    return std::isfinite(length) && !isMissingValue(length) ? length : 0;
}

static std::vector<PKMeanMaxEntry> entriesFor(const std::set<double>& spans)
{
    return std::vector<PKMeanMaxEntry>(spans.begin(), spans.end());
}

std::vector<PKMeanMaxEntry> buildMeanMaxDurations(double longestSeconds)
{
    // The named spans stay in even when they exceed the longest length; a length of 0 leaves just
    // these.
    std::set<double> spans(std::begin(namedDurations), std::end(namedDurations));
    const double longest = usableLength(longestSeconds);
    for (int step = 0;; ++step) {
        // Small steps repeat themselves: steps 0 to 8 all give 1 second, and step 9, at 1.551, is
        // the first to give 2.
        double seconds = std::floor(std::pow(growth, step) + 0.5);
        if (seconds > longest)
            return entriesFor(spans);
        spans.insert(seconds);
    }
}

std::vector<PKMeanMaxEntry> buildMeanMaxDistances(double longestDistance)
{
    std::set<double> spans(std::begin(namedDistances), std::end(namedDistances));
    const double mostHundredths = 100 * usableLength(longestDistance);
    for (int step = 0;; ++step) {
        // Counted in hundredths: step 47 gives 9.906, which is stored as 10 / 100 and so coincides
        // with the named 0.1.
        double hundredths = std::round(std::pow(growth, step) * 1000) / 1000;
        if (hundredths > mostHundredths)
            return entriesFor(spans);
        // Divided, not multiplied by 0.01: 35 times that is a little more than 0.35.
        spans.insert(std::round(hundredths) / 100);
    }
}
