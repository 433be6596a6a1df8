/*
 * Carries out the popup commands for the part of a graph that was pressed, such as a series, a
 * legend entry or an axis. The graph widget tells which item that was, and its kind decides which
 * commands apply. Changes of style and grid lines go through editGraph, which locks the chart's
 * document, changes the graph, saves it and sends a notice. Tracking and hiding are toggled by key
 * instead and just send the notice.
 */
#include "charts/definitions/PKGraphConfig.h"
#include "charts/widget/ChartItem.h"
#include "charts/widget/chartViewSettings.h"
#include "charts/widget/PKGraphWidget.h"
#include "core/app/PKNotices.h"
#include "core/documents/PKChartDocument.h"
#include "core/documents/saveChanged.h"
#include "mainwindow/views/PKViewWidget.h"

#include <algorithm>

// The menus of a chart's series, legend and axes, which the chart opens and the view carries out.

namespace {

// A command is the prefix and the value.
struct SeriesStyle {
    std::string_view prefix;
    std::string PKDataSeriesConfig::*field;
    // Also stands in for any value that is not listed, so the menu's default needs no entry in
    // values.
    std::string_view fallback;
    // Unused places are empty and match no command, as applyStyle passes over a bare prefix.
    std::string_view values[3];
};

// No prefix is the beginning of another, so the order of the rows does not matter.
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
        // "lineweightthick" sets the line weight to "thick"; "lineweightthin" is not listed and
        // gets the fallback, "thin".
        series.*field = std::ranges::count(values, value) ? value : fallback;
        return true;
    }
    // Tells editGraph that nothing has changed, so that it neither saves nor notifies.
    return false;
}

} // namespace

// Empty when the current panel is not a graph.
std::string PKViewWidget::pressedItemName() const
{
    const auto* graph = dynamic_cast<const PKGraphWidget*>(currentPanel());
    return graph ? graph->pressedItemName() : std::string();
}

// The edit runs under the document's lock and returns whether it changed anything. Without a
// selected chart, or if its configuration is not a graph, it is not called.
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
    // The lock has ended with the block above, so saving and the receivers of the notice do not
    // run under it.
    saveChanged(*chart);
    notify(Notice::chartChanged, chart->fileName());
}

void PKViewWidget::onSeriesPopup(std::string_view command)
{
    const std::string key = selectedChartKey();
    const ChartItem item(pressedItemName());
    const bool isLegendEntry = item.kind == ChartItem::Kind::LegendEntry;
    if (command == "configure")
        configurePressedItem(command);
    else if (isLegendEntry && command == "trackitem") {
        // Tracking goes by series and range, while hiding takes the series name alone and so
        // applies to the series as a whole.
        toggleTrackedPlot(key, plotKey(item.seriesName, item.rangeKey));
        notify(Notice::chartChanged, key);
    } else if (isLegendEntry && command == "hideitem") {
        toggleSeriesHidden(key, item.seriesName);
        notify(Notice::chartChanged, key);
    } else if (!item.seriesName.empty())
        editGraph([&](PKGraphConfig& graph) {
            // Null if the graph has no series of this name; the edit then counts as no change.
            PKDataSeriesConfig* const series = graph.findSeries(item.seriesName);
            return series && applyStyle(*series, command);
        });
}

void PKViewWidget::onYAxisPopup(std::string_view command)
{
    const ChartItem item(pressedItemName());
    // Everything but the grid lines of a y axis is passed on, and configurePressedItem ignores
    // what is not "configure".
    if (command != "showgridlines" || item.kind != ChartItem::Kind::YAxis)
        return configurePressedItem(command);
    editGraph([&](PKGraphConfig& graph) {
        PKYAxisConfig& axis = graph.yAxis(item.unitsKey);
        axis.showsGridLines = !axis.showsGridLines;
        return true;
    });
}

void PKViewWidget::configurePressedItem(std::string_view command)
{
    const std::string itemName = pressedItemName();
    const ChartItem item(itemName);
    // For a legend entry the configuration opens with its series, for other items with the full
    // item name.
    if (command == "configure")
        configureChart(
            selectedChartKey(), item.kind == ChartItem::Kind::LegendEntry ? item.seriesName : itemName);
}
