/*
 * Joins one set of samples to its axes and answers which sample belongs to a pixel or a value. The
 * samples are stored without the offset: it is added where a value goes onto an axis, and taken
 * off an axis value before the samples are searched for it. Pixels come in through nearestIndex.
 * Values come in through indexForValues and indexForX, which compare units with those of the axes
 * and take places without an offset, as valueAt returns them.
 */
#include "charts/contents/plots/PKPlotContent.h"

#include "core/app/PKApp.h"
#include "core/keys.h"

namespace {
// Looks only at samples with both values; place(x, y) says where one lies.
template <class Place>
PKPlotContent::Nearest nearestSample(const PKPlotSamples& samples, double toX, double toY, Place place)
{
    PKPlotContent::Nearest nearest;
    double squared = missingValue;
    const double* const xs = samples.x.values.data();
    const double* const ys = samples.y.values.data();
    for (uint32_t i = 0, count = std::min(samples.x.count(), samples.y.count()); i < count; ++i) {
        if (isMissingValue(xs[i]) || isMissingValue(ys[i]))
            continue;
        const auto [x, y] = place(xs[i], ys[i]);
        // Strictly less, so the first of equally near samples stays.
        if (const double own = (x - toX) * (x - toX) + (y - toY) * (y - toY); own < squared) {
            squared = own;
            nearest = { i, std::sqrt(own) };
        }
    }
    return nearest;
}
} // namespace

PKPlotContent::PKPlotContent(PKContent* parent, PKPlotSource source)
    : PKContent(parent)
    , _source(std::move(source))
{
    // The other methods read the samples without asking for null.
    if (!_source.samples)
        _source.samples = std::make_shared<PKPlotSamples>();
    if (!seriesName().empty() || !rangeName().empty())
        setName("plot|" + seriesName() + "|" + rangeName());
    // Sets the same offset again, which is how the extents get their first values.
    setOffset(_source.offset);
}

void PKPlotContent::setOffset(PKPlotOffset offset)
{
    _source.offset = offset;
    const auto& [x, y, base, link] = *samples();
    _minX = shifted(x.minimum, xOffset());
    _maxX = shifted(x.maximum, xOffset());
    _minY = y.isText ? missingValue : shifted(y.minimum, offset.y);
    _maxY = y.isText ? missingValue : shifted(y.maximum, offset.y);
}

// Asks for values, as head units write channels without any.
bool PKPlotContent::hasData() const
{
    return samples()->y.isEmpty() ? !samples()->x.isEmpty() : !isMissingValue(samples()->y.minimum);
}

double PKPlotContent::minPositiveX() const
{
    double smallest = missingValue;
    const double offset = xOffset();
    for (const double value : samples()->x.values) {
        if (const double x = shifted(value, offset); x > 0 && x < smallest)
            smallest = x;
    }
    return smallest;
}

double PKPlotContent::xAt(uint32_t index) const
{
    return shifted(samples()->x.at(index), xOffset());
}

double PKPlotContent::yAt(uint32_t index) const
{
    return shifted(samples()->y.at(index), offset().y);
}

std::pair<uint32_t, uint32_t> PKPlotContent::shownIndexes() const
{
    // The axis counts with the offset: with an offset of 10 and an axis from 10 to 50, the samples
    // from 0 to 40 are looked up.
    return samples()->indexesAround(xAxis()->minimum() - xOffset(), xAxis()->maximum() - xOffset());
}

std::optional<PKRect> PKPlotContent::areaToPaint(const PKDrawingContext& context, float margin) const
{
    const PKRect own = frame();
    // With the origin at 10, the frame at 40 and the clip at 60, the area starts at 10, or at 6
    // with a margin of 4. It is not cut to the plot.
    PKRect area({ context.clip.x - context.origin.x - own.x, context.clip.y - context.origin.y - own.y },
        context.clip.size());
    area.inflateCentered({ 2 * margin, 2 * margin });
    if (!isVisible() || own.width <= 0 || own.height <= 0 || !PKRect({}, own.size()).intersectWith(area))
        return std::nullopt;
    return area;
}

PKPoint PKPlotContent::pointForIndex(uint32_t index) const
{
    const auto pixel = [](const PKAxisGraphContent* axis, double value) {
        return axis && !isMissingValue(value) ? axis->valueToPixel(value) : missingFloat;
    };
    return { pixel(xAxis(), xAt(index)), pixel(yAxis(), yAt(index)) };
}

bool PKPlotContent::hasNamedAxes() const
{
    return xAxis() && yAxis() && !xAxis()->unitsOf().name().empty() && !yAxis()->unitsOf().name().empty();
}

PKPlotContent::Nearest PKPlotContent::nearestIndex(PKPoint point, bool twoDimensional, uint32_t hint) const
{
    if (!yAxis() || yAxis()->unitsOf().name().empty())
        return {};
    return twoDimensional ? nearestInPlane(point) : nearestAlongX(point, hint);
}

PKPlotContent::Nearest PKPlotContent::nearestInPlane(PKPoint point) const
{
    if (!xAxis())
        return {};
    const AxisScale across = xAxis()->scale();
    const AxisScale upwards = yAxis()->scale();
    const PKPlotOffset shift { xOffset(), offset().y };
    // Distances are taken in pixels, since x and y have units that cannot be added.
    return nearestSample(*samples(), point.x, point.y, [&](double x, double y) {
        return PKPoint { across.toPixel(x + shift.x), upwards.toPixel(y + shift.y) };
    });
}

PKPlotContent::Nearest PKPlotContent::nearestAlongX(PKPoint point, uint32_t hint) const
{
    const double value = shifted(xAxis() ? xAxis()->pixelToValue(point.x) : missingValue, -xOffset());
    if (isMissingValue(value)) // a level is there, but any sample of another plot is nearer
        return isSingleLevel() ? Nearest { 0, missingFloat / 10.0 } : Nearest {};

    const PKPlotSamples::Column& x = samples()->x;
    const uint32_t index = samples()->nearestToX(value);
    if (index == noIndex)
        return {};
    // Of two samples that are equally near, all plots choose the same.
    const double distance = std::fabs(x.at(index) - value);
    // With samples at 10 and 20, a value of 15 is 5 from both, and a hint to the first wins over
    // the second, which nearestToX chose.
    return { std::fabs(x.at(hint) - value) <= distance ? hint : index, distance };
}

bool PKPlotContent::countsPeriods() const
{
    constexpr std::string_view periods[]
        = { UnitsKey::date, UnitsKey::week, UnitsKey::month, UnitsKey::year };
    return std::ranges::count(periods, xAxis()->unitsOf().key());
}

bool PKPlotContent::reaches(double x) const
{
    const PKPlotSamples::Column& own = samples()->x;
    if (isMissingValue(own.minimum))
        return false;
    // Whole periods are compared, so a value later in the last period than its sample is still
    // reached.
    if (countsPeriods())
        return periodOf(x) >= periodOf(own.minimum) && periodOf(x) <= periodOf(own.maximum);
    const double trace = traceAt(x);
    // With samples from 100 to 200, a previous one at 90 and a trace of 2, x may lie above 92 and
    // up to 202. If previous is missing, no x is above it and the start is 98.
    return (x >= own.minimum - trace || x > own.previous + trace) && x <= own.maximum + trace;
}

uint32_t PKPlotContent::sampleShownAt(double x) const
{
    if (!countsPeriods())
        return samples()->nearestToX(x);
    const uint32_t own = samples()->nearestInPeriod(x);
    // In a day without a sample a line still passes, so the nearest one is shown. In other
    // periods, or without a line, there is none.
    const bool runsOn = hasLine() && xAxis()->unitsOf().hasKey(UnitsKey::date);
    return own == noIndex && runsOn ? samples()->nearestToX(x) : own;
}

uint32_t PKPlotContent::indexForValues(const PKPlotValue& place) const
{
    if (!xAxis())
        return yAxis() && isSingleLevel() ? 0 : noIndex;
    if (!hasNamedAxes() || isMissingValue(place.x))
        return noIndex;

    // The same x can come up more than once here, so both values are needed, and they have to be
    // in the units of the axes to measure a distance.
    if (isUnsorted()) {
        if (isMissingValue(place.y) || place.xUnitsKey != xAxis()->unitsOf().name()
            || place.yUnitsKey != yAxis()->unitsOf().name())
            return noIndex;
        return nearestSample(*samples(), place.x, place.y, [](double x, double y) {
            return std::pair(x, y);
        }).index;
    }
    if (!xAxis()->unitsOf().hasSameKey(PKApp::current()->unitsByName(place.xUnitsKey)))
        return noIndex;
    const PKPlotSamples::Column& x = samples()->x;
    // Names have their index as x: 2.4 is the third name.
    if (x.isText)
        return roundToUnsigned(place.x) < x.count() ? roundToUnsigned(place.x) : noIndex;
    if (!reaches(place.x))
        return noIndex;
    // Unlike sampleShownAt, this falls back to the nearest sample without asking for a line.
    const uint32_t own = countsPeriods() ? samples()->nearestInPeriod(place.x) : noIndex;
    return own == noIndex ? samples()->nearestToX(place.x) : own;
}

uint32_t PKPlotContent::indexForX(double value, std::string_view xUnitsKey) const
{
    if (isSingleLevel() && yAxis() && !yAxis()->unitsOf().name().empty())
        return 0;
    if (!hasNamedAxes() || isMissingValue(value) || xUnitsKey != xAxis()->unitsOf().name())
        return noIndex;
    if (samples()->x.isText)
        return roundToUnsigned(value) < samples()->x.count() ? roundToUnsigned(value) : noIndex;
    if (!isUnsorted())
        return reaches(value) ? sampleShownAt(value) : noIndex;
    // Among unsorted samples only a nearly equal x counts, and the first of several is taken.
    const std::vector<double>& x = samples()->x.values;
    const auto found = std::ranges::find_if(x, [=](double own) { return nearlyEqual(own, value); });
    return found == x.end() ? noIndex : uint32_t(found - x.begin());
}

std::optional<PKPlotValue> PKPlotContent::valueAt(uint32_t index) const
{
    const auto& [x, y, base, link] = *samples();
    if (!yAxis() || index >= y.count() || y.isText)
        return std::nullopt;
    PKPlotValue value;
    // Taken without the offset, and possibly missing: only an index beyond y, text or a lacking y
    // axis gives no answer.
    value.y = y.values[index];
    value.yUnitsKey = yAxis()->unitsOf().name();
    if (xAxis() && index < x.count()) {
        value.x = x.values[index];
        value.xUnitsKey = xAxis()->unitsOf().name();
    }
    return value;
}
