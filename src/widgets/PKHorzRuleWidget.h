#pragma once

#include "core/app/PKApp.h"
#include "widgets/interfaceColors.h"
#include "widgets/PKCustomWidget.h"

// A line from left to right. Whoever uses it makes it one pixel high.
class PKHorzRuleWidget : public PKCustomWidget {
public:
    explicit PKHorzRuleWidget(PKCustomWidget* parent)
        : PKCustomWidget("PANativeCustomWidget", parent)
    {
        setRootContent(std::make_unique<PKContent>());
        refresh();
    }
    void refresh() override
    {
        rootContent()->setFillColor(PKApp::current()->paletteColor(InterfaceColor::rule));
        PKCustomWidget::refresh();
    }
};
