/*
 * Checks single rules of the chart's contents by numbers: which ticks an axis names, where lines
 * bend, which bar covers which, what sample a cursor finds, and how facets, notes and the legend
 * share the room. Many tests walk a table whose rows each build a fresh chart and compare the
 * outcome with a short text or an index. Helpers turn ticks, corners and dots into such texts.
 * placeOnSquare sets the axes by hand so that pixels equal values; other tests go through
 * chart.layout, and frames, ticks and bars have to be read after it.
 */
#include "charts/contents/axes/ticks.h"
#include "charts/contents/PKAnnotationContent.h"
#include "charts/contents/plots/PKBarPlotContent.h"
#include "core/app/PKApp.h"
#include "core/text/text.h"
#include "support/RecordingDrawing.h"
#include "support/SketchedChart.h"
#include "workout/document/PKWorkoutDocument.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

namespace {

constexpr double none = missingValue;

PKVector numbers(std::vector<double> values)
{
    return PKVector(std::move(values));
}

std::string labelsOf(const PKAxisGraphContent& axis)
{
    std::vector<std::string> labels;
    for (const PKTickContent* tick : axis.ticks())
        labels.push_back(tick->title());
    return joinStrings(" ", labels);
}

// Both axes run from 0 to 100 on 101 pixels: a value is its pixel, upside down in y.
PKPlotContent& placeOnSquare(SketchedChart& chart, const SketchedChart::Series& series)
{
    // Range and frame of both axes have to be there before the plot's layout, which converts
    // values with them. The layout of the whole chart is left out, since it would choose frames of
    // its own.
    PKPlotContent& plot = chart.add(series);
    for (PKAxisGraphContent* axis :
        std::initializer_list<PKAxisGraphContent*> { plot.xAxis(), plot.yAxis() }) {
        axis->setRange(0, 100);
        axis->setFrame({ 0, 0, 101, 101 });
    }
    plot.setFrame({ 0, 0, 101, 101 });
    plot.layout();
    return plot;
}

// Turns y back, so pixel 70 reads as 30, and writes a break of the line as "|". The cast throws if
// the plot is of another kind.
std::string cornersOf(const PKPlotContent& plot)
{
    std::vector<std::string> corners;
    for (const PKPoint point : dynamic_cast<const PKLinePlotContent&>(plot).points())
        corners.push_back(point == noPoint ? "|" : formatString("%g,%g", point.x, 100 - point.y));
    return joinStrings(" ", corners);
}

// A circle is centred in its pixel, so half a pixel is taken off: one drawn at 10.5, 95.5 is the
// value 10, 5. Lines and other symbols leave no entry, so the text tells of circles alone.
std::string dotsOf(PKPlotContent& plot)
{
    struct Dots : RecordingDrawingContext {
        using RecordingDrawingContext::RecordingDrawingContext;
        void fillCircle(float x, float y, float) override
        {
            places.push_back(formatString("%g,%g", x - 0.5f, 100 - (y - 0.5f)));
        }
        std::vector<std::string> places;
    } drawn(plot.frame());
    plot.draw(drawn);
    return joinStrings(" ", drawn.places);
}

const std::vector<PKRect>& barsOf(const PKPlotContent& plot)
{
    return dynamic_cast<const PKBarPlotContent&>(plot).bars();
}

// Any name but "first" is the second lap: 600 to 900 and 1800 to 2220. Their lengths differ, so a
// common scale can be told from a common width.
class TwoLaps : public PKWorkoutDocument {
    std::shared_ptr<PKRangeItemBase> findRange(std::string_view name) const override
    {
        auto lap = std::make_shared<PKWorkoutRangeItem>();
        lap->setStart(name == "first" ? 600 : 1800);
        lap->setLength(name == "first" ? 300 : 420);
        return lap;
    }
};

} // namespace

TEST(ChartAxes, YTicksStandOnRoundValues)
{
    // Paces are in minutes, so 98 / 60.0 is 1:38 and the first round label 1:40. The axes of 50
    // pixels name two values: 13 and 97 are the very ends, and 18:30:00, which is 66600 seconds,
    // is a round time below 67463. At 40 there is none. Limits that are missing, not a number or
    // as wide as a double have to give no ticks at all.
    const struct {
        const char* units;
        double minimum, maximum;
        float height;
        const char* labels;
    } cases[] = {
        { "TSSPERDAY", -11.905, 14.286, 400, "-10 -5 0 5 10" },
        { "PACE100M", 98 / 60.0, 121 / 60.0, 400, "1:40 1:45 1:50 1:55 2:00" },
        { "WATTS", 0, 200, 100, "0 100 200" },
        { "WATTS", 110, 290, 100, "150 200 250" }, // hundreds would leave one
        { "WATTS", 13, 97, 50, "13 97" },
        { "HHMMSS", 0, 67463.328, 50, "0:00:00 18:30:00" },
        { "WATTS", 0, 200, 40, "" },
        { "WATTSKG", 0.1, 0.3, 400, "0.1 0.2 0.3" },
        { "HHMMSS", 0, 686, 400, "0:00:00 0:02:00 0:04:00 0:06:00 0:08:00 0:10:00" },
        { "HHMMSS", 0, 300 * 3600, 100, "0:00:00 100:00:00 200:00:00 300:00:00" },
        { "BALANCE", 0.45, 0.55, 100, "55/45 50/50 45/55" },
        { "NONE", 0, 3e-7, 400, "0 0.0000001 0.0000002 0.0000003" },
        { "NONE", -DBL_MAX, none, 400, "" },
        { "NONE", 0, NAN, 400, "" },
    };
    for (const auto& [key, minimum, maximum, height, labels] : cases) {
        const PKUnits& units = PKApp::current()->unitsByName(key);
        std::vector<std::string> texts;
        for (const double value : yTickValues(units, minimum, maximum, height, 15))
            texts.push_back(tickText(units, value));
        EXPECT_EQ(joinStrings(" ", texts), labels) << key << " to " << maximum;
    }
}

TEST(ChartAxes, XTicksSuitTheirUnitsAndTheWidth)
{
    // The width decides how fine the steps are: from 3.004 to 4.003 km they are tenths on 400
    // pixels and halves on 120. A logarithmic axis from 0 begins at 1, as zero has no logarithm,
    // and an inverted one lists its labels from the highest down. Too little width, or a range up
    // to 1e300, gives no ticks.
    const struct {
        const char* units;
        double minimum, maximum;
        float width;
        bool logarithmic, inverted;
        const char* labels;
    } cases[] = {
        { "HHMMSS", 0, 3600, 700, false, false, "0:00:00 0:10:00 0:20:00 0:30:00 0:40:00 0:50:00 1:00:00" },
        { "HHMMSS", 0, 3600, 70, false, false, "" },
        { "HHMMSS", 60, 3500, 250, false, false, "0:15:00 0:30:00 0:45:00" }, // half hours would leave one
        { "KM", 0, 5, 1000, false, false, "0 1 2 3 4 5" },
        { "KM", 0, 1e300, 1000, false, false, "" },
        { "KM", 3.004, 4.003, 400, false, false, "3.1 3.2 3.3 3.4 3.5 3.6 3.7 3.8 3.9 4" },
        { "KM", 3.004, 4.003, 120, false, false, "3.5 4" },
        { "KM", 0.002, 0.198, 150, false, false, "0.05 0.1 0.15" },
        { "KM", 0.002, 0.198, 100, false, false, "0.1" },
        { "KM", 3.31, 3.39, 400, false, false, "3.31 3.32 3.33 3.34 3.35 3.36 3.37 3.38 3.39" },
        { "MI", 0, 1000, 600, true, false, "1 10 100 1,000" },
        { "MI", 0.5, 1000, 600, true, true, "1,000 100 10 1" },
        { "HMSSHORT", 1, 7200, 400, true, false, "1s 5s 20s 1m 5m 20m 1h" },
        { "HMSSHORT", 0.2, 2, 900, true, false, "1s 1.25s 1.5s 1.75s 2s" },
    };
    for (const auto& [units, minimum, maximum, width, logarithmic, inverted, labels] : cases) {
        PKContent parent;
        auto& axis = PKContent::make<PKXAxisGraphContent>(parent, PKApp::current()->unitsByName(units));
        axis.setRange(minimum, maximum);
        axis.setLogarithmic(logarithmic);
        axis.setInverted(inverted);
        axis.setFrame({ 0, 0, width, 20 });
        axis.layout();
        EXPECT_EQ(labelsOf(axis), labels) << units << " to " << maximum;
        // To a pixel and back, divided by the maximum so that one tolerance serves 0.198 as well
        // as 1e300.
        EXPECT_NEAR(axis.pixelToValue(axis.valueToPixel(maximum)) / maximum, 1, 1e-5);
    }
}

TEST(ChartAxes, ANarrowAxisOfNinetyDaysNamesTwoWhicheverDayItBeginsOn)
{
    // Eighteen starts, a week apart over four months, put the beginnings of the months at
    // different places on the axis. First and last sample are 89 apart, which makes ninety days
    // with both ends.
    for (int first = 45900; first < 46020; first += 7) {
        SketchedChart chart("DATE");
        chart.add({ .x = numbers({ double(first), first + 89.0 }), .y = numbers({ 0, 400 }) });
        chart.layout({ 290, 210 });
        const auto isNamed = [](const PKTickContent* tick) { return !tick->title().empty(); };
        EXPECT_GE(std::ranges::count_if(chart.xAxis().ticks(), isNamed), 2) << first;
        chart.layout({ 160, 210 }); // between the y axes of a tile on a small screen, one at least
        EXPECT_GE(std::ranges::count_if(chart.xAxis().ticks(), isNamed), 1) << first;
    }
}

TEST(ChartAxes, EveryLevelIsNamedAndItsBarStaysWhole)
{
    const std::vector<std::string> levels
        = { "Active Recovery", "Endurance", "Tempo", "Lactate Threshold", "VO2max", "Anaerobic Capacity" };
    SketchedChart chart("NONE");
    chart.definition.rangeMode = RangeMode::Highlight;
    const auto& plot
        = chart.add({ "Time", "HHMMSS", PKVector(levels), numbers({ 480, 482, 0, 686, 451, 33 }), "bar" });
    // The zoom is taken before the first layout and given back at the wide widths, with a default
    // one in between. Neither the change of zoom nor the narrow layout may drop a name or a bar.
    const PKZoomLevel everything = currentZoomLevel(chart.graph);
    for (const float width : { 1000.0f, 300.0f, 1000.0f }) {
        chart.layout({ width, 400 }, nullptr, width == 300 ? PKZoomLevel() : everything);
        EXPECT_EQ(labelsOf(chart.xAxis()), joinStrings(" ", levels));
        // Levels lie at 0, 1, 2 and so on. An axis that began at 0 would cut the first bar in
        // half.
        EXPECT_EQ(chart.xAxis().minimum(), -0.5);
        // Six levels but five bars: Tempo has 0 and draws none, though its name stays.
        ASSERT_EQ(barsOf(plot).size(), 5u);
        EXPECT_NEAR(barsOf(plot).front().width, barsOf(plot)[1].width, 1);
    }
}

TEST(ChartAxes, LevelsThatDoNotFitTheirBarsAreNamedInTwoRows)
{
    SketchedChart chart("NONE");
    chart.add({ "Time", "HHMMSS",
        PKVector(std::vector<std::string> {
            "Zone 1", "Zone 2", "Zone 3", "Zone 4", "Zone 5a", "Zone 5b", "Zone 5c" }),
        numbers({ 1, 2, 3, 4, 5, 6, 7 }), "bar" });
    std::set<size_t> rowCounts;
    // Rows are counted by the distinct heights of the labels. Over the twelve widths both one and
    // two have to occur and nothing else, so the test also fails if the names fit in one row
    // throughout.
    for (float width = 360; width < 600; width += 20) {
        chart.layout({ width, 300 });
        std::set<float> rows;
        for (const PKTickContent* tick : chart.xAxis().ticks()) {
            rows.insert(tick->labelRect().y);
            EXPECT_GE(tick->labelRect().width, labelWidth(*tick->font(), tick->title())) << tick->title();
            EXPECT_LT(chart.xAxis().frame().y + tick->frame().bottom(), 300);
        }
        chart.xAxis().setCursorValue(1);
        // The cursor's label takes the row of the tick whose name it repeats, here the second
        // level.
        EXPECT_EQ(chart.xAxis().cursorLabel()->labelRect().y, chart.xAxis().ticks().at(1)->labelRect().y);
        rowCounts.insert(rows.size());
        EXPECT_EQ(chart.graph.facets().front()->frame().height, 300) << width; // or it would scroll
    }
    EXPECT_EQ(rowCounts, (std::set<size_t> { 1, 2 }));
}

TEST(ChartAxes, TheCursorTellsFourDigitsOfANumberButAWholeMoment)
{
    // 1212.25 seconds are 20 minutes and 12.25 seconds, told in full; 0.8123456 ends after four
    // digits.
    const std::tuple<const char*, double, const char*> cases[]
        = { { "NONE", 0.8123456, "0.8123" }, { "HHMMSS", 1212.25, "0:20:12.25" } };
    for (const auto& [units, x, told] : cases) {
        SketchedChart chart(units);
        chart.add({ .x = numbers({ 0, 2000 }), .y = numbers({ 1, 2 }) });
        chart.layout({ 600, 300 });
        chart.xAxis().setCursorValue(x);
        EXPECT_EQ(chart.xAxis().cursorLabel()->title(), told);
    }
}

TEST(ChartPlots, LinesBreakStepAndAreCutAtTheEdge)
{
    // A missing y breaks the line, a missing x is passed over. A value alone between gaps becomes
    // a stroke of one pixel, which goes left at the right edge: 100,7 99,7. From 50 to 150 the
    // line crosses 100 halfway, at x 10, and breaks there, while an area runs on along the edge.
    // Of five samples in one column the first, highest, lowest and last remain, so 70 goes. Over
    // HHMMSS a step rises at its start, as a value holds for the time before it; over KM it rises
    // at its end.
    const struct {
        const char *type, *xUnits;
        std::vector<double> x, y;
        const char* corners;
    } cases[] = {
        { "line", "KM", { 0, 10, 20, 30, 40 }, { 5, 6, none, 8, 9 }, "0,5 10,6 | 30,8 40,9" },
        { "line", "KM", { 0, none, 20, 30 }, { 5, 6, 5, 5 }, "0,5 30,5" },
        { "line", "KM", { 10, 20, 30, 40, 100 }, { 5, none, 6, none, 7 },
            "10,5 11,5 | 30,6 31,6 | 100,7 99,7" },
        { "line", "KM", { 0, 20, 40 }, { 50, 150, 50 }, "0,50 10,100 | 30,100 40,50" },
        { "area", "KM", { 0, 20, 40 }, { 50, 150, 50 }, "0,50 10,100 30,100 40,50" },
        { "line", "KM", { -30, -10, 10, 110, 120 }, { 9, 0, 20, 20, 9 }, "0,10 10,20 100,20" },
        { "line", "KM", { 80, 120, 60 }, { 10, 30, 60 }, "80,10 100,20 | 100,40 60,60" }, // it comes back
        { "line", "KM", { 7, 7.1, 7.2, 7.3, 7.4 }, { 50, 90, 10, 70, 40 }, "7,50 7,90 7,10 7,40" },
        { "line", "KM", {}, { 30 }, "0,30 100,30 |" },
        { "squareline", "HHMMSS", { 10, 20 }, { 40, 80 }, "10,40 10,80 20,80" },
        { "squareline", "KM", { 10, 20 }, { 40, 80 }, "10,40 20,40 20,80" },
        { "squareline", "DATE", { -500 }, { 40 }, "0,40 100,40" },
    };
    for (const auto& [type, xUnits, x, y, corners] : cases) {
        SketchedChart chart(xUnits);
        EXPECT_EQ(
            cornersOf(placeOnSquare(chart, { .x = numbers(x), .y = numbers(y), .type = type })), corners);
    }
}

TEST(ChartPlots, AValueBetweenTwoGapsIsADot)
{
    const PKVector names(std::vector<std::string> { "Bike", "Run", "Swim" });
    const PKLineLook noLine { .lineStyle = "none" }, squares { .symbol = "square" };
    // Over days, weeks, months and names a value with gaps beside it gets a dot; over time and
    // distance, and for areas, it does not. Where two values fall on one day, 5 and 7 merge to a
    // dot at 6, while 5 and 11 get none. A line of style "none" or with symbols of its own is left
    // without these dots too.
    const struct {
        const char *type, *xUnits;
        PKVector x;
        std::vector<double> y;
        const char* dots;
        PKLineLook look = {};
    } cases[] = {
        { "line", "DATE", numbers({ 10, 20, 30, 40, 50, 60 }), { 5, none, 6, 7, none, 8 }, "10,5 60,8" },
        { "line", "WEEK", numbers({ 10 }), { 5 }, "10,5" },
        { "line", "MONTH", numbers({ 10, 20 }), { none, 5 }, "20,5", { "dash", "thick" } },
        { "line", "DATE", numbers({ 10, 10, 20, 30, 30, 40 }), { 5, 7, none, 5, 11, none },
            "10,6" }, // two rides on a day
        { "line", "NONE", names, { 5, none, 7 }, "0,5 2,7" },
        { "squareline", "DATE", numbers({ 10, 20, 30 }), { 5, none, 6 }, "10,5" }, // the last one holds
        { "line", "DATE", numbers({ 0, 20, 40, 60 }), { 50, 150, none, 150 },
            "" }, // the line leaves the plot
        { "line", "DATE", numbers({ -10, -0.4, 20 }), { 5, 6, none }, "" }, // also at its side
        { "line", "HHMMSS", numbers({ 10, 20 }), { 5, none }, "" },
        { "line", "KM", numbers({ 10, 20 }), { 5, none }, "" },
        { "area", "DATE", numbers({ 10, 20 }), { 5, none }, "" },
        { "line", "DATE", numbers({ 10, 20 }), { 5, none }, "", noLine },
        { "line", "DATE", numbers({ 10, 20 }), { 5, none }, "", squares },
    };
    for (const auto& [type, xUnits, x, y, dots, look] : cases) {
        SketchedChart chart(xUnits);
        PKPlotContent& plot = placeOnSquare(chart, { .x = x, .y = numbers(y), .type = type, .look = look });
        EXPECT_EQ(dotsOf(plot), dots) << type << ' ' << xUnits << ' ' << y[0];
    }

    // A line enters the range from the ride before it.
    PKVector x = numbers({ 10, 20 }), y = numbers({ 5, none });
    x.setPreviousValue(-10);
    y.setPreviousValue(6);
    SketchedChart chart("DATE");
    EXPECT_EQ(dotsOf(placeOnSquare(chart, { .x = x, .y = y })), "");
}

TEST(ChartPlots, AHeightStandsOnTheGroundAndAFormHangsFromZero)
{
    // The area is 13 high on an axis from -20 to 20. At 7 it is filled for both units; at -17 the
    // colour is the same just for METERS, which is filled down to the bottom and not to zero.
    for (const auto& [units, reachesDown] : { std::pair { "METERS", true }, { "TSSPERDAY", false } }) {
        SketchedChart chart;
        const PKPlotContent& plot = chart.add(
            { .yUnits = units, .x = numbers({ 0, 60 }), .y = numbers({ 13, 13 }), .type = "area" });
        plot.yAxis()->setRange(-20, 20);
        chart.layout({ 400, 300 });
        const QImage image = chart.paint();
        const auto colorAt = [&](double value) {
            const PKRect frame = plot.frame();
            return image.pixel(
                int(frame.x + frame.width / 2), int(frame.y + plot.yAxis()->valueToPixel(value)));
        };
        EXPECT_EQ(colorAt(-17) == colorAt(7), reachesDown) << units;
    }
}

TEST(ChartPlots, ALongRecordingTakesAFewShapesForEachColumn)
{
    // 21600 samples fall on 101 columns. Four points for each, the first, highest, lowest and
    // last, make 404, and two bars for each make 202.
    const PKVector x = valuesOver(0, 21600, [](double i) { return i / 216; });
    const PKVector y = valuesOver(0, 21600, [](double i) { return 100 * noiseAt(i); });
    SketchedChart chart;
    EXPECT_LE(
        dynamic_cast<PKLinePlotContent&>(placeOnSquare(chart, { .x = x, .y = y })).points().size(), 404u);
    EXPECT_LE(barsOf(placeOnSquare(chart, { .x = x, .y = y, .type = "bar" })).size(), 202u);
}

TEST(ChartPlots, BarsStackAwayFromZeroAndTellTheirOwnValue)
{
    SketchedChart chart("WEEK");
    // In week 5 the run stands on the bike's 3 and reaches 5; in week 6 its -2 starts from zero
    // downwards, not from 3. minY and maxY are those of the stack, while valueAt tells the series'
    // own 2.
    const auto& lower = chart.add({ "Bike", "TSS", numbers({ 5, 6 }), numbers({ 3, 3 }), "stackedbar" });
    const auto& upper = chart.add({ "Run", "TSS", numbers({ 5, 6 }), numbers({ 2, -2 }), "stackedbar" });
    chart.layout({ 600, 400 });
    EXPECT_EQ(lower.minY(), 0);
    EXPECT_EQ(std::pair(upper.minY(), upper.maxY()), std::pair(-2.0, 5.0));
    EXPECT_EQ(upper.valueAt(0)->y, 2);
    EXPECT_EQ(barsOf(upper)[0].bottom(), barsOf(lower)[0].y);
    EXPECT_EQ(barsOf(upper)[1].y, barsOf(lower)[1].bottom());
}

TEST(ChartPlots, ABarHidesNoLowerOne)
{
    struct Bar {
        double height;
        const char* type = "bar";
        const char* yUnits = "TSS";
        bool isHidden = false;
    };
    // shown pairs a value with the index of the plot that is seen at it. With 9 in front of 5 the
    // shorter one is seen up to 5 and the front one above. Equal bars share: those in front show a
    // strip at the end away from zero, the last one has the rest. A hidden bar, a stacked one and
    // one whose axis has another zero do not cut into the front one.
    const struct {
        std::vector<Bar> bars; // from front to back
        std::vector<std::pair<double, size_t>> shown; // at a value of the first one's axis
    } cases[] = {
        { { { 9 }, { 5 } }, { { 1, 1 }, { 4, 1 }, { 6, 0 } } },
        { { { 5 }, { 9 } }, { { 1, 0 }, { 4, 0 }, { 6, 1 } } },
        { { { 9 }, { 3 }, { 5 } }, { { 1, 1 }, { 4, 2 }, { 8, 0 } } },
        { { { -9 }, { -5 }, { 2 } }, { { 1, 2 }, { -4, 1 }, { -6, 0 } } },
        { { { 5 }, { 5 } }, { { 4.97, 0 }, { 4, 1 }, { 1, 1 } } }, // the one in front is a strip
        { { { -5 }, { 5 }, { -5 }, { -5 } }, { { -4.97, 0 }, { -4.65, 2 }, { -4, 3 }, { 4, 1 } } },
        { { { 9 }, { 5, "bar", "TSS", true } }, { { 1, 0 }, { 4, 0 } } },
        { { { 9 }, { 5, "stackedbar" } }, { { 1, 0 }, { 4, 0 } } },
        { { { 9 }, { 5, "bar", "KM" } }, { { 1, 0 }, { 4, 0 }, { 8, 0 } } }, // whose zero lies elsewhere
    };
    for (const auto& [bars, shown] : cases) {
        SketchedChart chart("WEEK");
        std::vector<PKPlotContent*> plots;
        for (const Bar& bar : bars) {
            const PKColor color = PKColor::fromHSV(0.3f * float(plots.size()), 1, 1, 1);
            plots.push_back(&chart.add({ .title = formatString("%d", int(plots.size())),
                .yUnits = bar.yUnits,
                .x = numbers({ 5 }),
                .y = numbers({ bar.height }),
                .type = bar.type,
                .color = color }));
            // KM runs from -3 to 10 and the other axes from -10, so its zero lies at another
            // pixel.
            plots.back()->yAxis()->setRange(bar.yUnits == std::string("KM") ? -3 : -10, 10);
        }
        chart.layout({ 400, 300 });
        for (size_t i = 0; i < bars.size(); ++i) // as the mouse on a name does, without a layout
            plots[i]->setVisible(!bars[i].isHidden);
        const QImage image = chart.paint();
        const PKRect frame = plots[0]->frame();
        for (const auto& [value, plot] : shown) {
            const QRgb pixel = image.pixel(
                int(frame.x + frame.width / 2), int(frame.y + plots[0]->yAxis()->valueToPixel(value)));
            const PKColor& color = plots[plot]->color();
            EXPECT_EQ(pixel, QColor::fromRgbF(color.red(), color.green(), color.blue()).rgb())
                << bars[0].height << " at " << value;
        }
    }
}

TEST(ChartPlots, OfManyBarsEachShowsWhatLowerOnesLeave)
{
    std::mt19937 random(1);
    for (int round = 0; round < 20; ++round) {
        SketchedChart chart("WEEK");
        std::vector<PKPlotContent*> plots;
        const unsigned count = 1 + random() % 30;
        for (unsigned i = 0; i < count; ++i) {
            // Fifteen heights from -7 to 7 among up to thirty bars make ties likely, and 0 is one
            // of them.
            const auto fewHeights = [&](double) { return double(random() % 15) - 7; };
            plots.push_back(&chart.add({ .title = formatString("%d", int(i)),
                .yUnits = "TSS",
                .x = valuesOver(0, 6, [](double week) { return week; }),
                .y = valuesOver(0, 6, fewHeights),
                .type = "bar",
                .color = PKColor::fromHSV(float(i) / float(count), 1, 1, 1) }));
        }
        chart.layout({ 400, 300 });
        for (PKPlotContent* plot : plots)
            plot->setVisible(random() % 5);
        const QImage image = chart.paint();

        const PKRect area = plots[0]->frame();
        for (float x = 0; x < area.width; x += 7) {
            for (float y = 0; y < area.height; ++y) {
                // The lowest that reach this pixel, from front to back
                std::vector<std::pair<const PKPlotContent*, PKRect>> lowest;
                // Works out anew what should be seen: of the visible bars over this pixel, those
                // of the least height remain. A lower one clears the list, an equal one joins it
                // at the back.
                for (const PKPlotContent* plot : plots) {
                    for (const PKRect& bar : barsOf(*plot)) {
                        if (!plot->isVisible() || !bar.contains({ x, y }))
                            continue;
                        if (!lowest.empty() && bar.height < lowest[0].second.height)
                            lowest.clear();
                        if (lowest.empty() || bar.height == lowest[0].second.height)
                            lowest.emplace_back(plot, bar);
                    }
                }
                if (lowest.empty())
                    continue;
                const PKRect bar = lowest[0].second;
                // Strips are counted from the end away from zero, which is the top of a standing
                // bar and the bottom of a hanging one.
                const bool isUpright = bar.y < plots[0]->yAxis()->valueToPixel(0) - 1;
                // A strip is three pixels high. Of three equal bars the front one has rows 0 to 2,
                // the second 3 to 5, and min gives the last one whatever is left.
                const auto strip = size_t(isUpright ? y - bar.y : bar.bottom() - 1 - y) / 3;
                const PKColor& color = lowest[std::min(strip, lowest.size() - 1)].first->color();
                ASSERT_EQ(image.pixel(int(area.x + x), int(area.y + y)),
                    QColor::fromRgbF(color.red(), color.green(), color.blue()).rgb())
                    << x << ' ' << y << " in round " << round;
            }
        }
    }
}

TEST(ChartPlots, ALineLiesOverWhateverIsFilled)
{
    const PKVector weeks = numbers({ 1, 2, 3 }), level = numbers({ 5 }), levels = numbers({ 5, 5, 5 });
    const PKColor red(1, 0, 0, 1), blue(0, 0, 1, 1);
    const PKLineLook onlyDots { .lineStyle = "none", .symbol = "square" };
    // Both series lie at 5, so the pixel in the middle week belongs to the one on top. Between two
    // lines, or two filled ones, that is the first; a line, a level or symbols alone go over a
    // filled one even when they come second.
    const struct {
        SketchedChart::Series first, second;
        bool showsFirst;
    } cases[] = {
        { { .x = weeks, .type = "bar" }, { .x = weeks, .type = "line" }, false },
        { { .x = weeks, .type = "stackedbar" }, { .x = weeks, .type = "squareline" }, false },
        { { .x = weeks, .type = "area" }, { .x = weeks, .type = "line" }, false },
        { { .x = weeks, .type = "area" }, { .type = "area" }, false }, // a level is a line
        { { .x = weeks, .type = "bar" }, { .x = weeks, .type = "area", .look = onlyDots }, false },
        { { .x = weeks, .type = "line" }, { .x = weeks, .type = "line" }, true },
        { { .x = weeks, .type = "line" }, { .x = weeks, .type = "bar" }, true },
        { { .x = weeks, .type = "area" }, { .x = weeks, .type = "bar" }, true },
        { { .x = weeks, .type = "bar" }, { .x = weeks, .type = "area" }, true },
    };
    // Copies, since values and colours are filled in here. An empty x means a level, which gets
    // one value instead of three.
    for (auto [first, second, showsFirst] : cases) {
        SketchedChart chart("WEEK");
        for (auto* series : { &first, &second }) {
            series->y = series->x.isEmpty() ? level : levels;
            series->color = series == &first ? red : blue;
        }
        const PKPlotContent& plot = chart.add(first);
        chart.add(second);
        plot.yAxis()->setRange(0, 10);
        chart.layout({ 400, 300 });
        const PKPoint place = plot.pointForIndex(1);
        const QRgb pixel = chart.paint().pixel(
            int(plot.frame().x + std::round(place.x)), int(plot.frame().y + std::round(place.y)));
        EXPECT_EQ(pixel, (showsFirst ? QColor(Qt::red) : QColor(Qt::blue)).rgb())
            << first.type << " before " << second.type;
    }
}

TEST(ChartPlots, TheCursorFindsItsSample)
{
    SketchedChart chart;
    auto& line
        = placeOnSquare(chart, { .x = numbers({ 1210, 1220, none, 1260 }), .y = numbers({ 1, 2, 3, 4 }) });
    // The offset moves 1210, 1220 and 1260 to pixels 10, 20 and 60, so 45 is nearest to the last;
    // index 2 has no x to be found by. indexForValues still takes the unshifted 1224, and refuses
    // 1261, which is beyond the end, and a value in other units.
    line.setOffset({ -1200, 0 });
    EXPECT_EQ(line.nearestIndex({ 45, 0 }, false, 0).index, 3u);
    EXPECT_EQ(line.pointForIndex(1), PKPoint(20, 98));
    EXPECT_EQ(line.indexForValues({ 1224, "HHMMSS", none, "" }), 1u);
    EXPECT_EQ(line.indexForValues({ 1261, "HHMMSS", none, "" }), noIndex);
    EXPECT_EQ(line.indexForValues({ 1224, "KM", none, "" }), noIndex);

    // x goes back and forth here, so both directions count: from 49, 16 to the third point at 52,
    // 20 it is 3 and 4, a distance of 5. For 45 seconds and 20 W the first point, at 50 and 10, is
    // the nearer one.
    auto& dots = placeOnSquare(chart, { .x = numbers({ 50, 10, 52 }), .y = numbers({ 10, 90, 80 }) });
    ASSERT_TRUE(dots.isUnsorted());
    EXPECT_EQ(dots.nearestIndex({ 49, 16 }, true).distance, 5);
    EXPECT_EQ(dots.indexForValues({ 45, "HHMMSS", 20, "WATTS" }), 0u);
    EXPECT_EQ(dots.indexForX(52, "HHMMSS"), 2u);

    // A and B lie at 0 and 1, so 1.25 is 0.25 from B. Being far away is no reason to find nothing:
    // at 90 B is still the nearest.
    auto& named = placeOnSquare(
        chart, { .x = PKVector(std::vector<std::string> { "A", "B" }), .y = numbers({ 1, 2 }) });
    EXPECT_NEAR(named.nearestIndex({ 1.25f, 0 }, false).distance, 0.25, 1e-6);
    EXPECT_EQ(named.nearestIndex({ 90, 0 }, false).index, 1u);
}

TEST(ChartPlots, BetweenItsSamplesASteppedLineTellsTheStepThatIsDrawn)
{
    // Over days a value holds from its sample until the next, and the last one runs on; over time
    // it holds from the sample before until its own. So 49 still finds sample 0 on DATE, whereas
    // 11 already finds 1 on HHMMSS. Nothing is found before the first on DATE or after the last on
    // HHMMSS.
    const struct {
        const char* xUnits;
        double x;
        uint32_t sample;
    } cases[] = { { "DATE", 5, noIndex }, { "DATE", 10, 0 }, { "DATE", 49, 0 }, { "DATE", 50, 1 },
        { "DATE", 90, 1 }, { "HHMMSS", 10, 0 }, { "HHMMSS", 11, 1 }, { "HHMMSS", 90, noIndex } };
    for (const auto& [xUnits, x, sample] : cases) {
        SketchedChart chart(xUnits);
        const auto& steps
            = chart.add({ .x = numbers({ 10, 50 }), .y = numbers({ 242, 249 }), .type = "squareline" });
        EXPECT_EQ(steps.indexForX(x, xUnits), sample) << xUnits << ' ' << x;
    }
}

TEST(ChartPlots, TellNothingWhereTheyShowNothing)
{
    const PKLineLook dots { .lineStyle = "none", .symbol = "circle" };
    // A sample on a DATE axis stands for its whole day, so 12 answers until just before 13.
    // Between connected samples that lie farther apart the nearest answers: 12.9 finds 14. Dots
    // without a line leave the gaps silent: those of day 10 answer at 10.1 but not at 11. Bars do
    // the same, and one at 0 on an axis of names answers at 0.5 and not at 1.
    const struct {
        const char *type, *xUnits;
        std::vector<double> x;
        double cursor;
        uint32_t sample;
        PKLineLook look = {};
    } cases[] = {
        { "line", "DATE", { 10, 11, 12 }, 10.75, 0 }, // a workout at 18:00
        { "line", "DATE", { 10, 11, 12 }, 12.75, 2 },
        { "line", "DATE", { 10, 11, 12 }, 13, noIndex },
        { "line", "DATE", { 10, 14 }, 12.9, 1 }, // the line runs on
        { "line", "DATE", { 10.3, 10.8, 14 }, 11, noIndex, dots },
        { "line", "DATE", { 10.3, 10.8, 14 }, 10.1, 0, dots },
        { "bar", "WEEK", { 5, 7 }, 6, noIndex },
        { "bar", "WEEK", { 5, 7 }, 7 - 1e-13, 1 }, // the trace of an offset
        { "line", "MONTH", { 5, 7 }, 6, noIndex },
        { "line", "HMSSHORT", { 1, 60, 3600 }, 7200, noIndex },
        { "line", "HMSSHORT", { 1, 60, 3600 }, 50, 1 },
        { "bar", "NONE", { 0, 4 }, 0.5, 0 },
        { "bar", "NONE", { 0, 4 }, 1, noIndex },
    };
    for (const auto& [type, xUnits, x, cursor, sample, look] : cases) {
        SketchedChart chart(xUnits);
        const auto& plot = chart.add(
            { .x = numbers(x), .y = numbers(std::vector<double>(x.size(), 7)), .type = type, .look = look });
        EXPECT_EQ(plot.indexForX(cursor, xUnits), sample) << type << ' ' << xUnits << ' ' << cursor;
    }

    // Of two workouts on a day the nearer was a run, and has no power.
    SketchedChart days("DATE");
    const auto& power = days.add({ .x = numbers({ 10.3, 10.7 }), .y = numbers({ 200, none }), .look = dots });
    EXPECT_EQ(power.indexForX(10.7, "DATE"), 0u);

    // In a lap the first sample stands for the time since the last one of the lap before.
    PKVector seconds = numbers({ 604, 605 });
    // With 600 as the previous value the first sample covers what follows 600 up to 604: 601 finds
    // it, while 600 itself is part of the lap before.
    seconds.setPreviousValue(600);
    SketchedChart lap;
    for (const char* type : { "line", "squareline" }) {
        const auto& plot = lap.add({ .x = seconds, .y = numbers({ 1, 2 }), .type = type });
        EXPECT_EQ(plot.indexForX(601, "HHMMSS"), 0u);
        EXPECT_EQ(plot.indexForX(600, "HHMMSS"), noIndex);
        EXPECT_EQ(plot.indexForValues({ 600, "HHMMSS", none, "" }), noIndex);
    }
}

TEST(ChartFacets, LevelsWithoutAnyTimeSayThatThereIsNoData)
{
    for (const double seconds : { 0, 1 }) {
        SketchedChart chart("NONE");
        chart.add({ "Time", "HHMMSS", PKVector(std::vector<std::string> { "Easy", "Hard" }),
            numbers({ 0, seconds }), "bar" });
        chart.layout({ 600, 400 });
        EXPECT_EQ(chart.facet().isBlank(), seconds == 0);
    }
}

TEST(ChartFacets, AxesGiveWayToThePlotsOfANarrowChartAndComeBack)
{
    SketchedChart chart;
    for (const char* units : { "WATTS", "RPM", "METERS", "BPM", "KPH", "KM" })
        chart.add({ units, units, numbers({ 0, 600 }), numbers({ 0, 400 }) });
    for (const float width : { 130.0f, 900.0f }) {
        chart.layout({ width, 300 });
        // taken starts with the plots and gets each axis that has a width, so an axis is compared
        // with all that came before it. Seven entries are the plots and six axes, which the wide
        // chart alone may have. The narrow layout comes first, so axes that gave way have to
        // return.
        std::vector<PKRect> taken { chart.facet().plotRect() };
        EXPECT_GT(taken[0].width, width / 3);
        for (const PKYAxisGraphContent* axis : chart.facet().yAxes()) {
            if (axis->frame().width == 0)
                continue;
            for (PKRect other : taken)
                EXPECT_FALSE(other.intersectWith(axis->frame())) << axis->name();
            taken.push_back(axis->frame());
        }
        EXPECT_EQ(taken.size() == 7, width == 900);
    }
}

TEST(ChartPlots, BarsKeepTheirGapAtEveryWidth)
{
    SketchedChart chart("NONE");
    const auto& plot = chart.add({ .x = valuesOver(0, 13, [](double week) { return week; }),
        .y = valuesOver(0, 13, [](double week) { return 5 + week; }),
        .type = "bar" });
    // Thirteen bars and their gaps seldom divide such a width evenly, and the rest has to go into
    // the bars, not the gaps. Edges rounded separately from widths could give gaps of 0 or 2.
    for (float width = 240; width < 280; ++width) {
        chart.layout({ width, 200 });
        const auto& bars = barsOf(plot);
        ASSERT_EQ(bars.size(), 13u);
        for (size_t bar = 1; bar < bars.size(); ++bar)
            EXPECT_EQ(bars[bar].x - bars[bar - 1].right(), 1) << width;
    }
}

TEST(ChartFacets, LanesLineUpAndFillTheirWidgetEvenWhenTheFirstIsBlank)
{
    SketchedChart chart;
    chart.definition.seriesLayout = SeriesLayout::Facet;
    chart.add({ .x = numbers({ 0, 600 }), .y = numbers({ none, none }) });
    chart.addFacet();
    chart.add({ "Elevation", "METERS", numbers({ 0, 600 }), numbers({ 900, 12000 }) });
    chart.addFacet();
    chart.add({ "Cadence", "RPM", numbers({ 0, 600 }), numbers({ 0, 9 }) });
    // Divided by three lanes the heights leave 2, 0 and 1 pixels over, which have to be given to
    // some lane for the frame to fill the widget. Plot rectangles count from their own facet, so
    // equal ones are aligned, though labels up to 12000 need more width than those up to 9.
    for (const float height : { 800.0f, 801.0f, 802.0f }) {
        chart.layout({ 900, height });
        EXPECT_EQ(chart.graph.frame(), PKRect(0, 0, 900, height));
        const auto lanes = chart.graph.facets();
        EXPECT_EQ(lanes[0]->title(), noDataMessage);
        EXPECT_EQ(lanes[1]->plotRect(), lanes[2]->plotRect());
        EXPECT_GT(lanes[2]->plotRect().width, 750);
        EXPECT_EQ(lanes[2]->xAxis()->frame().width, lanes[2]->plotRect().width);
    }
}

TEST(ChartFacets, RangesShowWholeAndSideBySideOnOneScale)
{
    const TwoLaps laps;
    // The samples run from 610 to 890, but the axis shows the whole lap that findRange gives, 600
    // to 900. Overlapped, the second lap is moved by 1200 to 600 to 1020, and as the longer one it
    // sets the end. Side by side each lap has an axis of its own, and their scales have to agree.
    for (const RangeMode mode : { RangeMode::Overlap, RangeMode::Facet }) {
        SketchedChart chart;
        chart.definition.rangeMode = mode;
        const auto& first
            = chart.add({ .x = numbers({ 610, 890 }), .y = numbers({ 1, 9 }), .range = "first" });
        if (mode == RangeMode::Facet)
            chart.addFacet();
        auto& second = chart.add({ .x = numbers({ 1810, 2200 }), .y = numbers({ 1, 9 }), .range = "second" });
        if (mode == RangeMode::Overlap)
            second.setOffset({ .x = -1200 }); // as the thread does
        chart.layout({ 900, 600 }, &laps);
        EXPECT_EQ(first.xAxis()->minimum(), 600);
        EXPECT_EQ(first.xAxis()->maximum(), mode == RangeMode::Facet ? 900 : 1020);
        EXPECT_NEAR(first.xAxis()->computeScale(), second.xAxis()->computeScale(), 0.01);
        for (const PKFacetContent* facet : chart.graph.facets()) {
            for (const PKPlotContent* plot : facet->plots()) // grid lines among them
                EXPECT_EQ(plot->frame().width, facet->xAxis()->frame().width) << plot->name();
        }
    }
}

TEST(ChartFacets, AnnotationsStackAndHiddenOnesStayHidden)
{
    SketchedChart chart;
    chart.add({ .x = numbers({ 0, 600 }), .y = numbers({ 0, 400 }) });
    const auto note = [&](const char* position, double value) -> PKContent& {
        return PKContent::make<PKAnnotationContent>(
            chart.facet(), position, "FTP", PKColor(), value, "WATTS");
    };
    // Notes in this corner stack from the bottom up in the order they are made. The hidden one
    // takes no room, so the third sits right on the first, and the layout must not make it visible
    // again.
    const auto& lowest = note("bottomright", none);
    auto& hidden = note("bottomright", none);
    const auto& next = note("bottomright", none);
    // -5000 is far off the axis, which gives an empty frame. 400 is the highest sample, so a note
    // above it has to be kept from rising over the upper edge of the plots.
    const auto& offTheAxis = note("belowleft", -5000);
    const auto& underTheLegend = note("aboveright", 400);
    hidden.setVisible(false);
    chart.layout({ 600, 400 });
    EXPECT_GE(underTheLegend.frame().y, chart.facet().plotRect().y);
    EXPECT_EQ(next.frame().bottom(), lowest.frame().y);
    EXPECT_FALSE(hidden.isVisible());
    EXPECT_EQ(offTheAxis.frame(), PKRect());
    EXPECT_EQ(chart.graph.frame().height, 400);
}

// Two ranges have a table for a legend, with a row for each series.
TEST(ChartFacets, ALowPlotBelongsToItsCurves)
{
    SketchedChart chart;
    for (const char* name : { "Best", "Model", "365 days" })
        for (const char* range : { "first", "second" })
            chart.add({ .title = name, .x = numbers({ 0, 600 }), .y = numbers({ 0, 400 }), .range = range });
    auto& note
        = PKContent::make<PKAnnotationContent>(chart.facet(), "topright", "Pmax", PKColor(), none, "WATTS");
    // A note that finds no room gets an empty frame. The low layout comes first, so the note must
    // come back in the high one.
    for (const float height : { 170.0f, 300.0f }) {
        chart.layout({ 400, height });
        EXPECT_EQ(note.frame() == PKRect(), height == 170) << chart.facet().plotRect().height;
    }
}

TEST(ChartLegend, PlotsWithTheSameKeysShareAnItemWithRoomForBoth)
{
    SketchedChart chart;
    SketchedChart::Series series { "100% Power", "WATTS", numbers({ 0, 9 }), numbers({ 0, 12345 }) };
    const auto& wide = chart.add(series);
    chart.layout({ 600, 400 });
    // The width that 12345 needs alone. The second plot has the same keys but reaches just 9, and
    // must not shrink the item they share.
    const float width = wide.legendItem()->frame().width;
    series.y = numbers({ 0, 9 });
    const auto& plot = chart.add(series);
    chart.layout({ 600, 400 });
    EXPECT_EQ(wide.legendItem(), plot.legendItem());
    EXPECT_EQ(plot.legendItem()->frame().width, width);
    plot.legendItem()->setValue(251.4);
    EXPECT_EQ(plot.legendItem()->text(), "100% Power   Ride   251 W");
}

TEST(ChartLegend, ValuesThatCameAfterTheAxesHaveRoomToo)
{
    // The formula's series is added empty and gets its samples afterwards; the other one has them
    // from the start. Room for 12345 has to be found in both cases, although the empty one could
    // not know it when it was added.
    const auto widthOfItem = [](bool isFormula) {
        SketchedChart chart;
        const PKVector x = numbers({ 0, 9 }), y = numbers({ 0, 12345 });
        auto& plot = isFormula ? chart.add({}) : chart.add({ .x = x, .y = y });
        plot.setSamples(PKPlotSamples::make(x, y));
        chart.layout({ 600, 400 });
        return plot.legendItem()->frame().width;
    };
    EXPECT_EQ(widthOfItem(true), widthOfItem(false));
}

// A third beyond 0.89 is no balance any more.
TEST(ChartLegend, HasRoomForABalance)
{
    SketchedChart chart;
    PKLegendItem& item
        = *chart.add({ "Balance", "BALANCE", numbers({ 0, 9 }), numbers({ 0.1, 0.89 }) }).legendItem();
    chart.layout({ 600, 400 });
    item.setValue(0.56);
    // The frame dates from the layout, before there was a value, and no layout follows setValue
    // here. Room for a balance must therefore have been set aside from the range of the samples.
    EXPECT_GE(item.frame().width, item.measureText(unlimitedSize, item.text()).width);
}

TEST(ChartLegend, ANarrowTileNamesEverySeries)
{
    SketchedChart chart("WEEK");
    for (const char* sport : { "Bike", "Run", "Swim", "Other" })
        chart.add({ sport, "HHMMSS", numbers({ 0, 9 }), numbers({ 0, 40000 }) });
    for (const float width : { 300.0f, 380.0f, 460.0f }) {
        chart.layout({ width, 210 });
        EXPECT_LE(chart.facet().legend()->frame().right(), width);
        for (const PKPlotContent* plot : chart.facet().plots()) {
            // A plot without a legend item is passed over. Two blanks right after the name show
            // that it is whole, since a shortened one would end in an ellipsis.
            if (const PKLegendItem* item = plot->legendItem()) {
                EXPECT_TRUE(item->isVisible() && item->text().starts_with(plot->seriesName() + "  "))
                    << item->text() << " at " << width;
            }
        }
    }
}

TEST(ChartLegend, ManySeriesTakeMoreLinesOnlyInAHighChart)
{
    SketchedChart chart;
    for (int number = 0; number < 10; ++number)
        chart.add({ formatString("%d Form", number), "WATTS", numbers({ 0, 9 }), numbers({ 0, 400 }) });
    // "--" stands where no value is set. At 500 high the names stay whole; at 210 the same chart
    // is held to exactly two rows.
    chart.layout({ 400, 500 });
    for (const PKPlotContent* plot : chart.facet().plots()) {
        if (const PKLegendItem* item = plot->legendItem()) {
            EXPECT_EQ(item->text(), plot->seriesName() + "  --");
        }
    }
    chart.layout({ 400, 210 });
    EXPECT_EQ(chart.facet().legend()->rows().size(), 2u);
}

TEST(ChartLegend, TakesAnotherLineBeforeItCutsNamesInSeveral)
{
    SketchedChart chart;
    for (const char* title : { "Left Effectiveness", "Right Effectiveness", "Left Smoothness",
             "Right Smoothness", "Heart Rate", "Cadence" })
        chart.add({ title, "PERCENT", numbers({ 0, 9 }), numbers({ 0, 1 }) });
    // 420 is narrow for six such names, but a height of 700 lets the legend add rows instead of
    // cutting them.
    chart.layout({ 420, 700 });
    for (const PKPlotContent* plot : chart.facet().plots()) {
        if (const PKLegendItem* item = plot->legendItem()) {
            EXPECT_EQ(item->text(), plot->seriesName() + "  --");
        }
    }
}

TEST(ChartLegend, NamesGetShorterAndComeBack)
{
    SketchedChart chart;
    const auto& power = chart.add({ "Power", "WATTS", numbers({ 0, 9 }), numbers({ 0, 400 }) });
    const auto& other
        = chart.add({ "Übergang zur Schwelle am langen Berg", "BPM", numbers({ 0, 9 }), numbers({ 0, 99 }) });
    // The long name alone gets shorter: Power stays whole, and the ellipsis stands before the
    // value, which is kept. The second layout widens the same chart, so the full name must survive
    // the cut.
    chart.layout({ 340, 300 });
    EXPECT_LE(chart.facet().legend()->frame().right(), 340);
    EXPECT_EQ(power.legendItem()->text(), "Power  -- W");
    EXPECT_TRUE(other.legendItem()->text().starts_with("Überga"));
    EXPECT_TRUE(other.legendItem()->text().ends_with("…  -- bpm"));
    chart.layout({ 900, 300 });
    EXPECT_EQ(other.legendItem()->text(), "Übergang zur Schwelle am langen Berg  -- bpm");
}
