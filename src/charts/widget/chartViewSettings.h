#pragma once

#include <string>
#include <string_view>

// What the library remembers of how a chart is looked at, by the chart's file name. Without a library there
// is nothing.

bool isSeriesHidden(std::string_view chartName, std::string_view seriesName);
void toggleSeriesHidden(std::string_view chartName, std::string_view seriesName);

// The plot that the cursor follows, as its series "|" its range; empty when there is none.
std::string trackedPlot(std::string_view chartName);
void toggleTrackedPlot(std::string_view chartName, std::string_view plotKey);
void forgetTrackedPlot(std::string_view chartName);
std::string plotKey(std::string_view seriesName, std::string_view rangeKey);
