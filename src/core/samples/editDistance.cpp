#include "core/samples/PKVector.h"
#include "core/samples/wideLoops.h"

#include <algorithm>
#include <cstdlib>

namespace {

// Gives nearly equal samples the same small whole number, as many millions of comparisons follow. Each side
// ends with a mark that the other lacks.
struct Marks {
    Marks(const std::vector<double>& samplesOfA, const std::vector<double>& samplesOfB)
        : a(samplesOfA.size() + 1, -1)
        , b(samplesOfB.size() + 1, -2)
    {
        struct Sample {
            double value;
            uint32_t index; // those of b follow those of a
        };
        std::vector<Sample> samples;
        samples.reserve(samplesOfA.size() + samplesOfB.size());
        for (const auto* values : { &samplesOfA, &samplesOfB })
            for (const double value : *values)
                samples.push_back({ finiteOrMissing(value), uint32_t(samples.size()) });
        std::ranges::sort(samples, {}, &Sample::value);

        int mark = 0, inA = 0, inB = 0;
        const auto endValue = [&] {
            common += std::min(inA, inB);
            inA = inB = 0;
            ++mark;
        };
        for (size_t i = 0; i < samples.size(); ++i) {
            if (i > 0 && !nearlyEqual(samples[i].value, samples[i - 1].value))
                endValue();
            const uint32_t index = samples[i].index;
            const bool isOfA = index < samplesOfA.size();
            ++(isOfA ? inA : inB);
            (isOfA ? a[index] : b[index - samplesOfA.size()]) = mark;
        }
        endValue();
    }

    std::vector<int> a, b;
    int common = 0; // how many samples have a partner on the other side, wherever it is
};

// Allows one edit more: each diagonal is reached from itself or its neighbours.
PK_WIDE_LOOPS void addEdit(const int* reach, int* next, int count, int rows, int columns)
{
    for (int d = 0; d < count; ++d) {
        const int row = std::max(reach[d - 1], std::max(reach[d], reach[d + 1]) + 1);
        next[d] = std::min(row, std::min(rows, columns - d));
    }
}

// Follows the diagonals of the distance table: after e edits, reach[d] is how many elements of a can be
// matched on the diagonal on which b is d elements ahead. Rides that differ little are walked along once; the
// rest of the table is never looked at.
bool withinEdits(const std::vector<double>& a, const std::vector<double>& b, int limit)
{
    const int rows = int(a.size());
    const int columns = int(b.size());
    const int target = columns - rows;
    if (std::abs(target) > limit)
        return false;
    const Marks marks(a, b);
    if (std::max(rows, columns) - marks.common > limit)
        return false;

    constexpr int unreached = -2;
    std::vector<int> reach(2 * size_t(limit) + 3, unreached);
    std::vector<int> next(reach);
    const int middle = limit + 1;
    for (int edits = 0; edits <= limit; ++edits) {
        // Skips diagonals from which the remaining edits cannot reach the target.
        const int left = limit - edits;
        const int from = std::max({ -edits, -rows, target - left });
        const int to = std::min({ edits, columns, target + left });
        if (edits)
            addEdit(&reach[middle + from], &next[middle + from], to - from + 1, rows, columns - from);
        else
            next[middle] = 0;
        for (int d = from; d <= to; ++d) {
            int& row = next[middle + d];
            while (marks.a[row] == marks.b[row + d])
                ++row;
        }
        if (next[middle + target] >= rows)
            return true;
        std::swap(reach, next);
    }
    return false;
}

} // namespace

bool PKVector::withinEditDistance(const PKVector& a, const PKVector& b, int limit)
{
    if (a.equals(b))
        return true;
    // More edits than elements are never needed.
    return limit >= 0
        && withinEdits(a.values(), b.values(), std::min(limit, int(std::max(a.count(), b.count()))));
}
