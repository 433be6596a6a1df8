#pragma once

#include "athlete/library/PKChartLibraryItem.h"
#include "widgets/contents/PKImage.h"

#include <optional>

// What only the chart's file can tell. Empty for one that does not load.
struct ChartPreview {
    std::unique_ptr<PKImage> thumbnail;
    std::string description;
    bool hasLinkedCharts = false;
};
ChartPreview readChartPreview(const std::string& path);

// A row of the chart library.
class PKChartLibraryItemEx : public PKChartLibraryItem {
public:
    std::string path;
    std::string title;
    PKDateTime fileTime; // as last listed; the preview is good until it changes
    std::optional<ChartPreview> preview; // none until the row is first drawn
};
