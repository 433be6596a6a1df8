/*
 * Finds positions in a vector whose values ascend, by halving the range instead of walking through
 * it. The first two searches look for a match or the nearest value; the others find where a range
 * begins or ends, and step over missing values in between. These share firstBetween, which needs a
 * known value on each side of the boundary, so its callers settle the ends first. A search without
 * an answer returns noIndex.
 */
#include "core/samples/PKVectorReader.h"

#include <algorithm>

// Among equal values any may be found: in 1, 2, 2, 2, 3 a search for 2 returns index 2, not 1.
uint32_t PKVector::findValueSorted(double x) const
{
    const PKVectorLock lock(*this);
    const PKVectorReader values(*this);
    int64_t low = 0;
    // Signed and wider than the count, so that high can become -1 when the vector is empty or x
    // lies below the first value.
    int64_t high = int64_t(_count) - 1;
    while (low <= high) {
        const int64_t middle = (low + high) / 2;
        const double value = values[uint32_t(middle)];
        if (nearlyEqual(x, value))
            return uint32_t(middle);
        if (value < x)
            low = middle + 1;
        else
            high = middle - 1;
    }
    return noIndex;
}

uint32_t PKVector::findNearestSorted(double x) const
{
    if (isEmpty() || std::isnan(x)) // nothing is near a NaN, and the search for it would not end
        return noIndex;
    const PKVectorLock lock(*this);
    const PKVectorReader values(*this);
    if (values[0] > x)
        return 0;
    if (values[_count - 1] <= x)
        return _count - 1;
    // In a tie the probe's neighbour wins.
    const auto nearer = [&](uint32_t probe, uint32_t neighbour) {
        return std::fabs(x - values[neighbour]) > std::fabs(x - values[probe]) ? probe : neighbour;
    };
    // The ends are settled above, so x lies between the first and the last value. A probe below x
    // therefore has a right neighbour and one above x a left one, and high cannot drop below 0. In
    // 10, 20 a search for 15 probes 10 and returns index 1; in 10, 20, 30 it probes 20 and returns
    // 0.
    uint32_t low = 0;
    uint32_t high = _count - 1;
    while (low <= high) {
        const uint32_t middle = (low + high) / 2;
        if (nearlyEqual(x, values[middle]))
            return middle;
        if (values[middle] < x) {
            if (values[middle + 1] > x)
                return nearer(middle, middle + 1);
            low = middle + 1;
        } else {
            if (values[middle - 1] < x)
                return nearer(middle, middle - 1);
            high = middle - 1;
        }
    }
    return noIndex;
}

// The first present index between low and high, both left out, for which holds(value) is true, else high.
// Once true, it stays true; values may be missing anywhere.
template <class Condition>
static uint32_t firstBetween(const PKVectorReader& values, uint32_t low, uint32_t high, Condition holds)
{
    // The caller makes sure that the condition fails at low and holds at high. In 1, missing,
    // missing, 5, 7 with "at least 5", the middle 2 slides to index 3, which is noted; the rest of
    // the search finds only gaps and 3 is returned.
    uint32_t found = high;
    while (low + 1 < high) {
        const uint32_t middle = low + (high - low) / 2;
        uint32_t probe = middle;
        while (probe < high && isMissingValue(values[probe]))
            ++probe;
        if (probe < high && !holds(values[probe])) {
            // Everything up to the probe fails as well, including the gaps just skipped.
            low = probe;
        } else {
            if (probe < high)
                found = probe;
            // From the middle on there is now either nothing known before high or only values that
            // hold, so the search goes on to the left.
            high = middle;
        }
    }
    return found;
}

uint32_t PKVector::findFirstAtOrAbove(double x) const
{
    const PKVectorLock lock(*this);
    const PKVectorReader values(*this);
    const auto isAtOrAbove = [x](double value) { return value > x || nearlyEqual(x, value); };
    uint32_t last = _count;
    while (last && isMissingValue(values[last - 1]))
        --last;
    // The decrement turns a count into the index of the last known value; with none known the
    // function returns before using it.
    if (!last-- || isMissingValue(x) || !isAtOrAbove(values[last]))
        return noIndex;
    uint32_t first = 0;
    while (isMissingValue(values[first]))
        ++first;
    // A range that begins at the first known position or before takes in the rows before that position. But
    // where all known values are x, the first of them is meant.
    if (isAtOrAbove(values[first]))
        return nearlyEqual(x, values[last]) ? first : 0;
    return firstBetween(values, first, last, isAtOrAbove);
}

uint32_t PKVector::findLastAtOrBelow(double x) const
{
    const PKVectorLock lock(*this);
    const PKVectorReader values(*this);
    const auto isAbove = [x](double value) { return value > x && !nearlyEqual(x, value); };
    uint32_t first = 0;
    while (first < _count && isMissingValue(values[first]))
        ++first;
    if (first == _count || isMissingValue(x) || isAbove(values[first]))
        return noIndex;
    uint32_t last = _count - 1;
    while (isMissingValue(values[last]))
        --last;
    if (!isAbove(values[last]))
        return last;
    // Steps back from the first value above x, then over gaps. In 1, missing, 5 a search for 3
    // goes from index 2 to 1 and on to 0. The known value at first is not above x, so the loop
    // ends there at the latest.
    uint32_t found = firstBetween(values, first, last, isAbove) - 1;
    while (isMissingValue(values[found]))
        --found;
    return found;
}

uint32_t PKVector::findFirstAbove(double x) const
{
    const PKVectorLock lock(*this);
    const PKVectorReader values(*this);
    uint32_t index = findFirstAtOrAbove(x);
    // Passes the run of values nearly equal to x. If no start was found, noIndex fails the range
    // test and is returned as it is.
    while (index < _count && nearlyEqual(x, values[index]))
        ++index;
    return index < _count ? index : noIndex;
}

uint32_t PKVector::findLastBelow(double x) const
{
    const PKVectorLock lock(*this);
    const PKVectorReader values(*this);
    uint32_t index = findLastAtOrBelow(x);
    // Missing values are not below x, so they are stepped over too. Going below index 0 wraps to
    // the largest uint32_t, which ends the loop and gives noIndex.
    while (index < _count && !(values[index] < x && !nearlyEqual(x, values[index])))
        --index;
    return index < _count ? index : noIndex;
}
