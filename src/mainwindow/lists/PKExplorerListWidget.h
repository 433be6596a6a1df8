#pragma once

#include "mainwindow/lists/PKExplorerListItem.h"
#include "widgets/grids/PKVirtualGridWidget.h"

#include <map>
#include <optional>

// A list of cards: athletes, workouts or ranges. Its selection goes by keys and so outlasts a relist. Raises
// "changed" when other keys are selected than before.
class PKExplorerListWidget : public PKVirtualGridWidget {
public:
    using Item = std::shared_ptr<const PKExplorerListItem>;
    using Items = std::vector<Item>;

    // While held, relists and selections wait and actions are dropped. The last release does what waits and
    // raises at most one "changed". Nests.
    void holdUpdates(bool);
    void updateList();
    // Has the next relist end with the selected row in view, as after a change of the filter.
    void followSelection() { _followsSelection = true; }
    // Forgets the document and the rows. The next relist raises "changed", whatever is selected then.
    virtual void clearList();

    const PKTagSet& alwaysShownKeys() const { return _alwaysShown; }
    // The next relist lists these whatever the filter says.
    void setAlwaysShownKeys(PKTagSet keys) { _alwaysShown = std::move(keys); }

    Item itemAt(int row) const; // null when there is no such row
    Item clickedItem() const; // of the last click or double click
    Items selectedItems() const; // from the top
    PKTagSet selectedKeys() const;
    std::set<int> rowsWithKeys(const PKTagSet&) const;
    // Whether a row matched. While held it answers true, and where none matches later the default row is
    // selected.
    bool selectKeys(const PKTagSet&);
    bool selectRow(int row, bool notifyAgain) override;

    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    void refresh() override;
    void drawCell(PKDrawingContext&, int row, std::string_view column, bool selected) override;
    PKContent* rowContent(int row); // made when it is first asked for; null when there is no such row

protected:
    enum class Selection { One, Several };
    PKExplorerListWidget(PKCustomWidget* parent, std::string_view caption, Selection);

    virtual bool hasDocument() const = 0;
    virtual Items listItems() = 0; // in the order shown
    virtual void updateControls() = 0; // the buttons and the text of the empty list, after a relist
    virtual int defaultRow() const { return 0; }
    bool wasEmpty() const { return _wasEmpty; } // before the last relist

private:
    void settle();
    void rebuildRows();
    void applyDeferredSelection();
    float tallestRow() const;

    Items _items;
    PKTagSet _alwaysShown;
    std::map<int, std::unique_ptr<PKContent>> _contents; // by row, around those last drawn
    float _contentsWidth = 0;
    int _holdCount = 0;
    bool _isRelistPending = false;
    bool _followsSelection = false;
    bool _owesChanged = false;
    bool _wasEmpty = true;
    std::optional<PKTagSet> _deferredKeys;
    std::optional<int> _deferredRow;
};
