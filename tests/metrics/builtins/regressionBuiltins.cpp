/*
 * Checks the fit of a straight line through a series: its slope, its intercept, the share of
 * variance it explains and the line itself. Plain lists are fitted against positions 0, 1, 2 and
 * so on, named series against their own x. Much of the table is about data that leave one of these
 * results undetermined.
 */
#include "core/app/PKApp.h"
#include "expression/support.h"

namespace {
constexpr double na = missingValue;
}

TEST(Regression, FitsAStraightLine)
{
    SeriesParser parser;
    std::vector<double> days;
    std::vector<double> kilograms;
    for (int i = 0; i < 1000; ++i) {
        // Day numbers are large beside their spread of 1000, which puts the precision of the sums
        // to the test. The intercept lies far outside the data: 70 − 43000 × 0.001 = 27.
        days.push_back(43000 + i);
        kilograms.push_back(70 + i * 0.001);
    }
    parser.give("weights", kilograms, "KG", days, "DATE");
    parser.give("gap", { 2, na, 6 }, "METERS", { 0, 1, 2 });
    parser.give("flat", { 5, 5, 5 }, "WATTS", { 0, 1, 2 });
    parser.give("upright", { 1, 2 }, "WATTS", { 3, 3 });
    parser.give("atzero", { 1, 2 }, "WATTS", { 0, 0 });
    parser.give("around", { 1, 5 }, "WATTS", { -1, 1 });
    // Missing samples are left out, so gap is fitted through (0, 2) and (2, 6). For {1, 2, 1, 2}
    // the share is 1² / (5 × 1) = 0.2. With all samples at x = 0 the intercept is still their
    // mean, 1.5, but at x = 3 it is missing.
    check(parser,
        {
            { "slrm({1, 2, 3})", { 1 } },
            { "slrb({1, 2, 3})", { 1 } },
            { "slrrsq({1, 2, 3})", { 1 } },
            { "slr({1, 2, 3})", { 1, 3 } },
            { "xx(slr({1, 2, 3}))", { 0, 2 } },
            { "slrrsq({1, 2, 1, 2})", { 0.2 } },
            { "slrm(gap)", { 2 }, "METERSPERSECOND" },
            { "slrb(gap)", { 2 } },
            { "slrm(flat)", { 0 }, "CUSTOMW/s" },
            { "slrb(flat)", { 5 } },
            { "slrrsq(flat)", { na } },
            { "slrm(upright)", { na }, "CUSTOMW/s" },
            { "slrb(upright)", { na } },
            { "slrb(atzero)", { 1.5 } },
            { "slrm(around)", { 2 }, "CUSTOMW/s" },
            { "slrb(around)", { 3 } },
            { "slrm({na, na})", { na } },
            { "slrb({na, na})", { na } },
            { "slrm(5)", {} },
            { "slr(5)", {} },
        });
    EXPECT_NEAR(numbers(parser.evaluate("slrm(weights)", nullptr, nullptr))[0], 0.001, 1e-15);
    EXPECT_NEAR(numbers(parser.evaluate("slrb(weights)", nullptr, nullptr))[0], 27, 1e-9);
    // A line that cannot be fitted still gives a value, but one without a y vector.
    EXPECT_FALSE(parser.evaluate("slr(upright)", nullptr, nullptr)->findVector("y"));
}
