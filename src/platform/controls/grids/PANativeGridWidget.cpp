/*
 * Drives a PAGridWindow on behalf of its owner and turns changes of selection into "changed"
 * notices on that owner. Rows, columns and selection live in the window, which may not exist, so
 * queries about them test control() and otherwise give empty values. Kept here are only two hold
 * counters, the width of a drawn list and the last clicked cell. Column 0 of the window's model is
 * not counted as a column of the grid, so the first added column has index 1. Ending an edit may
 * delete this object, so code that goes on afterwards checks a PAPeerPointer first.
 */
#include "platform/controls/grids/PANativeGridWidget.h"

#include "platform/controls/PANativeCustomScrollWidget.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/qtTexts.h"
#include "widgets/grids/PKVirtualGridWidget.h"

#include <QHeaderView>
#include <QScrollBar>

#include <cmath>

PAGridWindow* PANativeGridWidget::makeWindow(QWidget& parent)
{
    return new PAGridWindow(*this, &parent);
}

PKVirtualGridWidget& PANativeGridWidget::grid() const
{
    return static_cast<PKVirtualGridWidget&>(*owner());
}

PKSize PANativeGridWidget::size() const
{
    if (!control())
        return {};
    const QScrollBar& across = *control()->horizontalScrollBar();
    const QScrollBar& down = *control()->verticalScrollBar();
    // Leaves room for a scroll bar beside drawn rows, which are laid out before there are enough of them.
    const bool hasBar = down.isVisible() || control()->rows().isDrawnList();
    // The vertical bar may not be showing yet, so its width comes from the size hint. With a
    // control 300 wide and a hint of 17 the rows get 283; std::max keeps a tiny control from
    // giving a negative size.
    const int barWidth = hasBar ? down.sizeHint().width() : 0;
    const int barHeight = across.isVisible() ? across.height() : 0;
    return { float(std::max(control()->width() - barWidth, 0)),
        float(std::max(control()->height() - barHeight, 0)) };
}

PKPoint PANativeGridWidget::scrollOffset() const
{
    if (!control())
        return {};
    return { float(control()->horizontalScrollBar()->value()),
        float(control()->verticalScrollBar()->value()) };
}

void PANativeGridWidget::setScrollOffset(PKPoint offset)
{
    if (control())
        control()->scrollTo(offset);
}

void PANativeGridWidget::commitPending()
{
    if (control())
        control()->finishEdit();
}

void PANativeGridWidget::activate()
{
    if (control())
        control()->setFocus();
}

void PANativeGridWidget::setFont(const PKFont* font)
{
    if (control())
        control()->setFont(qtFont(font));
}

void PANativeGridWidget::setRowCount(int count)
{
    if (!control())
        return;
    // Watches over finishEdit(), whose handler may delete this object. When the count goes from 5
    // to 4, a current row 4 has its edit finished, a current row 3 does not.
    const PAPeerPointer alive(*this);
    if (control()->currentIndex().row() >= count)
        control()->finishEdit(); // the edit must not go with its row: the edited thing may have moved up
    if (!alive)
        return;
    control()->rows().setRowCount(count);
    // A grid that has rows gets a selection by itself, and selectRow raises the notice for it.
    // While notices are held, the choice is left to the caller.
    if (count > 0 && _noticeHolds == 0 && selectedRow() < 0)
        selectRow(0);
}

int PANativeGridWidget::rowCount() const
{
    return control() ? control()->rows().rowCount() : 0;
}

void PANativeGridWidget::removeAllColumns()
{
    if (control())
        control()->rows().removeAllColumns();
}

void PANativeGridWidget::addColumn(std::string_view key, ColumnKind kind, std::string_view title, float width)
{
    if (!control())
        return;
    // Read before the column goes in, because adding it can end the drawn list. If a first column
    // asked for at 200 makes a drawn list, it is stretched and the 200 is remembered; if a second
    // one of 80 ends the list, column 1 goes back to 200 and column 2 gets 80.
    const bool wasDrawnList = control()->rows().isDrawnList();
    control()->addColumn({ std::string(key), kind, toQString(title) });
    control()->horizontalHeader()->setSectionResizeMode(
        1, control()->rows().isDrawnList() ? QHeaderView::Stretch : QHeaderView::Interactive);
    if (wasDrawnList)
        control()->setColumnWidth(1, _drawnListWidth);
    else if (control()->rows().isDrawnList())
        _drawnListWidth = int(std::lround(width));
    control()->setColumnWidth(columnCount(), int(std::lround(width)));
}

void PANativeGridWidget::setColumnWidth(std::string_view key, float width)
{
    const int column = control() ? control()->rows().columnNamed(key) : -1;
    // Covers a missing window, an unknown key and column 0 alike.
    if (column <= 0)
        return;
    // A stretched column takes its width from the view, so the wish is also stored for addColumn
    // to apply once another column ends the drawn list.
    if (control()->rows().isDrawnList())
        _drawnListWidth = int(std::lround(width));
    control()->setColumnWidth(column, int(std::lround(width)));
}

float PANativeGridWidget::columnWidth(std::string_view key) const
{
    const int column = control() ? control()->rows().columnNamed(key) : -1;
    return column > 0 ? float(control()->columnWidth(column)) : 0;
}

int PANativeGridWidget::columnCount() const
{
    // One less than the model has, because its column 0 is left out. That is why columnKey accepts
    // an index equal to this count.
    return control() ? control()->rows().columnCount() - 1 : 0;
}

std::string PANativeGridWidget::columnKey(int index) const
{
    return index >= 0 && index <= columnCount() && control() ? control()->rows().columns()[index].key
                                                             : std::string();
}

std::string PANativeGridWidget::columnTitle(std::string_view key) const
{
    const int column = control() ? control()->rows().columnNamed(key) : -1;
    return column > 0 ? control()->rows().columns()[column].title.toStdString() : std::string();
}

void PANativeGridWidget::setEmptyText(std::string_view text)
{
    if (!control())
        return;
    control()->emptyText = toQString(text);
    control()->viewport()->update();
}

void PANativeGridWidget::setHeaderVisible(bool visible)
{
    if (control())
        control()->horizontalHeader()->setVisible(visible);
}

void PANativeGridWidget::setRowHeight(float height)
{
    if (control())
        control()->setRowHeight(int(std::lround(height)));
}

void PANativeGridWidget::setMultipleSelection(bool multiple)
{
    if (control())
        control()->setSelectionMode(
            multiple ? QAbstractItemView::ExtendedSelection : QAbstractItemView::SingleSelection);
}

void PANativeGridWidget::holdSelectionNotices(bool hold)
{
    // Holds nest: two holds need two releases, and a release too many stays at 0 instead of
    // cancelling the next hold. The last release raises nothing for changes made in the meantime;
    // sendSelectionChanged can be called for that.
    _noticeHolds = std::max(_noticeHolds + (hold ? 1 : -1), 0);
}

void PANativeGridWidget::holdRedraw(bool hold)
{
    _redrawHolds = std::max(_redrawHolds + (hold ? 1 : -1), 0);
    // Only the release that brings the counter back to 0 turns painting on again.
    if (control())
        control()->setUpdatesEnabled(_redrawHolds == 0);
}

void PANativeGridWidget::reloadData()
{
    // Only asks for a repaint; the row count and the selection stay as they are.
    if (control())
        control()->viewport()->update();
}

std::string PANativeGridWidget::tagOf(int row) const
{
    return row >= 0 && row < rowCount() ? grid().cellValue(row, tagColumn) : std::string();
}

bool PANativeGridWidget::isRowInView(int row) const
{
    return control() && control()->isRowInView(row);
}

// A hidden window does not know its size yet, and would scroll too far. Qt shows the row with the window.
void PANativeGridWidget::showRow(int row)
{
    // rowCount() is 0 without a window, so a row that passes the range check also proves that
    // control() can be used.
    if (_redrawHolds == 0 && row >= 0 && row < rowCount() && control()->isVisible())
        control()->showRow(row);
}

bool PANativeGridWidget::selectRow(int row)
{
    if (!control())
        return false;
    // Choosing the row that is already the only selected one ends here, without a notice.
    if (selectedRows() == std::set { row })
        return true;
    const bool exists = row >= 0 && row < rowCount();
    const PAPeerPointer alive(*this); // this ends an edit, whose handler may delete the grid
    // A row out of range clears the selection, and the notice below then carries an empty tag.
    control()->select(exists ? std::set { row } : std::set<int>());
    if (alive && _noticeHolds == 0) {
        showRow(row);
        owner()->raise("changed", tagOf(row));
    }
    return true;
}

bool PANativeGridWidget::selectRows(const std::set<int>& rows)
{
    if (!control() || selectedRows() == rows)
        return true;
    const PAPeerPointer alive(*this);
    // Passes on only rows that exist: of -1, 2 and 9 in a grid of 5 rows, just 2 is selected.
    control()->select({ rows.lower_bound(0), rows.lower_bound(rowCount()) });
    if (alive && _noticeHolds == 0) {
        if (!rows.empty())
            showRow(*rows.begin());
        owner()->raise("changed");
    }
    return true;
}

int PANativeGridWidget::selectedRow() const
{
    const std::set<int> rows = selectedRows();
    // The set is ordered, so this is the topmost of several selected rows.
    return rows.empty() ? -1 : *rows.begin();
}

std::set<int> PANativeGridWidget::selectedRows() const
{
    return control() ? control()->selectedRows() : std::set<int>();
}

void PANativeGridWidget::editCell(int row, std::string_view column)
{
    const PAPeerPointer alive(*this);
    // Selecting can end another edit and raise "changed", so this object and its window are both
    // checked again before the cell is looked up.
    selectRow(row);
    if (!alive || !control())
        return;
    const QModelIndex cell = control()->rows().index(row, control()->rows().columnNamed(column));
    if (control()->startEdit(cell))
        scrollIntoView(*control()->viewport(), control()->visualRect(cell)); // the page may hide the row
}

void PANativeGridWidget::setClickedCell(int row, int column)
{
    _clickedRow = row;
    // Stores the key, not the index, so the answer stays the same when columns change later. The
    // -1 from forgetClick gives an empty key.
    _clickedColumnKey = columnKey(column);
}

void PANativeGridWidget::clearHighlightRanges()
{
    if (!control())
        return;
    control()->highlights.clear();
    control()->viewport()->update();
}

void PANativeGridWidget::addHighlightRange(int first, int last)
{
    if (!control())
        return;
    control()->highlights.emplace_back(first, last);
    control()->viewport()->update();
}

void PANativeGridWidget::sendSelectionChanged()
{
    if (owner() && _noticeHolds == 0)
        owner()->raise("changed", tagOf(selectedRow()));
}

void PANativeGridWidget::setColor(QColor PAGridColors::*part, const PKColor& color)
{
    PAGridWindow* const window = control();
    if (!window)
        return;
    // The member pointer lets one method serve all the colour setters. The header paints in a
    // viewport of its own, so it needs its own update.
    window->colors.*part = qtColor(color);
    window->viewport()->update();
    window->horizontalHeader()->viewport()->update();
}

void PANativeGridWidget::setHeaderBackgroundColor(const PKColor& color)
{
    setColor(&PAGridColors::headerBackground, color);
}

void PANativeGridWidget::setSelectedBackgroundColor(const PKColor& color)
{
    setColor(&PAGridColors::selectedBackground, color);
}

void PANativeGridWidget::setBackgroundColor(const PKColor& color)
{
    setColor(&PAGridColors::background, color);
    setWindowColor(control(), QPalette::Base, color);
}

void PANativeGridWidget::setAlternateBackgroundColor(const PKColor& color)
{
    setColor(&PAGridColors::alternateBackground, color);
}
