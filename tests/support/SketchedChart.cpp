/*
 * Turns each added series into a plot, finds or makes the axes it needs, and registers it with
 * both. The axes widen as series come in, so the ranges hold all data of a facet by the time of
 * layout. Painting takes its image size from the graph's frame, so layout comes first.
 */
#include "support/SketchedChart.h"

#include "charts/contents/plots/PKGridlinePlotContent.h"
#include "charts/contents/plots/seriesTypes.h"
#include "core/app/PKApp.h"
#include "platform/drawing/PADrawingContext.h"

#include <QPainter>

namespace {
// An axis from 0 to 200 that meets a plot from 50 to 300 ends up from 0 to 300. A plot without a
// minimum leaves the axis as it was.
void widen(PKAxisGraphContent& axis, double minimum, double maximum)
{
    if (!isMissingValue(minimum)) {
        axis.setRange(std::min(axis.minimum(), minimum),
            isMissingValue(axis.maximum()) ? maximum : std::max(axis.maximum(), maximum));
    }
}
} // namespace

SketchedChart::SketchedChart(std::string_view xUnits)
    : _xUnits(PKApp::current()->unitsByName(xUnits))
{
    // From the start there is a last facet for facet() to return.
    addFacet();
}

PKFacetContent& SketchedChart::addFacet()
{
    return PKContent::make<PKFacetContent>(graph);
}

PKPlotContent& SketchedChart::makePlot(const Series& series)
{
    const PKPlotSource source { series.title, series.range, series.color,
        PKPlotSamples::make(series.x, series.y) };
    // The type has to be one that findSeriesType knows.
    return findSeriesType(series.type)->makePlot(facet(), source, series.look, _xUnits.name(), _totals);
}

// Series of the same units share an axis within a facet. In a further facet they get an axis of
// its own, built on the master the first one left in the graph.
PKYAxisGraphContent& SketchedChart::yAxisFor(const Series& series)
{
    if (auto* own = facet().findYAxis(series.yUnits))
        return *own;
    if (auto* master = graph.masterYAxis(series.yUnits))
        return PKContent::make<PKYAxisGraphContent>(facet(), *master);
    auto& axis = graph.createYAxis(facet(), PKApp::current()->unitsByName(series.yUnits));
    axis.setInverted(series.yUnits.starts_with("PACE"));
    if (series.colorsAxis)
        axis.setColor(series.color);
    // Counted after the creation, so 1 means that this axis is the chart's first.
    if (graph.yAxisMasters().size() == 1)
        axis.registerPlot(PKContent::make<PKGridlinePlotContent>(facet()));
    return axis;
}

PKPlotContent& SketchedChart::add(const Series& series)
{
    PKPlotContent& plot = makePlot(series);
    PKYAxisGraphContent& yAxis = yAxisFor(series);
    yAxis.registerPlot(plot);
    widen(yAxis, plot.minY(), plot.maxY());
    facet().addLegendItem(plot, yAxis.unitsOf(), 0, series.title, series.title, series.range, series.range);

    // Only the first series of a facet brings the x axis, which the calls of xAxis() below rely
    // on.
    if (!facet().xAxis()) {
        if (auto* master = graph.masterXAxis(_xUnits.name(), series.range))
            PKContent::make<PKXAxisGraphContent>(facet(), *master);
        else
            graph.createXAxis(facet(), _xUnits, series.range).setLogarithmic(_xUnits.hasKey("HMSSHORT"));
    }
    xAxis().registerPlot(plot);
    widen(xAxis(), plot.minX(), plot.maxX());
    if (series.x.isText())
        xAxis().setCategories(series.x.texts());
    return plot;
}

void SketchedChart::layout(PKSize size, const PKDocumentBase* ranges, const PKZoomLevel& level)
{
    layoutGraphContent(graph, definition, PKRect({}, size), ranges, level);
}

QImage SketchedChart::paint(double scale)
{
    QImage image(QSize(int(graph.frame().width), int(graph.frame().height)) * scale,
        QImage::Format_ARGB32_Premultiplied);
    // At scale 2 a frame of 300 by 200 gets 600 by 400 pixels, yet is still drawn in its own
    // coordinates.
    image.setDevicePixelRatio(scale);
    repaint(image, graph.frame());
    return image;
}

void SketchedChart::repaint(QImage& image, const PKRect& clip)
{
    QPainter painter(&image);
    // Pixels outside the clip keep what an earlier painting left there.
    painter.setClipRect(QRectF(clip.x, clip.y, clip.width, clip.height));
    PADrawingContext context(painter, graph.frame(), clip);
    graph.draw(context);
}

// From 5 with a count of 3, the function is asked for 5, 6 and 7.
PKVector valuesOver(int first, int count, const std::function<double(double)>& valueAt)
{
    std::vector<double> values;
    for (int i = 0; i < count; ++i)
        values.push_back(valueAt(first + i));
    return PKVector(std::move(values));
}

double noiseAt(double place)
{
    const double wild = std::sin(place * 12.9898) * 43758.5453;
    // As floor rounds downwards, a negative number also lands between 0 and 1: -2.25 gives 0.75.
    return wild - std::floor(wild);
}
