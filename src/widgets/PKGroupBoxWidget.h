#pragma once

#include "widgets/contents/PKTableContent.h"
#include "widgets/PKCustomWidget.h"

#include <map>

// A title above a group of widgets: a row of texts and pictures, the first one a heading. Raises "clicked"
// when the row is clicked.
class PKGroupBoxWidget : public PKCustomWidget {
public:
    explicit PKGroupBoxWidget(PKCustomWidget* parent);

    std::string title(int column) const { return _titles.cellTitle(0, column); }
    void setTitle(int column, std::string_view);
    void setImage(int column, std::string_view name);
    void setColumnWidth(int column, float width) { _titles.setColumnWidth(column, std::max(width, 0.0f)); }
    void alignFirstColumnRight();

    void setFrame(const PKRect&) override;
    void refresh() override;
    bool mouseDown(PKPoint, unsigned modifiers) override;
    void highlightContent(PKContent&) override;
    void unhighlightContent(PKContent&) override;

private:
    bool isTitle(const PKContent&) const;
    void colorTitles(int color);
    void showCell(PKContent&);

    PKTableContent& _titles; // has one row
    std::map<int, std::string> _imageNames; // by column
    PKColor _imageTint;
};
