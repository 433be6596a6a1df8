/*
 * Shows the contents of one document as a list with a filter above it: athletes of the library or
 * workouts of an athlete in one kind of explorer, ranges of an athlete or a workout in the other.
 * setDocument swaps the document, feedList picks the list that fits its type and gives it the
 * filter, and updateLists does this with the selection restored. Notices arrive in onUpdate, which
 * decides whether to follow the document, renew the filter or only list again. List updates are
 * held while several steps run, so that no half-finished state is shown.
 */
#include "mainwindow/explorer/PKExplorerWidget.h"

#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKNotices.h"
#include "mainwindow/explorer/PKSportFilterWidget.h"
#include "mainwindow/lineHeights.h"
#include "mainwindow/lists/PKAthleteListWidget.h"
#include "mainwindow/lists/PKAthleteRangeListWidget.h"
#include "mainwindow/lists/PKWorkoutListWidget.h"
#include "mainwindow/lists/PKWorkoutRangeListWidget.h"
#include "widgets/entries/PKComboWidget.h"

#include <algorithm>

// Makes only the two lists that its kind can show. The other two do not exist, so code that runs
// for both kinds has to test the kind or the pointer first.
PKExplorerWidget::PKExplorerWidget(PKCustomWidget* parent, Kind kind)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _kind(kind)
{
    setRootContent(std::make_unique<PKContent>());
    if (kind == Kind::Ranges) {
        _athleteRangeList = &make<PKAthleteRangeListWidget>("athleterangelist");
        _workoutRangeList = &make<PKWorkoutRangeListWidget>("workoutrangelist");
    } else {
        _athleteList = &make<PKAthleteListWidget>("athletelist");
        _workoutList = &make<PKWorkoutListWidget>("workoutlist");
    }
    // Both start hidden. showList reveals one when the type of the document is known.
    for (PKExplorerListWidget* list : lists())
        list->setVisible(false);
    _filterBox = &make<PKComboWidget>(WidgetName::filterwidget);
    refresh();
}

// Ignores the filter box, which reports typed text when it loses the focus, and deletes the lists before
// their document.
PKExplorerWidget::~PKExplorerWidget()
{
    _ignoresFilterBox = true;
    deletePeer();
    deleteChildren();
}

const PKActionMap& PKExplorerWidget::actionMap() const
{
    using namespace Action;
    using Explorer = PKExplorerWidget;
    static constexpr PKActionEntry entries[] = {
        { WidgetName::filterwidget, changed, actionHandler<&Explorer::onFilterChanged> },
        { WidgetName::filterwidget, completetimer, actionHandler<&Explorer::onTypingPaused> },
        { WidgetName::filterwidget, completed, actionHandler<&Explorer::onFilterCompleted> },
        { WidgetName::filterwidget, filterApplied, actionHandler<&Explorer::onFilterApplied> },
        { WidgetName::sportfilterwidget, changed, actionHandler<&Explorer::onSportFilterChanged> },
        { "athletelist", changed, actionHandler<&Explorer::onDocumentSelected> },
        { "athletelist", doubleclicked, actionHandler<&Explorer::onAthleteDoubleClicked> },
        { "workoutlist", changed, actionHandler<&Explorer::onDocumentSelected> },
        { "athleterangelist", changed, actionHandler<&Explorer::onRangeSelected> },
        { "athleterangelist", secondaryclicked, actionHandler<&Explorer::onRangePopup> },
        { "athleterangelist", doubleclicked, actionHandler<&Explorer::onRangeDoubleClicked> },
        { "workoutrangelist", changed, actionHandler<&Explorer::onRangeSelected> },
        { "workoutrangelist", secondaryclicked, actionHandler<&Explorer::onRangePopup> },
        { "workoutrangelist", doubleclicked, actionHandler<&Explorer::onRangeDoubleClicked> },
        { "", PKWorkoutListWidget::expressionAnswered, actionHandler<&Explorer::onRelistDue> },
    };
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

PKDocumentBase* PKExplorerWidget::document() const
{
    return _document ? &**_document : nullptr;
}

PKAthleteDocument* PKExplorerWidget::athlete() const
{
    return dynamic_cast<PKAthleteDocument*>(document());
}

std::vector<PKExplorerListWidget*> PKExplorerWidget::lists() const
{
    if (_kind == Kind::Ranges)
        return { _athleteRangeList, _workoutRangeList };
    return { _athleteList, _workoutList };
}

// Returns false only if a path was given and did not open; the explorer is then left without a
// document. An empty path closes the document and counts as success.
bool PKExplorerWidget::setDocument(std::string_view path)
{
    holdListUpdates(true);
    _filterBox->commitPending(); // it was typed for the document that goes
    auto opened = path.empty() ? OpenedDocument<PKDocumentBase>() : OpenedDocument<PKDocumentBase>(path);
    const bool isOpen = bool(opened);
    // The lists are emptied while the old document is still open, since they show its items; only
    // then is it let go.
    for (PKExplorerListWidget* list : lists())
        list->clearList();
    deleteSportFilter();
    _document.reset();

    if (isOpen) {
        _document.emplace(std::move(opened));
        const PKSettingsDocument* const settings = PKApp::current()->settingsDocument();
        // With no list shown yet, this is the first document since the start. After repeated
        // crashes the stored athlete is dropped, so that opening her does not set off the next
        // one.
        if (_kind == Kind::Documents && !_visibleList && settings->hasCrashedOften())
            forgetSelectedAthlete();
        // Set before the lists are fed, so that the stored row can be restored. An explorer of
        // ranges starts with nothing selected.
        rememberSelection(_kind == Kind::Documents ? storedSelection() : PKTagSet());
    }
    updateFilters();
    holdListUpdates(false);
    return isOpen || path.empty();
}

void PKExplorerWidget::holdListUpdates(bool hold)
{
    for (PKExplorerListWidget* list : lists())
        list->holdUpdates(hold);
}

void PKExplorerWidget::showList(PKExplorerListWidget& shown)
{
    // Stores the new list and compares it with the former one in a single step. A list already on
    // show is left alone, so it does not take the focus again at each relisting.
    if (std::exchange(_visibleList, &shown) == &shown)
        return;
    for (PKExplorerListWidget* list : lists())
        list->setVisible(list == &shown);
    if (_kind == Kind::Documents)
        shown.nativeWidget()->activate(); // or the filter would have the arrow keys
}

// The document's type and the existing lists decide together: an athlete gives workouts in one
// kind of explorer and date ranges in the other. A pair that fits no branch changes nothing.
void PKExplorerWidget::feedList()
{
    const std::string filter = appliedFilter();
    const auto* const home = dynamic_cast<PKHomeDocument*>(document());
    const auto* const workout = dynamic_cast<PKWorkoutDocument*>(document());
    if (home && _athleteList) {
        showList(*_athleteList);
        _athleteList->setFilter(*home, filter);
    } else if (athlete() && _workoutList) {
        showList(*_workoutList);
        _workoutList->setFilter(*athlete(), filter);
    } else if (athlete() && _athleteRangeList) {
        showList(*_athleteRangeList);
        _athleteRangeList->setFilter(*athlete(), filter, selectedSportTypes());
    } else if (workout && _workoutRangeList) {
        showList(*_workoutRangeList);
        _workoutRangeList->setFilter(*workout, filter);
    }
}

void PKExplorerWidget::updateLists()
{
    if (!_document)
        return;
    // Feeding a list may disturb its selection. Under the hold, the new rows and the restored
    // selection appear together.
    holdListUpdates(true);
    feedList();
    restoreSelection();
    holdListUpdates(false);
    updateRangeButtons();
}

// Comes after each filter that she gives, and when its condition has been worked out. From then on the
// selected athlete or workout stays listed, as she may rename what she has found.
void PKExplorerWidget::onRelistDue(std::string_view)
{
    updateLists();
    // While the list still awaits an answer, its rows are not final, so the selection is not
    // remembered yet. The kind is tested first because an explorer of ranges has no workout list.
    if (_kind == Kind::Documents && !_workoutList->awaitsAnswer())
        rememberSelection(selectedKeys());
}

// A notice without a path concerns every document. Otherwise it must name the shown document or,
// in an explorer of documents, one of its children. Needs an open document, which onUpdate checks
// beforehand.
bool PKExplorerWidget::concernsDocument(const PKObject* hint) const
{
    const auto* const path = dynamic_cast<const PKStringObject*>(hint);
    return !path || path->value == document()->path()
        || (_kind == Kind::Documents && document()->findChildDocument(path->value));
}

void PKExplorerWidget::onUpdate(int noticeFlags, const PKObject* hint)
{
    // Lists may be touched on the main thread only, and without a document there is nothing to
    // bring up to date.
    if (!PKApp::current()->isMainThread() || !_document)
        return;
    // Zero in an explorer of documents, which masks the range notices below. There rangesChanged
    // still renews the filter's choices but does not feed the lists.
    const int ofRanges = _kind == Kind::Ranges ? Notice::rangesChanged | Notice::transientRangeChanged : 0;
    // The mark is selected before the lists are fed, and only if it exists: the same notice also
    // tells that it has ended.
    if (noticeFlags & ofRanges & Notice::transientRangeChanged && document()->transientRange())
        selectMark();
    if (noticeFlags & Notice::documentChanged && concernsDocument(hint))
        return followDocument();
    if (noticeFlags & Notice::rangesChanged)
        updateDateFilter(); // the filter's choices are an athlete's ranges, or the kinds of a workout's
    if (noticeFlags & (Notice::sportOrDayChanged | Notice::unitsOrWeekChanged | ofRanges))
        updateLists();
}

void PKExplorerWidget::refresh()
{
    const PKApp& app = *PKApp::current();
    rootContent()->setFillColor(app.paletteColor(InterfaceColor::bar));
    _filterBox->setTextColor(app.paletteColor(InterfaceColor::text));
    _filterBox->setBackgroundColor(app.paletteColor(InterfaceColor::bar));
    PKCustomWidget::refresh();
}

void PKExplorerWidget::layoutContent()
{
    PKCustomWidget::layoutContent();
    const PKSize area = size();
    // Leaves four character widths to be shared by the two sides, and never goes below zero in a
    // narrow pane.
    const float width = std::max(std::round(area.width - characterWidths(4)), 0.0f);

    float top = std::round(lineHeights(1));
    // Centres one filter at the current top, then moves the top below it for the next.
    const auto place = [&](PKWidgetBase& filter, float linesHigh, float linesBelow) {
        const float height = std::round(lineHeights(linesHigh));
        filter.setFrame({ std::round((area.width - width) / 2), top, width, height });
        top += height + std::round(lineHeights(linesBelow));
    };
    if (_sportFilter)
        place(*_sportFilter, 2, 1.25f);
    place(*_filterBox, 1.5f, 1);
    // Both lists get the same frame, as only one is visible at a time. In a low pane the height
    // stops at zero.
    for (PKExplorerListWidget* list : lists())
        list->setFrame({ 0, top, area.width, std::max(area.height - top, 0.0f) });
}
