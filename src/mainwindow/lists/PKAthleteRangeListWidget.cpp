/*
 * Lists an athlete's date ranges, each with its workout count and totals for the chosen sports.
 * setFilter keeps the athlete, the text and the sports and relists; listItems then puts the
 * transient range first and the matching ranges after it, in the order of listedAthleteRanges. An
 * item copies and sums what it needs in its constructor, so a range's metrics must be up to date
 * before its item is made, and drawing a card later does not go back to the range.
 */
#include "mainwindow/lists/PKAthleteRangeListWidget.h"

#include "core/text/text.h"
#include "core/units/PKUnits.h"
#include "mainwindow/lists/rangeFilter.h"
#include "mainwindow/lists/RowCard.h"

#include <algorithm>

namespace {

class PKAthleteRangeListItem : public PKExplorerListItem {
public:
    PKAthleteRangeListItem(const PKAthleteRangeItem&, const PKTagSet& sports);
    std::string displayName() const override { return _displayName; }
    // A range that has a length but ends where it starts gets no texts from dateRangeTexts, so its
    // card may differ in height and is measured apart.
    int heightClass() const override { return _dates.length() > 0 && _dates.start() == _dates.end(); }
    void fillCard(RowCard&) const override;

private:
    std::string _displayName;
    PKDateRange _dates;
    uint32_t _workoutCount = 0;
    CardTotals _totals;
};

PKAthleteRangeListItem::PKAthleteRangeListItem(const PKAthleteRangeItem& range, const PKTagSet& sports)
    : PKExplorerListItem(range.name())
    , _displayName(range.displayName())
    , _dates(range.dateRange())
{
    for (const auto& [sport, sums] : range.metricsBySport()) {
        // With 3 runs and 5 rides in the range and only rides chosen, the card says "(5)" and the
        // totals are those of the rides.
        if (!sports.contains(sport))
            continue;
        _workoutCount += sums.count;
        _totals.duration += sums.duration;
        _totals.distance += sums.distance;
        _totals.stress += sums.stress;
    }
}

void PKAthleteRangeListItem::fillCard(RowCard& card) const
{
    using namespace Setting;
    card.addHeading({ { h2 }, { h1 } }, { _displayName, formatString("(%u)", _workoutCount) });
    card.addSpace(3);
    addTotals(card, _totals, ownPrecision);
    card.addSpace(4);
    const RowCard::Column next { h3, 0.75f * RowCard::characterWidth(default_) };
    RowCard::Texts texts = dateRangeTexts(_dates);
    // Three texts mean a start, "to" and an end; "N/A" is one text, a single day two. Only the
    // three may hold times that can be dropped to save room.
    const bool hasBothEnds = texts.size() == 3;
    if (hasBothEnds && !card.hasRoomFor(h3, joinStrings(" ", texts))) // its dialog has the times, too
        texts = { _dates.start().date.shortDateString(), "to", _dates.end().date.shortDateString() };
    card.addTable({ { h3 }, next, next }, { texts });
}

} // namespace

std::vector<std::string> dateRangeTexts(const PKDateRange& dates)
{
    constexpr int secondsPerDay = 86400;
    constexpr uint32_t lastSecondOfDay = millisecondsPerDay - 1000;
    // Negated so that a length that is not a number gives "N/A" as well.
    if (!(dates.length() > 0))
        return { "N/A" };

    const PKDateTime start = dates.start();
    const PKDateTime end = dates.end();
    const bool startsWithDay = start.time == PKTime();
    // A whole day runs from 0:00:00 to 23:59:59, which is 86399 seconds. The length is a fraction
    // of days, so it is rounded before it is compared.
    if (startsWithDay && roundToInt(dates.length() * secondsPerDay) == secondsPerDay - 1)
        return { start.date.shortDateString(), "only" };
    if (start == end)
        return {};
    // The last second counts as the day's end, from 86399000 ms on. A range from 6:30 on 3/1 to
    // 23:59:59 on 3/7 thus shows a time at its start but only the date at its end.
    const bool endsWithDay = end.time == PKTime() || end.time.millisecondsOfDay() >= lastSecondOfDay;
    return { startsWithDay ? start.date.shortDateString() : start.shortDateTimeString(), "to",
        endsWithDay ? end.date.shortDateString() : end.shortDateTimeString() };
}

PKAthleteDocument::Ranges listedAthleteRanges(const PKAthleteDocument& athlete)
{
    // An update may move a range meanwhile, so each is asked for its place once.
    std::multimap<std::string, std::shared_ptr<PKAthleteRangeItem>, std::greater<>> ordered;
    // The greatest sort key comes first. Ranges with equal keys stay in the athlete's order, as a
    // multimap puts a new one behind its equals.
    for (const auto& range : athlete.ranges()) {
        if (range->shown())
            ordered.emplace(range->sortKey(), range);
    }
    PKAthleteDocument::Ranges ranges;
    for (const auto& [place, range] : ordered)
        ranges.push_back(range);
    return ranges;
}

PKAthleteRangeListWidget::PKAthleteRangeListWidget(PKCustomWidget* parent)
    : PKExplorerListWidget(parent, "Filter", Selection::Several)
{
    enableGridButton(WidgetName::gridadd, true);
    // Starts disabled, and a relist leaves it as it is, since updateControls sets only the text
    // here.
    enableGridButton(WidgetName::griddelete, false);
}

void PKAthleteRangeListWidget::setFilter(
    const PKAthleteDocument& athlete, std::string_view text, PKTagSet sports)
{
    // Borrowed, so the athlete must stay open until clearList or another setFilter.
    _athlete = &athlete;
    _filter = text;
    _sports = std::move(sports);
    updateList();
}

void PKAthleteRangeListWidget::clearList()
{
    _athlete = nullptr;
    _filter.clear();
    PKExplorerListWidget::clearList();
}

PKExplorerListWidget::Items PKAthleteRangeListWidget::listItems()
{
    Items items;
    // Null when there is no transient range or it is of another type. It is listed whatever the
    // filter says.
    if (const auto selection = std::dynamic_pointer_cast<PKAthleteRangeItem>(_athlete->transientRange())) {
        _athlete->calculateRangeMetrics(*selection); // no update looks after it
        items.push_back(std::make_shared<PKAthleteRangeListItem>(*selection, _sports));
    }
    for (const auto& range : listedAthleteRanges(*_athlete)) {
        if (alwaysShownKeys().contains(range->name()) || rangeMatchesFilter(*range, _filter))
            items.push_back(std::make_shared<PKAthleteRangeListItem>(*range, _sports));
    }
    return items;
}

// The last 90 days: the charts that an athlete starts with are made for them.
int PKAthleteRangeListWidget::defaultRow() const
{
    // The base class asks for this row when none of the keys it was to select is listed. Where the
    // filter hides the 90 days, the top row takes their place.
    const std::set<int> rows = rowsWithKeys({ std::string(RangeId::last90days) });
    return rows.empty() ? 0 : *rows.begin();
}

void PKAthleteRangeListWidget::updateControls()
{
    setEmptyText("There are no athlete date ranges that match the filter above.");
}
