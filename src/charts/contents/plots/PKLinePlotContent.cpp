/*
 * Places samples on whole pixels at layout and only strokes and fills them at paint. Layout takes
 * one of two ways: samples with x and y become a polyline and symbols, and those that lack one of
 * the two become levels. Both leave corners relative to the plot's own top left, with noPoint
 * between pieces, so painting moves the origin there and back. Dots for lone stretches share the
 * list of the symbols, as they occur only without symbols.
 */
#include "charts/contents/plots/PKLinePlotContent.h"

#include "charts/contents/plots/PolylineBuilder.h"
#include "core/keys.h"

namespace {
template <class Value>
Value valueOfWord(
    std::string_view word, std::initializer_list<std::pair<std::string_view, Value>> known, Value otherwise)
{
    // Words that are not listed, such as solid or thin, get the last argument, and so does a
    // misspelt one.
    const auto found = std::ranges::find(known, word, &std::pair<std::string_view, Value>::first);
    return found == known.end() ? otherwise : found->second;
}

PKPoint pixelOf(const AxisScale& across, const AxisScale& upwards, double x, double y)
{
    return { std::round(across.toPixel(x)), std::round(upwards.toPixel(y)) };
}

// The radius of a dot that stands in for a line of the width.
float dotSize(float lineWidth)
{
    return 2 + lineWidth / 2;
}
} // namespace

PKLinePlotContent::PKLinePlotContent(
    PKContent* parent, PKPlotSource source, const PKLineLook& look, bool filled)
    : PKPlotContent(parent, std::move(source))
    , _lineStyle(valueOfWord(look.lineStyle,
          { { "none", LineStyle::None }, { "dash", LineStyle::Dashed }, { "dot", LineStyle::Dotted } },
          LineStyle::Solid))
    , _lineWidth(valueOfWord(look.lineWeight, { { "medium", 2.0f }, { "thick", 4.0f } }, 1.0f))
    , _symbol(valueOfWord(look.symbol,
          { { "none", Symbol::None }, { "square", Symbol::Square }, { "triangle", Symbol::Triangle } },
          Symbol::Circle))
    , _symbolSize(valueOfWord(look.symbolSize, { { "medium", 3.5f }, { "large", 4.5f } }, 2.5f))
    , _filled(filled)
{
    // Without symbols the size serves the dots and follows the line: 2.5 for a width of 1, and 4
    // for 4.
    if (_symbol == Symbol::None)
        _symbolSize = dotSize(_lineWidth);
}

// Levels and symbols have nothing below them to fill.
bool PKLinePlotContent::isFilled() const
{
    // drawLine calls areaEnd only when this holds, and areaEnd reads the y axis without a check.
    return _filled && hasLine() && yAxis() && !samples()->x.isEmpty() && !samples()->y.isEmpty();
}

// A hidden plot is laid out too: the widget shows it while the mouse rests on its name.
void PKLinePlotContent::layout()
{
    // Emptied before any return, or a plot that lost its axis or size would keep its old pixels.
    _points.clear();
    _symbolPoints.clear();
    if (frame().width <= 0 || frame().height <= 0 || !xAxis() || !yAxis() || samples()->y.isText)
        return;
    if (samples()->x.isEmpty() || samples()->y.isEmpty()) {
        layoutLevels();
        return;
    }
    // The line reads both columns at one index and needs equal counts. Symbols do not, since
    // shownIndexes ends at the shorter column.
    if (hasLine() && samples()->x.count() == samples()->y.count() && xAxis()->minimum() < xAxis()->maximum())
        layoutLine();
    if (_symbol != Symbol::None)
        layoutSymbols();
}

void PKLinePlotContent::addStep(PolylineBuilder& line, PKPoint, PKPoint to) const
{
    line.add(to);
}

void PKLinePlotContent::layoutLine()
{
    const AxisScale across = xAxis()->scale();
    const AxisScale upwards = yAxis()->scale();
    const PKPlotOffset shift { xOffset(), offset().y };
    PolylineBuilder line(frame().size(), _filled);
    PKPoint previous = noPoint;
    const auto addSample = [&](double x, double y) {
        // A missing y ends the piece. A missing x beside a present y is skipped and the line runs
        // on, unless breaksAtMissingX says otherwise.
        if (!isMissingValue(x) && !isMissingValue(y)) {
            const PKPoint point = pixelOf(across, upwards, x + shift.x, y + shift.y);
            addStep(line, previous, point);
            previous = point;
        } else if (isMissingValue(y) || breaksAtMissingX()) {
            line.breakLine();
            previous = noPoint;
        }
    };

    const auto& [x, y, base, link] = *samples();
    // One sample more at each end, so that a line that leaves the plot is not taken for a dot.
    const auto [firstShown, endShown] = shownIndexes();
    // With 4 as the first and 9 as the end of 20 samples, the loop takes 3 up to but not including
    // 10. A first index of 0 stays 0 and does not wrap.
    const uint32_t first = firstShown - (firstShown > 0), end = std::min(endShown + 1, x.count());
    if (first == 0) // the line enters a range from the sample before it
        addSample(x.previous, y.previous);
    for (uint32_t i = first; i < end; ++i)
        addSample(x.values[i], y.values[i]);
    // Nothing is added where the line is broken at the end, or where samples follow that the loop
    // did not take.
    if (previous != noPoint && end == x.count())
        addEnd(line, previous);
    _points = line.finish();
    if (showsDots())
        addDots(line.stretches());
}

bool PKLinePlotContent::showsDots() const
{
    return _symbol == Symbol::None && !_filled && (countsPeriods() || !xAxis()->categories().empty());
}

void PKLinePlotContent::addDots(const std::vector<PKRect>& stretches)
{
    const PKRect plot({}, frame().size());
    for (const PKRect& stretch : stretches) {
        const bool isInside
            = plot.contains(stretch.origin()) && plot.contains({ stretch.right(), stretch.bottom() });
        // With a line of width 1 the dot is 5 pixels across, so it covers stretches of less than 5
        // pixels.
        if (isInside && std::max(stretch.width, stretch.height) < 2 * _symbolSize)
            _symbolPoints.push_back(
                { std::round(stretch.x + stretch.width / 2), std::round(stretch.y + stretch.height / 2) });
    }
}

void PKLinePlotContent::layoutLevels()
{
    const bool upright = samples()->y.isEmpty();
    const PKPoint last { frame().width - 1, frame().height - 1 };
    const AxisScale scale = upright ? xAxis()->scale() : yAxis()->scale();
    // One flag for each row or column: levels that round to the same pixel are drawn once, however
    // many there are. A height of 100.4 gives 101 flags.
    std::vector<bool> taken(size_t(std::ceil(upright ? frame().width : frame().height)));
    for (uint32_t i = 0; i < (upright ? samples()->x : samples()->y).count(); ++i) {
        const double value = upright ? xAt(i) : yAt(i);
        const float pixel = std::round(scale.toPixel(value));
        if (isMissingValue(value) || pixel < 0 || pixel >= float(taken.size()) || taken[size_t(pixel)])
            continue;
        taken[size_t(pixel)] = true;
        if (upright)
            _points.insert(_points.end(), { { pixel, 0 }, { pixel, last.y }, noPoint });
        else
            _points.insert(_points.end(), { { 0, pixel }, { last.x, pixel }, noPoint });
    }
}

void PKLinePlotContent::layoutSymbols()
{
    const AxisScale across = xAxis()->scale();
    const AxisScale upwards = yAxis()->scale();
    const PKPlotOffset shift { xOffset(), offset().y };
    const PKRect plot({}, frame().size());
    const auto& [x, y, base, link] = *samples();
    const auto [first, end] = shownIndexes();
    for (uint32_t i = first; i < end; ++i) {
        if (isMissingValue(x.values[i]) || isMissingValue(y.values[i]))
            continue;
        const PKPoint point = pixelOf(across, upwards, x.values[i] + shift.x, y.values[i] + shift.y);
        if (plot.contains(point))
            _symbolPoints.push_back(point);
    }
}

float PKLinePlotContent::overhang() const
{
    // A symbol of 2.5 on a thin line gives 3 + 1 = 4. displayRect and draw have to agree on this
    // margin, or symbols at the edge would be cut off or left behind.
    return std::ceil(std::max(_lineWidth / 2, _symbolSize)) + 1;
}

PKRect PKLinePlotContent::displayRect() const
{
    PKRect area = frame();
    area.inflateCentered({ 2 * overhang(), 2 * overhang() });
    return area;
}

void PKLinePlotContent::draw(PKDrawingContext& context)
{
    // Needs the origin as it came in, because it takes the frame's position off by itself.
    const auto area = areaToPaint(context, overhang());
    if (!area)
        return;
    const PKPoint origin = context.origin;
    context.origin = { origin.x + frame().x, origin.y + frame().y };
    if (_lineStyle != LineStyle::None && !_points.empty())
        drawLine(context);
    drawSymbols(context, *area);
    context.origin = origin;
}

void PKLinePlotContent::drawLine(PKDrawingContext& context) const
{
    context.setLineWidth(_lineWidth);
    context.setLineStyle(_lineStyle);
    context.setStrokeColor(color());
    if (isFilled())
        context.drawPolyline(_points, areaEnd());
    else
        context.drawPolyline(_points);
    context.setLineWidth(1);
    context.setLineStyle(LineStyle::Solid);
}

// An area ends at zero, so that a negative form hangs from there. Elevation is filled to the bottom, also
// near the coast, where a barometer may tell -5 m.
float PKLinePlotContent::areaEnd() const
{
    const float bottom = frame().height - 1;
    const std::string& units = yAxis()->unitsOf().key();
    if (units == UnitsKey::meters || units == UnitsKey::ft)
        return bottom;
    // In a plot 200 high, a zero at row 150 ends the area there. One at row 300, below the plot,
    // ends it at 199, and one above the plot at 0.
    return std::max(0.0f, std::min(std::round(yAxis()->valueToPixel(0)), bottom));
}

void PKLinePlotContent::drawSymbols(PKDrawingContext& context, const PKRect& area) const
{
    // None falls to the circle as well, which is what draws the dots.
    const auto fill = _symbol == Symbol::Square ? &PKDrawingContext::fillSquare
        : _symbol == Symbol::Triangle           ? &PKDrawingContext::fillTriangle
                                                : &PKDrawingContext::fillCircle;
    context.setFillColor(color());
    for (const PKPoint point : _symbolPoints) {
        if (area.contains(point)) // around the middle of the pixel, where the line runs
            (context.*fill)(point.x + 0.5f, point.y + 0.5f, _symbolSize);
    }
}
