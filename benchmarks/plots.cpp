/*
 * Times layout, painting and mouse handling for plots with thousands of points. The series
 * builders make the data from noise, and a PaintedChart takes it through add, layout and a first
 * paint into an image that its later calls paint over. The accessor functions build each chart on
 * first use, so benchmarks of the same chart share it and its image. The benchmarks themselves are
 * globals that hold lambdas, so constructing them builds no chart.
 */
#include "harness.h"

#include "charts/contents/plots/PKBarPlotContent.h"
#include "support/SketchedChart.h"

#include <QPainter>

namespace {

constexpr PKSize widgetSize { 1200, 700 };
constexpr int rideSeconds = 21600;
// Counted in days, with one bar a day, where rideSeconds counts seconds.
constexpr int tenYears = 3600;

// Without its noise, power swings between 120 and 280 with a period of about 5,655 seconds, so a
// ride holds nearly four waves. When scattered, x comes from noise too instead of rising with t,
// which leaves moveMouse to search points that are out of order.
SketchedChart::Series ride(std::string_view type, const PKLineLook& look, bool scattered)
{
    const auto power = [](double t) { return 200 + 80 * std::sin(t / 900) + 120 * noiseAt(t); };
    const auto place = [=](double t) { return scattered ? rideSeconds * noiseAt(t / 3) : t; };
    return { .x = valuesOver(0, rideSeconds, place),
        .y = valuesOver(0, rideSeconds, power),
        .type = type,
        .look = look };
}

std::vector<SketchedChart::Series> tenSeriesOfDays()
{
    std::vector<SketchedChart::Series> all;
    for (int number = 0; number < 10; ++number) {
        // The tenths give each series its own noise: day 5 is read at 5.3 for series 3 and at 5.9
        // for series 9, still short of day 6 at 6.0.
        const auto stress = [=](double day) { return 200 * noiseAt(day + 0.1 * number); };
        all.push_back({ .title = formatString("%d", number),
            .x = valuesOver(0, tenYears, [](double day) { return day; }),
            .y = valuesOver(0, tenYears, stress),
            .type = "bar" });
    }
    return all;
}

// Power in each of them, from one start
std::vector<SketchedChart::Series> threeHundredLaps()
{
    std::vector<SketchedChart::Series> all;
    for (int lap = 0; lap < 300; ++lap) {
        // The first noise term is the same for a whole lap and sets its level. The second goes on
        // from lap to lap: second 5 of lap 2 reads it at 125. As x starts again at 0 for each lap,
        // the bars share their places and differ in height.
        const auto power = [=](double t) { return 250 + 30 * noiseAt(lap) + 20 * noiseAt(60 * lap + t); };
        all.push_back({ .x = valuesOver(0, 60, [](double t) { return t; }),
            .y = valuesOver(0, 60, power),
            .type = "bar",
            .range = formatString("Lap %d", lap) });
    }
    return all;
}

class PaintedChart {
public:
    PaintedChart(std::string_view xUnits, const std::vector<SketchedChart::Series>& series)
        : _chart(xUnits)
    {
        // Ends with the plot of the last series, which is the one that moveMouse searches. There
        // must be at least one series, since _plot is set nowhere else.
        for (const SketchedChart::Series& one : series)
            _plot = &_chart.add(one);
        _chart.layout(widgetSize);
        _image = _chart.paint();
    }

    void layoutAndPaint()
    {
        _chart.layout(widgetSize);
        _chart.repaint(_image, _chart.graph.frame());
    }

    // Relies on the layout of the constructor or of the last layoutAndPaint, so that its time can
    // be compared with paintBarsPlainly, which lays out nothing either.
    void paint() { _chart.repaint(_image, _chart.graph.frame()); }

    // As if nothing hid a bar from another
    void paintBarsPlainly()
    {
        QPainter painter(&_image);
        for (const PKPlotContent* plot : _chart.facet().plots()) {
            const auto* bars = dynamic_cast<const PKBarPlotContent*>(plot);
            // A plot of another kind fails the cast and counts as one without bars.
            for (const PKRect& bar : bars ? bars->bars() : std::vector<PKRect>())
                painter.fillRect(QRectF(bar.x, bar.y, bar.width, bar.height), Qt::red);
        }
    }

    // The search, and both lines of the cursor at their old and their new places
    void moveMouse()
    {
        keep(_plot->nearestIndex({ 600, 300 }, _plot->isUnsorted()).index);
        // Four strips, each one pixel wide: the cursor's lines cross at 600, 300 and then at 609,
        // 309. Nothing else is repainted, so the time depends on how well a plot limits itself to
        // a narrow strip.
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
    static auto& chart = makeLasting<PaintedChart>(
        "HHMMSS", std::vector { ride("line", { "none", "thin", "circle", "small" }, true) });
    return chart;
}

PaintedChart& bars()
{
    static auto& chart = makeLasting<PaintedChart>("HHMMSS", std::vector { ride("bar", {}, false) });
    return chart;
}

PaintedChart& barsOfDays()
{
    static auto& chart = makeLasting<PaintedChart>("DATE", tenSeriesOfDays());
    return chart;
}

PaintedChart& barsOfLaps()
{
    static auto& chart = makeLasting<PaintedChart>("HHMMSS", threeHundredLaps());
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

const Benchmark paintBarsOfDays({
    .name = "plot-bars-of-days",
    .what = "ten series with ten years of bars: layout and paint",
    .measured = [] { barsOfDays().layoutAndPaint(); },
    .milliseconds = 30,
});
const Benchmark pointAtBarsOfDays({
    .name = "plot-bars-of-days-mouse",
    .what = "a move of the mouse over them",
    .measured = [] { barsOfDays().moveMouse(); },
    .milliseconds = 8,
});
// Both sides paint into the same image. The baseline fills each bar, even one that a later bar
// covers completely, so skipping hidden bars can make up for the other costs of a real repaint.
const Benchmark paintBarsOfLaps({
    .name = "plot-bars-of-laps",
    .what = "the bars of 300 laps that lie over each other: paint",
    .baseline = [] { barsOfLaps().paintBarsPlainly(); },
    .measured = [] { barsOfLaps().paint(); },
    .timesBaseline = 2,
});

} // namespace
