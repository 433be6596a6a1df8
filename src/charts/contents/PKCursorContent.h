#pragma once

#include "widgets/contents/PKContent.h"

// A line of the cursor, along the longer side of its frame and within it. It is in no tree: the widget draws
// it over the chart.
class PKCursorContent : public PKContent {
public:
    PKCursorContent();

    bool isDotted() const { return _dotted; }
    void setDotted(bool dotted) { _dotted = dotted; }

    void draw(PKDrawingContext&) override;
    void refresh() override;

private:
    bool _dotted = true;
};
