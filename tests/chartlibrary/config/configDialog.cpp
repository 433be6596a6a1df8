/*
 * Uses the configuration dialog as a person would and checks that each edit reaches the chart, its
 * file, its name and the dashboards that show it. A typical test adds a chart, opens the dialog on
 * one page, types or clicks, and then compares the configuration in memory or the file read back.
 * Edits pass through several stages: typed, taken over after a pause or when the field is left,
 * and saved in the background. Many tests therefore interrupt at one of these stages, by closing,
 * renaming, deleting or rebuilding.
 */
#include "chartlibrary/config/ConfigDialogTest.h"
#include "chartlibrary/config/PKChartAxisPage.h"
#include "chartlibrary/config/PKChartGeneralPage.h"
#include "chartlibrary/config/PKDescriptionPage.h"
#include "chartlibrary/config/PKLinkedChartsPage.h"
#include "chartlibrary/config/series/PKChartSeriesPage.h"
#include "chartlibrary/library/PKChartPickerDialog.h"
#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/axes/PKYAxisGraphContent.h"
#include "charts/definitions/panelKinds.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "charts/widget/chartViewSettings.h"
#include "core/app/PKNotices.h"
#include "core/documents/saveChanged.h"
#include "panels/dashboard/PKDashboardPanel.h"
#include "platform/drawing/PAImage.h"
#include "support/soakRounds.h"
#include "widgets/dialogs/PKDialogHooks.h"
#include "widgets/entries/PKColorPickerWidget.h"

#include <QAbstractItemView>
#include <QClipboard>
#include <QComboBox>
#include <QLineEdit>

#include <filesystem>
#include <random>

using testing::ElementsAre;
using testing::IsSupersetOf;

struct ConfigDialog : ConfigDialogTest {
    // As the selected tab. The older kind leaves the dialogs of its tiles to the view.
    PKDashboardPanel& addDashboard(std::string_view title, const PKChartDocument& tile, bool isOlder = false)
    {
        const auto definition = createPanelConfig(isOlder ? "PKDashboardConfig" : "PKDashboard5Config");
        definition->linkedCharts() = { tile.fileName() };
        // From here on document is the dashboard and no longer the tile, and so is what graph()
        // would look at.
        addChart(title, *definition);
        return dynamic_cast<PKDashboardPanel&>(*view().currentPanel());
    }
    void configureTile(PKDashboardPanel& board)
    {
        board.performChartCommand("configure\t" + board.tiles().at(0).name);
        // The newer kind owns the dialog of its tile itself, so the name to look for differs.
        findDialog(dynamic_cast<PKDashboard5Panel*>(&board) ? static_cast<PKWidgetBase&>(board) : view());
    }
};

TEST_F(ConfigDialog, MakesAChartFromNothing)
{
    const std::string path = addChart("Pulse", PKWorkoutGraphConfig()).path();
    configure();
    clickBelowList("gridadd");
    chooseFromMenu({ "Data Channels", "Heart Rate" });
    // Setting the colour in the native control does not stand for a user's choice, so the change
    // is raised by hand.
    widget<PKColorPickerWidget>("color").nativeWidget()->setColor({ 1, 0, 0, 1 });
    widget("color").raise("changed");
    choose("lineweight", "thick");
    // One series brings its row and both axes. It has no title or expression of its own choosing
    // yet, so the row reads "Data Series" only until one of them is typed.
    EXPECT_THAT(rows(),
        ElementsAre("Chart Settings", "Chart Description", "Linked Charts", "Data Series", "Y Axis: bpm",
            "X Axis: h:m:s"));
    // The axes are there once the new expression has been computed.
    waitForPanel();
    EXPECT_TRUE(graphWidget().yAxisForUnits("BPM"));
    // A text that is no known unit has to be accepted and kept as typed.
    put("unitsy", "watts per beat");
    waitForPanel();
    close();

    const auto file = stored(path);
    const PKDataSeriesConfig& series = dynamic_cast<PKGraphConfig&>(*file).series.at(0);
    EXPECT_EQ(series.expression, "heartrate");
    EXPECT_EQ(series.lineWeight, "thick");
    EXPECT_EQ(series.rounding, 0);
    EXPECT_TRUE(objectsEqual(series.color, PKColor(1, 0, 0, 1)));
    // Closing the dialog has also stored a picture of the finished chart.
    const auto picture = previewImage(*file);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->width(), 256);
    EXPECT_EQ(picture->height(), 144);

    // After a restart the page can show the unit only if it came from the file.
    root.restart();
    root.showWorkout(ride);
    configure("series|series0");
    EXPECT_EQ(text("unitsy"), "watts per beat");
}

TEST_F(ConfigDialog, WhatIsTypedAfterPlusIsTheNameOfTheNewSeries)
{
    addChart("Power", powerChart());
    configure();
    clickBelowList("gridadd");
    // The keys go to whatever has the focus, without a click before. This proves that the button
    // has put the cursor into the title.
    QTest::keyClicks(windowOf(*dialog.get())->focusWidget(), "Pulse");
    mainPage().commitPending();
    EXPECT_THAT(rows(), IsSupersetOf({ "power", "Pulse" }));
}

TEST_F(ConfigDialog, ShowsANewSeriesAlsoWhereAnEarlierChartOfThatNameHidOne)
{
    const std::string name = addChart("New Chart", PKWorkoutGraphConfig()).fileName();
    // Hiding is remembered by file name and series name. The new series is again called series0
    // and would inherit it without a reset.
    toggleSeriesHidden(name, "series0");
    configure();
    clickBelowList("gridadd");
    ASSERT_TRUE(graph().findSeries("series0"));
    EXPECT_FALSE(isSeriesHidden(name, "series0"));
}

TEST_F(ConfigDialog, MovesAndDeletesSeries)
{
    PKWorkoutGraphConfig chart = powerChart();
    addSeries(chart, "heartrate", "HHMMSS", "BPM");
    addSeries(chart, "power*2", "HHMMSS", "WATTS");
    addChart("Three", chart);
    configure("series0");
    // Kept to show below that a move leaves the same page object open and does not build a new
    // one.
    const PKChartPage* const page = mainPage().selectedPage();
    EXPECT_FALSE(mainPage().childNamed("gridup")->isEnabled());
    clickBelowList("griddown");
    // The axes follow the order of the series, so bpm now comes before W.
    EXPECT_THAT(rows(),
        ElementsAre("Chart Settings", "Chart Description", "Linked Charts", "heartrate", "power", "power*2",
            "Y Axis: bpm", "Y Axis: W", "X Axis: h:m:s"));
    EXPECT_EQ(mainPage().selectedPage(), page);

    // Leaves an unfinished edit on the page that the next click destroys. It must not end up in
    // the series that is shown next.
    type("title", "half a name");
    clickBelowList("griddelete");
    EXPECT_EQ(text("title"), "power*2");
    EXPECT_FALSE(mainPage().childNamed("griddown")->isEnabled());
    // The page of the deleted series has to be gone as well, not just its row.
    EXPECT_FALSE(mainPage().childNamed("series0"));

    select("chartmain");
    choose("type", "report");
    // A report has no axes, so their rows vanish and the last series ends the list.
    EXPECT_EQ(rows().back(), "power*2");
    EXPECT_FALSE(widget("smoothing").isVisible());
}

struct ConfigDialogOfDefaults : ConfigDialogTest {
    ConfigDialogOfDefaults()
        : ConfigDialogTest(TestRoot::Charts::Default)
    {
    }
    // Opens the dialog on one chart, visits each row and checks that nothing was written. A page
    // that rounds or normalises a value while it fills its fields is caught here.
    void lookAtEveryPage(const std::string& fileName)
    {
        document = view().chartDocument(fileName);
        const auto before = document->configuration()->clone();
        std::string error;
        // Saved first, so that the document starts unmodified and a later change can only come
        // from the dialog.
        ASSERT_TRUE(document->saveDocumentNow(error));
        // Opened through the hook, because the chart need not be the selected tab.
        dialogHooks().showChartConfigDialog(&view(), nullptr, document, {});
        findDialog(view());
        for (int row = 0; row < list().shownRowCount(); ++row) {
            list().selectRow(row, false);
            // Without the pause a delayed takeover of a field would not happen before the check.
            pause();
            EXPECT_FALSE(document->isModified()) << fileName << ": " << mainPage().selectedTag();
        }
        close();
        // Compared again after closing, since that also takes over what is pending.
        EXPECT_TRUE(objectsEqual(*document->configuration(), *before)) << fileName;
    }
    void lookAtMyCharts()
    {
        const std::string folder = root.library.home->chartLibraryFolder(view().kind());
        const auto files = PKApp::current()->listFolder(folder, chartExtension, 0, ListKinds::Files);
        // An empty folder would let the loop pass without looking at a single chart.
        EXPECT_GT(files.size(), 5u);
        for (const auto& file : files)
            lookAtEveryPage(file.path);
    }
};

TEST_F(ConfigDialogOfDefaults, LookingAtAWorkoutChartChangesNothing)
{
    root.library.home->setDefaultUnitsSystem(0); // not the system that they were made in
    lookAtMyCharts();
    // Values set directly in the configuration, among them an unfinished expression and a
    // smoothing with a fraction. The pages have to leave them as they are.
    PKWorkoutGraphConfig odd = chartOf("@gone(", "HHMMSS", "WATTS");
    odd.rangeMode = RangeMode(7);
    odd.smoothing = 80.5;
    odd.series[0].rounding = 2;
    lookAtEveryPage(addChart("Odd", odd).fileName());
}

TEST_F(ConfigDialogOfDefaults, LookingAtAnAthleteChartChangesNothing)
{
    // Changes the kind of the view, and with it the library folder that is read.
    root.showAthlete(*ann);
    lookAtMyCharts();
}

TEST_F(ConfigDialog, WhatWasTypedLastIsInTheFileHoweverItEnds)
{
    // One edit that is still open when the dialog ends: the page, the field, the keys, and a test
    // of the stored chart that tells whether they arrived.
    struct Typing {
        const char *tag, *field, *keys;
        bool (*isIn)(PKGraphConfig&);
    };
    // The checks look at the result and not at the keys: " Ann " is stored without its blanks, and
    // "cadence" shows by the unit RPM that comes with it.
    const Typing typings[] = {
        { "description", "author", " Ann ", [](PKGraphConfig& chart) { return chart.author() == "Ann"; } },
        { "series0", "expr", "cadence",
            [](PKGraphConfig& chart) { return chart.series[0].unitsY() == "RPM"; } },
        { "chartmain", "tags", "hills",
            [](PKGraphConfig& chart) { return chart.tagSet().contains("hills"); } },
        { "yaxisWATTS", "minscale", "50",
            [](PKGraphConfig& chart) { return chart.yAxis("WATTS").minimum == 50; } },
    };
    const std::string otherTab = addChart("Other", powerChart()).fileName();
    const PKAthleteDocument& bea = root.addAthlete("Bea");
    const std::pair<const char*, std::function<void()>> endings[] = {
        { "Escape", [] { QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape); } },
        { "another tab", [&] { view().selectTab(otherTab); } },
        { "another athlete", [&] { root.showAthlete(bea); } },
        { "the exit", [&] { root.close(), root.open(); } },
        { "its owner goes",
            [&] {
                // Deletes the widget that owns the dialog, without asking the dialog to close
                // first.
                PKCustomWidget& owner = *dialog->parent();
                owner.parent()->deleteChild(owner);
            } },
    };
    // Five endings with four edits each, on a new chart every time.
    for (const auto& [ending, end] : endings)
        for (const Typing& typing : typings) {
            // An earlier ending may have left another athlete in the window.
            root.showWorkout(ride);
            const std::string path = addChart("Power", powerChart()).path();
            // end refers to the element in the array, so comparing addresses finds the last
            // ending. It needs an owner of its own, or deleting it would take the view along.
            if (&end == &std::rbegin(endings)->second) {
                auto& owner = root->make<PKViewDialog>("owner", "");
                dialogHooks().showChartConfigDialog(&owner, nullptr, document, typing.tag);
                dialog = dynamic_cast<PKDialogFrameBase*>(PKApp::current()->findDialog("chartconfig|owner"));
            } else
                configure(typing.tag);
            type(typing.field, typing.keys);
            end();
            TestRoot::settle();
            // Asserted before the file is read, since an open dialog could still save later and
            // hide the failure.
            ASSERT_FALSE(dialog) << ending << ' ' << typing.field;
            EXPECT_TRUE(typing.isIn(dynamic_cast<PKGraphConfig&>(*stored(path))))
                << ending << ' ' << typing.field;
        }
}

TEST_F(ConfigDialog, AnEditIsInTheFileWhileTheDialogStaysOpen)
{
    const std::string path = addChart("Power", powerChart()).path();
    configure("description");
    type("author", "Ann");
    // Tab ends the edit while the dialog stays open; stored then waits for the save.
    QTest::keyClick(enter("author"), Qt::Key_Tab);
    EXPECT_EQ(stored(path)->author(), "Ann");
}

TEST_F(ConfigDialog, TabEndsAnEditInTheOnlyOpenField)
{
    addChart("Power", powerChart());
    configure("xaxisHHMMSS");
    // Makes the maximum a fixed one and so opens its field. Tab must end the edit although no
    // second open field is there to take the focus.
    click(widget("autoscalemax"));
    type("maxscale", "0:20:00");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    // 0:20:00 is 20 times 60 seconds.
    EXPECT_EQ(graph().xAxes.at("HHMMSS").maximum, 1200);
}

TEST_F(ConfigDialog, ATitleRenamesTheFileToAFreeName)
{
    addChart("Power", powerChart());
    // The name is taken, so this one becomes Power #2, as the tabs show below.
    PKChartDocument& linking = addChart("Power", powerChart());
    addChart("New", powerChart());
    linking.configuration()->linkedCharts().push_back("New.zeq4chart");
    configure();
    type("title", "Power ");
    pause();
    // The pause renames the file, but the text is left alone while she types, including the blank
    // at the end.
    EXPECT_EQ(text("title"), "Power ");
    QTest::keyClick(enter("title"), Qt::Key_Return);
    // Power and Power #2 are taken, so the first free name is Power #3, and the field shows it
    // once the edit has ended.
    EXPECT_EQ(text("title"), "Power #3");
    EXPECT_EQ(view().selectedChartKey(), "Power #3.zeq4chart");
    // The link in the other chart follows the new name, which also changes that chart: its tab
    // gets the dot.
    EXPECT_THAT(linking.configuration()->linkedCharts(), ElementsAre("Power #3.zeq4chart"));
    EXPECT_THAT(root.tabs(), testing::Contains("• Power #2"));

    // None of these changes the name: two are empty, one would be a hidden file, one is the
    // present name in capitals. The last is taken by Power, and the next free name is again #3.
    for (const char* title : { "", "  ", ".hidden", "POWER #3", "power" }) {
        type("title", title);
        pause();
        QTest::keyClick(enter("title"), Qt::Key_Return);
        EXPECT_EQ(text("title"), "Power #3") << title;
        EXPECT_EQ(document->fileName(), "Power #3.zeq4chart") << title;
        EXPECT_EQ(view().selectedChartKey(), "Power #3.zeq4chart") << title;
    }
    // A name in the library counts as taken too, whatever its case, hence #2 below.
    root.addLibraryChart(view().kind(), "Heights", powerChart()); // which she has not opened yet
    put("title", "heights");
    EXPECT_EQ(document->fileName(), "heights #2.zeq4chart");
    QGuiApplication::clipboard()->setText("Over/Under");
    type("title", "");
    QTest::keyClick(enter("title"), Qt::Key_V, Qt::ControlModifier);
    QTest::keyClick(enter("title"), Qt::Key_Return);
    // A slash cannot be part of a file name and becomes an underscore.
    EXPECT_EQ(document->fileName(), "Over_Under.zeq4chart");
    waitForPanel();
    // Shows that the open dialog is still tied to the panel after all the renaming.
    choose("font", "+2");
    EXPECT_TRUE(graphWidget().isBusy());
    EXPECT_EQ(dynamic_cast<const PKGraphConfig&>(*graphWidget().panelConfig()).fontStep, "+2");
}

TEST_F(ConfigDialog, ADefaultChartCanHaveItsNameBackWhileTheDialogIsOpen)
{
    const std::string form = "Form.zeq4chart";
    PKWorkoutGraphConfig chart = powerChart();
    chart.unitsSystem = "metric"; // as hers, or any edit would change it
    root.addLibraryChart(view().kind(), "Form", chart);
    // Fetches Form from the library into her own folder.
    const auto checkOut
        = [&] { EXPECT_TRUE(ann->checkoutChartTop(view().kind(), view().sportGroup(), form)); };
    const auto configureForm = [&] {
        checkOut();
        view().rebuildTabs(form);
        waitForPanel();
        configure();
    };
    const auto rename = [&](const char* title) {
        put("title", title);
        return view().selectedChartKey();
    };

    configureForm();
    dynamic_cast<QLineEdit&>(*enter("title")).selectAll();
    // The whole text is selected, so this one key replaces "Form" by "x", and the pause renames
    // the file. Undo then types the old name back.
    QTest::keyClick(enter("title"), Qt::Key_X);
    pause();
    EXPECT_EQ(view().selectedChartKey(), "x.zeq4chart");
    QTest::keyClick(enter("title"), Qt::Key_Z, Qt::ControlModifier);
    pause();
    EXPECT_EQ(view().selectedChartKey(), form);
    // Her chart equals the library's again, so the way back must not count as a change.
    EXPECT_THAT(root.tabs(), testing::Contains("Form")) << "a changed chart would have a dot";

    // The dialog is closed under the new name, and with that the right to the old name ends. The
    // next dialog treats Form as taken by the library.
    rename("Mine");
    close();
    configure();
    EXPECT_EQ(rename("Form"), "Form #2.zeq4chart") << "it is her own chart now";
    EXPECT_EQ(rename("Mine"), "Mine.zeq4chart");

    configureForm();
    rename("x");
    // Brings back a file called Form while the dialog shows the chart that had this name. The same
    // dialog may then no longer return to it.
    checkOut();
    EXPECT_EQ(rename("Form"), "Form #2.zeq4chart") << "another file of hers has taken it";
}

TEST_F(ConfigDialog, AChartIsRenamedInItsOwnFolderWhateverSportIsShown)
{
    // A chart of the same title in the folder of the sport on screen. A rename that went by the
    // view instead of the document would hit this one.
    const PKChartDocument& namesake
        = *ann->addChartDocument(view().kind(), SportGroup::bike, "Power", powerChart(), {});
    document = ann->addChartDocument(view().kind(), SportGroup::run, "Power", powerChart(), {});
    waitUntilIdle();
    ASSERT_EQ(view().sportGroup(), SportGroup::bike);
    // The chart has no tab in this view, so the dialog is opened for the document itself.
    dialogHooks().showChartConfigDialog(&view(), nullptr, document, {});
    findDialog(view());
    put("title", "Stride");
    EXPECT_EQ(document->path(), ann->chartsFolder(view().kind(), SportGroup::run) + "/Stride.zeq4chart");
    EXPECT_EQ(namesake.fileName(), "Power.zeq4chart");
}

TEST_F(ConfigDialog, ATileIsConfiguredWhileItsDashboardIsRebuilt)
{
    const std::string otherTab = addChart("Other", powerChart()).fileName();
    const PKChartDocument& tile = addChart("Power", powerChart());
    PKDashboardPanel& board = addDashboard("Board", tile);
    configureTile(board);

    put("title", "Watts");
    // The new name has to reach three places: the file, the tile on the screen and the links of
    // the dashboard, which is what document means here.
    EXPECT_EQ(board.tiles().at(0).name, "Watts.zeq4chart");
    EXPECT_THAT(document->configuration()->linkedCharts(), ElementsAre("Watts.zeq4chart"));
    // Makes the dashboard build its tiles anew under the open dialog.
    PKApp::current()->sendStringNotification(Notice::linkedChartsChanged, document->fileName());
    TestRoot::settle();
    ASSERT_TRUE(dialog);
    choose("font", "+2");
    // Looked up after the rebuilding, because the widget of the earlier tile may be gone.
    const auto& shown = dynamic_cast<PKGraphWidget&>(*board.tiles().at(0).chartWidget);
    EXPECT_EQ(dynamic_cast<const PKGraphConfig&>(*shown.panelConfig()).fontStep, "+2");

    select("description");
    type("author", "Ann");
    // Taken before the tab changes; the unfinished author has to be in this file after the dialog
    // has ended.
    const std::string path = tile.path();
    view().selectTab(otherTab);
    TestRoot::settle();
    EXPECT_FALSE(dialog);
    EXPECT_EQ(stored(path)->author(), "Ann");
}

TEST_F(ConfigDialog, EndsWhenItsTileIsClosed)
{
    // The two kinds differ in who owns the dialog, and hiding the tile has to end it in both.
    for (const bool isOlder : { false, true }) {
        const PKChartDocument& tile = addChart("Power", powerChart());
        PKDashboardPanel& board = addDashboard("Board", tile, isOlder);
        configureTile(board);
        // Left unfinished on purpose: ending the dialog has to cope with a rename that is still
        // pending.
        type("title", "Watts");
        board.performChartCommand("hide\t" + tile.fileName());
        EXPECT_FALSE(dialog);
        EXPECT_TRUE(board.tiles().empty());
    }
}

TEST_F(ConfigDialog, AChartThatWasClosedElsewhereDoesNotComeBack)
{
    const std::string path = addChart("Power", powerChart()).path();
    configure();
    choose("font", "+2");
    type("title", "Other");
    // Comes while a changed font may still be unsaved and a new title is typed but not taken over.
    // Either could write the file anew.
    ASSERT_TRUE(ann->deleteChartDocument(view().kind(), view().sportGroup(), "Power.zeq4chart", true));
    pause();
    TestRoot::settle();
    EXPECT_FALSE(dialog);
    waitUntilIdle();
    // Neither the old name nor "Other" may be there. The folder held this one chart, as the test
    // starts without default charts.
    EXPECT_TRUE(std::filesystem::is_empty(PKApp::current()->parentFolder(path)));
    EXPECT_FALSE(PKApp::current()->findOpenDocument(path));
}

TEST_F(ConfigDialog, AnEditWaitsForADiskThatIsAway)
{
    const std::string path = addChart("Power", powerChart()).path();
    // Each round takes away another folder and uses its own label as the author, so that the
    // second round is a real change again.
    const std::pair<const char*, std::string> cases[] = {
        { "library", root.library.home->folderPath() },
        { "athlete", ann->folderPath() },
    };
    for (const auto& [author, folder] : cases) {
        configure("description");
        // Lets earlier saves finish, so that none of them meets the renamed folder.
        waitUntilIdle();
        std::filesystem::rename(folder, folder + " unplugged");
        put("author", author);
        TestRoot::settle();
        // The edit cannot reach the disk now, but that must not end the dialog.
        EXPECT_TRUE(dialog) << author;
        if (dialog)
            close();
        waitUntilIdle();
        std::filesystem::rename(folder + " unplugged", folder);
        // The folder is back, and the edit has to be still marked as unsaved for this call to
        // write it.
        saveChanged(*ann);
        EXPECT_EQ(stored(path)->author(), author);
    }
}

TEST_F(ConfigDialog, ABusyChartKeepsItsPicture)
{
    const std::string path = addChart("Power", powerChart()).path();
    configure();
    // The new font sets the chart to work again, and the dialog closes before it is done.
    choose("font", "+2");
    ASSERT_TRUE(graphWidget().isBusy());
    close();
    // The chart had no picture before, so keeping it means that the record stays empty. A
    // half-drawn one must not be stored.
    EXPECT_EQ(stored(path)->previewRecord(), "");
}

TEST_F(ConfigDialog, TheLastWordsAndAnEarlySaveDoNotCostThePicture)
{
    const std::string path = addChart("Power", powerChart()).path();
    configure();
    choose("font", "+2");
    // This time the chart is finished before the dialog closes, so there is something to take a
    // picture of.
    waitForPanel();
    select("description");
    // Still open when the dialog closes: taking over these words must not drop the picture.
    type("author", "Ann");
    close();
    EXPECT_TRUE(previewImage(*stored(path)));

    addChart("Saved", powerChart());
    configure();
    choose("font", "+2");
    waitForPanel();
    // Saves into the library while the dialog is open, so the picture cannot wait for the closing.
    view().sendAction("tabpopup", "clicked", "save");
    EXPECT_TRUE(
        previewImage(*stored(root.library.home->chartLibraryFolder(view().kind()) + "/Saved.zeq4chart")));
}

TEST_F(ConfigDialog, ThePictureOfADashboardShowsItsTiles)
{
    PKWorkoutGraphConfig chart = powerChart();
    // A filled area in plain red gives pixels that are easy to find in a small picture.
    chart.series[0].chartType = "area";
    chart.series[0].color = { 1, 0, 0, 1 };
    const PKDashboardPanel& board = addDashboard("Board", addChart("Red", chart));
    // The tile computes on its own, and waiting for the panel does not say that its tiles are
    // done.
    ASSERT_TRUE(waitUntil([&] { return TestRoot::settle(), !board.tiles().at(0).chartWidget->isBusy(); }));
    configure("description");
    type("author", "Ann");
    close();
    const auto picture = previewImage(*stored(document->path()));
    ASSERT_TRUE(picture);
    const QImage pixels = dynamic_cast<PAImage&>(*picture).pixels({ 256, 144 });
    int red = 0;
    // Walks along row 45 and counts pixels whose red exceeds the green by more than 100. White or
    // grey has equal parts and is not counted, so the background does not matter.
    for (int x = 0; x < pixels.width(); ++x)
        red += pixels.pixelColor(x, 45).red() > pixels.pixelColor(x, 45).green() + 100;
    EXPECT_GT(red, 20);
}

TEST_F(ConfigDialog, FollowsTheMenuOfTheLegend)
{
    addChart("Power", powerChart());
    configure("series0");
    // Changed behind the dialog's back, as another part of the program would do it. The notice is
    // what makes the page read the chart again.
    dynamic_cast<PKGraphConfig&>(*document->configuration()).series[0].lineStyle = "none";
    PKApp::current()->sendStringNotification(Notice::chartChanged, document->fileName());
    EXPECT_EQ(text("linestyle"), "none");
    EXPECT_FALSE(widget("lineweight").isVisible());
}

TEST_F(ConfigDialog, EscapeClosesAnOpenListFirst)
{
    addChart("Power", powerChart());
    configure("series0");
    for (const char* name : { "unitsy", "rounding" }) {
        enter(name);
        auto& box = dynamic_cast<QComboBox&>(*windowOf(widget(name)));
        // The list is a popup of its own. Escape has to end there and must not go on to the
        // dialog, which it would close.
        box.showPopup();
        QTest::keyClick(box.view(), Qt::Key_Escape);
        TestRoot::settle();
        ASSERT_TRUE(dialog) << name;
        EXPECT_FALSE(QApplication::activePopupWidget()) << name;
    }
}

TEST_F(ConfigDialog, LimitsShowLessOfTheRide)
{
    const struct {
        const char *minimum, *maximum;
        double from, to;
    } cases[] = {
        { "0:05:00", "0:20:00", 300, 1200 }, { "0:05:00", "2:00:00", 300, 1800 },
        { "1:00:00", "2:00:00", 0, 1800 }, // or there would be nothing to see
    };
    addChart("Power", powerChart());
    configure("xaxisHHMMSS");
    click(widget("autoscalemin"));
    click(widget("autoscalemax"));
    for (const auto& [minimum, maximum, from, to] : cases) {
        // The maximum goes first, so that the minimum typed after it is below it in each case: 300
        // below 1200, 300 below 7200, 3600 below 7200.
        put("maxscale", maximum);
        put("minscale", minimum);
        waitForPanel();
        EXPECT_EQ(graphWidget().xAxisForUnits("HHMMSS")->minimum(), from) << minimum << ' ' << maximum;
        EXPECT_EQ(graphWidget().xAxisForUnits("HHMMSS")->maximum(), to) << minimum << ' ' << maximum;
    }
}

TEST_F(ConfigDialog, LimitsOfAPowerCurve)
{
    addChart("Curve", chartOf("meanmax(power)", "HMSSHORT", "WATTS"));
    configure("xaxisHMSSHORT");
    click(widget("autoscalemin"));
    click(widget("autoscalemax"));
    put("minscale", "0:00:05");
    put("maxscale", "1:00:00");
    EXPECT_EQ(graph().xAxes.at("HMSSHORT").minimum, 5);
    EXPECT_EQ(graph().xAxes.at("HMSSHORT").maximum, 3600);
    // Fixed limits must not turn the axis of a power curve into a linear one.
    EXPECT_EQ(graph().xAxes.at("HMSSHORT").scaleType, ScaleType::Logarithmic);

    waitForPanel();
    select("yaxisWATTS");
    put("minscale", "100");
    click(widget("autoscalemax"));
    // 50 is below the minimum of 100 and the other two are no numbers. In all three cases the
    // maximum stays at 100, and the field shows that again.
    for (const char* typed : { "50", "abc", "" }) {
        put("maxscale", typed);
        EXPECT_EQ(graph().yAxes.at("WATTS").maximum, 100) << typed;
        EXPECT_EQ(text("maxscale"), "100") << typed;
    }

    type("maxscale", "");
    // Typed digit by digit, with a takeover and a notice after each. 4 and 45 are below the
    // minimum, but the field must not be put back to 100 under her hands, or 450 could not be
    // typed.
    for (const char digit : { '4', '5', '0' }) {
        QTest::keyClick(QApplication::focusWidget(), digit);
        pause();
        PKApp::current()->sendStringNotification(Notice::chartChanged, document->fileName());
        waitForPanel();
    }
    EXPECT_EQ(text("maxscale"), "450");
    EXPECT_EQ(graph().yAxes.at("WATTS").maximum, 450);
}

TEST_F(ConfigDialog, LimitsAreThoseOfTheUsersUnits)
{
    root.library.home->setDefaultUnitsSystem(0);
    PKWorkoutGraphConfig chart = chartOf("(elapseddistance,elevation)", "KM", "METERS");
    // The chart is made in kilometres and looked at in miles, so the pages are named after MI.
    chart.unitsSystem = "metric";
    addChart("Profile", chart);
    configure("xaxisMI");
    EXPECT_THAT(rows(), IsSupersetOf({ "Y Axis: ft", "X Axis: mi" }));
    click(widget("autoscalemax"));
    put("maxscale", "10");
    // Limits are stored in the metric unit: 10 miles are 16.093 km. The axis on the screen reads
    // 10 again.
    EXPECT_NEAR(graph().xAxes.at("MI").maximum, 16.093, 0.001);
    waitForPanel();
    EXPECT_NEAR(graphWidget().xAxisForUnits("MI")->maximum(), 10, 1e-6);
}

TEST_F(ConfigDialog, WithoutAnExtentALimitWaitsForItsValue)
{
    addChart("Nothing", powerChart());
    configure();
    // Without content there are no values from which the page could propose a limit.
    graphWidget().clearContent();
    select("xaxisHHMMSS");
    EXPECT_FALSE(widget("maxscalelabel").isEnabled());
    click(widget("autoscalemax"));
    EXPECT_TRUE(widget("maxscalelabel").isEnabled());
    EXPECT_EQ(text("maxscale"), "");
    // Opening the field alone stores nothing; the chart changes when a value is typed.
    EXPECT_FALSE(document->isChartModified());
    put("maxscale", "0:20:00");
    EXPECT_EQ(graph().xAxes.at("HHMMSS").maximum, 1200);
}

TEST_F(ConfigDialog, LimitsThatHideValuesAreShownAndStoredAsAutomatic)
{
    addChart("Form", chartOf("({1,2},{-8,6})", "HHMMSS", "NONE"));
    configure("yaxisNONE");
    EXPECT_FALSE(widget("minscalelabel").isEnabled());
    // The least of the values, -8 and 6, shown in a closed field because this limit is automatic.
    EXPECT_EQ(text("minscale"), "-8");
    EXPECT_FALSE(document->isChartModified());
    click(widget("autoscalemax"));
    put("maxscale", "-2");
    EXPECT_EQ(graph().yAxes.at("NONE").maximum, -2);
    // Typing one limit must not store the other: the -8 on the page is a reading of the chart and
    // no choice of hers.
    EXPECT_EQ(graph().yAxes.at("NONE").minimum, missingValue);
    close();

    PKWorkoutGraphConfig layout = chartOf("({1,2},{5,6})", "HHMMSS", "PACEKM");
    layout.series.front().setName("series@60/speed");
    // Set directly in the definition. The page does not offer it as a fixed limit but shows 6:00,
    // from the greater of the values 5 and 6.
    layout.yAxis("PACEKM").maximum = 60;
    addChart("Lanes", layout);
    configure("yaxisPACEKM");
    EXPECT_FALSE(widget("maxscalelabel").isEnabled());
    EXPECT_EQ(text("maxscale"), "6:00");
    // An edit of something else on this page is enough to store the maximum as automatic.
    click(widget("gridlines"));
    EXPECT_EQ(graph().yAxes.at("PACEKM").maximum, missingValue);
}

TEST_F(ConfigDialog, AMinimumThatReadsZeroCanBeReplaced)
{
    addChart("Ramp", chartOf("({1,2},{-0.3,40})", "HHMMSS", "TSSPERDAY"));
    configure("yaxisTSSPERDAY");
    // The least value is -0.3, which reads as 0 in whole numbers.
    EXPECT_EQ(text("minscale"), "0");
    click(widget("autoscalemin"));
    EXPECT_TRUE(widget("minscalelabel").isEnabled());
    put("minscale", "-5");
    // A negative minimum has to be accepted, although the field proposed 0.
    EXPECT_EQ(graph().yAxes.at("TSSPERDAY").minimum, -5);
}

TEST_F(ConfigDialog, AMinimumOfZeroStaysBelowAnElevation)
{
    addChart("Hill", chartOf("({1,2},{400,600})", "HHMMSS", "METERS"));
    configure("yaxisMETERS");
    EXPECT_EQ(text("minscale"), "0.0");
    // This click brings 400.0, the lowest of the elevations. The second click below makes the
    // field ready for a value of her own.
    click(widget("autoscalemin"));
    waitForPanel();
    EXPECT_EQ(text("minscale"), "400.0");
    click(widget("autoscalemin"));
    put("minscale", "0");
    click(widget("gridlines")); // while the chart still begins at 400 m
    waitForPanel();
    // The drawn axis had not yet followed when the grid lines were clicked. A page that read its
    // limit from there would have stored 400.
    EXPECT_EQ(graph().yAxes.at("METERS").minimum, 0);
    EXPECT_TRUE(graph().yAxes.at("METERS").showsGridLines);
    EXPECT_EQ(graphWidget().yAxisForUnits("METERS")->minimum(), 0);
}

TEST_F(ConfigDialog, FollowsAChangeOfUnits)
{
    addChart("Speed", chartOf("speed", "HHMMSS", "KPH"));
    configure("yaxisKPH");
    click(widget("autoscalemax"));
    // Still unfinished when the units change. It has to be taken over under the old unit before
    // the page becomes one for miles.
    type("maxscale", "30");
    root.library.home->setDefaultUnitsSystem(0);
    PKApp::current()->broadcastNotification(Notice::unitsOrWeekChanged, nullptr);
    TestRoot::settle();
    EXPECT_EQ(graph().yAxes.at("KPH").maximum, 30) << "typed as kilometres per hour";
    ASSERT_EQ(mainPage().selectedTag(), "yaxisMPH");
    EXPECT_EQ(text("maxscaleunits"), "mi/h");
    // The axis in miles has an entry of its own, so its maximum has to be opened again.
    click(widget("autoscalemax"));
    put("maxscale", "50");
    // The entry is named MPH, but the number in it is metric: 50 miles per hour are stored as
    // about 80.467.
    EXPECT_NEAR(graph().yAxes.at("MPH").maximum, 50 * 1.609344, 1e-3);
}

TEST_F(ConfigDialog, SurvivesRandomUse)
{
    const int steps = soakRounds(80);
    // A fixed seed gives the same numbers in each run, so a failure can be repeated.
    std::mt19937 random(1);
    std::vector<std::string> closed;
    const auto typeInto = [&](const char* name, const char* keys) {
        const PKChartPage* const page = mainPage().selectedPage();
        // The selected page may lack the field or have it closed; then the step does nothing.
        if (page && page->childNamed(name) && widget(name).isEnabled())
            QTest::keyClicks(windowOf(widget(name)), keys);
    };
    // No title twice: a later chart may rightly take the file name of a deleted one.
    int titles = 0;
    const auto typeTitle = [&] { typeInto("title", formatString("x%d", ++titles).c_str()); };
    const std::function<void()> everyday[] = {
        [&] { list().selectRow(int(random() % unsigned(list().shownRowCount())), false); },
        [&] {
            clickBelowList(std::array { "gridadd", "griddelete", "gridup", "griddown" }[random() % 4]);
        },
        [&] { typeTitle(), typeInto("author", "y"), typeInto("minscale", "1"); },
        [&] { typeInto("expr", random() % 2 ? "+speed" : "power"); }, [&] { pause(); },
        [&] { PKApp::current()->sendStringNotification(Notice::chartChanged, document->fileName()); },
        [&] { PKApp::current()->sendStringNotification(Notice::linkedChartsChanged, ""); }, // new tiles
    };
    int dialogs = 0;
    for (int step = 0; step < steps; ++step) {
        // An earlier step may have ended the dialog, so a new chart is made whenever none is open.
        if (!dialog) {
            root.showWorkout(ride);
            PKChartDocument& chart = addChart(formatString("Chart %d", step), powerChart());
            // The remainders come as 1, 2, 0 and so on: a tile of the newer dashboard, a tile of
            // the older one, then a chart in a tab of its own.
            if (const int place = ++dialogs % 3; place == 0)
                configure();
            else
                configureTile(addDashboard(formatString("Board %d", step), chart, place == 2));
            // addDashboard has set document to the dashboard, while the steps below mean the chart
            // in the dialog.
            document = &chart;
        }
        // Of 40 numbers, 0 leaves the ride, 1 deletes the chart and 2 hides its tile. The others,
        // and 2 where no dashboard is shown, pick one of the everyday steps.
        if (const unsigned chance = random() % 40; chance == 0)
            root.showAthlete(*ann);
        else if (chance == 1) {
            // Noted before the deletion, as the document must not be asked afterwards.
            closed.push_back(document->path());
            ann->deleteChartDocument(view().kind(), view().sportGroup(), document->fileName(), true);
            // Closing takes over what is still typed, and this must not write the deleted file
            // again.
            close();
        } else if (auto* const board = dynamic_cast<PKDashboardPanel*>(view().currentPanel());
                   board && chance == 2)
            board->performChartCommand("hide\t" + document->fileName());
        else
            everyday[random() % std::size(everyday)]();
        TestRoot::settle();
    }
    root.close();
    // Late saves have to finish first, as they are the ones that could bring a deleted chart back.
    waitUntilIdle();
    for (const std::string& path : closed)
        EXPECT_TRUE(PKApp::current()->isMissing(path) && !PKApp::current()->findOpenDocument(path)) << path;
}

TEST_F(ConfigDialog, PagesHoldTheirTexts)
{
    ConfiguredChart chart(view(), nullptr, addChart("Power", powerChart()));
    checkPageLayouts([&](ShownWindow& window) {
        // The same class under two tags, each with a layout to be checked.
        window.make<PKChartGeneralPage>("chartmain", chart, "chartmain");
        window.make<PKChartGeneralPage>("lanesmain", chart, "lanesmain");
        window.make<PKDescriptionPage>("description", chart);
        window.make<PKLinkedChartsPage>("linkedcharts", chart);
        window.make<PKChartPickerDialog>("library", DocumentKind::workout, "");
        window.make<PKChartSeriesPage>("series0", chart);
        window.make<PKChartAxisPage>("x", chart, PKChartAxisPage::Axis::X, "HHMMSS");
        window.make<PKChartAxisPage>("y", chart, PKChartAxisPage::Axis::Y, "WATTS");
    });
}

TEST_F(ConfigDialog, Pictures)
{
    const auto picture = [&](const std::string& name, std::string_view tag, bool ofMenu = false) {
        // Counts down with each call of the function below and starts anew for each picture.
        int appearance = 1; // light comes first
        writeGalleryPicture("configure-" + name, [&] {
            root.library.settings->setAppearance(appearance--);
            configure(tag);
            TestRoot::settle();
            QPixmap shown = windowOf(*dialog.get())->grab();
            // Replaces the picture of the dialog by one of the menu, which is open only during the
            // visit.
            if (ofMenu)
                inMenu([&](QMenu& menu) { shown = menu.grab(); });
            // The next call has to open a new dialog, in the other appearance or on another page.
            close();
            return shown;
        });
    };
    PKWorkoutGraphConfig chart
        = chartOf(R"(meanmax((elapseddistance, power), 40 "km") * 1.05)", "HHMMSS", "WATTS");
    chart.series[0].title = "Best 40 km";
    chart.setTagSet({ "Bike", "Power" });
    chart.setAuthor("Ann Smith");
    chart.setDescription("Power and pulse over the ride.");
    addSeries(chart, "power", "HHMMSS", "WATTS");
    // The bracket of avg is never closed, so this third series, series2, has an error to show, in
    // an expression of ten lines.
    addSeries(chart, "avg(\n1 +\n2 +\n3 +\n4 +\n5 +\n6 +\n7 +\n8 +\nmeanmax(power, 3600)", "", "").title
        = "Wrong";
    // These tabs come first, because configure takes the selected one, and that has to be the
    // chart added after them.
    for (const char* title : { "Power Curve", "Time in Zones" })
        chart.linkedCharts().push_back(addChart(title, powerChart()).fileName());
    addChart("Power", chart);
    for (const char* tag :
        { "chartmain", "description", "linkedcharts", "series0", "yaxisWATTS", "xaxisHHMMSS" })
        picture(tag, tag);
    picture("error", "series2");
    picture("workout-menu", "series0", true);
    chart.type = GraphType::Report;
    addChart("Report", chart);
    picture("report", "series0");
    addChart("Lanes", PKWorkoutLanesPanelConfig());
    picture("lanes", {});
    picture("fixed", "series@power");
    addChart("Details", PKWorkoutSettingsPanelConfig());
    picture("panel", {});
    picture("no-links", "linkedcharts");

    // The view has to show the athlete before the next chart is added, since addChart files it
    // under the kind of the view.
    root.showAthlete(*ann);
    PKAthleteGraphConfig ofAthlete;
    addSeries(ofAthlete, "tss", "DATE", "TSS");
    addChart("Stress", ofAthlete);
    picture("athlete-menu", "series0", true);
    picture("dates", "xaxisDATE");
}
