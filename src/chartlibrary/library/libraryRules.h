#pragma once

#include "chartlibrary/library/PKChartLibraryItemEx.h"

// Which charts the library lists, in which order, and which of them are news.

namespace ChartSource {
inline constexpr std::string_view mine = "mycharts";
inline constexpr std::string_view cloud = "cloudcharts";
} // namespace ChartSource

namespace ChartSortKey {
inline constexpr std::string_view title = "alpha";
inline constexpr std::string_view mostUsed = "mostused";
inline constexpr std::string_view recentlyUsed = "recentused";
inline constexpr std::string_view newAndUpdated = "newupdated";
} // namespace ChartSortKey

// All words in the title, or one of them in the author or as a tag.
bool matchesSearch(const std::vector<std::string>& words, std::string_view title, const PKChartLibraryItem&);

enum class ChartNews { New, Updated, None }; // in the order of the list
ChartNews ribbonOf(const PKChartLibraryItem&, const PKDateTime& utcNow);

class PKChartSortComparator {
public:
    PKChartSortComparator(std::string_view sortKey, const PKDateTime& utcNow);
    bool operator()(const PKChartLibraryItemEx*, const PKChartLibraryItemEx*) const;

private:
    int64_t rank(const PKChartLibraryItem&) const; // the lowest comes first

    std::string_view _sortKey;
    PKDateTime _now;
};
