#pragma once

#include "widgets/grids/PKGridDataSource.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/PKCustomWidget.h"

// One of the small pictures below a grid: "gridadd", "griddelete", "gridmenu", "gridup" or "griddown".
class PKGridButtonWidget : public PKButtonWidget {
public:
    using PKButtonWidget::PKButtonWidget;
    bool mouseDoubleClick(PKPoint, unsigned modifiers) override;
};

// The strip that the buttons lie on.
class PKGridButtonBarWidget : public PKCustomWidget {
public:
    explicit PKGridButtonBarWidget(PKCustomWidget* parent);
};

// Lists and tables. They store no rows: the peer asks the widget for each visible text, and the widget its
// source. A grid button raises an action of its own name from the grid, with the tag of the selected row.
class PKVirtualGridWidget : public PKWidgetBase {
public:
    explicit PKVirtualGridWidget(PKCustomWidget* parent);
    ~PKVirtualGridWidget() override;

    PKNativeGridWidget* nativeWidget() const { return peerAs<PKNativeGridWidget>(); }
    PKGridDataSource* dataSource() const { return _dataSource.get(); }
    void setDataSource(std::unique_ptr<PKGridDataSource>);
    void reloadData(); // after the source has changed

    void addColumn(std::string_view key, ColumnKind, std::string_view title, float widthInCharacters);
    void setColumnWidth(std::string_view key, float width);
    std::string columnTitle(std::string_view key) const;
    std::string columnKey(int index) const; // from 1
    void setHeaderVisible(bool);
    void setEmptyText(std::string_view); // shown when there are no rows

    // While a cell's editor is open.
    bool hasPendingEdit() const { return nativeWidget() && nativeWidget()->hasPendingEdit(); }
    int shownRowCount() const;
    int selectedRow() const; // -1 when none
    // Raises "changed"; for the row that is selected already only when asked to.
    virtual bool selectRow(int row, bool notifyAgain);
    int rowWithDate(std::string_view date) const; // -1 when none
    void editCell(int row, std::string_view column); // as a double click does
    // Makes the button the first time.
    void enableGridButton(std::string_view name, bool enabled);

    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    PKRect frame() const override { return _frame; } // with the button bar
    void setFrame(const PKRect&) override;
    void setSize(const PKRect& frame) override { setFrame(frame); }
    void setVisible(bool) override;
    void refresh() override;
    void copySelection() override; // all rows, a line each, with tabs between the texts

    // Called by the peer
    std::string cellText(int row, std::string_view column) const;
    std::string cellValue(int row, std::string_view column) const;
    bool isColumnEditable(int row, std::string_view column) const;
    bool setCellValue(int row, std::string_view column, std::string_view text);
    // The cell is the context's bounds; the origin stays at the grid's corner.
    virtual void drawCell(PKDrawingContext&, int /*row*/, std::string_view /*column*/, bool /*selected*/) { }
    virtual bool cellCallback(int /*row*/, std::string_view /*column*/) { return false; }
    bool mouseDown(PKPoint, unsigned modifiers) override;

protected:
    void setBarColors(const PKColor& fill, const PKColor& line);
    void setButtonColors(const PKButtonColors&);

private:
    template <class Operation> void forEachButton(Operation);
    PKGridButtonWidget& makeButton(std::string_view name);
    void layoutButtons(const PKRect& bar);

    std::unique_ptr<PKGridDataSource> _dataSource;
    PKRect _frame;
    // Children of the grid's parent, which may delete them first.
    PKWeakPointer<PKGridButtonBarWidget> _buttonBar;
    std::vector<PKWeakPointer<PKGridButtonWidget>> _buttons;
    const PKFont* _font;
};

// A grid that keeps its rows itself. Whoever lists many rows fills the source and calls reloadData once.
class PKGridWidget : public PKVirtualGridWidget {
public:
    using PKVirtualGridWidget::PKVirtualGridWidget;

    PKGridDefaultDataSource* dataSource() const;
    int addRow(std::string_view tag);
    bool setCellText(int row, std::string_view column, std::string_view text);
    void removeAllRows();
};
