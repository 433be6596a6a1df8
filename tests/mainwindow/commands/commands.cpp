/*
 * Sends the main window the commands a user would give and checks what becomes of files,
 * documents, selections and questions. The fixture Commands holds a window root with the athlete
 * Ann; run sends an action and serves the dialog it may open, and confirm first lays down the
 * button for a question. Moves to the trash, saves and updates go on after a command has returned,
 * so tests wait with settlesUntil or waitUntilIdle before they look. Questions gather in
 * root.answers until takeAsked fetches them, and a test that checks them must fetch them at each
 * stage.
 */
#include "athlete/library/PKHomeDocument.h"
#include "charts/userRanges.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "import/intake/PKCopyFilesThread.h"
#include "mainwindow/commands/PKAthleteRangePage.h"
#include "mainwindow/commands/PKExportPage.h"
#include "mainwindow/commands/PKWorkoutRangePage.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/root/PKLeftWidget.h"
#include "mainwindow/root/PKStatusWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "online/sync/SyncTest.h"
#include "platform/controls/PANativePeer.h"
#include "support/soakRounds.h"
#include "support/TestRoot.h"
#include "support/TestWindowApp.h"
#include "support/waitUntil.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/menus/PKMenubarWidget.h"

#include <QClipboard>
#include <QLineEdit>
#include <QTest>

#include <filesystem>
#include <fstream>
#include <random>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

// Settles the window before each look, for results that need a worker as well as the window's own
// events.
template <class Condition> bool settlesUntil(Condition condition)
{
    return waitUntil([&] {
        TestRoot::settle();
        return condition();
    });
}

std::string bytesOfFile(const std::string& path)
{
    std::string bytes, error;
    EXPECT_TRUE(PKApp::current()->readFile(path, bytes, error)) << error;
    return bytes;
}

// Types key by key over the selected old text. The field must be a child whose native widget is a
// QLineEdit, or the cast gives null.
void typeInto(PKDialogPageBase& page, std::string_view field, const char* text)
{
    auto* const entry = dynamic_cast<QLineEdit*>(windowOf(*page.childNamed(field)));
    entry->selectAll();
    QTest::keyClicks(entry, text);
}

// Several children can bear this name, so the visible one is picked. There must be one, as the
// result is dereferenced at once.
PKWidgetBase& deleteButton(const PKExplorerWidget& explorer)
{
    return **std::ranges::find_if(explorer.children(),
        [](const PKWidgetBase* child) { return child->name() == "griddelete" && child->isVisible(); });
}

// Focus may come late, so it is asked for again at each look; without it the keys could be lost.
// The typing is left unfinished on purpose for the tests in which the next click ends it.
void typeFilter(const PKExplorerWidget& explorer, const char* text)
{
    auto* const filter = windowOf(*explorer.childNamed("filterwidget"));
    ASSERT_TRUE(settlesUntil([&] {
        filter->activateWindow();
        filter->setFocus();
        return filter->hasFocus();
    }));
    QTest::keyClick(filter, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(filter, text);
}

class Commands : public testing::Test {
protected:
    using Edit = std::function<void(PKDialogPageBase&)>;

    // A dialog that the command opens gets the edit, and then ends in that way.
    void run(std::string_view sender, std::string_view action, std::string_view argument = {},
        const Edit& edit = {}, std::string_view end = "close")
    {
        // sendAction may not return before its dialog has ended, so the edit and the end come from
        // a timer that runs in the dialog's own event loop. It looks each millisecond whether the
        // root's last child is a modal dialog. If none ever opens, the timer simply ends with this
        // method, and the edit is never called.
        QTimer user;
        user.callOnTimeout([&] {
            auto* const dialog = dynamic_cast<PKModalDialog*>(root->children().back());
            if (!dialog)
                return;
            // Stopped before the edit, which may process events itself; the timer would otherwise
            // fire again inside it and serve the same dialog twice.
            user.stop();
            if (edit)
                edit(*dialog->currentPage());
            dialog->endDialog(end);
        });
        user.start(1);
        root->sendAction(sender, action, argument);
        TestRoot::settle();
    }
    void confirm(
        const char* button, std::string_view sender, std::string_view action, std::string_view argument = {})
    {
        // Laid down beforehand, as the question comes up while the action is still running.
        root.answers.buttons = { button };
        run(sender, action, argument);
    }
    PKWorkoutDocument& workout() const { return dynamic_cast<PKWorkoutDocument&>(*root->document()); }
    void showRide(unsigned seconds = 300)
    {
        const std::string ride = TestRoot::addRide(ann, 1, seconds);
        root.open();
        root.showWorkout(ride);
    }
    void markMore(double start, double length) // the other ranges stay selected
    {
        root->document()->setTransientRange(start, length);
        root->sendNotice(Notice::transientRangeChanged);
    }
    void mark(double start, double length)
    {
        markMore(start, length);
        // Selects the mark alone, by the key that each transient range has.
        root->rangeExplorer().selectKeys({ std::string(RangeId::transient) });
    }
    void clickDeleteRange() const
    {
        QTest::mouseClick(windowOf(deleteButton(root->rangeExplorer())), Qt::LeftButton);
        TestRoot::settle();
    }
    std::shared_ptr<PKRangeItemBase> selectedRange() const
    {
        // The first of the selected ones; at() throws when nothing is selected.
        return root->document()->findRange(root->selectedRanges().at(0));
    }
    std::string saveAs(const char* key, const char* type)
    {
        // The dialog starts in the stored folder, so the files land in the test's own one.
        storeViewSetting("exportdialog", "path", folder.path());
        std::string location;
        run("workoutmenu", "clicked", key, [&](PKDialogPageBase& page) {
            // The type is set before the location is read, because the extension follows it. If no
            // dialog opens, the location stays empty, which is how a test sees that a command did
            // nothing.
            page.childNamed("type")->setText(type);
            location = page.textForName("location");
        });
        return location;
    }
    std::string trashOf(const std::string& ride) const
    {
        return ann.folderPath() + "/Trash/" + app.fileName(ride);
    }

    PKApp& app = *PKApp::current();
    TestFolder folder;
    TestRoot root;
    // Made through the root, so it has to be declared after it. Tests can still add rides and
    // athletes before they call open.
    PKAthleteDocument& ann = root.addAthlete("Ann");
};

using DeletionsAndSync = SyncTest;

} // namespace

// "ATHLETE #2" in capitals still takes the number 2. The first new athlete gets the plain name,
// the second skips to #3.
TEST_F(Commands, ANewAthleteGetsTheFirstFreeNameAndIsShown)
{
    root.library.addAthlete("ATHLETE #2", "new");
    root.open();
    for (const char* name : { "New Athlete", "New Athlete #3" }) {
        run("athletelist", "gridadd");
        EXPECT_EQ(root->currentAthleteDocument()->athleteName(), name);
    }
    EXPECT_EQ(root->currentAthleteDocument()->datedValue("sftp", PKDate::today()), 250);
}

TEST_F(Commands, ANewWorkoutFollowsHerLastOneInDayAndSport)
{
    root.open();
    root->exploreTo(app.toUniformPath(ann.path()));
    run("workoutlist", "gridadd");
    EXPECT_EQ(workout().startDateTime().date, PKDate::today());
    EXPECT_EQ(workout().sportType(), Sport::roadBike);
    workout().setSportType(Sport::run);
    std::string error;
    ASSERT_TRUE(workout().saveDocumentNow(error));
    // Day and sport of the next workout follow from what the athlete's list knows, so the change
    // to a run has to arrive there first.
    ASSERT_TRUE(settlesUntil([&] { return ann.isSportTypeInUse(Sport::run) && !ann.isUpdating(); }));

    run("workoutlist", "gridadd");
    // The last workout is today's, so the next one falls on tomorrow. With no workout before it,
    // the first one fell on today.
    EXPECT_EQ(workout().startDateTime().date, PKDate::today() + 1);
    EXPECT_EQ(workout().sportType(), Sport::run);
    EXPECT_EQ(workout().title(), "New Workout");

    // Back from the workouts to the athletes: the list now shows the library, while she herself
    // remains the one shown.
    run("backbutton", "clicked");
    EXPECT_EQ(root->explorer().document(), root.library.home);
    EXPECT_EQ(root.shownPath(), ann.path());
}

TEST_F(Commands, ANewWorkoutThatCannotBeSavedIsGivenUpAndSaysWhy)
{
    root.open();
    root->exploreTo(app.toUniformPath(ann.path()));
    // A plain file takes the place of the year's folder: the first four characters of the day,
    // such as "2020" of "2020-06-01". The workout's folder cannot be made then, and saving fails.
    std::ofstream(app.joinPath(ann.folderPath(), PKDate::today().isoString().substr(0, 4))) << "no folder";
    run("workoutlist", "gridadd");
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr("Unable to create a new workout.")));
    EXPECT_EQ(ann.countWorkouts(), 0u);
    EXPECT_EQ(root.shownPath(), ann.path());
}

TEST_F(Commands, AllWorkoutsAreMarkedRead)
{
    TestRoot::addRide(ann, 2);
    showRide();
    run("workoutmenu", "clicked", "markallread");
    // The call marks and counts in one, so 0 means that the command had already marked both rides.
    EXPECT_EQ(ann.setWorkoutRead({}), 0u) << "none is left to mark";
}

TEST_F(Commands, ADeletedWorkoutLiesInTheTrashAndItsNeighbourIsShown)
{
    const std::string rides[]
        = { TestRoot::addRide(ann, 1), TestRoot::addRide(ann, 2), TestRoot::addRide(ann, 3) };
    root.open();
    root.showWorkout(rides[1]);
    confirm("Cancel", "workoutlist", "griddelete");
    EXPECT_EQ(ann.countWorkouts(), 3u);

    // Only the middle ride is known to the service. The other two are deleted without an id, so
    // the lists at the end may hold nothing but 77.
    workout().editFields([](PKWorkoutFields& fields) {
        fields.serviceWorkoutId = 77;
        fields.serviceSnapshot.lastModification = "2018-04-27T10:30:00";
    });
    // The middle ride goes first and the older rides[2] is shown; when that goes, rides[0] is the
    // only one left; after the last, the athlete herself is shown.
    for (const std::string& next : { rides[2], rides[0], ann.path() }) {
        const std::string deleted = root.shownPath();
        confirm("Delete", "workoutlist", "griddelete");
        EXPECT_EQ(root.shownPath(), next);
        // The neighbour is shown before the file has been moved, so both ends of the move are
        // waited for.
        EXPECT_TRUE(settlesUntil([&] { return app.fileExists(trashOf(deleted)) && app.isMissing(deleted); }));
    }
    PKProgressHint hint;
    // A scan of the folder, to see that no deleted ride is found there again.
    ann.updateWorkoutCache(nullptr, hint);
    EXPECT_EQ(ann.countWorkouts(), 0u);
    EXPECT_THAT(ann.fields().deletedServiceWorkoutIds, ElementsAre(77));
    EXPECT_THAT(ann.fields().deletionsToSend, ElementsAre(testing::Pair(77, "2018-04-27T10:30:00")));
}

TEST_F(Commands, AWorkoutThatDoesNotOpenCanBeDeletedHereAndThere)
{
    const std::string damaged = TestRoot::addRide(ann, 1), next = TestRoot::addRide(ann, 2);
    const auto listed = [&] { return ann.findWorkoutByPath(app.relativePath(damaged, ann.folderPath())); };
    OpenedDocument<PKWorkoutDocument>(damaged)->editFields(
        [](PKWorkoutFields& fields) { fields.serviceWorkoutId = 77; });
    // The list must know the id, as it cannot be read from the file once that is damaged. The
    // document must also be closed, or a late save would write a good file over the bad one.
    ASSERT_TRUE(settlesUntil(
        [&] { return listed()->fields.serviceWorkoutId == 77 && !app.findOpenDocument(damaged); }));
    std::ofstream(damaged) << "not a workout";
    root.open();
    root->exploreToWorkout(damaged);
    TestRoot::settle();
    ASSERT_EQ(root.shownPath(), "");

    confirm("Delete", "workoutlist", "griddelete");
    EXPECT_EQ(bytesOfFile(trashOf(damaged)), "not a workout");
    EXPECT_TRUE(app.isMissing(damaged));
    EXPECT_FALSE(listed());
    EXPECT_EQ(root.shownPath(), next);
    EXPECT_THAT(ann.fields().deletedServiceWorkoutIds, ElementsAre(77));
    // The ride never had a modification time from the service, so the text that goes with its id
    // is empty.
    EXPECT_THAT(ann.fields().deletionsToSend, ElementsAre(testing::Pair(77, "")));
}

TEST_F(Commands, NoScanListsAWorkoutThatWaitsForTheTrash)
{
    showRide();
    // Keeps the ride open beyond its deletion, so its file may still lie in the folder when the
    // scan passes. It must not be listed again for that.
    const auto stillInUse = root->holdShown<PKWorkoutDocument>();
    confirm("Delete", "workoutlist", "griddelete");
    PKProgressHint hint;
    ann.updateWorkoutCache(nullptr, hint);
    EXPECT_EQ(ann.countWorkouts(), 0u);
}

TEST_F(Commands, AnAthleteGoesToTheTrashAlsoDuringHerUpdate)
{
    // The paths are copied, because the restart may end the documents they come from. Three rides
    // of an hour each give the update something to do.
    const std::string beasPath = root.addAthlete("Bea").path(), annsFolder = ann.folderPath();
    for (const int daysAgo : { 1, 2, 3 })
        TestRoot::addRide(ann, daysAgo, 3600);
    root.restart(); // now only the pane has her open
    ASSERT_EQ(root->currentAthleteDocument()->folderPath(), annsFolder);
    // Runs while the question is open, so the answer "Delete" meets an update that has just been
    // started.
    root.answers.whileAsking = [&] { root->currentAthleteDocument()->forceRecalculate(); };
    confirm("Delete", "athletelist", "griddelete");

    EXPECT_TRUE(settlesUntil([&] { return app.isMissing(annsFolder) && root.shownPath() == beasPath; }));
    EXPECT_TRUE(app.fileExists(root.library.path("Trash/" + app.fileName(annsFolder))));
    // Once all work has ended, neither a late save nor the update may have brought her folder
    // back, and a new look at the library finds only Bea.
    waitUntilIdle();
    root.library.home->updateAthleteList(nullptr);
    EXPECT_EQ(root.library.home->athleteCount(), 1u);
    EXPECT_TRUE(app.isMissing(annsFolder));
}

TEST_F(Commands, TheQuestionTellsNamesakesApart)
{
    const std::string folder = app.fileName(root.addAthlete("Ann").folderPath());
    // Both are called Ann Smith, and only their folders differ. Without this the two questions
    // below could not be told apart.
    ASSERT_NE(folder, app.fileName(ann.folderPath()));
    root.open();
    run("backbutton", "clicked");
    for (const std::string& name : { app.fileName(ann.folderPath()), folder }) {
        // The key of an athlete is her path in the library: folder and file have the same stem, as
        // in "Ann_Smith/Ann_Smith.zeq4athlete".
        root->explorer().selectKeys({ name + "/" + name + ".zeq4athlete" });
        confirm("Cancel", "athletelist", "griddelete");
        EXPECT_THAT(root.answers.takeAsked(), ElementsAre(testing::HasSubstr("Ann Smith (" + name + ")?")));
    }
}

TEST_F(Commands, AnAthleteWhoDoesNotOpenCanBeDeleted)
{
    const std::string beasPath = root.addAthlete("Bea").path(), annsPath = ann.path();
    root.restart();
    root.close();
    // While she is open, a save could write a good file over the damaged one.
    ASSERT_TRUE(settlesUntil([&] { return !app.findOpenDocument(annsPath); }));
    std::ofstream(annsPath) << "no athlete";
    std::filesystem::remove(annsPath + ".1"); // what it was before the last save
    root.open();
    ASSERT_EQ(root.shownPath(), "");

    confirm("Delete", "athletelist", "griddelete");
    EXPECT_TRUE(settlesUntil([&] { return app.isMissing(annsPath) && root.shownPath() == beasPath; }));
    EXPECT_EQ(bytesOfFile(root.library.path("Trash/Ann_Smith/Ann_Smith.zeq4athlete")), "no athlete");
}

TEST_F(Commands, WhatCannotGoToTheTrashIsBackAndSaysWhy)
{
    showRide();
    const std::string ride = root.shownPath();
    // Plain files bear the names of both trash folders, the athlete's and the library's, so
    // neither can take anything in.
    std::ofstream(ann.folderPath() + "/Trash") << "no folder";
    std::ofstream(root.library.path("Trash")) << "no folder";
    // Each look takes the questions away, so the next wait starts with none. Only the last one
    // counts.
    const auto isTold = [&] {
        const auto asked = root.answers.takeAsked();
        return !asked.empty() && asked.back().find("Unable to move") != std::string::npos;
    };
    confirm("Delete", "workoutlist", "griddelete");
    EXPECT_TRUE(settlesUntil(isTold));
    EXPECT_TRUE(settlesUntil([&] { return root.shownPath() == ride; }));

    const std::string library = root.library.home->folderPath();
    // Frees only the trash in the athlete's folder. The next failure therefore comes from the
    // library that has been renamed, as if its disk were gone.
    std::filesystem::remove(ann.folderPath() + "/Trash");
    waitUntilIdle(); // or a save that fails would have the last word
    std::filesystem::rename(library, library + " unplugged");
    confirm("Delete", "workoutlist", "griddelete");
    EXPECT_TRUE(settlesUntil(isTold));
    // Put back under its name before the count, and needed by the restart below.
    std::filesystem::rename(library + " unplugged", library);
    EXPECT_EQ(ann.countWorkouts(), 1u);

    root.restart();
    run("backbutton", "clicked");
    // The library's own trash is still a plain file, so the athlete cannot go there and stays in
    // the list.
    confirm("Delete", "athletelist", "griddelete");
    EXPECT_TRUE(settlesUntil(isTold));
    EXPECT_EQ(root->explorer().rowCount(), 1);
}

TEST_F(DeletionsAndSync, DeletedThereIsInTheTrashAndDeletedHereGoesThere)
{
    TestAnswers answers;
    const int goneThere = addThere(at(1));
    addThere(at(2));
    sync();
    // Kept before the sync, after which this ride is in the trash and here() gives the other one.
    const std::string path = here()->path();
    PKRootWidget root;
    root.exploreToWorkout(path);
    TestRoot::settle();

    service.remove(goneThere);
    sync();
    EXPECT_TRUE(settlesUntil(
        [&] { return app.fileExists(athlete()->folderPath() + "/Trash/" + app.fileName(path)); }));
    EXPECT_EQ(athlete()->countWorkouts(), 1u);
    // This deletion came from the service and must not be sent back to it.
    EXPECT_EQ(server.count("DELETE"), 0u);

    root.exploreToWorkout(here()->path());
    TestRoot::settle();
    answers.buttons = { "Delete" };
    root.sendAction("workoutlist", "griddelete", {});
    TestRoot::settle();
    sync();
    // The ride deleted in the window is the only one that the service has to be told about.
    EXPECT_EQ(server.count("DELETE"), 1u);
    EXPECT_THAT(service.workoutIds(ann), IsEmpty());
    EXPECT_EQ(athlete()->countWorkouts(), 0u);
    root.exploreTo({});
}

TEST_F(Commands, SaveAsWritesEachTypeAndAsksBeforeItReplaces)
{
    showRide();
    // Not saved, so the title can reach the export only from the open document, not from its file.
    workout().setTitle("Not saved yet");
    EXPECT_THAT(bytesOfFile(saveAs("saveas", "pwx")), HasSubstr("<title>Not saved yet</title>"));
    const std::string copy = bytesOfFile(saveAs("saveas", "zeq4"));
    // The first five bytes are enough to show that the copy has the format of the ride's own file.
    EXPECT_THAT(copy, StartsWith(bytesOfFile(root.shownPath()).substr(0, 5)));
    const std::string text = saveAs("saveas", "txt"), table = saveAs("saveas", "csv");
    // The ride has 300 samples: at least 300 lines of text, and in the table more than two commas
    // for each sample.
    EXPECT_GT(std::ranges::count(bytesOfFile(text), '\n'), 299);
    EXPECT_GT(std::ranges::count(bytesOfFile(table), ','), 600);
    EXPECT_THAT(root.answers.takeAsked(), IsEmpty());

    std::ofstream(table) << "mine";
    saveAs("saveas", "csv");
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr("Do you want to replace it?")));
    // No button was laid down for this question, so the file there has to stay as it was.
    EXPECT_EQ(bytesOfFile(table), "mine");
    root.answers.buttons = { "Replace" };
    saveAs("saveas", "csv");
    EXPECT_NE(bytesOfFile(table), "mine");

    // Without an original file no dialog opens, and the location stays empty.
    EXPECT_EQ(saveAs("saveoriginalas", "fit"), "") << "it has none";
    workout().setOriginalFile("fit", "as recorded");
    EXPECT_EQ(bytesOfFile(saveAs("saveoriginalas", "fit")), "as recorded");
}

TEST_F(Commands, APlanIsOfferedAsAFileThatKeepsWhatIsPlanned)
{
    // Leaves the type as the dialog offers it, unlike saveAs, so the test sees which one is chosen
    // for a ride and which for a plan.
    const auto saveAsOffered = [&] {
        std::string location;
        run("workoutmenu", "clicked", "saveas",
            [&](const PKDialogPageBase& page) { location = page.textForName("location"); });
        return location;
    };
    storeViewSetting("exportdialog", "path", folder.path());
    showRide();
    EXPECT_EQ(app.fileExtension(saveAsOffered()), "pwx");

    run("workoutlist", "gridadd");
    workout().setTitle("Hills");
    workout().setDescription("6 x 3 min");
    workout().setPlannedTotals({ .stress = 80, .duration = 5400 });
    const std::string plan = saveAsOffered();
    const PKAthleteDocument& bea = root.addAthlete("Bea");
    // The saved plan goes through the ordinary import into another athlete's folder. What arrives
    // in her list must therefore have been in the file.
    app.queueThread(std::make_unique<PKCopyFilesThread>(bea.relativeDirectory(), std::set { plan }));
    ASSERT_TRUE(settlesUntil([&] { return bea.countWorkouts() == 1; }));
    const PKWorkoutFields& hers = bea.workouts()[0]->fields;
    EXPECT_EQ(hers.description, "6 x 3 min");
    EXPECT_EQ(hers.planned.stress, 80);
    EXPECT_EQ(hers.planned.duration, 5400);
}

TEST_F(Commands, SaveAsSparesTheWorkoutsOwnFileAndTellsWhatFails)
{
    showRide();
    const std::string stem = folder / app.removeExtension(workout().fileName());
    // The target is a link to the ride's own file under the name that the dialog will offer.
    // Writing through it would replace the ride by a table, so "Replace" must not be enough.
    std::filesystem::create_symlink(root.shownPath(), stem + ".csv");
    root.answers.buttons = { "Replace", "Replace" };
    saveAs("saveas", "csv");
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(HasSubstr("own file")));

    // A folder with something in it has the name of the text file, so it cannot be replaced. The
    // question whether to replace it comes first, then the failure.
    std::filesystem::create_directories(stem + ".txt/in the way");
    saveAs("saveas", "txt");
    EXPECT_THAT(root.answers.takeAsked(), ElementsAre(testing::_, HasSubstr("Unable to save")));
}

TEST_F(Commands, TheExportDialogKeepsDotsInTheNameAndStartsInAFolderThatExists)
{
    root.open();
    const auto choose = [&](std::string_view types, const char* type, const char* end) {
        // runExportDialog returns only when the dialog has ended, so the choice is queued
        // beforehand and made inside it.
        QTimer::singleShot(0, qApp, [&] {
            auto& dialog = dynamic_cast<PKModalDialog&>(*root->children().back());
            dialog.currentPage()->childNamed("type")->setText(type);
            dialog.currentPage()->childNamed(end)->raise("clicked");
        });
        std::string path = "untouched", chosenType;
        runExportDialog(&*root, "Export", "/charts/Power 2.0.zeq4chart", types, path, chosenType);
        return path;
    };
    // The stored folder does not exist, so the dialog starts at home, and "close" stores that
    // folder. Of "Power 2.0.zeq4chart" only the last extension is exchanged: ".0" belongs to the
    // name.
    storeViewSetting("exportdialog", "path", folder / "gone");
    EXPECT_EQ(choose("a|A|zip|Zip", "zip", "cancel"), "untouched");
    EXPECT_EQ(choose("a|A|zip|Zip", "zip", "close"), TestApp::home() + "/Power 2.0.zip");
    EXPECT_EQ(storedViewSetting("exportdialog", "path"), TestApp::home());
    storeViewSetting("exportdialog", "path", folder.path());
    EXPECT_EQ(choose({}, "zeq4chart", "close"), folder / "Power 2.0.zeq4chart");
}

TEST_F(Commands, CopyAndCutTakeTheSamplesAfterTheStartUpToTheLastOne)
{
    showRide(10);
    // Each power is 100 more than its time, so a copied value tells which sample it is.
    workout().editFrames([](PKDataFrameList& frames) {
        PKDataFrame& frame = *frames.frames().front();
        *frame.findVector("elapsedtime") = PKVector(std::vector<double> { 0, 1, 2, 3, 4, 5, 6, 7, 8, 9 });
        *frame.findVector("power")
            = PKVector(std::vector<double> { 100, 101, 102, 103, 104, 105, 106, 107, 108, 109 });
    });
    const auto copied = [] { return QApplication::clipboard()->text().toStdString(); };
    // From 2 to 5: the sample at the start is left out and the one at the end is taken, which
    // gives 3, 4 and 5.
    mark(2, 3);
    run("rangepopup_rhe", "clicked", "copyrange_power");
    EXPECT_EQ(copied(), "Elapsed Time\tPower\n0:00:03\t103\n0:00:04\t104\n0:00:05\t105\n");
    // Reaches to 12, beyond the last sample at 9, so only 8 and 9 are taken. Cutting them leaves
    // missing values in their places and keeps the length of the recording.
    mark(7, 5);
    run("rangepopup_rhe", "clicked", "cutrange_power");
    EXPECT_EQ(copied(), "Elapsed Time\tPower\n0:00:08\t108\n0:00:09\t109\n");
    EXPECT_THAT(workout().findDataFrame("power")->findVector("power")->values(),
        ElementsAre(100, 101, 102, 103, 104, 105, 106, 107, missingValue, missingValue));
}

TEST_F(Commands, AWorkoutRangeIsSavedEditedAndDeleted)
{
    showRide();
    mark(10.25, 60);
    // The mark starts at 10.25 and the new end is 120 s, so the length becomes 109.75. What was
    // typed holds although the dialog ends with "cancel", and the mark itself is gone.
    run(
        "rangepopup_rhe", "clicked", "saverange",
        [](PKDialogPageBase& page) {
            typeInto(page, "name", "Climb");
            typeInto(page, "totime", "0:02:00");
        },
        "cancel"); // as the close box does
    EXPECT_FALSE(workout().transientRange());
    const auto climb = selectedRange();
    EXPECT_EQ(climb->displayName(), "Climb");
    EXPECT_EQ(climb->start(), 10.25);
    EXPECT_EQ(climb->length(), 109.75);
    waitUntilIdle();
    EXPECT_FALSE(workout().isModified()) << "a kill would lose the range";

    // The fields take sums and minutes with seconds: 20+10 is 30, and 2'30 is 150, so the range is
    // 120 s long.
    run("workoutrangelist", "gridadd", {}, [](PKDialogPageBase& page) {
        typeInto(page, "fromtime", "20+10");
        typeInto(page, "totime", "2'30");
    });
    const auto second = selectedRange();
    EXPECT_NE(second, climb);
    EXPECT_EQ(second->length(), 120);

    // Of a mixed selection only the range of her own is deleted; the entire workout stays.
    root->rangeExplorer().selectKeys({ "all", second->name() });
    run("workoutrangelist", "griddelete");
    EXPECT_TRUE(workout().findRange("all"));
    EXPECT_FALSE(workout().findRange(second->name()));

    root->rangeExplorer().selectKeys({ "all" });
    std::string shownName;
    run("rangepopup_rhe", "clicked", "editrange", [&](PKDialogPageBase& page) {
        typeInto(page, "name", "Mine");
        // Read back after typing: the name of a built-in range does not take the keys.
        shownName = page.textForName("name");
    });
    EXPECT_EQ(shownName, "Entire Workout");
    root.restart();
    EXPECT_EQ(workout().findRange(climb->name())->length(), 109.75);
}

TEST_F(Commands, ANewRangeIsWhatIsMarkedWhileThatIsSelected)
{
    using Extent = std::pair<double, double>;
    const auto add = [this](const char* list) {
        run(list, "gridadd");
        return Extent(selectedRange()->start(), selectedRange()->length());
    };
    showRide();
    const std::string lap = addUserRange(workout(), 100, 50)->name();
    for (const Extent& marked : { Extent(10, 60), { 30.5, 20 } }) {
        markMore(marked.first, marked.second);
        EXPECT_EQ(add("workoutrangelist"), marked);
        EXPECT_FALSE(workout().transientRange());
    }

    markMore(10, 60);
    root->rangeExplorer().selectKeys({ lap });
    // The mark still exists but is not selected. The notice must not select it again, and the new
    // range copies the lap.
    root->sendNotice(Notice::rangesChanged); // as many things do
    EXPECT_THAT(root->selectedRanges(), ElementsAre(lap));
    EXPECT_EQ(add("workoutrangelist"), Extent(100, 50));

    const Extent whole(0, workout().findRange(RangeId::all)->length());
    // A mark without length is no extent to copy, so the new range covers the whole workout, just
    // as after the mark is cleared.
    mark(20, 0); // a moment
    EXPECT_EQ(add("workoutrangelist"), whole);
    mark(200, 40);
    run("rangepopup_rhe", "clicked", "clearrange_all");
    EXPECT_EQ(add("workoutrangelist"), whole);

    root.showAthlete(ann);
    // Ranges of an athlete count in days: this one starts 40 days ago and lasts 3. The 0.001
    // allowed below is about 86 seconds.
    const double day = PKDate::today().dayNumber() - 40;
    markMore(day, 3);
    const auto [start, length] = add("athleterangelist");
    EXPECT_EQ(start, day);
    EXPECT_NEAR(length, 3, 0.001); // to the last second
    EXPECT_FALSE(ann.transientRange());
}

TEST_F(Commands, ANewRangeIsListedWhateverTheFilterUntilAnotherIsSelected)
{
    // The first letter tells the two ways apart: "gridadd" is the button below the list,
    // "saverange" an entry of the popup menu. The mark is cleared afterwards, so the new range
    // alone remains selected.
    const auto makeRange = [this](const char* command, const char* name) {
        mark(10, 60);
        run(*command == 'g' ? "workoutrangelist" : "rangepopup_rhe", *command == 'g' ? "gridadd" : "clicked",
            command, [name](PKDialogPageBase& page) { typeInto(page, "name", name); });
        root->document()->setTransientRange(missingValue, missingValue);
        root->sendNotice(Notice::transientRangeChanged);
        return selectedRange()->name();
    };
    showRide();
    const std::string climb = makeRange("gridadd", "Climb");
    root->rangeExplorer().childNamed("filterwidget")->setText("climb");
    for (const char* command : { "gridadd", "saverange" }) {
        const std::string made = makeRange(command, "Sprint");
        // The filter finds only Climb. The new Sprint is the second row, listed because it was
        // just made.
        EXPECT_EQ(root->rangeExplorer().rowCount(), 2) << command;
        run("workoutrangelist", "griddelete");
        EXPECT_FALSE(workout().findRange(made)) << command;
        EXPECT_TRUE(workout().findRange(climb)) << command;
    }
    makeRange("gridadd", "Sprint");
    root->rangeExplorer().selectKeys({ climb });
    EXPECT_EQ(root->rangeExplorer().rowCount(), 1);
}

TEST_F(Commands, OnlyRangesOfHerOwnCanBeDeleted)
{
    showRide();
    PKExplorerWidget& explorer = root->rangeExplorer();
    // The first round works on the ranges of the ride; showAthlete at its end turns the list to
    // hers for the second.
    for (const auto& [list, builtIn] :
        { std::pair("workoutrangelist", "all"), { "athleterangelist", "last90days" } }) {
        run(list, "gridadd");
        const std::string own = selectedRange()->name();
        // One range of her own among the selected ones is enough to enable the button. The notice
        // that follows must leave the state as it is.
        const std::pair<PKTagSet, bool> selections[]
            = { { { own }, true }, { { builtIn }, false }, { { own, builtIn }, true } };
        for (const auto& [keys, isEnabled] : selections) {
            explorer.selectKeys(keys);
            EXPECT_EQ(deleteButton(explorer).isEnabled(), isEnabled) << list;
            root->sendNotice(Notice::rangesChanged);
            EXPECT_EQ(deleteButton(explorer).isEnabled(), isEnabled) << list;
        }
        root.showAthlete(ann);
    }
}

TEST_F(Commands, AClickThatEndsAFilterDeletesNoOtherRange)
{
    showRide();
    for (const char* name : { "Climb", "Sprint" })
        run("workoutrangelist", "gridadd", {},
            [name](PKDialogPageBase& page) { typeInto(page, "name", name); });
    PKExplorerWidget& explorer = root->rangeExplorer();
    const PKTagSet sprint = explorer.selectedKeys();
    typeFilter(explorer, "climb");
    // Sprint, made last, is still selected while the filter's typing is unfinished. The first
    // click only ends the typing: Sprint leaves the list and nothing is deleted. The second click
    // takes the row that is left.
    const size_t count = workout().ranges().size();
    clickDeleteRange();
    EXPECT_EQ(workout().ranges().size(), count);
    EXPECT_EQ(explorer.rowCount(), 1);
    EXPECT_NE(explorer.selectedKeys(), sprint);
    clickDeleteRange();
    EXPECT_EQ(workout().ranges().size(), count - 1);
}

TEST_F(Commands, DeleteEndsAMarkBeforeItTakesALap)
{
    showRide();
    const std::string lap = addUserRange(workout(), 100, 50)->name();
    root->rangeExplorer().selectKeys({ lap });
    // Mark and lap are both selected now. The first click ends only the mark, the second deletes
    // the lap.
    markMore(10, 60);
    clickDeleteRange();
    EXPECT_FALSE(workout().transientRange());
    EXPECT_THAT(root->selectedRanges(), ElementsAre(lap));
    clickDeleteRange();
    EXPECT_FALSE(workout().findRange(lap));

    mark(10, 60);
    clickDeleteRange();
    EXPECT_FALSE(workout().transientRange());
}

TEST_F(Commands, AClickThatEndsAFilterAsksToDeleteNoOtherWorkout)
{
    const std::string longRide = TestRoot::addRide(ann, 2, 600), shortRide = TestRoot::addRide(ann, 1);
    root.open();
    root.showWorkout(shortRide);
    typeFilter(root->explorer(), "duration>400");
    QWidget* const button = windowOf(deleteButton(root->explorer()));
    // Pressed and released apart, because the filter takes effect in between and the list changes
    // under the button. The release must not count as a click on the ride that has come into view;
    // only the next full click may ask.
    QTest::mousePress(button, Qt::LeftButton);
    EXPECT_TRUE(settlesUntil([&] { return root.shownPath() == longRide; }));
    QTest::mouseRelease(button, Qt::LeftButton);
    TestRoot::settle();
    EXPECT_THAT(root.answers.takeAsked(), IsEmpty());
    QTest::mouseClick(button, Qt::LeftButton);
    EXPECT_EQ(root.answers.takeAsked().size(), 1u);
}

TEST_F(Commands, AnAthleteRangeStartsAsTheSelectedOneAndGoesWithAReset)
{
    for (const int daysAgo : { 1, 20, 400 })
        TestRoot::addRide(ann, daysAgo);
    root.open();
    run("athleterangelist", "gridadd");
    const auto range = std::dynamic_pointer_cast<PKAthleteRangeItem>(selectedRange());
    EXPECT_TRUE(range->isUser());
    // Without a choice of her own, the last 90 days are selected, so the new range begins where
    // they do.
    EXPECT_EQ(range->start(), ann.findRange("last90days")->start());

    run("rangepopup_rhe", "clicked", "editrange", [](PKDialogPageBase& page) {
        typeInto(page, "name", "Camp");
        typeInto(page, "fromdate", "today - 6");
    });
    EXPECT_EQ(range->displayName(), "Camp");
    EXPECT_EQ(range->dateRange().start().date, PKDate::today() - 6);
    // From six days ago on there is only yesterday's ride; those of 20 and 400 days ago drop out.
    // The count comes from a worker, so it is waited for.
    EXPECT_TRUE(waitUntil([&] { return range->metricsBySport()["Road Bike"].count == 1; }));

    run("rangepopup_rhe", "clicked", "editrange", [](auto& page) { typeInto(page, "name", "Spring"); });
    waitUntilIdle();
    EXPECT_FALSE(ann.isModified()) << "a kill would lose the name";

    confirm("Cancel", "athletemenu", "clicked", "defaultranges");
    EXPECT_TRUE(ann.findRangeByName("Spring"));
    confirm("Reset", "athletemenu", "clicked", "defaultranges");
    EXPECT_FALSE(ann.findRangeByName("Spring"));
    EXPECT_TRUE(ann.findRange("last90days"));
}

TEST_F(Commands, TheRangeListTakesClicksWhileThePaneIsBetweenDocuments)
{
    showRide();
    root->exploreTo(app.toUniformPath(ann.path())); // the ride is opened again later
    ASSERT_FALSE(root->rangeExplorer().document());
    // Each of these would act on a document that is not there at the moment. They must pass
    // without effect, so that in the end only "all" is selected.
    for (const char* action : { "changed", "doubleclicked", "gridadd", "griddelete" })
        root->rangeExplorer().visibleList()->raise(action);
    TestRoot::settle();
    EXPECT_THAT(root->selectedRanges(), ElementsAre("all"));
}

TEST_F(Commands, DialogsFitTheirTextsAndGallery)
{
    showRide();
    PKWorkoutRangeItem climb("Climb", "range99", PKWorkoutRangeItem::Kind::User, 60, 120);
    climb.setToText("the top");
    const auto days = std::dynamic_pointer_cast<PKAthleteRangeItem>(ann.findRange("last90days"));
    // Makes new pages for whichever window asks, so the layout check and the picture share one
    // list.
    const auto makePages = [&](ShownWindow& window) {
        return std::vector<PKDialogPageBase*> { &window.make<PKWorkoutRangePage>("workout", workout(), climb),
            &window.make<PKAthleteRangePage>("athlete", ann, *days),
            &window.make<PKExportPage>(
                "export", "/home/ann/Desktop", "Ride", "pwx|CobaltMeadows PWX (.pwx)") };
    };
    checkPageLayouts(makePages);
    writeGalleryPicture("commandDialogs", { 760, 440 }, [&](ShownWindow& window) {
        int place = 0;
        for (PKDialogPageBase* page : makePages(window)) {
            // Two in a row: the pages 0 and 1 stand side by side at x 0 and 380, page 2 below them
            // at y 200.
            page->create();
            page->setFrame({ { 380.f * float(place % 2), 200.f * float(place / 2) }, page->size() });
            page->setVisible(true);
            ++place;
        }
    });
}

TEST_F(Commands, RandomOnesWhileRidesComeInLeaveNothingOpen)
{
    const int count = soakRounds(80);
    root.library.home->fillEmptyChartLibrary();
    root.addAthlete("Bea");
    root.restart();

    // A fixed seed draws the same numbers in each run, though the workers may still finish in
    // another order.
    std::mt19937 random(1);
    // One more than there are rows, so at times a row beyond the last is asked for; it also keeps
    // the divisor above zero in an empty list.
    const auto anyRow
        = [&](PKExplorerWidget& explorer) { explorer.selectRow(int(random() % (explorer.rowCount() + 1))); };
    const auto onList = [&](PKExplorerWidget& explorer, const char* action) {
        if (explorer.visibleList())
            confirm("Delete", explorer.visibleList()->name(), action);
    };
    const auto onView = [&](const char* command) {
        // No button is laid down here, so an answer left from an earlier step cannot serve a
        // question of this one.
        root.answers.buttons.clear();
        // There may be no view, or one without tabs, and a remainder by zero must not happen.
        if (PKViewWidget* const view = root->mainView(); view && view->menubar().tabCount() > 0) {
            view->selectTab(view->menubar().keyAt(int(random() % view->menubar().tabCount())));
            view->sendAction("tabpopup", "clicked", command);
        }
    };
    int rides = 0;
    // The explorer's list is added to by one entry always and by the next in half of its turns, so
    // additions outnumber deletions three to one.
    const std::function<void()> commands[] = {
        [&] { anyRow(root->explorer()); },
        [&] { anyRow(root->rangeExplorer()); },
        [&] { root->explorer().visibleList()->raise("doubleclicked"); },
        [&] { root->sendAction("backbutton", "clicked", {}); },
        [&] { root->explorer().childNamed("filterwidget")->setText(random() % 2 ? "power" : ""); },
        [&] { onList(root->explorer(), "gridadd"); },
        [&] { onList(root->explorer(), random() % 2 ? "griddelete" : "gridadd"); },
        [&] { onList(root->rangeExplorer(), random() % 2 ? "griddelete" : "gridadd"); },
        [&] { run("rangepopup_rhe", "clicked", random() % 2 ? "cutrange_all" : "zoomrange"); },
        [&] {
            // Changes the selection while a dialog is open, so the dialog may lose its document.
            run("ctlbutton", "clicked", {}, [&](auto&) { anyRow(root->explorer()), TestRoot::settle(); });
        },
        [&] { onView("configure"); },
        [&] { onView("hide"); },
        [&] {
            const auto lines
                = dynamic_cast<PKLeftWidget&>(*root->descendantNamed("leftwidget")).statusLines();
            if (!lines.empty())
                lines.front()->raise("clicked");
        },
        [&] {
            if (!root->currentAthleteDocument())
                return;
            // Number, start and power all change with the count, so no two of these rides are
            // alike.
            const std::string path = folder / formatString("%d.fit", ++rides);
            std::ofstream(path) << makeFitRide(app.now() - rides / 8.0, 300, 150 + rides);
            app.queueThread(std::make_unique<PKCopyFilesThread>(
                root->currentAthleteDocument()->relativeDirectory(), std::set { path }));
        },
    };
    for (int step = 0; step < count; ++step) {
        commands[random() % std::size(commands)]();
        // One step in four goes on without settling, so the next command meets work that is still
        // under way.
        if (random() % 4)
            TestRoot::settle();
    }
    TestRoot::settle();
    root.close();
    waitUntilIdle();
    EXPECT_TRUE(settlesUntil([&] { return app.openDocuments().size() == 2; }))
        << "the settings and the library";
}
