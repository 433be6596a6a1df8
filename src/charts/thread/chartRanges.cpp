/*
 * Turns the selected names into the ranges to draw. They are looked up and cloned, then merged or
 * filtered as the chart's mode asks, and finally sorted for the kind of document. Working on
 * clones lets the merging rename and lengthen ranges without touching those of the document.
 */
#include "charts/thread/chartRanges.h"

#include "charts/definitions/PKGraphConfig.h"
#include "core/documents/PKDocumentBase.h"
#include "core/keys.h"

#include <algorithm>

namespace {

PKChartRanges resolveRanges(const PKDocumentBase& document, const std::vector<std::string>& names)
{
    PKChartRanges ranges;
    // Names that the document does not know are skipped, so the result may be empty.
    for (const std::string& name : names)
        if (const auto range = document.findRange(name))
            ranges.push_back(range->clone());
    return ranges;
}

void sortRanges(PKChartRanges& ranges, bool (*isBefore)(const PKRangeItemBase&, const PKRangeItemBase&))
{
    // Being stable, this keeps ranges that compare equal in the order of the selection.
    std::ranges::stable_sort(ranges, [&](const auto& a, const auto& b) { return isBefore(*a, *b); });
}

// Ranges that overlap become one. Those that only touch stay apart.
PKChartRanges combineRanges(PKChartRanges ranges)
{
    const auto endOf = [](const PKRangeItemBase& range) { return range.start() + range.length(); };
    std::erase_if(ranges,
        [](const auto& range) { return isMissingValue(range->start()) || isMissingValue(range->length()); });
    // Sorted by start, each range needs comparing with the last combined one only.
    sortRanges(ranges, rangeStartsBefore);
    PKChartRanges combined;
    for (auto& range : ranges) {
        const double start = range->start();
        // From 0–100, 50–80 and 100–150 come two ranges: the second lies within the first, the
        // third only touches it. A range that overlaps no other is renamed, too.
        if (combined.empty() || start > endOf(*combined.back())
            || nearlyEqual(start, endOf(*combined.back()))) {
            range->setName("combined");
            range->setDisplayName("Combined");
            combined.push_back(std::move(range));
            continue;
        }
        PKRangeItemBase& merged = *combined.back();
        // The maximum keeps a shorter range inside a longer one from cutting its end.
        merged.setLength(std::max(endOf(merged), endOf(*range)) - merged.start());
    }
    return combined;
}

} // namespace

PKChartRanges rangesToChart(
    const PKGraphConfig& chart, const PKDocumentBase& document, const std::vector<std::string>& names)
{
    if (chart.rangeMode == RangeMode::Highlight)
        return resolveRanges(document, { std::string(RangeId::all) });
    PKChartRanges ranges = resolveRanges(document, names);
    // A transient range is dropped only beside other selected names; alone, it is charted.
    if (chart.rangeMode == RangeMode::Combine)
        ranges = combineRanges(std::move(ranges));
    else if (chart.type == GraphType::Chart && names.size() > 1) // the mouse's selection is marked instead
        std::erase_if(ranges, [](const auto& range) { return range->name() == RangeId::transient; });
    // Also needed after combining, which has put the earliest first even for an athlete.
    sortRanges(
        ranges, document.documentType() == DocumentKind::athlete ? rangeStartsAfter : rangeStartsBefore);
    return ranges;
}
