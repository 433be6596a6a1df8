/*
 * Lays out the contents of one list row from the top down. Each add method creates content owned
 * by the card, places it at _left and _top and moves _top below it; a picture moves _left instead.
 * Lines that are too wide are tightened first and cut with an ellipsis last. finish() gives the
 * card its height, adds the compliance bar and hands the content over, so it has to be the last
 * call.
 */
#include "mainwindow/lists/RowCard.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"
#include "widgets/contents/textExtent.h"
#include "widgets/interfaceColors.h"

#include <algorithm>
#include <optional>

namespace {
constexpr float leastCardCharacters = 10;
constexpr float leastNameCharacters = 10;

const PKFont* styleFont(std::string_view style)
{
    return PKApp::current()->headingFont(style);
}

struct Tightness {
    std::string_view figureStyle; // in place of "h4"
    float shareOfGaps;
};
// Tried in this order until the table fits. The last entry needs the smallest share of gaps,
// because hasRoomFor() takes it as the tightest.
constexpr Tightness tighterTables[]
    = { { Setting::h4, 0.75f }, { Setting::default_, 0.7f }, { Setting::h6, 0.6f }, { Setting::h3, 0.5f } };

// Works from the columns' original gaps and styles, so the steps do not add up: a gap of 12
// becomes 9, then 8.4, not 0.7 of 9. Only cells in h4 change their font; captions and units keep
// theirs.
void tighten(PKTableContent& table, const RowCard::Columns& columns, const Tightness& tightness)
{
    for (const PKTableContent::Row& cells : table.rows()) {
        for (size_t column = 0; column < cells.size(); ++column) {
            cells[column]->setInsets({ .left = columns[column].gap * tightness.shareOfGaps });
            if (columns[column].style == Setting::h4)
                cells[column]->setFont(styleFont(tightness.figureStyle));
        }
    }
    table.layout();
}

float textWidth(std::string_view style, std::string_view text)
{
    return textExtent(styleFont(style), TextWrap::SingleLine, unlimitedSize, text).width;
}

// Cuts with an ellipsis: a cut figure must not look like a whole one.
void endAt(float end, PKTableContent& table)
{
    for (const PKTableContent::Row& cells : table.rows()) {
        for (PKContent* const cell : cells) {
            const PKRect frame = cell->frame();
            if (frame.right() <= end)
                continue;
            // With the end at 200, a cell at 180 that is 50 wide keeps 20. One that starts at 210
            // gets width 0 instead of a negative one.
            cell->setFrame({ frame.x, frame.y, std::max(end - frame.x, 0.0f), frame.height });
            cell->setTextWrap(TextWrap::Ellipsis);
        }
    }
}

std::optional<int> complianceColor(std::string_view key)
{
    if (key == Setting::compliancegood)
        return InterfaceColor::good;
    if (key == Setting::compliancewarn)
        return InterfaceColor::warning;
    if (key == Setting::compliancealert)
        return InterfaceColor::alert;
    return {};
}
} // namespace

// _right is computed from _left, which is declared before it. With characters 7 wide, a width of
// 300 gives edges at 14 and 286; a width of 50 is raised to 70, which gives 14 and 56.
RowCard::RowCard(float width)
    : _content(std::make_unique<PKContent>())
    , _padding(std::round(lineHeight(Setting::default_) / 2))
    , _left(std::round(2 * characterWidth(Setting::default_)))
    , _right(std::max(width, leastCardCharacters * characterWidth(Setting::default_)) - _left)
    , _top(_padding)
{
    _content->setFrame({ 0, 0, _right + _left, 0 });
}

float RowCard::characterWidth(std::string_view style)
{
    return styleFont(style)->averageCharacterWidth();
}

float RowCard::lineHeight(std::string_view style)
{
    return styleFont(style)->lineHeight();
}

// Rows may differ in length, but columns must have an entry for each text of the longest row. The
// caller still has to lay the table out before its size can be used.
PKTableContent& RowCard::makeTable(const Columns& columns, const std::vector<Texts>& rows)
{
    auto& table = PKContent::make<PKTableContent>(*_content);
    table.setFrame({ 0, 0, _right - _left, 0 });
    for (size_t row = 0; row < rows.size(); ++row) {
        for (size_t column = 0; column < rows[row].size(); ++column) {
            PKContent& cell = table.cell(int(row), int(column));
            cell.setTitle(rows[row][column]);
            cell.setFont(styleFont(columns[column].style));
            cell.setInsets({ .left = columns[column].gap });
            cell.setHorizontalAlignment(columns[column].alignment);
        }
    }
    return table;
}

// A line may use most of the right margin.
float RowCard::widestLine() const
{
    // Takes the width from the content's frame, because _left may have moved beside a picture. At
    // width 300, with characters 7 wide and _left at 14, a line may be 282.5 wide, against 272
    // between the margins.
    return _content->frame().width - characterWidth(Setting::default_) / 2 - _left;
}

// Reads the content's size, so the content must have its final one by now.
void RowCard::place(PKContent& content)
{
    content.setFrame(PKRect({ _left, _top }, content.frame().size()));
    _top = content.frame().bottom();
}

void RowCard::addHeading(const Columns& columns, const Texts& texts, bool emphasized)
{
    float room = _right - _left;
    if (texts.size() > 1) {
        float beside = leastNameCharacters * characterWidth(Setting::default_);
        for (size_t column = 1; column < texts.size(); ++column)
            beside += textWidth(columns[column].style, texts[column]);
        // The call repeats itself once at most: with a single text this test is skipped.
        if (beside > room) // a row without its name says little
            return addHeading({ columns.front() }, { texts.front() }, emphasized);
    }
    PKTableContent& table = makeTable(columns, { texts });
    for (int column = 0; column < int(texts.size()); ++column) {
        table.setColumnEmphasis(column, emphasized);
        if (column > 0) {
            table.setColumnPlacement(column, ColumnPlacement::Right);
            room -= table.cell(0, column).bounds().width;
        }
    }
    // With 272 between the margins and 90 taken by the right columns, a gap of 14 leaves 168 for
    // the name. A name that stands alone may run into the right margin.
    if (texts.size() > 1)
        room -= 2 * characterWidth(Setting::default_); // the gap between left and right columns
    else
        room = widestLine();

    PKContent& first = table.cell(0, 0);
    const bool isTooLong = room > 0 && first.bounds().width > room;
    // The width is set before layout() so that the layout reckons with it. The cell's frame and
    // ellipsis follow afterwards, when its frame holds the laid-out position.
    if (isTooLong)
        table.setColumnWidth(0, room);
    table.layout();
    if (isTooLong) {
        first.setFrame(PKRect(first.frame().origin(), { room, first.frame().height }));
        first.setTextWrap(TextWrap::Ellipsis);
    }
    place(table);
}

PKTableContent& RowCard::addTable(const Columns& columns, const std::vector<Texts>& rows)
{
    PKTableContent& table = makeTable(columns, rows);
    table.layout();
    // Taken before tightening, because smaller figures may make the table lower.
    const float bottom = _top + table.frame().height; // what follows stays in line with the other cards
    for (const Tightness& tightness : tighterTables) {
        if (table.frame().width <= widestLine())
            break;
        tighten(table, columns, tightness);
    }
    // In the table's own coordinates this is the right edge of the card, as place() will move the
    // table by _left.
    endAt(_content->frame().width - _left, table);
    // Sets a lowered table on the same bottom. From 40 with a height of 20 the bottom is 60;
    // tightened to 16, the table starts at 44 and place() brings _top back to 60.
    _top = bottom - table.frame().height;
    place(table);
    return table;
}

void RowCard::addText(std::string_view style, std::string_view text)
{
    constexpr float above = 2;
    auto& line = PKContent::make<PKTableCellContent>(*_content);
    line.setTitle(text);
    line.setFont(styleFont(style));
    line.setTextWrap(TextWrap::Ellipsis);
    line.setInsets({ .top = above });
    // The height is fixed at one line, and the width is kept from going negative where a picture
    // has used up a narrow card.
    line.setFrame({ 0, 0, std::max(_right - _left, 0.0f), above + lineHeight(style) });
    place(line);
}

// Leaves _top alone and reserves no height: the lines added beside the picture have to be tall
// enough for it. The image is borrowed and must outlive the card's content.
void RowCard::addPicture(PKImage* image, float side)
{
    auto& picture = PKContent::make<PKImageContent>(*_content);
    picture.borrowImage(image);
    picture.setFrame({ _left, std::round(_top), side, side });
    _left += side + characterWidth(Setting::default_);
}

// Measures from the present left edge, so the answer can change once a picture has been added.
bool RowCard::hasRoomFor(std::string_view style, std::string_view text) const
{
    return textWidth(style, text) <= _right - _left;
}

bool RowCard::hasRoomFor(const Columns& columns, const std::vector<Texts>& rows) const
{
    // Adds up the widest text of each column. Texts 30 and 40 wide with gaps of 8 need 34 + 44 =
    // 78.
    const float shareOfGaps = std::rbegin(tighterTables)->shareOfGaps;
    float width = 0;
    for (size_t column = 0; column < columns.size(); ++column) {
        float widest = 0;
        for (const Texts& texts : rows)
            if (column < texts.size())
                widest = std::max(widest,
                    textWidth(columns[column].style, texts[column]) + columns[column].gap * shareOfGaps);
        width += widest;
    }
    return width <= widestLine();
}

float RowCard::height() const
{
    return _top + lineHeight(Setting::default_) / 2;
}

std::unique_ptr<PKContent> RowCard::finish()
{
    // An unknown or empty key gives no colour and so no bar. The bar is half a character wide and
    // stands in the left margin, which is about two characters wide.
    if (const auto color = complianceColor(_compliance)) {
        auto& bar = PKContent::make<PKContent>(*_content);
        bar.setName("compliance");
        bar.setFrame({ 0, _padding, characterWidth(Setting::default_) / 2, height() - 2 * _padding });
        bar.setFillColor(PKApp::current()->paletteColor(*color));
    }
    _content->setFrame({ 0, 0, _content->frame().width, height() });
    return std::move(_content);
}

const PKUnits& libraryUnits(std::string_view variable)
{
    return PKApp::current()->homeDocument()->unitsForVariable(variable);
}

void addTotals(RowCard& card, const CardTotals& totals, int distancePrecision)
{
    using namespace Setting;
    const float wide = 1.5f * RowCard::characterWidth(h4);
    const float narrow = RowCard::characterWidth(h4) / 8;
    const PKUnits& distance = libraryUnits(Metric::distance);
    const PKUnits& stress = libraryUnits(Metric::tss);
    // Figures are in h4 and units in h3, so when room is short addTable() changes the font of the
    // figures only.
    card.addTable({ { h4 }, { h4, wide }, { h3, narrow }, { h4, wide }, { h3, narrow } },
        { { libraryUnits(Metric::duration).formatDisplay(totals.duration, 0),
            distance.formatDisplay(totals.distance, distancePrecision), distance.label(),
            stress.formatDisplay(totals.stress), stress.label() } });
}

void showSelected(PKContent& card, bool selected)
{
    // The mark is set on the card's direct children, not on the card itself, and one refresh then
    // serves them all.
    for (PKContent* line : card.children())
        line->setSelected(selected);
    card.refresh();
}
