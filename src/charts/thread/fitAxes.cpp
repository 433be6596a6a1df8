#include "charts/thread/fitAxes.h"

#include "charts/contents/axes/ticks.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "core/documents/PKDocumentBase.h"
#include "core/keys.h"
#include "core/samples/middleValue.h"
#include "core/text/text.h"

#include <algorithm>

namespace {

constexpr double roomAroundOneValue = 5;

std::pair<double, double> widenedAround(double value, const PKXAxisGraphContent& axis)
{
    // Five months to each side would look like months without training.
    constexpr std::string_view longPeriods[] = { UnitsKey::week, UnitsKey::month, UnitsKey::year };
    if (std::ranges::count(longPeriods, axis.unitsOf().key()))
        return { value - 0.5, value + 0.5 };
    if (!axis.isLogarithmic())
        return { value - roomAroundOneValue, value + roomAroundOneValue };
    const double below = std::floor(std::log10(value)), above = std::ceil(std::log10(value));
    const double more = below == above ? 1 : 0;
    return { std::pow(10, below - more), std::pow(10, above + more) };
}

double lowered(double value, double room)
{
    return value < 0 ? value - room : std::max(0.0, value - room);
}

// The column must have values.
double middleOf(const PKPlotSamples::Column& column)
{
    std::vector<double> known;
    std::ranges::remove_copy(column.values, std::back_inserter(known), missingValue);
    return middleValue(std::move(known));
}

// The slowest pace for which there is always room, as a display value; missing for what is no pace.
double usualEndOfPace(const PKUnits& units)
{
    constexpr std::pair<std::string_view, double> ends[] // in stored units
        = { { UnitsKey::pacekm, 12 }, { UnitsKey::pacemi, 12 }, { UnitsKey::pace100m, 3 },
              { UnitsKey::pace500m, 8 } };
    const auto* const found
        = std::ranges::find(ends, units.key(), &std::pair<std::string_view, double>::first);
    return found == std::end(ends) ? missingValue : units.toDisplay(found->second);
}

bool isPace(const PKUnits& units)
{
    return !isMissingValue(usualEndOfPace(units));
}

// Whether the axis shows a pace and is no shorter than layouts have made it. Somebody cut a shorter one on
// purpose.
bool hasRoomyEnd(const PKYAxisGraphContent& axis)
{
    return !isMissingValue(axis.maximum()) && axis.maximum() >= usualEndOfPace(axis.unitsOf());
}

bool showsChannel(const PKPlotContent* plot)
{
    return plot->seriesName().starts_with(channelSeriesPrefix);
}

// Makes room for walking or slow swimming, which would be out of sight where a layout has set the end of the
// axis before it knew the workout. This counts for this workout alone; axes of other series stay as somebody
// wanted them.
void makeRoomForSlowChannels(PKYAxisGraphContent& axis)
{
    constexpr double farDown = 0.75;
    if (!hasRoomyEnd(axis))
        return;
    for (const PKPlotContent* plot : axis.plots()) {
        if (!showsChannel(plot) || isMissingValue(plot->minY()))
            continue;
        // The middle value leaves out what she does between two efforts.
        if (const double middle = middleOf(plot->samples()->y); middle > farDown * axis.maximum())
            axis.setRange(axis.minimum(), 2 * middle);
    }
}

double lowestValue(const PKYAxisGraphContent& axis)
{
    double lowest = missingValue;
    for (const PKPlotContent* plot : axis.plots())
        lowest = std::min(lowest, plot->minY());
    return lowest;
}

// The highest value. Leaves out paces beyond that end, or beyond twice the middle one if she is slower: they
// tell that she stood at the lights.
double highestValue(const PKYAxisGraphContent& axis, double endOfPace)
{
    double highest = -DBL_MAX;
    for (const PKPlotContent* plot : axis.plots()) {
        double own = plot->maxY();
        if (isMissingValue(own))
            continue;
        const auto& [x, y, base, link] = *plot->samples();
        if (own > endOfPace && !x.isText) // names stand for more than a moment
            own = std::min(own, std::max(endOfPace, 2 * middleOf(y)));
        highest = std::max(highest, own);
    }
    return highest;
}

// Whether the axis shows the heights of a course. Other lengths are in metres, too, as that of a stride.
bool showsHeights(const PKYAxisGraphContent& axis, const PKGraphConfig& chart)
{
    const PKUnits& units = axis.unitsOf();
    const auto tellsHeight = [&](const PKPlotContent* plot) {
        const PKDataSeriesConfig* const series = chart.findSeries(plot->seriesName());
        return series && toLowerCase(series->expression).find(Channel::elevation) != std::string::npos;
    };
    return (units.hasKey(UnitsKey::meters) || units.hasKey(UnitsKey::ft))
        && std::ranges::any_of(axis.plots(), tellsHeight);
}

void fitYAxis(PKYAxisGraphContent& axis, const PKGraphConfig& chart, bool isAlongWorkout)
{
    makeRoomForSlowChannels(axis);
    const PKUnits& units = axis.unitsOf();
    const bool hasMinimum
        = !isMissingValue(axis.minimum()) && !minimumGivesWay(units.fromDisplay(axis.minimum()), axis);
    const bool hasMaximum
        = !isMissingValue(axis.maximum()) && !maximumGivesWay(units.fromDisplay(axis.maximum()), axis);
    if (hasMinimum && hasMaximum)
        return;
    double low = hasMinimum ? axis.minimum() : lowestValue(axis);
    double endOfPace = isAlongWorkout ? usualEndOfPace(units) : missingValue;
    if (hasMinimum && low >= endOfPace) // somebody wants to see what lies beyond
        endOfPace = missingValue;
    double high = hasMaximum ? axis.maximum() : highestValue(axis, endOfPace);

    const bool isOrdered = !isMissingValue(low) && low <= high;
    // Moves the automatic ends apart until they have that span, with that share of the new room below the
    // values.
    const auto widen = [&](double leastSpan, double shareBelow) {
        const double room = leastSpan - (high - low), rounding = 1e-6 * leastSpan;
        if (room <= rounding)
            return;
        if (!hasMinimum)
            low = lowered(low, hasMaximum ? room : shareBelow * room);
        if (!hasMaximum)
            high = low + leastSpan;
    };
    // A flat course must not look like the Alps. It lies near the bottom, where it is out of the way.
    if (isOrdered && isAlongWorkout && showsHeights(axis, chart))
        widen(units.toDisplay(50), 0.1);

    // The fitness of a ride years ago never quite reaches 0, and would fill the chart.
    constexpr double nextToNothing = 1e-5;
    // The noise of a steady value must not fill the chart, either.
    constexpr double fewestSteps = 5;
    const double leastSpan = fewestSteps * finestYStep(units);
    const double roomAroundOne = units.precision() == automaticPrecision ? roomAroundOneValue : leastSpan;
    if (!isOrdered || nearlyEqual(low, high) || std::max(std::fabs(low), std::fabs(high)) < nextToNothing) {
        if (!hasMinimum)
            low = isOrdered ? lowered(low, roomAroundOne) : 0;
        if (!hasMaximum)
            high = low + 2 * roomAroundOne;
        else if (low >= high) // all values lie above a maximum of 0 or less
            low = high - 2 * roomAroundOne;
    } else {
        widen(leastSpan, 0.5);
    }
    axis.setRange(low, high);
}

} // namespace

void fitXAxis(PKXAxisGraphContent& axis)
{
    const bool hasMinimum = !isMissingValue(axis.minimum()), hasMaximum = !isMissingValue(axis.maximum());
    if (hasMinimum && hasMaximum)
        return;
    double low = missingValue, high = -DBL_MAX;
    for (const PKPlotContent* plot : axis.plots()) {
        if (isMissingValue(plot->minX()) || isMissingValue(plot->maxX()))
            continue;
        low = std::min(low, axis.isLogarithmic() ? plot->minPositiveX() : plot->minX());
        high = std::max(high, plot->maxX());
    }
    // A single bar fills the axis: there are no other weeks beside it.
    if (!isMissingValue(low) && nearlyEqual(low, high) && !axis.hasBars())
        std::tie(low, high) = widenedAround(low, axis);
    axis.setRange(hasMinimum ? axis.minimum() : low, hasMaximum ? axis.maximum() : high);
}

bool minimumGivesWay(double stored, const PKYAxisGraphContent& axis)
{
    const double lowest = lowestValue(axis), zero = axis.unitsOf().toDisplay(0); // 32 °F
    return stored == 0 && !isMissingValue(lowest)
        && (lowest < zero || (isPace(axis.unitsOf()) && lowest > zero));
}

bool maximumGivesWay(double stored, const PKYAxisGraphContent& axis)
{
    return nearlyEqual(stored, slowestRunningPace) && isPace(axis.unitsOf())
        && std::ranges::any_of(axis.plots(), showsChannel);
}

void fitYAxes(PKFacetContent& facet, const PKGraphConfig& chart, const PKDocumentBase& document)
{
    for (PKYAxisGraphContent* axis : facet.yAxes())
        if (!axis->linkedMaster())
            fitYAxis(*axis, chart, document.documentType() == DocumentKind::workout);
}
