#include "charts/contents/PKFacetContent.h"
#include "charts/contents/PKGraphContent.h"
#include "charts/contents/plots/PKGridlinePlotContent.h"
#include "charts/contents/plots/seriesTypes.h"
#include "charts/thread/PKChartThread.h"
#include "charts/thread/rangeAlignment.h"
#include "core/samples/deltasOf.h"
#include "core/samples/middleValue.h"
#include "expression/PKExpressionParser.h"

namespace {

constexpr double kernelReach = 6; // sigmas to each side; beyond, its weights are next to nothing

// A pause is one sample without a value after a long step, and the filter closes it like any gap: right for a
// sensor that was silent for seconds, but through an hour in a café she would seem to ride on.
void reopenLongPauses(PKVector& smoothed, const PKVector& recorded, const PKVector& x, double sigma)
{
    const std::vector<double> steps = deltasOf(x);
    const double longestClosed = kernelReach * sigma * middleValue(steps); // pauses would lengthen the mean
    std::vector<double> values = smoothed.values();
    for (size_t i = 0; i < std::min(steps.size(), values.size()); ++i)
        if (steps[i] > longestClosed && recorded.isMissing(uint32_t(i)))
            values[i] = missingValue;
    smoothed.setValues(values);
}

// Smooths a series; one that cannot be smoothed stays as it is.
void smoothSeries(PKExpressionValue& series, double sigma, PKThread& thread)
{
    constexpr double narrowestWindow = 3, shareOfSamples = 0.03, bothSides = 2;
    const PKVector *x = series->findVector("x"), *y = series->findVector("y");
    if (sigma < 1 || !x || x->count() < narrowestWindow || !y || y->isText())
        return;
    PKExpressionParser parser({}, &thread);
    const double window = std::clamp(shareOfSamples * x->count(), narrowestWindow, 2 * kernelReach * sigma);
    if (const auto kernel = parser.gaussian(*makeNumber(sigma), *makeNumber(window)))
        if (auto smoothed = parser.filter(*series, *kernel, *makeNumber(bothSides))) {
            reopenLongPauses(*smoothed->findVector("y"), *y, *x, sigma);
            series = std::move(smoothed);
        }
}

PKColor shadeForRange(const PKColor& color, int rangeIndex)
{
    constexpr float hueStep = 0.1111111f;
    if (rangeIndex == 0)
        return color;
    const float hue = std::fmod(color.hue() + float(rangeIndex) * hueStep, 1.f);
    return PKColor::fromHSV(hue, color.saturation(), color.value(), color.alpha());
}

} // namespace

PKChartThread::SeriesValues::SeriesValues(const PKDataFrame* result)
{
    if (!result)
        return;
    xUnitsKey = unitsText(*result, "unitsx");
    yUnitsKey = unitsText(*result, "unitsy");
    // Values without an x channel are levels, such as a threshold. Those whose x channel is empty have no
    // place.
    if (const PKVector* places = result->findVector("x"); places && places->isEmpty())
        return;
    for (const auto& [channel, vector] : { std::pair { "x", &x }, { "y", &y }, { "link", &link } })
        if (const PKVector* found = result->findVector(channel))
            *vector = *found;
}

PKChartThread::SeriesValues PKChartThread::evaluateSeries(
    const PKDataSeriesConfig& series, const PKRangeItemBase& range)
{
    PKExpressionValue result = document().evaluateExpression(this, &range, _selection, series.expression);
    if (result)
        smoothSeries(result, nearlyEqual(series.smoothing, 0) ? _chart.smoothing : series.smoothing, *this);
    return SeriesValues(result.get());
}

PKFacetContent& PKChartThread::newFacet()
{
    auto& facet = PKContent::make<PKFacetContent>(*_graphContent);
    facet.setName(formatString("facet%u", _facetCount++));
    return facet;
}

PKPlotContent* PKChartThread::newPlot(PKFacetContent& facet, const PKDataSeriesConfig& series,
    const PKRangeItemBase& range, PKPlotSamples::Shared samples, int rangeIndex)
{
    const PKSeriesType* const type = findSeriesType(series.chartType);
    if (!type)
        return nullptr;
    // Shades tell overlapping ranges apart; in panels of their own they would be taken for other series.
    const int shade = _chart.rangeMode == RangeMode::Overlap ? rangeIndex : 0;
    const PKPlotSource source { series.name(), range.name(), shadeForRange(series.color, shade),
        std::move(samples) };
    // Moved ranges get their own stacks: bars on top of another range would hang in the air.
    const bool isMoved = _chart.rangeMode == RangeMode::Overlap
        && RangeAlignment(document()).moves(PKApp::current()->unitsByName(series.unitsX()));
    const bool isHidden = _hiddenSeries.contains(series.name());
    PKStackTotals& stack = _stacks[{ &facet, isMoved ? range.name() : "" }];
    PKStackTotals copy = isHidden ? stack : PKStackTotals(); // a hidden series carries no bars
    PKPlotContent& plot = type->makePlot(facet, source,
        { series.lineStyle, series.lineWeight, series.symbol, series.symbolSize }, series.unitsX(),
        isHidden ? copy : stack);
    plot.setVisible(!isHidden);
    if (series.showsInLegend) {
        facet.addLegendItem(plot, PKApp::current()->unitsByName(series.unitsY()), series.rounding,
            series.title, series.name(), range.displayName(), range.name());
        if (_chart.rangeMode == RangeMode::Facet && _rangeNames.size() > 1)
            facet.legend()->keepRangeName();
    }
    return &plot;
}

void PKChartThread::setUpAxis(PKAxisGraphContent& axis, const PKAxisConfig& definition)
{
    const PKUnits& units = axis.unitsOf();
    axis.setRange(units.toDisplay(definition.minimum), units.toDisplay(definition.maximum));
    axis.setShowTitle(definition.showsLabel);
    axis.setInverted(definition.isInverted);
    axis.setFont(PKApp::current()->headingFont("h6"));
}

PKYAxisGraphContent& PKChartThread::yAxisFor(
    const PKUnits& units, const PKDataSeriesConfig& series, PKFacetContent& facet)
{
    const std::string_view key = units.name().empty() ? UnitsKey::none : units.name();
    if (PKYAxisGraphContent* own = facet.findYAxis(key))
        return *own;
    const PKAxisConfig& definition = _chart.yAxis(key);
    PKYAxisGraphContent* axis = _graphContent->masterYAxis(key);
    if (axis) {
        axis = &PKContent::make<PKYAxisGraphContent>(facet, *axis);
    } else {
        axis = &_graphContent->createYAxis(facet, units);
        setUpAxis(*axis, definition);
        axis->setColor(series.colorsAxis ? series.color : definition.color);
    }
    auto& gridLines = PKContent::make<PKGridlinePlotContent>(facet);
    gridLines.setVisible(definition.showsGridLines);
    axis->registerPlot(gridLines);
    return *axis;
}
