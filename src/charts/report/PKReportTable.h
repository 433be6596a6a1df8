#pragma once

#include "core/samples/PKVector.h"

class PKDataSeriesConfig;
class PKRangeItemBase;
class PKThread;

// One series over one range.
struct PKReportColumn {
    const PKDataSeriesConfig* series;
    const PKRangeItemBase* range;
    PKVector x; // numbers or texts, as y; empty for values that stand on their own
    PKVector y;
    std::string xUnitsKey;
    double xOffset = 0; // lets overlapping ranges start together
};

struct PKReportTable {
    std::vector<PKReportColumn> columns;
    bool hasX = false;
    // Without a label the table has no such column.
    std::string seriesLabel;
    std::string rangeLabel;
};

namespace ReportStyle {
inline constexpr std::string_view heading = "\x1BH";
inline constexpr std::string_view normal = "\x1BN";
inline constexpr std::string_view accent = "\x1B"
                                           "A";
} // namespace ReportStyle

// Replaces by blanks what would end a cell or a line, or begin a style.
std::string reportCellText(std::string text);

// Writes values without an x first, then a row for each x. The stripe changes with every row, and goes on in
// the next table of the group.
std::string formatReportTable(const PKReportTable&, bool& stripe, const PKThread&);
