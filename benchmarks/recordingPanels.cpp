/*
 * Times the map, the sensor grid and the console on one recorded ride. The ride is made up,
 * written to the library folder and opened again, and a single lasting pane shows it. shownPanel
 * keeps the panel in that pane if it is of the wanted kind and otherwise replaces it, so the
 * benchmarks can run in any order. Those that time an opening close the panel in their .prepare,
 * while the others use .prepare to have it open and painted before the clock starts.
 */
#include "harness.h"

#include "charts/definitions/panelKinds.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKWriter.h"
#include "panels/map/PKMapPanel.h"
#include "panels/sensordata/PKSensorDataPanel.h"
#include "platform/controls/PANativePeer.h"
#include "registerRooms.h"
#include "support/ChartedRide.h"
#include "support/madeUpTiles.h"

#include <QPlainTextEdit>

namespace {
// The folder comes first, since a file can't be written into one that is missing. Failure of
// either step becomes an exception with the app's error text.
void writeOrThrow(const std::string& path, std::string_view bytes)
{
    const PKApp& app = *PKApp::current();
    std::string error;
    if (!app.makeFolder(app.parentFolder(path), error) || !app.writeFile(path, bytes, error))
        throw std::runtime_error(error);
}

// Six hours of fifteen channels, which are nobody's.
std::string writeRecording()
{
    registerRooms();
    PKApp& app = *PKApp::current();
    // The recording goes into the library's folder, so a library must be open before the path is
    // built. One that is open already is used as it is.
    if (!app.homeDocument())
        makeLasting<TestLibrary>();
    PKWorkoutDocument ride;
    makeUpRide(ride, { { 21600, 0.7 } }, 250, 1);
    ride.editFrames([](PKDataFrameList& frames) {
        PKDataFrame& frame = *frames.frames().front();
        // Fills the frame up to 15 channels with copies of speed under new names: a frame that
        // starts with 9 gets extra0 to extra5. The speed channel must exist.
        for (int extra = 0; frame.channels().size() < 15; ++extra)
            frame.addVector("extra" + std::to_string(extra), frame.findVector(Channel::speed)->clone());
    });
    ride.updateDocument(nullptr);
    const std::string path = app.joinPath(app.homeDocument()->folderPath(), "recorded.zeq4");
    PKMemoryWriter writer;
    ride.writeDocument(writer);
    writeOrThrow(path, writer.bytes());
    return path;
}

TestPane& recordingPane()
{
    static auto& ride = makeLasting<OpenedDocument<PKWorkoutDocument>>(writeRecording());
    static TestPane& pane = makeLasting<TestPane>(ride.get(), PKSize { 1200, 800 });
    return pane;
}

// Handles the events that the deletion leaves behind here, so that they don't fall into the time
// of the next opening.
void closeRecordingPanel()
{
    recordingPane().deleteChildren();
    QCoreApplication::processEvents();
}

template <class Definition> PKCustomWidget& shownPanel()
{
    TestPane& pane = recordingPane();
    auto* const shown = pane.children().empty() ? nullptr : static_cast<PKCustomWidget*>(pane.children()[0]);
    // Returns without painting, so a benchmark that reuses a panel has to call updateNow itself.
    if (shown && dynamic_cast<const Definition*>(shown->panelConfig()))
        return *shown;
    pane.deleteChildren();
    PKCustomWidget& panel = *pane.show(Definition());
    QCoreApplication::processEvents(); // a window that is not exposed yet paints nothing
    pane.nativeWidget()->updateNow();
    return panel;
}

PKMapPanel& mapOnTiles()
{
    auto& map = dynamic_cast<PKMapPanel&>(shownPanel<PKMapPanelConfig>());
    // Puts each wanted tile where the map looks for its cached ones and lays out again. Once no
    // tile is wanted the loop does nothing, which keeps the repeated calls in .measured cheap.
    for (const MapTile& tile : map.mosaic()->wantedTiles()) {
        writeOrThrow(tile.cachePath(), madeUpTile());
        map.relayout();
    }
    return map;
}

PKSensorDataGrid& sensorGrid()
{
    return dynamic_cast<PKSensorDataGrid&>(*shownPanel<PKSensorDataPanelConfig>().childNamed("sensorgrid"));
}

const Benchmark panOfMap({
    .name = "panel-map-pan",
    .what = "a step of a pan over a 6 h track, with its paint",
    .measured =
        [] {
            static int step = 0;
            // x alternates between 1185 and 1190, and the button went down at 1180. So each step
            // drags to a new place, and the track doesn't wander out of view over many runs.
            mapOnTiles().mouseDrag({ float(1190 - ++step % 2 * 5), 10 });
            recordingPane().nativeWidget()->updateNow();
        },
    .prepare =
        [] {
            mapOnTiles().mouseDown({ 1180, 10 }, 0);
        },
    .milliseconds = 16,
});

const Benchmark cursorOnMap({
    .name = "panel-map-mouse-move",
    .what = "a move of the mouse over that map, with the marker's paint",
    .measured =
        [] {
            static int step = 0;
            // Goes through 301 to 899, then 300, so that two moves in a row never end at the same
            // place.
            mapOnTiles().mouseMove({ float(300 + ++step % 600), 300 });
            recordingPane().nativeWidget()->updateNow();
        },
    .prepare = mapOnTiles,
    .milliseconds = 2,
});

const Benchmark openingOfGrid({
    .name = "panel-grid-open",
    .what = "open and paint the sensor grid of 21,600 × 15",
    .measured = sensorGrid,
    .prepare = closeRecordingPanel,
    .milliseconds = 30,
});

const Benchmark cellOfGrid({
    .name = "panel-grid-store",
    .what = "store one of its cells",
    .measured =
        [] {
            static int watts = 0;
            // Another number each time, from 1 to 899 and then 0, so that a store never repeats
            // the value before it.
            sensorGrid().setCellValue(100, "power", std::to_string(++watts % 900));
        },
    .prepare = sensorGrid,
    .milliseconds = 5,
});

const Benchmark copyOfGrid({
    .name = "panel-grid-copy",
    .what = "copy all of it",
    .measured = [] { sensorGrid().copySelection(); },
    .prepare = sensorGrid,
    .milliseconds = 1000,
});

// Needs a fresh console: rows left from an earlier run would satisfy the wait at once. The events
// are processed inside the wait, so that the console can go on printing while the row count is
// checked.
const Benchmark rowsInConsole({
    .name = "panel-console",
    .what = "print 21,600 rows in a console",
    .measured =
        [] {
            PKCustomWidget& console = shownPanel<PKWorkoutConsolePanelConfig>();
            console.raise("command", "power");
            waitUntil([&] {
                QCoreApplication::processEvents();
                return static_cast<QPlainTextEdit*>(windowOf(console))->blockCount() > 21600;
            });
            recordingPane().nativeWidget()->updateNow();
        },
    .prepare = closeRecordingPanel,
    .milliseconds = 500,
});
} // namespace
