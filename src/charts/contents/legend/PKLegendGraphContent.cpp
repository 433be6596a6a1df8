/*
 * Gathers the values of a facet's plots into a table of series by ranges and fits that table into
 * the width of the legend. Calls of addItem fill _series and _ranges; a layout then tries one
 * Brevity after the other. Each try runs arrange, which throws the labels away, puts the items and
 * new labels into cells and lets the table measure itself. The last arrangement made is the one
 * that stays on screen, so a search has to end with arranging its result. Afterwards the items are
 * stretched to their columns and the cells get their colours.
 */
#include "charts/contents/legend/PKLegendGraphContent.h"

#include "charts/contents/childrenOfType.h"
#include "charts/contents/PKLabelContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "core/text/numbers.h"
#include "core/text/text.h"
#include "widgets/contents/PKFont.h"

#include <algorithm>

// How much of itself the legend shows.
struct PKLegendGraphContent::Brevity {
    // Space to the left of a cell; the first cell of a line gets none.
    float gap;
    unsigned letters = noLimit; // of a name
    bool showsUnits = true;
    bool showsOnlyRange = true; // several are always named
    size_t lines = 1; // for the series of one range
    bool isRangeAbove = false; // above these lines, else beside them

    // With 6 letters, "Cadence" stays whole, as its 7 letters are as long as 6 and an ellipsis,
    // while "Distance" becomes "Distan…".
    std::string name(const std::string& whole) const
    {
        // An ellipsis in the place of one letter gains nothing.
        if (letters == noLimit || leftCharacters(whole, letters + 1) == leftCharacters(whole, letters + 2))
            return whole;
        std::string start = leftCharacters(whole, letters);
        // A cut behind a space would leave a hole before the ellipsis: 6 letters of "Heart Rate"
        // give "Heart…", not "Heart …".
        trimText(start);
        return start + "…";
    }
    std::string units(const Series& series) const { return showsUnits ? series.units->label() : ""; }
    std::string unitsAfterValue(const Series& series) const
    {
        // The blank belongs to the units, so that a value without units does not end in one.
        return units(series).empty() ? "" : " " + units(series);
    }
};

// Rows and columns are told apart by their keys alone: name, units and text stay those of the
// first call with a key. The legend and its items keep the address of the units, which therefore
// must outlive them.
void PKLegendGraphContent::addItem(PKPlotContent& plot, const PKUnits& units, int precision,
    std::string_view rowName, std::string_view rowKey, std::string_view columnText,
    std::string_view columnKey)
{
    const size_t row = std::ranges::find(_series, rowKey, &Series::key) - _series.begin();
    if (row == _series.size())
        _series.push_back({ std::string(rowName), std::string(rowKey), &units, {} });
    const size_t column = std::ranges::find(_ranges, columnKey, &Range::key) - _ranges.begin();
    if (column == _ranges.size())
        _ranges.push_back({ std::string(columnText), std::string(columnKey) });
    // Keeps the items of every series parallel to _ranges. When a second range arrives, the rows
    // of all earlier series grow from one item to two, and the new one is null until a plot fills
    // it.
    for (Series& series : _series)
        series.items.resize(_ranges.size());

    // Taken only now, because the push_back and resize above may move what it refers to.
    PKWeakPointer<PKLegendItem>& cell = _series[row].items[column];
    if (cell) {
        cell->addPlot(plot);
    } else {
        cell = &make<PKLegendItem>(*this, plot, rowKey, columnKey, units, precision);
        cell->setFontRecursive(font());
        cell->updateColors();
    }
    plot._legendItem = cell;
}

void PKLegendGraphContent::layout()
{
    // The width goes in as a copy, since each try lays the table out and thereby changes the
    // frame.
    shortenToFit(frame().width);
    stretchItems();
    refresh();
}

// Two anywhere; more only in a facet so high that the plots hardly miss them.
size_t PKLegendGraphContent::mostLines() const
{
    constexpr float shareOfHeight = 0.125f;
    // In a facet 400 high with lines of 16, an eighth is 50, which makes 3 lines; at a height of
    // 200 it would be 1, and the minimum of 2 counts.
    const int lines = floorToInt(parent()->frame().height * shareOfHeight / font()->lineHeight());
    return size_t(std::max(lines, 2));
}

// The names of the series count most: the explorer tells the range as well, and the axes tell the units.
void PKLegendGraphContent::shortenToFit(float width)
{
    constexpr unsigned stillAName = 6;
    constexpr unsigned longestName = 200;
    const float letter = font()->averageCharacterWidth();
    const float gap = std::round(1.5f * letter);
    // The first step that fits wins, so the order is the policy: units are given up before
    // letters, and a single line with names of six letters is preferred to several lines with
    // whole names.
    std::vector<Brevity> fromFullToBrief = {
        { .gap = std::round(3 * letter) },
        { .gap = gap },
        { .gap = gap, .showsOnlyRange = false },
        { .gap = gap, .showsUnits = false, .showsOnlyRange = false },
        { .gap = gap, .letters = stillAName, .showsOnlyRange = false },
        { .gap = gap, .letters = stillAName, .showsUnits = false, .showsOnlyRange = false },
    };
    // Only arrangeSeriesInLine heeds the number of lines. A grid comes out as wide as in an
    // earlier step, so these steps change nothing for it.
    const auto addLines = [&](unsigned letters) {
        for (size_t lines = 2; lines <= mostLines(); ++lines)
            fromFullToBrief.push_back({ .gap = gap,
                .letters = letters,
                .showsUnits = false,
                .showsOnlyRange = false,
                .lines = lines });
    };
    addLines(noLimit);
    // Gives the range its own line: "Last 30 Days" and "Last 90 Days" would both be cut to "Last…".
    if (_keepsRangeName && _series.size() > 1)
        fromFullToBrief.push_back({ .gap = gap, .showsUnits = false, .lines = 2, .isRangeAbove = true });
    fromFullToBrief.push_back({ .gap = gap, .letters = stillAName, .showsOnlyRange = false, .lines = 2 });
    addLines(stillAName);
    // The last resort is the briefest step with a single letter for each name. There is always a
    // step to copy, since mostLines is at least 2.
    fromFullToBrief.push_back(fromFullToBrief.back());
    fromFullToBrief.back().letters = 1;
    for (Brevity& brevity : fromFullToBrief)
        brevity.showsOnlyRange |= _keepsRangeName;
    // Trying a step also arranges it, so the one found is already in place. The last is left out
    // of the search and taken untested when no other fits.
    Brevity brevity = *std::find_if(fromFullToBrief.begin(), fromFullToBrief.end() - 1,
        [&](const Brevity& tried) { return arrange(tried) <= width; });
    if (brevity.letters == noLimit)
        return;

    // Halves the span between a length taken as fitting and one taken as too long: from 6 and 200
    // it tries 103, then 54 if that was too wide, until the two are neighbours.
    unsigned fitting = brevity.letters;
    for (unsigned tooMany = longestName; tooMany - fitting > 1;) {
        brevity.letters = (fitting + tooMany) / 2;
        (arrange(brevity) <= width ? fitting : tooMany) = brevity.letters;
    }
    brevity.letters = fitting;
    // The last length tried may have been too wide, so the fitting one is arranged again.
    arrange(brevity);
    // Even single letters can be too wide; cells that would stick out are then hidden whole.
    for (PKContent* cell : children())
        cell->setVisible(cell->frame().right() <= width);
}

// Replaces whatever an earlier call arranged. The case of one series and one range has to come
// first, as the two after it would match it as well.
float PKLegendGraphContent::arrange(const Brevity& brevity)
{
    removeLabels();
    if (_series.size() == 1 && _ranges.size() == 1)
        arrangeSingleItem(brevity);
    else if (_series.size() == 1)
        arrangeRangesInLine(brevity);
    else if (_ranges.size() == 1)
        arrangeSeriesInLine(brevity);
    else if (!_series.empty())
        arrangeGrid(brevity);
    PKTableContent::layout();
    return frame().width;
}

void PKLegendGraphContent::removeLabels()
{
    // The items must survive, because _series only points to them weakly. They leave the table
    // before its rows are removed and return as children, ready to be placed again.
    const auto items = childrenOfType<PKLegendItem>(*this);
    for (PKLegendItem* item : items)
        removeChild(*item);
    removeAllRows();
    for (PKLegendItem* item : items)
        addChild(*item);
}

// Name and range become part of the item's own text, so in this case there is no label named
// "series|" or "range|".
void PKLegendGraphContent::arrangeSingleItem(const Brevity& brevity)
{
    const Series& series = _series.front();
    const std::string range = brevity.showsOnlyRange ? brevity.name(_ranges.front().text) + "   " : "";
    placeItem(0, 0, series.items[0].get(), 0, brevity.name(series.name) + "   " + range,
        brevity.unitsAfterValue(series));
}

// With one series the units are the same for all values and stand once, behind the last.
void PKLegendGraphContent::arrangeRangesInLine(const Brevity& brevity)
{
    const Series& series = _series.front();
    int column = 0;
    placeLabel(0, column++, "series|" + series.key, brevity.name(series.name), 0);
    for (size_t i = 0; i < _ranges.size(); ++i)
        placeItem(0, column++, series.items[i].get(), brevity.gap, brevity.name(_ranges[i].text) + "  ", "");
    placeText(0, column, brevity.units(series), brevity.gap);
}

void PKLegendGraphContent::arrangeSeriesInLine(const Brevity& brevity)
{
    if (brevity.showsOnlyRange)
        placeLabel(0, 0, "range|" + _ranges.front().key, brevity.name(_ranges.front().text), 0);
    // Rounds up, so that the last line is the shorter one: 5 series in 2 lines make 3 and 2, and
    // the fourth starts the second line.
    const size_t inLine = (_series.size() + brevity.lines - 1) / brevity.lines;
    const int firstLine = brevity.isRangeAbove ? 1 : 0;
    const int firstColumn = brevity.showsOnlyRange && !brevity.isRangeAbove ? 1 : 0;
    for (size_t i = 0; i < _series.size(); ++i) {
        const int line = firstLine + int(i / inLine);
        const int column = firstColumn + int(i % inLine);
        if (firstColumn == 1 && column == 1 && line > 0)
            placeText(line, 0, "", 0); // below the range
        const Series& series = _series[i];
        placeItem(line, column, series.items[0].get(), column == 0 ? 0 : brevity.gap,
            brevity.name(series.name) + "  ", brevity.unitsAfterValue(series));
    }
}

// Row 0 holds the ranges and column 0 the series; the units follow in a column of their own. Two
// series with three ranges fill 3 rows and up to 5 columns.
void PKLegendGraphContent::arrangeGrid(const Brevity& brevity)
{
    int row = 0;
    int column = 0;
    placeText(row, column++, " ", 0);
    for (const Range& range : _ranges)
        placeLabel(row, column++, "range|" + range.key, brevity.name(range.text), brevity.gap);
    for (const Series& series : _series) {
        ++row;
        column = 0;
        placeLabel(row, column++, "series|" + series.key, brevity.name(series.name), 0)
            .setHorizontalAlignment(HorizontalAlignment::Right);
        for (const auto& item : series.items)
            placeItem(row, column++, item.get(), brevity.gap, "", "");
        placeText(row, column, brevity.units(series), brevity.gap);
    }
}

void PKLegendGraphContent::placeItem(
    int row, int column, PKLegendItem* item, float gap, std::string before, std::string after)
{
    if (!item) {
        placeText(row, column, "", 0); // the cells after it stay in their columns
        return;
    }
    // The format has to be set before the value, which builds the text from it.
    item->setFormat(std::move(before), std::move(after));
    item->setValue(missingValue);
    place(row, column, *item, gap);
}

PKContent& PKLegendGraphContent::placeLabel(
    int row, int column, std::string_view name, std::string_view title, float gap)
{
    auto& label = make<PKLabelContent>(*this);
    label.setName(name);
    label.setTitle(title);
    place(row, column, label, gap);
    return label;
}

void PKLegendGraphContent::placeText(int row, int column, std::string_view text, float gap)
{
    auto& plain = make<PKContent>(*this);
    plain.setTitle(text);
    // Without a gap, the column of units takes no room when they are not shown.
    place(row, column, plain, text.empty() ? 0 : gap);
}

void PKLegendGraphContent::place(int row, int column, PKContent& content, float gap)
{
    content.setFontRecursive(font());
    // An earlier layout may have hidden it for lack of room.
    content.setVisible(true);
    content.setInsets({ .left = gap });
    // An item measures itself only while its width is 0; the width it was stretched to before
    // would otherwise stay.
    content.setFrame({});
    content.layout();
    setCellContent(row, column, content);
}

// In a grid the underlines run across their columns.
void PKLegendGraphContent::stretchItems()
{
    for (const Row& row : rows()) {
        for (size_t column = 0; column < row.size(); ++column) {
            if (auto* item = dynamic_cast<PKLegendItem*>(row[column])) {
                item->setFrame(
                    PKRect(item->frame().origin(), { columnWidths()[column], item->frame().height }));
                // Now that the frame has a width, this keeps it and only spreads text and
                // underline over it.
                item->layout();
            }
        }
    }
}

void PKLegendGraphContent::refresh()
{
    for (PKContent* cell : children())
        cell->updateColors();
}

void PKLegendGraphContent::setFont(const PKFont* font)
{
    PKContent::setFont(font);
    // Reaches the cells there are; later ones get the font when they are made or placed.
    for (PKContent* cell : children())
        cell->setFontRecursive(font);
}
