#include "charts/widget/chartViewSettings.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"

#include <cstdlib>

namespace {
constexpr std::string_view trackSetting = "track";

std::string viewSetting(std::string_view group, std::string_view key)
{
    PKHomeDocument* const home = PKApp::current()->homeDocument();
    return home ? home->viewSettings(group).valueForKey(key) : std::string();
}
} // namespace

bool isSeriesHidden(std::string_view chartName, std::string_view seriesName)
{
    return std::atoi(viewSetting(formatString("%s:%s", chartName, seriesName), "hidden").c_str()) != 0;
}

std::string trackedPlot(std::string_view chartName)
{
    return viewSetting(chartName, trackSetting);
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
