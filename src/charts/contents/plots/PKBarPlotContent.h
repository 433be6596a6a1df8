#pragma once

#include "charts/contents/plots/PKPlotContent.h"

// A bar from zero to each value, one unit of x wide but for a gap. It leaves out the part where a lower bar
// of another plot stands, which it would hide. Of two that are equally high, the one in front is a strip at
// the end.
class PKBarPlotContent : public PKPlotContent {
public:
    using PKPlotContent::PKPlotContent;

    const std::vector<PKRect>& bars() const { return _bars; } // on whole pixels of the plot

    // Finds what the bars of a facet leave out. Comes before each paint, as the mouse on a name hides the
    // other plots without a layout.
    static void makeRoomForLowerBars(const PKContent& facet, const PKDrawingContext&);

    bool hasData() const override;
    bool isFilled() const override { return true; }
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

    // What stands on the ground in a column of pixels. Plots are compared by columns: to compare each bar
    // with all others takes too long where there are years of days.
    struct Bar {
        float height = 0;
        float leftOut = 0; // from the ground on, where lower bars stand
        bool operator==(const Bar&) const = default;
    };
    struct Column {
        Bar up, down;
        bool operator==(const Column&) const = default;
    };
    void measureColumns(float zero);
    static void makeRoom(std::vector<Bar*>&);
    std::pair<size_t, size_t> columnsToPaint(const PKDrawingContext&) const; // first and end

    std::vector<PKRect> _bars;
    float _ground = 0; // the row of zero, or the edge of the plot that is nearest to it
    std::vector<Column> _columns; // none for stacked bars: they neither hide others nor make room
};
