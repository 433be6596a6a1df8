#pragma once

#include "widgets/contents/PKImageContent.h"

// A text in a table, in the colours of lists.
class PKTableCellContent : public PKContent {
public:
    using PKContent::PKContent;
    void setEmphasized(bool emphasized) { _emphasized = emphasized; }
    void refresh() override { updateColors(); }
    void updateColors() override;

private:
    bool _emphasized = false;
};

// A cell with a link. It only keeps the link: the widget that shows the table opens it.
class PKTableCellHyperlinkContent : public PKTableCellContent {
public:
    PKTableCellHyperlinkContent(PKContent* parent, std::string_view link)
        : PKTableCellContent(parent)
        , _link(link)
    {
    }
    const std::string& link() const { return _link; }
    void setHighlighted(bool) override;
    void updateColors() override;

private:
    std::string _link;
};

enum class ColumnPlacement { Left = 0, Right = 1, Free = 2 }; // a free column takes no room

// Lays its cells out in rows and columns; texts of one row share a baseline. Rows and columns appear when
// they are first named.
class PKTableContent : public PKContent {
public:
    using PKContent::PKContent;
    using Row = std::vector<PKContent*>; // children of the table, or null

    PKContent& cell(int row, int column); // makes a text cell where there is none
    void setCellText(int row, int column, std::string_view text) { cell(row, column).setTitle(text); }
    std::string cellTitle(int row, int column) { return cell(row, column).title(); }
    // The content was made with the table as parent. Answers what was there before.
    std::unique_ptr<PKContent> setCellContent(int row, int column, PKContent&);
    PKImageContent& setCellImage(int row, int column, std::string_view imageName);
    void setHyperlinkCell(int row, int column, std::string_view text, std::string_view link);
    const std::vector<Row>& rows() const { return _rows; }
    void removeAllRows(); // deletes the cells; what was set for the columns' widths and places stays
    const std::vector<float>& columnWidths() const { return _columnWidths; } // of the last layout

    void setColumnFont(int column, const PKFont*);
    void setColumnInsets(int column, const PKEdges&);
    void setColumnEmphasis(int column, bool);
    void alignColumnRight(int column);
    void setColumnWidth(int column, float width); // 0: as wide as its widest cell
    void setColumnPlacement(int column, ColumnPlacement);
    void setRowFont(int row, const PKFont*);
    void setRowInsets(int row, const PKEdges&);

    void removeChild(PKContent&) override;
    void layout() override;
    // These change the cells, not the table itself.
    void setInsets(const PKEdges&) override;
    void setTextColor(const PKColor&) override;
    void setFont(const PKFont*) override;
    void setHorizontalAlignment(HorizontalAlignment) override;
    void setSelected(bool) override;

private:
    struct Column {
        float width = 0;
        ColumnPlacement placement = ColumnPlacement::Left;
    };
    Column& column(int index);
    ColumnPlacement placementOf(size_t column) const;
    PKContent*& slot(int row, int column);
    template <class Operation> void forColumn(int column, Operation);
    template <class Operation> void forRow(int row, Operation);
    void measureCells(std::vector<float>& ascents);

    std::vector<Row> _rows;
    std::vector<Column> _columns; // as set
    std::vector<float> _columnWidths;
    std::vector<float> _rowHeights;
};
