/*
 * Builds charts from small configurations and checks the facets, axes, plots, legends and
 * annotations that come out. The fixture saves a ride with simple values and offers helpers that
 * add ranges and series; a test then hands the chart, the ride and the range ids to a built chart
 * and reads its content. Several tests walk through a table of cases and clear the series before
 * each one, while other settings of the chart last until they are set again. The last test runs
 * the thread itself and checks the message it leaves and the word it sends to its window.
 */
#include "charts/contents/childrenOfType.h"
#include "charts/contents/legend/PKLegendGraphContent.h"
#include "charts/contents/legend/PKLegendItem.h"
#include "charts/contents/PKAnnotationContent.h"
#include "charts/contents/plots/PKGridlinePlotContent.h"
#include "charts/thread/PKChartThread.h"
#include "expression/PKExpressionParser.h"
#include "support/BuiltChart.h"
#include "support/TestLibrary.h"
#include "support/TestWindowApp.h"
#include "workout/document/PKWorkoutDocument.h"

#include <gmock/gmock.h>
#include <QTest>

#include <set>

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Ends = std::pair<double, double>;

// A ride of 40 minutes at 36 km/h whose power is a tenth of its time.
class ChartBuild : public testing::Test {
protected:
    ChartBuild()
    {
        library.home->setDefaultUnitsSystem(1);
        auto frame = std::make_unique<PKDataFrame>();
        // The previous value of 0 gives the first sample an interval of its own, from 0 to 1
        // second, as the other samples have one.
        frame->addVector("elapsedtime", PKVector::makeRange(1, 2400, 1))->setPreviousValue(0);
        // The ends 24.001 here and 240.01 for the power lie a tenth of a step above the last
        // values, 24 and 240, so that rounding errors in the steps do not cost the last sample.
        // The columns of the frame need 2400 values alike.
        frame->addVector("elapseddistance", PKVector::makeRange(0.01, 24.001, 0.01))->setPreviousValue(0);
        frame->addVector("power", PKVector::makeRange(0.1, 240.01, 0.1));
        frame->addVector("cadence", PKVector::makeFilled(2400, 7));
        EXPECT_TRUE(ride->addDataFrame(std::move(frame)));
        ride->setSportType(Sport::roadBike);
        ride->addEntireWorkoutRange();
        // The handle filled in here is what the destructor closes the document by.
        EXPECT_TRUE(ride->saveDocumentAsNew(handle)) << handle;
        // View settings of a series are found under this name, as in "Test.zeq4chart:series1", so
        // the tests that hide a series depend on it.
        chart.setName("Test.zeq4chart");
    }
    ~ChartBuild() override { ride->closeDocument(handle); }

    std::string addRange(double start, double length)
    {
        // The id doubles as the name of the range, so a test can look for it both in the titles
        // and in the names of contents.
        const std::string id = ride->newRangeId();
        ride->addRange(
            std::make_shared<PKWorkoutRangeItem>(id, id, PKWorkoutRangeItem::Kind::User, start, length));
        return id;
    }
    PKDataSeriesConfig& addSeries(const char* expression, const char* x = "HHMMSS", const char* y = "WATTS")
    {
        PKDataSeriesConfig& series = chart.addSeries();
        series.expression = expression;
        series.setUnitsX(x);
        series.setUnitsY(y);
        return series;
    }
    static Ends endsOf(const PKAxisGraphContent* axis) { return { axis->minimum(), axis->maximum() }; }

    TestLibrary library;
    PKAthleteDocument* athlete = library.addAthlete("Smith", "Ann");
    PKWorkoutDocument* ride = athlete->newWorkoutDocument({ PKDate::today() - 1, PKTime(9, 0, 0) });
    std::string handle;
    PKWorkoutGraphConfig chart;
};

} // namespace

TEST_F(ChartBuild, OverlappingRangesStartTogetherButAPowerCurveStays)
{
    addSeries("power").color = PKColor::fromHSV(0.95f, 1, 1);
    addSeries("meanmax(power)", "HMSSHORT");
    addSeries("(elapseddistance,power)", "KM");
    addSeries("cadence", "HHMMSS", "RPM");
    const std::string late = addRange(1800, 420), early = addRange(600, 300);
    ride->setTransientRange(10, 20);
    // The later range is passed first and the selected one last. Series with the same units of x
    // share a facet, which makes three for the four series.
    const BuiltChart built(chart, *ride, { .ranges = { late, early, std::string(RangeId::transient) } });

    ASSERT_EQ(built.graph->facets().size(), 3u);
    // The ranges are laid over each other from the earliest start, 600, and the longest one lasts
    // 420 seconds, so the axis ends at 1020.
    EXPECT_EQ(endsOf(built.facet(0).xAxis()), Ends(600, 1020));
    EXPECT_TRUE(built.facet(1).xAxis()->isLogarithmic());
    std::vector<double> offsets;
    for (const PKPlotContent* plot : built.plots())
        offsets.push_back(plot->offset().x);
    // The late range moves by 600 - 1800 = -1200 seconds, for power and cadence alike. By distance
    // it moves from 18 to 6 km, which is -12. The curve of best powers has durations for x and
    // must not move, and the selected range adds no plot of its own.
    EXPECT_THAT(offsets, ElementsAre(0, -1200, 0, -1200, 0, 0, 0, DoubleNear(-12, 1e-6)));
    EXPECT_EQ(built.plots()[1]->name(), "plot|series0|" + late);
    // The second range has its hue moved on by 0.1111. From 0.95 that passes the end of the colour
    // circle: 1.0611 wraps to 0.0611.
    EXPECT_NEAR(built.plots()[1]->color().hue(), 0.0611, 0.001);
}

TEST_F(ChartBuild, RangesThatAreMovedStackTheirBarsEachOnItsOwn)
{
    addSeries("cadence", "HHMMSS", "RPM").chartType = "stackedbar";
    addSeries("cadence", "HHMMSS", "RPM").chartType = "stackedbar";
    // The ranges share the seconds 110 to 120 of the ride, and once moved to a common start they
    // cover each other entirely. Bars of the two series still add up within one range only, 7 and
    // 14; stacked across ranges they would reach 28.
    const BuiltChart built(chart, *ride, { .ranges = { addRange(100, 20), addRange(110, 20) } });
    std::multiset<double> tops;
    for (const PKPlotContent* plot : built.plots())
        tops.insert(plot->samples()->y.maximum);
    EXPECT_THAT(tops, ElementsAre(7, 7, 14, 14));
}

TEST_F(ChartBuild, BarsStackInTheirOwnPanel)
{
    addSeries("cadence", "HHMMSS", "RPM").chartType = "stackedbar";
    addSeries("cadence", "HHMMSS", "RPM").chartType = "stackedbar";
    const std::vector ranges { addRange(100, 20), addRange(110, 20) };
    // Two series in one panel stack to 14, once for each range. With a panel for each series,
    // nothing lies below a bar and the tops stay at 7. Highlight makes no plots per range, so two
    // are left.
    const std::tuple<RangeMode, SeriesLayout, std::multiset<double>> cases[] = {
        { RangeMode::Facet, SeriesLayout::Overlap, { 7, 7, 14, 14 } },
        { RangeMode::Facet, SeriesLayout::Facet, { 7, 7, 7, 7 } },
        { RangeMode::Highlight, SeriesLayout::Facet, { 7, 7 } },
    };
    for (const auto& [mode, layout, expected] : cases) {
        chart.rangeMode = mode;
        chart.seriesLayout = layout;
        const BuiltChart built(chart, *ride, { .ranges = ranges });
        std::multiset<double> tops;
        for (const PKPlotContent* plot : built.plots())
            tops.insert(plot->samples()->y.maximum);
        EXPECT_EQ(tops, expected) << int(mode) << int(layout);
    }
}

TEST_F(ChartBuild, AHiddenSeriesCarriesNoBars)
{
    for (int count = 0; count < 3; ++count)
        addSeries("cadence", "HHMMSS", "RPM").chartType = "stackedbar";
    library.home->viewSettings("Test.zeq4chart:series1").setValueForKey("hidden", "1");
    const BuiltChart built(chart, *ride);
    std::vector<double> bottoms;
    for (const PKPlotContent* plot : built.plots())
        bottoms.push_back(plot->samples()->base.at(0));
    // The hidden series in the middle has a base of 7 itself but adds no height, so the third one
    // stands on 7 and not on 14.
    EXPECT_THAT(bottoms, ElementsAre(0, 7, 7));
}

TEST_F(ChartBuild, EachValueStandsAboveItsOwnName)
{
    addSeries("({\"Bike\",\"Swim\"},{5,2})", "NONE").chartType = "stackedbar";
    addSeries("({\"Run\",\"Swim\"},{3,1})", "NONE").chartType = "stackedbar";
    addSeries("({\"Swim\"},{7})", "NONE").annotation = "topleft";
    // Its name must not reach the axis either, so "Yoga" is missing from the categories below.
    addSeries("({\"Yoga\"},{8})", "NONE").lineStyle = "none"; // draws nothing
    for (const SeriesLayout layout : { SeriesLayout::Overlap, SeriesLayout::Facet }) {
        chart.seriesLayout = layout;
        const BuiltChart built(chart, *ride);
        const auto plots = built.plots();
        // The names of the series are merged and sorted, so "Run" comes before "Swim" although it
        // turns up later. They stand at 0, 1 and 2, with half a step of room on either side.
        EXPECT_THAT(built.facet().xAxis()->categories(), ElementsAre("Bike", "Run", "Swim"));
        EXPECT_EQ(endsOf(built.facet().xAxis()), Ends(-0.5, 2.5));
        // The values are rearranged to fit the common names, with a missing value where a series
        // lacks one. Without this, the second value of the series would stand above "Run" instead
        // of "Swim".
        EXPECT_THAT(plots[0]->samples()->y.values, ElementsAre(5, missingValue, 2));
        // In a common panel the second bar of "Swim" stands on the first: 2 + 1 = 3. In a panel of
        // its own it starts at 0, but the names are still those of the whole chart.
        const double below = layout == SeriesLayout::Overlap ? 2 : 0;
        EXPECT_THAT(plots[1]->samples()->y.values, ElementsAre(missingValue, 3, below + 1));
        EXPECT_EQ(childrenOfType<PKAnnotationContent>(*plots[2]->parent()).at(0)->title(),
            "Data Series - 7\u2009W");
    }
}

TEST_F(ChartBuild, RangesHaveNamesInCommonOnlyOnACommonAxis)
{
    addSeries("bin(power,100)", "WATTS", "HHMMSS").chartType = "bar";
    const std::vector ranges { addRange(0, 400), addRange(1500, 400) }; // below 50 W, and above 150 W
    const BuiltChart together(chart, *ride, { .ranges = ranges });
    // On one axis the bins of both ranges appear, so the second range has a missing value in the
    // bin that only the first one fills. Its 400 seconds belong to the second bin.
    EXPECT_THAT(together.facet().xAxis()->categories(), ElementsAre("0 - 100", "100 - 200"));
    EXPECT_THAT(together.plots()[1]->samples()->y.values, ElementsAre(missingValue, 400));
    // With a panel for each range the axes are separate, and a bin that is empty in a range is not
    // named there.
    chart.rangeMode = RangeMode::Facet;
    const BuiltChart apart(chart, *ride, { .ranges = ranges });
    EXPECT_THAT(apart.facet(0).xAxis()->categories(), ElementsAre("0 - 100"));
    EXPECT_THAT(apart.facet(1).xAxis()->categories(), ElementsAre("100 - 200"));
}

TEST_F(ChartBuild, BarsNeedNeitherALineNorSymbols)
{
    for (const char* type : { "line", "area", "squareline", "bar", "stackedbar" }) {
        PKDataSeriesConfig& series = addSeries("power");
        series.chartType = type;
        series.lineStyle = series.symbol = "none";
    }
    const BuiltChart built(chart, *ride);
    std::vector<bool> drawn;
    // A plot that draws nothing is given no axes, which is how the test tells them apart. Bars are
    // filled shapes and remain visible without a line or symbols.
    for (const PKPlotContent* plot : built.plots())
        drawn.push_back(plot->xAxis() && plot->yAxis());
    EXPECT_THAT(drawn, ElementsAre(false, false, false, true, true));
}

TEST_F(ChartBuild, RangesCombineInEveryOrder)
{
    chart.rangeMode = RangeMode::Combine;
    // The ranges 0 to 10 and 20 to 30 do not meet, but 5 to 25 bridges them. Whichever comes
    // first, one range from 0 to 30 must result.
    std::vector names { addRange(0, 10), addRange(20, 10), addRange(5, 20) };
    // A range without a start and length must be passed over and not spoil the limits of the
    // others.
    const std::string unset = addRange(missingValue, missingValue);
    // The loop ends after the last permutation in ascending order, so it sees all six only if it
    // starts from the sorted one.
    std::ranges::sort(names);
    do {
        const PKChartRanges ranges = rangesToChart(chart, *ride, { names[0], unset, names[1], names[2] });
        ASSERT_EQ(ranges.size(), 1u);
        EXPECT_EQ(Ends(ranges[0]->start(), ranges[0]->length()), Ends(0, 30));
        EXPECT_EQ(ranges[0]->displayName(), "Combined");
    } while (std::ranges::next_permutation(names).found);

    // The start of a range may lie within a second or, for an athlete, after noon.
    const PKChartRanges late = rangesToChart(chart, *ride, { addRange(40.6, 10), addRange(45, 10) });
    ASSERT_EQ(late.size(), 1u);
    EXPECT_EQ(Ends(late[0]->start(), late[0]->start() + late[0]->length()), Ends(40.6, 55));
    // These two only touch at 70.5, and they stay apart.
    EXPECT_EQ(rangesToChart(chart, *ride, { addRange(60, 10.5), addRange(70.5, 5) }).size(), 2u);

    addSeries("power");
    const BuiltChart disjoint(chart, *ride, { .ranges = { addRange(100, 50), addRange(400, 50) } });
    // Ranges that do not overlap are drawn as two plots, yet they share one item in the legend.
    EXPECT_EQ(disjoint.plots().size(), 2u);
    EXPECT_TRUE(disjoint.graph->descendantNamed("legend|series0|combined"));
    EXPECT_FALSE(disjoint.draw().isNull());

    // Where there is nothing, the rest of the workout does not stand in.
    EXPECT_FALSE(BuiltChart(chart, *ride, { .ranges = { addRange(3000, 50) } }).plots().at(0)->hasData());
}

TEST_F(ChartBuild, FacetsFollowRangeModeAndSeriesLayout)
{
    addSeries("power");
    addSeries("power").isEnabled = false;
    addSeries("cadence", "HHMMSS", "RPM");
    addSeries("power").chartType = "from a newer program";
    const std::vector ranges { addRange(0, 100), addRange(200, 100) };
    // The disabled series counts nowhere, which leaves power and cadence: two series in two ranges
    // make four plots. The series of an unknown type gets no plot, but where series have panels of
    // their own its panel stays, with a count of 0. Highlight draws each series once.
    const std::tuple<RangeMode, SeriesLayout, std::vector<size_t>> cases[] = {
        { RangeMode::Overlap, SeriesLayout::Overlap, { 4 } },
        { RangeMode::Overlap, SeriesLayout::Facet, { 2, 2, 0 } },
        { RangeMode::Facet, SeriesLayout::Overlap, { 2, 2 } },
        { RangeMode::Facet, SeriesLayout::Facet, { 1, 1, 1, 1, 0, 0 } },
        { RangeMode::Highlight, SeriesLayout::Overlap, { 2 } },
    };
    for (const auto& [mode, layout, expected] : cases) {
        chart.rangeMode = mode;
        chart.seriesLayout = layout;
        const BuiltChart built(chart, *ride, { .ranges = ranges });
        std::vector<size_t> plotCounts;
        for (const PKFacetContent* facet : built.graph->facets())
            plotCounts.push_back(std::ranges::count(built.plots(), facet, &PKContent::parent));
        EXPECT_EQ(plotCounts, expected) << int(mode) << int(layout);
        // One y axis for watts and one for cadence serve the whole graph, however many panels it
        // has.
        EXPECT_EQ(built.graph->yAxisMasters().size(), 2u);
    }
}

TEST_F(ChartBuild, AxesFitWhatThereIs)
{
    // A single value gets 5 on either side: 7 becomes 2 to 12, and 50 becomes 45 to 55. HMSSHORT
    // has a logarithmic axis, where 50 lies between the powers 10 and 100, while 100 is one itself
    // and needs the next on both sides. Zero has no place on it, so that axis begins at 2. A
    // formula of x alone covers 0 to 10, and a broken expression leaves the default ends.
    const std::tuple<const char*, const char*, Ends, Ends> cases[] = {
        { "({1,3},{7,7})", "NONE", { 1, 3 }, { 2, 12 } },
        { "({50},{7})", "NONE", { 45, 55 }, { 2, 12 } },
        { "({50},{7})", "MONTH", { 49.5, 50.5 }, { 2, 12 } }, // no months without training beside it
        { "({50},{7})", "HMSSHORT", { 10, 100 }, { 2, 12 } },
        { "({100},{7})", "HMSSHORT", { 10, 1000 }, { 2, 12 } },
        { "({0,2,8},{-1,0,4})", "HMSSHORT", { 2, 8 }, { -1, 4 } },
        { "2*x+1", "NONE", { 0, 10 }, { 1, 21 } },
        { "power +", "HMSSHORT", { 1, 100 }, { 0, 10 } },
    };
    // A missing limit lets the axis find its end by itself; with a fixed minimum the lower ends in
    // the table would not show.
    chart.yAxis("WATTS").minimum = missingValue;
    for (const auto& [expression, xUnits, x, y] : cases) {
        chart.series.clear();
        addSeries(expression, xUnits);
        const BuiltChart built(chart, *ride);
        EXPECT_EQ(endsOf(built.facet().xAxis()), x) << expression;
        EXPECT_EQ(endsOf(built.facet().yAxes().at(0)), y) << expression;
    }

    // One week of training has no empty weeks beside it.
    chart.series.clear();
    addSeries("({50},{7})", "NONE").chartType = "bar";
    // A bar needs half a unit on either side, where the same point as a line has 45 to 55.
    EXPECT_EQ(endsOf(BuiltChart(chart, *ride).facet().xAxis()), Ends(49.5, 50.5));

    // A formula of x covers the other series, and leaves the y axis to them. Limits are stored values.
    chart.series.clear();
    addSeries("1000/x", "NONE", "FT");
    addSeries("({2,4},{5,6})", "NONE", "FT");
    // The limit is stored in metres, and 0.3048 of them are the 1 foot at which the axis must
    // begin.
    chart.yAxis("FT").minimum = 0.3048;
    const BuiltChart built(chart, *ride);
    // The formula is worked out over the x of the other series, 2 to 4, and is largest at 2: 1000
    // / 2 = 500. The axis still ends at 6, the largest value of that other series.
    EXPECT_EQ(built.plots()[0]->samples()->y.maximum, 500);
    EXPECT_THAT(endsOf(built.facet().yAxes().at(0)), testing::Pair(DoubleNear(1, 1e-5), 6));
}

TEST_F(ChartBuild, WhatTheRideLacksHasNoAxis)
{
    addSeries("power");
    addSeries("temperature", "HHMMSS", "CELSIUS");
    const BuiltChart built(chart, *ride);
    const auto axes = built.facet().yAxes();
    ASSERT_EQ(axes.size(), 2u);
    // The axis for the missing channel is still in the list, only not visible, so the count above
    // is 2.
    EXPECT_TRUE(axes[0]->isVisible() && !axes[1]->isVisible());
}

TEST_F(ChartBuild, ValuesWithoutAPrecisionAreToldInFourDigits)
{
    // The largest value of the series sets the decimals, not the value that is told. For 0.0123
    // four digits mean five decimals, so 0.0098765 reads 0.00988; for 15.3 they mean two, and
    // 14.20 loses its zero at the end. Whole digits are kept, as in 98,765.
    const struct {
        const char* expression;
        const char* units;
        double value;
        const char* told;
    } cases[] = {
        { "({1,2},{0,15.3})", "NONE", 14.1990662, "14.2" },
        { "({1,2},{0,0.0123})", "NONE", 0.0098765, "0.00988" },
        { "({1,2},{0,123456})", "NONE", 98765.4321, "98,765" },
        { "({1,2},{0,40})", "HHMMSS", 25.3201, "0:00:25.32" },
    };
    for (const auto& [expression, units, value, told] : cases) {
        chart.series.clear();
        addSeries(expression, "NONE", units).title.clear();
        const BuiltChart built(chart, *ride);
        PKLegendItem& item = *built.plots().at(0)->legendItem();
        item.setValue(value);
        EXPECT_THAT(item.text(), HasSubstr(std::string("   ") + told)) << item.text();
    }

    chart.series.clear();
    addSeries("({1,2},{0,1/7})", "NONE", "NONE").annotation = "aboveright";
    const BuiltChart built(chart, *ride);
    EXPECT_EQ(childrenOfType<PKAnnotationContent>(built.facet()).at(0)->title(), "Data Series - 0.1429");
}

TEST_F(ChartBuild, AYAxisIsNotFilledByTheNoiseOfASteadyValue)
{
    // Watts need a span of at least 5: 329.4 to 330 has its middle at 329.7, which gives 327.2 to
    // 332.2. Around 0.7 this would reach below zero, so the axis moves up to 0 to 5 unless there
    // are negative values. A pace needs 5 seconds and a balance 0.05. Values without units are
    // left as tight as they are.
    const std::tuple<const char*, const char*, Ends> cases[] = {
        { "({1,2},{329.4,330})", "WATTS", { 327.2, 332.2 } },
        { "({1,2},{0.4,1})", "WATTS", { 0, 5 } },
        { "({1,2},{-0.4,1})", "WATTS", { -2.2, 2.8 } },
        { "({1,2},{300/60,301/60})", "PACEKM", { 298 / 60., 303 / 60. } },
        { "({1,2},{0.5,0.51})", "BALANCE", { 0.48, 0.53 } },
        { "({1,2},{0.5,0.5})", "BALANCE", { 0.45, 0.55 } },
        { "({1,2},{1.23,1.24})", "NONE", { 1.23, 1.24 } },
    };
    for (const auto& [expression, units, expected] : cases) {
        chart.series.clear();
        addSeries(expression, "NONE", units);
        chart.yAxis(units).minimum = missingValue;
        const Ends ends = endsOf(BuiltChart(chart, *ride).facet().yAxes().at(0));
        EXPECT_THAT(ends, testing::Pair(DoubleNear(expected.first, 1e-9), DoubleNear(expected.second, 1e-9)))
            << expression;
    }
    chart.series.clear();
    addSeries("({1,2},{329.4,330})", "NONE");
    // A fixed end stays where it is, and the whole span of 5 is laid out from there.
    chart.yAxis("WATTS").maximum = 331;
    EXPECT_EQ(endsOf(BuiltChart(chart, *ride).facet().yAxes().at(0)), Ends(326, 331));
}

// Its heights rise by 6 m.
TEST_F(ChartBuild, AFlatCourseLooksFlat)
{
    auto heights = std::make_unique<PKDataFrame>();
    heights->addVector("elapsedtime", PKVector::makeRange(1, 61, 1));
    heights->addVector("elevation", PKVector::makeRange(200, 206, 0.1));
    ASSERT_TRUE(ride->addDataFrame(std::move(heights)));
    // Stands for a limit that is not set, so the axis chooses that end.
    constexpr double automatic = missingValue;
    // The axis of heights covers at least 50 m, or 164.042 ft. A tenth of the extra room goes
    // below: 50 - 6 = 44, so it begins at 200 - 4.4 = 195.6. Fixed limits are kept, and heights
    // from zero up get no room below sea level. In the seventh case the heights begin at -2, so
    // the minimum of 0 gives way and the axis starts at -6.4. Ten times the height spans 60 and
    // needs nothing, and lengths that are no heights are not stretched.
    const struct {
        const char *expression, *units;
        Ends limits, expected;
    } cases[] = {
        { "elevation", "METERS", { automatic, automatic }, { 195.6, 245.6 } },
        { "elevation", "FT", { automatic, automatic }, { 184.1958, 348.2378 } },
        { "elevation", "METERS", { 190, automatic }, { 190, 240 } },
        { "elevation", "METERS", { automatic, 210 }, { 160, 210 } },
        { "elevation", "METERS", { 200, 206 }, { 200, 206 } },
        { "elevation-200", "METERS", { automatic, automatic }, { 0, 50 } }, // by the sea
        { "elevation-202", "METERS", { 0, automatic }, { -6.4, 43.6 } },
        { "min(elevation)", "METERS", { automatic, automatic }, { 195, 245 } },
        { "10*elevation", "METERS", { automatic, automatic }, { 2000, 2060 } },
        { "({1,2},{0.9,1.4})", "METERS", { automatic, automatic }, { 0.9, 1.4 } }, // her strides
    };
    for (const auto& [expression, units, limits, expected] : cases) {
        chart.series.clear();
        addSeries(expression, "HHMMSS", units);
        std::tie(chart.yAxis(units).minimum, chart.yAxis(units).maximum) = limits;
        const Ends ends = endsOf(BuiltChart(chart, *ride).facet().yAxes().at(0));
        EXPECT_THAT(ends, testing::Pair(DoubleNear(expected.first, 1e-6), DoubleNear(expected.second, 1e-6)))
            << expression << limits.first;
    }
}

TEST_F(ChartBuild, TheAxisOfAChannelMakesRoomForWhatItWouldHide)
{
    // A name with "@" lets a pace axis exceed its maximum if slow values would be hidden, up to
    // twice the middle value: 2 * 11 = 22 and 2 * 3.2 = 6.4. Here 60 as maximum counts as not set,
    // but 50 is kept. Other names keep their maximum. A minimum of 0 gives way to negative values
    // whatever the name, while -2 is respected.
    const struct {
        const char *name, *units, *values;
        Ends limits, expected;
    } cases[] = {
        { "series@60/speed", "PACEKM", "{9,11,40}", { 2, 12 }, { 2, 22 } }, // she walks
        { "series@60/speed", "PACEKM", "{5,6,40}", { 2, 12 }, { 2, 12 } }, // she stops now and then
        { "series@60/speed", "PACEKM", "{5,5.5,6}", { 3, 6 }, { 3, 6 } }, // she has cut it herself
        { "series@60/speed", "PACEKM", "{5,6,7}", { 0, 60 }, { 5, 7 } }, // as new layouts have it
        { "series@60/speed", "PACEKM", "{5,6,40}", { 0, 60 }, { 5, 12 } },
        { "series@60/speed", "PACEKM", "{5,6,40}", { 0, 50 }, { 5, 50 } },
        { "series@swimpace", "PACE100M", "{3,3.2,3.4}", { 0.75, 4 }, { 0.75, 6.4 } },
        { "series7", "PACEKM", "{9,11,40}", { 2, 12 }, { 2, 12 } },
        { "series7", "PACEKM", "{5,6,40}", { 2, 60 }, { 2, 60 } }, // she wants to see the stops
        { "series@rgrade", "NONE", "{-8,0,6}", { 0, missingValue }, { -8, 6 } },
        { "series@rgrade", "NONE", "{-8,0,6}", { -2, missingValue }, { -2, 6 } },
        { "series7", "NONE", "{-8,0,6}", { 0, missingValue }, { -8, 6 } },
    };
    for (const auto& [name, units, values, limits, expected] : cases) {
        chart.series.clear();
        addSeries(formatString("({1,2,3},%s)", values).c_str(), "HHMMSS", units).setName(name);
        std::tie(chart.yAxis(units).minimum, chart.yAxis(units).maximum) = limits;
        EXPECT_EQ(endsOf(BuiltChart(chart, *ride).facet().yAxes().at(0)), expected) << name << values;
        // Room is made on the built axis only. If the configuration changed, the limit widened for
        // one workout would carry over to the next.
        EXPECT_EQ(chart.yAxis(units).maximum, limits.second); // the next workout has it as it was
    }
}

TEST_F(ChartBuild, AYAxisBeginsAtZeroOnlyWhereThatHidesNothing)
{
    // A minimum of 0 moves down if values lie below it. If the maximum of -20 leaves no room for
    // the lowest value, -8, the axis spans the 10 below its maximum. Zero is a stored value in
    // Celsius, so it appears as 32 in Fahrenheit. For a pace 0 does not count as a limit, as 5 to
    // 7 shows, but 4 does.
    const struct {
        const char *units, *values;
        Ends limits, expected;
    } cases[] = {
        { "WATTS", "{100,200,300}", { 0, missingValue }, { 0, 300 } },
        { "NONE", "{-8,0,6}", { 0, 3 }, { -8, 3 } },
        { "NONE", "{-8,0,6}", { 0, -20 }, { -30, -20 } },
        { "FAHRENHEIT", "{41,50,59}", { 0, missingValue }, { 32, 59 } }, // freezing point
        { "FAHRENHEIT", "{14,23,41}", { 0, missingValue }, { 14, 41 } },
        { "PACEKM", "{5,6,7}", { 0, missingValue }, { 5, 7 } },
        { "PACEKM", "{5,6,7}", { 4, missingValue }, { 4, 7 } },
    };
    for (const auto& [units, values, limits, expected] : cases) {
        chart.series.clear();
        addSeries(formatString("({1,2,3},%s)", values).c_str(), "HHMMSS", units);
        std::tie(chart.yAxis(units).minimum, chart.yAxis(units).maximum) = limits;
        EXPECT_EQ(endsOf(BuiltChart(chart, *ride).facet().yAxes().at(0)), expected) << units << values;
    }
    // Bars stand on zero, so here the pace axis must begin there, unlike that of the lines above.
    addSeries("({1,2,3},{5,6,7})", "HHMMSS", "PACEKM").chartType = "bar";
    chart.yAxis("PACEKM").minimum = 0;
    EXPECT_EQ(endsOf(BuiltChart(chart, *ride).facet().yAxes().at(0)), Ends(0, 7));
}

TEST_F(ChartBuild, StopsDoNotStretchTheAxisOfAPace)
{
    // The axis ends at twice the middle value, but not below a bound for its units: 12 minutes per
    // km, the same in miles, or 4 per 500 m. So 9, 11 and 60 end at 22, while 1.8, 1.9 and 20 end
    // at 4 and not at 3.8. If the minimum already lies above that end, or x consists of names, the
    // largest value counts.
    const struct {
        const char *units, *series;
        double minimum, end;
    } cases[] = {
        { "PACEKM", "({1,2,3},{5,6,60})", 0, 12 },
        { "PACEKM", "({1,2,3},{9,11,60})", 0, 22 }, // she walks
        { "PACEKM", "({1,2,3},{5,6,60})", 15, 60 }, // shows just the stops
        { "PACEKM", R"(({"Run","Hike"},{5,15}))", 0, 15 },
        { "PACEMI", "({1,2,3},{8,9,60})", 0, 12 * 1.609344 },
        { "PACE100M", "({1,2,3},{1.4,1.5,9})", 0, 3 },
        { "PACE500M", "({1,2,3},{1.8,1.9,20})", 0, 4 },
    };
    for (const auto& [units, series, minimum, end] : cases) {
        chart.series.clear();
        addSeries(series, "HHMMSS", units);
        chart.yAxis(units).minimum = minimum;
        EXPECT_NEAR(BuiltChart(chart, *ride).facet().yAxes().at(0)->maximum(), end, 1e-9) << units << series;
    }

    // Over a season, a slow day is no stop.
    PKAthleteGraphConfig season;
    // The same values in a chart of the athlete instead of a workout: each x may be a day, so 60
    // stays on the axis.
    season.addSeries() = addSeries("({1,2,3},{5,6,60})", "NONE", "PACEKM");
    EXPECT_EQ(BuiltChart(season, *athlete).facet().yAxes().at(0)->maximum(), 60);
}

TEST_F(ChartBuild, EveryPanelHasTheGridLinesOfItsAxis)
{
    chart.rangeMode = RangeMode::Facet;
    addSeries("power");
    addSeries("power/2");
    chart.yAxis("WATTS").showsGridLines = true;
    const BuiltChart built(chart, *ride, { .ranges = { addRange(0, 100), addRange(200, 100) } });
    ASSERT_EQ(built.graph->facets().size(), 2u);
    for (const PKFacetContent* facet : built.graph->facets()) {
        // Two series share the axis of watts, and there must be one set of lines in a panel, not
        // one for each series.
        const auto gridLines = childrenOfType<PKGridlinePlotContent>(*facet);
        ASSERT_EQ(gridLines.size(), 1u);
        // The panels hold the very same axis object, so the lines of the second panel must refer
        // to that of the first.
        EXPECT_TRUE(gridLines[0]->isVisible() && gridLines[0]->yAxis() == built.facet().yAxes().at(0));
    }
}

TEST_F(ChartBuild, ANarrowPanelStillNamesItsRangeAndKeepsTheColours)
{
    chart.rangeMode = RangeMode::Facet;
    for (const char* title : { "Bike", "Run", "Swim", "Other" })
        addSeries("power").title = title;
    const std::vector ranges { addRange(0, 100), addRange(200, 100) };
    // The legend has to fit its four items beside or below the name of the range at both widths.
    for (const float width : { 500, 300 }) {
        const BuiltChart built(chart, *ride, { .ranges = ranges, .size = { width, 500 } });
        for (const size_t panel : { 0, 1 }) {
            const PKContent* const name = built.facet(panel).descendantNamed("range|" + ranges[panel]);
            ASSERT_TRUE(name);
            EXPECT_EQ(name->title(), ranges[panel]) << width; // cut, two could look the same
            std::set<float> places; // in two lines, beside the name or below it
            for (const auto* item : childrenOfType<PKLegendItem>(*built.facet(panel).legend())) {
                places.insert(item->frame().x);
                EXPECT_TRUE(
                    item->frame().x >= name->frame().right() || item->frame().y >= name->frame().bottom());
            }
            // Four items at two different x positions form two columns, so they stay aligned
            // across their lines.
            EXPECT_EQ(places.size(), 2u);
        }
        // There are four plots in a panel, so plot 4 is the first series again, in the second
        // range. In separate panels a series keeps its hue, whereas overlapping ranges have theirs
        // shifted.
        EXPECT_EQ(built.plots()[0]->color().hue(), built.plots()[4]->color().hue());
    }
}

TEST_F(ChartBuild, FormulasOfXStayInPlaceAndAreAnnotatedInTheirPanel)
{
    addSeries("x*2").annotation = "aboveright";
    addSeries("power");
    addSeries("power", "KM"); // begins another panel
    const BuiltChart built(chart, *ride, { .ranges = { addRange(600, 300), addRange(1800, 300) } });
    ASSERT_EQ(built.plots()[0]->seriesName(), "series0");
    // Both ranges have a plot of the formula, but each starts at 601, the first sample after 600,
    // and needs no offset. Moving the second one would draw its line in the wrong place.
    for (const size_t formula : { 0, 1 }) {
        EXPECT_EQ(built.plots()[formula]->offset().x, 0);
        EXPECT_EQ(built.plots()[formula]->samples()->x.minimum, 601);
    }
    const auto annotations = childrenOfType<PKAnnotationContent>(built.facet(0));
    ASSERT_EQ(annotations.size(), 1u); // it is the same for both ranges
    // The value is that at the right end of the common span: 600 + 300 = 900, and 2 * 900 = 1,800.
    EXPECT_THAT(annotations[0]->title(), HasSubstr("1,800"));
    EXPECT_TRUE(childrenOfType<PKAnnotationContent>(built.facet(1)).empty());
}

TEST_F(ChartBuild, ValuesWithAnEmptyXAreNoLevels)
{
    addSeries("(latitude,cadence)", "KM");
    addSeries("sftp", "KM");
    const BuiltChart built(chart, *ride);
    // The ride has no latitude, so each x is missing. That must not be mistaken for a value
    // without any x, such as the one below, which is drawn as a level of 250.
    EXPECT_FALSE(built.plots().at(0)->hasData());
    EXPECT_THAT(built.plots().at(1)->samples()->y.values, ElementsAre(250));
}

TEST_F(ChartBuild, SmoothingIsTheSeriesOwnOrElseTheCharts)
{
    const char* const spike = "({1,2,3,4,5},{0,0,100,0,0})";
    chart.smoothing = 2;
    addSeries(spike);
    // The series' own setting wins over the chart's 2. Half a second does not reach the
    // neighbours, which are a second away, so the spike stays at 100.
    addSeries(spike).smoothing = 0.5;
    addSeries("({1,2},{0,100})");
    const BuiltChart built(chart, *ride);
    // Three weights: 1 in the middle, exp(-1/8) on either side
    EXPECT_NEAR(built.plots()[0]->samples()->y.at(2), 36.166, 0.001);
    EXPECT_EQ(built.plots()[1]->samples()->y.at(2), 100);
    // With just two samples the values stay as they are, although the chart asks for smoothing.
    EXPECT_EQ(built.plots()[2]->samples()->y.at(1), 100);
}

TEST_F(ChartBuild, SmoothingClosesShortGapsButNoLongStop)
{
    // Sample 1199 has no cadence, and the time jumps there. With 49 seconds added the gap runs
    // from 1199 to 1250 and is closed with 7; with 4799 it is far too long and stays open. In the
    // last case 900 seconds are silent around 15000, and the length of the day must not make that
    // count as short.
    const struct {
        const char* series;
        uint32_t sample;
        double value;
    } cases[] = {
        // After 20 minutes she stands at a light for 50 seconds, or sits in a café for 80 minutes.
        { "(elapsedtime+if(elapsedtime<1200,0,49),if(abs(elapsedtime-1200)>0.5,cadence))", 1199, 7 },
        { "(elapsedtime+if(elapsedtime<1200,0,4799),if(abs(elapsedtime-1200)>0.5,cadence))", 1199,
            missingValue },
        // On a day of more than eight hours her strap is silent for a quarter of an hour.
        { "({1:30000},if(abs({1:30000}-15000)>450,7))", 14999, missingValue },
    };
    chart.smoothing = 10;
    for (const auto& [series, sample, value] : cases) {
        chart.series.clear();
        addSeries(series);
        const BuiltChart built(chart, *ride);
        EXPECT_NEAR(built.plots().at(0)->samples()->y.at(sample), value, 1e-9) << series;
        // Well behind the gap the values must be untouched, so a missing value above does not come
        // from a series that failed as a whole.
        EXPECT_NEAR(built.plots()[0]->samples()->y.at(sample + 500), 7, 1e-9) << series;
    }
}

TEST_F(ChartBuild, AnnotationsTellAValueAndHideWithTheirSeries)
{
    for (const char* position : { "aboveleft", "belowright", "topleft" }) {
        // A place above or below the line tells the value at that end, 10.4 as 10 and 20.6 as 21.
        // At the top of the panel there is no single value to tell, so the title stands alone.
        PKDataSeriesConfig& series = addSeries("({1,2},{10.4,20.6})");
        series.title = "P";
        series.annotation = position;
        series.rounding = 0;
    }
    PKDataSeriesConfig& note = addSeries("5000");
    note.lineStyle = "none";
    note.annotation = "topright";
    addSeries("max(heartrate)").annotation = "topright"; // she wore no strap
    library.home->viewSettings("Test.zeq4chart:series1").setValueForKey("hidden", "1");
    const BuiltChart built(chart, *ride);

    const auto annotations = childrenOfType<PKAnnotationContent>(built.facet());
    // Three for the curves and one for the note. The maximum of a channel that the ride lacks has
    // no value and gets no annotation.
    ASSERT_EQ(annotations.size(), 4u);
    EXPECT_EQ(annotations[0]->title(), "P - 10\u2009W");
    EXPECT_EQ(annotations[1]->title(), "P - 21\u2009W");
    EXPECT_EQ(annotations[2]->title(), "P");
    // The annotation of a hidden series is still built, so the ones after it keep their places in
    // the list.
    EXPECT_FALSE(annotations[1]->isVisible() || built.plots()[1]->isVisible());
    // The note of 5000 draws no line, so it must not stretch the axis beyond the largest value
    // drawn.
    EXPECT_EQ(built.facet().yAxes().at(0)->maximum(), 20.6);
}

TEST_F(ChartBuild, AnnotationsNameTheirRangeOnlyWhereValuesDiffer)
{
    for (const char* expression : { "sftp", "max(power)" }) {
        PKDataSeriesConfig& series = addSeries(expression);
        series.title = expression;
        series.annotation = "topright";
        series.rounding = 0;
    }
    const std::string early = addRange(0, 100), late = addRange(200, 100);
    ride->setTransientRange(10, 20);
    const std::string selected(RangeId::transient);
    const std::string shared = "sftp - 250\u2009W";
    // Both ranges have the same sftp, so one label without a range will do. The maxima differ, 10
    // W up to second 100 and 30 W up to 300, so each label names its range. A selection within a
    // range adds no label, and with one range left its name is not needed.
    const std::pair<std::vector<std::string>, std::vector<std::string>> cases[] = {
        { { early, late },
            { shared, "max(power) - " + early + " - 10\u2009W", "max(power) - " + late + " - 30\u2009W" } },
        { { early, selected }, { shared, "max(power) - 10\u2009W" } }, // which is only marked
    };
    for (const auto& [ranges, expected] : cases) {
        const BuiltChart built(chart, *ride, { .ranges = ranges });
        std::vector<std::string> labels;
        for (const auto* annotation : childrenOfType<PKAnnotationContent>(built.facet()))
            labels.emplace_back(annotation->title());
        EXPECT_EQ(labels, expected);
    }
}

TEST_F(ChartBuild, AlwaysEndsWithAWordToItsWidget)
{
    struct FailingThread : PKChartThread {
        using PKChartThread::PKChartThread;
        // Stands for a failure in the middle of the work. The exception must not leave the thread
        // but end up in its message.
        std::unique_ptr<PKExpressionParser> createParser() override { throw std::runtime_error("no room"); }
    };
    ShownWindow window;
    const auto messageOf = [&](PKDocumentBase* document, const char* range = "all") {
        FailingThread thread(window.mailbox(), chart, document, { range }, {});
        thread.start();
        thread.wait();
        const std::string word = "chartthread completed " + thread.buildId();
        // The word is posted from another thread and arrives only once the event loop runs. It
        // holds the id of this build, so words of earlier builds are not counted, and it must come
        // exactly once.
        EXPECT_TRUE(QTest::qWaitFor([&] { return std::ranges::count(window.actions, word) == 1; }));
        return thread.blankMessage();
    };
    EXPECT_THAT(messageOf(nullptr), HasSubstr("no athlete or workout"));
    EXPECT_THAT(messageOf(ride, "unknown"), HasSubstr("This chart is blank because no range is selected."));
    // The parser would throw here too, so this message shows that the series are checked before a
    // parser is made.
    EXPECT_THAT(messageOf(ride), HasSubstr("no data series are configured"));
    addSeries("x");
    EXPECT_THAT(messageOf(ride), HasSubstr("no room"));
    chart.type = GraphType(2);
    // With a series in place the parser would fail again, so the type must be checked before it.
    EXPECT_THAT(messageOf(ride), HasSubstr("type is unknown"));
    chart.type = GraphType::Report;
    chart.rangeMode = RangeMode(4);
    EXPECT_THAT(messageOf(ride), HasSubstr("This report is blank because its way of showing ranges"));

    // Removes the words of the earlier builds, so that the list below holds what was sent from
    // here on.
    window.actions.clear();
    FailingThread cancelled(window.mailbox(), chart, ride, {}, {});
    // Asked to quit before it runs, the thread must send no word.
    cancelled.requestQuit();
    cancelled.run();
    // Sent after the cancelled run, to give the wait something that is sure to come. If the list
    // then holds this entry alone, the thread was silent.
    window.postAction("test", "last", {});
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window.actions.empty(); }));
    EXPECT_THAT(window.actions, ElementsAre("test last"));
}
