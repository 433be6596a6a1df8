#pragma once

#include "core/keys.h"
#include "core/samples/PKDataFrame.h"

// Every value of the language is a data frame: "y" with its units key in "unitsy", often "x" with "unitsx",
// and sometimes "link" and "x'". These read and build such frames.
using PKExpressionValue = std::unique_ptr<PKDataFrame>;

// The one text of a units channel; empty when it is absent or holds another number of elements.
std::string unitsText(const PKDataFrame&, std::string_view channel = "unitsy");
// A channel that holds one units key.
PKVector unitsVector(std::string_view key);
// Adds the channel, also where there is one of that name.
void replaceVector(PKDataFrame&, std::string_view name, PKVector);
// The only number of a value; missing when "y" is a text or not exactly one element.
double singleNumber(const PKDataFrame&);
// The only text of a value, if that is what it is.
std::optional<std::string> singleText(const PKDataFrame&);

// An empty "y", or the given one, with its units.
PKExpressionValue makeValue(PKVector y = {}, std::string_view unitsKey = UnitsKey::none);
PKExpressionValue makeNumber(double, std::string_view unitsKey = UnitsKey::none);
PKExpressionValue makeText(std::string_view);
