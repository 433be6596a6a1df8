/*
 * Turns the series of a chart, evaluated over ranges, into tabbed text, grouped by tables that can
 * stand under one header. A collector evaluates each pair of series and range and cuts the columns
 * into tables; neighbours whose headers agree are then joined and written group by group. Within a
 * group, empty columns go before the header is built, as it describes what remains, and row labels
 * are set before the cell alignments are counted. The tables point to the caller's series and
 * ranges, which must therefore live until the report is done.
 */
#include "charts/report/PKReport.h"

#include "charts/definitions/PKGraphConfig.h"
#include "charts/report/PKReportTable.h"
#include "charts/thread/rangeAlignment.h"
#include "core/app/PKApp.h"
#include "core/documents/PKRangeItemBase.h"
#include "core/keys.h"
#include "core/samples/PKDataFrame.h"

#include <algorithm>
#include <span>

namespace {
using TableGroup = std::span<PKReportTable>;

// Puts columns into one table until a break is due or their x has other units.
class TableCollector {
public:
    TableCollector(PKDocumentBase& document, const std::vector<std::string>& selection, PKThread& thread)
        : _document(document)
        , _selection(selection)
        , _thread(thread)
    {
    }

    void addColumn(const PKDataSeriesConfig& series, const PKRangeItemBase& range)
    {
        // Once the thread should quit, the remaining columns are skipped without evaluating them.
        const auto result = _thread.shouldQuit()
            ? nullptr
            : _document.evaluateExpression(&_thread, &range, _selection, series.expression);
        // Leaves a due break pending, so a failed column neither starts an empty table nor loses
        // the break.
        if (!result)
            return;
        const auto channel
            = [&](std::string_view name) { return result->takeVector(name).value_or(PKVector()); };
        const std::string xUnitsKey(series.unitsX().empty() ? UnitsKey::none : series.unitsX());
        // The flag starts out true, so the first column makes a table before back() is ever called
        // on an empty list. The exchange uses the break up.
        if (std::exchange(_isBreakDue, false) || tables.back().columns.back().xUnitsKey != xUnitsKey)
            tables.emplace_back();
        tables.back().columns.push_back({ &series, &range, channel("x"), channel("y"), xUnitsKey });
    }
    // Adds to a break that is already due; a false condition does not cancel it.
    void breakIf(bool condition) { _isBreakDue |= condition; }

    std::vector<PKReportTable> tables; // none without columns

private:
    PKDocumentBase& _document;
    const std::vector<std::string>& _selection;
    PKThread& _thread;
    bool _isBreakDue = true;
};

bool separatesRanges(const PKGraphConfig& chart)
{
    return chart.rangeMode == RangeMode::Facet;
}

bool separatesSeries(const PKGraphConfig& chart)
{
    return chart.seriesLayout == SeriesLayout::Facet;
}

// The order of the loops decides which columns become neighbours. With two series and three ranges
// that all evaluate and share their x units, separate ranges give three tables of two columns,
// separate series two tables of three, both six tables of one, and neither one table of six.
void collectTables(TableCollector& collector, const PKGraphConfig& chart,
    const std::vector<const PKDataSeriesConfig*>& series,
    const std::vector<std::unique_ptr<PKRangeItemBase>>& ranges)
{
    if (separatesRanges(chart) && !separatesSeries(chart)) {
        for (const auto& range : ranges) {
            for (const PKDataSeriesConfig* one : series)
                collector.addColumn(*one, *range);
            collector.breakIf(true);
        }
        return;
    }
    for (const PKDataSeriesConfig* one : series) {
        for (const auto& range : ranges) {
            collector.addColumn(*one, *range);
            collector.breakIf(separatesRanges(chart));
        }
        collector.breakIf(separatesSeries(chart));
    }
}

bool shareHeader(const PKGraphConfig& chart, const PKReportTable& first, const PKReportTable& second)
{
    // Tables of different width never share a header. Where nothing is separated, tables exist
    // because their x units changed, and each keeps its own header. With separate ranges alone,
    // the same series must stand in the same places; with separate series, the y units must agree,
    // and for overlapping ranges the ranges too.
    return std::ranges::equal(
        first.columns, second.columns, [&](const PKReportColumn& a, const PKReportColumn& b) {
            if (!separatesSeries(chart))
                return separatesRanges(chart) && a.series == b.series;
            const bool rangesAgree
                = separatesRanges(chart) || (chart.rangeMode == RangeMode::Overlap && a.range == b.range);
            return rangesAgree && a.series->unitsY() == b.series->unitsY();
        });
}

bool hasAnyValue(const PKVector& vector)
{
    if (vector.isText())
        return std::ranges::any_of(vector.texts(), [](const std::string& text) { return !text.empty(); });
    // An empty vector counts as having no value, since all_of() holds for no elements.
    return !std::ranges::all_of(vector.values(), isMissingValue);
}

template <class Predicate> bool allColumns(TableGroup group, Predicate predicate)
{
    return std::ranges::all_of(
        group, [&](const PKReportTable& table) { return std::ranges::all_of(table.columns, predicate); });
}

void dropWhatIsEmpty(TableGroup group)
{
    // Decided for the whole group, so that its tables have the same cells under their common
    // header.
    const bool hasX = !allColumns(group, [](const PKReportColumn& column) { return !hasAnyValue(column.x); });
    // Goes backwards so that erasing a column does not shift those still to be visited. A column
    // goes only if it is empty in every table of the group, which keeps the tables equally wide
    // and the positions comparable.
    for (size_t position = group.front().columns.size(); position-- > 0;) {
        const auto hasValue
            = [&](const PKReportTable& table) { return hasAnyValue(table.columns[position].y); };
        if (std::ranges::any_of(group, hasValue))
            continue;
        for (PKReportTable& table : group)
            table.columns.erase(table.columns.begin() + ptrdiff_t(position));
    }
    for (PKReportTable& table : group) {
        table.hasX = hasX;
        for (PKReportColumn& column : table.columns) {
            if (!hasX)
                column.x.reset();
        }
    }
}

void alignRanges(PKReportTable& table, const PKDocumentBase& document)
{
    RangeAlignment alignment(document);
    // The first column can speak for all, as the collector starts a new table when the x units
    // change.
    const PKUnits& units = PKApp::current()->unitsByName(table.columns.front().xUnitsKey);
    // Adds every column before the first offset is asked for, so that the offsets can rest on all
    // of them.
    for (const PKReportColumn& column : table.columns)
        alignment.add(units, *column.range, column.x);
    for (PKReportColumn& column : table.columns)
        column.xOffset = alignment.offset(units, column.range->name());
}

std::string seriesHeading(const PKReportColumn& column)
{
    return column.series->title.empty() ? "Data Series" : reportCellText(column.series->title);
}

std::string rangeHeading(const PKReportColumn& column)
{
    return reportCellText(column.range->displayName());
}

std::string unitsLabel(std::string_view key)
{
    return reportCellText(PKApp::current()->unitsByName(key).label());
}

class ReportHeader {
public:
    ReportHeader(const PKGraphConfig& chart, TableGroup group)
        : _first(group.front())
        , _hasSeriesColumn(separatesSeries(chart))
        , _hasRangeColumn(separatesRanges(chart))
    {
        // Here each table is one column, so series and range both become cells at the start of its
        // rows and one header line is enough.
        if (_hasSeriesColumn && _hasRangeColumn)
            _text = "\tData Series\tRange" + unitsCells() + '\n';
        else
            writeLines(group);
    }

    const std::string& text() const { return _text; }
    bool hasRangeColumn() const { return _hasRangeColumn; }

private:
    // Writes what all columns have in common in a line of its own, not above each.
    void writeLines(TableGroup group)
    {
        const PKReportColumn& first = _first.columns.front();
        const auto allShare = [&](auto member) {
            // A single column shares nothing: its heading stays above it. The comparison is of
            // pointers, so two series with equal titles still count as two.
            return _first.columns.size() > 1 && allColumns(group, [&](const PKReportColumn& column) {
                return column.*member == first.*member;
            });
        };
        const bool isOneSeries = allShare(&PKReportColumn::series);
        const bool isOneRange = allShare(&PKReportColumn::range);
        // For one series over ranges A and B with an x, the header is a line with the title, then
        // "\t\tA\tB", then the units. For one separate range with several series, the range moves
        // from the rows to a line of its own.
        if (isOneSeries && !_hasSeriesColumn) {
            writeLine(seriesHeading(first));
        } else if (isOneRange) {
            _hasRangeColumn = false;
            writeLine(rangeHeading(first));
        }
        if (!_hasRangeColumn)
            writeLine(
                (_hasSeriesColumn ? "\tData Series" : "") + (isOneRange ? "" : cells({}, rangeHeading)));
        if (!_hasSeriesColumn)
            writeLine((_hasRangeColumn ? "\tRange" : "") + (isOneSeries ? "" : cells({}, seriesHeading)));
        // At most one label column is left at this point, so this puts no tab or one before the
        // units.
        if (const std::string units = unitsCells(); !units.empty())
            writeLine(std::string(_hasRangeColumn + _hasSeriesColumn, '\t') + units);
    }

    void writeLine(const std::string& line)
    {
        if (!line.empty())
            _text += line + '\n';
    }

    template <class Heading> std::string cells(const std::string& xHeading, Heading heading) const
    {
        std::string line = _first.hasX ? '\t' + xHeading : "";
        for (const PKReportColumn& column : _first.columns)
            line += '\t' + heading(column);
        return line;
    }

    std::string unitsCells() const // empty when nothing has units
    {
        const std::string xLabel = _first.hasX ? unitsLabel(_first.columns.front().xUnitsKey) : "";
        const auto hasUnits
            = [](const PKReportColumn& column) { return column.series->unitsY() != UnitsKey::none; };
        // As soon as one column has units, each gets a cell, so that the labels stay above their
        // columns.
        if (xLabel.empty() && std::ranges::none_of(_first.columns, hasUnits))
            return {};
        return cells(
            xLabel, [](const PKReportColumn& column) { return unitsLabel(column.series->unitsY()); });
    }

    const PKReportTable& _first;
    const bool _hasSeriesColumn;
    bool _hasRangeColumn;
    std::string _text;
};

std::vector<CellAlignment> cellAlignments(const PKReportTable& table)
{
    // Clock times and dates are numbers too, but are aligned like text.
    const auto alignment = [](bool isNumber, std::string_view unitsKey) {
        const bool isClockOrDate = unitsKey == UnitsKey::date || unitsKey == UnitsKey::hhmmss;
        return isNumber && !isClockOrDate ? CellAlignment::Right : CellAlignment::Left;
    };
    // The order has to be that of the cells in a row: the labels that are set, x if there is one,
    // then the columns.
    std::vector alignments(
        size_t(!table.seriesLabel.empty() + !table.rangeLabel.empty()), CellAlignment::Left);
    if (table.hasX)
        alignments.push_back(alignment(table.columns.front().x.isNumeric(), table.columns.front().xUnitsKey));
    for (const PKReportColumn& column : table.columns)
        alignments.push_back(alignment(!column.y.isText(), column.series->unitsY()));
    return alignments;
}

void appendGroup(PKReport& report, TableGroup group, const PKGraphConfig& chart,
    const PKDocumentBase& document, const PKThread& thread)
{
    // Has to come first: the header and the labels below read the front column, which may be gone
    // afterwards.
    dropWhatIsEmpty(group);
    if (group.front().columns.empty())
        return;
    const ReportHeader header(chart, group);
    std::string text(ReportStyle::heading);
    text += (report.empty() ? "" : "\n") + header.text();
    text += ReportStyle::normal;

    bool stripe = true;
    for (PKReportTable& table : group) {
        if (header.hasRangeColumn())
            table.rangeLabel = rangeHeading(table.columns.front());
        if (separatesSeries(chart))
            table.seriesLabel = seriesHeading(table.columns.front());
        // Offsets are needed only where ranges lie over each other, and must be set before the
        // table is formatted.
        if (chart.rangeMode == RangeMode::Overlap)
            alignRanges(table, document);
        text += formatReportTable(table, stripe, thread);
    }
    report.push_back({ std::move(text), cellAlignments(group.front()) });
}
} // namespace

PKReport buildReport(const PKGraphConfig& chart, const std::vector<const PKDataSeriesConfig*>& series,
    const std::vector<std::unique_ptr<PKRangeItemBase>>& ranges, const std::vector<std::string>& selection,
    PKDocumentBase& document, PKThread& thread)
{
    TableCollector collector(document, selection, thread);
    collectTables(collector, chart, series, ranges);

    PKReport report;
    for (TableGroup rest = collector.tables; !rest.empty() && !thread.shouldQuit();) {
        size_t count = 1;
        // Comparing neighbours is enough, because what has to agree is equality of series, ranges
        // or units, which carries on from table to table.
        while (count < rest.size() && shareHeader(chart, rest[count - 1], rest[count]))
            ++count;
        appendGroup(report, rest.first(count), chart, document, thread);
        // If the first two of five tables share a header, they form one group and the next round
        // starts with the remaining three.
        rest = rest.subspan(count);
    }
    return report;
}
