#include "charts/thread/fitAxes.h"

#include "charts/contents/axes/ticks.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "core/keys.h"
#include "core/samples/middleValue.h"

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

// Whether the axis shows a pace and is no shorter than layouts have made it. Somebody cut a shorter one on
// purpose.
bool hasRoomyEnd(const PKYAxisGraphContent& axis, std::string_view channel)
{
    constexpr std::pair<std::string_view, double> ends[] // in stored units
        = { { "60/speed", 12 }, { Channel::swimpace, 3 }, { Channel::rowpace, 8 } };
    return !isMissingValue(axis.maximum()) && std::ranges::any_of(ends, [&](const auto& pace) {
        return pace.first == channel && axis.maximum() >= axis.unitsOf().toDisplay(pace.second);
    });
}

// Widens an axis on which a channel would be out of sight, as a layout sets the axes before it knows the
// workout. This counts for this workout alone; axes of other series stay as somebody wanted them.
void makeRoomForChannels(PKYAxisGraphContent& axis)
{
    constexpr double farDown = 0.75;
    for (const PKPlotContent* plot : axis.plots()) {
        std::string_view channel = plot->seriesName();
        if (!channel.starts_with(channelSeriesPrefix) || isMissingValue(plot->minY()))
            continue;
        channel.remove_prefix(channelSeriesPrefix.size());
        if (axis.minimum() == 0 && plot->minY() < 0) // a grade, of which only the climbs would show
            axis.setRange(missingValue, axis.maximum());
        if (!hasRoomyEnd(axis, channel))
            continue;
        // Makes room for walking or slow swimming. The middle value leaves out what she does between two
        // efforts.
        if (const double middle = middleOf(plot->samples()->y); middle > farDown * axis.maximum())
            axis.setRange(axis.minimum(), 2 * middle);
    }
}

void fitYAxis(PKYAxisGraphContent& axis)
{
    makeRoomForChannels(axis);
    const bool hasMinimum = !isMissingValue(axis.minimum()), hasMaximum = !isMissingValue(axis.maximum());
    if (hasMinimum && hasMaximum)
        return;
    double low = axis.minimum(), high = hasMaximum ? axis.maximum() : -DBL_MAX;
    for (const PKPlotContent* plot : axis.plots()) {
        if (isMissingValue(plot->minY()) || isMissingValue(plot->maxY()))
            continue;
        if (!hasMinimum)
            low = std::min(low, plot->minY());
        if (!hasMaximum)
            high = std::max(high, plot->maxY());
    }
    const bool isOrdered = !isMissingValue(low) && low <= high;
    // The fitness of a ride years ago never quite reaches 0, and would fill the chart.
    constexpr double nextToNothing = 1e-5;
    // The noise of a steady value must not fill the chart, either.
    constexpr double fewestSteps = 5;
    const double leastSpan = fewestSteps * finestYStep(axis.unitsOf());
    const double rounding = 1e-6 * leastSpan;
    const double roomAroundOne
        = axis.unitsOf().precision() == automaticPrecision ? roomAroundOneValue : leastSpan;
    if (!isOrdered || nearlyEqual(low, high) || std::max(std::fabs(low), std::fabs(high)) < nextToNothing) {
        if (!hasMinimum)
            low = isOrdered ? lowered(low, roomAroundOne) : 0;
        if (!hasMaximum)
            high = low + 2 * roomAroundOne;
    } else if (const double room = leastSpan - (high - low); room > rounding) {
        if (!hasMinimum)
            low = lowered(low, hasMaximum ? room : room / 2);
        if (!hasMaximum)
            high = low + leastSpan;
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

void fitYAxes(PKFacetContent& facet)
{
    for (PKYAxisGraphContent* axis : facet.yAxes())
        fitYAxis(*axis);
}
