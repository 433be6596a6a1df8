#pragma once

#include <memory>
#include <string>
#include <vector>

class PKDataSeriesConfig;
class PKDocumentBase;
class PKGraphConfig;
class PKRangeItemBase;
class PKThread;

enum class CellAlignment { Left = 0, Right = 1 }; // as a text edit numbers them

// Tables that stand under one header, in the markup of a text edit. Every cell follows a tab.
struct PKReportGroup {
    std::string text;
    std::vector<CellAlignment> alignments; // of the cells of a line
};
using PKReport = std::vector<PKReportGroup>;

// Evaluates these series of the chart over the ranges. Empty when nothing has a value, and of no use once the
// thread was asked to quit.
PKReport buildReport(const PKGraphConfig&, const std::vector<const PKDataSeriesConfig*>& series,
    const std::vector<std::unique_ptr<PKRangeItemBase>>& ranges, const std::vector<std::string>& selection,
    PKDocumentBase&, PKThread&);
