/*
 * Decides when a chart is built, starts the thread for it and shows the result. onUpdate()
 * separates notices that move a cursor or a selection from those that need a new build.
 * onChartThreadCompleted() then takes the finished thread and shows a report, a graph or a
 * message. While the widget is hidden, work is only noted, and needsBuild() reports it once the
 * widget is visible.
 */
#include "charts/widget/PKGraphWidget.h"

#include "athlete/library/PKHomeDocument.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/PKGraphContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/thread/PKChartThread.h"
#include "charts/widget/chartViewSettings.h"
#include "charts/widget/PKReportWidget.h"
#include "core/app/PKNotices.h"
#include "widgets/interfaceColors.h"

#include <algorithm>

namespace {
// Kept apart from the other reasons to build, because a chart in Highlight mode answers these by
// marking its selections anew.
constexpr int rangeNotices = Notice::rangeSelectionChanged | Notice::rangesChanged;
constexpr int rebuildNotices = rangeNotices | Notice::documentShown | Notice::sportOrDayChanged
    | Notice::chartChanged | Notice::unitsOrWeekChanged | Notice::documentChanged;

class BlankMessage final : public PKContent {
public:
    BlankMessage(std::string_view text, float fontPercent, int color)
        : _color(color)
    {
        setTitle(text);
        setFont(PKApp::current()->font(fontPercent, false, false, false));
        setHorizontalAlignment(HorizontalAlignment::Center);
        setVerticalAlignment(VerticalAlignment::Middle);
        setTextWrap(TextWrap::Words);
        setDefaultInsets();
        refresh();
    }

    void refresh() override { setTextColor(PKApp::current()->paletteColor(_color)); }

private:
    // The index of a palette entry and not the colour itself, so that refresh() can follow a
    // change of palette.
    int _color;
};

bool hasVisiblePlot(const PKFacetContent& facet, std::string_view key)
{
    return std::ranges::any_of(facet.plots(), [&](const PKPlotContent* plot) {
        return plot->isVisible() && plotKey(plot->seriesName(), plot->rangeName()) == key;
    });
}
} // namespace

void PKGraphWidget::onUpdate(int noticeFlags, const PKObject* hint)
{
    constexpr int markNotices = Notice::cursorChanged | Notice::transientRangeChanged;
    if (!PKApp::current()->isMainThread() || !(noticeFlags & (markNotices | rebuildNotices)) || !chart()
        || isForAnother(noticeFlags, hint))
        return;

    if (!isVisibleInTree()) {
        // Leaves the work to the next layout, which also comes when only an ancestor is shown.
        _needsLayout = true;
        // The |= keeps a build that is already due; startChartThread() clears the mark.
        _rebuildPending |= !(noticeFlags & markNotices);
    } else if (noticeFlags & Notice::cursorChanged) {
        updateCursor();
    } else if (noticeFlags & Notice::transientRangeChanged) {
        updateSelections();
        nativeWidget()->updateNow();
    } else if (chart()->rangeMode == RangeMode::Highlight
        && !(noticeFlags & rebuildNotices & ~rangeNotices)) {
        // Reached when the flags hold no reason to build beyond the ranges. If rangesChanged comes
        // together with chartChanged, the mask leaves a bit over and a build follows.
        updateSelections();
    } else if (noticeFlags == Notice::rangeSelectionChanged && hasDragSelection()) {
        // The list of ranges has selected what is being dragged here. A new chart would end that drag.
        updateSelections();
    } else {
        startChartThread();
    }
}

bool PKGraphWidget::isForAnother(int noticeFlags, const PKObject* hint) const
{
    // A notice without a string as its hint concerns every chart.
    const auto* const subject = dynamic_cast<const PKStringObject*>(hint);
    if (!subject || (document() && subject->value == document()->path()))
        return false;
    // For documentChanged the string is a path, and one that differs from this document's path is
    // for another. For the other notices it is the name of a chart, and an empty one fits all.
    // chart() must not be null here, which onUpdate() has tested.
    return noticeFlags & Notice::documentChanged
        || (!subject->value.empty() && subject->value != chart()->name());
}

float PKGraphWidget::widthForStacking() const
{
    return size().height > 0 ? size().width : 0;
}

bool PKGraphWidget::needsBuild() const
{
    if (!chart() || _isRenderingImage || !isVisibleInTree())
        return false;
    // Rows of a stacked chart are built for a certain width, so a change from the width noted at
    // the last start calls for a new build. For other charts the width is no reason.
    return _rebuildPending || (chart()->isStacked && !isReport() && widthForStacking() != _stackedWidth);
}

void PKGraphWidget::startChartThread()
{
    _chartThread.reset();
    // Both marks are settled before the early return below. Otherwise needsBuild() would go on
    // asking for a build that cannot start without a pane.
    _rebuildPending = false;
    _stackedWidth = widthForStacking();
    const bool canBuild = _pane && chart();
    setBusy(canBuild);
    if (!canBuild)
        return;
    // The conversion changes this copy, and chart() keeps its own units.
    PKGraphConfig converted = *chart();
    if (const PKHomeDocument* const home = PKApp::current()->homeDocument())
        converted.convertUnitsSystem(home->unitSystem(), document());
    _chartThread.reset(makeChartThread(converted).release());
    _chartThread->start();
}

void PKGraphWidget::onChartThreadCompleted(std::string_view buildId)
{
    // A completion can arrive after its build was replaced or given up. The ID then no longer
    // fits, and the late result is dropped.
    if (!_chartThread || _chartThread->buildId() != buildId)
        return;
    // The layout below may start the next build: a scroll bar leaves less room for stacked rows.
    const ChartThread thread = std::move(_chartThread);
    setBusy(false);

    // A report that ends in a message takes the other path: the message becomes the content, and
    // the report widget is emptied and hidden.
    const bool showsReport = isReport() && thread->blankMessage().empty();
    if (showsReport) {
        clearContent();
        _reportWidget.setFrame(bounds());
        _reportWidget.setReport(thread->report(), chart()->fontPercent());
    } else {
        _reportWidget.clear();
        if (thread->blankMessage().empty())
            showChart(thread->takeGraphContent());
        else
            showMessage(thread->blankMessage(), 130, InterfaceColor::text);
    }
    _reportWidget.setVisible(showsReport);
    relayout();
    // Plays the last mouse position again, since the content under the pointer is new.
    if (_lastMousePoint)
        mouseMove(*_lastMousePoint);
}

void PKGraphWidget::showChart(std::unique_ptr<PKGraphContent> graph)
{
    if (!chart() || !graph || graph->facets().empty())
        return showNoData();
    // The level is read before the graph is moved away below. In other modes the base is empty,
    // which disables the entries for zooming back and leaves panLimits() without an answer.
    _zoomHistory.setBase(
        chart()->rangeMode == RangeMode::Highlight ? currentZoomLevel(*graph) : PKZoomLevel());
    setRootContent(std::move(graph));
    rootContent()->refresh(); // the appearance may have changed during the build

    // The setting outlives a build, so a tracked plot that is now hidden or gone is removed from
    // it here. One visible match in any facet is enough to keep it.
    const std::string tracked = trackedPlot(chart()->name());
    const auto showsTracked = [&](const PKFacetContent* facet) { return hasVisiblePlot(*facet, tracked); };
    if (!tracked.empty() && std::ranges::none_of(facets(), showsTracked))
        forgetTrackedPlot(chart()->name());
}

void PKGraphWidget::showMessage(std::string_view text, float fontPercent, int color)
{
    setRootContent(std::make_unique<BlankMessage>(text, fontPercent, color));
}

void PKGraphWidget::showNoData()
{
    showMessage(noDataMessage, 100, InterfaceColor::busyText);
}

std::string PKGraphWidget::blankMessage() const
{
    return rootContent() ? rootContent()->title() : std::string();
}

void PKGraphWidget::clearContent()
{
    // These belong to the content that is being dropped, so they go first. The zoom history stays,
    // and setBase() trims it to the next graph.
    _selections.clear();
    _plotsBeforeIsolation.clear();
    _cursorContents.clear();
    _cursor = {};
    _anchor = {};
    PKCustomScrollingWidget::clearContent();
}
