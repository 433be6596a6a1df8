#pragma once

#include <string>
#include <string_view>

// What the name of a content says about it: "legend|" series "|" range, "series|" series, "range|" range, or
// "xaxis" or "yaxis" and the units.
struct ChartItem {
    enum class Kind { None, LegendEntry, SeriesLabel, RangeLabel, XAxis, YAxis };
    explicit ChartItem(std::string_view name);

    Kind kind = Kind::None;
    std::string seriesName;
    std::string rangeKey;
    std::string unitsKey;
};
