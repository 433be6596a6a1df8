#include "harness.h"

#include "support/SketchedChart.h"

namespace {

constexpr PKSize widgetSize { 1200, 700 };
constexpr int rideSeconds = 21600;

class PaintedChart {
public:
    PaintedChart(std::string_view type, const PKLineLook& look, bool scattered)
    {
        const auto power = [](double t) { return 200 + 80 * std::sin(t / 900) + 120 * noiseAt(t); };
        const auto place = [=](double t) { return scattered ? rideSeconds * noiseAt(t / 3) : t; };
        _plot = &_chart.add({ .x = valuesOver(0, rideSeconds, place),
            .y = valuesOver(0, rideSeconds, power),
            .type = type,
            .look = look });
        _chart.layout(widgetSize);
        _image = _chart.paint();
    }

    void layoutAndPaint()
    {
        _chart.layout(widgetSize);
        _chart.repaint(_image, _chart.graph.frame());
    }

    // The search, and both lines of the cursor at their old and their new places
    void moveMouse()
    {
        keep(_plot->nearestIndex({ 600, 300 }, _plot->isUnsorted()).index);
        for (const float moved : { 0.0f, 9.0f }) {
            _chart.repaint(_image, { 600 + moved, 0, 1, widgetSize.height });
            _chart.repaint(_image, { 0, 300 + moved, widgetSize.width, 1 });
        }
    }

private:
    SketchedChart _chart;
    PKPlotContent* _plot;
    QImage _image;
};

PaintedChart& dots()
{
    static auto& chart
        = makeLasting<PaintedChart>("line", PKLineLook { "none", "thin", "circle", "small" }, true);
    return chart;
}

PaintedChart& bars()
{
    static auto& chart = makeLasting<PaintedChart>("bar", PKLineLook {}, false);
    return chart;
}

const Benchmark paintDots({
    .name = "plot-dots",
    .what = "21,600 dots: layout and paint",
    .measured = [] { dots().layoutAndPaint(); },
    .milliseconds = 30,
});
const Benchmark pointAtDots({
    .name = "plot-dots-mouse",
    .what = "a move of the mouse over them",
    .measured = [] { dots().moveMouse(); },
    .milliseconds = 8,
});
const Benchmark paintBars({
    .name = "plot-bars",
    .what = "21,600 bars: layout and paint",
    .measured = [] { bars().layoutAndPaint(); },
    .milliseconds = 30,
});
const Benchmark pointAtBars({
    .name = "plot-bars-mouse",
    .what = "a move of the mouse over them",
    .measured = [] { bars().moveMouse(); },
    .milliseconds = 8,
});

} // namespace
