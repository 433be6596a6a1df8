/*
 * Arranges contents in a grid. The child list owns the cells, while _rows only points to them by
 * row and column, so removeChild has to keep the two in step. Layout first measures the cells,
 * then places them column by column. Widths and placements are stored per column and hold for
 * later cells; fonts, insets, emphasis and alignment go straight to the cells, so rows must be
 * there before those are set.
 */
#include "widgets/contents/PKTableContent.h"

#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"
#include "widgets/interfaceColors.h"

#include <algorithm>

// Changes only the text colour and, unlike the base class, leaves the fill alone. An emphasized
// cell looks like the text of a selected one.
void PKTableCellContent::updateColors()
{
    PKContent::setTextColor(PKApp::current()->paletteColor(
        isSelected() || _emphasized ? InterfaceColor::selectedText : InterfaceColor::text));
}

void PKTableCellHyperlinkContent::setHighlighted(bool highlighted)
{
    // The flag must be stored first, as updateColors reads it.
    PKContent::setHighlighted(highlighted);
    updateColors();
}

void PKTableCellHyperlinkContent::updateColors()
{
    setTextColor(isHighlighted() ? PKColor::fromBytes(0, 120, 206) : PKColor());
    setFillColor(PKColor(0, 0, 0, 0));
}

// Grows the grid up to the wanted place; new slots are null. Row and column must not be negative.
// The reference holds only until the grid grows again.
PKContent*& PKTableContent::slot(int row, int column)
{
    if (size_t(row) >= _rows.size())
        _rows.resize(row + 1);
    Row& cells = _rows[row];
    if (size_t(column) >= cells.size())
        cells.resize(column + 1);
    return cells[column];
}

// Fills an empty slot with a text cell, so asking for a cell also creates it.
PKContent& PKTableContent::cell(int row, int column)
{
    PKContent*& place = slot(row, column);
    if (!place) {
        place = &make<PKTableCellContent>(*this);
        place->setDefaultInsets();
    }
    return *place;
}

// The content must already be a child of this table, as only its slot is set here. The former
// content comes back without a parent and owned by the caller; ignoring the result deletes it.
std::unique_ptr<PKContent> PKTableContent::setCellContent(int row, int column, PKContent& content)
{
    PKContent* const before = slot(row, column);
    // Otherwise the content would be removed from the table and handed back for deletion while
    // still in use.
    if (before == &content)
        return nullptr;
    if (before)
        removeChild(*before);
    slot(row, column) = &content;
    return std::unique_ptr<PKContent>(before);
}

PKImageContent& PKTableContent::setCellImage(int row, int column, std::string_view imageName)
{
    // An empty slot and a cell of another kind both give null here and get a new picture; the old
    // cell is deleted with the ignored result.
    auto* picture = dynamic_cast<PKImageContent*>(slot(row, column));
    if (!picture) {
        picture = &make<PKImageContent>(*this);
        setCellContent(row, column, *picture);
    }
    picture->setDefaultInsets();
    // Only a picture without a width is sized, so a size set earlier survives a change of image.
    // The insets are added because draw takes them off again: 16 pixels with insets of 4 need a
    // frame of 24.
    if (picture->loadNamedImage(imageName, PKApp::current()->paletteColor(InterfaceColor::text))
        && picture->frame().width == 0) {
        const PKEdges& inset = picture->insets();
        picture->setFrame({ 0, 0, picture->image()->width() + inset.left + inset.right,
            picture->image()->height() + inset.top + inset.bottom });
    }
    return *picture;
}

void PKTableContent::setHyperlinkCell(int row, int column, std::string_view text, std::string_view link)
{
    auto& cell = make<PKTableCellHyperlinkContent>(*this, link);
    cell.setTitle(text);
    cell.setDefaultInsets();
    // Replaces whatever was in the slot, even another link, and deletes it.
    setCellContent(row, column, cell);
}

void PKTableContent::removeAllRows()
{
    // Cleared first: each deleted cell calls removeChild, which would otherwise search all rows
    // for it. Column widths and placements stay.
    _rows.clear();
    deleteChildren();
}

// Empties the slot too: the next layout would look at a deleted cell.
void PKTableContent::removeChild(PKContent& child)
{
    for (Row& row : _rows)
        std::ranges::replace(row, &child, nullptr);
    PKContent::removeChild(child);
}

// Goes through cell(), so rows that lack this column get an empty text cell.
template <class Operation> void PKTableContent::forColumn(int column, Operation operation)
{
    for (size_t row = 0; row < _rows.size(); ++row)
        operation(cell(int(row), column));
}

template <class Operation> void PKTableContent::forRow(int row, Operation operation)
{
    // The longest row sets the number of columns. In a table without cells nothing happens, and
    // the row is not created.
    size_t columns = 0;
    for (const Row& cells : _rows)
        columns = std::max(columns, cells.size());
    for (size_t column = 0; column < columns; ++column)
        operation(cell(row, int(column)));
}

void PKTableContent::setColumnFont(int column, const PKFont* font)
{
    forColumn(column, [&](PKContent& cell) { cell.setFont(font); });
}

void PKTableContent::setColumnInsets(int column, const PKEdges& insets)
{
    forColumn(column, [&](PKContent& cell) { cell.setInsets(insets); });
}

void PKTableContent::setColumnEmphasis(int column, bool emphasized)
{
    forColumn(column, [&](PKContent& cell) {
        // Pictures and other contents have no emphasis and are passed over.
        if (auto* text = dynamic_cast<PKTableCellContent*>(&cell))
            text->setEmphasized(emphasized);
    });
}

void PKTableContent::alignColumnRight(int column)
{
    forColumn(column, [](PKContent& cell) { cell.setHorizontalAlignment(HorizontalAlignment::Right); });
}

void PKTableContent::setRowFont(int row, const PKFont* font)
{
    forRow(row, [&](PKContent& cell) { cell.setFont(font); });
}

void PKTableContent::setRowInsets(int row, const PKEdges& insets)
{
    forRow(row, [&](PKContent& cell) { cell.setInsets(insets); });
}

// Adds default settings up to the index. The reference holds only until a later column is added.
PKTableContent::Column& PKTableContent::column(int index)
{
    if (size_t(index) >= _columns.size())
        _columns.resize(index + 1);
    return _columns[index];
}

void PKTableContent::setColumnWidth(int index, float width)
{
    column(index).width = width;
}

void PKTableContent::setColumnPlacement(int index, ColumnPlacement placement)
{
    column(index).placement = placement;
}

// Columns without settings go left; asking does not create any.
ColumnPlacement PKTableContent::placementOf(size_t column) const
{
    return column < _columns.size() ? _columns[column].placement : ColumnPlacement::Left;
}

// Like the setters below, this hands the value to the present children and keeps nothing in the
// table, so cells added later do not get it.
void PKTableContent::setInsets(const PKEdges& insets)
{
    for (PKContent* child : children())
        child->setInsets(insets);
}

void PKTableContent::setTextColor(const PKColor& color)
{
    for (PKContent* child : children())
        child->setTextColor(color);
}

void PKTableContent::setFont(const PKFont* font)
{
    for (PKContent* child : children())
        child->setFont(font);
}

void PKTableContent::setHorizontalAlignment(HorizontalAlignment alignment)
{
    for (PKContent* child : children())
        child->setHorizontalAlignment(alignment);
}

void PKTableContent::setSelected(bool selected)
{
    for (PKContent* child : children())
        child->setSelected(selected);
}

// Gives every cell its natural size, every column its width and every row its height and highest ascent.
void PKTableContent::measureCells(std::vector<float>& ascents)
{
    _columnWidths.clear();
    _rowHeights.assign(_rows.size(), 0);
    ascents.assign(_rows.size(), 0);
    for (size_t row = 0; row < _rows.size(); ++row) {
        const Row& cells = _rows[row];
        // Rows may differ in length; the maximum keeps a short row from cutting off columns
        // already measured.
        _columnWidths.resize(std::max(_columnWidths.size(), cells.size()));
        for (size_t column = 0; column < cells.size(); ++column) {
            PKContent* const cell = cells[column];
            if (!cell)
                continue;
            // For a text cell this follows the title, not the old frame, so a cell can shrink
            // again. A picture reports its frame and so keeps its size.
            const PKSize size = cell->bounds().size();
            cell->setFrame(PKRect(cell->frame().origin(), size));
            const float fixedWidth = column < _columns.size() ? _columns[column].width : 0;
            // A width above 0 set for the column overrides its contents. Cells of 60 and 95 give
            // 95, but with a set width of 80 they give 80.
            _columnWidths[column] = fixedWidth > 0 ? fixedWidth : std::max(_columnWidths[column], size.width);
            _rowHeights[row] = std::max(_rowHeights[row], size.height);
            ascents[row] = std::max(ascents[row], cell->font()->ascent());
        }
    }
}

void PKTableContent::layout()
{
    std::vector<float> ascents;
    measureCells(ascents);

    float leftWidth = 0;
    float rightWidth = 0;
    for (size_t column = 0; column < _columnWidths.size(); ++column) {
        const ColumnPlacement placement = placementOf(column);
        if (placement == ColumnPlacement::Left)
            leftWidth += _columnWidths[column];
        else if (placement == ColumnPlacement::Right)
            rightWidth += _columnWidths[column];
    }
    // The right columns end at the table's edge, but keep a distance to the left ones.
    const float gap = 2 * PKApp::current()->standardFont()->averageCharacterWidth();
    // With 100 for the left columns, a gap of 14 and 60 for the right ones, a frame of 300 starts
    // the right columns at 240. A frame of 150 would start them at 90, so they go to 114 and the
    // table becomes wider.
    const float rightStart = std::max(leftWidth + gap, frame().width - rightWidth);

    PKRect area;
    float top = 0;
    for (size_t row = 0; row < _rows.size(); ++row) {
        float left = 0;
        float right = rightStart;
        for (size_t column = 0; column < _rows[row].size(); ++column) {
            PKContent* const cell = _rows[row][column];
            if (!cell)
                continue;
            const float columnWidth = _columnWidths[column];
            const ColumnPlacement placement = placementOf(column);
            // A column placed neither left nor right stays at 0 and takes no room from the others.
            float x = 0;
            if (placement == ColumnPlacement::Left)
                x = std::exchange(left, left + columnWidth);
            else if (placement == ColumnPlacement::Right)
                x = std::exchange(right, right + columnWidth);

            const PKSize size = cell->frame().size();
            const HorizontalAlignment alignment = cell->horizontalAlignment();
            if (alignment == HorizontalAlignment::Right)
                x += columnWidth - size.width;
            else if (alignment == HorizontalAlignment::Center)
                x += (columnWidth - size.width) / 2;
            // Puts the text of a row on one baseline: next to an ascent of 12, a cell with 9 moves
            // down by 3.
            const PKRect place({ x, top + ascents[row] - cell->font()->ascent() }, size);
            cell->setFrame(place);
            area.unionWith(place);
        }
        top += _rowHeights[row];
    }
    // The table takes the size its cells cover and keeps its origin. The next layout starts from
    // this width, so a wider table needs a new frame first.
    setFrame(PKRect(frame().origin(), area.size()));
}
