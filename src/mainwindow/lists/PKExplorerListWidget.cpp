/*
 * Keeps a grid's rows, selection and scroll position in step with a list of items, and turns items
 * into cards as rows are drawn. Relists and selections asked for during a hold are noted and
 * carried out by settle on the last release: first the relist, then the selection, so that the
 * selection is looked up among the new rows. rebuildRows gets the items from the derived class and
 * finds the selected ones again by key, as row numbers change. The hold count also silences
 * actions, and settle raises it itself while it works.
 */
#include "mainwindow/lists/PKExplorerListWidget.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "mainwindow/lists/RowCard.h"

#include <algorithm>
#include <utility>

namespace {
constexpr float firstColumnCharacters = 30; // it follows the list's width from then on
constexpr int keptRowsAround = 50; // a few screens to either side
} // namespace

PKExplorerListWidget::PKExplorerListWidget(
    PKCustomWidget* parent, std::string_view caption, Selection selection)
    : PKVirtualGridWidget(parent)
{
    setHeaderVisible(false);
    setEmptyText({});
    addColumn("column", ColumnKind::Custom, caption, firstColumnCharacters);
    nativeWidget()->setMultipleSelection(selection == Selection::Several);
}

void PKExplorerListWidget::holdUpdates(bool hold)
{
    if (hold)
        ++_holdCount;
    else if (_holdCount > 0 && --_holdCount == 0)
        settle();
}

void PKExplorerListWidget::updateList()
{
    _isRelistPending = true;
    if (_holdCount == 0)
        settle();
}

void PKExplorerListWidget::clearList()
{
    // Takes effect at once, even during a hold. What was waiting is dropped with the rows, as it
    // was meant for them.
    nativeWidget()->setRowCount(0);
    setEmptyText({});
    _items.clear();
    _contents.clear();
    _isRelistPending = false;
    _deferredKeys.reset();
    _deferredRow.reset();
    _owesChanged = true;
}

void PKExplorerListWidget::settle()
{
    // Compared by key at the end: a selected row that moves from 2 to 5 is no change, one that has
    // gone is.
    const PKTagSet before = selectedKeys();
    bool owesChanged = false;

    ++_holdCount; // nobody hears of the steps
    // The request is used up even without a document, but _owesChanged then waits for a relist
    // that takes place.
    if (std::exchange(_isRelistPending, false) && hasDocument()) {
        rebuildRows();
        owesChanged = std::exchange(_owesChanged, false);
    }
    applyDeferredSelection();
    // Comes before the notice, so that a listener who selects or relists is served at once and not
    // put off.
    --_holdCount;

    if (owesChanged || selectedKeys() != before)
        raise(Action::changed);
}

// Stays where it is scrolled to when rows only come or go, as the user may be reading there. Goes along with
// the selected row that was in view when rows only move, as after a new name or date.
void PKExplorerListWidget::rebuildRows()
{
    PKNativeGridWidget& grid = *nativeWidget();
    // All of this has to be read before _items is replaced, as keys are looked up by row in the
    // old list.
    const PKTagSet selected = selectedKeys();
    const PKPoint offset = grid.scrollOffset();
    const size_t count = _items.size();
    const int row = selectedRow();
    const bool wasInView = grid.isRowInView(row);
    _wasEmpty = count == 0;
    _items = listItems();
    // The cards are stored by row number, and a number may now stand for another item.
    _contents.clear();

    grid.holdSelectionNotices(true); // so the grid neither selects a row of its own nor scrolls to one
    grid.setRowCount(int(_items.size()));
    if (!_items.empty())
        grid.setRowHeight(tallestRow());
    grid.selectRows(rowsWithKeys(selected));
    grid.holdSelectionNotices(false);
    // Restored after the selection, and before showRow, which may scroll on from there.
    grid.setScrollOffset(offset);
    // With 10 rows before and after, a selected row that goes from 2 to 7 has moved. With 11 rows
    // after, the shift is put down to the new row and the view stays.
    const bool hasMoved = _items.size() == count && selectedRow() != row;
    // The exchange stands first so that the wish to follow is used up by this relist in either
    // case.
    if (std::exchange(_followsSelection, false) || (wasInView && hasMoved))
        grid.showRow(selectedRow());
    grid.reloadData();
    // Runs last, as it may ask how many rows are shown.
    updateControls();
}

void PKExplorerListWidget::applyDeferredSelection()
{
    // At most one of the two is set, since selectKeys and selectRow each reset the other's. The
    // grid is called directly below: this class's own selectRow would only defer again while
    // settle holds.
    const auto keys = std::exchange(_deferredKeys, {});
    const auto row = std::exchange(_deferredRow, {});
    if (keys) {
        const std::set<int> rows = rowsWithKeys(*keys);
        if (rows.empty())
            nativeWidget()->selectRow(defaultRow());
        else
            nativeWidget()->selectRows(rows);
    } else if (row)
        nativeWidget()->selectRow(*row);
}

float PKExplorerListWidget::tallestRow() const
{
    std::set<int> measured;
    float tallest = 0;
    for (const Item& item : _items) {
        // Only the first item of each class is laid out, so a thousand athletes with and without
        // news cost two cards.
        if (!measured.insert(item->heightClass()).second)
            continue;
        RowCard card(size().width);
        item->fillCard(card);
        tallest = std::max(tallest, card.height());
    }
    return tallest;
}

PKExplorerListWidget::Item PKExplorerListWidget::itemAt(int row) const
{
    // The sign is tested first, as -1 would turn into a huge size_t.
    return row >= 0 && size_t(row) < _items.size() ? _items[row] : nullptr;
}

PKExplorerListWidget::Item PKExplorerListWidget::clickedItem() const
{
    return itemAt(nativeWidget()->clickedRow());
}

PKExplorerListWidget::Items PKExplorerListWidget::selectedItems() const
{
    Items items;
    for (const int row : nativeWidget()->selectedRows()) {
        if (Item item = itemAt(row))
            items.push_back(std::move(item));
    }
    return items;
}

PKTagSet PKExplorerListWidget::selectedKeys() const
{
    PKTagSet keys;
    for (const Item& item : selectedItems())
        keys.insert(item->key());
    return keys;
}

std::set<int> PKExplorerListWidget::rowsWithKeys(const PKTagSet& keys) const
{
    std::set<int> rows;
    // Stops once there are as many rows as keys, which relies on keys being unique in the list. A
    // key without a row makes it search to the end.
    for (size_t row = 0; row < _items.size() && rows.size() < keys.size(); ++row) {
        if (keys.contains(_items[row]->key()))
            rows.insert(int(row));
    }
    return rows;
}

bool PKExplorerListWidget::selectKeys(const PKTagSet& keys)
{
    if (_holdCount > 0) {
        // The last request before the release wins, whether it was for keys or for a row.
        _deferredKeys = keys;
        _deferredRow.reset();
        return true;
    }
    const std::set<int> rows = rowsWithKeys(keys);
    // Unlike a deferred selection, this does not fall back on the default row: with no match the
    // grid gets an empty set.
    nativeWidget()->selectRows(rows);
    return !rows.empty();
}

bool PKExplorerListWidget::selectRow(int row, bool notifyAgain)
{
    if (_holdCount == 0)
        return PKVirtualGridWidget::selectRow(row, notifyAgain);
    // notifyAgain is not kept; settle decides by the keys whether to raise "changed".
    _deferredRow = row;
    _deferredKeys.reset();
    return true;
}

bool PKExplorerListWidget::sendAction(
    std::string_view sender, std::string_view action, std::string_view argument)
{
    return _holdCount > 0 || PKVirtualGridWidget::sendAction(sender, action, argument);
}

void PKExplorerListWidget::refresh()
{
    using namespace InterfaceColor;
    const auto color = [](int index) { return PKApp::current()->paletteColor(index); };
    // Finished cards carry their colours, so they are made anew with the new palette when next
    // drawn.
    _contents.clear();
    PKNativeGridWidget& grid = *nativeWidget();
    grid.setSelectedTextColor(color(selectedText));
    grid.setSelectedBackgroundColor(color(selection));
    grid.setTextColor(color(InterfaceColor::text));
    grid.setBackgroundColor(color(bar));
    grid.setAlternateBackgroundColor(color(bar));
    setBarColors(color(bar), color(rule));
    setButtonColors({ fieldText, selectedFieldText, disabledText, hoverText, bar, selection });
}

PKContent* PKExplorerListWidget::rowContent(int row)
{
    const Item item = itemAt(row);
    if (!item)
        return nullptr;
    const float width = size().width;
    // A card is laid out for one width, so a new width makes them all stale.
    if (std::exchange(_contentsWidth, width) != width)
        _contents.clear();
    // Drawing row 200 keeps rows 150 to 250, at most 101 cards however far the user scrolls. The
    // list owns them: a returned pointer may dangle after a call for a distant row, a relist or a
    // refresh.
    _contents.erase(_contents.begin(), _contents.lower_bound(row - keptRowsAround));
    _contents.erase(_contents.upper_bound(row + keptRowsAround), _contents.end());

    // Adds an empty entry for a row not yet there, which is filled at once below.
    std::unique_ptr<PKContent>& content = _contents[row];
    if (!content) {
        RowCard card(width);
        item->fillCard(card);
        content = card.finish();
    }
    return content.get();
}

void PKExplorerListWidget::drawCell(PKDrawingContext& context, int row, std::string_view, bool selected)
{
    PKContent* const content = rowContent(row);
    if (!content)
        return;
    // Set at each drawing, as a kept card may have been drawn last in the other state.
    showSelected(*content, selected);
    content->setFrame(context.bounds);
    content->draw(context);
}
