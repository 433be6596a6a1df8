/*
 * Drives chart widgets with made-up mouse events and notices, then checks cursors, legends,
 * selections, zooming, menus and rebuilds. A typical test shows a chart in a TestPane, turns axis
 * values or content names into points with pointAt and middleOf, and sends events there through
 * click, drag and moveMouse; useMenu answers the popup menu that such a gesture opens. The ride's
 * power is a tenth of its time, so expected readings follow from the second pointed at. A build
 * can still be running when the call that started it returns, so waitForChart has to come between
 * a change and a look at the new content.
 */
#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/axes/PKYAxisGraphContent.h"
#include "charts/contents/legend/PKLegendItem.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/PKGraphContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "core/app/PKNotices.h"
#include "core/documents/OpenedDocument.h"
#include "platform/controls/PANativePeer.h"
#include "support/BuiltChart.h"
#include "support/ChartedRide.h"
#include "support/soakRounds.h"
#include "widgets/contents/PKImage.h"
#include "widgets/dialogs/PKDialogHooks.h"

#include <QClipboard>
#include <QMenu>
#include <QTest>
#include <QTimer>

namespace {
// The widget must have finished a build that gave content, since graphContent() is dereferenced
// unchecked; at() throws for an index beyond the last facet.
PKFacetContent& facetOf(const PKGraphWidget& widget, size_t index = 0)
{
    return *widget.graphContent()->facets().at(index);
}

AxisRange shownRange(const PKGraphWidget& widget, size_t facet = 0)
{
    const PKXAxisGraphContent& axis = *facetOf(widget, facet).xAxis();
    return { axis.minimum(), axis.maximum() };
}

// The offsets of the facet, its plot and the axis value add up to x, while y lies 20 pixels below
// the top of the plot. The test of scattered samples relies on being that near the top.
QPointF pointAt(const PKGraphWidget& widget, double x, size_t facetIndex = 0)
{
    const PKFacetContent& facet = facetOf(widget, facetIndex);
    return { facet.frame().x + facet.plotRect().x + facet.xAxis()->valueToPixel(x),
        facet.frame().y + facet.plotRect().y + 20 };
}

// Throws when the name is not found, which GoogleTest reports as a failure with this text; its
// ASSERT macros cannot be used in a function that returns a value.
QPointF middleOf(const PKGraphWidget& widget, std::string_view contentName)
{
    const PKContent* const content = widget.graphContent()->descendantNamed(contentName);
    if (!content)
        throw std::runtime_error("The chart has no " + std::string(contentName));
    const PKRect frame = content->convertRectToAncestor(nullptr, content->frame());
    return { frame.x + frame.width / 2, frame.y + frame.height / 2 };
}

// Qt tells the button that caused an event from the buttons still held: a move has no cause but
// keeps the held button, and a release names its button while none is held any more. sendEvent
// returns after the event has been handled, so its direct effects can be read at once.
void sendMouse(const PKGraphWidget& widget, QEvent::Type type, QPointF point, Qt::MouseButton button)
{
    QMouseEvent event(type, point, point, type == QEvent::MouseMove ? Qt::NoButton : button,
        type == QEvent::MouseButtonRelease ? Qt::NoButton : button, Qt::NoModifier);
    QCoreApplication::sendEvent(windowOf(widget), &event);
}

void moveMouse(const PKGraphWidget& widget, QPointF point)
{
    sendMouse(widget, QEvent::MouseMove, point, Qt::NoButton);
}

// The first move brings the hover state to the starting point before the press. Equal points leave
// out the moves in between, which makes a click; otherwise a stop halfway comes before the end, so
// the widget sees the drag under way.
void drag(const PKGraphWidget& widget, QPointF from, QPointF to, Qt::MouseButton button = Qt::LeftButton,
    QEvent::Type press = QEvent::MouseButtonPress)
{
    moveMouse(widget, from);
    sendMouse(widget, press, from, button);
    if (from != to) {
        sendMouse(widget, QEvent::MouseMove, (from + to) / 2, button);
        sendMouse(widget, QEvent::MouseMove, to, button);
    }
    sendMouse(widget, QEvent::MouseButtonRelease, to, button);
}

void click(const PKGraphWidget& widget, QPointF point, Qt::MouseButton button = Qt::LeftButton)
{
    drag(widget, point, point, button);
}

// Answers the entries of the menu that the gesture opens: "Hide*" is ticked, "-" a line. The path of titles
// leads to what is chosen.
std::string useMenu(
    const std::function<void()>& gesture, const QStringList& path = {},
    const std::function<void()>& meanwhile = [] {})
{
    QStringList entries;
    QTimer whenOpen;
    whenOpen.setSingleShot(true);
    whenOpen.callOnTimeout([&] {
        // meanwhile() may delete the menu together with its widget; the QPointer then turns null
        // and the path is not followed.
        QPointer<QMenu> menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!menu)
            return;
        for (const QAction* action : menu->actions())
            entries << (action->isSeparator() ? "-" : action->text() + (action->isChecked() ? "*" : ""));
        meanwhile();
        for (const QString& title : menu ? path : QStringList()) {
            const auto actions = menu->actions();
            const auto chosen = std::ranges::find(actions, title, &QAction::text);
            if (chosen == actions.end())
                break;
            menu->setActiveAction(*chosen);
            // A title with a submenu leads the search on into it, and one without is triggered by
            // the Return key.
            if ((*chosen)->menu())
                menu = (*chosen)->menu();
            else
                QTest::keyClick(menu, Qt::Key_Return);
        }
        // Submenus are popups of their own, so closing goes on until none is left; an open one
        // would keep the gesture from returning.
        while (QWidget* const popup = QApplication::activePopupWidget())
            popup->close();
    });
    // Started before the gesture, because an open menu runs its own event loop and holds the
    // gesture up until it closes; the timer fires inside that loop. If no menu opens, the list
    // stays empty and so does the answer.
    whenOpen.start(0);
    gesture();
    return entries.join('|').toStdString();
}

std::string clickItem(const PKGraphWidget& widget, const std::string& name, const QStringList& path = {})
{
    return useMenu([&] { click(widget, middleOf(widget, name)); }, path);
}

// Looks at the first facet only. Grid lines show up as a plot with an empty series name.
std::vector<std::string> visibleSeries(const PKGraphWidget& widget)
{
    std::vector<std::string> names;
    for (const PKPlotContent* plot : facetOf(widget).plots()) {
        if (plot->isVisible())
            names.push_back(plot->seriesName());
    }
    return names;
}

// An hour whose power is a tenth of the time, in five laps.
class GraphWidget : public testing::Test, public ChartedRide {
protected:
    // The laps begin at seconds 0, 600, 900, 1800 and 2220 and add up to 3600, numbers that the
    // tests below count on.
    GraphWidget()
        : ChartedRide({ { 600, 0.6 }, { 300, 1 }, { 900, 0.6 }, { 420, 1.1 }, { 1380, 0.7 } })
    {
        // Sample n gets n / 10 watts, from 0.1 to 360. The end lies half a step beyond 360 so that
        // rounding can neither drop the last of the 3600 values nor add another.
        ride->editFrames([](PKDataFrameList& frames) {
            *frames.frames().front()->findVector("power") = PKVector::makeRange(0.1, 360.05, 0.1);
        });
        chart.setName("Test.zeq4chart");
        chart.rangeMode = RangeMode::Highlight;
        chart.xAxis("HHMMSS").minimum = 0;
        addSeries(chart, "power", "HHMMSS", "WATTS");
        addSeries(chart, "heartrate", "HHMMSS", "BPM");
    }

    PKWorkoutGraphConfig chart;
    // The ride belongs to a base class and is therefore ready when the pane is made. The pane is
    // also destroyed before the chart and the ride, since members go in reverse order and bases
    // last.
    TestPane pane { ride, { 1000, 600 } };
};
} // namespace

TEST_F(GraphWidget, OneCursorRunsThroughChartsOfTheSameUnits)
{
    PKGraphWidget& pointed = showChart(pane, chart);
    chart.seriesLayout = SeriesLayout::Facet;
    PKGraphWidget& lanes = showChart(pane, chart);
    // A curve over durations has other x units, HMSSHORT instead of HHMMSS, so it must not take up
    // the cursor of the other two.
    PKWorkoutGraphConfig curve;
    addSeries(curve, "meanmax(power)", "HMSSHORT", "WATTS");
    PKGraphWidget& other = showChart(pane, curve);

    moveMouse(pointed, pointAt(pointed, 1200));
    EXPECT_EQ(pane.cursor().x, 1200);
    EXPECT_EQ(lanes.cursorContentNamed("facet0X").frame().x, std::round(pointAt(lanes, 1200).x()));
    EXPECT_EQ(lanes.cursorContentNamed("facet1X").frame().x, std::round(pointAt(lanes, 1200).x()));
    EXPECT_FALSE(lanes.cursorContentNamed("facet0Y").isVisible());
    EXPECT_TRUE(facetOf(lanes).plots().front()->legendItem()->text().ends_with("120 W"));
    EXPECT_FALSE(other.cursorContentNamed("facet0X").isVisible());
    // This point lies outside the plot, and the cursor stays where it was.
    moveMouse(pointed, { 1, 1 });
    EXPECT_EQ(pane.cursor().x, 1200);

    // A click pins the cursor, and later moves leave it at 1500 until the next click lets go. Its
    // line is dotted while it follows the mouse and solid while pinned.
    click(pointed, pointAt(pointed, 1500));
    moveMouse(pointed, pointAt(pointed, 100));
    EXPECT_EQ(pane.cursor().x, 1500) << "pinned";
    EXPECT_FALSE(lanes.cursorContentNamed("facet0X").isDotted());
    click(pointed, pointAt(pointed, 100));
    EXPECT_TRUE(lanes.cursorContentNamed("facet0X").isDotted());

    // With a tracked series, its lane gains the horizontal line and the other lane loses the
    // vertical one.
    library.home->viewSettings(chart.name()).setValueForKey("track", "series0|all");
    moveMouse(pointed, pointAt(pointed, 1200));
    EXPECT_TRUE(lanes.cursorContentNamed("facet0Y").isVisible());
    EXPECT_FALSE(lanes.cursorContentNamed("facet1X").isVisible());
    EXPECT_EQ(facetOf(lanes).xAxis()->cursorValue(), 1200) << "the other lane shares that axis";
    // Showing the chart without the tracked series must also clear the setting that named it.
    chart.removeSeries("series0");
    showChart(pane, chart);
    EXPECT_EQ(library.home->viewSettings(chart.name()).valueForKey("track"), "");
}

TEST_F(GraphWidget, TheLabelOfATrackedBarStandsAtTheEndOfItsLine)
{
    chart.removeSeries("series1");
    // The new series is called series2, not by the freed name series1, and stands on series0 in
    // the stack.
    addSeries(chart, "power", "HHMMSS", "WATTS");
    for (PKDataSeriesConfig& series : chart.series)
        series.chartType = "stackedbar";
    library.home->viewSettings(chart.name()).setValueForKey("track", "series2|all");
    PKGraphWidget& bars = showChart(pane, chart);
    PKWorkoutGraphConfig curve;
    addSeries(curve, "meanmax(power)", "HMSSHORT", "WATTS");
    PKGraphWidget& other = showChart(pane, curve);

    moveMouse(bars, pointAt(bars, 1200));
    EXPECT_NEAR(bars.yAxisForUnits("WATTS")->cursorValue(), 240, 1e-6) << "120 W on top of 120 W";
    // Pointing into a chart of other x units must take the reading off the bars' axis instead of
    // leaving 240 behind.
    moveMouse(other, pointAt(other, 60));
    EXPECT_TRUE(isMissingValue(bars.yAxisForUnits("WATTS")->cursorValue()));
}

TEST_F(GraphWidget, OverlappedRangesHaveOneCursorInAllFacets)
{
    chart.rangeMode = RangeMode::Overlap;
    chart.seriesLayout = SeriesLayout::Facet;
    // Lap 2 runs from 600 to 900 and lap 4 from 1800 to 2220. Laid over each other from 600, the
    // longer one with its 420 seconds ends the axis at 1020.
    pane.ranges = { lap(2), lap(4) };
    PKGraphWidget& widget = showChart(pane, chart);
    EXPECT_EQ(shownRange(widget), AxisRange(600, 1020));

    moveMouse(widget, pointAt(widget, 1000)); // where only the later lap has samples
    for (const size_t facet : { 0, 1 }) {
        EXPECT_EQ(facetOf(widget, facet).xAxis()->cursorValue(), 1000);
        EXPECT_EQ(widget.cursorContentNamed(facetOf(widget, facet).name() + 'X').frame().x,
            std::round(pointAt(widget, 1000).x()));
    }
    // Second 1000 is 400 seconds into the laps, which for lap 4 is second 2200 of the ride, hence
    // 220.
    EXPECT_TRUE(facetOf(widget).plots().back()->legendItem()->text().ends_with("220"));

    drag(widget, pointAt(widget, 600), pointAt(widget, 700));
    EXPECT_EQ(ride->transientRange()->start(), 600) << "not from the start of the ride";
}

TEST_F(GraphWidget, TheLegendFollowsEachOfTheCombinedRanges)
{
    chart.rangeMode = RangeMode::Combine;
    pane.ranges = { lap(2), lap(4) };
    PKGraphWidget& widget = showChart(pane, chart);
    const PKLegendItem& item = *facetOf(widget).plots().front()->legendItem();
    // Second 700 lies in lap 2 and 2000 in lap 4, so the one legend item has to read 70 W and then
    // 200 W from different ranges.
    for (const double seconds : { 700, 2000 }) {
        moveMouse(widget, pointAt(widget, seconds));
        EXPECT_TRUE(item.text().ends_with(formatString("%g W", seconds / 10))) << item.text();
    }
}

TEST_F(GraphWidget, ScatteredSamplesAreFoundInThePlane)
{
    chart = {};
    addSeries(chart, "({90,60,90,70},{100,200,300,150})", "RPM", "WATTS");
    PKGraphWidget& widget = showChart(pane, chart);
    // Two samples share x = 90, with 100 and 300 watts. The mouse is near the top of the plot, so
    // 300 is the closer one, and the cursor takes the sample's 90 instead of the 88 pointed at.
    moveMouse(widget, pointAt(widget, 88));
    EXPECT_EQ(pane.cursor(), (PKChartCursor { 90, "RPM", 300, "WATTS" }));
    EXPECT_TRUE(widget.cursorContentNamed("facet0Y").isVisible());
    EXPECT_TRUE(facetOf(widget).plots().front()->legendItem()->text().ends_with("300 W"));
}

TEST_F(GraphWidget, ADragAcrossStackedRowsBecomesARangeThatLasts)
{
    PKGraphWidget& widget = showChart(pane, PKWorkoutStackedPanelConfig());
    // Makes the plot 800 pixels wide: what the axis leaves free of the 1000 pixels is kept and 800
    // added, so an axis of 920 would give a frame of 880. At a pixel a second, 3600 seconds then
    // fill four rows and half of a fifth.
    widget.setFrame({ 0, 0, 1000 + 800 - facetOf(widget).xAxis()->frame().width, 600 });
    waitForChart(widget);
    ASSERT_EQ(widget.graphContent()->facets().size(), 5u);
    EXPECT_EQ(shownRange(widget, 1), AxisRange(800, 1600));
    EXPECT_EQ(facetOf(widget, 4).xAxis()->frame().width, 400);
    EXPECT_EQ(facetOf(widget, 4).plots().front()->samples(), facetOf(widget).plots().front()->samples());
    EXPECT_EQ(widget.contentSize().width, widget.size().width);

    const PKGraphContent* const rows = widget.graphContent();
    EXPECT_EQ(widget.renderImage()->height(), 144);
    EXPECT_TRUE(!widget.isBusy() && widget.graphContent() == rows) << "a picture starts no build";

    std::string edited;
    // The replacement below refers to a string of this test, and the hooks outlive the test, so
    // the old ones are kept here and put back once the menu is done.
    const auto hooks = dialogHooks();
    dialogHooks().runWorkoutRangeDialog
        = [&](PKWidgetBase*, PKWorkoutRangeItem* range) { return edited = range->name(); };
    const auto select = [&] { drag(widget, pointAt(widget, 120), pointAt(widget, 900, 1), Qt::RightButton); };
    EXPECT_EQ(useMenu(select, { "Save Selection" }),
        "Save Selection|Zoom Selection|-|Select All|-|Zoom Previous|Zoom Fit All");
    dialogHooks() = hooks;
    EXPECT_EQ(pane.selectedRanges(), (std::vector<std::string> { "all", edited }));
    EXPECT_TRUE(pane.isCursorTracking());
    EXPECT_EQ(widget.selections().front().contents().size(), 4u) << "a tint and a name in two rows";

    // The path is copied while the ride is still open. Widgets, rides and library all go before
    // the document is opened again, so the range found is the one that was stored.
    const std::string path = ride->path();
    pane.deleteChildren();
    closeRides();
    library.restart();
    const OpenedDocument<PKWorkoutDocument> reopened(path);
    const auto saved = reopened->findRange(edited);
    ASSERT_TRUE(saved);
    // A selection begins a second before its first sample, so a drag from 120 starts at 119, and
    // 900 - 119 gives 781. The pair is start and length, although AxisRange holds minimum and
    // maximum in shownRange.
    EXPECT_EQ(std::pair(saved->start(), saved->length()), AxisRange(119, 781));
    EXPECT_TRUE(saved->tags().contains(RangeTag::user));
}

TEST_F(GraphWidget, StackedRowsHaveLimits)
{
    chart.isStacked = true;
    PKGraphWidget& widget = showChart(pane, chart);
    // Ninety pixels are too narrow for stacked rows, so the widget ends up without content, and
    // facetOf could not be used on it.
    widget.setFrame({ 0, 0, 90, 600 });
    waitForChart(widget);
    EXPECT_FALSE(widget.graphContent());

    chart.series.pop_back();
    ride->editFrames([](PKDataFrameList& frames) {
        std::vector<double> times = frames.frames().front()->findVector("elapsedtime")->values();
        // At about a pixel a second, 4e8 seconds would take more than 400,000 rows in a pane of
        // 1000 pixels; the count stops at 1000.
        times.back() = 4e8; // the clock was set
        *frames.frames().front()->findVector("elapsedtime") = PKVector(times);
    });
    ride->entireRange()->setLength(4e8);
    EXPECT_EQ(showChart(pane, chart).graphContent()->facets().size(), 1000u);
}

TEST_F(GraphWidget, SelectsZoomsAndPans)
{
    PKGraphWidget& widget = showChart(pane, chart);
    // The release lies far to the right of the pane. The selection must end with the ride: 2999 +
    // 601 = 3600.
    drag(widget, pointAt(widget, 3000), { 5000, 100 });
    ASSERT_TRUE(ride->transientRange()) << "a drag past the edge keeps its selection";
    EXPECT_EQ(
        std::pair(ride->transientRange()->start(), ride->transientRange()->length()), AxisRange(2999, 601));
    EXPECT_EQ(clickItem(widget, "range|\ttransient", { "Zoom Selection" }),
        "Save Selection|Zoom Selection|Zoom Previous|Zoom Fit All|-|Cut|Copy|Clear");
    EXPECT_EQ(shownRange(widget), AxisRange(2999, 3600));

    const QPointF axis = middleOf(widget, "xaxisHHMMSS");
    // Dragging the axis right by the width of 100 seconds shows what lies 100 seconds earlier,
    // 2899 instead of 2999. No menu may open, hence the empty answer.
    EXPECT_EQ(useMenu([&] { drag(widget, axis, axis + pointAt(widget, 3300) - pointAt(widget, 3200)); }), "");
    EXPECT_NEAR(shownRange(widget).first, 2899, 0.01);
    drag(widget, axis, axis - QPointF(400, 0));
    EXPECT_NEAR(shownRange(widget).first, 2999, 0.01) << "stops at the end of the ride";
    // A move of one pixel still counts as a click, so the axis opens its menu instead of panning.
    EXPECT_EQ(useMenu([&] { drag(widget, axis, axis + QPointF(1, 0)); }), "Configure...");

    click(widget, pointAt(widget, 3300));
    EXPECT_TRUE(!ride->transientRange() && pane.isCursorTracking() && widget.selections().empty());
    // Zooming out goes back to the level before, here the one zoomed and panned to above, and not
    // to the whole ride.
    widget.zoomIn(*ride->findRange(lap(2)));
    widget.zoomOut();
    EXPECT_EQ(shownRange(widget), AxisRange(2999, 3600));
    widget.zoomReset();
    EXPECT_EQ(shownRange(widget), AxisRange(0, 3600));
    useMenu([&] { click(widget, pointAt(widget, 10), Qt::RightButton); }, { "Select All" });
    EXPECT_EQ(ride->transientRange()->length(), 3600);
}

// The toolkit takes the press of such a drag for a double click.
TEST_F(GraphWidget, ADragRightAfterAClickSelects)
{
    PKGraphWidget& widget = showChart(pane, chart);
    const QPointF place = pointAt(widget, 600);
    const auto pressAgainAndMoveTo = [&](QPointF end) {
        click(widget, place);
        drag(widget, place, end, Qt::LeftButton, QEvent::MouseButtonDblClick);
    };
    // With nothing selected, the first click pins the cursor and the second press, released
    // without a move, lets it go.
    pressAgainAndMoveTo(place);
    EXPECT_TRUE(!ride->transientRange() && pane.isCursorTracking()) << "held, and let go";
    pressAgainAndMoveTo(pointAt(widget, 1800));
    ASSERT_TRUE(ride->transientRange());
    EXPECT_EQ(
        std::pair(ride->transientRange()->start(), ride->transientRange()->length()), AxisRange(599, 1201));
    EXPECT_TRUE(pane.isCursorTracking());
    // A selection is left from the drag above, so this time the first click only removes it and
    // the second one pins the cursor.
    pressAgainAndMoveTo(place);
    EXPECT_TRUE(!ride->transientRange() && !pane.isCursorTracking()) << "unmarked, and held";
}

TEST_F(GraphWidget, ADragGoesOnWhenTheListOfRangesSelectsIt)
{
    chart.rangeMode = RangeMode::Combine;
    PKGraphWidget& widget = showChart(pane, chart);
    moveMouse(widget, pointAt(widget, 600));
    // Press, moves and release are sent one by one instead of through drag(), because the rebuild
    // has to fall in the middle of the gesture.
    sendMouse(widget, QEvent::MouseButtonPress, pointAt(widget, 600), Qt::LeftButton);
    sendMouse(widget, QEvent::MouseMove, pointAt(widget, 900), Qt::LeftButton);
    pane.sendNotice(Notice::rangeSelectionChanged);
    waitForChart(widget);
    sendMouse(widget, QEvent::MouseMove, pointAt(widget, 1800), Qt::LeftButton);
    sendMouse(widget, QEvent::MouseButtonRelease, pointAt(widget, 1800), Qt::LeftButton);
    ASSERT_TRUE(ride->transientRange());
    EXPECT_EQ(
        std::pair(ride->transientRange()->start(), ride->transientRange()->length()), AxisRange(599, 1201));
    pane.sendNotice(Notice::rangeSelectionChanged);
    waitForChart(widget);
    EXPECT_NEAR(pane.cursor().x, 1800, 5) << "the cursor stays where the drag has ended";
}

TEST(ZoomHistory, KeepsOnlyLevelsThatStillHoldData)
{
    // Levels of 40 to 90 and 70 to 80 are zoomed in on a base of 0 to 100, whose end then moves.
    // With an end of 75 both are cut short there; with 60 the inner one starts beyond the data and
    // goes; with 30 both go, and just the base is left.
    const std::pair<double, std::vector<AxisRange>> cases[] = {
        { 200, { { 70, 80 }, { 40, 90 }, { 0, 200 } } },
        { 75, { { 70, 75 }, { 40, 75 }, { 0, 75 } } },
        { 60, { { 40, 60 }, { 0, 60 } } },
        { 30, { { 0, 30 } } },
    };
    for (const auto& [end, expected] : cases) {
        PKZoomHistory history;
        history.setBase({ { "DATE", { 0, 100 } } });
        history.zoomIn("DATE", { 40, 90 });
        history.zoomIn("DATE", { 70, 80 });
        history.setBase({ { "DATE", { 0, end } } });
        std::vector<AxisRange> levels;
        // The level is read before zooming out, so the innermost comes first and the base, where
        // zoomOut() gives false, is included.
        do
            levels.push_back(history.current().at("DATE"));
        while (history.zoomOut());
        EXPECT_EQ(levels, expected);
    }
    // On a scale that moves by ratio, pulling 100 to where 10 stood multiplies both ends by ten.
    EXPECT_EQ(pannedRange({ 1, 100 }, 100, 10, true, {}), AxisRange(10, 1000));
}

TEST_F(GraphWidget, BuildsOnlyForItsOwnNoticesAndOnlyWhenShown)
{
    PKGraphWidget& widget = showChart(pane, chart);
    // A row gives the notice, the document or chart it concerns and whether a build must start.
    // The same kind of notice counts for this ride or chart but not for another.
    const std::tuple<int, std::string, bool> cases[] = {
        { Notice::documentChanged, ride->path(), true },
        { Notice::documentChanged, athlete->path(), false },
        { Notice::chartChanged, chart.name(), true },
        { Notice::chartChanged, "Other.zeq4chart", false },
        { Notice::unitsOrWeekChanged, "", true },
        { Notice::rangesChanged, "", false },
        { Notice::progress, "", false },
    };
    for (const auto& [flags, subject, builds] : cases) {
        const PKStringObject hint(subject);
        pane.sendNotice(flags, &hint);
        // Read at once, before the wait, isBusy() shows whether the notice itself started a build;
        // the wait then leaves the widget idle for the next row.
        EXPECT_EQ(widget.isBusy(), builds) << flags << subject;
        waitForChart(widget);
    }

    pane.sendNotice(Notice::documentShown);
    chart.series.pop_back();
    widget.setPanelConfig(&chart);
    // A hidden pane starts no build for the notice. Shown again, the chart must match its new
    // definition, which has lost the heart rate and so the BPM axis.
    pane.setVisible(false);
    waitForChart(widget);
    pane.sendNotice(Notice::chartChanged);
    EXPECT_FALSE(widget.isBusy());
    pane.setVisible(true);
    waitForChart(widget);
    EXPECT_TRUE(widget.yAxisForUnits("WATTS") && !widget.yAxisForUnits("BPM"));
}

TEST_F(GraphWidget, ItemsShowTheirPlotsAloneAndHaveMenus)
{
    using Names = std::vector<std::string>;
    addSeries(chart, "power/2", "HHMMSS", "WATTS").chartType = "stackedbar";
    addSeries(chart, "cadence", "HHMMSS", "RPM");
    // Whether a series is hidden is kept in the view settings, under the names of chart and
    // series, and not in the chart itself.
    for (const char* hidden : { ":series2", ":series3" })
        library.home->viewSettings(chart.name() + hidden).setValueForKey("hidden", "1");
    PKGraphWidget& widget = showChart(pane, chart);
    // Pointing at an item shows its plots alone, even a hidden one when it is that plot's own
    // legend item; a new layout or leaving the widget brings back the usual two.
    moveMouse(widget, middleOf(widget, "legend|series1|all"));
    EXPECT_EQ(visibleSeries(widget), Names { "series1" });
    widget.relayout();
    EXPECT_EQ(visibleSeries(widget), (Names { "series0", "series1" }));
    moveMouse(widget, middleOf(widget, "yaxisBPM"));
    EXPECT_EQ(visibleSeries(widget), (Names { "series1", "" })) << "with its grid lines";
    moveMouse(widget, middleOf(widget, "yaxisWATTS"));
    EXPECT_EQ(visibleSeries(widget), (Names { "series0", "" })) << "others stand in the place of hidden bars";
    moveMouse(widget, middleOf(widget, "legend|series2|all"));
    EXPECT_EQ(visibleSeries(widget), Names { "series2" });
    widget.mouseExit();
    EXPECT_EQ(visibleSeries(widget), (Names { "series0", "series1" }));

    EXPECT_EQ(clickItem(widget, "legend|series2|all"), "Track with cursor|Hide*|-|Configure power/2...");
    EXPECT_EQ(clickItem(widget, "yaxisWATTS"), "Always Show Grid Lines for W|-|Configure...");
    EXPECT_EQ(clickItem(widget, "legend|series0|all", { "Line weight", "Thick" }),
        "Track with cursor|Hide|-|Line style|Line weight|Symbol style|Symbol size|-|Configure power...");
    EXPECT_EQ(pane.actions.back(), "seriespopup clicked lineweightthick");
    EXPECT_EQ(widget.pressedItemName(), "legend|series0|all");

    click(widget, pointAt(widget, 1200)); // pins the cursor
    clickItem(widget, "legend|series3|all"); // whose axis is hidden, too
    widget.mouseExit();
    EXPECT_TRUE(facetOf(widget).plots().front()->legendItem()->text().ends_with("120 W"));

    widget.markAsTile();
    std::vector<bool> enabled;
    // The entries are examined through the third argument because they can be reached only while
    // the menu is open. Without the separator there are three, and on a tile all of them must be
    // disabled.
    useMenu([&] { click(widget, middleOf(widget, "legend|series2|all")); }, {},
        [&] {
            for (const QAction* action : QApplication::activePopupWidget()->actions()) {
                if (!action->isSeparator())
                    enabled.push_back(action->isEnabled());
            }
        });
    EXPECT_EQ(enabled, std::vector(3, false));
}

TEST_F(GraphWidget, CutCopiesWhatItClearsAlsoAfterARebuild)
{
    pane.ranges = { lap(5) };
    // Lap 5 now ends at 2220 + 2000 = 4220, well after the last sample at 3600, so the 1380
    // samples from 2221 on are what can be cut.
    ride->findRange(lap(5))->setLength(2000); // beyond the last sample
    PKGraphWidget& widget = showChart(pane, chart);
    useMenu([&] { click(widget, middleOf(widget, "range|" + lap(5))); }, { "Cut", "All Channels" },
        [&] {
            // This rebuild runs while the menu is open, so the entry chosen afterwards must still
            // act on the same range.
            widget.startChartThread();
            waitForChart(widget);
        });
    const QStringList lines = QGuiApplication::clipboard()->text().split('\n', Qt::SkipEmptyParts);
    ASSERT_EQ(lines.size(), 1 + 1380);
    EXPECT_TRUE(lines[1].startsWith("0:37:01\t") && lines[1].contains("\t222.1\t")) << lines[1].toStdString();
    EXPECT_TRUE(lines.back().startsWith("1:00:00\t") && lines.back().contains("\t360\t"));
    // Of 3600 power values, 2220 are left after the 1380 that went to the clipboard.
    EXPECT_EQ(ride->findDataFrame("power")->findVector("power")->countValid().valueAt(0), 2220);
    EXPECT_TRUE(widget.isBusy());
}

TEST_F(GraphWidget, OfAnAthleteShowsNewRidesLinksThemAndSavesDates)
{
    const auto waitForAthlete = [&] { waitUntil([&] { return !athlete->isUpdating(); }); };
    addRide(20, { { 60, 1 } });
    waitForAthlete();
    PKAthleteGraphConfig history;
    history.rangeMode = RangeMode::Highlight;
    addSeries(history, "duration", "DATE", "HHMMSS");
    TestPane athletePane(athlete);
    athletePane.ranges = { "all" };
    PKGraphWidget& widget = showChart(athletePane, history);

    const double today = PKDate::today().dayNumber();
    addRide(0, { { 120, 1 } });
    waitForAthlete();
    const PKStringObject path(athlete->path());
    // The path in the notice names the athlete's own document, which makes the widget build again
    // and take in the ride added today.
    athletePane.sendNotice(Notice::documentChanged, &path);
    waitForChart(widget);
    EXPECT_GE(shownRange(widget).second, today);

    const auto openMenu = [&] { click(widget, pointAt(widget, today - 1), Qt::RightButton); };
    const std::string entries = useMenu(openMenu);
    // The entry's title is not known beforehand, so it is read from the first menu, up to the
    // first bar, and chosen in a second one.
    useMenu(openMenu, { QString::fromStdString(entries.substr(0, entries.find('|'))) });
    ASSERT_EQ(athletePane.openedLinks.size(), 1u) << entries;
    EXPECT_NE(athletePane.openedLinks[0].find(ride->fileName()), std::string::npos);

    drag(widget, pointAt(widget, today - 19), pointAt(widget, today - 1));
    EXPECT_EQ(clickItem(widget, "range|\ttransient", { "Save Selection" }),
        "Save Selection|Zoom Selection|Zoom Previous|Zoom Fit All");
    const auto saved = athlete->findRange(athletePane.ranges.back());
    // The start can carry a time of day, which floor removes before the days are compared.
    EXPECT_EQ(std::floor(saved->start()), today - 20);
    EXPECT_NEAR(saved->length(), 20, 0.001);
    EXPECT_TRUE(clickItem(widget, "range|" + saved->name()).starts_with("Edit " + saved->displayName()));
}

// A workout's bar stands at its start, and a day's at its midnight.
TEST_F(GraphWidget, ASelectedDayIsMarkedWhereItsBarStands)
{
    for (const unsigned daysAgo : { 2, 1, 0 })
        addRide(daysAgo, { { 600, 1 } });
    waitUntil([&] { return !athlete->isUpdating(); });
    // The second value is where the mark of the day begins, in days from its midnight. A bar drawn
    // at midnight sits in the middle of its mark, which starts half a day earlier; a workout's bar
    // falls within the day, so its mark starts at 0.
    for (const auto& [expression, lastMidnight] :
        { std::pair("tl(tss,ctlconstant)", -0.5), std::pair("tss", 0.0) }) {
        PKAthleteGraphConfig days;
        days.rangeMode = RangeMode::Highlight;
        addSeries(days, expression, "DATE", "TSS").chartType = "bar";
        TestPane athletePane(athlete, { 1000, 600 });
        athletePane.ranges = { "all", std::string(RangeId::transient) };
        const double today = PKDate::today().dayNumber();
        athlete->setTransientRange(today, 1);
        PKGraphWidget& widget = showChart(athletePane, days);
        ASSERT_EQ(widget.selections().size(), 1u);
        const PKFacetContent& facet = facetOf(widget);
        EXPECT_NEAR(widget.selections().front().contents().front()->frame().x - facet.plotRect().x,
            facet.xAxis()->valueToPixel(today + lastMidnight), 1);
    }
}

// The library's end fails when a document is still open.
TEST_F(GraphWidget, SurvivesRebuildsAndClosingsAtAnyMoment)
{
    PKWorkoutGraphConfig report = chart;
    report.type = GraphType::Report;
    PKAthleteGraphConfig history;
    addSeries(history, "meanmax(power)", "HMSSHORT", "WATTS");
    const PKWorkoutStackedPanelConfig stacked;
    const PKGraphConfig* const charts[] = { &chart, &report, &stacked, &history };
    TestPane athletePane(athlete);

    for (int round = 0; round < soakRounds(20); ++round) {
        const PKGraphConfig& shown = *charts[round % 4];
        // Only history is about the athlete and goes to the athlete's pane; comparing addresses
        // tells which chart it is.
        TestPane& host = &shown == &history ? athletePane : pane;
        auto& widget = dynamic_cast<PKGraphWidget&>(*host.show(shown));
        if (round % 7 == 0)
            addRide(2 + round / 7, { { 30, 1 } });
        // In the other rounds the steps below can meet a build that is still running.
        if (round % 3 == 0)
            waitForChart(widget);
        if (round % 6 == 0 && widget.graphContent()) {
            useMenu([&] { drag(widget, pointAt(widget, 100), pointAt(widget, 300), Qt::RightButton); },
                { "Zoom Selection" },
                [&] {
                    widget.startChartThread();
                    waitForChart(widget);
                    // In rounds 0, 12 and so on the widget is deleted while its menu is open. The
                    // reference to it is dead from then on, so the code below works through host
                    // alone.
                    if (round % 12 == 0)
                        host.deleteChildren();
                });
            host.setCursorTracking(true);
        }
        host.sendNotice(Notice::documentShown);
        // Waiting zero to four milliseconds lets the build get to different points before the
        // widget is deleted.
        QTest::qWait(round % 5);
        host.deleteChildren();
    }
}

TEST_F(GraphWidget, NeedsScrollBarsOnlyWhereItDoesNotFit)
{
    chart.seriesLayout = SeriesLayout::Facet;
    PKGraphWidget& widget = showChart(pane, chart);
    for (const PKSize size : { PKSize { 701, 599 }, { 700, 200 }, { 500, 200 }, { 500, 501 } }) {
        widget.setFrame({ {}, size });
        EXPECT_EQ(widget.size().height, size.height);
        // A height of 200 is too low for the lanes, so a scroll bar takes some of the width; at
        // the other heights the widget fills its frame.
        EXPECT_EQ(widget.size().width < size.width, size.height == 200);
        EXPECT_EQ(widget.contentSize().width, widget.size().width);
    }
}

TEST_F(GraphWidget, NamesOfRangesKeepApart)
{
    pane.ranges = { lap(1), lap(2), lap(3), lap(5) };
    ride->findRange(lap(2))->setDisplayName("The long climb to the old mill");
    // This range covers the last ten seconds, inside lap 5, so its name has to find room close to
    // the right edge.
    ride->setTransientRange(3590, 10);
    PKGraphWidget& widget = showChart(pane, chart);
    float end = 0;
    for (const PKGraphSelection& selection : widget.selections()) {
        // The name is the last of a selection's contents. It must start to the right of the name
        // before and be wider than 20 pixels, and the last may not pass 1000, the width of the
        // pane.
        const PKRect label = selection.contents().back()->frame();
        EXPECT_TRUE(label.x > end && label.width > 20) << selection.rangeKey();
        end = label.right();
    }
    EXPECT_LE(end, 1000);
}

// Makes pictures of default charts and of overlapped laps instead of comparing values. The pane is
// made anew for each picture, so no pinned cursor or selected range carries over from the one
// before.
TEST(Gallery, ChartWidgets)
{
    ChartedRide data({ { 900, 0.6 }, { 240, 1.15 }, { 180, 0.5 }, { 300, 1.1 }, { 1500, 0.7 } });
    const std::vector<std::string> laps { data.lap(2), data.lap(3), data.lap(4) };
    data.ride->findRange(data.lap(3))->setDisplayName("Down to the river again");
    const auto picture
        = [&](const std::string& name, const PKGraphConfig& chart, std::vector<std::string> ranges) {
              writeGalleryPicture("chart-" + name, [&] {
                  TestPane pane(data.ride, { 900, 480 });
                  pane.ranges = ranges;
                  PKGraphWidget& widget = showChart(pane, chart);
                  // A chart without graph content offers nothing to click. Otherwise the click
                  // pins a cursor for the picture, at 300 in stacked rows because pointAt looks in
                  // the first row, where second 1000 may not fit.
                  if (widget.graphContent())
                      click(widget, pointAt(widget, chart.isStacked ? 300 : 1000));
                  return windowOf(pane)->grab();
              });
          };
    picture("laps", *defaultChart("Workout/Overlay"), laps);
    picture("lanes", *defaultChart("Workout/All Channels"), laps);
    picture("stacked", *defaultChart("Workout/Stacked"), laps);
    PKWorkoutGraphConfig overlapped;
    addSeries(overlapped, "power", "HHMMSS", "WATTS").color = PKColor::fromBytes(0xC4, 0x7F, 0);
    addSeries(overlapped, "heartrate", "HHMMSS", "BPM").color = PKColor::fromBytes(0xE0, 0x48, 0x4D);
    picture("overlapped", overlapped, { data.lap(2), data.lap(4) });
    overlapped.type = GraphType::Report;
    picture("report", overlapped, { data.lap(2), data.lap(4) });
}
