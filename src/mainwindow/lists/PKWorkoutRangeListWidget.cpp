/*
 * Lists the ranges of one workout that pass the filter, with the current selection on top.
 * setFilter() keeps the workout's address and relists, and listItems() hands each range to an item
 * that copies its figures. The workout must stay alive until clearList() or the next setFilter().
 */
#include "mainwindow/lists/PKWorkoutRangeListWidget.h"

#include "mainwindow/lists/PKWorkoutRangeListItem.h"
#include "mainwindow/lists/rangeFilter.h"

PKWorkoutRangeListWidget::PKWorkoutRangeListWidget(PKCustomWidget* parent)
    : PKExplorerListWidget(parent, "Filter", Selection::Several)
{
    enableGridButton(WidgetName::gridadd, false);
    enableGridButton(WidgetName::griddelete, false);
}

void PKWorkoutRangeListWidget::setFilter(const PKWorkoutDocument& workout, std::string_view text)
{
    _workout = &workout;
    _filter = text;
    updateList();
}

void PKWorkoutRangeListWidget::clearList()
{
    _workout = nullptr;
    _filter.clear();
    PKExplorerListWidget::clearList();
}

PKExplorerListWidget::Items PKWorkoutRangeListWidget::listItems()
{
    const std::string sport = _workout->sportType();
    const PKAthleteValues thresholds = _workout->currentAthleteValues();
    const PKWorkoutTotals typed = _workout->completedTotals();
    Items items;
    // Sport, thresholds and typed totals are fetched once above and shared by the items of this
    // relist.
    const auto append = [&](const PKWorkoutRangeItem& range) {
        items.push_back(std::make_shared<PKWorkoutRangeListItem>(range, sport, thresholds, typed));
    };

    // The selection is listed whatever the filter says. The cast gives null where there is none,
    // or where it is of another type.
    if (const auto selection = std::dynamic_pointer_cast<PKWorkoutRangeItem>(_workout->transientRange())) {
        selection->updateMetrics(*_workout); // no update looks after it
        append(*selection);
    }
    // A multimap, because two ranges may have the same sort key and a map would drop the second.
    // Equal keys keep the workout's order.
    std::multimap<std::string, std::shared_ptr<PKWorkoutRangeItem>> ordered;
    for (const auto& range : _workout->ranges()) {
        if (alwaysShownKeys().contains(range->name()) || rangeMatchesFilter(*range, _filter))
            ordered.emplace(range->sortKey(), range);
    }
    for (const auto& [place, range] : ordered)
        append(*range);
    return items;
}

void PKWorkoutRangeListWidget::updateControls()
{
    setEmptyText(_workout->ranges().empty()
            ? "There are no workout ranges for this workout."
            : "No ranges match the filter. Change the range filter above to see ranges.");
    // Adding depends on the workout having its whole range, not on what the filter shows.
    enableGridButton(WidgetName::gridadd, _workout->findRange(RangeId::all) != nullptr);
}
