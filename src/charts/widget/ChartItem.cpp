/*
 * Splits a content's name: the first known prefix is cut off and decides which keys the rest
 * fills. A name without one keeps Kind::None and empty keys.
 */
#include "charts/widget/ChartItem.h"

ChartItem::ChartItem(std::string_view name)
{
    const auto take = [&](std::string_view prefix, Kind found) {
        if (!name.starts_with(prefix))
            return false;
        name.remove_prefix(prefix.size());
        kind = found;
        return true;
    };
    if (take("series|", Kind::SeriesLabel)) {
        seriesName = name;
    } else if (take("range|", Kind::RangeLabel)) {
        rangeKey = name;
    } else if (take("xaxis", Kind::XAxis) || take("yaxis", Kind::YAxis)) {
        unitsKey = name;
    } else if (take("legend|", Kind::LegendEntry)) {
        // A series may be named after a file's own channel, with any character in it.
        const size_t bar = name.rfind('|');
        // "legend|a|b|lap" gives the series "a|b" and the range "lap". Without a second bar the
        // whole rest is the series.
        seriesName = name.substr(0, bar);
        rangeKey = bar == name.npos ? "" : name.substr(bar + 1);
    }
}
