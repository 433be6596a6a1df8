#pragma once

#include "charts/contents/plots/PKPlotContent.h"

// A bar from zero to each value, one unit of x wide but for a gap.
class PKBarPlotContent : public PKPlotContent {
public:
    using PKPlotContent::PKPlotContent;

    const std::vector<PKRect>& bars() const { return _bars; } // on whole pixels of the plot

    bool hasData() const override;
    double minY() const override;
    double maxY() const override;
    void layout() override;
    void draw(PKDrawingContext&) override;

private:
    uint32_t sampleShownAt(double x) const override;
    float barWidth() const;
    void addBar(float left, float right, float fromPixel, float toPixel);

    std::vector<PKRect> _bars;
};
