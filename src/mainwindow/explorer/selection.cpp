#include "mainwindow/explorer/PKExplorerWidget.h"

#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKApp.h"
#include "mainwindow/commands/PKRangePage.h"
#include "mainwindow/lists/PKAthleteListWidget.h"
#include "mainwindow/lists/PKAthleteRangeListWidget.h"
#include "mainwindow/lists/PKWorkoutListWidget.h"

#include <algorithm>

int PKExplorerWidget::rowCount() const
{
    return _visibleList ? _visibleList->shownRowCount() : 0;
}

int PKExplorerWidget::selectedRow() const
{
    return _visibleList ? _visibleList->selectedRow() : -1;
}

PKExplorerListWidget::Items PKExplorerWidget::selectedItems() const
{
    return _visibleList ? _visibleList->selectedItems() : PKExplorerListWidget::Items();
}

PKTagSet PKExplorerWidget::selectedKeys() const
{
    return _visibleList ? _visibleList->selectedKeys() : PKTagSet();
}

bool PKExplorerWidget::selectRow(int row)
{
    return _visibleList && _visibleList->selectRow(row, false);
}

bool PKExplorerWidget::selectKeys(const PKTagSet& keys)
{
    if (!_visibleList)
        return false;
    if (_visibleList->rowsWithKeys(keys).size() == keys.size())
        return _visibleList->selectKeys(keys);

    // Fills the list anew: a range or workout that has just been made has no row yet.
    rememberSelection(keys);
    holdListUpdates(true);
    feedList();
    _visibleList->selectKeys(keys);
    holdListUpdates(false);
    return !_visibleList->rowsWithKeys(keys).empty();
}

void PKExplorerWidget::replaceRememberedSelection(std::string_view key)
{
    rememberSelection({ std::string(key) });
}

void PKExplorerWidget::rememberSelection(const PKTagSet& keys)
{
    for (PKExplorerListWidget* list : lists())
        list->setAlwaysShownKeys(keys);
}

std::string PKExplorerWidget::selectionSettingsKey(std::string_view relativePath)
{
    return formatString("select:%s", PKApp::current()->toUniformPath(relativePath));
}

// Bars separate ranges. A path may be followed by a tab and the other fields of a link.
PKTagSet PKExplorerWidget::storedSelection() const
{
    const std::string stored = storedViewSetting(name(), selectionSettingsKey(document()->relativePath()));
    if (stored.empty())
        return {};
    if (_kind == Kind::Documents)
        return { PKApp::current()->fromUniformPath(stored.substr(0, stored.find('\t'))) };
    const std::vector<std::string> ranges = splitString(stored, '|');
    return { ranges.begin(), ranges.end() };
}

void PKExplorerWidget::storeSelection(std::string_view value)
{
    storeViewSetting(name(), selectionSettingsKey(document()->relativePath()), value);
}

void PKExplorerWidget::storeRanges(const PKTagSet& keys)
{
    std::vector<std::string> ranges(keys.begin(), keys.end());
    std::ranges::sort(ranges);
    storeSelection(joinStrings("|", ranges));
}

// Has the next relist select what is being marked in a chart, too. It does so only then: an old mark must not
// come back once others have been selected.
void PKExplorerWidget::selectMark()
{
    PKTagSet keys = storedSelection();
    keys.emplace(RangeId::transient);
    storeRanges(keys);
    _visibleList->nativeWidget()->setScrollOffset({}); // its figures stand in the first row
}

// Shows no athlete at the start after several crashes: one of her charts may have caused them.
void PKExplorerWidget::forgetSelectedAthlete()
{
    storeViewSetting(name(), selectionSettingsKey(PKApp::current()->homeDocument()->relativePath()), {});
}

// Where nothing stored is listed, the held list selects its default row. After several crashes no athlete is
// selected for the user.
void PKExplorerWidget::restoreSelection()
{
    const PKTagSet stored = storedSelection();
    const bool waitsForUser = stored.empty() && _visibleList == _athleteList
        && PKApp::current()->settingsDocument()->hasCrashedOften();
    if (_visibleList && !waitsForUser)
        _visibleList->selectKeys(stored);
}

bool PKExplorerWidget::matchesFilter(std::string_view key) const
{
    if (athlete()) {
        const auto workout = athlete()->findWorkoutByPath(key);
        return !workout || _workoutList->matchesFilter(*workout);
    }
    const auto listed = PKApp::current()->homeDocument()->findAthleteByPath(key);
    return !listed || _athleteList->matchesFilter(*listed);
}

std::string PKExplorerWidget::pathOfItem(const PKExplorerListItem& item) const
{
    return PKApp::current()->joinPath(document()->folderPath(), item.key());
}

void PKExplorerWidget::onDocumentSelected(std::string_view)
{
    const auto items = selectedItems();
    rememberSelection(selectedKeys());
    if (items.empty()) {
        raise(Action::changed);
        return;
    }

    const std::string& key = items.front()->key();
    const PKTagSet before = storedSelection();
    if (!before.contains(key)) {
        storeSelection(PKApp::current()->toUniformPath(key));
        // What was selected before may have been listed only for that, and goes now.
        if (!_visibleList->rowsWithKeys(before).empty() && !matchesFilter(*before.begin()))
            updateLists();
    }
    raise(Action::changed, pathOfItem(*items.front()));
}

void PKExplorerWidget::updateRangeButtons()
{
    const auto canGo = [](const std::string& key) { return isUserRange(key) || key == RangeId::transient; };
    if (_kind == Kind::Ranges && _visibleList)
        _visibleList->enableGridButton(WidgetName::griddelete, std::ranges::any_of(selectedKeys(), canGo));
}

void PKExplorerWidget::onRangeSelected(std::string_view)
{
    if (!document()) // the emptied list stays in view until the next document is open
        return;
    updateRangeButtons();
    const PKTagSet keys = selectedKeys();
    if (!keys.empty()) {
        storeRanges(keys);
        PKTagSet remembered = _visibleList->alwaysShownKeys();
        if (std::erase_if(remembered, [&](const std::string& key) { return !keys.contains(key); }) > 0) {
            rememberSelection(remembered);
            updateLists(); // the filter may hide the others again
        }
    }

    // A mere moment is marked: the charts need not be drawn anew.
    const auto marked
        = athlete() || !keys.contains(RangeId::transient) ? nullptr : document()->transientRange();
    if (!marked || marked->length() != 0)
        raise(Action::changed);
}

void PKExplorerWidget::onAthleteDoubleClicked(std::string_view)
{
    if (const auto items = selectedItems(); !items.empty())
        raise(Action::doubleclicked, pathOfItem(*items.front()));
}

void PKExplorerWidget::onRangeDoubleClicked(std::string_view)
{
    if (const auto items = selectedItems(); !items.empty())
        raise(Action::doubleclicked, items.front()->key());
}
