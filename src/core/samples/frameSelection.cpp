#include "core/samples/PKDataFrame.h"

#include <algorithm>
#include <numeric>

// The rows that rank highest, in their order in the frame. Some comparisons only tell what ranks below, so
// nothing else is asked of them.
template <class Key, class Compare>
static std::vector<uint32_t> bestRows(const std::vector<Key>& keys, uint32_t number, const Compare& compare)
{
    std::vector<uint32_t> best(number);
    std::iota(best.begin(), best.end(), 0);
    if (best.empty())
        return best;
    const auto ranksBelow = [&](uint32_t a, uint32_t b) { return compare(keys[a], keys[b]) < 0; };
    // Among equals, the earliest row is dropped first, and from then on the latest.
    const auto firstToGo = std::min_element(best.begin(), best.end(), ranksBelow);
    uint32_t row = number;
    while (row < keys.size() && !ranksBelow(*firstToGo, row))
        ++row;
    if (row == keys.size())
        return best;
    *firstToGo = row++;
    const auto staysLonger
        = [&](uint32_t a, uint32_t b) { return ranksBelow(b, a) || (!ranksBelow(a, b) && a < b); };
    std::make_heap(best.begin(), best.end(), staysLonger);
    for (; row < keys.size(); ++row) {
        if (!ranksBelow(best.front(), row))
            continue;
        std::pop_heap(best.begin(), best.end(), staysLonger);
        best.back() = row;
        std::push_heap(best.begin(), best.end(), staysLonger);
    }
    std::sort(best.begin(), best.end());
    return best;
}

static PKDataFrame withRows(const PKDataFrame& frame, const std::vector<uint32_t>& rows, uint32_t count)
{
    PKDataFrame result;
    for (const auto& [name, vector] : frame.channels())
        if (vector.count() != count)
            result.addVector(name, vector.clone());
        else // the previous value stood before the frame's first row, not before these
            result.addVector(name, vector.pick(rows))->setPreviousValue(missingValue);
    return result;
}

std::optional<PKDataFrame> PKDataFrame::selectRows(
    std::string_view name, uint32_t number, const std::function<int(double, double)>& compare) const
{
    const PKVector* key = findVector(name);
    if (!key)
        return {};
    if (number >= key->count())
        return *this;
    return withRows(*this, bestRows(key->values(), number, compare), key->count());
}

std::optional<PKDataFrame> PKDataFrame::selectRowsByText(std::string_view name, uint32_t number,
    const std::function<int(std::string_view, std::string_view)>& compare) const
{
    const PKVector* key = findVector(name);
    if (!key)
        return {};
    if (number >= key->count())
        return *this;
    return withRows(*this, bestRows(key->texts(), number, compare), key->count());
}
