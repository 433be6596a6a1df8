#pragma once

#include "expression/PKExpressionParser.h"

// A time constant or a window must be one number other than zero. While only units are asked for, a setting
// of the athlete has no value yet; then it will do.
inline bool isNonZeroNumber(const PKExpressionParser& parser, const PKDataFrame& argument)
{
    const PKVector* y = argument.findVector("y");
    if (parser.unitsOnly() && y && y->isEmpty())
        return true;
    const double value = singleNumber(argument);
    return !isMissingValue(value) && !nearlyEqual(value, 0);
}
