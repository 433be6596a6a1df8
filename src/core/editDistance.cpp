#include "core/PKVector.h"

#include <algorithm>
#include <cstdlib>

// Follows the diagonals of the distance table: after e edits, reach[d] is how many elements of a can be
// matched on the diagonal on which b is d elements ahead. Rides that differ little are walked along once; the
// rest of the table is never looked at.
static bool withinEdits(const std::vector<double>& a, const std::vector<double>& b, int limit)
{
    const int rows = int(a.size());
    const int columns = int(b.size());
    const int target = columns - rows;
    if (std::abs(target) > limit)
        return false;

    constexpr int unreached = -2;
    const int middle = limit + 1;
    std::vector<int> reach(2 * size_t(middle) + 1, unreached);
    std::vector<int> next(reach);
    for (int edits = 0; edits <= limit; ++edits) {
        // A diagonal that is farther from the target than the edits left leads nowhere.
        const int left = limit - edits;
        const int from = std::max({ -edits, -rows, target - left });
        const int to = std::min({ edits, columns, target + left });
        for (int d = from; d <= to; ++d) {
            int row = edits
                ? std::max({ reach[middle + d - 1], reach[middle + d] + 1, reach[middle + d + 1] + 1 })
                : 0;
            row = std::min({ row, rows, columns - d });
            while (row < rows && row + d < columns && nearlyEqual(a[row], b[row + d]))
                ++row;
            next[middle + d] = row;
        }
        if (next[middle + target] >= rows)
            return true;
        std::swap(reach, next);
    }
    return false;
}

bool PKVector::withinEditDistance(const PKVector& a, const PKVector& b, int limit)
{
    if (a.equals(b))
        return true;
    // More edits than elements are never needed.
    return limit >= 0
        && withinEdits(a.values(), b.values(), std::min(limit, int(std::max(a.count(), b.count()))));
}
