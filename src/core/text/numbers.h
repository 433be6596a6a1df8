#pragma once

#include <cfloat>
#include <cmath>

// A missing number is the largest finite value, in memory, in files and in expressions.
inline constexpr double missingValue = DBL_MAX;
inline constexpr float missingFloat = FLT_MAX;
constexpr bool isMissingValue(double value)
{
    return value == missingValue;
}
// NaN and the infinities never travel: they become missing where they arise.
inline double finiteOrMissing(double value)
{
    return std::isfinite(value) ? value : missingValue;
}

bool isNaN(double);
bool isInfinite(double);

// Equal within the last digits of a double.
inline bool nearlyEqual(double a, double b)
{
    return std::fabs(a - b) < std::fabs(a + b) * 2.220446049250313e-15 || std::fabs(a - b) < DBL_MIN;
}

// Rounds half away from zero. All of these saturate at the ends of their type; a NaN gives 0.
int roundToInt(double);
unsigned roundToUnsigned(double);
int ceilToInt(double);
int floorToInt(double);

// A power of ten, as a type of its own so that nobody swaps it with the value: -2 is hundredths, 1 tens.
struct Exponent {
    explicit constexpr Exponent(int power)
        : power(power)
    {
    }
    int power;
};
double roundToDecimals(Exponent, double value);
float roundToDecimalsFloat(Exponent, float value);
double ceilKeepMissing(double);
double floorKeepMissing(double);
float floorFloat(float);

// A step for an axis or a loop: one significant digit, from 100 on quarters of the leading digit.
double niceStep(double);
double powerOfTen(double);
