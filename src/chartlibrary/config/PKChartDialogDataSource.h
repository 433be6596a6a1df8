#pragma once

#include "charts/definitions/PKRideGraphConfig.h"
#include "widgets/grids/PKGridDataSource.h"

class ConfiguredChart;

// The tags of the rows. That of the first is the definition's type key.
namespace ChartPart {
inline constexpr std::string_view description = "description";
inline constexpr std::string_view linkedCharts = "linkedcharts";
inline constexpr std::string_view series = "series"; // how the name of a series begins
inline constexpr std::string_view fixedSeries = channelSeriesPrefix;
inline constexpr std::string_view xAxis = "xaxis"; // before a units key
inline constexpr std::string_view yAxis = "yaxis";
} // namespace ChartPart

std::string seriesCaption(std::string_view title);

// The parts of a chart that have a page each.
class PKChartDialogDataSource : public PKGridDataSource {
public:
    static constexpr std::string_view captionColumn = "object";

    explicit PKChartDialogDataSource(const ConfiguredChart& chart)
        : _chart(chart)
    {
    }
    void reload() override;
    int rowCount() const override { return int(_rows.size()); }
    std::string rowValue(int row, std::string_view column) const override;
    int rowForKey(std::string_view tag) const override;

private:
    struct Row {
        std::string tag;
        std::string caption;
    };
    const ConfiguredChart& _chart;
    std::vector<Row> _rows;
};
