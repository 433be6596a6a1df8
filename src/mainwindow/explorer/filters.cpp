#include "mainwindow/explorer/PKExplorerWidget.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "mainwindow/explorer/PKSportFilterWidget.h"
#include "mainwindow/lists/PKAthleteListWidget.h"
#include "mainwindow/lists/PKAthleteRangeListWidget.h"
#include "mainwindow/lists/rangeFilter.h"
#include "widgets/entries/PKComboWidget.h"

#include <algorithm>

namespace {
constexpr float typingPauseSeconds = 2.5f;
constexpr std::string_view sportChoices = "sportfilter"; // view settings, by the athlete's folder

struct FilterChoices {
    std::string standard; // applies while the box is empty
    std::vector<std::string> items;
};

FilterChoices athleteChoices(const PKHomeDocument& home)
{
    const std::string all(PKAthleteListWidget::allAthletes);
    FilterChoices choices { all, { all } };
    for (const std::string& tag : home.athleteTags())
        choices.items.push_back(tag);
    return choices;
}

FilterChoices workoutChoices(const PKAthleteDocument& athlete)
{
    FilterChoices choices;
    for (const auto& range : listedAthleteRanges(athlete))
        choices.items.push_back(range->displayName());
    const auto recent = std::ranges::find_if(
        choices.items, [](const std::string& name) { return compareNoCase(name, "Last 30 Days") == 0; });
    choices.standard = recent != choices.items.end() ? *recent : "All Workouts";
    return choices;
}

FilterChoices rangeChoices(const std::vector<std::string>& tags, std::string (*displayName)(std::string_view))
{
    const std::string all(allRanges);
    FilterChoices choices { all, { all } };
    for (const std::string& tag : tags)
        choices.items.push_back(displayName(tag));
    return choices;
}

FilterChoices filterChoices(PKExplorerWidget::Kind kind, const PKDocumentBase* document)
{
    const auto* const athlete = dynamic_cast<const PKAthleteDocument*>(document);
    if (kind == PKExplorerWidget::Kind::Documents) {
        if (const auto* home = dynamic_cast<const PKHomeDocument*>(document))
            return athleteChoices(*home);
        return athlete ? workoutChoices(*athlete) : FilterChoices();
    }
    if (const auto* workout = dynamic_cast<const PKWorkoutDocument*>(document))
        return rangeChoices(workout->rangeTags(), workoutRangeTagDisplayName);
    return athlete ? rangeChoices(athlete->rangeTags(), rangeTagDisplayName) : FilterChoices();
}

// Leaves a list with the same items alone, as the user may have it open.
void offerChoices(PKNativeComboWidget& box, const FilterChoices& choices)
{
    box.setPlaceholder(choices.standard);
    std::vector<std::string> offered;
    for (int index = 0; index < box.itemCount(); ++index)
        offered.push_back(box.itemText(index));
    if (offered == choices.items)
        return;
    box.removeAllItems();
    for (const std::string& item : choices.items)
        box.addItem(item);
}

PKTagSet sportsOf(const PKAthleteDocument* athlete)
{
    const auto sports = athlete ? athlete->sportTypesInUse() : std::vector<std::string>();
    return { sports.begin(), sports.end() };
}
} // namespace

void PKExplorerWidget::updateFilters()
{
    updateSportFilter();
    updateDateFilter();
    updateLists();
}

// Brings filters and lists up to date after a change of the document, and has the charts built once more when
// other sports count now: they heard of the change first, and asked the old filter.
void PKExplorerWidget::followDocument()
{
    const PKTagSet sports = selectedSportTypes();
    updateFilters();
    if (selectedSportTypes() != sports)
        PKApp::current()->postNotice(Notice::sportOrDayChanged);
}

void PKExplorerWidget::deleteSportFilter()
{
    if (!_sportFilter)
        return;
    deleteChild(*std::exchange(_sportFilter, nullptr));
    relayout();
}

void PKExplorerWidget::updateSportFilter()
{
    const PKTagSet sports = sportsOf(_kind == Kind::Ranges ? athlete() : nullptr);
    if (_sportFilter && _sportFilter->sports() == sports)
        return;
    deleteSportFilter();
    if (sports.size() < 2)
        return;

    _sportFilter = &make<PKSportFilterWidget>(WidgetName::sportfilterwidget, sports);
    const auto chosen = splitString(storedViewSetting(sportChoices, athlete()->relativeDirectory()), '|');
    const auto isChosen = [&](const std::string& sport) { return std::ranges::count(chosen, sport) > 0; };
    // Ignores a choice of sports that have no workouts left, as it would empty the list.
    if (std::ranges::any_of(sports, isChosen)) {
        for (const std::string& sport : sports)
            _sportFilter->setSportChecked(sport, isChosen(sport));
    }
    relayout();
}

// A choice of all sports is stored as no choice, so that a sport she takes up later counts, too.
void PKExplorerWidget::onSportFilterChanged(std::string_view)
{
    PKTagSet sports = selectedSportTypes();
    if (sports == _sportFilter->sports())
        sports.clear();
    storeViewSetting(
        sportChoices, athlete()->relativeDirectory(), joinStrings("|", { sports.begin(), sports.end() }));
}

PKTagSet PKExplorerWidget::selectedSportTypes() const
{
    return _sportFilter ? _sportFilter->selectedSports() : sportsOf(athlete());
}

// All workouts of an athlete share one filter of their ranges.
std::string PKExplorerWidget::filterSettingsKey() const
{
    std::string key = formatString("%s|%s", WidgetName::filterwidget, document()->documentType());
    for (const PKDocumentBase* owner = document(); owner; owner = owner->parentDocument()) {
        if (owner->documentType() == DocumentKind::athlete)
            return formatString("%s|%s", key, owner->relativeDirectory());
    }
    return key;
}

void PKExplorerWidget::updateDateFilter()
{
    const FilterChoices choices = filterChoices(_kind, document());
    offerChoices(*_filterBox->nativeWidget(), choices);
    if (!_document)
        return showFilterText({});
    if (_filterBox->hasPendingEdit())
        return;
    const std::string stored = storedViewSetting(name(), filterSettingsKey());
    showFilterText(stored.empty() ? choices.standard : stored);
}

void PKExplorerWidget::showFilterText(std::string_view text)
{
    _filterText = text;
    _ignoresFilterBox = true;
    _filterBox->setText(text);
    _ignoresFilterBox = false;
}

std::string PKExplorerWidget::appliedFilter() const
{
    std::string text = _filterText;
    trimText(text);
    return text.empty() ? _filterBox->placeholderText() : text;
}

void PKExplorerWidget::onFilterChanged(std::string_view)
{
    if (!_ignoresFilterBox)
        PKApp::current()->startTimer(Action::completetimer, *_filterBox, typingPauseSeconds, false);
}

void PKExplorerWidget::onTypingPaused(std::string_view)
{
    _filterBox->commitPending();
}

void PKExplorerWidget::onFilterCompleted(std::string_view text)
{
    if (_ignoresFilterBox)
        return;
    PKApp::current()->stopTimer(Action::completetimer, _filterBox);
    if (!_document || text == _filterText)
        return;
    _filterText = text;
    storeViewSetting(name(), filterSettingsKey(), text);
    rememberSelection({}); // a filter of the user's shows only what matches it
    const PKTagSet selected = selectedKeys();
    _visibleList->followSelection();
    // The click that ended the typing is still to land, so athletes and workouts are filtered after it.
    if (_kind == Kind::Documents)
        _visibleList->nativeWidget()->forgetClick();
    else
        updateLists();
    // Disables "delete": the click may land there, and was not meant for another row. Which workouts match
    // may be known only when the button is released.
    if (_kind == Kind::Documents || selectedKeys() != selected) {
        _visibleList->enableGridButton(WidgetName::griddelete, false);
        postAction(WidgetName::filterwidget, filterApplied, {});
    }
}

// Keeps the row that the user has clicked to end the typing, also where it was selected before.
void PKExplorerWidget::onFilterApplied(std::string_view)
{
    if (_kind == Kind::Documents && _visibleList->nativeWidget()->clickedRow() >= 0)
        rememberSelection(selectedKeys());
    onRelistDue({});
}
