#include "charts/definitions/PKGraphConfig.h"
#include "core/app/PKNotices.h"
#include "core/documents/PKChartDocument.h"
#include "mainwindow/saveChanged.h"
#include "mainwindow/views/PKViewWidget.h"
#include "mainwindow/viewSettings.h"

#include <algorithm>

// The menus of a chart's series, legend and axes. The chart names what was clicked: "series|S",
// "legend|S|item" or "yaxis" and a units key.

namespace {

// A command is the prefix and the value.
struct SeriesStyle {
    std::string_view prefix;
    std::string PKDataSeriesConfig::*field;
    std::string_view fallback;
    std::string_view values[3];
};

constexpr SeriesStyle seriesStyles[] = {
    { "lineweight", &PKDataSeriesConfig::lineWeight, "thin", { "medium", "thick" } },
    { "linestyle", &PKDataSeriesConfig::lineStyle, "solid", { "none", "dot", "dash" } },
    { "symbolsize", &PKDataSeriesConfig::symbolSize, "small", { "medium", "large" } },
    { "symbolstyle", &PKDataSeriesConfig::symbol, "circle", { "none", "square", "triangle" } },
};

bool applyStyle(PKDataSeriesConfig& series, std::string_view command)
{
    for (const auto& [prefix, field, fallback, values] : seriesStyles) {
        if (!command.starts_with(prefix) || command == prefix)
            continue;
        const std::string_view value = command.substr(prefix.size());
        series.*field = std::ranges::count(values, value) ? value : fallback;
        return true;
    }
    return false;
}

std::string configureContext(const std::string& itemName)
{
    const auto parts = splitString(itemName, '|');
    return parts.size() >= 2 && parts[0] == "legend" ? parts[1] : itemName;
}

void toggleTracking(const std::string& chartKey, const std::string& series, const std::string& item)
{
    const std::string tracked = series + '|' + item;
    storeViewSetting(chartKey, "track", storedViewSetting(chartKey, "track") == tracked ? "" : tracked);
}

void toggleHiding(const std::string& chartKey, const std::string& series)
{
    const std::string group = formatString("%s:%s", chartKey, series);
    storeViewSetting(group, "hidden", parseDouble(storedViewSetting(group, "hidden")) != 0 ? "0" : "1");
}

} // namespace

std::string PKViewWidget::pressedItemName() const
{
    return {};
}

void PKViewWidget::editGraph(const std::function<bool(PKGraphConfig&)>& edit)
{
    PKChartDocument* const chart = chartDocument(selectedChartKey());
    auto* const graph = chart ? dynamic_cast<PKGraphConfig*>(chart->configuration()) : nullptr;
    if (!graph)
        return;
    {
        PKUniqueLock lock("PKViewWidget::editGraph", chart->updateMutex());
        if (!edit(*graph))
            return;
    }
    saveChanged(*chart);
    notify(Notice::chartChanged, chart->fileName());
}

void PKViewWidget::onSeriesPopup(std::string_view command)
{
    const std::string key = selectedChartKey();
    const auto parts = splitString(pressedItemName(), '|');
    const bool isLegendItem = parts.size() >= 3 && parts[0] == "legend";
    const bool isSeries = parts.size() >= 2 && parts[0] == "series";
    if (command == "configure")
        onXAxisPopup(command);
    else if (isLegendItem && command == "trackitem") {
        toggleTracking(key, parts[1], parts[2]);
        notify(Notice::chartChanged, key);
    } else if (isLegendItem && command == "hideitem") {
        toggleHiding(key, parts[1]);
        notify(Notice::chartChanged, key);
    } else if (isLegendItem || isSeries)
        editGraph([&](PKGraphConfig& graph) {
            PKDataSeriesConfig* const series = graph.findSeries(parts[1]);
            return series && applyStyle(*series, command);
        });
}

void PKViewWidget::onXAxisPopup(std::string_view command)
{
    if (command == "configure")
        configureChart(selectedChartKey(), configureContext(pressedItemName()));
}

void PKViewWidget::onYAxisPopup(std::string_view command)
{
    constexpr std::string_view prefix = "yaxis";
    const std::string itemName = pressedItemName();
    if (command != "showgridlines" || !itemName.starts_with(prefix))
        return onXAxisPopup(command);
    editGraph([&](PKGraphConfig& graph) {
        PKYAxisConfig& axis = graph.yAxis(itemName.substr(prefix.size()));
        axis.showsGridLines = !axis.showsGridLines;
        return true;
    });
}
