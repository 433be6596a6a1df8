/*
 * Moves a value up or down to a multiple of a power of ten; the two public functions differ only
 * in the direction they hand to toStep.
 */
#include "core/text/roundToStep.h"

static double toStep(int precision, double value, double (*direction)(double))
{
    if (isMissingValue(value) || !isPlainPrecision(precision))
        return value;
    // Whole powers of ten are exact, tenths are not.
    const double scale = powerOfTen(std::abs(precision));
    const double steps = precision < 0 ? value * scale : value / scale;
    const double nearest = std::round(steps);
    // With precision 2, 250 is 2.5 steps: upwards that makes 3 and 300, downwards 2 and 200.
    const double whole = nearlyEqual(steps, nearest) ? nearest : direction(steps);
    return precision < 0 ? whole / scale : whole * scale;
}

double ceilToStep(int precision, double value)
{
    return toStep(precision, value, [](double v) { return std::ceil(v); });
}

double floorToStep(int precision, double value)
{
    return toStep(precision, value, [](double v) { return std::floor(v); });
}
