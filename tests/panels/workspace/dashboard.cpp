/*
 * Drives a dashboard panel, whose tiles are other charts, and checks its layout, captions,
 * actions, export and teardown. Charts are added to an athlete or workout first, then a board that
 * links them by file name, and `show` builds the panel that `board()` casts from `panel`. Commands
 * go in as the popup menu's own messages, and several changes are announced by notices sent
 * through `pane`. The last test does without the fixture and opens a whole main window on a ride.
 */
#include "../details/DetailsPageTest.h"
#include "charts/definitions/PKGraphConfig.h"
#include "charts/widget/PKGraphWidget.h"
#include "core/app/PKNotices.h"
#include "core/documents/PKChartDocument.h"
#include "mainwindow/views/PKViewWidget.h"
#include "panels/chartCommands.h"
#include "panels/dashboard/PKDashboardPanel.h"
#include "support/soakRounds.h"
#include "support/TestRoot.h"
#include "widgets/dialogs/PKDialogHooks.h"
#include "widgets/PKSplitButtonWidget.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>

#include <csignal>
#include <sys/resource.h>

namespace {

using Texts = std::vector<std::string>;

// Gives what the title buttons display, in tile order and with any bullet. The cast is to a
// reference, so a widget that is no dashboard throws instead of passing for an empty one.
Texts captionsOf(const PKCustomWidget* dashboard)
{
    Texts captions;
    for (const auto& tile : dynamic_cast<const PKDashboardPanel&>(*dashboard).tiles())
        captions.push_back(tile.titleButton->primary().text());
    return captions;
}

struct Dashboard : DetailsPageTest {
    // Links, commands and notices go by file name, captions by title: "A" is "A.zeq4chart".
    static std::string file(std::string_view title) { return std::string(title) + ".zeq4chart"; }
    // In My Charts too, so without a bullet.
    PKChartDocument& addChart(std::string_view title, const PKPanelConfig& definition)
    {
        PKChartDocument& chart = *athlete->addChartDocument(kind, group, title, definition, {});
        // The snapshot equals the configuration at this point. Tests that change or rename a chart
        // afterwards expect a bullet in its caption.
        chart.takeSnapshot(*chart.configuration());
        return chart;
    }
    PKChartDocument& addBoard(std::string_view title, const Texts& links)
    {
        // Links keep their order and are not checked, so a board may name itself, a missing chart,
        // or the same chart repeatedly.
        PKDashboardConfig definition;
        for (const std::string& link : links)
            definition.linkedCharts().push_back(file(link));
        return addChart(title, definition);
    }
    PKDashboardPanel& board() { return dynamic_cast<PKDashboardPanel&>(*panel); }
    void run(std::string_view command, std::string_view title)
    {
        // The message is the command, a tab and the file name, as in "hide\tA.zeq4chart".
        board().sendAction("popupmenu", "clicked", std::string(command) + '\t' + file(title));
    }
    PKChartDocument& showThreeTiles()
    {
        for (const char* title : { "A", "B", "C" })
            addChart(title, PKAthleteGraphConfig());
        // "Gone" names no chart, so four links give three tiles, and B is tile 1 rather than 2.
        PKChartDocument& own = addBoard("Board", { "A", "Gone", "B", "C" });
        show(athlete, *own.configuration(), { 801, 400 });
        return own;
    }

    // Read by `addChart` and by the tests, so a test for another kind of document must set both
    // before it adds anything.
    std::string_view kind = DocumentKind::athlete, group;
};

TEST_F(Dashboard, TilesFillTwoColumnsAndPaintBelowTheFirstScreen)
{
    showThreeTiles();
    ASSERT_EQ(captionsOf(panel), (Texts { "A", "B", "C" }));
    const auto frame = [&](size_t tile) { return board().tiles()[tile].content->frame(); };
    const float line = PKApp::current()->font(100, false, false, false)->lineHeight();
    // Measured in line heights: the margin is 2, and the rows start at 2 and 20, so they are 18
    // apart. The total of 37 leaves 17 below the top of the last row for its tile and what
    // follows.
    EXPECT_EQ(frame(0).origin(), (PKPoint { 2 * line, 2 * line }));
    EXPECT_EQ(frame(1).origin(), (PKPoint { frame(0).right() + 2 * line, 2 * line }));
    EXPECT_EQ(frame(2).origin(), (PKPoint { 2 * line, 20 * line }));
    EXPECT_LE(board().contentSize().width, board().size().width);
    EXPECT_EQ(board().contentSize().height, 37 * line);
    // Grabs one pixel, at the left edge of a tile's last row. Tile 2 lies in the second row, so
    // the same colour as in tile 0 shows that painting got that far down.
    const auto cornerOf = [&](size_t tile) {
        const QRect corner(int(frame(tile).x), int(frame(tile).bottom()) - 1, 1, 1);
        return windowOf(board())->grab(corner).toImage().pixel(0, 0);
    };
    EXPECT_EQ(cornerOf(2), cornerOf(0));

    board().copyImage();
    const QImage copy = QGuiApplication::clipboard()->image();
    // An opaque pixel in the last row shows that the copy is painted to its end.
    EXPECT_EQ(copy.pixelColor(0, copy.height() - 1).alpha(), 255);
}

TEST_F(Dashboard, ANarrowOneHasASingleColumn)
{
    showThreeTiles();
    board().setFrame({ 0, 0, 480, 400 });
    board().relayout();
    const PKRect first = board().tiles()[0].content->frame(), second = board().tiles()[1].content->frame();
    // Of the 480 wide, at most 100 may go to margins. Two columns could not come near that width.
    EXPECT_GT(first.width, 380);
    EXPECT_EQ(second.x, first.x);
    EXPECT_GT(second.y, first.bottom());
    EXPECT_LE(board().contentSize().width, board().size().width);
}

TEST_F(Dashboard, OneWithoutTilesSaysWhy)
{
    addChart("A", PKAthleteGraphConfig());
    show(athlete, *addBoard("Board", { "A" }).configuration());
    // While a tile is there the title is empty. Hiding the sole link must put the explanation in
    // its place.
    EXPECT_EQ(board().rootContent()->title(), "");
    run("hide", "A");
    EXPECT_TRUE(board().rootContent()->title().starts_with("This dashboard has no charts."));
    EXPECT_EQ(board().contentSize(), board().frame().size()); // painted, and without a scroll bar
}

TEST_F(Dashboard, ThoseThatLinkEachOtherShowTheirOtherTiles)
{
    addChart("A", PKAthleteGraphConfig());
    addChart("B", PKAthleteGraphConfig());
    addBoard("Two", { "One", "B", "Two" });
    // One drops the link to itself and keeps Two and A. Within it, Two drops itself and One, which
    // is already being shown around it, and keeps B. Without this the two would nest forever.
    show(athlete, *addBoard("One", { "One", "Two", "A" }).configuration());
    EXPECT_EQ(captionsOf(panel), (Texts { "Two", "A" }));
    EXPECT_EQ(captionsOf(board().tiles()[0].chartWidget), Texts { "B" });

    // Each level links the one below eight times, and equal links each count. Unfolded, Level 8
    // would hold 8^8, over 16 million, copies of Level 0, so building has to stop at 200 tiles,
    // nested ones included.
    addBoard("Level 0", {});
    for (int level = 1; level < 9; ++level)
        addBoard(formatString("Level %d", level), Texts(8, formatString("Level %d", level - 1)));
    show(athlete, *addBoard("Top", { "Level 8" }).configuration());
    EXPECT_EQ(board().tileCount(), 200u);
}

TEST_F(Dashboard, FollowsTitlesNamesAndDefinitions)
{
    showThreeTiles();
    ASSERT_TRUE(athlete->renameChart(kind, group, file("B"), file("D")));
    ASSERT_TRUE(athlete->renameChart(kind, group, file("Board"), file("Mine")));
    // Old name first, then new. The board's own renaming is announced as well, and the later
    // commands must still reach it.
    for (const PKStringPair& names : { PKStringPair(file("B"), file("D")), { file("Board"), file("Mine") } })
        pane->sendNotice(Notice::chartRenamed, &names);
    const PKStringPair title(file("D"), "D");
    pane->sendNotice(Notice::chartTitleChanged, &title);

    // Still set after the notice if the tile kept its widget and took the new definition, rather
    // than being replaced.
    const PKWeakPointer<PKCustomWidget> first(board().tiles()[0].chartWidget);
    athlete->openChartDocument(kind, group, file("A"))->configuration()->setAuthor("Ann");
    const PKStringObject changed(file("A"));
    pane->sendNotice(Notice::chartChanged, &changed);
    ASSERT_TRUE(first);
    EXPECT_EQ(first->panelConfig()->author(), "Ann");

    run("hide", "C");
    // A has a new author and D a new name, so neither equals its snapshot any more. Saving A then
    // clears the bullet of A alone.
    EXPECT_EQ(captionsOf(panel), (Texts { "•\u00a0A", "•\u00a0D" }));
    run("save", "A");
    EXPECT_EQ(captionsOf(panel).front(), "A");
    EXPECT_TRUE(PKApp::current()->fileExists(library.home->chartLibraryFolder(kind) + '/' + file("A")));

    // As a tab does
    ASSERT_TRUE(saveChartToMyCharts(*pane, { athlete, std::string(kind), std::string(group) }, file("D")));
    // The test sends no notice here: the board has to learn of the save by itself.
    EXPECT_EQ(captionsOf(panel).back(), "D");
}

TEST_F(Dashboard, ATitleOpensItsTabAndActionsOfTilesStayInside)
{
    showThreeTiles();
    // The tile stays although the athlete no longer lists the chart. Clicking its title must list
    // it again before the tab can be selected.
    athlete->removeChartName(kind, group, file("B"));
    pane->actions.clear();
    QTest::mouseClick(windowOf(board().tiles()[1].titleButton->primary()), Qt::LeftButton);
    EXPECT_EQ(pane->selectedTab, file("B"));
    EXPECT_TRUE(athlete->containsChartName(kind, group, file("B")));
    run("clone", "B");
    EXPECT_TRUE(athlete->containsChartName(kind, group, file("B #2")));
    board().tiles()[0].chartWidget->sendAction("seriespopup", "clicked", "configure");
    // Nothing may have reached the pane since the list was cleared, neither from the clone nor
    // from the tile's own popup.
    EXPECT_EQ(pane->actions, Texts());
}

TEST_F(Dashboard, WhatIsTypedInATileOutlastsARebuild)
{
    // Set first, because `addChart` and `addBoard` file the charts under them.
    kind = DocumentKind::workout;
    group = SportGroup::bike;
    addChart("Details", PKWorkoutSettingsPanelConfig());
    show(workout, *addBoard("Board", { "Details" }).configuration());
    type("title", "Hills");
    // Without an object the notice names no chart. What was typed must be in the workout's file
    // afterwards.
    pane->sendNotice(Notice::chartChanged);
    EXPECT_EQ(fileOf(workout)->title(), "Hills");
}

TEST_F(Dashboard, AnExportToAFullDiskLeavesTheOldFileWhole)
{
    showThreeTiles();
    const TestFolder folder;
    // The hooks are shared by the whole process, so a copy is kept and put back at the end.
    const PKDialogHooks hooks = dialogHooks();
    for (const std::string wanted : { "zeq4chart", "zip" }) {
        const std::string target = folder / ("old." + wanted);
        std::string bytes, error;
        ASSERT_TRUE(PKApp::current()->writeFile(target, "old", error));
        dialogHooks().runExportDialog = [&](auto, auto, auto, auto, std::string& path, std::string& type) {
            path = target;
            type = wanted;
            return true;
        };
        TestAnswers answers;
        answers.buttons = { "Overwrite" };
        settle();

        // A limit of 10 bytes per file stands in for a full disk. SIGXFSZ is ignored first, since
        // by default it would end the process; ignored, the write fails with an error. The hard
        // limit stays as it was, or the soft one could not be raised again. Both are restored
        // before the checks, which may write too.
        rlimit limit;
        getrlimit(RLIMIT_FSIZE, &limit);
        const rlimit full { 10, limit.rlim_max };
        const auto handler = std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &full);
        run("exportchart", "A");
        setrlimit(RLIMIT_FSIZE, &limit);
        std::signal(SIGXFSZ, handler);

        EXPECT_EQ(answers.takeAsked().size(), 2u) << wanted; // the question, and the failure
        EXPECT_TRUE(PKApp::current()->readFile(target, bytes, error));
        EXPECT_EQ(bytes, "old");
    }
    dialogHooks() = hooks;
    // The two old files and no half-written one beside them.
    EXPECT_EQ(PKApp::current()->listFolder(folder.path(), {}, 0, ListKinds::Files).size(), 2u);
}

TEST_F(Dashboard, ClosesUnderItsMenuWhileItsChartsAreBuilt)
{
    const PKChartDocument& own = showThreeTiles();
    for (int round = 0; round < soakRounds(3); ++round) {
        // Queued before the menu opens, because `raise` does not return while the menu is up: the
        // timer fires in the menu's own event loop. There the dashboard is deleted beneath its
        // menu. The QPointer turns null if the menu went with it; otherwise the menu is closed so
        // that `raise` can return.
        QTimer::singleShot(0, [&] {
            const QPointer<QMenu> menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            ASSERT_TRUE(menu);
            EXPECT_EQ(menu->actions().front()->text(), "Open Chart in Tab");
            pane->deleteChildren();
            if (menu)
                menu->close();
        });
        board().tiles()[0].titleButton->raise("altclicked");
        // `panel` pointed to the deleted dashboard until here. `own` belongs to the athlete and
        // outlives it.
        panel = pane->show(*own.configuration());
    }
}

TEST(DefaultDashboard, DrawsEveryTileOfARide)
{
    TestRoot root(TestRoot::Charts::Default);
    const std::string ride = root.addRide(root.addAthlete("Ann"), 1, 1800);
    writeGalleryPicture("dashboard", [&] {
        root.close();
        root.open();
        root.showWorkout(ride);
        root->selectChartTab("Ride Summary.zeq4chart");
        const auto& tiles = dynamic_cast<PKDashboardPanel&>(*root->mainView()->currentPanel()).tiles();
        EXPECT_EQ(tiles.size(), 4u);
        // Tiles load in the background, so the picture waits up to 20 seconds until each is idle
        // and has content. An empty list would pass at once, hence the separate count.
        EXPECT_TRUE(QTest::qWaitFor(
            [&] {
                return std::ranges::all_of(tiles, [](const PKGraphWidgetItem& tile) {
                    return !tile.chartWidget->isBusy() && tile.chartWidget->rootContent();
                });
            },
            20000));
        return windowOf(*root)->grab();
    });
}

} // namespace
