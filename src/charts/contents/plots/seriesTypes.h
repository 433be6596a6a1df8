#pragma once

#include "charts/contents/plots/PKLinePlotContent.h"

#include <span>

// One way to draw a series. All that depends on a series' type is asked here.
struct PKSeriesType {
    std::string_view word; // in files
    std::string_view caption;
    bool hasLine; // and symbols; without either of them there is nothing to see
    bool isStacked;
    bool suitsChannels; // whose series a workout's layout adds
    PKPlotContent& (*makePlot)(
        PKContent& facet, const PKPlotSource&, const PKLineLook&, std::string_view xUnitsKey, PKStackTotals&);
};

std::span<const PKSeriesType> seriesTypes(); // in the order of the dialog
const PKSeriesType* findSeriesType(std::string_view word); // null for an unknown one, which draws nothing
