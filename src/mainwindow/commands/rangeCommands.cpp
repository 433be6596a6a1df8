/*
 * Makes, edits, deletes and zooms to ranges, and copies or clears their samples, for the athlete
 * or workout on show. The commands start from the selected ids, which selectedRangeItems turns
 * into ranges of the shown document. A new range comes from the mark in a chart if there is a
 * usable one, else from the selected ranges or the whole span. It is then saved, announced,
 * selected and opened in its dialog, in that order. Changes are announced by notices, which the
 * range explorer answers by listing again.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "charts/report/rangeSamplesText.h"
#include "charts/userRanges.h"
#include "core/app/PKNotices.h"
#include "core/documents/saveChanged.h"
#include "mainwindow/commands/PKAthleteRangePage.h"
#include "mainwindow/commands/PKWorkoutRangePage.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/root/PKRootWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "widgets/untakenClicks.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {

// What she has marked in a chart
bool isMark(const std::shared_ptr<PKRangeItemBase>& range)
{
    return range->name() == RangeId::transient;
}

// Tells whether a range covers any recorded time. A range of dates passes without a test. An
// interval of a workout needs a duration that is present and above zero, and must come with a
// workout document, as the cast to a reference throws for another type.
bool isRecorded(PKRangeItemBase& range, const PKDocumentBase& document)
{
    auto* const interval = dynamic_cast<PKWorkoutRangeItem*>(&range);
    if (!interval)
        return true; // dates
    // The duration read below is one of these metrics, so they are worked out first.
    interval->updateMetrics(dynamic_cast<const PKWorkoutDocument&>(document));
    const double duration = interval->metricValue(Metric::duration);
    return !isMissingValue(duration) && duration > 0;
}

} // namespace

// Ids that the shown document does not know are left out, so the result can be shorter than the
// selection, and it is empty without a document. Callers that need a single range therefore count
// the result, not the ids.
std::vector<std::shared_ptr<PKRangeItemBase>> PKRootWidget::selectedRangeItems() const
{
    std::vector<std::shared_ptr<PKRangeItemBase>> ranges;
    for (const std::string& id : selectedRanges()) {
        if (auto range = document() ? document()->findRange(id) : nullptr)
            ranges.push_back(std::move(range));
    }
    return ranges;
}

void PKRootWidget::runRangeDialog(PKRangeItemBase& range)
{
    // The dialog may outlast this window, so no notice is sent unless the window is still there.
    const auto alive = life().watch();
    // Stays true for an athlete's range, whose dialog gives no answer here. For a workout's range,
    // only "close" counts as a change.
    bool mayHaveChanged = true;
    if (auto* const interval = dynamic_cast<PKWorkoutRangeItem*>(&range))
        mayHaveChanged = runWorkoutRangeDialog(this, interval) == "close";
    else
        runAthleteRangeDialog(this, dynamic_cast<PKAthleteRangeItem*>(&range));
    if (alive && mayHaveChanged)
        sendNotice(Notice::rangesChanged);
}

// Expects a range that the document already has. It is saved before the dialog opens, and nothing
// here takes it out again if the dialog is cancelled.
void PKRootWidget::presentNewRange(PKRangeItemBase& range)
{
    saveChanged(*document());
    // Goes out before the selection, as the list must have the new range before its key can be
    // selected.
    sendNotice(Notice::rangesChanged);
    _rangeExplorer.selectKeys({ range.name() });
    runRangeDialog(range);
}

// Has a selected mark become a range of her own, and shows that. False when nothing is marked, or only a mark
// without any recording: a link may mark a moment, and she may have cut the samples out.
bool PKRootWidget::presentMarkAsRange()
{
    const auto selected = selectedRangeItems();
    const auto mark = std::ranges::find_if(selected, isMark);
    if (mark == selected.end() || !isRecorded(**mark, *document()))
        return false;
    // A recorded mark counts as dealt with even if no range comes of it: the result is still true,
    // so the callers do not go on to make a different range.
    if (const auto range = addSelectionAsRange(*document())) {
        // Only now, as the new range is made from the mark.
        endMark();
        presentNewRange(*range);
    }
    return true;
}

// Two missing ends stand for no mark. The range explorer selects the mark on transientRangeChanged
// only while there is one, so here it just lists again.
void PKRootWidget::endMark()
{
    setCursorTracking(true);
    document()->setTransientRange(missingValue, missingValue);
    sendNotice(Notice::rangesChanged | Notice::transientRangeChanged);
}

void PKRootWidget::newAthleteRange(std::string_view)
{
    auto* const athlete = dynamic_cast<PKAthleteDocument*>(document());
    if (!athlete || presentMarkAsRange())
        return;
    PKDateRange dates;
    // The span to start from, if no selected range begins later: first workout to today.
    dates.setDates(athlete->firstWorkoutDate(), PKApp::current()->now().date);
    for (const auto& selected : selectedRangeItems()) {
        const PKDateRange itsDates = dynamic_cast<const PKAthleteRangeItem&>(*selected).dateRange();
        // The latest start wins. If the first workout is on day 100 and the selected ranges start
        // on days 150 and 120, the new range takes the dates of the one from day 150; one that
        // starts on day 90 changes nothing.
        if (itsDates.start().fractionalDayNumber() > dates.start().fractionalDayNumber())
            dates = itsDates;
    }
    if (const auto range = addUserRange(*athlete, dates))
        presentNewRange(*range);
}

void PKRootWidget::newWorkoutRange(std::string_view)
{
    auto* const workout = dynamic_cast<PKWorkoutDocument*>(document());
    const auto all = workout ? workout->findRange(RangeId::all) : nullptr;
    if (!all || presentMarkAsRange())
        return;
    // Begins as the whole workout, from 0 to the length of the range of everything, and keeps
    // these ends when no other range is selected.
    const auto range
        = std::dynamic_pointer_cast<PKWorkoutRangeItem>(addUserRange(*workout, 0, all->length()));
    if (!range)
        return;
    auto selected = selectedRangeItems();
    // A mark without any recording gets past presentMarkAsRange and may still be selected. It must
    // not serve as the model.
    std::erase_if(selected, isMark);
    if (!selected.empty()) {
        const auto& model = dynamic_cast<const PKWorkoutRangeItem&>(*selected.back());
        // Copies the texts of the last selected range and not its times, so that an end given as
        // an expression stays one.
        range->setFromText(model.fromText());
        range->setToText(model.toText());
        // The ends have just changed, so the metrics are worked out again before the range is
        // saved and shown.
        range->updateMetrics(*workout);
    }
    presentNewRange(*range);
}

void PKRootWidget::editClickedRange(std::string_view)
{
    const auto item
        = _rangeExplorer.selectedRow() >= 0 ? _rangeExplorer.visibleList()->clickedItem() : nullptr;
    if (const auto range = item && document() ? document()->findRange(item->key()) : nullptr)
        runRangeDialog(*range);
}

void PKRootWidget::editRange(std::string_view)
{
    if (const auto ranges = selectedRangeItems(); ranges.size() == 1)
        runRangeDialog(*ranges.front());
}

// While a mark is selected, ends that alone: it has joined the ranges that were selected before it.
void PKRootWidget::deleteRanges(std::string_view)
{
    if (!document())
        return;
    const std::vector<std::string> ids = selectedRanges();
    // Must come before the loop: with the mark among the ids, no saved range may be deleted.
    if (std::ranges::count(ids, RangeId::transient) > 0)
        return endMark();
    // Read before the ranges go, as the list loses its selected row with them.
    const int row = _rangeExplorer.selectedRow();
    for (const std::string& id : ids) {
        // Ranges that are not her own stay, even when they are selected together with some that
        // are.
        if (!isUserRange(id))
            continue;
        if (auto* const workout = dynamic_cast<PKWorkoutDocument*>(document()))
            workout->removeRange(id);
        else
            currentAthleteDocument()->deleteRangeByTag(id);
    }
    saveChanged(*document());
    PKApp::current()->broadcastNotification(Notice::rangesChanged, nullptr);
    // Selects a neighbour after a single deletion. Of five rows, deleting row 4 leaves four, so
    // row 3 is selected; deleting row 2 selects the one that moved up. The result never falls
    // below 0. After several deletions no row is chosen here.
    if (ids.size() == 1)
        _rangeExplorer.selectRow(row < _rangeExplorer.rowCount() ? row : std::max(row - 1, 0));
}

void PKRootWidget::onSaveRange(std::string_view)
{
    const auto range = document() ? addSelectionAsRange(*document()) : nullptr;
    if (!range)
        return;
    saveChanged(*document());
    // Adds to the selection where presentNewRange replaces it, so ranges selected earlier stay
    // selected. endMark follows, and its notice has the lists show the new range.
    addRangeToSelection(range->name());
    endMark();
    runRangeDialog(*range);
}

// Applies one zoom step to both views, either of which may be absent, and then sends a single
// notice for the two.
void PKRootWidget::zoomViews(const std::function<void(PKViewWidget&)>& zoom)
{
    for (PKViewWidget* view : { _mainView, _lowerView }) {
        if (view)
            zoom(*view);
    }
    sendNotice(Notice::cursorChanged);
}

void PKRootWidget::zoomRange(std::string_view)
{
    if (const auto ranges = selectedRangeItems(); ranges.size() == 1)
        zoomViews([&](PKViewWidget& view) { view.zoomIn(*ranges.front()); });
}

void PKRootWidget::zoomPrevious(std::string_view)
{
    zoomViews(&PKViewWidget::zoomOut);
}

void PKRootWidget::zoomAll(std::string_view)
{
    zoomViews(&PKViewWidget::zoomReset);
}

// The result tells whether there was anything to copy. Cutting relies on it.
bool PKRootWidget::copyRangeSamples(std::string_view channel)
{
    const auto* const workout = dynamic_cast<const PKWorkoutDocument*>(document());
    if (!workout)
        return false;
    const std::string text = rangeSamplesText(*workout, selectedRangeItems(), channel);
    PKApp::current()->copyTextToClipboard(text);
    return !text.empty();
}

void PKRootWidget::clearRangeSamples(std::string_view channel)
{
    auto* const workout = dynamic_cast<PKWorkoutDocument*>(document());
    if (!workout)
        return;
    for (const auto& range : selectedRangeItems())
        workout->cutSamples(*range, channel);
    workout->setModified(true);
    workout->startUpdateDocument();
    // Sent along as the hint, so that a receiver can tell which document changed; the explorer
    // compares it with the path of its own.
    const PKStringObject path(workout->path());
    sendNotice(Notice::documentChanged, &path);
}

void PKRootWidget::onRangePopup(std::string_view key)
{
    static constexpr std::pair<std::string_view, void (PKRootWidget::*)(std::string_view)> commands[] = {
        { "saverange", &PKRootWidget::onSaveRange },
        { "editrange", &PKRootWidget::editRange },
        { "deleterange", &PKRootWidget::deleteRanges },
        { "zoomrange", &PKRootWidget::zoomRange },
        { "zoomprev", &PKRootWidget::zoomPrevious },
        { "zoomall", &PKRootWidget::zoomAll },
    };
    // The fixed commands are compared whole and come first. What is left must have the form
    // command_channel.
    for (const auto& [commandKey, run] : commands) {
        if (key == commandKey)
            return (this->*run)({});
    }

    // Splits at the first underscore: "cutrange_power" gives bar 8, command "cutrange" and channel
    // "power". A further underscore would belong to the channel. A key with no underscore, or with
    // nothing after it, is reported as untaken.
    const size_t bar = key.find('_');
    if (bar == key.npos || bar + 1 == key.size())
        return reportUntakenClick("rangepopup_rhe", key);
    const std::string_view command = key.substr(0, bar), channel = key.substr(bar + 1);
    // Cutting is copying and then clearing. The clearing is skipped when the copy yielded no text,
    // which the order of the && ensures.
    if (command == "copyrange")
        copyRangeSamples(channel);
    else if (command == "clearrange" || (command == "cutrange" && copyRangeSamples(channel)))
        clearRangeSamples(channel);
}
