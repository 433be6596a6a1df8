/*
 * Carries the cursor from the mouse to the charts by way of the pane. setCursorFromPoint() finds
 * the nearest value in the hovered facet, stores it in the pane and sends a notice. updateCursor()
 * reads that shared place back and sets the lines, legend values and axis labels of all facets, so
 * a chart can also follow a cursor that was set in another one.
 */
#include "charts/widget/PKGraphWidget.h"

#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/axes/PKYAxisGraphContent.h"
#include "charts/contents/legend/PKLegendItem.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/definitions/PKGraphConfig.h"
#include "charts/PKChartPane.h"
#include "charts/widget/chartViewSettings.h"
#include "charts/widget/FacetCursor.h"
#include "core/app/PKNotices.h"

#include <set>

namespace {
// Beyond the last category, the label of an axis stays as it was.
void setXLabel(PKXAxisGraphContent& axis, double x)
{
    // A missing or negative x has no category, so it is passed on as a number. With three
    // categories, 2 picks the last one, and 3 leaves the label alone.
    if (axis.categories().empty() || isMissingValue(x) || x < 0)
        axis.setCursorValue(x);
    else if (const unsigned index = roundToUnsigned(x); index < axis.categories().size())
        axis.setCursorValue(index, axis.categories()[index]);
}

template <class Axis> Axis* masterOf(Axis& axis)
{
    // Linked axes share one label, which is kept under their master; an axis without a link is its
    // own. The cast relies on an axis being linked only to one of its own kind.
    return axis.linkedMaster() ? static_cast<Axis*>(axis.linkedMaster()) : &axis;
}

// Of plots that share a legend item, the first with a value at the cursor counts.
std::map<PKLegendItem*, double> legendValues(const PKFacetContent& facet, const FacetCursor& cursor)
{
    std::map<PKLegendItem*, double> values;
    for (const PKPlotContent* plot : facet.plots()) {
        if (!plot->legendItem())
            continue;
        // A new item starts with missingValue and is listed even if none of its plots has a value.
        // updateCursor() thus also replaces a number left from the last place.
        double& value = values.try_emplace(plot->legendItem(), missingValue).first->second;
        if (isMissingValue(value))
            value = cursor.valueOf(*plot);
    }
    return values;
}

// The cursor's labels on axes that facets share: a facet without a cursor must not clear them.
class AxisLabels {
public:
    void add(const PKFacetContent& facet, const FacetCursor& cursor)
    {
        if (facet.xAxis())
            _x.try_emplace(masterOf(*facet.xAxis()), missingValue);
        // Overwrites, while try_emplace above only fills a gap. A facet without a cursor therefore
        // cannot remove a label, and of several with one the last decides.
        if (facet.xAxis() && cursor.verticalLine())
            _x[masterOf(*facet.xAxis())] = cursor.value().x;
        for (PKYAxisGraphContent* axis : facet.yAxes())
            _y.try_emplace(masterOf(*axis), missingValue);
        if (cursor.horizontalLine() && cursor.plot()->yAxis())
            _y[cursor.plot()->yAxis()] = cursor.yOnAxis();
    }

    std::set<const PKContent*> show() const // answers the masters whose label has changed
    {
        std::set<const PKContent*> changed;
        for (const auto& [axis, x] : _x) {
            if (axis->cursorValue() != x) {
                setXLabel(*axis, x);
                changed.insert(axis);
            }
        }
        for (const auto& [axis, y] : _y) {
            if (axis->cursorValue() != y) {
                axis->setCursorValue(y);
                changed.insert(axis);
            }
        }
        return changed;
    }

private:
    std::map<PKXAxisGraphContent*, double> _x;
    std::map<PKYAxisGraphContent*, double> _y;
};
} // namespace

void PKGraphWidget::setCursorFromPoint(PKPoint point)
{
    // Starts afresh, so that nothing of the former place remains in _cursor if no plot is found.
    _cursor = { _hoveredFacet };
    if (!_hoveredFacet)
        return; // all charts go on showing the last place
    const FacetCursor nearest = FacetCursor::nearestTo(*_hoveredFacet.get(), point);
    if (!nearest.plot())
        return;
    _cursor.pixelX = nearest.point().x;
    _cursor.x = nearest.value().x;
    _cursor.previousX = nearest.previousX();
    // The pane must hold the new place before the notice goes out, because updateCursor() reads it
    // from there.
    pane().setCursor(nearest.value());
    pane().sendNotice(Notice::cursorChanged);
}

void PKGraphWidget::updateCursor()
{
    if (!graphContent())
        return;
    const PKChartCursor shared = pane().cursor();
    const std::string tracked = trackedPlot(chart()->name());
    AxisLabels labels;
    for (const PKFacetContent* facet : facets()) {
        const FacetCursor cursor = FacetCursor::following(*facet, shared, tracked);
        // Each facet has two lines, named after it with X or Y at the end. Both calls are made
        // even when the cursor has no such line, as that is what hides the old one.
        placeCursorLine(facet->name() + 'X', cursor.verticalLine());
        placeCursorLine(facet->name() + 'Y', cursor.horizontalLine());
        labels.add(*facet, cursor);
        for (const auto& [item, value] : legendValues(*facet, cursor)) {
            // The text is compared and not the value, so a change too small to alter the text
            // causes no redrawing.
            const std::string before = item->text();
            item->setValue(value);
            if (item->text() != before)
                invalidateContent(item);
        }
    }

    // Labels are shown after all facets have been added, when it is settled which values count. An
    // axis in one facet may follow a master in another, hence the second pass over all children. A
    // child that is no axis is its own master and is not in the set.
    const std::set<const PKContent*> changed = labels.show();
    for (const PKFacetContent* facet : facets()) {
        for (PKContent* child : facet->children()) {
            if (changed.contains(masterOf(*child)))
                invalidateContent(child);
        }
    }
}

PKCursorContent& PKGraphWidget::cursorContentNamed(const std::string& name)
{
    const auto [entry, isNew] = _cursorContents.try_emplace(name);
    if (isNew) {
        entry->second.setName(name);
        // Hidden at first, so that placeCursorLine() sees a change when the line gets its first
        // frame, and none while it has no frame.
        entry->second.setVisible(false);
    }
    return entry->second;
}

void PKGraphWidget::placeCursorLine(const std::string& name, const std::optional<PKRect>& frame)
{
    PKCursorContent& line = cursorContentNamed(name);
    const bool isDotted = pane().isCursorTracking();
    // Nothing to do if a visible line keeps its frame and style, or if a hidden one stays hidden.
    if (frame ? line.isVisible() && line.frame() == *frame && line.isDotted() == isDotted : !line.isVisible())
        return;
    // Invalidated here for the place it leaves and again below for the place it takes. Without the
    // first call the old line could remain on the screen.
    invalidateContent(&line);
    line.setVisible(frame.has_value());
    line.setDotted(isDotted);
    line.setFrame(frame.value_or(PKRect()));
    invalidateContent(&line);
}
