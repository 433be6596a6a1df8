#include "athlete/library/myCharts.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "charts/userRanges.h"
#include "charts/widget/chartViewSettings.h"
#include "charts/widget/PKGraphWidget.h"
#include "core/app/PKNotices.h"
#include "core/documents/PKChartDocument.h"
#include "core/encoding/PKZipFile.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "panels/dashboard/PKDashboardPanel.h"
#include "support/TestPane.h"
#include "support/TestRoot.h"
#include "support/waitUntil.h"
#include "widgets/dialogs/PKDialogHooks.h"
#include "widgets/menus/PKMenubarWidget.h"
#include "workout/document/PKWorkoutDocument.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

constexpr std::string_view athleteKind = DocumentKind::athlete;
constexpr std::string_view workoutKind = DocumentKind::workout;

std::string chartKey(std::string_view title)
{
    return std::string(title) + ".zeq4chart";
}

template <class Config = PKAthleteGraphConfig>
Config chartOf(std::string_view description, const std::vector<std::string>& linkedTitles = {})
{
    Config definition;
    definition.setDescription(description);
    for (const std::string& title : linkedTitles)
        definition.linkedCharts().push_back(chartKey(title));
    return definition;
}

std::string bytesOf(const std::string& path)
{
    std::string bytes, error;
    EXPECT_TRUE(PKApp::current()->readFile(path, bytes, error)) << error;
    return bytes;
}

// Ann is shown, with the tabs A, B and C.
class Charts : public testing::Test {
protected:
    Charts()
    {
        for (const char* title : { "A", "B", "C" })
            root.addLibraryChart(athleteKind, title, chartOf("first"));
        ann = &root.addAthlete("Ann");
        root.open();
        dialogHooks().showChartConfigDialog = nullptr;
        dialogHooks().runExportDialog = [this](auto*, auto, auto, auto types, auto& path, auto& type) {
            offeredTypes = types;
            path = exportPath;
            type = app.fileExtension(exportPath);
            return true;
        };
    }
    ~Charts() override { dialogHooks() = hooksBefore; }

    PKViewWidget& view() const { return *root->mainView(); }
    PKChartDocument& chart(std::string_view title) const { return *view().chartDocument(chartKey(title)); }
    std::string herFile(std::string_view title) const
    {
        return ann->chartsFolder(athleteKind, {}) + '/' + chartKey(title);
    }
    std::string libraryFile(std::string_view title) const
    {
        return root.library.home->chartLibraryFolder(athleteKind) + '/' + chartKey(title);
    }
    void change(std::string_view title)
    {
        chart(title).configuration()->setDescription("hers");
        chart(title).setModified(true);
        const PKStringObject key(chartKey(title));
        root->sendNotice(Notice::chartChanged, &key);
    }
    PKMenuItem saveItem(std::string_view title) const
    {
        const auto& items = view().menubar().tabMenu(chartKey(title))->items();
        return *std::ranges::find(items, "save", &PKMenuItem::key);
    }
    void checkOut(std::string_view title, const PKPanelConfig& definition)
    {
        root.addLibraryChart(athleteKind, title, definition);
        root->openChartFile(athleteKind, chartKey(title));
    }
    // No tab shows it, and My Charts lacks it.
    void addLinkedChart(std::string_view title, const PKPanelConfig& definition)
    {
        ASSERT_TRUE(ann->addChartDocument(athleteKind, {}, title, definition, {}));
        ann->removeChartName(athleteKind, {}, chartKey(title));
    }
    std::vector<std::string> tiles() const
    {
        std::vector<std::string> titles;
        for (const PKGraphWidgetItem& tile : dynamic_cast<PKDashboardPanel&>(*view().currentPanel()).tiles())
            titles.push_back(app.removeExtension(tile.name));
        return titles;
    }
    void closeTile(std::string_view title) const
    {
        view().currentPanel()->sendAction("popupmenu", "clicked", "hide\t" + chartKey(title));
    }
    static void choose(PKViewWidget& view, std::string_view title, std::string_view command)
    {
        ASSERT_TRUE(view.selectTab(chartKey(title)));
        view.menubar().sendAction("tabpopup", "clicked", command);
    }
    void restart()
    {
        root.restart();
        ann = root->currentAthleteDocument();
    }

    PKApp& app = *PKApp::current();
    const PKDialogHooks hooksBefore = dialogHooks();
    TestFolder outside;
    TestRoot root;
    PKAthleteDocument* ann = nullptr;
    std::string exportPath, offeredTypes;
};

} // namespace

TEST_F(Charts, ANewChartHasABulletUntilItIsInMyCharts)
{
    choose(view(), "B", "PKAthleteGraphConfig");
    EXPECT_THAT(root.tabs(), ElementsAre("A", "B", "• New Chart", "C"));
    EXPECT_EQ(view().selectedChartKey(), "New Chart.zeq4chart");
    restart();
    EXPECT_THAT(root.tabs(), ElementsAre("A", "B", "• New Chart", "C"));
    EXPECT_EQ(saveItem("New Chart").flags, 0);

    choose(view(), "New Chart", "save");
    EXPECT_THAT(root.tabs(), ElementsAre("A", "B", "New Chart", "C"));
    EXPECT_EQ(saveItem("New Chart").flags, PKMenuItem::disabled);
    restart();
    choose(view(), "A", "clone");
    EXPECT_THAT(root.tabs(), ElementsAre("A", "• A #2", "B", "New Chart", "C"));
}

TEST_F(Charts, EveryKindInThePickersMenuHasAPanel)
{
    const std::string ride = TestRoot::addRide(*ann, 1);
    for (const std::string_view shown : { athleteKind, workoutKind }) {
        if (shown == workoutKind)
            root.showWorkout(ride);
        const PKMenuItem kinds = view().menubar().buttonMenu()->items().back();
        EXPECT_FALSE(kinds.subItems.empty());
        for (const PKMenuItem& kind : kinds.subItems) {
            TestPane pane;
            const auto definition = createPanelConfig(kind.key);
            const bool isSeparator = kind.key.empty();
            EXPECT_TRUE(isSeparator || (definition && definition->createPanel(pane))) << kind.title;
        }
    }
}

TEST_F(Charts, ClosingAChangedChartAsksAndLosesNothingUnasked)
{
    change("B");
    root.answers.buttons = { "Cancel" };
    choose(view(), "B", "hide");
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr("the changes you made to B?")));

    std::filesystem::remove(libraryFile("B"));
    std::filesystem::create_directories(libraryFile("B") + "/in the way");
    root.answers.buttons = { "Save" };
    choose(view(), "B", "hide");
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(testing::_, HasSubstr("Unable to save chart.")));
    EXPECT_THAT(root.tabs(), ElementsAre("A", "• B", "C"));

    std::filesystem::remove_all(libraryFile("B"));
    root.answers.buttons = { "Save" };
    choose(view(), "B", "hide");
    EXPECT_THAT(root.tabs(), ElementsAre("A", "C"));
    EXPECT_EQ(view().selectedChartKey(), "C.zeq4chart");
    EXPECT_FALSE(app.fileExists(herFile("B")));
    EXPECT_THAT(bytesOf(libraryFile("B")), HasSubstr("hers"));

    choose(view(), "C", "hide");
    EXPECT_FALSE(view().childNamed("notabs")->isVisible());
    choose(view(), "A", "hide");
    EXPECT_THAT(root.tabs(), IsEmpty());
    EXPECT_FALSE(view().currentPanel());
    EXPECT_TRUE(view().childNamed("notabs")->isVisible());
}

TEST_F(Charts, TheQuestionSaysWhenAWholeChartWouldBeLost)
{
    ann->addChartDocument(athleteKind, {}, "New", chartOf("hers"), {});
    ann->addChartDocument(athleteKind, {}, "Tile", chartOf("hers"), {});
    ann->addChartDocument(athleteKind, {}, "Board", chartOf<PKDashboardConfig>("board", { "Tile" }), {});
    root->sendNotice(Notice::chartTabsChanged);
    change("B");
    for (const auto& [title, isLost] : { std::pair("New", true), { "Tile", false }, { "B", false } }) {
        root.answers.buttons = { "Cancel" };
        choose(view(), title, "hide");
        const std::vector<std::string> asked = root.answers.takeAsked();
        ASSERT_EQ(asked.size(), 1u) << title;
        EXPECT_EQ(asked[0].ends_with("\n\nMy Charts does not have this chart. If you discard it, the whole "
                                     "chart is lost."),
            isLost)
            << asked[0];
    }
}

TEST_F(Charts, AnOlderCopyDoesNotPassForHerLatestChanges)
{
    const std::string save = "Save Chart to My Charts", question = "the changes you made to B?";
    std::string error;
    change("B");
    ASSERT_TRUE(chart("B").saveDocumentNow(error)) << error;
    const auto now = std::filesystem::file_time_type::clock::now();
    using std::chrono::hours;
    const std::tuple<hours, hours, std::string, std::string> cases[] = {
        { hours(-2), hours(-1), "Replace Newer Chart in My Charts", "replace the newer B in My Charts?" },
        { hours(-1), hours(-2), save, question }, { hours(-1), hours(-1), save, question },
        { hours(-1), hours(1), save, question }, // a wrong clock
    };
    for (const auto& [hers, inMyCharts, title, asked] : cases) {
        std::filesystem::last_write_time(herFile("B"), now + hers);
        std::filesystem::last_write_time(libraryFile("B"), now + inMyCharts);
        EXPECT_EQ(saveItem("B").title, title);
        choose(view(), "B", "hide");
        EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr(asked)));
    }

    std::filesystem::last_write_time(herFile("B"), now - hours(2));
    std::filesystem::last_write_time(libraryFile("B"), now - hours(1));
    root->openChartFile(athleteKind, chartKey("B"));
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr("any changes that you made")));
    chart("B").setModified(true); // she is at it
    EXPECT_EQ(saveItem("B").title, save);

    EXPECT_EQ(saveItem("A").flags, PKMenuItem::disabled);
    std::filesystem::remove(libraryFile("A"));
    EXPECT_EQ(saveItem("A").flags, 0);
    choose(view(), "A", "save");
    EXPECT_TRUE(app.fileExists(libraryFile("A")));
}

TEST_F(Charts, AreShownWhereNoCopyCanBeMade)
{
    root.addLibraryChart(workoutKind, "P", chartOf<PKWorkoutGraphConfig>("first"));
    ann->insertChartName(workoutKind, SportGroup::bike, chartKey("P"), {});
    const std::string folder = ann->folderPath() + "/Charts/Workout";
    std::ofstream(folder) << "no folder";
    root.showWorkout(TestRoot::addRide(*ann, 1));
    EXPECT_THAT(root.tabs(), ElementsAre("P"));
    EXPECT_FALSE(chart("P").isModified());

    std::filesystem::remove(folder);
    change("P");
    std::string error;
    EXPECT_TRUE(chart("P").saveDocumentNow(error)) << error;
    EXPECT_THAT(bytesOf(chart("P").path()), HasSubstr("hers"));
}

TEST_F(Charts, AViewSaysWhyNoneOfItsChartsOpens)
{
    ann->insertChartName(workoutKind, SportGroup::bike, chartKey("P"), {});
    root.showWorkout(TestRoot::addRide(*ann, 1));
    EXPECT_THAT(view().childNamed("notabs")->text(), testing::StartsWith("No chart is open."));

    const std::string file = ann->chartsFolder(workoutKind, SportGroup::bike) + '/' + chartKey("P");
    std::filesystem::create_symlink("/dead/disk", file);
    root->sendNotice(Notice::chartTabsChanged);
    EXPECT_THAT(view().childNamed("notabs")->text(),
        testing::StartsWith("None of the charts can be opened. Unable to read " + file));
}

TEST_F(Charts, StayListedWhileTheLibraryIsAway)
{
    root.addLibraryChart(athleteKind, "D", chartOf("not opened yet"));
    ann->insertChartName(athleteKind, {}, chartKey("D"), {});
    const std::string library = root.library.home->folderPath();
    std::filesystem::rename(library, library + " unplugged");
    root->sendNotice(Notice::chartTabsChanged);
    EXPECT_THAT(root.tabs(), ElementsAre("A", "B", "C"));
    std::filesystem::rename(library + " unplugged", library);
    root->sendNotice(Notice::chartTabsChanged);
    EXPECT_THAT(root.tabs(), ElementsAre("A", "B", "C", "D"));
}

TEST_F(Charts, AQuestionOutlivesTheViewThatAsked)
{
    const PKAthleteDocument& bea = root.addAthlete("Bea");
    change("B");
    root.answers.buttons = { "Discard" };
    root.answers.whileAsking = [&] { root.showAthlete(bea); };
    choose(view(), "B", "hide");
    EXPECT_THAT(root.tabs(), ElementsAre("A", "B", "C"));
    EXPECT_TRUE(waitUntil([&] { return app.fileExists(herFile("B")); }))
        << "the copy is made in the background";

    root.showAthlete(*ann);
    addLinkedChart("Tile", chartOf("hers"));
    checkOut("Board", chartOf<PKDashboardConfig>("board", { "Tile" }));
    root.answers.buttons = { "Discard" };
    root.answers.whileAsking = [&] { root.showAthlete(bea); };
    closeTile("Tile");
    EXPECT_TRUE(app.fileExists(herFile("Tile")));
}

TEST_F(Charts, ClosingADashboardSparesLinkedChartsThatAreTabs)
{
    root.addLibraryChart(athleteKind, "Tile", chartOf("tile"));
    checkOut("Board", chartOf<PKDashboardConfig>("board", { "B", "Tile" }));
    EXPECT_FALSE(root->lowerView());
    change("B");
    choose(view(), "Board", "hide");
    EXPECT_THAT(root.answers.takeAsked(), IsEmpty());
    EXPECT_THAT(root.tabs(), ElementsAre("A", "• B", "C"));
    EXPECT_FALSE(app.fileExists(herFile("Board")));
    EXPECT_FALSE(app.fileExists(herFile("Tile")));
}

TEST_F(Charts, ADashboardInMyChartsHasAllTilesForOtherAthletes)
{
    const PKAthleteDocument& bea = root.addAthlete("Bea");
    addLinkedChart("Deep", chartOf("deep"));
    addLinkedChart("Inner", chartOf<PKDashboardConfig>("inner", { "Deep", "Board", "Gone" }));
    ann->addChartDocument(
        athleteKind, {}, "Board", chartOf<PKDashboardConfig>("board", { "A", "Inner" }), {});
    root->selectChartTab(chartKey("Board"));
    change("A");

    // Nothing passes for saved when a tile fails.
    chart("Deep").setModified(true);
    std::filesystem::remove(herFile("Deep"));
    std::filesystem::create_directories(herFile("Deep") + "/in the way");
    choose(view(), "Board", "save");
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr("Unable to save chart.")));
    EXPECT_THAT(root.tabs(), ElementsAre("• A", "B", "C", "• Board"));

    std::filesystem::remove_all(herFile("Deep"));
    choose(view(), "Board", "save");
    EXPECT_THAT(root.tabs(), ElementsAre("• A", "B", "C", "Board"));
    EXPECT_THAT(bytesOf(libraryFile("A")), HasSubstr("first")) << "it was there";
    root.showAthlete(bea);
    root->openChartFile(athleteKind, chartKey("Board"));
    EXPECT_THAT(tiles(), ElementsAre("A", "Inner"));
    EXPECT_TRUE(view().chartDocument(chartKey("Deep")));
}

TEST_F(Charts, ClosingATileAsksAboutWhatNothingElseShows)
{
    addLinkedChart("Tile", chartOf("hers"));
    addLinkedChart("Inner", chartOf<PKDashboardConfig>("inner", { "Tile" }));
    checkOut("Board", chartOf<PKDashboardConfig>("board", { "Tile", "B", "Inner" }));
    change("B");
    closeTile("B"); // has a tab
    closeTile("Tile"); // is in the inner dashboard, too
    EXPECT_THAT(tiles(), ElementsAre("Inner"));
    EXPECT_THAT(root.answers.takeAsked(), IsEmpty());

    const auto isAbout = [](const char* title) { return HasSubstr(formatString("made to %s?", title)); };
    root.answers.buttons = { "Discard", "Cancel" };
    closeTile("Inner");
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(isAbout("Inner"), isAbout("Tile")));
    root.answers.buttons = { "Discard", "Discard", "Cancel" };
    choose(view(), "Board", "hide");
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(isAbout("Board"), isAbout("Inner"), isAbout("Tile")));
    EXPECT_THAT(tiles(), ElementsAre("Inner"));

    root.answers.buttons = { "Save" };
    closeTile("Inner");
    EXPECT_THAT(tiles(), IsEmpty());
    for (const char* title : { "Inner", "Tile" }) {
        EXPECT_FALSE(app.fileExists(herFile(title))) << title;
        EXPECT_TRUE(app.fileExists(libraryFile(title))) << title;
    }
}

// It may leave the page "Linked Charts", and keeps its file.
TEST_F(Charts, WhatIsDiscardedGoesThoughAnUnlinkedDashboardHasItToo)
{
    for (const char* title : { "Tile", "Tab" })
        addLinkedChart(title, chartOf("hers"));
    addLinkedChart("Unlinked", chartOf<PKDashboardConfig>("unlinked", { "Tile", "Tab" }));
    root->openChartFile(athleteKind, chartKey("Tab"));
    checkOut("Board", chartOf<PKDashboardConfig>("board", { "Tile" }));
    root.answers.buttons = { "Discard", "Discard" };
    closeTile("Tile");
    choose(view(), "Tab", "hide");
    for (const char* title : { "Tile", "Tab" })
        EXPECT_FALSE(app.fileExists(herFile(title))) << title;
    EXPECT_TRUE(app.fileExists(herFile("Unlinked")));
}

TEST_F(Charts, ClosingATileLosesNoChartUnasked)
{
    root.addLibraryChart(athleteKind, "Tile", chartOf("tile"));
    addLinkedChart("Inner", chartOf<PKDashboardConfig>("inner", { "Newer" }));
    std::ofstream(herFile("Newer")) << "from a newer program";
    checkOut("Board", chartOf<PKDashboardConfig>("board", { "Tile", "Inner" }));
    std::filesystem::remove(libraryFile("Tile")); // now hers is the only copy
    root.answers.buttons = { "Cancel", "Discard" };
    closeTile("Tile");
    closeTile("Inner");
    EXPECT_THAT(tiles(), ElementsAre("Tile"));
    EXPECT_TRUE(app.fileExists(herFile("Newer")));
}

TEST_F(Charts, TheLowerViewFollowsTheSelectedChart)
{
    root.addLibraryChart(athleteKind, "Detail", chartOf("detail"));
    checkOut("Upper", chartOf("upper", { "Detail", "B" }));
    ASSERT_THAT(root.lowerTabs(), ElementsAre("Detail", "B"));
    EXPECT_NEAR(root->lowerView()->size().height, view().size().height, 1);
    root->setCursorTracking(false);
    view().selectTab(chartKey("A"));
    EXPECT_FALSE(root->lowerView());
    EXPECT_TRUE(root->isCursorTracking()) << "each tab has a pin of its own";

    view().selectTab(chartKey("Upper"));
    EXPECT_FALSE(root->isCursorTracking());
    change("B");
    choose(*root->lowerView(), "B", "hide");
    EXPECT_THAT(root.lowerTabs(), ElementsAre("Detail"));
    choose(*root->lowerView(), "Detail", "hide");
    EXPECT_FALSE(root->lowerView());
    EXPECT_THAT(root.tabs(), ElementsAre("A", "• B", "C", "• Upper"));
    EXPECT_FALSE(app.fileExists(herFile("Detail")));
    EXPECT_THAT(root.answers.takeAsked(), IsEmpty());
}

TEST_F(Charts, APinnedCursorStaysWithItsTabUntilAnotherDocumentIsShown)
{
    const PKAthleteDocument& bea = root.addAthlete("Bea");
    const std::pair<const char*, double> pinned[] = { { "A", 100 }, { "B", 200 } };
    for (const auto& [title, day] : pinned) {
        view().selectTab(chartKey(title));
        root->setCursor({ day, std::string(UnitsKey::date), missingValue, {} });
        root->setCursorTracking(false);
    }
    for (const auto& [title, day] : pinned) {
        view().selectTab(chartKey(title));
        EXPECT_FALSE(root->isCursorTracking()) << title;
        EXPECT_EQ(root->cursor().x, day) << title;
        view().selectTab(chartKey("C"));
        EXPECT_EQ(root->cursor().x, day) << "after " << title;
    }
    root.showAthlete(bea);
    for (const auto& [title, day] : pinned) {
        view().selectTab(chartKey(title));
        EXPECT_TRUE(root->isCursorTracking()) << title;
    }
}

TEST_F(Charts, OtherRangesReleaseAPinnedCursorWhereOnlyTheyAreShown)
{
    struct Tile : PKCustomWidget {
        explicit Tile(PKCustomWidget* parent)
            : PKCustomWidget("PANativeCustomWidget", parent)
        {
        }
        void onUpdate(int flags, const PKObject*) override { isTold |= flags == Notice::cursorChanged; }
        bool isTold = false;
    };
    PKAthleteGraphConfig marking;
    marking.rangeMode = RangeMode::Highlight;
    checkOut("Marking", marking);
    checkOut("Map", PKMapPanelConfig());
    checkOut("Marking board", chartOf<PKDashboardConfig>("board", { "Marking", "Map" }));
    checkOut("Board", chartOf<PKDashboardConfig>("board", { "Marking", "A" }));
    const std::pair<const char*, bool> cases[] = { { "Marking", false }, { "Map", false },
        { "Marking board", false }, { "A", true }, { "Board", true } };
    const auto expectReleased = [&](bool mayBe) {
        for (const auto& [title, isReleased] : cases) {
            view().selectTab(chartKey(title));
            EXPECT_EQ(root->isCursorTracking(), mayBe && isReleased) << title;
        }
    };
    for (const auto& [title, isReleased] : cases) {
        view().selectTab(chartKey(title));
        root->setCursorTracking(false);
    }
    ann->setTransientRange(ann->findRange(RangeId::all)->start(), 2);
    root->sendNotice(Notice::transientRangeChanged);
    ASSERT_TRUE(root->rangeExplorer().selectedKeys().contains(RangeId::transient));
    expectReleased(false); // a mark joins the ranges

    const Tile& tile = view().currentPanel()->make<Tile>("tile");
    root->rangeExplorer().selectKeys({ "last7days" });
    EXPECT_TRUE(tile.isTold) << "its line gets dotted";
    expectReleased(true);

    PKTagSet races;
    for (const double days : { 1, 2 }) {
        PKDateRange race;
        race.setStartAndLength(PKDateTime(PKDate(2026, 5, 9), PKTime()), days);
        races.insert(addUserRange(*ann, race)->name());
    }
    root->rangeExplorer().selectKeys(races);
    ASSERT_EQ(root->rangeExplorer().selectedKeys(), races);
    view().selectTab(chartKey("A"));
    root->setCursorTracking(false);
    root->sendAction("rangepopup_rhe", "clicked", "deleterange");
    EXPECT_TRUE(root->isCursorTracking()) << "another range takes the place of those that were deleted";
}

TEST_F(Charts, AChartThatDoesNotOpenKeepsItsFileAndItsPlace)
{
    const std::string damaged = herFile("B");
    ann->insertChartName(athleteKind, {}, chartKey("Gone"), {});
    ann->setModified(true);
    root.close();
    root.library.restart();
    std::ofstream(damaged) << "from a newer program";
    root.open();
    ann = root->currentAthleteDocument();
    EXPECT_THAT(root.tabs(), ElementsAre("A", "C"));
    EXPECT_EQ(bytesOf(damaged), "from a newer program");

    // As after a drag
    view().menubar().nativeWidget()->setKeyAt(0, chartKey("C"));
    view().menubar().nativeWidget()->setKeyAt(1, chartKey("A"));
    view().menubar().raise("order");
    EXPECT_THAT(*ann->chartNames(athleteKind, {}),
        ElementsAre("C.zeq4chart", "B.zeq4chart", "A.zeq4chart", "Gone.zeq4chart"));
}

TEST_F(Charts, ATabComesWithItsFile)
{
    ann->insertChartName(athleteKind, {}, chartKey("Late"), chartKey("A")); // as a cloud brings it
    root->sendNotice(Notice::chartTabsChanged);
    EXPECT_THAT(root.tabs(), ElementsAre("A", "B", "C"));
    root.addLibraryChart(athleteKind, "Late", chartOf("hers"));
    std::filesystem::rename(libraryFile("Late"), herFile("Late"));
    root->sendNotice(Notice::chartTabsChanged);
    EXPECT_THAT(root.tabs(), ElementsAre("A", "• Late", "B", "C"));
}

TEST_F(Charts, ARenamedChartKeepsItsPanel)
{
    view().selectTab(chartKey("B"));
    const PKCustomWidget* const panel = view().currentPanel();
    ASSERT_TRUE(ann->renameChart(athleteKind, {}, chartKey("B"), chartKey("Best")));
    const PKStringPair title(chartKey("Best"), "Best"), name(chartKey("B"), chartKey("Best"));
    root->sendNotice(Notice::chartRenamed, &name);
    root->sendNotice(Notice::chartTitleChanged, &title);
    EXPECT_THAT(root.tabs(), ElementsAre("A", "• Best", "C"));
    view().rebuildTabs();
    EXPECT_EQ(view().selectedChartKey(), "Best.zeq4chart");
    EXPECT_EQ(view().currentPanel(), panel);
}

TEST_F(Charts, ARideChangedToARunShowsTheRunTabs)
{
    for (const char* title : { "Power", "Pace", "Both" })
        root.addLibraryChart(workoutKind, title, chartOf<PKWorkoutGraphConfig>(title));
    const std::vector bike { chartKey("Power"), chartKey("Both") },
        run { chartKey("Pace"), chartKey("Both") };
    *ann->chartNames(workoutKind, "Bike") = bike;
    *ann->chartNames(workoutKind, "Run") = run;
    root.showWorkout(TestRoot::addRide(*ann, 1));
    view().selectTab(chartKey("Both"));

    dynamic_cast<PKWorkoutDocument&>(*root->document()).setSportType(Sport::run);
    root->document()->sendDocumentChanged();
    TestRoot::settle();
    EXPECT_THAT(root.tabs(), ElementsAre("Pace", "Both"));
    EXPECT_EQ(view().selectedChartKey(), "Both.zeq4chart");
    EXPECT_EQ(*ann->chartNames(workoutKind, "Bike"), bike);
    EXPECT_EQ(*ann->chartNames(workoutKind, "Run"), run);
}

TEST_F(Charts, TheMenusOfLegendAndAxisChangeWhatWasClicked)
{
    PKWorkoutGraphConfig definition;
    PKDataSeriesConfig& power = definition.addSeries();
    power.expression = power.title = "power";
    power.setUnitsX("HHMMSS");
    power.setUnitsY("WATTS");
    const std::string series = power.name(), key = chartKey("Power");
    root.showWorkout(TestRoot::addRide(*ann, 1));
    root.addLibraryChart(workoutKind, "Power", definition);
    root->openChartFile(workoutKind, key);
    auto& widget = dynamic_cast<PKGraphWidget&>(*view().currentPanel());
    const auto press = [&](std::string_view item) {
        ASSERT_TRUE(waitUntil([&] { return TestRoot::settle(), !widget.isBusy() && widget.graphContent(); }));
        for (PKPoint point; point.y < widget.size().height; point.y += 8) {
            for (point.x = 0; point.x < widget.size().width; point.x += 16) {
                widget.rightMouseDown(point, 0);
                if (widget.pressedItemName().starts_with(item))
                    return;
            }
        }
        FAIL() << item;
    };
    const auto shown = [&] { return dynamic_cast<const PKGraphConfig&>(*widget.panelConfig()); };

    press("legend");
    const std::tuple<const char*, std::string PKDataSeriesConfig::*, const char*> styles[] = {
        { "lineweightthick", &PKDataSeriesConfig::lineWeight, "thick" },
        { "lineweight", &PKDataSeriesConfig::lineWeight, "thick" },
        { "lineweightodd", &PKDataSeriesConfig::lineWeight, "thin" },
        { "linestyledot", &PKDataSeriesConfig::lineStyle, "dot" },
        { "symbolsizelarge", &PKDataSeriesConfig::symbolSize, "large" },
        { "symbolstylecircle", &PKDataSeriesConfig::symbol, "circle" },
    };
    for (const auto& [command, field, expected] : styles) {
        widget.sendAction("seriespopup", "clicked", command);
        EXPECT_EQ(shown().series.at(0).*field, expected) << command;
    }
    EXPECT_THAT(root.tabs(), ElementsAre("• Power"));
    for (const bool isOn : { true, false }) {
        widget.sendAction("seriespopup", "clicked", "trackitem");
        EXPECT_EQ(trackedPlot(key), isOn ? series + "|all" : "");
    }
    for (const bool isOn : { true, false }) {
        widget.sendAction("seriespopup", "clicked", "hideitem");
        EXPECT_EQ(isSeriesHidden(key, series), isOn);
    }

    std::string configured;
    dialogHooks().showChartConfigDialog = [&](auto*, auto*, auto*, auto tag) { configured = tag; };
    widget.sendAction("seriespopup", "clicked", "configure");
    EXPECT_EQ(configured, series);
    press("yaxis");
    widget.sendAction("yaxispopup", "clicked", "showgridlines");
    EXPECT_TRUE(shown().yAxis("WATTS").showsGridLines);
    widget.sendAction("yaxispopup", "clicked", "configure");
    EXPECT_EQ(configured, "yaxisWATTS");
}

TEST_F(Charts, ExportWritesTheChartAsItIsNowAndReplacesOnlyWhenTold)
{
    change("B");
    exportPath = outside / "B.zeq4chart";
    std::ofstream(exportPath) << "old";
    for (const char* answer : { "Cancel", "Overwrite" }) {
        EXPECT_EQ(bytesOf(exportPath), "old");
        root.answers.buttons = { answer };
        choose(view(), "B", "exportchart");
    }
    EXPECT_THAT(bytesOf(exportPath), HasSubstr("hers"));
    EXPECT_EQ(root.answers.takeAsked().size(), 2);

    exportPath = ann->chartsFolder(athleteKind, {}) + "/../Athlete/B.zeq4chart";
    choose(view(), "B", "exportchart");
    EXPECT_THAT(root.answers.takeAsked(), IsEmpty());

    exportPath = outside / "B.zeq4chart/below a file.zip";
    choose(view(), "B", "exportchart");
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr("Unable to create .zip file.")));
}

TEST_F(Charts, AnArchiveCarriesTheLinkedChartsToAnotherLibrary)
{
    root.addLibraryChart(athleteKind, "Broken", chartOf("soon"));
    std::ofstream(libraryFile("Broken")) << "no chart";
    checkOut("Power 2.0", chartOf("upper", { "A", "Broken", "B" }));
    exportPath = outside / "Power 2.0.zip";
    choose(view(), "Power 2.0", "exportchart");
    EXPECT_EQ(offeredTypes, "zip|Compressed file (.zip)");
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr("Broken.zeq4chart")));
    PKZipFile archive;
    ASSERT_TRUE(archive.openArchive(exportPath));
    EXPECT_EQ(archive.entries().size(), 3);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(outside.path()), {}), 1);

    std::filesystem::remove_all(root.library.home->chartLibraryFolder(athleteKind));
    root.showAthlete(root.addAthlete("Bea"));
    const std::string secondDownload = outside / "Power 2.0(1).zip";
    std::filesystem::rename(exportPath, secondDownload);
    root->openDroppedFiles({ secondDownload });
    EXPECT_THAT(root.tabs(), ElementsAre("Power 2.0"));
    EXPECT_THAT(root.lowerTabs(), ElementsAre("A", "B"));
}

TEST_F(Charts, ImportKeepsToMyChartsAndTellsWhatFails)
{
    const std::string good = libraryFile("A"), zip = outside / "charts.zip";
    {
        PKZipFile archive;
        ASSERT_TRUE(archive.createArchive(zip) && archive.addFile("../../Up.zeq4chart", good)
            && archive.addFile("..\\..\\Back.zeq4chart", good) && archive.closeArchive());
    }
    root->openChartZip(zip, "renamed.zeq4chart");
    EXPECT_THAT(view().selectedChartKey(), testing::AnyOf("Up.zeq4chart", "Back.zeq4chart"));
    std::string kind;
    EXPECT_TRUE(root->importChartData("../../../Link.zeq4chart", bytesOf(good), kind));
    EXPECT_EQ(kind, athleteKind);
    for (const char* title : { "Up", "Back", "Link" })
        EXPECT_TRUE(app.fileExists(libraryFile(title))) << title;

    const std::string flood = outside / "flood.zip";
    {
        PKZipFile archive;
        ASSERT_TRUE(archive.createArchive(flood));
        for (int number = 0; number <= 500; ++number)
            ASSERT_TRUE(archive.addFile(chartKey(formatString("Flood %d", number)), good));
        ASSERT_TRUE(archive.closeArchive());
    }
    root->openChartZip(flood, {});
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr("more than 500 charts")));
    EXPECT_FALSE(app.fileExists(libraryFile("Flood 0")));

    // A link to a small archive must not fill the disk, neither by one chart nor by many.
    root.addLibraryChart(athleteKind, "Vast", chartOf(std::string(2 << 20, 'x')));
    root.addLibraryChart(athleteKind, "Large", chartOf(std::string(1'000'000, 'x')));
    const std::string vast = outside / "Vast.zip";
    {
        PKZipFile archive;
        ASSERT_TRUE(archive.createArchive(vast) && archive.addFile("Huge.zeq4chart", libraryFile("Vast")));
        for (int number = 0; number < 40; ++number)
            ASSERT_TRUE(archive.addFile(chartKey(formatString("Wide %d", number)), libraryFile("Large")));
        ASSERT_TRUE(archive.closeArchive());
    }
    root->openChartZip(vast, {});
    int wide = 0;
    for (int number = 0; number < 40; ++number)
        wide += app.fileExists(libraryFile(formatString("Wide %d", number)));
    EXPECT_EQ(wide, 33);
    EXPECT_FALSE(root->importChartData("Huge.zeq4chart", bytesOf(libraryFile("Vast")), kind));
    EXPECT_THAT(root.answers.takeAsked(),
        ElementsAre(HasSubstr("too large to be a chart"), HasSubstr("too large to be a chart")));
    EXPECT_FALSE(app.fileExists(libraryFile("Huge")));

    std::filesystem::resize_file(zip, 100);
    root->openChartZip(zip, {});
    EXPECT_FALSE(root->importChartData("A.zeq4chart", "no chart", kind));
    EXPECT_FALSE(root->importChartData("A.sh", bytesOf(good), kind));
    EXPECT_THAT(root.answers.takeAsked(),
        ElementsAre(HasSubstr(zip), HasSubstr("Error reading chart file. Invalid"), HasSubstr("A.sh")));
    EXPECT_THAT(bytesOf(good), HasSubstr("first"));

    const std::string single = outside / "Single.zeq4chart";
    std::filesystem::copy_file(good, single);
    root->setDocument(nullptr);
    root->openDroppedFiles({ single, flood, "zeq4://127.0.0.1/A.zip", "zeq4://127.0.0.1/B.zip" });
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr("Open an athlete or a workout first")));
}

TEST_F(Charts, AnArchiveAsksOnlyAboutChartsThatDifferAndGoesOnToItsEnd)
{
    root.addLibraryChart(workoutKind, "Ride", chartOf<PKWorkoutGraphConfig>("ride"));
    const std::string ride = myChartsPath(workoutKind, chartKey("Ride"));
    std::ofstream(outside / "damaged") << "no chart";
    for (const char* title : { "Newer", "Set" })
        root.addLibraryChart(athleteKind, title, chartOf("second"));
    const std::string zip = outside / "Set.zip";
    {
        PKZipFile archive;
        ASSERT_TRUE(archive.createArchive(zip) && archive.addFile("1.zeq4chart", ride)
            && archive.addFile("2.zeq4chart", outside / "damaged")
            && archive.addFile("A.zeq4chart", libraryFile("A"))
            && archive.addFile("B.zeq4chart", libraryFile("Newer"))
            && archive.addFile("C.zeq4chart", libraryFile("Newer"))
            && archive.addFile("Set.zeq4chart", libraryFile("Set")) && archive.closeArchive());
    }
    std::filesystem::remove(libraryFile("Set"));
    root.answers.buttons = { "Cancel", "Replace" };
    root->openDroppedFiles({ zip });
    EXPECT_THAT(root.answers.takeAsked(),
        ElementsAre(HasSubstr("B.zeq4chart"), HasSubstr("C.zeq4chart"), HasSubstr("2.zeq4chart: Invalid")));
    EXPECT_TRUE(app.fileExists(myChartsPath(workoutKind, "1.zeq4chart")));
    EXPECT_THAT(bytesOf(libraryFile("B")), HasSubstr("first"));
    EXPECT_THAT(bytesOf(libraryFile("C")), HasSubstr("second"));
    EXPECT_EQ(view().selectedChartKey(), "Set.zeq4chart");
}

TEST_F(Charts, CheckoutReplacesHerCopyAndAsksOnlyAboutHerOwnChanges)
{
    root.addLibraryChart(athleteKind, "Newer", chartOf("second"));
    const std::string newer = bytesOf(libraryFile("Newer"));
    const auto importAs = [&](std::string_view title, std::deque<std::string> buttons) {
        root.answers.buttons = std::move(buttons);
        if (std::string kind; root->importChartData(chartKey(title), newer, kind))
            root->openChartFile(kind, chartKey(title));
        return std::pair(chart(title).configuration()->description(), root.answers.takeAsked().size());
    };
    using Outcome = std::pair<std::string, size_t>;
    EXPECT_EQ(importAs("A", { "Cancel" }), Outcome("first", 1));
    EXPECT_EQ(importAs("A", { "Replace" }), Outcome("second", 1));
    change("B");
    EXPECT_EQ(importAs("B", { "Replace", "Cancel" }), Outcome("hers", 2));
    EXPECT_EQ(importAs("B", { "Continue" }), Outcome("second", 1)) << "My Charts has that one now";
    EXPECT_EQ(view().selectedChartKey(), "B.zeq4chart");

    change("C");
    std::filesystem::remove(libraryFile("C"));
    root->openChartFile(athleteKind, chartKey("C"));
    EXPECT_THAT(root.answers.takeAsked(), IsEmpty());
    restart();
    EXPECT_THAT(root.tabs(), ElementsAre("A", "B", "• C"));
    EXPECT_EQ(chart("C").configuration()->description(), "hers");
}

TEST_F(Charts, CheckoutNamesADamagedFileAndLetsNoneStandInItsWay)
{
    std::ofstream(libraryFile("D")) << "no chart";
    root->openChartFile(athleteKind, chartKey("D"));
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr(libraryFile("D"))));
    checkOut("D", chartOf("mended"));
    EXPECT_THAT(root.tabs(), ElementsAre("A", "B", "C", "D"));

    std::ofstream(herFile("E")) << "no chart";
    checkOut("E", chartOf("sound"));
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr(herFile("E") + " was damaged.")));
    EXPECT_THAT(root.tabs(), ElementsAre("A", "B", "C", "D", "E"));
    EXPECT_EQ(bytesOf(herFile("E") + ".damaged"), "no chart");
}

TEST_F(Charts, AreNotChangedByALookAtNewChannels)
{
    const std::string ride = TestRoot::addRide(*ann, 1);
    root.addLibraryChart(workoutKind, "All", chartOf<PKWorkoutHorizontalPanelConfig>("first"));
    root.showWorkout(ride);
    root->openChartFile(workoutKind, chartKey("All"));
    EXPECT_THAT(root.tabs(), ElementsAre("All"));
    restart();
    root.showWorkout(ride);
    EXPECT_THAT(root.tabs(), ElementsAre("All"));

    change("All");
    restart();
    root.showWorkout(ride);
    EXPECT_THAT(root.tabs(), ElementsAre("• All"));
}

TEST_F(Charts, AWorkoutChartGoesToTheSportOfTheWorkoutThatIsShownNext)
{
    const std::string run = TestRoot::addRide(*ann, 1);
    OpenedDocument<PKWorkoutDocument>(run)->setSportType(Sport::run);
    ASSERT_TRUE(waitUntil([&] { return ann->workouts()[0]->fields.sport == Sport::run; }));
    root.addLibraryChart(workoutKind, "Pace", chartOf<PKWorkoutGraphConfig>("pace"));
    root->openChartFile(workoutKind, chartKey("Pace"));
    TestRoot::settle();
    EXPECT_EQ(root.shownPath(), run);
    EXPECT_THAT(root.tabs(), ElementsAre("Pace"));

    root->openChartFile(athleteKind, chartKey("A"));
    TestRoot::settle();
    EXPECT_EQ(root.shownPath(), ann->path());

    TestRoot::addRide(*ann, 0); // she comes back to the run
    root.addLibraryChart(workoutKind, "Stride", chartOf<PKWorkoutGraphConfig>("stride"));
    root->openChartFile(workoutKind, chartKey("Stride"));
    TestRoot::settle();
    EXPECT_EQ(root.shownPath(), run);
    EXPECT_THAT(root.tabs(), ElementsAre("Pace", "Stride"));
    EXPECT_EQ(view().selectedChartKey(), chartKey("Stride"));
}

TEST_F(Charts, ACloudChartBringsTheLinkedChartsThatMyChartsLacks)
{
    const std::string cloud = root.library.settings->cloudLibraryFolder(athleteKind);
    std::filesystem::create_directories(cloud);
    root.addLibraryChart(athleteKind, "Upper", chartOf("cloud", { "A", "Lower" }));
    root.addLibraryChart(athleteKind, "Lower", chartOf("cloud"));
    std::filesystem::copy_file(libraryFile("Lower"), cloud + "/A.zeq4chart");
    for (const char* title : { "Upper", "Lower" })
        std::filesystem::rename(libraryFile(title), cloud + '/' + chartKey(title));

    root->checkoutCloudChart(athleteKind, chartKey("Upper"));
    EXPECT_THAT(root.lowerTabs(), ElementsAre("A", "Lower"));
    EXPECT_THAT(bytesOf(libraryFile("A")), HasSubstr("first"));

    root.answers.buttons = { "Overwrite" };
    root->checkoutCloudChart(athleteKind, chartKey("B")); // the cloud has none
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(testing::_, HasSubstr("Unable to copy")));
    EXPECT_THAT(bytesOf(libraryFile("B")), HasSubstr("first"));
}
