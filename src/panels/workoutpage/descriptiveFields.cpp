/*
 * Shows a workout's sport and title on the page and stores the sport, start, title, description
 * and tags entered there. A store that finds nothing new leaves the workout alone, so only real
 * changes reach startUpdateDocument. _startBefore and _descriptionBefore keep what the field held
 * earlier, which tells her edit from a change that came into the document meanwhile.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "core/text/paragraphs.h"
#include "panels/sportImages.h"
#include "panels/workoutpage/PKWorkoutSettingsPage.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/menus/PKPopupMenu.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/PKStaticWidget.h"
#include "workout/newWorkoutTitle.h"

namespace {
// A group with one sport is that sport's item.
const std::pair<std::string_view, std::vector<std::string_view>> sportMenu[] = {
    { SportGroup::bike, { Sport::roadBike, Sport::mountainBike } },
    { SportGroup::run, { Sport::run, Sport::walk } },
    { SportGroup::swim, { Sport::swim } },
    { SportGroup::row, { Sport::row } },
    { SportGroup::xCSki, { Sport::xCSki } },
    { SportGroup::other, { Sport::strength, Sport::dayOff, Sport::other } },
};
} // namespace

void PKWorkoutSettingsPage::showSportType()
{
    const std::string sport = _workout->sportType();
    auto& button = widgetNamed<PKButtonWidget>("sporttype");
    // The image is checked too, as a matching text alone does not prove that the button has its
    // picture.
    if (button.nativeWidget()->image() && textForName("sporttypetext") == sport)
        return;
    setTextForName("sporttypetext", sport);
    button.setImage(sportImageName(sport));
}

void PKWorkoutSettingsPage::showSportMenu(std::string_view)
{
    const std::string current = _workout->sportType();
    PKPopupMenu menu("sporttypepopup");
    for (const auto& [title, sports] : sportMenu) {
        PKMenuItem group { std::string(sports.front()), std::string(title), 0, {} };
        for (const std::string_view sport : sports)
            group.addSubItem(sport, sport, sport == current ? PKMenuItem::checked : 0);
        // Bike opens a submenu, while swim stands in the menu itself. There the sub-item is taken,
        // not the group, since only sub-items get the check mark.
        menu.addItem(sports.size() > 1 ? group : group.subItems.front());
    }
    menu.popup(*this, PKApp::current()->cursorPosition(this));
}

void PKWorkoutSettingsPage::setSportFromMenu(std::string_view sport)
{
    if (sport == _workout->sportType())
        return;
    // This comes before the new sport is set because storeTotal reads entries by sport: a bare
    // 1500 means metres for a swim.
    commitPending();
    _workout->setSportType(sport);
    _workout->startUpdateDocument();
    refreshFromDocument();
    _workout->sendDocumentChanged();
}

void PKWorkoutSettingsPage::setDateRefused(bool isRefused)
{
    _isDateRefused = isRefused;
    widgetNamed<PKStaticWidget>("datelabel").setValid(!isRefused);
}

// Takes only what she has changed, the day or the time: the ride of a plan may have come in meanwhile, with a
// start of its own.
void PKWorkoutSettingsPage::storeDate(std::string_view)
{
    const PKDateTime typed = dateTimeForName("date");
    if (!typed.date.isSet()) // the year is half typed
        return;
    setDateRefused(typed.date < baseValueDay()); // no threshold holds before that
    if (_isDateRefused)
        return;
    // Say _startBefore held 1 May 8:00, she types 9:00, and a sync has moved the workout to 2 May
    // 7:00: the result is 2 May 9:00. A refused or half typed date has returned by now and leaves
    // _startBefore as it was.
    const PKDateTime before = std::exchange(_startBefore, typed), stored = _workout->startDateTime();
    const PKDateTime start(typed.date == before.date ? stored.date : typed.date,
        typed.time == before.time ? stored.time : typed.time);
    if (start != stored) {
        _workout->setStartDateTime(start);
        _workout->startUpdateDocument();
    }
    calculateLevels();
}

void PKWorkoutSettingsPage::storeText(std::string_view name, std::string PKWorkoutFields::*member)
{
    const std::string text = textForName(name);
    if (_workout->fields().*member == text)
        return;
    _workout->editFields([&](PKWorkoutFields& fields) { fields.*member = text; });
    _workout->startUpdateDocument();
}

// Shows a new workout's title only as a hint, like computed totals, since it is not the user's.
void PKWorkoutSettingsPage::showTitle(const std::string& title)
{
    const bool isNew = title == newWorkoutTitle;
    refillText("title", isNew ? std::string() : title);
    widgetNamed<PKTextFieldWidget>("title").nativeWidget()->setPlaceholder(isNew ? title : std::string());
}

void PKWorkoutSettingsPage::storeTitle(std::string_view)
{
    // An empty field over the hint of a new workout is no entry, so the default title stays.
    // Clearing any other title does store an empty one.
    if (!textForName("title").empty() || _workout->title() != newWorkoutTitle)
        storeText("title", &PKWorkoutFields::title);
}

// Merges what she typed: a sync may bring the coach's words, or take some away, meanwhile.
void PKWorkoutSettingsPage::storeDescription(std::string_view)
{
    // _descriptionBefore moves on even if nothing is stored, so the next merge starts from this
    // text.
    const std::string typed = textForName("desc"), before = std::exchange(_descriptionBefore, typed);
    const auto merged = [&](const std::string& stored) { return mergeTyped(typed, before, stored); };
    if (const std::string stored = _workout->description(); merged(stored) == stored)
        return;
    _workout->editFields([&](PKWorkoutFields& fields) { fields.description = merged(fields.description); });
    _workout->startUpdateDocument();
}

void PKWorkoutSettingsPage::storeTags(std::string_view)
{
    // An empty set still counts as an edit and is stored; only a missing value leaves the tags
    // alone.
    if (const std::optional<PKTagSet> tags = takeEditedTags(_workout->tags())) {
        _workout->setTags(*tags);
        _workout->startUpdateDocument();
    }
}

PKTagSet PKWorkoutSettingsPage::knownTags() const
{
    return athlete() ? athlete()->workoutTags() : PKTagSet();
}
