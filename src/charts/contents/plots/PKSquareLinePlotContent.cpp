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
