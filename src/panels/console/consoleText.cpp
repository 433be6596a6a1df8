/*
 * Turns the data frame that an expression yields into text for the console. An athlete's lone y
 * value becomes one line; everything else becomes a table with a line of names, a line of units
 * and a line for each row. columnsOf settles which channels appear and in what order, and the
 * headings and rows all run through tabbedLine over that same list, which keeps their cells in
 * line.
 */
#include "panels/console/consoleText.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/samples/PKDataFrame.h"
#include "core/text/text.h"
#include "expression/values.h"

#include <algorithm>

namespace {
struct ResultColumn {
    std::string_view name;
    const PKVector* values;
    const PKUnits* units; // of x and y alone
};

// The frame carries its units in channels of its own: for the axis "y" the tag is read from
// "unitsy".
const PKUnits& unitsOfAxis(const PKDataFrame& result, std::string_view axis, const PKDocumentBase& document)
{
    return document.unitsWithTag(unitsText(result, "units" + std::string(axis)));
}

// A missing channel counts as an empty one, so callers need not tell them apart.
uint32_t countOf(const PKDataFrame& result, std::string_view channel)
{
    const PKVector* const values = result.findVector(channel);
    return values ? values->count() : 0;
}

// Puts x and y in front, then the other channels without the two that carry units. A frame with
// neither x nor y gives no columns, whatever else it holds.
std::vector<ResultColumn> columnsOf(const PKDataFrame& result, const PKDocumentBase& document)
{
    std::vector<ResultColumn> columns;
    for (const std::string_view axis : { "x", "y" }) {
        if (const PKVector* const values = result.findVector(axis))
            columns.push_back({ axis, values, &unitsOfAxis(result, axis, document) });
    }
    if (columns.empty())
        return {};
    for (const auto& [name, values] : result.channels()) {
        if (name != "x" && name != "y" && name != "unitsx" && name != "unitsy")
            columns.push_back({ name, &values, nullptr });
    }
    return columns;
}

// Needs a y with at least one value, which consoleText has checked. A single text in "link"
// follows after a tab.
std::string singleValueText(const PKDataFrame& result, const PKDocumentBase& document)
{
    const PKVector& y = *result.findVector("y");
    std::string text
        = y.isText() ? y.textAt(0) : unitsOfAxis(result, "y", document).formatWithLabel(y.valueAt(0));
    if (const PKVector* const link = result.findVector("link"); link && link->count() == 1 && link->isText())
        text += '\t' + link->textAt(0);
    return text + '\n';
}

std::string resultCellText(const ResultColumn& column, uint32_t row, uint32_t countOfY, int precision)
{
    const PKVector& values = *column.values;
    // A channel without units is shown only if it has as many values as y; otherwise its cells
    // stay blank, as its rows could not be matched.
    if (!column.units && values.count() != countOfY)
        return {};
    if (!values.isNumeric())
        return values.isText() ? values.textAt(row) : std::string();
    const double value = values.valueAt(row);
    if (column.units)
        return isMissingValue(value) ? "--" : column.units->format(value, precision);
    return isMissingValue(value) ? "NA" : formatString("%f", value);
}

template <class Cell> std::string tabbedLine(const std::vector<ResultColumn>& columns, Cell cell)
{
    std::string line;
    for (const ResultColumn& column : columns)
        line.append(line.empty() ? "" : "\t").append(cell(column));
    return line;
}

// Keeps its beginning: where x has no units, those of y stand at the first tab all the same.
std::string headingLine(std::string line)
{
    PKApp::current()->trimRight(line);
    return line.empty() ? line : line + '\n';
}
} // namespace

std::string consoleText(const PKDataFrame& result, const PKDocumentBase& document)
{
    const bool isOfAthlete = document.documentType() == DocumentKind::athlete;
    const uint32_t countOfX = countOf(result, "x");
    const uint32_t countOfY = countOf(result, "y");
    // One y with an x beside it is a point rather than a single value, and still gets the table.
    if (isOfAthlete && countOfY == 1 && countOfX == 0)
        return singleValueText(result, document);

    const std::vector<ResultColumn> columns = columnsOf(result, document);
    std::string text
        = headingLine(tabbedLine(columns, [](const ResultColumn& column) { return column.name; }));
    // The blank behind each label keeps the first cell from being empty, since tabbedLine sets no
    // tab while its line is empty. Without units for x and with "km" for y the line is " \tkm"; if
    // no column has a label, trimming leaves nothing and the line is dropped.
    text += headingLine(tabbedLine(columns,
        [](const ResultColumn& column) { return (column.units ? column.units->label() : "") + ' '; }));
    const int precision = isOfAthlete ? ownPrecision : automaticPrecision;
    for (uint32_t row = 0; row < std::max(countOfX, countOfY); ++row) {
        text += tabbedLine(columns,
            [&](const ResultColumn& column) { return resultCellText(column, row, countOfY, precision); });
        text += '\n';
    }
    if (countOfY > 1)
        text += formatString("(%'.0f rows)\n", double(countOfY));
    return text;
}
