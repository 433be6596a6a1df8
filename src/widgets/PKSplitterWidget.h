#pragma once

#include "widgets/contents/PKBevelContent.h"
#include "widgets/PKCustomWidget.h"

class PKImageContent;

// The bar between two panes. It only tells its parent where it was dragged to; the parent moves the panes.
class PKSplitterWidget : public PKCustomWidget {
public:
    explicit PKSplitterWidget(PKCustomWidget* parent);

    void refresh() override;
    bool mouseDown(PKPoint, unsigned modifiers) override;
    bool mouseDoubleClick(PKPoint, unsigned modifiers) override;
    bool mouseUp(PKPoint, unsigned modifiers) override;
    bool mouseDrag(PKPoint) override;

private:
    PKPoint _dragStart;
};

// A bevel with a grabber in its middle.
class PKSplitterContent : public PKBevelContent {
public:
    PKSplitterContent();
    void layout() override;
    void refresh() override;

private:
    void loadGrabber();

    PKImageContent& _grabber;
};
