#pragma once

#include <string_view>

class PKRangeItemBase;

inline constexpr std::string_view allRanges = "All Ranges";

// The filter of both lists of ranges: a tag, or a part of the name.
bool rangeMatchesFilter(const PKRangeItemBase&, std::string_view filter);
