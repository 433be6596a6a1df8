/*
 * Prepares columns of numbers for plotting and finds samples by their x. A column is scanned once
 * when it is made, which settles its extents and whether it is ascending and complete. The
 * searches rely on both flags: where they hold, a binary search narrows the range, otherwise they
 * go through all samples.
 */
#include "charts/contents/plots/PKPlotSamples.h"

#include <algorithm>
#include <numeric>

namespace {
std::vector<double> numbersOrIndexes(const PKVector& vector)
{
    if (!vector.isText())
        return vector.values();
    std::vector<double> indexes(vector.count());
    std::iota(indexes.begin(), indexes.end(), 0.0);
    return indexes;
}
} // namespace

PKPlotSamples::Column::Column(const PKVector& vector)
    : Column(numbersOrIndexes(vector))
{
    isText = vector.isText();
    if (!isText)
        previous = vector.previousValue();
}

PKPlotSamples::Column::Column(std::vector<double> numbers)
    : values(std::move(numbers))
{
    double last = -missingValue;
    double largest = -missingValue;
    for (double& value : values) {
        // Written as a negation to catch NaN as well, which fails both comparisons. Infinite
        // values also become missing. A gap leaves the order intact but makes the column
        // incomplete.
        if (!(value > -missingValue && value < missingValue)) {
            value = missingValue;
            complete = false;
            continue;
        }
        if (ascending && value < last && !nearlyEqual(value, last))
            ascending = false;
        if (value < minimum)
            minimum = value;
        if (value > largest)
            largest = value;
        last = value;
    }
    if (!isMissingValue(minimum))
        maximum = largest;
}

PKPlotSamples::Shared PKPlotSamples::make(const PKVector& x, const PKVector& y, const PKVector& link)
{
    return std::make_shared<PKPlotSamples>(PKPlotSamples { Column(x), Column(y), {}, link });
}

PKPlotSamples::Shared PKPlotSamples::stackedOn(PKStackTotals& totals) const
{
    std::vector<double> tops(x.count(), missingValue);
    std::vector<double> bottoms = tops;
    for (uint32_t i = 0; i < x.count() && !y.isText; ++i) {
        const double value = y.at(i);
        if (isMissingValue(value) || nearlyEqual(value, 0))
            continue;
        // On a total of 3, a value of 2 gives a bar from 3 to 5, while -4 starts from the negative
        // total. The total goes on to the next plot, so the order of calls is the order of the
        // stack.
        double& total = (value > 0 ? totals.positive : totals.negative)[x.values[i]];
        bottoms[i] = total;
        tops[i] = total += value;
    }
    return std::make_shared<PKPlotSamples>(
        PKPlotSamples { x, Column(std::move(tops)), std::move(bottoms), link });
}

std::pair<uint32_t, uint32_t> PKPlotSamples::indexesAround(double from, double to) const
{
    const uint32_t count = std::min(x.count(), y.count());
    if (!x.ascending || !x.complete)
        return { 0, count };
    const auto begin = x.values.begin();
    const auto first = uint32_t(std::lower_bound(begin, begin + count, from) - begin);
    const auto end = uint32_t(std::upper_bound(begin + first, begin + count, to) - begin);
    // One neighbor more on each side: with x at 0, 10, 20, 30 and 40, a range from 15 to 25 gives
    // 1 as the first index and 4 as the end.
    return { first ? first - 1 : 0, std::min(end + 1, count) };
}

uint32_t PKPlotSamples::nearestToX(double value) const
{
    auto first = x.values.begin();
    auto end = x.values.end();
    if (x.ascending && x.complete && !x.isEmpty()) {
        // Stops at the last sample, so that above can be read for a value beyond it, too.
        const auto above = std::lower_bound(first, end - 1, value);
        first = above == first ? above : above - 1;
        end = above + 1;
    }
    uint32_t nearest = noIndex;
    double distance = missingValue;
    for (auto sample = first; sample != end; ++sample) {
        // Of two equally near samples the later wins: 15 between 10 and 20 finds 20.
        if (!isMissingValue(*sample) && std::fabs(*sample - value) <= distance) {
            distance = std::fabs(*sample - value);
            nearest = uint32_t(sample - x.values.begin());
        }
    }
    return nearest;
}

uint32_t PKPlotSamples::nearestInPeriod(double value) const
{
    const double period = periodOf(value);
    const auto [first, end] = indexesAround(period, period + 1);
    uint32_t nearest = noIndex;
    std::pair best(true, missingValue); // lacks a y, distance
    for (uint32_t i = first; i < end; ++i) {
        if (isMissingValue(x.values[i]) || periodOf(x.values[i]) != period)
            continue;
        // False sorts before true, so a sample with a y beats a nearer one without.
        if (const std::pair own(isMissingValue(y.values[i]), std::fabs(x.values[i] - value)); own <= best) {
            best = own;
            nearest = i;
        }
    }
    return nearest;
}
