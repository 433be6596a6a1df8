#pragma once

#include "core/units/PKUnits.h"

#include <optional>
#include <string>

// What the user typed into a field or a cell, read more strictly than parseDisplay, for which "25o" is 25.
//   - the stored value, when all of the trimmed text is a number in his format, with colons in times and
//     paces and a slash in a balance, or a date for date units. A single "." or "," that separates no
//     thousands is the decimal mark, whatever his language writes, save in times and paces;
//   - missingValue for an empty text and for "--";
//   - nothing for any other text: store nothing then.
std::optional<double> parseEntry(const PKUnits&, std::string_view text);

// With a single "." or "," taken for the decimal mark, also where it could separate thousands.
std::string withOwnDecimalMark(std::string_view text);
