#pragma once

#include "core/documents/PKDocumentBase.h"
#include "core/units/PKUnits.h"
#include "expression/PKExpressionParser.h"

// Whether the argument can be a time constant or a window. It may be empty while only units are asked for:
// the athlete's settings have no value yet.
inline bool isNonZeroNumber(const PKExpressionParser& parser, const PKDataFrame& argument)
{
    const PKVector* y = argument.findVector("y");
    if (parser.unitsOnly() && y && y->isEmpty())
        return true;
    const double value = singleNumber(argument);
    return !isMissingValue(value) && !nearlyEqual(value, 0);
}

// The units key that the user's system of units gives a variable.
inline std::string_view unitsOfVariable(
    const PKExpressionParser& parser, std::string_view variable, std::string_view otherwise)
{
    const PKDocumentBase* document = parser.document();
    return document ? std::string_view(document->unitsForVariable(variable).key()) : otherwise;
}
