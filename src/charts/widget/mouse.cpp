/*
 * Turns mouse events into highlights, cursor moves, range selections, axis pans and popups. A
 * press records the item under the mouse and then an x axis to pan, an anchor for a selection, or
 * neither; dragging follows what was recorded, and the release ends it and tells a click from a
 * drag. Hovering an item may hide the plots that do not belong to it, and a list keeps their
 * former visibility until the mouse moves on. The handlers that take a point ask takesMouse before
 * they look up what lies under it.
 */
#include "charts/widget/PKGraphWidget.h"

#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/axes/PKYAxisGraphContent.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/definitions/PKGraphConfig.h"
#include "charts/PKChartPane.h"
#include "charts/widget/ChartItem.h"
#include "core/app/PKNotices.h"
#include "core/keys.h"
#include "widgets/PKNativeWidgets.h"

namespace {
// Whether the item's plots are shown alone, which only helps where plots lie over each other.
bool isolatesPlots(const ChartItem& item, const PKGraphConfig& chart)
{
    const bool seriesOverlap = chart.seriesLayout == SeriesLayout::Overlap;
    const bool rangesOverlap = chart.rangeMode == RangeMode::Overlap;
    switch (item.kind) {
    case ChartItem::Kind::LegendEntry:
        return seriesOverlap || rangesOverlap;
    case ChartItem::Kind::SeriesLabel:
    case ChartItem::Kind::YAxis:
        return seriesOverlap;
    case ChartItem::Kind::RangeLabel:
        return rangesOverlap && item.rangeKey != RangeId::transient;
    default:
        return false;
    }
}

// Series and range must both match, except that a range label takes every series and a series
// label every range. With series Power and Heart in ranges Lap 1 and Lap 2, the label of Lap 1
// matches two plots, the legend entry of Power in Lap 1 just one.
bool belongsTo(const PKPlotContent& plot, const ChartItem& item)
{
    if (item.kind == ChartItem::Kind::YAxis)
        return plot.yAxis() && plot.yAxis()->unitsOf().name() == item.unitsKey;
    return (item.kind == ChartItem::Kind::RangeLabel || plot.seriesName() == item.seriesName)
        && (item.kind == ChartItem::Kind::SeriesLabel || plot.rangeName() == item.rangeKey);
}
} // namespace

bool PKGraphWidget::takesMouse() const
{
    return graphContent() && chart() && !isBusy() && !isInLayout();
}

PKFacetContent* PKGraphWidget::facetAt(PKPoint point) const
{
    // plotRect is relative to the facet's frame, so the point is shifted first: with a frame at
    // 100 and a plot area from 40 to 340, x from 140 to 440 hits. Edges count as inside, and where
    // two areas touch the first facet wins.
    for (PKFacetContent* facet : facets()) {
        const PKRect& area = facet->plotRect();
        const float x = point.x - facet->frame().x;
        const float y = point.y - facet->frame().y;
        if (area.width > 0 && x >= area.x && x <= area.right() && y >= area.y && y <= area.bottom())
            return facet;
    }
    return nullptr;
}

PKSelectableGraphContent* PKGraphWidget::itemAt(PKPoint point) const
{
    // The hit may be a part inside an item, so the search climbs to the nearest selectable parent.
    for (PKContent* content = rootContent()->hitTest(point); content; content = content->parent()) {
        if (auto* item = dynamic_cast<PKSelectableGraphContent*>(content))
            return item;
    }
    return nullptr;
}

bool PKGraphWidget::mouseEnter(PKPoint point)
{
    mouseMove(point);
    return false;
}

bool PKGraphWidget::mouseMove(PKPoint point)
{
    _lastMousePoint = point;
    if (!takesMouse())
        return true;
    hoverOver(itemAt(point));
    _hoveredFacet = facetAt(point);
    if (pane().isCursorTracking())
        setCursorFromPoint(point);
    return true;
}

bool PKGraphWidget::mouseExit()
{
    _lastMousePoint.reset();
    hoverOver(nullptr);
    return false;
}

void PKGraphWidget::hoverOver(PKSelectableGraphContent* item)
{
    if (item && item == _hoveredSelectable.get())
        return;
    // Visibility must be restored before isolatePlots records it again, or plots hidden for the
    // last item would be remembered as hidden.
    endIsolation(); // also when the item has gone meanwhile
    const auto highlight = [this](PKSelectableGraphContent* content, bool isHighlighted) {
        if (!content)
            return;
        content->setHighlighted(isHighlighted);
        content->updateColors();
        // An axis is drawn in every facet that shares it.
        invalidateContent(dynamic_cast<PKAxisGraphContent*>(content) ? rootContent() : content);
    };
    highlight(std::exchange(_hoveredSelectable, item).get(), false);
    highlight(item, true);
    if (item && isolatesPlots(ChartItem(item->name()), *chart()))
        isolatePlots(ChartItem(item->name()));
}

void PKGraphWidget::isolatePlots(const ChartItem& item)
{
    const bool isOneSeries
        = item.kind == ChartItem::Kind::LegendEntry || item.kind == ChartItem::Kind::SeriesLabel;
    for (const PKFacetContent* facet : facets()) {
        for (PKPlotContent* plot : facet->plots()) {
            const bool wasVisible = plot->isVisible();
            _plotsBeforeIsolation.emplace_back(plot, wasVisible);
            // A series that was hidden is laid out now, and stays hidden where its axis was left out with it.
            // So do stacked bars beside others, which stand in their place.
            const bool hasRoom = plot->yAxis() && plot->yAxis()->isVisible()
                && (isOneSeries || plot->samples()->base.empty());
            // A plot that was visible needs only to belong to the item; a hidden one needs room as
            // well.
            plot->setVisible(belongsTo(*plot, item) && (wasVisible || hasRoom));
            if (plot->isVisible() && !wasVisible)
                plot->layout();
        }
    }
    invalidateContent(rootContent());
}

void PKGraphWidget::endIsolation()
{
    if (_plotsBeforeIsolation.empty())
        return;
    // Plots may have been deleted since, hence the null test.
    for (const auto& [plot, wasVisible] : std::exchange(_plotsBeforeIsolation, {})) {
        if (plot)
            plot->setVisible(wasVisible);
    }
    updateCursor(); // a hidden series, shown alone, may have left it no plot to stand on
    invalidateContent(rootContent());
}

bool PKGraphWidget::mouseDown(PKPoint point, unsigned modifiers)
{
    PKCustomScrollingWidget::mouseDown(point, modifiers);
    // Dropped even when the widget takes no mouse, so that a drag that follows finds nothing to
    // act on.
    _pressedItemName.clear();
    _pannedAxis = nullptr;
    _anchor = {};
    if (!takesMouse())
        return true;

    _mouseDownPoint = point;
    PKSelectableGraphContent* const item = itemAt(point);
    if (item)
        _pressedItemName = item->name();
    if (auto* axis = dynamic_cast<PKXAxisGraphContent*>(item)) {
        _pannedAxis = axis->linkedMaster() ? static_cast<PKXAxisGraphContent*>(axis->linkedMaster()) : axis;
        // The range at the press is kept because pan starts from it on each move; otherwise the
        // moves would add up.
        _dragAxisRange = { axis->minimum(), axis->maximum() };
    }
    _hoveredFacet = facetAt(point);
    // The cursor goes first, because beginSelection copies its place as the anchor.
    setCursorFromPoint(point);
    if (_hoveredFacet)
        beginSelection();
    return true;
}

bool PKGraphWidget::rightMouseDown(PKPoint point, unsigned modifiers)
{
    return mouseDown(point, modifiers);
}

bool PKGraphWidget::mouseDrag(PKPoint point)
{
    _lastMousePoint = point;
    if (!takesMouse())
        return true;
    if (_pannedAxis) {
        pan(point);
    } else if (_anchor.facet) {
        // A selection goes on in the next row. Beyond an edge it stays in the last one, and is not lost.
        if (PKFacetContent* const facet = facetAt(point))
            _hoveredFacet = facet;
        // With tracking on, finishClick treats the release as the end of a drag instead of merely
        // switching the cursor on.
        pane().setCursorTracking(true);
        setCursorFromPoint(point);
        transientSelectionChanged();
    }
    return true;
}

void PKGraphWidget::pan(PKPoint point)
{
    PKXAxisGraphContent& axis = *_pannedAxis.get();
    if (isMissingValue(axis.minimum()) || isMissingValue(axis.maximum()))
        return;
    // Both points are converted with the axis as it stands now, already panned by earlier moves.
    // On a linear axis that makes no difference: at 5 pixels per unit, points 50 pixels apart
    // differ by 10 units wherever the axis begins.
    const auto [minimum, maximum]
        = pannedRange(_dragAxisRange, axis.pixelToValue(_mouseDownPoint.x), axis.pixelToValue(point.x),
            axis.isLogarithmic(), _zoomHistory.panLimits(axis.unitsOf().name(), _dragAxisRange));
    axis.panTo(minimum, maximum);
    axis.layout();
    for (PKPlotContent* plot : axis.plots())
        plot->layout();
    updateSelections();
    updateCursor();
    invalidateContent(rootContent());
    nativeWidget()->updateNow();
}

bool PKGraphWidget::mouseUp(PKPoint point, unsigned modifiers)
{
    PKCustomScrollingWidget::mouseUp(point, modifiers);
    _pannedAxis = nullptr;
    if (!takesMouse())
        return true;

    // The notices that finishClick sends may lead to the deletion of this widget, and the watch
    // tells so without touching a member.
    const auto alive = life().watch();
    // A selection also ends over an axis.
    const PKWeakPointer<PKSelectableGraphContent> item = _anchor.facet ? nullptr : itemAt(point);
    setCursorFromPoint(point);
    if (!item)
        finishClick();
    if (!alive)
        return true;
    // Reset only now, as finishClick needs the anchor to tell a drag from a click.
    _anchor = {};
    pane().sendNotice(Notice::cursorChanged); // for the lines to turn solid or dotted
    if (item && item->name() == _pressedItemName)
        showItemPopup(*item.get(), point);
    return true;
}

// Clicks without a drag step through three states: the first switches cursor tracking on, one made
// while a transient range exists clears it, and the next switches tracking off. A drag sends
// rangesChanged just once, here at its end.
void PKGraphWidget::finishClick()
{
    if (!pane().isCursorTracking()) {
        pane().setCursorTracking(true);
    } else if (hasDragSelection()) {
        transientSelectionChanged();
        pane().sendNotice(Notice::rangesChanged);
    } else if (!clearTransientRange()) {
        pane().setCursorTracking(false);
    }
}

bool PKGraphWidget::rightMouseUp(PKPoint point, unsigned modifiers)
{
    // Without finishClick, the release of a right click neither switches cursor tracking nor
    // clears the transient range.
    PKCustomScrollingWidget::mouseUp(point, modifiers);
    _pannedAxis = nullptr;
    if (takesMouse())
        showContextMenu(point);
    return true;
}
