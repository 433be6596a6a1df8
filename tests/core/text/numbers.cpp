/*
 * Pins down how doubles are rounded to integers and to decimals, compared with a tolerance and
 * turned into round step sizes. The marker for a missing value must stay recognizable: integers
 * end at their upper limit, while the decimal functions hand it back unchanged.
 */
#include "core/text/numbers.h"

#include <climits>
#include <gtest/gtest.h>
#include <limits>

namespace {
constexpr double infinity = std::numeric_limits<double>::infinity();
}

TEST(Numbers, RoundToIntegersAndSaturate)
{
    // Halves go away from zero. Casting a double that is out of range is undefined, so such values
    // stop at the nearest limit and NaN becomes 0.
    EXPECT_EQ(roundToInt(-2.5), -3);
    EXPECT_EQ(roundToInt(2.5), 3);
    EXPECT_EQ(roundToInt(missingValue), INT_MAX);
    EXPECT_EQ(roundToInt(-infinity), INT_MIN);
    EXPECT_EQ(roundToInt(NAN), 0);
    EXPECT_EQ(roundToUnsigned(-0.6), 0u);
    EXPECT_EQ(roundToUnsigned(4294967294.5), 4294967295u);
    EXPECT_EQ(roundToUnsigned(missingValue), UINT_MAX);
    // This is the double just below 3, where a strict floor would give 2; an error in the last bit
    // is forgiven, but 2.99 is still cut.
    EXPECT_EQ(floorToInt(2.9999999999999996), 3);
    EXPECT_EQ(floorToInt(2.99), 2);
    EXPECT_EQ(ceilToInt(3.0000000000000004), 3);
    EXPECT_EQ(ceilToInt(3.01), 4);
    EXPECT_EQ(ceilToInt(missingValue), INT_MAX);
}

TEST(Numbers, RoundToDecimals)
{
    EXPECT_EQ(roundToDecimals(Exponent(-2), 1.005), 1.0); // the double is a little less
    // The exponent is the power of ten that is kept, so 1 rounds to tens.
    EXPECT_EQ(roundToDecimals(Exponent(1), -15), -20);
    EXPECT_EQ(roundToDecimals(Exponent(-9), 1.23456789051), 1.234567891);
    // A zero that kept its sign could be printed as "-0".
    EXPECT_FALSE(std::signbit(roundToDecimals(Exponent(-2), -0.004)));
    EXPECT_EQ(roundToDecimals(Exponent(0), missingValue), missingValue);
    // Scaling by 100 would overflow to infinity.
    EXPECT_EQ(roundToDecimals(Exponent(-2), 1e307), 1e307);
    EXPECT_EQ(roundToDecimalsFloat(Exponent(-1), 0.25f), 0.3f);
    EXPECT_EQ(roundToDecimalsFloat(Exponent(-1), missingFloat), missingFloat);
    EXPECT_EQ(ceilKeepMissing(1.2), 2);
    EXPECT_EQ(floorKeepMissing(missingValue), missingValue);
}

TEST(Numbers, NearlyEqualAndNiceSteps)
{
    EXPECT_TRUE(nearlyEqual(1.0, 1.0 + 1e-15));
    EXPECT_FALSE(nearlyEqual(0.0, 1e-300));
    EXPECT_TRUE(nearlyEqual(0.0, 1e-310));
    const std::pair<double, double> steps[]
        = { { 37, 40 }, { 0.23, 0.2 }, { 0.075, 0.08 }, { 99, 100 }, { 180, 175 }, { 1234, 1250 } };
    for (auto [value, step] : steps)
        EXPECT_DOUBLE_EQ(niceStep(value), step) << value;
}
