/*
 * Draws whole charts of invented series and judges what can be seen: where labels lie, which
 * pixels are coloured, and sheets of pictures to look at. The functions listed in sketches each
 * build a chart; a test lays it out at a size, moves the cursor where that matters, and then draws
 * or paints it. Labels are compared through TextPlaces, which notes rectangles instead of
 * painting; the other checks read the pixels of an image or the colours last set.
 */
#include "charts/contents/PKAnnotationContent.h"
#include "core/app/PKApp.h"
#include "support/RecordingDrawing.h"
#include "support/SketchedChart.h"
#include "support/TestWindowApp.h"
#include "widgets/contents/textExtent.h"

#include <gtest/gtest.h>
#include <QPainter>

#include <set>
#include <span>

namespace {

const PKColor blue = PKColor::fromHex("#2F86D6");
const PKColor red = PKColor::fromHex("#E0484D");
const PKColor green = PKColor::fromHex("#2E9E57");
const PKColor grey = PKColor::fromHex("#858585");
const PKColor faintGrey = PKColor::fromHex("#858585", 0.35f);
const PKLineLook dots { .lineStyle = "none", .symbol = "circle", .symbolSize = "small" };
constexpr int aDayIn2026 = 45900;

using Sketch = std::unique_ptr<SketchedChart>;

PKVector counting(int first, int count)
{
    return valuesOver(first, count, [](double x) { return x; });
}

// x is the index and starts at 0 even if the curve is drawn over later seconds. A full swing takes
// 2π times the period, so 300 gives one in about 1885 samples.
PKVector wave(int count, double middle, double swing, double period, double noise)
{
    return valuesOver(0, count,
        [=](double x) { return middle + swing * std::sin(x / period) + noise * (noiseAt(x) - 0.5); });
}

Sketch sketchRide(bool lanes)
{
    auto chart = std::make_unique<SketchedChart>();
    constexpr int seconds = 7200;
    const PKVector time = counting(0, seconds + 1);
    const SketchedChart::Series channels[] = {
        { .y = wave(seconds + 1, 220, 90, 300, 60) },
        { .title = "Heart rate", .yUnits = "BPM", .y = wave(seconds + 1, 140, 25, 500, 2), .color = red },
        { .title = "Elevation",
            .yUnits = "METERS",
            .y = wave(seconds + 1, 900, 400, 1000, 0),
            .type = "area",
            .color = faintGrey },
        { .title = "Pace", .yUnits = "PACEKM", .y = wave(seconds + 1, 5, 1, 700, 0.1), .color = blue },
    };
    for (SketchedChart::Series series : channels) {
        // The first channel takes the facet that is there, which has no x axis yet; the later ones
        // each open another. Without the check the lanes would start with an empty facet.
        if (lanes && chart->facet().xAxis())
            chart->addFacet();
        series.x = time;
        series.colorsAxis = true;
        series.range = "Entire Workout";
        chart->add(series);
    }
    chart->definition.seriesLayout = lanes ? SeriesLayout::Facet : SeriesLayout::Overlap;
    return chart;
}

Sketch sketchLaps()
{
    auto chart = std::make_unique<SketchedChart>();
    // Both laps lie over the same seconds, 600 to 1019, so their curves overlap; shade lifts the
    // second from 200 to 260 W and from 140 to 149 bpm.
    for (const auto& [lap, shade] :
        { std::pair { "Warming up along the river", 0 }, { "Over the long hill", 1 } }) {
        chart->add({ .x = counting(600, 420),
            .y = wave(420, 200 + 60 * shade, 40, 30, 30),
            .color = shade ? green : blue,
            .range = lap });
        chart->add({ .title = "Heart rate",
            .yUnits = "BPM",
            .x = counting(600, 420),
            .y = wave(420, 140 + 9 * shade, 9, 90, 0),
            .color = shade ? grey : red,
            .look = { .lineWeight = "medium" },
            .range = lap });
    }
    return chart;
}

Sketch sketchFitness()
{
    auto chart = std::make_unique<SketchedChart>("DATE");
    const PKVector days = counting(aDayIn2026, 90);
    chart->add(
        { "Fitness", "TSSPERDAY", days, wave(90, 55, 15, 40, 1), "line", blue, { .lineWeight = "thick" } });
    chart->add(
        { "Form", "TSSPERDAY", days, wave(90, -5, 20, 5, 9), "area", PKColor::fromHex("#C47F00", 0.35f) });
    chart->add({ "Workouts", "TSS", days, wave(90, 110, 30, 9, 150), "line", grey, dots });
    return chart;
}

Sketch sketchPowerCurve()
{
    auto chart = std::make_unique<SketchedChart>("HMSSHORT");
    // At one second the formula gives 300 - 0 + 20000 / 26, about 1069, the number in the Pmax
    // note below. The range of 1100 leaves it just inside the plot.
    chart->add({ .title = "Best",
        .x = counting(1, 14400),
        .y = valuesOver(1, 14400, [](double t) { return 300 - 9 * std::log(t) + 20000 / (t + 25); }),
        .look = { .lineWeight = "medium" } });
    chart->add({ .title = "FTP",
        .y = PKVector(std::vector { 265.0 }),
        .color = blue,
        .look = { .lineStyle = "dot" } });
    chart->facet().yAxes()[0]->setRange(0, 1100);
    const auto note = [&](std::string_view position, std::string_view text, double value) {
        PKContent::make<PKAnnotationContent>(chart->facet(), position, text, grey, value, "WATTS");
    };
    // Five watts are one pixel on a plot 220 high, so these two labels would cover each other if
    // they were placed by value alone. The two after them have no value and belong to a corner.
    note("aboveright", "FTP - 265 W", 265);
    note("aboveright", "Set FTP - 260 W", 260);
    note("topright", "Pmax - 1,069 W", missingValue);
    note("topright", "FRC - 20.0 kJ", missingValue);
    return chart;
}

Sketch sketchLevels()
{
    auto chart = std::make_unique<SketchedChart>("NONE");
    chart->add({ "Time", "HHMMSS",
        PKVector(std::vector<std::string> {
            "Active Recovery", "Endurance", "Tempo", "Lactate Threshold", "VO2max", "Anaerobic Capacity" }),
        PKVector(std::vector<double> { 480, 482, 90, 686, 451, 33 }), "bar" });
    return chart;
}

Sketch sketchWeeks()
{
    auto chart = std::make_unique<SketchedChart>("WEEK");
    // Whole division turns the day into a week: 45900 / 7 is 6557.
    const PKVector weeks = counting(aDayIn2026 / 7, 13);
    chart->add({ "Bike", "HHMMSS", weeks, wave(13, 20000, 5000, 2, 6000), "stackedbar" });
    chart->add({ "Run", "HHMMSS", weeks, wave(13, 9000, 2000, 1, 3000), "stackedbar", green });
    chart->add({ "Swim", "HHMMSS", weeks, wave(13, 4000, 900, 3, 1000), "stackedbar", blue });
    return chart;
}

Sketch sketchScatter()
{
    auto chart = std::make_unique<SketchedChart>("RPM");
    chart->add({ .title = "Force",
        .yUnits = "N",
        .x = wave(900, 85, 15, 7, 20),
        .y = wave(900, 180, 60, 11, 90),
        .color = PKColor(),
        .look = dots,
        .colorsAxis = true });
    return chart;
}

Sketch sketchRidesBetweenRuns()
{
    auto chart = std::make_unique<SketchedChart>("DATE");
    const PKVector days = counting(aDayIn2026, 40);
    // Power exists on days 0, 3, 6 and so on, each with gaps beside it, so the line has no
    // neighbours to connect.
    const PKVector power
        = valuesOver(0, 40, [](double day) { return int(day) % 3 ? missingValue : 250 * noiseAt(day); });
    chart->add({ "20 min", "WATTS", days, power, "line", red, { .lineWeight = "thick" } });
    chart->add({ "Fatigue", "TSSPERDAY", days, wave(40, 70, 30, 5, 40), "bar", grey });
    chart->add({ "Fitness", "TSSPERDAY", days, wave(40, 60, 15, 9, 20), "bar", blue });
    chart->add({ "Form", "TSSPERDAY", days, wave(40, 0, 30, 2, 40), "bar", green });
    return chart;
}

// Gallery splits the list by position: the first three go to the workout sheets, the rest to the
// athlete sheets. A new entry has to go on the right side of that border.
const std::pair<const char*, Sketch (*)()> sketches[] = {
    { "ride", [] { return sketchRide(false); } },
    { "lanes", [] { return sketchRide(true); } },
    { "laps", sketchLaps },
    { "fitness", sketchFitness },
    { "curve", sketchPowerCurve },
    { "levels", sketchLevels },
    { "weeks", sketchWeeks },
    { "scatter", sketchScatter },
    { "rides", sketchRidesBetweenRuns },
};

// As the widget does it, for the first series of each facet
void pointAt(SketchedChart& chart, double share)
{
    for (const PKFacetContent* facet : chart.graph.facets()) {
        const auto plots = facet->plots();
        // share runs from 0 for the first sample to 1 for the last: 0.5 of 7201 samples is index
        // 3600.
        const auto index = uint32_t(share * (plots[0]->samples()->x.count() - 1));
        plots[0]->xAxis()->setCursorValue(plots[0]->valueAt(index)->x);
        plots[0]->yAxis()->setCursorValue(plots[0]->valueAt(index)->y);
        // The same index serves the other plots; one with fewer samples, such as the FTP level of
        // the power curve, may have no value there, and its legend item is then left alone.
        for (const PKPlotContent* plot : plots) {
            if (const auto value = plot->valueAt(index))
                plot->legendItem()->setValue(value->y);
        }
    }
}

// Where the letters of each text lie.
class TextPlaces : public RecordingDrawingContext {
public:
    using RecordingDrawingContext::RecordingDrawingContext;
    // drawText is not told the alignment or the wrapping, so the last ones set are kept for it.
    void setHorizontalTextAlignment(HorizontalAlignment alignment) override { _alignment = alignment; }
    void setTextWrap(TextWrap wrap) override { _shortens = wrap == TextWrap::Ellipsis; }
    void drawText(const PKRect& rect, std::string_view text, float angle) override
    {
        // rect counts from the origin of the content that draws; adding it makes the texts of
        // different contents comparable.
        PKRect place({ origin.x + rect.x, origin.y + rect.y }, rect.size());
        // The width that the letters leave over. A text of 40 in a centred rectangle of 100 leaves
        // 60, so its place moves by 30 and shrinks to 40. Turned text keeps the whole rectangle,
        // and level text that is too wide is a failure unless it may end in an ellipsis.
        const float spare = place.width - textExtent(font(), TextWrap::SingleLine, unlimitedSize, text).width;
        if (angle == 0 && spare > 0) {
            place.x += _alignment == HorizontalAlignment::Left ? 0
                : _alignment == HorizontalAlignment::Right     ? spare
                                                               : spare / 2;
            place.width -= spare;
        }
        EXPECT_TRUE(angle != 0 || spare >= 0 || _shortens) << text << " is cut";
        places.emplace_back(text, place);
    }
    std::vector<std::pair<std::string, PKRect>> places;

private:
    HorizontalAlignment _alignment = HorizontalAlignment::Left;
    bool _shortens = false;
};

void expectLabelsApart(SketchedChart& chart)
{
    const PKRect all = chart.graph.frame();
    TextPlaces drawn(all);
    chart.graph.draw(drawn);
    for (auto text = drawn.places.begin(); text != drawn.places.end(); ++text) {
        const PKRect place = text->second;
        EXPECT_TRUE(
            place.x >= 0 && place.y >= 0 && place.right() <= all.width && place.bottom() <= all.height)
            << text->first << " is outside";
        // Comparing with the earlier texts alone takes each pair once. intersectWith runs on a
        // copy, so place stays whole for the next pair.
        for (auto other = drawn.places.begin(); other != text; ++other)
            EXPECT_FALSE(PKRect(place).intersectWith(other->second))
                << text->first << " touches " << other->first;
    }
}

void checkLabelsAtAllSizes()
{
    for (const auto& [name, sketch] : sketches) {
        const Sketch chart = sketch();
        // From 400 by 210 up to 1313 by 727. One chart goes through all the sizes, so whatever a
        // layout leaves behind can disturb the next. Every fourth step has the larger font, and
        // the cursor goes from the first sample to the middle to the last.
        for (int step = 0; step < 12; ++step) {
            const PKSize size { 400.0f + 83 * float(step), 210.0f + 47 * float(step) };
            SCOPED_TRACE(formatString("%s at %g", name, size.width));
            chart->graph.setFontRecursive(
                PKApp::current()->font(step % 4 == 3 ? 140 : 100, false, false, false));
            chart->layout(size);
            pointAt(*chart, step % 3 * 0.5);
            expectLabelsApart(*chart);
        }
    }
}

void writeSheet(const std::string& name, PKSize size, double scale,
    std::span<const std::pair<const char*, Sketch (*)()>> shown)
{
    writeGalleryPicture(name, [&] {
        std::vector<QImage> images;
        int height = 0;
        for (const auto& [title, sketch] : shown) {
            const Sketch chart = sketch();
            chart->layout(size);
            pointAt(*chart, 0.4);
            images.push_back(chart->paint(scale));
            // Qt would draw an image with a ratio of 2 at half its size. With 1 it takes its full
            // pixels, which are what height() counts.
            images.back().setDevicePixelRatio(1);
            height += images.back().height();
        }
        QPixmap sheet(images[0].width(), height);
        QPainter painter(&sheet);
        int y = 0;
        for (const QImage& image : images)
            painter.drawImage(0, std::exchange(y, y + image.height()), image);
        return sheet;
    });
}

} // namespace

TEST(ChartLooks, NoLabelTouchesAnotherOrTheEdge)
{
    checkLabelsAtAllSizes();
}

TEST(ChartLooks, NorDoesOneInGerman)
{
    // If inPlace declines the locale, the test passes without having checked a label.
    if (inPlace("de_DE.UTF-8"))
        checkLabelsAtAllSizes();
}

TEST(ChartLooks, LinesAndBarsFillWholePixelsOfTheDeviceAndTheGridMeetsItsTicks)
{
    for (const int scale : { 1, 2 }) {
        const Sketch chart = sketchWeeks();
        chart->layout({ 777, 333 });
        const QImage image = chart->paint(scale);
        const PKRect plots = chart->facet().plotRect();
        std::set<QRgb> colors;
        // Seven pixels to the left and four below take in the axes and ticks. An edge off the
        // pixel grid would be blended and add a seventh colour.
        for (int y = int(plots.y) * scale; y < int(plots.bottom() + 4) * scale; ++y) {
            for (int x = int(plots.x - 7) * scale; x < int(plots.right()) * scale; ++x)
                colors.insert(image.pixel(x, y));
        }
        EXPECT_EQ(colors.size(), 6u) << "ground, axes, grid and three sports at " << scale;

        const QRgb ground = image.pixel(0, 0);
        // A tick covers as many rows as the scale: at 2, row and row + 1 are coloured, while row -
        // 1 and row + 2 must be ground.
        const int row = int(plots.y + chart->facet().yAxes()[0]->ticks()[1]->markPosition()) * scale;
        for (int x = int(plots.x - 6) * scale; x < int(plots.x) * scale; ++x) {
            for (int y = row - 1; y <= row + scale; ++y)
                EXPECT_EQ(image.pixel(x, y) != ground, y >= row && y < row + scale) << x << " " << y;
        }
    }
}

TEST(ChartLooks, TheCursorsLabelCanBeReadOnAnyAxis)
{
    // The second number is the brightness of the text: 1 on the dark axes, 0 from the middle grey
    // up. The axis colour has an opacity of 0.35, yet the label must be filled fully, or the plot
    // would shine through.
    const std::pair<const char*, float> cases[]
        = { { "#000000", 1 }, { "#202090", 1 }, { "#808080", 0 }, { "#E6CE3F", 0 }, { "#FFFFFF", 0 } };
    for (const auto& [axisColor, textValue] : cases) {
        const Sketch chart = sketchScatter();
        PKYAxisGraphContent& axis = *chart->facet().yAxes()[0];
        axis.setColor(PKColor::fromHex(axisColor, 0.35f));
        chart->layout({ 600, 400 });
        axis.setCursorValue(200);
        RecordingDrawingContext drawn(chart->graph.frame());
        axis.cursorLabel()->draw(drawn);
        EXPECT_EQ(drawn.textColor.value(), textValue) << axisColor;
        EXPECT_EQ(drawn.fillColor.alpha(), 1);
    }
}

TEST(ChartLooks, RepaintingInStripsOrOnlyTheAxesLeavesNoTrace)
{
    for (const auto& [name, sketch] : sketches) {
        const Sketch chart = sketch();
        chart->layout({ 500, 260 });
        pointAt(*chart, 0);
        QImage image = chart->paint(2);
        pointAt(*chart, 1);
        // The image still shows the cursor at the first sample. Axes and legend are all that is
        // painted anew, so a cursor label that reached beyond its displayRect would remain and
        // differ from the whole picture.
        for (const PKFacetContent* facet : chart->graph.facets()) {
            for (const PKContent* part :
                std::initializer_list<PKContent*> { facet->xAxis(), facet->yAxes()[0], facet->legend() })
                chart->repaint(image, part->convertRectToAncestor(nullptr, part->displayRect()));
        }
        const QImage whole = chart->paint(2);
        EXPECT_TRUE(image == whole) << name;

        // The strips overrun the edge, the last one from 483 to 506. A part that was painted over
        // its old self without clearing the ground, or placed by the strip instead of the chart,
        // would change the image.
        for (float x = 0; x < 500; x += 23)
            chart->repaint(image, { x, 0, 23, chart->graph.frame().height });
        for (float y = 0; y < 260; y += 11)
            chart->repaint(image, { 0, y, 500, 11 });
        EXPECT_TRUE(image == whole) << name << " in strips";
    }
}

TEST(ChartLooks, Gallery)
{
    const std::span all(sketches);
    writeSheet("chart-contents-workout", { 900, 400 }, 1, all.first(3));
    writeSheet("chart-contents-athlete", { 900, 330 }, 1, all.subspan(3));
    writeSheet("chart-contents-tiles-workout@2x", { 480, 210 }, 2, all.first(3));
    writeSheet("chart-contents-tiles-athlete@2x", { 480, 210 }, 2, all.subspan(3));
}
