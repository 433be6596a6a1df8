/*
 * Decides from the stored items alone which charts match a search, which are news and how they are
 * sorted. The ribbon and the sort order share newsByAge, and each passes its own measure of age:
 * fractional days for the ribbon, whole days for the order.
 */
#include "chartlibrary/library/libraryRules.h"

#include "core/app/PKApp.h"

#include <algorithm>

namespace {

template <class Age> ChartNews newsByAge(const PKChartLibraryItem& item, Age daysSince)
{
    constexpr int daysAsNews = 8;
    const auto isRecent
        = [&](const PKDateTime& moment) { return moment.isSet() && daysSince(moment) < daysAsNews; };
    // An age of 7.9 days is still news and 8 is not. Being added wins over being updated, and a
    // moment that is not set never counts.
    if (isRecent(item.added))
        return ChartNews::New;
    return isRecent(item.updated) ? ChartNews::Updated : ChartNews::None;
}

} // namespace

bool matchesSearch(
    const std::vector<std::string>& words, std::string_view title, const PKChartLibraryItem& item)
{
    const auto& app = *PKApp::current();
    // Without words this holds for every chart. An empty word is skipped in the second test, where
    // one hit is enough.
    return std::ranges::all_of(words, [&](const std::string& word) {
        return app.findNoCase(title, word) >= 0;
    }) || std::ranges::any_of(words, [&](const std::string& word) {
        return !word.empty() && (app.findNoCase(item.author, word) >= 0 || item.tags.contains(word));
    });
}

ChartNews ribbonOf(const PKChartLibraryItem& item, const PKDateTime& utcNow)
{
    return newsByAge(item, [&](const PKDateTime& moment) {
        return utcNow.fractionalDayNumber() - moment.fractionalDayNumber();
    });
}

PKChartSortComparator::PKChartSortComparator(std::string_view sortKey, const PKDateTime& utcNow)
    : _sortKey(sortKey)
    , _now(utcNow)
{
}

// Counts and times are negated to put the highest first: 12 uses rank as -12, before 3 uses as -3.
// Keys not named here rank by news, with New as 0, Updated as 1 and None as 2.
int64_t PKChartSortComparator::rank(const PKChartLibraryItem& item) const
{
    if (_sortKey == ChartSortKey::title)
        return 0;
    if (_sortKey == ChartSortKey::mostUsed)
        return -int64_t(item.useCount);
    if (_sortKey == ChartSortKey::recentlyUsed)
        return -item.lastUsed.millisecondsSinceStart();
    // By whole days, so that the order stays the same all day.
    return int64_t(newsByAge(item,
        [&](const PKDateTime& moment) { return int64_t(_now.date.dayNumber()) - moment.date.dayNumber(); }));
}

bool PKChartSortComparator::operator()(const PKChartLibraryItemEx* a, const PKChartLibraryItemEx* b) const
{
    const int64_t difference = rank(*a) - rank(*b);
    // Equal ranks fall back to the title, which is the whole order when the key is the title.
    return difference != 0 ? difference < 0 : compareNoCase(a->title, b->title) < 0;
}
