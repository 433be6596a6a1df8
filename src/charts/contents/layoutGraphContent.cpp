/*
 * Decides what the x axes show and then lays a graph out within its bounds. The ranges come first:
 * from a zoom level in highlight mode, or else from the ranges of a workout or an athlete. Then
 * the y axes that measure something are shown and the graph is laid out. Charts with a facet for
 * each series need a second pass once their y axes share one width. Charts with a facet for each
 * range finally get a common scale for their x axes.
 */
#include "charts/contents/layoutGraphContent.h"

#include "charts/contents/PKFacetContent.h"
#include "charts/contents/PKGraphContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/definitions/PKGraphConfig.h"
#include "core/documents/PKDocumentBase.h"
#include "core/documents/PKRangeItemBase.h"
#include "core/keys.h"

namespace {

// What differs between the charts of a workout and those of an athlete.
struct Timeline {
    std::string_view documentKind;
    // An axis must have these units for showWholeRanges() to set its range.
    std::string_view rangeUnits;
    // Axes with these units get one scale across the facets.
    std::string_view unitsOfOneScale[4];
};

constexpr Timeline timelines[] = {
    { DocumentKind::workout, UnitsKey::hhmmss,
        { UnitsKey::hhmmss, UnitsKey::seconds, UnitsKey::mi, UnitsKey::km } },
    { DocumentKind::athlete, UnitsKey::date,
        { UnitsKey::date, UnitsKey::week, UnitsKey::month, UnitsKey::year } },
};

const Timeline* timelineOf(const PKDocumentBase* document)
{
    // No document, or one of another kind, gives null, and the callers' steps for ranges are then
    // skipped.
    const auto found
        = std::ranges::find(timelines, document ? document->documentType() : "", &Timeline::documentKind);
    return found == std::end(timelines) ? nullptr : found;
}

void applyZoomLevel(const PKGraphContent& graph, const PKZoomLevel& level)
{
    // Axes are matched by the first part of their key, so one entry serves all facets; an axis
    // without an entry keeps its range.
    for (const auto& [key, axis] : graph.xAxisMasters()) {
        if (const auto found = level.find(key.first); found != level.end())
            axis->setRange(found->second.first, found->second.second);
    }
}

// Start and length; missing when the plot has none.
std::pair<double, double> stretchOf(const PKPlotContent& plot, const PKDocumentBase& document)
{
    // A plot on an x axis is measured by its range in the document, not by its samples. One
    // without an axis has only the samples to go by.
    if (plot.xAxis()) {
        if (const auto range = document.findRange(plot.rangeName()))
            return { range->start(), range->length() };
    } else if (const auto& x = plot.samples()->x; !x.isText && !isMissingValue(x.minimum))
        return { x.minimum, x.maximum - x.minimum };
    return { missingValue, missingValue };
}

// Cuts a range to the limits of its axis. One outside of them is still wanted, and shown whole.
std::pair<double, double> withinLimits(
    double start, double end, const PKGraphConfig& chart, const PKUnits& units)
{
    const auto found = chart.xAxes.find(units.name());
    if (found == chart.xAxes.end())
        return { start, end };
    const PKXAxisConfig& limits = found->second;
    // With limits of 0 and 3600, a range of 1800 to 5400 is cut to 1800 to 3600. One of 4000 to
    // 5400 would end before it starts, so it is returned as it was.
    const double from = isMissingValue(limits.minimum) ? start : std::max(start, limits.minimum);
    const double to = isMissingValue(limits.maximum) ? end : std::min(end, limits.maximum);
    return from < to ? std::pair(from, to) : std::pair(start, end);
}

// The axis shows the whole of each range, also where it has no samples.
void showWholeRanges(const PKFacetContent& facet, const PKGraphConfig& chart, const PKDocumentBase& document,
    const Timeline& timeline)
{
    PKXAxisGraphContent* const axis = facet.xAxis();
    if (!axis || !axis->unitsOf().hasKey(timeline.rangeUnits) || axis->sizingMode() != SizingMode::Fixed)
        return;

    // A formula of x is not moved: other plots tell the offset of its range.
    std::map<std::string_view, double> offsets;
    // Hidden plots count here too: their offset still holds for visible plots of the same range.
    for (const PKPlotContent* plot : facet.plots())
        if (plot->offset().x != 0)
            offsets[plot->rangeName()] = plot->offset().x;

    // These starting values lose to any real stretch. If start is still missing after the loop, no
    // visible plot had one and the axis keeps its range.
    double start = missingValue;
    double end = -DBL_MAX;
    for (const PKPlotContent* plot : facet.plots()) {
        const auto [ownStart, ownLength] = stretchOf(*plot, document);
        if (!plot->isVisible() || isMissingValue(ownStart) || isMissingValue(ownLength))
            continue;
        // A range without a noted offset gets 0 from the map.
        const double shownStart = ownStart + offsets[plot->rangeName()];
        start = std::min(start, shownStart);
        end = std::max(end, shownStart + ownLength);
    }
    if (isMissingValue(start))
        return;

    const auto isWhole = [](double days) { return nearlyEqual(days, std::round(days)); };
    constexpr double secondInDays = 1.0 / 86400;
    // An end on midnight belongs to the next day. A range from 100 with a length of 7 ends at 107,
    // and a second less keeps that day off the axis.
    if (timeline.rangeUnits == UnitsKey::date) {
        start = std::floor(start); // where the fitness of the first day stands
        if (isWhole(end))
            end = std::round(end) - secondInDays;
    }
    // In the same example this gives 106, and the half unit that the layout adds for bars ends the
    // axis at 106.5. It must follow the step above, or 107 would stay.
    if (axis->hasBarsOfDays()) // the last day's bar ends at noon
        end = std::floor(end);
    const auto [from, to] = withinLimits(start, end, chart, axis->unitsOf());
    axis->setRange(from, to);
}

void layoutWithin(PKGraphContent& graph, const PKRect& bounds)
{
    graph.setFrame(bounds);
    graph.layout();
}

// A lane whose series is hidden keeps the room of its axis, since all lanes share one x axis.
void giveYAxesOneWidth(const PKGraphContent& graph)
{
    float widest = 0;
    for (const auto& [key, axis] : graph.yAxisMasters()) {
        if (axis->isVisible())
            widest = std::max(widest, std::floor(axis->frame().width));
    }
    for (const auto& [key, axis] : graph.yAxisMasters()) {
        // A fixed size keeps the next layout from fitting the axis to its own labels again.
        axis->setSizingMode(SizingMode::Fixed);
        axis->setFrame(PKRect(axis->frame().origin(), { widest, axis->frame().height }));
    }
}

// An hour is then as wide in one facet as in the others.
void giveXAxesOneScale(const PKGraphContent& graph, const Timeline& timeline)
{
    // Kept by units, so that an axis is compared with others of its kind.
    std::map<std::string, double> smallestScales;
    for (const auto& [key, axis] : graph.xAxisMasters()) {
        if (const double scale = axis->computeScale(); scale > 0) {
            // Inserts the first scale found for these units, or returns the one already there.
            double& smallest = smallestScales.try_emplace(key.first, scale).first->second;
            smallest = std::min(smallest, scale);
        }
    }
    // If 400 pixels hold 100 seconds in one facet and 200 in another, the scales are 4 and 2. Both
    // get 2, and the first axis shrinks to 200 pixels. An axis is laid out again only if its width
    // changed.
    for (const auto& [key, axis] : graph.xAxisMasters()) {
        if (axis->computeScale() > 0 && std::ranges::count(timeline.unitsOfOneScale, axis->unitsOf().key())
            && axis->setWidthForScale(smallestScales[key.first]))
            axis->layout();
    }
    for (const PKFacetContent* facet : graph.facets()) {
        if (!facet->xAxis() || facet->isBlank())
            continue;
        // Plots take the width of their axis, or their samples would no longer stand above its
        // ticks.
        const float width = facet->xAxis()->frame().width;
        for (PKPlotContent* plot : facet->plots()) { // grid lines among them
            if (plot->frame().width == width)
                continue;
            plot->setFrame(PKRect(plot->frame().origin(), { width, plot->frame().height }));
            plot->layout();
        }
    }
}

} // namespace

PKZoomLevel currentZoomLevel(const PKGraphContent& graph)
{
    // When several facets have axes with the same units, the first one's range is kept.
    PKZoomLevel level;
    for (const auto& [key, axis] : graph.xAxisMasters())
        level.try_emplace(key.first, axis->minimum(), axis->maximum());
    return level;
}

// The document may be null, in which case no ranges are applied. The zoom level is read in
// highlight mode only.
void layoutGraphContent(PKGraphContent& graph, const PKGraphConfig& chart, const PKRect& bounds,
    const PKDocumentBase* ranges, const PKZoomLevel& zoomLevel)
{
    const Timeline* const timeline = timelineOf(ranges);
    if (chart.rangeMode == RangeMode::Highlight)
        applyZoomLevel(graph, zoomLevel);
    else if (timeline) {
        for (const PKFacetContent* facet : graph.facets())
            showWholeRanges(*facet, chart, *ranges, *timeline);
    }

    // Without an area nothing is laid out, but the axes have their ranges by now.
    graph.setFrame(bounds);
    if (bounds.width <= 0 || bounds.height <= 0)
        return;
    for (const auto& [key, axis] : graph.yAxisMasters()) {
        axis->setVisible(axis->measuresAnything());
        // Undoes the fixed width that an earlier call may have left.
        axis->setSizingMode(SizingMode::FitToContent);
    }
    layoutWithin(graph, bounds);
    // The first pass finds the width each axis needs; the second gives the plots the room that
    // remains beside the widest.
    if (chart.seriesLayout == SeriesLayout::Facet) {
        giveYAxesOneWidth(graph);
        layoutWithin(graph, bounds);
    }
    // Comes last, since a scale is computed from the width that the layout gave the axis.
    if (chart.rangeMode == RangeMode::Facet && timeline)
        giveXAxesOneScale(graph, *timeline);
}
