/*
 * Marks the selected ranges of a chart, lets the mouse set the transient range, and runs the
 * commands that save, edit, zoom, copy or clear a range. A press calls beginSelection, which fixes
 * the anchor; each move of the drag calls transientSelectionChanged, which stores the span from
 * anchor to cursor in the document and notifies the pane. Commands arrive in onRangeCommand, which
 * returns early without a document, so the methods it calls can use document() directly. Several
 * of them act on the range whose label was pressed last.
 */
#include "charts/widget/PKGraphWidget.h"

#include "athlete/PKAthleteRangeItem.h"
#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/definitions/PKGraphConfig.h"
#include "charts/PKChartPane.h"
#include "charts/report/rangeSamplesText.h"
#include "charts/userRanges.h"
#include "charts/widget/ChartItem.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "widgets/dialogs/PKDialogHooks.h"
#include "workout/document/PKWorkoutDocument.h"

namespace {
// The chart may be gone when the dialog has closed, and so may its pane.
void editRange(PKChartPane& pane, PKRangeItemBase& range)
{
    // A pane that is no widget yields null here: the dialog then gets no parent and the notice is
    // not sent.
    const PKWeakPointer<PKWidgetBase> paneWidget = dynamic_cast<PKWidgetBase*>(&pane);
    const PKDialogHooks& hooks = dialogHooks();
    if (auto* dates = dynamic_cast<PKAthleteRangeItem*>(&range); dates && hooks.runAthleteRangeDialog)
        hooks.runAthleteRangeDialog(paneWidget.get(), dates);
    if (auto* interval = dynamic_cast<PKWorkoutRangeItem*>(&range); interval && hooks.runWorkoutRangeDialog)
        hooks.runWorkoutRangeDialog(paneWidget.get(), interval);
    if (paneWidget)
        pane.sendNotice(Notice::rangesChanged);
}

bool hasXUnits(const PKFacetContent* facet, std::string_view unitsKey)
{
    return facet && facet->xAxis() && facet->xAxis()->unitsOf().hasKey(unitsKey);
}
} // namespace

// Marks the selected ranges. Where each is charted by itself, only the mouse's selection is marked.
void PKGraphWidget::updateSelections()
{
    const auto repaintMarks = [this] {
        for (const PKGraphSelection& selection : _selections) {
            for (const PKContent* content : selection.contents())
                invalidateContent(content);
        }
    };
    // Repainted twice: first where the old marks stand, before they are dropped, then where the
    // new ones are. The early return thus still wipes the old marks.
    repaintMarks();
    _selections.clear();
    if (!graphContent() || !document())
        return;

    const std::vector<PKFacetContent*> shown = facets();
    const std::vector<std::string> keys = pane().selectedRanges();
    for (const std::string& key : keys) {
        // Outside Highlight mode, the keys Lap 1 and transient together mark just the transient
        // range, and transient alone marks nothing.
        const bool isMarked = chart()->rangeMode == RangeMode::Highlight
            ? key != RangeId::all
            : keys.size() > 1 && key == RangeId::transient;
        if (const auto range = isMarked ? document()->findRange(key) : nullptr)
            _selections.emplace_back(*range, shown);
    }
    for (PKFacetContent* facet : shown)
        fitRangeLabels(*facet);
    repaintMarks();
}

void PKGraphWidget::beginSelection()
{
    // Where the x axis has other units the anchor is left empty, and the call below then clears
    // the transient range.
    _anchor = hasXUnits(_cursor.facet.get(), selectionUnitsKey()) ? _cursor : SamplePlace();
    transientSelectionChanged();
}

bool PKGraphWidget::hasDragSelection() const
{
    // Pixels are compared, not values, and reaching another facet counts as a drag even at the
    // same x.
    return _anchor.facet && _cursor.facet
        && (_anchor.facet.get() != _cursor.facet.get() || _anchor.pixelX != _cursor.pixelX);
}

void PKGraphWidget::transientSelectionChanged()
{
    if (isMissingValue(_anchor.x) || isMissingValue(_cursor.x)
        || !hasXUnits(_cursor.facet.get(), selectionUnitsKey())) {
        clearTransientRange();
        return;
    }
    // A press alone thus keeps the present range, and the release decides what becomes of it.
    if (nearlyEqual(_anchor.x, _cursor.x))
        return;
    // The smaller x gives the start, whichever way the mouse went, and the length is measured from
    // there. With the anchor at 120, the cursor at 90 and a start of 89, the length is 31.
    const double start = selectionStart(_anchor.x < _cursor.x ? _anchor : _cursor);
    if (setTransientRange(start, std::max(_anchor.x, _cursor.x) - start))
        pane().sendNotice(Notice::transientRangeChanged);
}

// True just when there was a range to clear, from which finishClick knows whether to switch
// tracking off.
bool PKGraphWidget::clearTransientRange()
{
    if (!document() || !document()->transientRange())
        return false;
    document()->setTransientRange(missingValue, missingValue);
    pane().sendNotice(Notice::transientRangeChanged);
    return true;
}

std::shared_ptr<PKRangeItemBase> PKGraphWidget::pressedRange() const
{
    const ChartItem item(_pressedItemName);
    return item.kind == ChartItem::Kind::RangeLabel && document() ? document()->findRange(item.rangeKey)
                                                                  : nullptr;
}

void PKGraphWidget::onRangeCommand(std::string_view key)
{
    static constexpr std::pair<std::string_view, void (PKGraphWidget::*)()> commands[] = {
        { "saverange", &PKGraphWidget::onSaveRange },
        { "editrange", &PKGraphWidget::onEditRange },
        { "selectall", &PKGraphWidget::selectAll },
        { "zoomrange", &PKGraphWidget::zoomToPressedRange },
        { "zoomprev", &PKGraphWidget::zoomOut },
        { "zoomall", &PKGraphWidget::zoomReset },
    };
    if (!document())
        return;
    for (const auto& [name, command] : commands) {
        if (key == name)
            return (this->*command)();
    }

    // Strips the prefix only if something follows it: copyrange_Power leaves Power, and a bare
    // copyrange_ matches nothing.
    const auto take = [&](std::string_view prefix) {
        const bool isThere = key.starts_with(prefix) && key.size() > prefix.size();
        key.remove_prefix(isThere ? prefix.size() : 0);
        return isThere;
    };
    // A cut clears samples only if copyRangeSamples found text to copy. By then take has shortened
    // the key, so both calls get the bare channel.
    if (take("navigate\t"))
        pane().openLink(key);
    else if (take("copyrange_"))
        copyRangeSamples(key);
    else if (take("clearrange_") || (take("cutrange_") && copyRangeSamples(key)))
        clearRangeSamples(key);
}

void PKGraphWidget::onSaveRange()
{
    const auto range = addSelectionAsRange(*document());
    if (!range)
        return;
    std::string error; // a save that fails tells the user itself
    document()->saveDocument(error);

    PKChartPane& pane = this->pane(); // from here on, what the pane does may delete this widget
    pane.setCursorTracking(true);
    _anchor = {};
    // Asked before clearTransientRange sends its notice, after which the widget may be gone.
    const bool isOfWorkout = document()->documentType() == DocumentKind::workout;
    clearTransientRange();
    pane.addRangeToSelection(range->name());
    pane.sendNotice(Notice::cursorChanged);
    if (isOfWorkout) // another pane may show the same workout; an athlete's save tells them all
        PKApp::current()->broadcastNotification(Notice::rangesChanged, nullptr);
    else
        pane.sendNotice(Notice::rangesChanged);
    editRange(pane, *range);
}

void PKGraphWidget::onEditRange()
{
    if (const auto range = pressedRange())
        editRange(pane(), *range);
}

void PKGraphWidget::zoomToPressedRange()
{
    // A pressed label whose range is not found zooms nowhere; the transient range is used only
    // when no range label was pressed.
    const bool isOnLabel = ChartItem(_pressedItemName).kind == ChartItem::Kind::RangeLabel;
    if (const auto range = isOnLabel ? pressedRange() : document()->transientRange())
        zoomIn(*range);
}

void PKGraphWidget::selectAll()
{
    const auto all = document()->findRange(RangeId::all);
    if (!all || !setTransientRange(all->start(), all->length()))
        return;
    PKChartPane& pane = this->pane();
    pane.sendNotice(Notice::transientRangeChanged);
    pane.sendNotice(Notice::rangesChanged);
}

bool PKGraphWidget::copyRangeSamples(std::string_view channel)
{
    const auto* const workout = dynamic_cast<const PKWorkoutDocument*>(document());
    const auto range = pressedRange();
    const std::string text
        = workout && range ? rangeSamplesText(*workout, { range }, channel) : std::string();
    if (!text.empty())
        PKApp::current()->copyTextToClipboard(text);
    return !text.empty();
}

void PKGraphWidget::clearRangeSamples(std::string_view channel)
{
    // A range found here implies a document, since pressedRange looks it up there.
    const auto range = pressedRange();
    if (!range)
        return;
    PKDocumentBase& workout = *document();
    workout.cutSamples(*range, channel);
    workout.setModified(true);
    workout.startUpdateDocument(); // tells the other charts when it is done
    // This chart is refreshed at once, with the document's path passed along.
    const PKStringObject path(workout.path());
    onUpdate(Notice::documentChanged, &path);
}
