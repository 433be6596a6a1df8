/*
 * Reads and writes view settings as text. The tracked plot is filed under the name of the chart,
 * and the hidden mark under chart and series together. A toggle reads the stored value first and
 * then writes its opposite.
 */
#include "charts/widget/chartViewSettings.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"

#include <cstdlib>

namespace {
constexpr std::string_view trackSetting = "track";
constexpr std::string_view hiddenSetting = "hidden";

std::string seriesGroup(std::string_view chartName, std::string_view seriesName)
{
    return formatString("%s:%s", chartName, seriesName);
}
} // namespace

bool isSeriesHidden(std::string_view chartName, std::string_view seriesName)
{
    // Text that does not start with a number counts as 0, so a series is visible unless another
    // number is stored.
    return std::atoi(storedViewSetting(seriesGroup(chartName, seriesName), hiddenSetting).c_str()) != 0;
}

void toggleSeriesHidden(std::string_view chartName, std::string_view seriesName)
{
    storeViewSetting(
        seriesGroup(chartName, seriesName), hiddenSetting, isSeriesHidden(chartName, seriesName) ? "0" : "1");
}

std::string trackedPlot(std::string_view chartName)
{
    return storedViewSetting(chartName, trackSetting);
}

void toggleTrackedPlot(std::string_view chartName, std::string_view plotKey)
{
    // A chart tracks one plot at most. Choosing another replaces it, and choosing the same one
    // again stores the empty text that stands for none.
    storeViewSetting(chartName, trackSetting, trackedPlot(chartName) == plotKey ? "" : plotKey);
}

void forgetTrackedPlot(std::string_view chartName)
{
    if (PKHomeDocument* const home = PKApp::current()->homeDocument())
        home->viewSettings(chartName).setValueForKey(trackSetting, "");
}

std::string plotKey(std::string_view seriesName, std::string_view rangeKey)
{
    return std::string(seriesName).append("|").append(rangeKey);
}
