/*
 * Rounds a value to a decimal place picked from the size of a reference value, unless a precision
 * is already set.
 */
#include "charts/contents/readableValue.h"

#include "core/keys.h"
#include "core/text/roundToStep.h"
#include "core/units/PKUnits.h"

#include <algorithm>
#include <cmath>

double readableValue(double value, double largest, const PKUnits& units, int precision)
{
    if (isMissingValue(value) || !std::isfinite(value) || isPlainPrecision(precision)
        || units.precision() != automaticPrecision)
        return value;
    constexpr double finest = 1e-7;
    const int leadingDigit = floorToInt(std::log10(std::max(std::fabs(largest), finest)));
    // A largest value of 12.3 has its leading digit at 1, which gives -2, two decimals; from 1000
    // upwards it is whole numbers.
    return roundToDecimals(Exponent(std::clamp(leadingDigit - 3, -7, 0)), value);
}

double readableX(double x, const PKUnits& units, int precision)
{
    return units.hasKey(UnitsKey::hhmmss) ? x : readableValue(x, x, units, precision);
}
