#pragma once

#include "widgets/PKCustomWidget.h"

// Holds one child, a dialog frame with a page, and scrolls where the page is larger than the panel.
class PKScrollingPanel : public PKCustomScrollingWidget {
public:
    using PKCustomScrollingWidget::PKCustomScrollingWidget;

    void layoutContent() override;
    void setVisible(bool) override;

private:
    PKCustomWidget* onlyChild() const;
};
