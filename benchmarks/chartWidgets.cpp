/*
 * Measures charts of a made-up ride of six hours in one pane that all benchmarks here share. The
 * ride is written to a file and opened once, at the first call of ridePane(). What the pane holds
 * is the state to watch: benchmarks of a first paint start from emptyPane(), while those of
 * resizing and mouse moves start from haveCharts(), which reuses charts that are already there.
 */
#include "harness.h"

#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKWriter.h"
#include "registerRooms.h"
#include "support/BuiltChart.h"
#include "support/ChartedRide.h"
#include "widgets/PKNativeWidgets.h"

namespace {

constexpr PKSize chartArea { 1200, 700 };
constexpr const char* rideChannels[]
    = { "power", "heartrate", "cadence", "speed", "elevation", "temperature" };

// In the library that is open, or in one of our own. It is nobody's, so other measurements never meet it.
std::string writeRide()
{
    registerRooms();
    PKApp& app = *PKApp::current();
    if (!app.homeDocument())
        makeLasting<TestLibrary>();
    PKWorkoutDocument ride;
    // Three parts of 7,200 s each make 21,600 s, or six hours.
    makeUpRide(ride, { { 7200, 0.7 }, { 7200, 0.8 }, { 7200, 0.6 } }, 250, 1);
    ride.updateDocument(nullptr);
    const std::string path = app.joinPath(app.homeDocument()->folderPath(), "charted.zeq4");
    PKMemoryWriter writer;
    std::string error;
    if (!ride.writeDocument(writer) || !app.writeFile(path, writer.bytes(), error))
        throw std::runtime_error(error);
    return path;
}

TestPane& ridePane()
{
    // The document has to last as long as the pane, which is given a pointer to it.
    static auto& ride = makeLasting<OpenedDocument<PKWorkoutDocument>>(writeRide());
    if (!ride)
        throw std::runtime_error(ride.error());
    static TestPane& pane = makeLasting<TestPane>(&*ride, chartArea);
    return pane;
}

const PKGraphConfig& allChannels()
{
    // Loaded once and kept, since callers get a reference into it. Measurements after the first
    // don't pay for the loading.
    static const auto chart = defaultChart("Workout/All Channels");
    return *chart;
}

void emptyPane()
{
    ridePane().deleteChildren();
    // Their windows go, too: what was not seen of a long report would be laid out while the next one is
    // measured.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    // Handles what the deletions left in the queue, so it doesn't fall into the next measurement.
    QCoreApplication::processEvents();
}

PKGraphWidget& paintedChart(const PKGraphConfig& chart)
{
    PKGraphWidget& widget = showChart(ridePane(), chart);
    // A chart that shows a message instead of its curves would be painted very quickly and pass
    // for a good result.
    if (!widget.blankMessage().empty())
        throw std::runtime_error(widget.blankMessage());
    // The paint is asked for here and not left to the event loop, so it belongs to the time
    // measured.
    widget.nativeWidget()->updateNow();
    return widget;
}

// So many charts of all channels, two abreast where there are several.
void haveCharts(size_t count)
{
    // The name "kept" tells the charts made here from one that another benchmark left in the pane,
    // such as the stacked one. `count` has to be at least 1, because an empty pane has no front
    // child to ask.
    if (ridePane().children().size() == count && ridePane().children().front()->name() == "kept")
        return;
    emptyPane();
    for (size_t i = 0; i < count; ++i) {
        PKGraphWidget& widget = paintedChart(allChannels());
        widget.setName("kept");
        if (count > 1) {
            // For eight charts a tile is 600 wide and 700 * 2 / 8 = 175 high. Chart 5 then goes to
            // column 1 and row 2, at 600, 350. An even count fills the area exactly.
            const PKSize tile { chartArea.width / 2, chartArea.height * 2 / float(count) };
            widget.setFrame({ { float(i % 2) * tile.width, float(i / 2) * tile.height }, tile });
        }
    }
    ridePane().nativeWidget()->updateNow();
}

PKWorkoutGraphConfig chartOfChannels(size_t count)
{
    PKWorkoutGraphConfig chart;
    // The channels repeat after six: of ten series, the last four are power, heartrate, cadence
    // and speed again.
    for (size_t i = 0; i < count; ++i)
        addSeries(chart, rideChannels[i % std::size(rideChannels)], "HHMMSS", "NONE");
    return chart;
}

const Benchmark firstPaintOfAllChannels({
    .name = "chart-all-channels",
    .what = "six channels of a 6 h ride, from the request to the first paint",
    .measured = [] { paintedChart(allChannels()); },
    .prepare = emptyPane,
    .milliseconds = 50,
});

const Benchmark resizeOfAllChannels({
    .name = "chart-resize",
    .what = "resize and paint that chart",
    .measured =
        [] {
            PKWidgetBase& widget = *ridePane().children().front();
            // Switches between 1,200 x 700 and 1,190 x 690, so every round is a real change of
            // size.
            const bool isFull = widget.frame().size() == chartArea;
            widget.setFrame({ {}, isFull ? PKSize { 1190, 690 } : chartArea });
            widget.nativeWidget()->updateNow();
        },
    .prepare = [] { haveCharts(1); },
    .milliseconds = 16,
});

const Benchmark cursorInEightCharts({
    .name = "chart-mouse-move",
    .what = "a move of the mouse that eight such charts follow, with their paints",
    .measured =
        [] {
            // Moves one pixel to the right each time, from 201 to 349, and then starts over at
            // 200, so no move repeats the position before it.
            static int step = 0;
            PKWidgetBase& widget = *ridePane().children().front();
            widget.mouseMove({ float(200 + ++step % 150), 90 });
            widget.nativeWidget()->updateNow();
        },
    .prepare = [] { haveCharts(8); },
    .milliseconds = 8,
});

const Benchmark firstPaintOfStacked({
    .name = "chart-stacked",
    .what = "ten series of a 6 h ride in rows, from the request to the first paint",
    .measured =
        [] {
            // Ten series out of six channels, so four of the rows show a channel a second time.
            PKWorkoutGraphConfig chart = chartOfChannels(10);
            chart.rangeMode = RangeMode::Highlight;
            chart.isStacked = true;
            paintedChart(chart);
        },
    .prepare = emptyPane,
    .milliseconds = 150,
});

const Benchmark firstPaintOfReport({
    .name = "chart-report",
    .what = "a report of 21,600 rows and six columns, until it is shown",
    .measured =
        [] {
            // One row for each second: 6 * 21,600 makes 129,600 values.
            PKWorkoutGraphConfig chart = chartOfChannels(6);
            chart.type = GraphType::Report;
            paintedChart(chart);
        },
    .prepare = emptyPane,
    .milliseconds = 500,
});

} // namespace
