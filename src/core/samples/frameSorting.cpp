#include "core/samples/PKDataFrame.h"
#include "core/text/text.h"

#include <algorithm>
#include <numeric>

namespace {

using Rows = std::vector<uint32_t>;

// Empty when the rows stand in order already, as nearly all recordings do.
Rows rowsByNumber(const PKVector& key, bool descending)
{
    std::vector<double> values = key.values();
    // Negated, the largest value comes first; missing ones stay last.
    if (descending)
        for (double& value : values)
            value = isMissingValue(value) ? value : -value;
    if (std::is_sorted(values.begin(), values.end()))
        return {};
    std::vector<std::pair<double, uint32_t>> ranked;
    ranked.reserve(values.size());
    for (const double value : values)
        ranked.emplace_back(value, ranked.size());
    std::sort(ranked.begin(), ranked.end());
    Rows rows;
    rows.reserve(ranked.size());
    for (const auto& [value, row] : ranked)
        rows.push_back(row);
    return rows;
}

// Sorts texts. How it divides them decides the order of equal ones, and must not change: users know their
// lists by heart.
class TextSorter {
public:
    TextSorter(std::vector<std::string> texts, int direction)
        : _texts(std::move(texts))
        , _direction(direction)
        , _rows(_texts.size())
    {
        std::iota(_rows.begin(), _rows.end(), 0);
        sort(0, int(_rows.size()) - 1);
    }
    const Rows& rows() const { return _rows; }

private:
    int compare(int i, int j) const { return _direction * compareNoCase(_texts[_rows[i]], _texts[_rows[j]]); }

    // Puts what compares above the row at low after the rest; answers the last row of the rest, or nothing
    // when all rows are equal.
    std::optional<int> divide(int low, int high)
    {
        const int middle = low + (high - low) / 2;
        std::swap(_rows[low], _rows[middle]);
        int j = high;
        while (compare(j, low) > 0)
            --j;
        int i = low + 1;
        while (i <= j && compare(i, low) <= 0)
            ++i;
        if (i > high) {
            // The pivot is the greatest: divide by another row.
            while (i > low && (i > high || compare(i, low) == 0))
                --i;
            if (i == low)
                return {};
            std::swap(_rows[low], _rows[middle]);
            std::swap(_rows[low], _rows[i]);
            i = low + 1;
            j = high;
        }
        while (i < j) {
            while (i < j && compare(i, low) <= 0)
                ++i;
            while (compare(j, low) > 0)
                --j;
            if (i < j)
                std::swap(_rows[i], _rows[j]);
        }
        return j;
    }

    void sort(int low, int high)
    {
        while (low < high) {
            if (high == low + 1) {
                if (compare(low, high) > 0)
                    std::swap(_rows[low], _rows[high]);
                return;
            }
            const auto end = divide(low, high);
            if (!end)
                return;
            // Sorts the shorter part by recursion and the longer one here, so that the stack stays small.
            if (*end - low < high - *end) {
                sort(low, *end);
                low = *end + 1;
            } else {
                sort(*end + 1, high);
                high = *end;
            }
        }
    }

    std::vector<std::string> _texts;
    int _direction;
    Rows _rows;
};

} // namespace

void PKDataFrame::sort(std::string_view name, bool descending)
{
    const PKVector* key = findVector(name);
    if (!key || key->count() < 2)
        return;
    const uint32_t count = key->count();
    Rows rows = key->isText() ? TextSorter(key->texts(), descending ? -1 : 1).rows()
                              : rowsByNumber(*key, descending);
    if (std::is_sorted(rows.begin(), rows.end()))
        return;
    for (auto& [channel, vector] : _channels) {
        // A single text, like the units, belongs to all rows.
        if (vector.count() < count)
            continue;
        // What lies beyond the key's rows stays where it is.
        while (rows.size() < vector.count())
            rows.push_back(uint32_t(rows.size()));
        rows.resize(vector.count());
        vector = vector.pick(rows);
    }
}

void PKDataFrame::sortAscending(std::string_view key)
{
    sort(key, false);
}

void PKDataFrame::sortDescending(std::string_view key)
{
    sort(key, true);
}
