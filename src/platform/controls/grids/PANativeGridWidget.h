/*
 * Ties the interface of a native grid to a PAGridWindow, which holds the rows, the columns, the
 * selection and the editor. Calls come from two sides: the overrides serve the owner, while grid()
 * and setClickedCell() are there for the window. Holds on notices and on redraws are counted, so
 * each hold needs its own release. A clicked cell stays on record until another one is set or
 * forgetClick() is called.
 */
#pragma once

#include "platform/controls/grids/PAGridWindow.h"
#include "platform/controls/PANativePeer.h"

class PANativeGridWidget : public PANativePeer<PKNativeGridWidget, PAGridWindow> {
public:
    PKSize size() const override; // of the rows that can be seen, without the scroll bars
    PKPoint scrollOffset() const override;
    void setScrollOffset(PKPoint) override;
    void commitPending() override;
    void activate() override; // takes the keyboard focus
    bool hasPendingEdit() const override { return control() && control()->isEditing(); }

    void setFont(const PKFont*) override;
    void setRowCount(int) override;
    int rowCount() const override;
    void removeAllColumns() override;
    void addColumn(std::string_view key, ColumnKind, std::string_view title, float width) override;
    void setColumnWidth(std::string_view key, float width) override;
    float columnWidth(std::string_view key) const override;
    int columnCount() const override;
    std::string columnKey(int index) const override;
    std::string columnTitle(std::string_view key) const override;
    std::string sortedColumnKey() const override { return {}; } // the sources keep the order
    void setEmptyText(std::string_view) override;
    void setHeaderVisible(bool) override;
    void setRowHeight(float) override;
    void setMultipleSelection(bool) override;
    void holdSelectionNotices(bool) override;
    void holdRedraw(bool) override;
    void reloadData() override;
    bool selectRow(int) override;
    bool selectRows(const std::set<int>&) override;
    int selectedRow() const override;
    std::set<int> selectedRows() const override;
    void editCell(int row, std::string_view column) override;
    bool isRowInView(int) const override;
    void showRow(int) override;
    int clickedRow() const override { return _clickedRow; }
    void forgetClick() override { setClickedCell(-1, -1); }
    std::string clickedColumnKey() const override { return _clickedColumnKey; }
    void clearHighlightRanges() override;
    void addHighlightRange(int first, int last) override;
    void sendSelectionChanged() override;

    void setHeaderTextColor(const PKColor& color) override { setColor(&PAGridColors::headerText, color); }
    void setHeaderBackgroundColor(const PKColor&) override;
    void setHeaderLineColor(const PKColor& color) override { setColor(&PAGridColors::headerLine, color); }
    void setSelectedTextColor(const PKColor& color) override { setColor(&PAGridColors::selectedText, color); }
    void setSelectedBackgroundColor(const PKColor&) override;
    void setTextColor(const PKColor& color) override { setColor(&PAGridColors::text, color); }
    void setBackgroundColor(const PKColor&) override;
    void setAlternateBackgroundColor(const PKColor&) override;

    // Called by the window
    PKVirtualGridWidget& grid() const;
    // The column is an index of the window's model, where 1 is the first added column. A column
    // out of range leaves an empty key.
    void setClickedCell(int row, int column);

protected:
    PAGridWindow* makeWindow(QWidget& parent) override;

private:
    // Without a window the colour is dropped, not stored for later.
    void setColor(QColor PAGridColors::*, const PKColor&);
    // Empty for a row that does not exist, such as the -1 that selectedRow() returns when nothing
    // is selected.
    std::string tagOf(int row) const;

    // Above 0, changes of selection raise no "changed", and setRowCount does not select row 0 by
    // itself.
    int _noticeHolds = 0;
    // Above 0, painting is off and showRow does nothing.
    int _redrawHolds = 0;
    int _drawnListWidth = 0; // the width asked for, while the column fills the list
    // Stays -1 while no click is on record.
    int _clickedRow = -1;
    std::string _clickedColumnKey;
};
