#pragma once

#include "charts/contents/layoutGraphContent.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/PKGraphContent.h"
#include "charts/contents/plots/PKLinePlotContent.h"
#include "charts/definitions/PKGraphConfig.h"

#include <QImage>

// The contents of a chart put together by hand from plain numbers: no document, no expression, no thread.
class SketchedChart {
public:
    struct Series {
        std::string title = "Power";
        std::string_view yUnits = "WATTS";
        PKVector x = {};
        PKVector y = {};
        std::string_view type = "line";
        PKColor color = PKColor::fromHex("#C47F00");
        PKLineLook look = {};
        std::string range = "Ride";
        bool colorsAxis = false;
    };

    explicit SketchedChart(std::string_view xUnits = "HHMMSS");

    // Goes to the last facet, whose axes grow to hold it. The first y axis of a chart has grid lines.
    PKPlotContent& add(const Series&);
    PKFacetContent& addFacet();
    PKFacetContent& facet() const { return *graph.facets().back(); }
    PKXAxisGraphContent& xAxis() const { return *facet().xAxis(); }

    void layout(PKSize size, const PKDocumentBase* ranges = nullptr, const PKZoomLevel& level = {});
    QImage paint(double scale = 1);
    void repaint(QImage&, const PKRect& clip);

    PKGraphContent graph;
    PKGraphConfig definition;

private:
    PKPlotContent& makePlot(const Series&);
    PKYAxisGraphContent& yAxisFor(const Series&);

    const PKUnits& _xUnits;
    PKStackTotals _totals;
};

// One value for each of count whole numbers from the first on.
PKVector valuesOver(int first, int count, const std::function<double(double)>&);
// Between 0 and 1, without a pattern, and the same at every run.
double noiseAt(double);
