/*
 * Rounds floating-point numbers to integers, to decimals or to tidy steps. The conversions to
 * integers round first and then go through saturate, so that the cast meets no value outside its
 * type. Rounding to decimals scales by a power of ten, rounds half away from zero and scales back,
 * while a missing value passes through unchanged.
 */
#include "core/text/numbers.h"

#include <limits>

bool isNaN(double value)
{
    return std::isnan(value);
}

bool isInfinite(double value)
{
    return std::isinf(value);
}

namespace {
template <class Integer> Integer saturate(double value)
{
    using Limits = std::numeric_limits<Integer>;
    if (std::isnan(value))
        return 0;
    // C++ leaves the cast undefined for a double outside the integer's range, so both ends are
    // caught before it.
    if (value <= double(Limits::min()))
        return Limits::min();
    if (value >= double(Limits::max()))
        return Limits::max();
    return Integer(value);
}

double roundHalfAway(double value)
{
    return value > 0 ? std::floor(value + 0.5) : std::ceil(value - 0.5);
}

constexpr double scales[]
    = { 1e7, 1e6, 1e5, 1e4, 1e3, 1e2, 1e1, 1, 0.1, 0.01, 0.001, 1e-4, 1e-5, 1e-6, 1e-7 };

double scaleOf(Exponent exponent)
{
    // The table starts at power -7: hundredths (-2) read scales[5], which is 100.
    return exponent.power >= -7 && exponent.power <= 7 ? scales[exponent.power + 7]
                                                       : std::pow(10.0, -double(exponent.power));
}
} // namespace

int roundToInt(double value)
{
    return saturate<int>(roundHalfAway(value));
}

unsigned roundToUnsigned(double value)
{
    return value > 0 ? saturate<unsigned>(std::floor(value + 0.5)) : 0;
}

int ceilToInt(double value)
{
    const double above = std::ceil(value);
    // 3.0000000000000004 must not climb to 4: above - 1 is 3 and nearly equal, so 3 is taken.
    return saturate<int>(nearlyEqual(value, above - 1) ? above - 1 : above);
}

int floorToInt(double value)
{
    const double below = std::floor(value);
    return saturate<int>(nearlyEqual(value, below + 1) ? below + 1 : below);
}

double roundToDecimals(Exponent exponent, double value)
{
    if (isMissingValue(value))
        return value;
    const double scale = scaleOf(exponent);
    if (!std::isfinite(value * scale)) // so large that it has no decimals
        return value;
    const double rounded = roundHalfAway(value * scale) / scale;
    return nearlyEqual(rounded, 0) ? 0.0 : rounded; // no negative zero
}

float roundToDecimalsFloat(Exponent exponent, float value)
{
    if (value == missingFloat)
        return value;
    const auto scale = float(scaleOf(exponent));
    return float(roundHalfAway(value * scale)) / scale;
}

double ceilKeepMissing(double value)
{
    // The ceiling of -0.5 is a negative zero, which roundToDecimals turns into 0.
    return isMissingValue(value) ? value : roundToDecimals(Exponent(0), std::ceil(value));
}

double floorKeepMissing(double value)
{
    return isMissingValue(value) ? value : roundToDecimals(Exponent(0), std::floor(value));
}

float floorFloat(float value)
{
    return std::floor(value);
}

double niceStep(double value)
{
    if (!(value > 0) || isMissingValue(value))
        return value;
    const double magnitude = std::floor(std::log10(value));
    // 360 has magnitude 2: 4 * 3.6 rounds to 14, and 14 / 4 * 100 gives 350.
    const double parts = magnitude > 1 ? 4 : 1;
    const double scale = std::pow(10.0, -magnitude);
    return roundToDecimals(Exponent(0), parts * value * scale) / parts / scale;
}

double powerOfTen(double power)
{
    return std::pow(10.0, power);
}
