#pragma once

#include "charts/contents/plots/PKPlotContent.h"

// A line across the plots from each tick of the y axis that it is registered with.
class PKGridlinePlotContent : public PKPlotContent {
public:
    explicit PKGridlinePlotContent(PKContent* parent);

    PKRect displayRect() const override; // reaches the ticks
    void draw(PKDrawingContext&) override;
};
