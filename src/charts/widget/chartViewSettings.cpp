#include "charts/widget/chartViewSettings.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"

#include <cstdlib>

namespace {
constexpr std::string_view trackSetting = "track";
constexpr std::string_view hiddenSetting = "hidden";

std::string viewSetting(std::string_view group, std::string_view key)
{
    PKHomeDocument* const home = PKApp::current()->homeDocument();
    return home ? home->viewSettings(group).valueForKey(key) : std::string();
}

void setViewSetting(std::string_view group, std::string_view key, std::string_view value)
{
    if (PKHomeDocument* const home = PKApp::current()->homeDocument()) {
        home->viewSettings(group).setValueForKey(key, value);
        home->setModified(true);
    }
}

std::string seriesGroup(std::string_view chartName, std::string_view seriesName)
{
    return formatString("%s:%s", chartName, seriesName);
}
} // namespace

bool isSeriesHidden(std::string_view chartName, std::string_view seriesName)
{
    return std::atoi(viewSetting(seriesGroup(chartName, seriesName), hiddenSetting).c_str()) != 0;
}

void toggleSeriesHidden(std::string_view chartName, std::string_view seriesName)
{
    setViewSetting(
        seriesGroup(chartName, seriesName), hiddenSetting, isSeriesHidden(chartName, seriesName) ? "0" : "1");
}

std::string trackedPlot(std::string_view chartName)
{
    return viewSetting(chartName, trackSetting);
}

void toggleTrackedPlot(std::string_view chartName, std::string_view plotKey)
{
    setViewSetting(chartName, trackSetting, trackedPlot(chartName) == plotKey ? "" : plotKey);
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
