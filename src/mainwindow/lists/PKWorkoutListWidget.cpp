/*
 * Lists an athlete's workouts and decides which of them the filter lets through. setFilter() keeps
 * the athlete and the text and relists; listItems() then has readFilter() settle what the text
 * means, asks matchesFilter() about each workout, sorts what is left and wraps it in list items.
 * An item draws its own card and borrows the sport's picture from the widget, which owns the
 * pictures. A condition may be answered later: until then matchesFilter() works with texts and the
 * kept selection, and the answer is posted to the parent's mailbox so that the parent can relist.
 */
#include "mainwindow/lists/PKWorkoutListWidget.h"

#include "athlete/document/PKAthleteDocument.h"
#include "charts/PKChartPane.h"
#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/objects/PKClassRegistry.h"
#include "mainwindow/lists/RowCard.h"
#include "panels/sportImages.h"
#include "widgets/PKMailbox.h"

#include <algorithm>

namespace {

// Shortens the dates of the whole list when the longest one has no room beside its intensity.
std::string dateText(const RowCard& card, const PKDate& date)
{
    const PKDate wednesdayInSeptember(2020, 9, 30);
    if (card.hasRoomFor(Setting::h2, wednesdayInSeptember.longDateString() + "   0.00 IF"))
        return date.longDateString();
    return formatString("%s %s", PKApp::current()->dayName(date, true), date.shortDateString());
}

class PKWorkoutListItem : public PKExplorerListItem {
public:
    // The base class is initialised first, so the path is read before the workout is moved from.
    // The item keeps a reference to the list and must not outlive it.
    PKWorkoutListItem(PKWorkouts::Item workout, const PKWorkoutListWidget& list)
        : PKExplorerListItem(workout->path)
        , _workout(std::move(workout))
        , _list(list)
    {
    }
    std::string displayName() const override { return _workout->title(); }
    // Read and unread workouts differ in height because fillCard() sets the heading of an unread
    // one in another style.
    int heightClass() const override { return _workout->isRead; }
    void fillCard(RowCard&) const override;

private:
    RowCard::Texts heading(const RowCard&) const;
    void addFigures(RowCard&) const;

    PKWorkouts::Item _workout;
    const PKWorkoutListWidget& _list;
};

void PKWorkoutListItem::fillCard(RowCard& card) const
{
    using namespace Setting;
    const bool isNew = !_workout->isRead;
    card.addHeading(
        { { isNew ? h2 : h1 }, { h1 }, { h3, RowCard::characterWidth(h1) / 8 } }, heading(card), isNew);
    card.addSpace(5);
    // The picture comes after the heading and before the figures, because addPicture() moves the
    // left edge of whatever is added later.
    card.addPicture(_list.sportImage(_workout->fields.sport),
        std::round(RowCard::lineHeight(h4) + 2 + RowCard::lineHeight(h3)));
    addFigures(card);

    // The pair "\r\n" has to go first: "Hills\r\neasy" then gets one space, where replacing "\n"
    // and "\r" singly would leave two.
    std::string title = displayName();
    for (const std::string_view lineBreak : { "\r\n", "\n", "\r" })
        replaceAll(title, lineBreak, " ");
    card.addText(h5, title);
    card.addSpace(2);
    card.setCompliance(_workout->complianceKey());
}

// Gives one text or three. The three columns that fillCard() describes are an upper limit, and a
// heading with fewer texts leaves the rest unused.
RowCard::Texts PKWorkoutListItem::heading(const RowCard& card) const
{
    const std::string date = dateText(card, _workout->fields.start.date);
    if (!_workout->hasWorkoutData)
        return { formatString("Planned for %s", date) };
    const std::string_view group = sportGroup(_workout->fields.sport);
    if (group != SportGroup::bike && group != SportGroup::run)
        return { date };
    return { date, libraryUnits(Metric::if_).formatDisplay(_workout->metricValue(Metric::if_), -2), "IF" };
}

void PKWorkoutListItem::addFigures(RowCard& card) const
{
    using namespace Metric;
    const auto value = [&](std::string_view metric) { return _workout->metricValue(metric); };
    const CardTotals done { value(duration), value(distance), value(tss) };
    // One completed total is enough to show the completed ones. A workout with only a duration
    // shows that, and not its planned distance; the plan appears when all three are missing.
    if (!isMissingValue(done.duration) || !isMissingValue(done.distance) || !isMissingValue(done.stress))
        addTotals(card, done, -1);
    else
        addTotals(card, { value(plannedduration), value(planneddistance), value(plannedtss) }, ownPrecision);
}

bool mentions(const PKWorkoutCacheItem& workout, std::string_view text)
{
    // The result is a position, so 0 is a match at the very start of the field.
    const auto holds = [&](std::string_view field) { return PKApp::current()->findNoCase(field, text) >= 0; };
    return holds(workout.fields.description) || holds(workout.notes) || holds(workout.fields.code)
        || holds(workout.title());
}

} // namespace

// The callback holds the parent's mailbox rather than this widget, and only posts. The relisting
// that follows calls readFilter() again, which then finds the answer.
PKWorkoutListWidget::PKWorkoutListWidget(PKCustomWidget* parent)
    : PKExplorerListWidget(parent, "Workout", Selection::One)
    , _expression([mailbox = parent->mailbox()] { mailbox->post({}, expressionAnswered, {}); })
{
    enableGridButton(WidgetName::gridadd, true);
    enableGridButton(WidgetName::griddelete, false);
    enableGridButton(WidgetName::gridmenu, false);
}

// The pictures are loaded in the palette's text colour, so emptying the store makes later cards
// load them in the current one.
void PKWorkoutListWidget::refresh()
{
    PKExplorerListWidget::refresh();
    _sportImages.clear(); // after the cards that show them
}

PKImage* PKWorkoutListWidget::sportImage(std::string_view sport) const
{
    const std::string_view imageName = sportImageName(sport);
    // Sports with the same image name share one picture. The key is only a view, so the name has
    // to outlive the map. If no image can be created the entry stays null, null is returned, and
    // the next call tries again.
    std::unique_ptr<PKImage>& image = _sportImages[imageName];
    if (!image && (image = createByName<PKImage>("PAImage")))
        image->loadNamedImage(imageName, PKApp::current()->paletteColor(InterfaceColor::text));
    return image.get();
}

// The athlete is kept by address and not owned: she must stay alive until clearList() or the next
// setFilter().
void PKWorkoutListWidget::setFilter(const PKAthleteDocument& athlete, std::string_view text)
{
    _athlete = &athlete;
    _filter = text;
    updateList();
}

void PKWorkoutListWidget::clearList()
{
    _athlete = nullptr;
    _filter.clear();
    _expression.clear();
    PKExplorerListWidget::clearList();
}

bool PKWorkoutListWidget::awaitsAnswer() const
{
    // Null paths mean that there is no answer yet, while an empty set is an answer. A range's name
    // needs no condition to be worked out.
    return !_filter.empty() && !_filterRange && !_expression.paths();
}

void PKWorkoutListWidget::readFilter()
{
    _filterRange = _athlete->findRangeByName(_filter);
    _shownUntilAnswered.clear();
    if (_filter.empty() || _filterRange)
        return _expression.clear();
    // Has to be read before update(), which may change it: the comparison below finds the moment
    // at which the answer arrives.
    const bool wasAnswered = _expression.paths();
    _expression.update(*_athlete, _filter);
    // While the answer is awaited the selected workouts stay listed, so that the selection is not
    // lost to a filter whose result is still unknown.
    if (awaitsAnswer())
        _shownUntilAnswered = selectedKeys();
    else if (!wasAnswered) { // only now is it known what the filter selects
        followSelection();
        // Keeps the selected workout when she has gone on to its pages meanwhile: she may be typing there.
        if (const PKChartPane* const pane = PKChartPane::of(*this); pane && pane->isWorkedIn())
            setAlwaysShownKeys(selectedKeys());
    }
}

// None where the workout would take the athlete's own page away: while she works in it, and when more
// workouts come in beside it.
int PKWorkoutListWidget::defaultRow() const
{
    const PKChartPane* const pane = PKChartPane::of(*this);
    const bool isHerPageShown = pane && pane->document() == _athlete;
    // -1 selects no row, 0 the newest workout. If the list was empty and she is not working in her
    // page, the newest workout may still take its place.
    return isHerPageShown && (!wasEmpty() || pane->isWorkedIn()) ? -1 : 0;
}

bool PKWorkoutListWidget::matchesFilter(const PKWorkoutCacheItem& workout) const
{
    if (_filter.empty() || alwaysShownKeys().contains(workout.path)
        || _shownUntilAnswered.contains(workout.path))
        return true;
    // A range decides alone: tags and texts are not looked at once the filter names one.
    if (_filterRange)
        return _filterRange->contains(workout.fields.start);
    if (workout.hasTag(_filter))
        return true;
    const FilterExpression::Paths* const selected = _expression.paths();
    // Both no answer and an answer without workouts fall back to the text search. With an answer
    // that selects something, a workout outside it is left out even if its title holds the text.
    return selected && !selected->empty() ? selected->contains(workout.path) : mentions(workout, _filter);
}

PKExplorerListWidget::Items PKWorkoutListWidget::listItems()
{
    // Must come before the loop, as matchesFilter() relies on the range, the condition and the
    // kept selection that are set here.
    readFilter();
    PKWorkouts::Items shown;
    for (const auto& workout : _athlete->workouts()) {
        if (matchesFilter(*workout))
            shown.push_back(workout);
    }
    // Stable, so workouts with the same start keep the athlete's order from one relist to the
    // next.
    std::ranges::stable_sort(
        shown, [](const auto& a, const auto& b) { return a->fields.start > b->fields.start; });

    Items items;
    items.reserve(shown.size());
    for (auto& workout : shown)
        items.push_back(std::make_shared<PKWorkoutListItem>(std::move(workout), *this));
    return items;
}

void PKWorkoutListWidget::updateControls()
{
    const std::string error = _expression.error();
    // Tells an athlete without workouts from a filter that hides them. An error in the condition
    // takes the place of the general hint.
    setEmptyText(_athlete->countWorkouts() == 0
            ? "There are no workouts. Click the + button below to add a new workout.\n\n"
              "Drop your recordings on this window to bring them in."
            : formatString("No workouts match the filter. %s",
                error.empty() ? "Change the workout filter above to see workouts." : error));
    enableGridButton(WidgetName::griddelete, shownRowCount() > 0);
    enableGridButton(WidgetName::gridmenu, shownRowCount() > 0);
}
