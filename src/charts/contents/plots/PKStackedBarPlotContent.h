#pragma once

#include "charts/contents/plots/PKBarPlotContent.h"

// Bars that begin where those of the series before them ended.
class PKStackedBarPlotContent : public PKBarPlotContent {
public:
    // Samples that another stacked plot has placed already leave the totals alone.
    PKStackedBarPlotContent(PKContent* parent, PKPlotSource, PKStackTotals&);

    std::optional<PKPlotValue> valueAt(uint32_t index) const override; // the series' own, not the top
};
