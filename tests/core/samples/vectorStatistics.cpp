/*
 * Checks what a vector computes from its elements: statistics, climbs over a threshold, searches
 * in ascending values and a bounded edit distance. Statistics come back as vectors, so their
 * results are read from element 0, while searches return an index or noIndex. Tables of member
 * pointers run many small inputs through the same call. The edit distance is instead compared with
 * a simple reference implementation on reproducible pseudo-random input.
 */
#include "core/samples/PKVector.h"

#include <gmock/gmock.h>

static constexpr double missing = missingValue;
static constexpr uint32_t none = noIndex;

TEST(VectorStatistics, Numbers)
{
    // The mean is 5 and the squared deviations add up to 32, so the population variance is 32 / 8
    // = 4 and the sample variance 32 / 7.
    const std::vector<double> spread = { 2, 4, 4, 4, 5, 5, 7, 9 };
    const struct {
        const char* name;
        PKVector (PKVector::*statistic)() const;
        std::vector<double> values;
        double expected;
    } cases[] = {
        { "count", &PKVector::countValid, { 2, missing, 4 }, 2 },
        { "sum", &PKVector::sum, { 2, missing, 4 }, 6 },
        { "sum of nothing", &PKVector::sum, {}, 0 },
        { "mean", &PKVector::mean, { 2, missing, 4 }, 3 },
        { "mean of nothing", &PKVector::mean, { missing }, missing },
        { "sample deviation", &PKVector::stddev, spread, std::sqrt(32 / 7.0) },
        { "sample variance", &PKVector::variance, spread, 32 / 7.0 },
        { "population deviation", &PKVector::populationStddev, spread, 2 },
        { "population variance", &PKVector::populationVariance, spread, 4 },
        { "one value has no spread", &PKVector::populationVariance, { 5, missing }, missing },
        { "minimum", &PKVector::minimum, { missing, 3, 1 }, 1 },
        { "maximum", &PKVector::maximum, { -3, missing, -1 }, -1 },
        { "maximum of nothing", &PKVector::maximum, { missing }, missing },
        { "first", &PKVector::firstValid, { missing, missing, 7, 8 }, 7 },
        { "last", &PKVector::lastValid, { 1, missing }, 1 },
        { "last of nothing", &PKVector::lastValid, { missing, missing }, missing },
    };
    for (const auto& [name, statistic, values, expected] : cases)
        EXPECT_DOUBLE_EQ((PKVector(values).*statistic)().valueAt(0), expected) << name;
}

TEST(VectorStatistics, Texts)
{
    const PKVector texts(std::vector<std::string> { "b", "ab", "a", "--" });
    EXPECT_EQ(texts.countValid().valueAt(0), 3);
    // The missing mark is not counted above, yet it takes part in the minimum.
    EXPECT_EQ(texts.minimum().textAt(0), "--");
    // A slice names its first and last index, both included, so this one holds "b", "ab" and "a".
    EXPECT_EQ(texts.slice(0, 2).minimum().textAt(0), "a");
    EXPECT_EQ(texts.maximum().textAt(0), "b");
    EXPECT_EQ(texts.mean().valueAt(0), missing);
}

TEST(VectorStatistics, ClimbsCountFromTheThresholdOn)
{
    // With a threshold of 5, the first case counts the rise from 100 to 107 as 7. The drop to 104
    // and the rise to 110 are both just 3 away from 107 and count nothing. In the second case the
    // descent is 10, followed by climbs of 6 and 8. Missing samples alone give 0, but an empty
    // vector gives missing.
    const struct {
        std::vector<double> elevations;
        double ascent, descent;
    } cases[] = {
        { { 100, 103, 107, 104, 110 }, 7, 0 },
        { { 100, 90, 96, 104 }, 14, 10 },
        { { missing, 100, 90 }, 0, 10 },
        { { missing, 100, 110 }, 10, 0 },
        { { missing }, 0, 0 },
        { {}, missing, missing },
    };
    for (const auto& [elevations, ascent, descent] : cases) {
        EXPECT_EQ(PKVector(elevations).totalAscent(5).valueAt(0), ascent);
        EXPECT_EQ(PKVector(elevations).totalDescent(5).valueAt(0), descent);
    }
}

TEST(VectorSearches, AscendingValues)
{
    using Search = uint32_t (PKVector::*)(double) const;
    // The run of equal values shows which end a search picks: for 2, "at or above" gives index 1,
    // "at or below" 3, "above" 4 and "below" 0.
    const std::vector<double> repeated = { 1, 2, 2, 2, 5 };
    const struct {
        const char* name;
        Search search;
        std::vector<double> values;
        // Pairs of a searched value and the expected index. Ties in the nearest search go both
        // ways: 2.5 gives the upper index 2, 1.5 the lower index 0. Gaps are stepped over, so 2 in
        // { 1, missing, missing, 4, ... } finds index 3 upwards. Missing rows at the start can
        // answer an upward search: in { missing, 1, 2 } both 0.5 and 1 give index 0.
        std::vector<std::pair<double, uint32_t>> answers;
    } cases[] = {
        { "value", &PKVector::findValueSorted, { 1, 2, 3, 4 },
            { { 3, 2 }, { 2.5, none }, { 0, none }, { 5, none } } },
        { "nearest", &PKVector::findNearestSorted, { 1, 2, 3, 4 },
            { { 2.5, 2 }, { 9, 3 }, { -9, 0 }, { 3.4, 2 }, { 1.5, 0 }, { NAN, none } } },
        { "at or above", &PKVector::findFirstAtOrAbove, repeated,
            { { 2, 1 }, { 3, 4 }, { 0, 0 }, { 6, none }, { 5, 4 }, { missing, none } } },
        { "above", &PKVector::findFirstAbove, repeated, { { 2, 4 }, { 1, 1 }, { 0, 0 }, { 5, none } } },
        { "at or below", &PKVector::findLastAtOrBelow, repeated,
            { { 2, 3 }, { 3, 3 }, { 0, none }, { 9, 4 }, { 1, 0 } } },
        { "below", &PKVector::findLastBelow, repeated, { { 2, 0 }, { 1, none }, { 5, 3 }, { 9, 4 } } },
        { "rows before the first position", &PKVector::findFirstAtOrAbove, { missing, 1, 2 },
            { { 0.5, 0 }, { 1, 0 }, { 1.5, 2 }, { 2, 2 } } },
        { "one position for all rows", &PKVector::findFirstAtOrAbove, { missing, 2, 2, missing },
            { { 1, 0 }, { 2, 1 } } },
        { "gaps upwards", &PKVector::findFirstAtOrAbove, { 1, missing, missing, 4, missing, 6, missing },
            { { 2, 3 }, { 4, 3 }, { 5, 5 }, { 6, 5 }, { 7, none } } },
        { "gaps downwards", &PKVector::findLastAtOrBelow,
            { missing, 1, missing, missing, 4, missing, 6, missing },
            { { 2, 1 }, { 4, 4 }, { 5, 4 }, { 7, 6 }, { 0, none } } },
        { "nothing known", &PKVector::findLastBelow, { missing, missing }, { { 1, none } } },
        { "nothing", &PKVector::findNearestSorted, {}, { { 1, none } } },
    };
    for (const auto& [name, search, values, answers] : cases)
        for (const auto& [x, expected] : answers)
            EXPECT_EQ((PKVector(values).*search)(x), expected) << name << " " << x;
}

// The plain definition, cell by cell.
static int editDistance(const std::vector<double>& a, const std::vector<double>& b)
{
    // One row is enough: after i elements of a, row[j] holds the distance between them and the
    // first j elements of b. The extra cell stands for an empty b.
    std::vector<int> row(b.size() + 1);
    // Reaches j elements from nothing by j insertions.
    for (size_t j = 0; j < row.size(); ++j)
        row[j] = int(j);
    for (size_t i = 0; i < a.size(); ++i) {
        // Saves the old corner value before the first cell is overwritten with the i + 1 deletions
        // that lead to an empty b.
        int diagonal = std::exchange(row[0], int(i) + 1);
        // The minimum is taken before the exchange, so row[j + 1] is still the value from above,
        // while row[j] is already new. The old cell then becomes the diagonal of the next one. For
        // { 1 } and { 2 } the single cell is min(1 + 1, 1 + 1, 0 + 1) = 1.
        for (size_t j = 0; j < b.size(); ++j)
            diagonal = std::exchange(
                row[j + 1], std::min({ row[j + 1] + 1, row[j] + 1, diagonal + (a[i] != b[j]) }));
    }
    return row.back();
}

TEST(EditDistance, AgreesWithThePlainDefinition)
{
    uint32_t state = 1;
    // Unsigned overflow wraps, which the generator relies on. Dividing by 65536 uses the upper
    // bits, as the lower ones repeat after short periods.
    const auto draw = [&](uint32_t below) { return (state = state * 1664525 + 1013904223) / 65536 % below; };
    for (int round = 0; round < 300; ++round) {
        // Lengths run from 0 to 11, so empty vectors occur too; three possible values keep matches
        // frequent.
        std::vector<double> a(draw(12)), b(draw(12));
        for (auto* values : { &a, &b })
            for (double& value : *values)
                value = draw(3);
        const int distance = editDistance(a, b);
        // The limits reach from below zero to beyond the greatest possible distance of 11. Equal
        // vectors are expected to pass even at -1, hence the separate comparison.
        for (int limit = -1; limit <= 13; ++limit)
            ASSERT_EQ(
                PKVector::withinEditDistance(PKVector(a), PKVector(b), limit), distance <= limit || a == b)
                << "round " << round << ", limit " << limit;
    }
}
