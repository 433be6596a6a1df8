#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class PKRangeItemBase;
class PKWorkoutDocument;

// For the clipboard: exactly the samples that cutSamples would clear, unrounded, with tabs between the cells.
// The channel may be "all". Each recording that has it gives a header line and the rows of all ranges. Empty
// when the ranges hold no such sample; without any range there are only the headers.
std::string rangeSamplesText(const PKWorkoutDocument&,
    const std::vector<std::shared_ptr<PKRangeItemBase>>& ranges, std::string_view channel);
