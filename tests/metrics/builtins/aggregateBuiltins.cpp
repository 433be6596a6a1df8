/*
 * Evaluates aggregate expressions on small series and literal lists, and compares the numbers,
 * units and texts with values worked out by hand. The fixture's series have a missing value and
 * uneven steps, which shows whether an average weighs samples by time or counts them equally. From
 * there the tests go from one result for a whole series, to selections that keep some rows, to one
 * result for each key. Selections are also averaged, since the time belonging to a row has to
 * survive the selection.
 */
#include "expression/support.h"

namespace {
constexpr double na = missingValue;

class Aggregates : public testing::Test {
protected:
    // No sample lies at 3, so the value at 4 spans two seconds, counted from the missing one at 2.
    // shortride and trip hold the same numbers and differ in the x units: seconds weigh an
    // average, kilometres don't.
    Aggregates()
    {
        parser.give("ride", { 10, na, 20, 40 }, "WATTS", { 1, 2, 4, 5 });
        parser.give("shortride", { 10, na, 20 }, "WATTS", { 1, 2, 4 });
        parser.give("trip", { 10, na, 20 }, "WATTS", { 1, 2, 4 }, "KM");
    }

    SeriesParser parser;
};
} // namespace

// avg(shortride) is (1 * 10 + 2 * 20) / 3 = 50 / 3. After noinvalid, greatest or sortd the plain
// mean is expected, such as (10 + 20 + 40) / 3 for sortd. For the eight numbers with mean 5 the
// squared differences add up to 32, which variance divides by 7 and pvariance by 8. Without keys,
// count leaves out zero as well as missing values.
TEST_F(Aggregates, OneValueForASeries)
{
    check(parser,
        {
            // Each sample counts from the one before it, but only over time.
            { "avg(shortride)", { 50 / 3.0 }, "WATTS" },
            { "avg(trip)", { 15 }, "WATTS" },
            { "avg(noinvalid(shortride))", { 15 }, "WATTS" },
            { "avg(greatest(ride, 2))", { 30 }, "WATTS" },
            { "avg(sortd(ride))", { 70 / 3.0 }, "WATTS" },
            { "avg({10, na, 20})", { 15 } },
            { "avg({})", { na } },
            { "avg({\"a\", \"b\"})", { na } },
            { "sum({1, na, 2})", { 3 } },
            { "sum({})", { 0 } },
            { "count({0, 3, na, 5})", { 2 } },
            { "count({\"a\", \"\", \"--\"})", { 2 } },
            { "length({0, 3, na, 5})", { 4 } },
            { "length(ride)", { 4 } },
            { "max(ride)", { 40 }, "WATTS" },
            { "min({na, 4, 2, 3})", { 2 } },
            { "max({na, na})", { na } },
            { "min({})", { na } },
            { "variance({2, 4, 4, 4, 5, 5, 7, 9})", { 32 / 7.0 } },
            { "pvariance({2, 4, 4, 4, 5, 5, 7, 9})", { 4 } },
            { "stddev({1, na, 3})", { std::sqrt(2) } },
            { "pstddev({2, 4, 4, 4, 5, 5, 7, 9})", { 2 } },
            { "pstddev({5, na})", { na } },
        });
    EXPECT_EQ(texts(parser.evaluate("max({\"b\", \"a\", \"c\"})", nullptr, nullptr)),
        std::vector<std::string> { "c" });
    EXPECT_EQ(texts(parser.evaluate("string({1.5, na})", nullptr, nullptr)),
        (std::vector<std::string> { "1.5", "" }));
}

// Selected rows stay in their old order, so least gives 4 before 2. A count of 2.5 keeps two rows
// from the front but three from the back, and an empty count acts as 1. If there are too few
// numbers, greatest fills up with missing values.
TEST_F(Aggregates, SelectionsKeepTheirRows)
{
    check(parser,
        {
            { "first({1, 2, 3, 4}, 2.5)", { 1, 2 } },
            { "last({1, 2, 3, 4}, 2.5)", { 2, 3, 4 } },
            { "limit({1, 2}, 5)", { 1, 2 } },
            { "first(ride, 0)", {}, "WATTS" },
            { "first({1, 2}, {})", { 1 } },
            { "greatest({3, 5, 1, 5}, 2)", { 5, 5 } },
            { "xx(greatest(ride, 2))", { 4, 5 }, "HHMMSS" },
            { "greatest({na, na, 7}, 2)", { na, 7 } },
            { "least({na, 4, 2}, 2)", { 4, 2 } },
            { "least(5, 0)", {} },
            { "unique({2, 1, 2.00000005, 1, na, 3, na})", { 2, 1, na, 3 } },
            // The time in front of the first sample that is left stays known.
            { "avg(last(ride, 2))", { (2 * 20 + 40) / 3.0 }, "WATTS" },
            { "avg(first(ride, 3))", { 50 / 3.0 }, "WATTS" },
        });
    // Case is ignored when texts are compared, and the first spelling is kept.
    EXPECT_EQ(texts(parser.evaluate("unique({\"Run\", \"run\", \"Bike\"})", nullptr, nullptr)),
        (std::vector<std::string> { "Run", "Bike" }));
    EXPECT_EQ(texts(parser.evaluate("greatest({\"b\", \"a\", \"c\"}, 2)", nullptr, nullptr)),
        (std::vector<std::string> { "b", "c" }));
    // 2147483648 is one more than a signed 32-bit integer holds, and it gets the same message as a
    // negative or missing count.
    for (const char* text : { "first(ride, -1)", "last(ride, na)", "greatest(ride, 2147483648)" })
        checkErrors(parser, { { text, "Count of elements must be 0 or greater." } });
}

TEST_F(Aggregates, OneValueForEachKey)
{
    // Keys that are almost equal share a group: 1 and 1.00000004 give (10 + 20) / 2 = 15. Groups
    // come out in rising order with the missing key last, and key 7 drops out because its only
    // value is missing. Unlike the form without keys, count includes the zero here.
    struct {
        const char* text;
        std::vector<double> keys;
        std::vector<double> y;
    } const cases[] = {
        { "avg({10, 20, 30}, {1, 1.00000004, 2})", { 1, 2 }, { 15, 30 } },
        { "sum({1, 2, 3, na}, {5, na, 5, 7})", { 5, na }, { 4, 2 } },
        { "count({0, 3, na, 5}, {1, 1, 1, 1})", { 1 }, { 3 } },
        { "max({1, 5, -2, -3}, {2, 2, 1, 1})", { 1, 2 }, { -2, 5 } },
        { "min({1, 5, -2, -3}, {2, 2, 1, 1})", { 1, 2 }, { -3, 1 } },
        { "sum({}, {1, 2})", {}, {} },
    };
    for (const auto& [text, keys, y] : cases) {
        const auto value = parser.evaluate(text, nullptr, nullptr);
        expectNumbers(numbers(value), y, text);
        expectNumbers(numbers(value, "x"), keys, text);
    }
    // Z1 and z1 are one key, so its sum is 1 + 2 + 4 = 7, and it sorts after a.
    const auto value
        = parser.evaluate("sum({1, 2, 3, 4}, {\"Z1\", \"z1\", \"a\", \"Z1\"})", nullptr, nullptr);
    EXPECT_EQ(numbers(value), (std::vector<double> { 3, 7 }));
    EXPECT_EQ(texts(value, "x"), (std::vector<std::string> { "a", "Z1" }));
    EXPECT_EQ(unitsText(*parser.evaluate("count(ride, 1)", nullptr, nullptr)), "WATTS");
    checkErrors(parser,
        {
            { "avg({1, 2}, {1, 2, 3})", "Mismatched count while merging." },
            { "count({\"a\", \"b\"}, {1, 1})", "Expected numbers." },
        });
}
