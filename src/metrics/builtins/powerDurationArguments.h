#pragma once

#include "expression/PKExpressionParser.h"
#include "metrics/PKPowerDuration.h"

// What the power-duration built-ins ask of their first argument, a mean-maximal curve of powers.

// Whether there are powers at all. When there are none, the parser fails.
bool hasPowers(PKExpressionParser&, const PKDataFrame& curve);
bool isPowerCurve(const PKDataFrame&);
// Fails with an error that names the built-in and the units that it accepts.
std::nullptr_t refusePowers(
    PKExpressionParser&, std::string_view builtin, std::string_view accepted = "watts or watts/kg");

// Null when no model fits the curve.
PKFittedPowerDuration modelOf(const PKDataFrame& curve);
