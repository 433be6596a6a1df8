/*
 * Shows the home document's athletes that pass the filter, one card each. setFilter borrows the
 * document, keeps the text and asks the base class to relist; the base class then calls listItems,
 * and each item it gets back shares one cached athlete and fills a card when a row is measured or
 * drawn. listItems and updateControls use _home unchecked, which holds because the base class
 * relists only while hasDocument is true. After clearList nothing is listed until the next
 * setFilter.
 */
#include "mainwindow/lists/PKAthleteListWidget.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "mainwindow/lists/FilterExpression.h"
#include "mainwindow/lists/RowCard.h"

namespace {

class PKAthleteListItem : public PKExplorerListItem {
public:
    explicit PKAthleteListItem(std::shared_ptr<const PKAthleteCacheItem> athlete)
        : PKExplorerListItem(athlete->relativePath)
        , _athlete(std::move(athlete))
    {
    }
    std::string displayName() const override { return _athlete->athleteName(); }
    // News sets the name in h2 instead of h1, see fillCard, so the cards fall into two classes, 1
    // with news and 0 without.
    int heightClass() const override { return hasNews(); }
    void fillCard(RowCard&) const override;

private:
    // A visit outweighs the count: an athlete with 3 unread who is marked as visited has no news.
    bool hasNews() const { return _athlete->unreadCount > 0 && !_athlete->visited; }
    void addLoad(RowCard&) const;
    void addBestPowers(RowCard&) const;

    std::shared_ptr<const PKAthleteCacheItem> _athlete;
};

void PKAthleteListItem::fillCard(RowCard& card) const
{
    const double phenotype = _athlete->metricValue(AthleteMetric::phenotype);
    card.addHeading({ { hasNews() ? Setting::h2 : Setting::h1 }, { Setting::h1 } },
        { displayName(), libraryUnits(AthleteSeries::phenotype).format(phenotype) }, hasNews());
    card.addSpace(2);
    addLoad(card);
    card.addSpace(6);
    addBestPowers(card);
    card.setCompliance(_athlete->complianceKey);
}

void PKAthleteListItem::addLoad(RowCard& card) const
{
    // CTL, ATL and TSB share the units of the tl series; the ramp below has units of its own.
    const auto load = [&](std::string_view metric) {
        return libraryUnits(AthleteSeries::tl).format(_athlete->metricValue(metric));
    };
    const std::string ramp
        = libraryUnits(AthleteSeries::ramp).format(_athlete->metricValue(AthleteMetric::ramp), -1);
    // Gaps are in characters of the card's font and so grow with it. At a character width of 8, a
    // value stands 12 from the caption before it, but its own caption only 1 from it, which makes
    // the two read as a pair.
    const float character = RowCard::characterWidth(Setting::h4);
    const RowCard::Column value { Setting::h4, 1.5f * character };
    const RowCard::Column caption { Setting::h3, character / 8 };
    card.addTable({ { Setting::h4 }, caption, value, caption, value, caption, value, caption },
        { { load(AthleteMetric::ctl), "CTL", load(AthleteMetric::atl), "ATL", load(AthleteMetric::tsb), "TSB",
            ramp, "RAMP" } });
}

void PKAthleteListItem::addBestPowers(RowCard& card) const
{
    using namespace AthleteMetric;
    // The units are the power channel's unless a metric names another variable, as the 20m and 60m
    // NP values do with sftp.
    const auto power = [&](std::string_view metric, std::string_view variable = Channel::power) {
        return libraryUnits(variable).formatWithLabel(_athlete->metricValue(metric));
    };
    const float character = RowCard::characterWidth(Setting::h3);
    const RowCard::Column first { Setting::h3, 0, HorizontalAlignment::Right };
    const RowCard::Column label { Setting::h3, 3 * character, HorizontalAlignment::Right };
    const RowCard::Column value { Setting::h3, 0.75f * character };
    PKTableContent& table = card.addTable({ first, value, label, value, label, value },
        { { "5s", power(meanmax5), "5m", power(meanmax300), "60m", power(meanmax3600) },
            { "1m", power(meanmax60), "20m", power(meanmax1200, AthleteSetting::sftp), "60m NP",
                power(meanmax3600NP, AthleteSetting::sftp) } });

    const std::vector<float>& widths = table.columnWidths();
    // Both gaps between the pairs are 3 characters wide, so half of one serves for both lines.
    // With widths 20, 40, 50, 40 and a gap of 24, left starts at 12, and the lines come to 12 + 20
    // + 40 = 72 and 72 + 50 + 40 = 162.
    float left = table.cell(0, 2).insets().left / 2; // in the middle of the gap
    for (const size_t pair : { 0, 2 }) {
        left += widths[pair] + widths[pair + 1];
        auto& separator = PKContent::make<PKContent>(table);
        separator.setFrame({ std::round(left), 0, 1, table.frame().height });
        // The colour is fixed once the card is made, so a change of palette shows only because
        // refresh drops the cards.
        separator.setFillColor(PKApp::current()->paletteColor(InterfaceColor::rule));
    }
}

} // namespace

PKAthleteListWidget::PKAthleteListWidget(PKCustomWidget* parent)
    : PKExplorerListWidget(parent, "Athlete", Selection::One)
{
    enableGridButton(WidgetName::gridadd, true);
    enableGridButton(WidgetName::griddelete, false);
    enableGridButton(WidgetName::gridmenu, false);
}

void PKAthleteListWidget::setFilter(const PKHomeDocument& home, std::string_view text)
{
    // Only the address is kept: the document must stay alive until clearList or another setFilter.
    _home = &home;
    _filter = text;
    updateList();
}

void PKAthleteListWidget::clearList()
{
    _home = nullptr;
    _filter.clear();
    PKExplorerListWidget::clearList();
}

bool PKAthleteListWidget::matchesFilter(const PKAthleteCacheItem& athlete) const
{
    // An empty filter and "All Athletes" in any case let everyone through. Otherwise "ann" finds
    // "Joanna" by a part of the name, while a tag has to match as a whole.
    return alwaysShownKeys().contains(athlete.relativePath) || _filter.empty()
        || compareNoCase(_filter, allAthletes) == 0
        || PKApp::current()->findNoCase(athlete.athleteName(), _filter) >= 0
        || athlete.tags.contains(_filter);
}

PKExplorerListWidget::Items PKAthleteListWidget::listItems()
{
    Items items;
    for (const auto& athlete : _home->athletes()) {
        // The relative path is the row's key, so an athlete without one could not be selected
        // again and is left out. The rest keep the document's order.
        if (!athlete->relativePath.empty() && matchesFilter(*athlete))
            items.push_back(std::make_shared<PKAthleteListItem>(athlete));
    }
    return items;
}

void PKAthleteListWidget::updateControls()
{
    // Tells an empty library from a filter that hides everyone. A filter like "ftp>250" gets a
    // hint of its own, as no condition is evaluated here.
    setEmptyText(_home->athleteCount() == 0
            ? "There are no athletes. Click the + button below to add a new athlete."
            : formatString("No athletes match the filter. %s",
                hasComparison(_filter) ? "Athletes are found by their names and tags only."
                                       : "Change the athlete filter above to see athletes."));
    enableGridButton(WidgetName::griddelete, shownRowCount() > 0);
    enableGridButton(WidgetName::gridmenu, shownRowCount() > 0);
}
