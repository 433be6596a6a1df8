/*
 * Drives the map, the sensor data grid and the formula console in a real pane through mouse, keys
 * and notices, and checks what they show, request and store. A shared fixture replaces recorded
 * channels, moves the pane's cursor and shows a ride with one lap selected. The map tests add a
 * local tile server and a clock that can be moved forward. Tile requests, saves and calculations
 * finish later, so tests wait with eventually, settle or waitForRequests before they look. The
 * expected pixels and rows follow from a ride of 3600 samples, the first at second 1.
 */
#include "details/DetailsPageTest.h"

#include "core/app/PKNotices.h"
#include "panels/map/PKMapPanel.h"
#include "panels/map/TileQueue.h"
#include "panels/sensordata/PKSensorDataPanel.h"
#include "support/ChartedRide.h"
#include "support/madeUpTiles.h"
#include "support/soakRounds.h"

#include <gmock/gmock.h>
#include <QClipboard>
#include <QDir>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTableView>

#include <filesystem>

using testing::HasSubstr;

namespace {
int timesToClose()
{
    return soakRounds(3);
}

// The panels that show what was recorded.
struct RecordingPanel : DetailsPageTest {
    // Replaces the samples of one channel in the ride's first frame. The old vector is deleted
    // first, so the channel has just the new values, one for each row of that frame.
    void record(std::string_view channel, const std::vector<double>& values)
    {
        workout->editFrames([&](PKDataFrameList& frames) {
            frames.frames().front()->deleteVector(channel);
            frames.frames().front()->addVector(channel, PKVector(values));
        });
    }
    void moveCursor(double time)
    {
        pane->setCursor({ time, "HHMMSS", missingValue, {} });
        pane->sendNotice(Notice::cursorChanged);
    }
    void showRideWithLap(const PKPanelConfig& definition, PKSize size)
    {
        // The ride is made once in each test and then used again, because a picture test comes
        // here more than once. Heart rate tells the two apart: the workout a test starts with has
        // none.
        if (!workout->findDataFrame(Channel::heartrate)) {
            workout = addWorkout(Sport::roadBike, { PKDate::today() - 2, { 8, 0, 0 } }, 0);
            makeUpRide(*workout, { { 8, 0.6 }, { 900, 0.9 }, { 2700, 0.7 } }, 250, 1);
            workout->updateDocument(nullptr);
        }
        show(workout, definition, size);
        pane->ranges.clear();
        for (const auto& range : workout->ranges()) {
            if (range->displayName() == "Lap 2")
                pane->addRangeToSelection(range->name());
        }
    }
};

struct Map : RecordingPanel {
    Map()
    {
        // The clock function stays in the program's queue when this fixture is gone, so the
        // minutes it reads must be static. They add up from test to test.
        static std::chrono::minutes skipped;
        _skipped = &skipped;
        TileQueue::ofProgram().now = [] { return TileQueue::Clock::now() + skipped; };
        skipMinute(); // past the failures of earlier tests
        server.serve(tileRoute, madeUpTile());
    }
    // The order matters. The pane closes first so that it asks for nothing more, then stalled
    // answers are released, as the queue would not become idle without them. The folder goes last,
    // when no late answer can write a tile into it.
    ~Map() override
    {
        closePane();
        useServer({});
        server.release();
        waitForRequests();
        tileFolder().removeRecursively();
    }
    void skipMinute() { ++*_skipped; }
    static QDir tileFolder() { return QFileInfo(QString::fromStdString(MapTile {}.cachePath())).dir(); }
    static void useServer(const std::string& address)
    {
        PKAddresses addresses;
        addresses.mapTiles = address;
        PKApp::current()->setAddresses(addresses);
    }
    // Events are processed once more after the queue is idle, so that what the last answers posted
    // to this thread has run before a test looks at the map.
    static void waitForRequests()
    {
        EXPECT_TRUE(eventually([] { return TileQueue::ofProgram().isIdle(); }));
        QCoreApplication::processEvents();
    }
    // From 48.1, 11.5 straight to 48.2, 11.7, with two samples that are no positions.
    void recordTrack()
    {
        std::vector<double> north, east;
        for (int row = 0; row < 3600; ++row) {
            north.push_back(48.1 + 0.1 * row / 3599);
            east.push_back(11.5 + 0.2 * row / 3599);
        }
        north[10] = -90;
        east[20] = 0;
        record(Channel::latitude, north);
        record(Channel::longitude, east);
    }
    void showMap() { show(workout, PKMapPanelConfig(), { 800, 600 }); }
    PKMapPanel& map() { return dynamic_cast<PKMapPanel&>(*panel); }
    void clickButton(std::string_view name)
    {
        QTest::mouseClick(windowOf(*map().childNamed(name)), Qt::LeftButton);
    }
    QPoint pixelOf(PKLatLon position)
    {
        const PKPoint point = map().view().project(worldPoint(position));
        return QPointF(point.x, point.y).toPoint();
    }
    void drag(PKPoint from, PKPoint to)
    {
        map().mouseDown(from, 0);
        map().mouseDrag(to);
        map().mouseUp(to, 0);
    }

    StandInServer server;

private:
    std::chrono::minutes* _skipped;
};

struct SensorGrid : RecordingPanel {
    void showGrid() { show(workout, PKSensorDataPanelConfig(), { 600, 300 }); }
    PKSensorDataGrid& grid() { return dynamic_cast<PKSensorDataGrid&>(*panel->childNamed("sensorgrid")); }
    QTableView& table() { return dynamic_cast<QTableView&>(*windowOf(grid())); }
    // Types into a power cell and leaves the editor open: the caller ends the edit with Return, or
    // leaves it pending on purpose. It relies on power being column 2 of the table's model and on
    // the cell being in view for the click.
    QLineEdit* editPower(int row, const char* keys)
    {
        const QModelIndex cell = table().model()->index(row, 2);
        QTest::mouseClick(table().viewport(), Qt::LeftButton, {}, table().visualRect(cell).center());
        QTest::keyClick(&table(), Qt::Key_F2);
        auto* const editor = qobject_cast<QLineEdit*>(table().indexWidget(cell));
        QTest::keyClicks(editor, keys);
        return editor;
    }
    static double power(const PKWorkoutDocument& of, uint32_t row)
    {
        return of.findDataFrame(Channel::power)->findVector(Channel::power)->valueAt(row);
    }
};

struct Console : RecordingPanel {
    QPlainTextEdit& screen() { return dynamic_cast<QPlainTextEdit&>(*windowOf(*panel)); }
    void send(const char* command)
    {
        QTest::keyClicks(&screen(), command);
        QTest::keyClick(&screen(), Qt::Key_Return);
    }
    std::string ask(const char* command)
    {
        // The answer begins behind the present text, the echoed command and its line end, hence
        // the 1. This must be measured before the command is sent. The wait ends at the next
        // prompt, which the typed command has pushed away from the end of the text.
        const auto start = screen().toPlainText().size() + qstrlen(command) + 1;
        send(command);
        EXPECT_TRUE(eventually([&] { return screen().toPlainText().endsWith("\n# "); }));
        return screen().toPlainText().mid(qsizetype(start)).toStdString();
    }
};
} // namespace

TEST_F(Map, FitsTheTrackAndAsksForEachTileOnce)
{
    recordTrack();
    useServer(server.url());
    server.order("GET", tileRoute, 1, { .stalls = true, .lasts = true });
    showMap();
    // At zoom 12 the world is 4096 tiles wide, so 0.2 degrees of longitude are 0.2 / 360 * 4096 =
    // 2.28 tiles. At 319 pixels each that makes 726, the distance from 37 to 763 below.
    EXPECT_EQ(map().view().zoom, 12);
    EXPECT_EQ(map().mosaic()->tiles().front().place.width, 319);
    EXPECT_EQ(pixelOf({ 48.1, 11.5 }), QPoint(37, 572));
    EXPECT_EQ(pixelOf({ 48.2, 11.7 }), QPoint(763, 28));

    // With every answer stalled, two requests are under way and the other tiles wait. Fifty new
    // layouts must neither ask for these two again nor start a third.
    ASSERT_TRUE(eventually([&] { return server.count() >= 2; }));
    for (int layout = 0; layout < 50; ++layout) {
        map().relayout();
        QCoreApplication::processEvents();
    }
    EXPECT_EQ(server.count(), 2u);
    server.forgetMishaps();
    server.release();
    ASSERT_TRUE(eventually([&] { return map().mosaic()->wantedTiles().empty(); }));
    // Four columns by three rows, each tile fetched once although the first two had stalled.
    EXPECT_EQ(server.count("GET", R"(/12/21(78|79|80|81)/142[012]\.png)"), 12u);
    EXPECT_THAT(server.requests().front().header("user-agent"), HasSubstr("ZEQ4"));
    EXPECT_EQ(server.requests().front().header("cache-control"), "");

    // Tiles on disk are used however old they are, here 400 days. One cut to half its length can't
    // be decoded, so it is fetched again: 12 + 1 = 13 requests.
    const auto lastYear = std::filesystem::file_time_type::clock::now() - std::chrono::days(400);
    for (const auto& kept : map().mosaic()->tiles())
        std::filesystem::last_write_time(kept.tile.cachePath(), lastYear);
    const std::string damaged = map().mosaic()->tiles().front().tile.cachePath();
    std::filesystem::resize_file(damaged, std::filesystem::file_size(damaged) / 2);
    showMap(); // the decoded tiles went with the first map
    waitForRequests();
    EXPECT_TRUE(map().mosaic()->wantedTiles().empty());
    EXPECT_EQ(server.count(), 13u) << "only the damaged one is fetched again";
}

TEST_F(Map, AHiddenMapAsksForNothingMoreAndCatchesUpWhenShown)
{
    useServer(server.url());
    showMap();
    EXPECT_FALSE(map().mosaic());
    map().setVisible(false);
    recordTrack();
    pane->sendNotice(Notice::documentChanged);
    map().setVisible(true);
    ASSERT_TRUE(map().mosaic());
    map().setVisible(false);
    // The two requests already under way may finish, but the hidden map starts no others. Showing
    // it again fetches the rest.
    waitForRequests();
    EXPECT_EQ(server.count(), 2u);
    map().setVisible(true);
    EXPECT_TRUE(eventually([&] { return map().mosaic()->wantedTiles().empty(); }));
}

TEST_F(Map, AServerThatFailsIsLeftAloneForAMinute)
{
    recordTrack();
    useServer(server.url());
    const std::string tile = madeUpTile();
    const StandInServer::Answer answers[]
        = { { .body = "<html>" }, { .status = 429 }, { .body = tile.substr(0, tile.size() / 2) },
              { .body = tile, .headers = { { "X-Blocked", "See the usage policy" } } } };
    for (const auto& answer : answers) {
        // Each kind of failure needs a fresh minute, or the pause after the one before would keep
        // the queue from asking at all.
        skipMinute();
        server.forgetRequests();
        // The answer is captured by copy because the route stays in the server until the fixture
        // is destroyed, when the array of this test is gone.
        server.route("GET", tileRoute, [answer](const auto&) { return answer; });
        showMap();
        waitForRequests();
        drag({ 600, 500 }, { 100, 520 });
        waitForRequests();
        // The drag moves the map by -500 and +20, so the track's end goes from (763, 28) to (263,
        // 48). This brings new tiles into view, yet the number of requests stays at three or four.
        EXPECT_EQ(pixelOf({ 48.2, 11.7 }), QPoint(263, 48));
        EXPECT_THAT(server.count(), testing::AnyOf(3u, 4u));
        // None of these answers may reach the disk, not even the whole tile that comes with the
        // header, or it would be shown from there later.
        EXPECT_EQ(tileFolder().entryList(QDir::Files).size(), 0);
    }
}

TEST_F(Map, ClosesAndQuitsWhileTheServerNeverAnswers)
{
    recordTrack();
    useServer(server.url());
    server.order("GET", tileRoute, 1, { .stalls = true, .lasts = true });
    // Each round replaces a map whose requests still hang. The next one must not add requests of
    // its own to the two that are under way.
    for (int round = 0; round < timesToClose(); ++round)
        showMap();
    closePane();
    EXPECT_TRUE(waitUntil([] { return PKApp::current()->quitBackgroundThreads(); }));
    EXPECT_LE(server.count(), 2u);
}

TEST_F(Map, ZoomAndPanStayInsideTheWorld)
{
    recordTrack();
    showMap();
    // Without a selected range there is nothing to fit, so the map has no view, and zooming in
    // must cope with that.
    pane->ranges.clear();
    clickButton("zoomfitselected");
    clickButton("zoomin");
    EXPECT_FALSE(map().mosaic());
    clickButton("zoomfitall");
    for (int step = 0; step < 30; ++step)
        clickButton("zoomout");
    EXPECT_EQ(map().view().zoom, 11); // twice the ride's longer side
    // A pull far beyond the world's height stops at its northern edge, where the tile rows start
    // at 0.
    drag({ 700, 500 }, { 700, 1e8 });
    EXPECT_EQ(map().mosaic()->tiles().front().tile.row, 0u);
    EXPECT_LE(map().mosaic()->tiles().size(), 30u);
    for (int step = 0; step < 30; ++step)
        clickButton("zoomin");
    EXPECT_EQ(map().view().zoom, 18);
    clickButton("zoomfitall");
    EXPECT_EQ(pixelOf({ 48.1, 11.5 }), QPoint(37, 572));
}

TEST_F(Map, DraggingTheMarkerSelectsAndAClickPinsTheCursor)
{
    recordTrack();
    showMap();
    // The marker starts at the beginning of the track. Pulling it to the middle of the picture,
    // which is also the middle of the straight track, selects half of the 3600 seconds.
    drag({ 37, 572 }, { 400, 300 });
    ASSERT_TRUE(workout->transientRange());
    EXPECT_NEAR(workout->transientRange()->length(), 1800, 5);
    EXPECT_FALSE(pane->isCursorTracking());
    EXPECT_TRUE(map().cursorMarker().isGrabbedAt({ 400, 300 }));
    // A quarter of the way along the track, so inside the selected half: it has the selection's
    // colour now and the track's own colour once the selection is gone.
    const QPoint quarter = pixelOf({ 48.125, 11.55 });
    const PKPoint onSelection { float(quarter.x()), float(quarter.y()) };
    EXPECT_EQ(colorAt(map(), onSelection), "#fefc00");

    // A move of one pixel still counts as a click, which switches tracking back on and drops the
    // selection. The ten pixels further down are a pan and leave tracking as it is.
    drag({ 700, 500 }, { 701, 500 });
    EXPECT_TRUE(pane->isCursorTracking());
    EXPECT_FALSE(workout->transientRange());
    EXPECT_EQ(colorAt(map(), onSelection), "#7d183b");
    drag({ 700, 500 }, { 690, 500 });
    EXPECT_TRUE(pane->isCursorTracking());
    // The first sample is at second 1, so second 11 is row 10, whose latitude recordTrack sets to
    // -90.
    moveCursor(11); // at the pole
    EXPECT_FALSE(map().cursorMarker().isVisible());
}

TEST_F(Map, TheMarkerFollowsAChartOfMiles)
{
    library.home->setDefaultUnitsSystem(0);
    recordTrack();
    // Row 1800 is at 16.09344 km, which is 10 miles, so a cursor at 10 on a chart of miles belongs
    // in the middle of the track.
    std::vector<double> kilometres;
    for (int row = 0; row < 3600; ++row)
        kilometres.push_back(row * 16.09344 / 1800);
    record(Channel::elapseddistance, kilometres);
    showMap();
    pane->setCursor({ 10, std::string(UnitsKey::mi), missingValue, {} });
    pane->sendNotice(Notice::cursorChanged);
    EXPECT_TRUE(map().cursorMarker().isGrabbedAt({ 400, 300 }));
}

TEST_F(Map, Pictures)
{
    for (const bool hasTiles : { false, true }) {
        useServer(hasTiles ? server.url() : "");
        writeGalleryPicture(hasTiles ? "mapOnTiles" : "mapOnGround", [&] {
            showRideWithLap(PKMapPanelConfig(), { 700, 500 });
            waitForRequests();
            workout->setTransientRange(1500, 600);
            pane->sendNotice(Notice::transientRangeChanged);
            moveCursor(2100);
            return windowOf(*pane)->grab();
        });
    }
}

TEST_F(SensorGrid, RecordingsOfOtherTimesShareTheRows)
{
    auto frame = std::make_unique<PKDataFrame>();
    // The ride has whole seconds from 1 on. 1.5 gets a row of its own between the first two, while
    // 2.0 shares the existing one, which makes 3600 + 1 rows. The third column is heart rate; hrv
    // gets none.
    frame->addVector(Channel::elapsedtime, PKVector(std::vector { 1.5, 2.0 }));
    frame->addVector(Channel::heartrate, PKVector(std::vector { 120.0, 130.0 }));
    frame->addVector(Channel::hrv, PKVector(std::vector { 0.5, 0.5 }));
    workout->editFrames([&](PKDataFrameList& frames) { EXPECT_TRUE(frames.addFrame(frame)); });
    showGrid();
    EXPECT_EQ(grid().shownRowCount(), 3601);
    EXPECT_EQ(grid().nativeWidget()->columnCount(), 3);
    std::string cells;
    for (const int row : { 0, 1, 2 })
        cells += grid().cellText(row, "power") + ',' + grid().cellText(row, "heartrate") + ';';
    EXPECT_EQ(cells, "200,;,120;200,130;");
    // The row at 1.5 seconds has no power sample that an edit could change.
    EXPECT_FALSE(grid().isColumnEditable(1, "power"));
    EXPECT_FALSE(grid().isColumnEditable(0, "elapsedtime"));
}

TEST_F(SensorGrid, ACellStoresOnlyWhatIsANumberAndLeavesSnapshotsAlone)
{
    showGrid();
    // The frame is fetched before the edits and must still have its 200 after them: an edit may
    // not write into a frame that others are reading.
    const auto before = workout->findDataFrame(Channel::power);
    // The cases build on each other. "25o" is no number, so the 200 stays; "5000" is cut to the
    // limit of 4094; "--" empties the cell. In another order the first would leave a different
    // value.
    const std::pair<const char*, double> cases[]
        = { { "25o", 200 }, { "5000", 4094 }, { "--", missingValue } };
    for (const auto& [keys, stored] : cases) {
        QTest::keyClick(editPower(3, keys), Qt::Key_Return);
        settle();
        EXPECT_EQ(power(*workout, 3), stored) << keys;
    }
    EXPECT_EQ(before->findVector(Channel::power)->valueAt(3), 200);
}

TEST_F(SensorGrid, EachCorrectionReachesTheMetricsAndTheCopy)
{
    showGrid();
    // The second value is lower than the first, so the maximum has to be calculated again and
    // can't just be raised. The other samples are 200.
    for (const int watts : { 900, 700 }) {
        QTest::keyClick(editPower(1, std::to_string(watts).c_str()), Qt::Key_Return);
        EXPECT_TRUE(eventually([&] { return workout->entireRange()->metricValue("power:max") == watts; }));
    }
    panel->copyImage();
    const QString copied = QApplication::clipboard()->text();
    EXPECT_THAT(
        copied.toStdString(), testing::StartsWith("Elapsed Time\tPower\n0:00:01\t200\n0:00:02\t700\n"));
    EXPECT_EQ(copied.count('\n'), 3601);
}

TEST_F(SensorGrid, AnEditOutlastsNoticesAndTheClosingOfThePane)
{
    for (int row = 0; row < timesToClose(); ++row) {
        showGrid();
        QLineEdit* const editor = editPower(2, "3");
        pane->sendNotice(Notice::documentChanged);
        moveCursor(100);
        ASSERT_TRUE(grid().hasPendingEdit());
        // The user types on in the same editor after the notices, so it must still be there.
        // Adding 100 keeps the leading zero: row 7 gives "107", then "07", and with the "3" from
        // before 307. Closing the pane saves it, and the file is read to prove that.
        QTest::keyClicks(editor, QString::number(100 + row).right(2));
        closePane();
        EXPECT_EQ(power(*fileOf(workout), 2), 300 + row % 100);
    }
}

TEST_F(SensorGrid, FollowsTheCursorButOnlyTheUserMovesIt)
{
    showGrid();
    EXPECT_EQ(pane->cursor(), PKChartCursor());
    moveCursor(90.5);
    // 90.5 lies between second 90 in row 89 and second 91 in row 90. The grid selects row 90 but
    // leaves the cursor at 90.5; only the key press moves it, to row 91 at second 92.
    EXPECT_EQ(grid().selectedRow(), 90);
    EXPECT_EQ(pane->cursor().x, 90.5);
    EXPECT_TRUE(table().viewport()->rect().intersects(table().visualRect(table().currentIndex())));
    QTest::keyClick(&table(), Qt::Key_Down);
    EXPECT_EQ(pane->cursor().x, 92);

    writeGalleryPicture("sensorGrid", [&] {
        showRideWithLap(PKSensorDataPanelConfig(), { 900, 400 });
        moveCursor(4);
        return windowOf(*pane)->grab();
    });
}

TEST_F(Console, AWorkoutAnswersWithATableForEachRange)
{
    show(workout, PKWorkoutConsolePanelConfig());
    const std::string name = workout->entireRange()->displayName() + '\n';
    EXPECT_EQ(ask("avg(power)/3"), name + "y\nW\n66.6666667\n# ");
    EXPECT_EQ(ask("({1, 2}, {3, 4}\"W\")"), name + "x\ty\n \tW\n1\t3\n2\t4\n(2 rows)\n# ");
    EXPECT_THAT(ask("power"), testing::EndsWith("\t200\n(3,600 rows)\n# "));
    // Commands are matched in lower case, so this is taken for a formula and fails. With blanks
    // around it, the lower-case word below is still the command.
    EXPECT_THAT(ask("Clear"), testing::StartsWith(name + "Error: "));
    EXPECT_EQ(ask("  "), "# ");
    pane->ranges.clear();
    EXPECT_EQ(ask("1"), "# ");
    // This is sent without ask, which measures the answer from the text before the command, and
    // clearing removes that text.
    send(" clear ");
    EXPECT_EQ(screen().toPlainText().trimmed(), "#");
}

TEST_F(Console, AnAthleteAnswersWithSingleValuesAndMayBeClosedMeanwhile)
{
    // Each round replaces a console that may still be calculating.
    for (int round = 0; round < timesToClose(); ++round) {
        show(athlete, PKAthleteConsolePanelConfig());
        send("meanmax(power)");
    }
    // A console for workouts has no range to answer for when an athlete is shown, so just the
    // prompt comes back.
    show(athlete, PKWorkoutConsolePanelConfig());
    EXPECT_EQ(ask("1"), "# ");
    PKAthleteConsolePanelConfig definition;
    definition.setName("Athlete Console.zeq4chart");
    writeGalleryPicture("console", [&] {
        show(athlete, definition, { 600, 260 });
        EXPECT_THAT(ask("max(max(power))"), testing::StartsWith("200\u2009W"));
        ask("duration");
        ask("max(");
        return windowOf(*pane)->grab();
    });
}
