#pragma once

#include "charts/PKChartPane.h"
#include "core/graphics/PKRect.h"
#include "core/samples/PKVector.h"

#include <optional>

class PKFacetContent;
class PKPlotContent;

// The sample of one facet on which the cursor stands, if there is one. Values are those of the axes, with the
// plot's offset. Good until the chart changes.
class FacetCursor {
public:
    static FacetCursor nearestTo(const PKFacetContent&, PKPoint inWidget);
    // With the key of a tracked plot the cursor stands on no other.
    static FacetCursor following(const PKFacetContent&, const PKChartCursor&, std::string_view trackedPlot);

    const PKPlotContent* plot() const { return _plot; }
    const PKChartCursor& value() const { return _value; }
    double previousX() const;
    PKPoint point() const; // in the coordinates of plot(), which must not be null
    double yOnAxis() const; // where the horizontal line meets it

    // In the widget's coordinates
    std::optional<PKRect> verticalLine() const;
    std::optional<PKRect> horizontalLine() const; // for scattered and tracked plots

    double valueOf(const PKPlotContent&) const; // what its entry in the legend says

private:
    void standOn(const PKPlotContent&, uint32_t index);
    void takeIfNearer(const PKPlotContent&, const PKChartCursor&);
    PKRect plotArea() const;

    const PKPlotContent* _plot = nullptr;
    uint32_t _index = noIndex;
    PKChartCursor _value;
    bool _follows = false; // a plot is in the cursor's units, though perhaps without a sample there
    bool _showsY = false;
};

// The sample that fits the cursor, or noIndex.
uint32_t indexAtCursor(const PKPlotContent&, const PKChartCursor&);
