#pragma once

#include "core/text/numbers.h"

// Precisions outside this range mean "as many digits as there are".
constexpr bool isPlainPrecision(int precision)
{
    return precision >= -7 && precision <= 7;
}

// The nearest multiple of 10^precision at or above the value, or at or below it. A value that is such a
// multiple but for the last digits of a double stays: 0.7 is 7 tenths, though 0.7 / 0.1 is less than 7.
double ceilToStep(int precision, double value);
double floorToStep(int precision, double value);
