/*
 * Finds the sample of a facet on which the cursor stands, from a point in the widget or from a
 * cursor that facets share, and derives lines and legend values from it. Both ways go through
 * standOn, which sets plot, index and value together or leaves all three alone. Without a sample
 * the plot stays null: the lines and valueOf allow for that, while previousX, point and yOnAxis
 * need a plot.
 */
#include "charts/widget/FacetCursor.h"

#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/axes/PKYAxisGraphContent.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/widget/chartViewSettings.h"
#include "core/app/PKApp.h"

#include <algorithm>

namespace {
std::vector<PKPlotContent*> visiblePlots(const PKFacetContent& facet)
{
    std::vector<PKPlotContent*> plots = facet.plots();
    std::erase_if(plots, [](const PKPlotContent* plot) { return !plot->isVisible(); });
    return plots;
}

bool hasUnitsNamed(const PKAxisGraphContent* axis, std::string_view name)
{
    return axis && axis->unitsOf().name() == name;
}
} // namespace

uint32_t indexAtCursor(const PKPlotContent& plot, const PKChartCursor& cursor)
{
    // The cursor holds axis values, but a plot looks up its samples without its offset. With an
    // offset of 100, a cursor at x 130 is looked up at 30.
    return plot.indexForValues({ shifted(cursor.x, -plot.offset().x), cursor.xUnitsKey,
        shifted(cursor.y, -plot.offset().y), cursor.yUnitsKey });
}

FacetCursor FacetCursor::nearestTo(const PKFacetContent& facet, PKPoint inWidget)
{
    const PKPoint point { inWidget.x - facet.frame().x - facet.plotRect().x,
        inWidget.y - facet.frame().y - facet.plotRect().y };
    const std::vector<PKPlotContent*> plots = visiblePlots(facet);
    // One unsorted plot sets the flag for all of them, so that the distances compared below come
    // from the same kind of search.
    const bool isScattered = std::ranges::any_of(plots, &PKPlotContent::isUnsorted);

    FacetCursor cursor;
    double distance = missingFloat;
    for (const PKPlotContent* plot : plots) {
        const PKPlotContent::Nearest nearest = plot->nearestIndex(point, isScattered, cursor._index);
        // Of plots equally near, the first one stays.
        if (nearest.distance < distance) {
            distance = nearest.distance;
            cursor.standOn(*plot, nearest.index);
        }
    }
    return cursor;
}

FacetCursor FacetCursor::following(
    const PKFacetContent& facet, const PKChartCursor& shared, std::string_view trackedPlot)
{
    FacetCursor cursor;
    const std::vector<PKPlotContent*> plots = visiblePlots(facet);
    if (!trackedPlot.empty()) {
        const auto tracked = std::ranges::find(plots, trackedPlot,
            [](const PKPlotContent* plot) { return plotKey(plot->seriesName(), plot->rangeName()); });
        if (tracked != plots.end())
            cursor.standOn(**tracked, indexAtCursor(**tracked, shared));
        // A tracked plot that is hidden, gone or without a value there leaves the cursor empty,
        // and no legend entry gets a value.
        cursor._follows = cursor._showsY = cursor._plot != nullptr;
        return cursor;
    }

    // Scattered plots come first and must match in both units, since x alone does not single out
    // one of their samples. Sorted plots are asked only if none of these gave one.
    for (const PKPlotContent* plot : plots) {
        if (plot->isUnsorted() && hasUnitsNamed(plot->xAxis(), shared.xUnitsKey)
            && hasUnitsNamed(plot->yAxis(), shared.yUnitsKey))
            cursor.takeIfNearer(*plot, shared);
    }
    // Set before the sorted plots have their turn, so that one of those never brings a horizontal
    // line.
    cursor._showsY = cursor._plot != nullptr;
    if (cursor._plot)
        return cursor;

    const PKUnits& xUnits = PKApp::current()->unitsByName(shared.xUnitsKey);
    for (const PKPlotContent* plot : plots) {
        // A plot without an x axis is taken whatever the cursor's units are.
        if (!plot->isUnsorted() && (!plot->xAxis() || plot->xAxis()->unitsOf().hasSameKey(xUnits)))
            cursor.takeIfNearer(*plot, shared);
    }
    return cursor;
}

void FacetCursor::standOn(const PKPlotContent& plot, uint32_t index)
{
    // Without an index or a value the cursor keeps what it had; takeIfNearer relies on that.
    auto value = index == noIndex ? std::nullopt : plot.valueAt(index);
    if (!value)
        return;
    _plot = &plot;
    _index = index;
    _value = { shifted(value->x, plot.offset().x), std::move(value->xUnitsKey),
        shifted(value->y, plot.offset().y), std::move(value->yUnitsKey) };
}

void FacetCursor::takeIfNearer(const PKPlotContent& plot, const PKChartCursor& shared)
{
    // Set before the search, so that it holds even if the plot has no sample there.
    _follows = true;
    FacetCursor other = *this;
    other.standOn(plot, indexAtCursor(plot, shared));
    // With the shared cursor at 100 and this one at 96, a sample at 103 takes over, but one at 104
    // does not. If standOn found nothing, the copy equals this cursor and nothing changes.
    if (!_plot || std::fabs(shared.x - other._value.x) < std::fabs(shared.x - _value.x))
        *this = std::move(other);
}

// Before the first sample of a lap lies the last one of the lap before.
double FacetCursor::previousX() const
{
    const PKPlotSamples::Column& x = _plot->samples()->x;
    return shifted(_index == 0 ? x.previous : x.at(_index - 1), _plot->offset().x);
}

PKPoint FacetCursor::point() const
{
    return _plot->pointForIndex(_index);
}

double FacetCursor::yOnAxis() const
{
    return _plot->yAt(_index);
}

PKRect FacetCursor::plotArea() const
{
    return _plot->convertRectToAncestor(nullptr, _plot->frame());
}

std::optional<PKRect> FacetCursor::verticalLine() const
{
    if (!_plot)
        return std::nullopt;
    const PKRect area = plotArea();
    const float x = std::round(point().x);
    // The point is relative to the plot, so area.x moves it into the widget. In an area 300 wide,
    // pixels 0 to 299 get a line; a sample scrolled or zoomed out of it gets none.
    return x >= 0 && x < area.width ? std::optional(PKRect(area.x + x, area.y, 1, area.height))
                                    : std::nullopt;
}

std::optional<PKRect> FacetCursor::horizontalLine() const
{
    // _showsY is set only along with a plot, so no separate test for null is needed.
    if (!_showsY)
        return std::nullopt;
    const PKRect area = plotArea();
    const float y = std::round(point().y);
    return y >= 0 && y < area.height ? std::optional(PKRect(area.x, area.y + y, area.width, 1))
                                     : std::nullopt;
}

double FacetCursor::valueOf(const PKPlotContent& plot) const
{
    // A cursor from nearestTo does not follow, so it has no values for the legend.
    if (!_follows || !plot.yAxis())
        return missingValue;
    // The cursor's own sample: scattered ones may share its x.
    if (&plot == _plot)
        return _value.y;
    // Other plots are asked at the x of the cursor's sample, not at that of the pointer, each less
    // its own offset.
    const uint32_t index = plot.indexForX(
        shifted(_value.x, -plot.offset().x), plot.xAxis() ? plot.xAxis()->unitsOf().name() : "");
    const auto value = index == noIndex ? std::nullopt : plot.valueAt(index);
    return value ? value->y : missingValue;
}
