#pragma once

#include "widgets/interfaceColors.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/PKCustomWidget.h"

// A button, and beside it an arrow that opens a menu and shows only while the pointer is there. They raise
// "clicked" and "altclicked" under this widget's name.
class PKSplitButtonWidget : public PKCustomWidget {
public:
    explicit PKSplitButtonWidget(PKCustomWidget* parent);

    PKButtonWidget& primary() const { return _primary; }
    PKButtonWidget& secondary() const { return _secondary; }
    void setBorderEdges(int edges) { _borderEdges = edges; }
    void setFillColorIndex(int index) { _fillColor = index; }
    void sizeToFit(float height);
    PKRect arrowFrame() const; // in the parent, where the menu opens

    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    void layoutContent() override;
    void drawContent(PKDrawingContext&) override;
    void setEnabled(bool) override;
    bool isEnabled() const override { return _enabled; }
    bool mouseEnter(PKPoint) override;
    bool mouseExit() override;

private:
    PKButtonWidget& makeButton(std::string_view name);

    bool _enabled = true;
    int _borderEdges = BorderEdge::all;
    int _fillColor = InterfaceColor::dialog;
    PKButtonWidget& _primary;
    PKButtonWidget& _secondary;
};
