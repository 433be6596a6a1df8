/*
 * Lists the parts of a chart that can be configured, as rows with a tag and a caption. reload
 * builds them from a copy of the definition: three fixed rows, one for each series and, for a
 * graph of type Chart, one for each units key on its axes. The other methods just read these rows,
 * so there are none before the first reload.
 */
#include "chartlibrary/config/PKChartDialogDataSource.h"

#include "chartlibrary/config/ConfiguredChart.h"
#include "charts/definitions/PKGraphConfig.h"

#include <algorithm>
#include <set>

std::string seriesCaption(std::string_view title)
{
    return std::string(title.empty() ? "Data Series" : title);
}

void PKChartDialogDataSource::reload()
{
    const auto definition = _chart.definition();
    _rows = {
        { definition->typeKey(), "Chart Settings" },
        { std::string(ChartPart::description), "Chart Description" },
        { std::string(ChartPart::linkedCharts), "Linked Charts" },
    };
    const auto* const graph = dynamic_cast<const PKGraphConfig*>(definition.get());
    if (!graph)
        return;

    // Series that share a units key get one axis row between them, and the sets sort these rows by
    // key.
    std::set<std::string> xKeys, yKeys;
    for (const PKDataSeriesConfig& series : graph->series) {
        _rows.push_back({ series.name(), seriesCaption(series.title) });
        yKeys.insert(series.unitsY());
        if (!series.unitsX().empty())
            xKeys.insert(series.unitsX());
    }
    if (graph->type != GraphType::Chart)
        return;
    const auto label = [](const std::string& key) { return PKApp::current()->unitsByName(key).label(); };
    for (const std::string& key : yKeys)
        _rows.push_back({ std::string(ChartPart::yAxis) + key, "Y Axis: " + label(key) });
    for (const std::string& key : xKeys)
        _rows.push_back({ std::string(ChartPart::xAxis) + key, "X Axis: " + label(key) });
}

std::string PKChartDialogDataSource::rowValue(int row, std::string_view column) const
{
    // An index out of range gives an empty text.
    if (row < 0 || row >= rowCount())
        return {};
    if (column == tagColumn)
        return _rows[row].tag;
    return column == captionColumn ? _rows[row].caption : std::string();
}

int PKChartDialogDataSource::rowForKey(std::string_view tag) const
{
    const auto found = std::ranges::find(_rows, tag, &Row::tag);
    // The first row with the tag counts; -1 means there is none.
    return found != _rows.end() ? int(found - _rows.begin()) : -1;
}
