#pragma once

#include "charts/contents/plots/PKPlotContent.h"

// A bar from zero to each value, one unit of x wide but for a gap. It leaves out the part where a lower bar
// of another plot stands, which it would hide. Of two that are equally high, the one in front is a strip at
// the end.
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
    void addBars(float zero);
    void addBar(float left, float right, float fromPixel, float toPixel);
    float bottomAt(float pixel) const;

    // How far the bars reach from the ground in a column of pixels. Plots are compared by columns: to compare
    // each bar with all others takes too long where there are years of days.
    struct Heights {
        float up = 0, down = 0;
        bool operator==(const Heights&) const = default;
    };
    void measureColumns(float zero);
    std::vector<const PKBarPlotContent*> plotsOnSameGround() const;
    float heightLeftOut(
        const std::vector<const PKBarPlotContent*>&, size_t column, float Heights::*side) const;

    std::vector<PKRect> _bars;
    float _ground = 0; // the row of zero, or the edge of the plot that is nearest to it
    std::vector<Heights> _columns; // none for stacked bars: they neither hide others nor make room
};
