/*
 * Turns a series into steps by putting a corner between neighbouring points, and tells which
 * sample is in force at an x. Two flags set from the x units steer both the drawing and the
 * lookup.
 */
#include "charts/contents/plots/PKSquareLinePlotContent.h"

#include "charts/contents/plots/PolylineBuilder.h"
#include "core/keys.h"

PKSquareLinePlotContent::PKSquareLinePlotContent(
    PKContent* parent, PKPlotSource source, const PKLineLook& look, std::string_view xUnitsKey)
    : PKLinePlotContent(parent, std::move(source), look)
    , _holdsBackwards(xUnitsKey == UnitsKey::hhmmss)
    , _lastHolds(xUnitsKey == UnitsKey::date)
{
}

void PKSquareLinePlotContent::addStep(PolylineBuilder& line, PKPoint from, PKPoint to) const
{
    if (from != noPoint)
        line.add(_holdsBackwards ? PKPoint { from.x, to.y } : PKPoint { to.x, from.y });
    line.add(to);
}

void PKSquareLinePlotContent::addEnd(PolylineBuilder& line, PKPoint last) const
{
    if (_lastHolds && xAt(samples()->x.count() - 1) < xAxis()->maximum())
        line.add({ std::round(xAxis()->valueToPixel(xAxis()->maximum())), last.y });
}

bool PKSquareLinePlotContent::reaches(double x) const
{
    return (_lastHolds && x > samples()->x.minimum) || PKLinePlotContent::reaches(x);
}

// The nearest sample may be a step that is not reached yet, such as next week's threshold.
uint32_t PKSquareLinePlotContent::sampleShownAt(double x) const
{
    const uint32_t nearest = samples()->nearestToX(x);
    const double nearestX = samples()->x.at(nearest);
    if (nearest == noIndex || nearlyEqual(nearestX, x))
        return nearest;
    // With samples at 10, 20 and 30, an x of 12 is nearest to 10 but lies on the step that ends at
    // 20, so the next index is taken. Past 30 the last one stays.
    if (_holdsBackwards)
        return nearestX < x && nearest + 1 < samples()->x.count() ? nearest + 1 : nearest;
    if (nearestX < x)
        return nearest;
    // Holding forwards, 18 is nearest to 20, whose step has not begun, so 10 answers.
    return nearest == 0 ? noIndex : nearest - 1;
}
