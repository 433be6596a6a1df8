#pragma once

#include "core/units/PKUnits.h"

#include <optional>
#include <string>

// What the user typed into a field or a cell, read more strictly than parseDisplay, for which "25o" is 25.
// Fields keep every character for it: without its letter, "1h30" would be 130 minutes and "40x25" 4,025 km.
//   - the stored value, when all of the trimmed text is a number in his format, with colons in times and
//     paces and a slash in a balance, or a date for date units. A single "." or "," that separates no
//     thousands is the decimal mark, whatever his language writes, save in times and paces. The label of the
//     units may follow ("72 kg", "4:35 min/km" or "4:35 /km"), and times and paces may name their parts
//     ("1h30", "24 h", "45'30");
//   - missingValue for an empty text and for "--";
//   - nothing for any other text: store nothing then, and show the old value again.
std::optional<double> parseEntry(const PKUnits&, std::string_view text);

// With a single "." or "," taken for the decimal mark, also where it could separate thousands.
std::string withOwnDecimalMark(std::string_view text);

// The seconds of a time that names its parts: "1h30", "45'30", "1.5 h", "24:00 h"; nothing for any other
// text. The last part may lack its name, and then counts minutes after hours and seconds after minutes.
std::optional<double> parseNamedTime(std::string_view text);
