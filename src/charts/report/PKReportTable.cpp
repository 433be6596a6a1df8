/*
 * Turns a table of series columns into tab-separated text with style marks, merging the columns'
 * rows by x. formatReportTable hands the table to a TableWriter, which asks orderOf for a
 * direction the columns share and gives each column a ColumnReader as its cursor. Values without
 * an x are written first, paired by position. Then nextX picks the x that is due, and the readers
 * standing at it give their cells and move on. Without a shared direction, the readers are first
 * sorted by common ranks.
 */
#include "charts/report/PKReportTable.h"

#include "charts/contents/readableValue.h"
#include "charts/definitions/PKDataSeriesConfig.h"
#include "core/app/PKApp.h"
#include "core/text/text.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <optional>
#include <variant>

namespace {
constexpr unsigned longestCellLine = 70;

enum class RowOrder { Rising, Falling, AsFirstSeen };
using CellLines = std::vector<std::string>;

CellLines wrappedLines(std::string_view text)
{
    CellLines lines;
    // Start moves on by the length of the line just found, so a length of zero would repeat the
    // loop forever; it ends the text instead.
    for (unsigned start = 0, length = 0; start < text.size(); start += length) {
        length = longestCellLine;
        nextWrappedLine(text, start, length);
        if (length == 0)
            break;
        lines.push_back(reportCellText(std::string(text.substr(start, length))));
    }
    return lines;
}

// Nothing when all steps are too small to count.
std::optional<RowOrder> orderOf(const PKVector& x)
{
    if (x.isText())
        return RowOrder::AsFirstSeen;
    const std::vector<double> values = x.values();
    std::optional<RowOrder> order;
    for (size_t i = 1; i < values.size(); ++i) {
        const double step = values[i] - values[i - 1];
        if (nearlyEqual(step, 0))
            continue;
        const RowOrder direction = step > 0 ? RowOrder::Rising : RowOrder::Falling;
        // The first step that counts is compared with itself and passes. So 1, 2, 2, 5 is Rising,
        // while 1, 3, 2 steps by +2 and then -1, which leaves no direction.
        if (order.value_or(direction) != direction)
            return RowOrder::AsFirstSeen;
        order = direction;
    }
    return order;
}

// A column without a step that counts, such as one with a single row, has no say: 1, 2, 3 beside a
// lone 7 is Rising. One column of texts makes the whole table AsFirstSeen, so under Rising or
// Falling every x is a number.
RowOrder orderOf(const PKReportTable& table)
{
    std::optional<RowOrder> common;
    for (const PKReportColumn& column : table.columns) {
        const std::optional<RowOrder> order = orderOf(column.x);
        if (order && common && order != common)
            return RowOrder::AsFirstSeen;
        if (order)
            common = order;
    }
    return common.value_or(RowOrder::AsFirstSeen);
}

using RowKey = std::variant<double, std::string>;

bool isSameRow(const RowKey& a, const RowKey& b)
{
    return a == b || (a.index() == 0 && b.index() == 0 && nearlyEqual(std::get<0>(a), std::get<0>(b)));
}

// Walks down one column.
class ColumnReader {
public:
    explicit ColumnReader(const PKReportColumn& column)
        : _column(column)
        , _units(PKApp::current()->unitsByName(column.series->unitsY()))
    {
        if (column.x.isText()) {
            for (std::string& text : column.x.texts())
                _x.emplace_back(std::move(text));
        } else {
            for (const double value : column.x.values())
                _x.emplace_back(value);
        }
        if (column.y.isText())
            _texts = column.y.texts();
        else
            _values = column.y.values();
        _rows.resize(hasX() ? _x.size() : column.y.count());
        std::iota(_rows.begin(), _rows.end(), 0);
    }

    bool hasX() const { return !_x.empty(); }
    bool isAtEnd() const { return _next >= _rows.size(); }

    // Gives a rank to each x that no column before had.
    void sortAsFirstSeen(std::map<RowKey, size_t>& ranks)
    {
        if (!hasX())
            return;
        // A new x gets the number of x known so far as its rank. If the first column holds B, A,
        // they rank 0 and 1; a second with A, C, B then has the ranks 1, 2, 0 and is read as B, A,
        // C. The stable sort keeps repeated x in their own order.
        std::vector<size_t> rankOfRow;
        for (const RowKey& x : _x)
            rankOfRow.push_back(ranks.try_emplace(x, ranks.size()).first->second);
        std::ranges::stable_sort(_rows, {}, [&](size_t row) { return rankOfRow[row]; });
    }

    RowKey nextX() const
    {
        // Needs a reader that has x and is not at its end. The offset moves numbers only: 605 with
        // an offset of -600 is matched and written as 5.
        const RowKey& x = _x[_rows[_next]];
        const double* const number = std::get_if<double>(&x);
        return number && !isMissingValue(*number) ? RowKey(*number + _column.xOffset) : x;
    }

    // Goes on to the next row, and answers whether this one held a value.
    bool takeCell(CellLines& lines)
    {
        // In rows without x, a reader at its end is still asked while a longer column goes on. It
        // then gives an empty text or a missing value and stays where it is.
        const size_t row = isAtEnd() ? noIndex : _rows[_next++];
        if (_column.y.isText()) {
            const std::string_view text = row < _texts.size() ? _texts[row] : std::string_view();
            lines = wrappedLines(text);
            return !text.empty();
        }
        const double value = row < _values.size() ? _values[row] : missingValue;
        const int precision = _column.series->rounding;
        lines.push_back(_units.format(readableValue(value, value, _units, precision), precision));
        return !isMissingValue(value);
    }

private:
    const PKReportColumn& _column;
    const PKUnits& _units;
    std::vector<RowKey> _x;
    std::vector<double> _values;
    std::vector<std::string> _texts;
    std::vector<size_t> _rows; // in the order in which they are written
    size_t _next = 0;
};

class TableWriter {
public:
    TableWriter(const PKReportTable& table, bool& stripe, const PKThread& thread)
        : _table(table)
        , _stripe(stripe)
        , _thread(thread)
        , _order(orderOf(table))
        , _readers(table.columns.begin(), table.columns.end())
        , _cells(table.columns.size())
    {
        if (_order != RowOrder::AsFirstSeen)
            return;
        std::map<RowKey, size_t> ranks;
        for (ColumnReader& reader : _readers)
            reader.sortAsFirstSeen(ranks);
    }

    std::string write() &&
    {
        writeRowsWithoutX();
        writeRowsByX();
        // The closing style keeps an accent from running on into whatever follows. It also means
        // that a table without rows does not give an empty string.
        return std::move(_text += ReportStyle::normal);
    }

private:
    void writeRowsWithoutX()
    {
        const auto hasMore = [](const ColumnReader& reader) { return !reader.hasX() && !reader.isAtEnd(); };
        // Runs until the longest of these columns ends. A row without any value is passed over
        // unwritten and leaves the stripe as it was.
        while (std::ranges::any_of(_readers, hasMore) && !_thread.shouldQuit()) {
            if (takeCells([](const ColumnReader& reader) { return !reader.hasX(); }))
                writeRow({}, _stripe ? ReportStyle::normal : ReportStyle::accent);
        }
    }

    void writeRowsByX()
    {
        for (auto x = nextX(); x && !_thread.shouldQuit(); x = nextX()) {
            const auto isInRow = [&](const ColumnReader& reader) {
                return reader.hasX() && !reader.isAtEnd() && isSameRow(reader.nextX(), *x);
            };
            if (takeCells(isInRow))
                writeRow(textOf(*x), _stripe ? ReportStyle::accent : ReportStyle::normal);
        }
    }

    std::optional<RowKey> nextX() const
    {
        std::optional<RowKey> next;
        for (const ColumnReader& reader : _readers) {
            if (!reader.hasX() || reader.isAtEnd())
                continue;
            RowKey x = reader.nextX();
            // The first unfinished column leads here, as the ranks put the x it shares with later
            // columns first in those too. Otherwise the smallest or largest x wins: readers at 10,
            // 5 and 5 give 5 when Rising, and the first waits.
            if (_order == RowOrder::AsFirstSeen)
                return x;
            if (!next || (_order == RowOrder::Rising ? x < *next : x > *next))
                next = std::move(x);
        }
        return next;
    }

    std::string textOf(const RowKey& x) const
    {
        if (const auto* text = std::get_if<std::string>(&x))
            return reportCellText(*text);
        const PKReportColumn& first = _table.columns.front();
        const PKUnits& units = PKApp::current()->unitsByName(first.xUnitsKey);
        const int precision = first.series->rounding;
        return units.format(readableX(std::get<double>(x), units, precision), precision);
    }

    // Answers whether any cell holds a value.
    template <class Predicate> bool takeCells(Predicate isInRow)
    {
        bool hasValue = false;
        for (size_t column = 0; column < _readers.size(); ++column) {
            // Clearing comes first, as a reader outside this row would otherwise repeat its
            // previous cell. It also lets takeCell append its number to an empty list.
            _cells[column].clear();
            if (isInRow(_readers[column]))
                hasValue |= _readers[column].takeCell(_cells[column]);
        }
        return hasValue;
    }

    // Writes as many lines as the longest text needs. The labels stand in the table's first line only.
    void writeRow(std::string_view x, std::string_view style)
    {
        // Must be asked before the style is appended, after which the text is no longer empty.
        const bool isFirstRow = _text.empty();
        _text += style;
        _stripe = !_stripe;
        const size_t lineCount = std::ranges::max_element(_cells, {}, &CellLines::size)->size();
        // Cells of three lines and one line make three lines of text, with the second cell blank
        // in the last two. A row whose cells hold no lines still takes one.
        for (size_t line = 0; line < std::max<size_t>(lineCount, 1); ++line) {
            // A label that is not shown still writes its tab, or the cells after it would slip
            // into the wrong column.
            for (const std::string* label : { &_table.seriesLabel, &_table.rangeLabel }) {
                if (!label->empty())
                    writeCell(*label, isFirstRow && line == 0);
            }
            if (_table.hasX)
                writeCell(x, line == 0);
            for (const CellLines& cell : _cells)
                writeCell(line < cell.size() ? cell[line] : std::string_view(), true);
            _text += '\n';
        }
    }

    void writeCell(std::string_view text, bool isShown)
    {
        _text += '\t';
        if (isShown)
            _text += text;
    }

    const PKReportTable& _table;
    bool& _stripe;
    const PKThread& _thread;
    const RowOrder _order;
    std::vector<ColumnReader> _readers;
    std::vector<CellLines> _cells; // of the row at hand
    std::string _text;
};
} // namespace

std::string reportCellText(std::string text)
{
    std::ranges::replace_if(
        text, [](char c) { return c == '\t' || c == '\x1B' || c == '\n' || c == '\r'; }, ' ');
    return text;
}

std::string formatReportTable(const PKReportTable& table, bool& stripe, const PKThread& thread)
{
    // The writer relies on at least one column, for the units of x and for the longest cell. If
    // the thread should quit, the rows written so far are returned.
    return table.columns.empty() ? std::string() : TableWriter(table, stripe, thread).write();
}
