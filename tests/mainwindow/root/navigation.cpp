/*
 * Drives the main pane from place to place by rows, links, restarts and timers, and checks which
 * document, range and message it ends up with. The fixture supplies one athlete with a new and an
 * old ride but leaves the pane closed, so that a test can prepare files or settings before it
 * calls open. Selecting or linking only asks for a document; settle or waitUntil has to run before
 * shownPath tells the result. Some tests leave out that step on purpose, to have a second request
 * overtake a first. The last tests fire the timers by hand and count what follows.
 */
#include "charts/definitions/panelKinds.h"
#include "charts/userRanges.h"
#include "core/app/PKNotices.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "core/network/PKAddresses.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/mainbar/PKMainBarWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "platform/controls/PANativePeer.h"
#include "support/TestRoot.h"
#include "support/TestWindowApp.h"
#include "support/waitUntil.h"
#include "workout/document/PKWorkoutDocument.h"

#include <gmock/gmock.h>

#include <fstream>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The members depend on their order: root is made before the athlete, and the athlete before her
// rides. The rides are kept as paths and not as documents, so holding them keeps no file open.
class Navigation : public testing::Test {
protected:
    // Links name a workout relative to the athlete's folder, so the path is shortened before it is
    // made uniform.
    std::string linkPath(std::string_view workout) const
    {
        return app.toUniformPath(app.relativePath(workout, ann.folderPath()));
    }
    // Gives start and length, not start and end. No transient range gives nullopt, which differs
    // from a range of zero length.
    std::optional<std::pair<double, double>> selectedSeconds() const
    {
        const auto range = root->document()->transientRange();
        return range ? std::optional(std::pair(range->start(), range->length())) : std::nullopt;
    }

    PKApp& app = *PKApp::current();
    TestRoot root;
    PKAthleteDocument& ann = root.addAthlete("Ann");
    const std::string newRide = TestRoot::addRide(ann, 1);
    const std::string oldRide = TestRoot::addRide(ann, 400);
};

} // namespace

TEST_F(Navigation, ComesBackToTheRideThatWasShownHoweverOld)
{
    root.open();
    EXPECT_EQ(root.shownPath(), ann.path());
    root.showWorkout(oldRide);
    // The call returns 1 for a ride that was still unread and 0 for one already marked, so it
    // serves as a question here. Asking also marks the ride.
    EXPECT_EQ(ann.setWorkoutRead(root->document()->relativePath()), 0) << "showing it has marked it";
    EXPECT_EQ(root->mainBar().document(), &ann);

    EXPECT_TRUE(root->exploreTo(app.toUniformPath(ann.path()))); // where the explorer is already
    TestRoot::settle();
    EXPECT_EQ(root.shownPath(), oldRide);
    root.restart();
    EXPECT_EQ(root.shownPath(), oldRide);
}

// A restart must bring back the selected row without scrolling the list away from its top.
TEST_F(Navigation, ComesBackToALapBelowTheEntireWorkout)
{
    root.open();
    root.showWorkout(newRide);
    // Twenty laps of ten seconds each, end to end: lap 0 starts at 0, lap 19 at 190.
    for (int lap = 0; lap < 20; ++lap)
        addUserRange(dynamic_cast<PKWorkoutDocument&>(*root->document()), 10 * lap, 10);
    // The ranges were added straight to the document, so the list is told before a row is
    // selected.
    root->sendNotice(Notice::rangesChanged);
    root->rangeExplorer().selectRow(2);
    root.restart();
    EXPECT_EQ(root->rangeExplorer().selectedRow(), 2);
    EXPECT_EQ(root->rangeExplorer().visibleList()->nativeWidget()->scrollOffset().y, 0);
}

TEST_F(Navigation, ShowsTheAthleteWhileNoWorkoutIsSelected)
{
    const PKAthleteDocument& bea = root.addAthlete("Bea");
    root.open();
    root->exploreTo(app.toUniformPath(bea.path()));
    TestRoot::settle();
    EXPECT_EQ(root.shownPath(), bea.path());
    EXPECT_THAT(root->selectedRanges(), ElementsAre("last90days"));

    root.showWorkout(newRide);
    // No ride matches, so the selection goes and the page falls back to the athlete. The filter
    // takes effect later, hence the polling.
    root->explorer().childNamed("filterwidget")->setText("no ride has this word");
    EXPECT_TRUE(waitUntil([&] { return TestRoot::settle(), root.shownPath() == ann.path(); }));
}

TEST_F(Navigation, WaitsForTheUserAfterARunOfCrashesAndSaysSo)
{
    root.open();
    root.showWorkout(newRide);
    root.close();
    PKSettingsDocument& settings = *root.library.settings;
    settings.setCrashCounter(3);
    // The counter takes the way it would take between two runs: it is written out and loaded again
    // before the pane opens.
    PKMemoryWriter writer;
    ASSERT_TRUE(settings.writeDocument(writer));
    PKMemoryReader reader(writer.bytes());
    std::string error;
    ASSERT_TRUE(settings.loadDocument(reader, {}, error)) << error;

    root.open();
    // The pane stays at the list of athletes with no document shown, and going to an athlete by
    // hand then clears the message.
    EXPECT_EQ(root->explorer().document(), root.library.home);
    EXPECT_EQ(root.shownPath(), "");
    EXPECT_THAT(root.message(), HasSubstr("ended unexpectedly"));
    root.showAthlete(ann);
    EXPECT_EQ(root.shownPath(), ann.path());
    EXPECT_EQ(root.message(), "");
}

// The two selections follow each other without a settle, so the ride in the middle is passed over
// and must not be opened or marked as read.
TEST_F(Navigation, OpensOnlyWhereTheUserEndsUp)
{
    const std::string between = TestRoot::addRide(ann, 2);
    root.open();
    root.showWorkout(newRide);
    // Moves made by showWorkout do not count as the user's, while the two selectRow calls below
    // do, even though they end where they began.
    EXPECT_EQ(root->userMoves(), 0);

    root->explorer().selectRow(1);
    root->explorer().selectRow(0);
    TestRoot::settle();
    EXPECT_EQ(root.shownPath(), newRide);
    EXPECT_EQ(ann.setWorkoutRead(app.relativePath(between, ann.folderPath())), 1) << "it was never shown";
    EXPECT_EQ(root->userMoves(), 2);
}

TEST_F(Navigation, ALinkSelectsItsSecondsHereOrInAnotherWorkout)
{
    root.open();
    root.showWorkout(newRide);
    // Stays set only if the link to the ride already shown keeps its view instead of building a
    // new one.
    const PKWeakPointer<PKViewWidget> view(root->mainView());
    // Tabs separate the parts of a link: the path, the start and the length in seconds.
    root->openLink(linkPath(newRide) + "\t120\t30");
    TestRoot::settle();
    EXPECT_TRUE(view) << "nothing was opened";
    EXPECT_EQ(selectedSeconds(), std::pair(120., 30.));
    EXPECT_THAT(root->selectedRanges(), testing::Contains("\ttransient"));

    root->openLink(linkPath(oldRide) + "\t60.5\t10");
    TestRoot::settle();
    EXPECT_EQ(root.shownPath(), oldRide);
    EXPECT_EQ(selectedSeconds(), std::pair(60.5, 10.));
    // Missing values remove the range. Going to the athlete again returns to the same ride, and
    // the seconds of the old link must not come back with it.
    root->document()->setTransientRange(missingValue, missingValue);
    root->exploreTo(app.toUniformPath(ann.path()));
    TestRoot::settle();
    EXPECT_EQ(root.shownPath(), oldRide);
    EXPECT_EQ(selectedSeconds(), std::nullopt) << "a link is followed once";

    const std::string third = TestRoot::addRide(ann, 3);
    root->openLink(linkPath(third) + "\tWorkout\t0\t0"); // as the calendar has it
    TestRoot::settle();
    EXPECT_EQ(root.shownPath(), third);
    // Zero seconds at zero length mean the whole workout, so no range is selected.
    EXPECT_EQ(selectedSeconds(), std::nullopt);
}

TEST_F(Navigation, SaysWhyADocumentDoesNotOpen)
{
    // While a document of this ride is still open, the pane could show that one and never read the
    // damaged file.
    ASSERT_TRUE(waitUntil([&] { return !app.findOpenDocument(newRide); }));
    const std::string copy = newRide + ".copy";
    std::filesystem::copy_file(newRide, copy);
    // The temporary stream is closed at the end of this statement, so the text is on disk before
    // the pane opens.
    std::ofstream(newRide) << "not a workout";
    root.open();
    root->exploreToWorkout(newRide);
    TestRoot::settle();
    EXPECT_THAT(root.message(), testing::StartsWith("Unable to open file " + newRide + "\n"));
    EXPECT_EQ(root->mainBar().document(), &ann) << "and with her the way back";
    std::filesystem::rename(copy, newRide);
    // The row is selected already, so this click has to try the opening again now that the good
    // file is back.
    root->explorer().visibleList()->raise("clicked");
    TestRoot::settle();
    EXPECT_EQ(root.shownPath(), newRide);

    const std::string nobody = root.library.path("Nobody/Nobody.zeq4athlete");
    // An athlete who cannot be found is refused at once, and the explorer stays where it was.
    EXPECT_FALSE(root->exploreTo(app.toUniformPath(nobody)));
    EXPECT_THAT(root.message(), HasSubstr(nobody));
    EXPECT_EQ(root->explorer().document(), &ann);

    root.close();
    // Set between close and open, so that it is what the next pane starts from. A remembered place
    // that is gone leads to the list of athletes, without a message.
    root.library.home->viewSettings("root").setValueForKey("explore", "UNIFORM:Nobody/Nobody.zeq4athlete");
    root.open();
    EXPECT_EQ(root->explorer().document(), root.library.home);
    EXPECT_EQ(root.message(), "");
}

TEST_F(Navigation, LeavesTheFolderOfAnAthleteWhoGoesToTheTrash)
{
    // Paths are copied as strings before the library restarts, and the fixture's ann is not used
    // after that.
    const std::string bea = root.addAthlete("Bea").path();
    const std::string annsFile = ann.relativePath(), annsFolder = ann.folderPath();
    root.library.restart(); // now only the pane holds her
    root.open();
    root.showWorkout(oldRide);
    root->explorer().selectRow(0); // an opening that still waits must not bring her back

    // The pane leaves the folder before the folder is moved, with the opening of row 0 still
    // waiting. Bea's page is what must remain.
    root.library.home->safeRemoveAthleteFromCache(annsFile);
    root->leaveFolder(annsFolder);
    std::string error;
    EXPECT_TRUE(root.library.home->moveAthleteToTrash(annsFile, error)) << error;
    TestRoot::settle();
    EXPECT_EQ(root.shownPath(), bea);
}

TEST_F(Navigation, SyncsEveryHourOnlyWithAServiceAndSomebodyToSync)
{
    // The log keeps growing, so the callers compare the counts before and after a timer and not
    // the count itself.
    const auto attempts = [&] {
        std::string log, error;
        EXPECT_TRUE(app.readFile(app.joinPath(app.dataFolder(), "zeq4.log"), log, error));
        return std::ranges::count_if(splitString(log, '\n'),
            [](const std::string& line) { return line.find("Last attempt to sync") != line.npos; });
    };
    // An attempt is due after more than an hour: 59 minutes start nothing, 61 start one. Minus 5
    // is an attempt in the future, as after a clock was set back, and counts as due. Without a
    // service or a login name nothing starts.
    const struct {
        bool hasService;
        const char* login;
        double minutesAgo;
        int starts;
    } cases[] = { { true, "ann", 59, 0 }, { true, "ann", 61, 1 }, { true, "ann", -5, 1 },
        { false, "ann", 61, 0 }, { true, "", 61, 0 } };
    // Makes sure that there is a log to read before the first count.
    app.log("Begin");
    root.library.home->setSyncMode("hourlysync");
    PKAthleteDocument& ann = root.addAthlete("Ann");
    root.open();
    for (const auto& [hasService, login, minutesAgo, starts] : cases) {
        ann.editFields([login](PKAthleteFields& fields) { fields.serviceLoginName = login; });
        // The home document is told of the new login itself, as it is the one that is set up for
        // syncing here.
        root.library.home->updateFromChildDocument(ann);
        PKAddresses addresses;
        // The address leads back to this machine, so a sync that starts reaches no real service.
        if (hasService)
            addresses.serviceApi = addresses.serviceToken = "http://127.0.0.1:1/";
        app.setAddresses(addresses);
        // Times are counted in days of 1440 minutes.
        root.library.home->setLastSyncAttempt(app.utcNow() - minutesAgo / 1440);
        const auto before = attempts();
        app.fireTimer("synctimer");
        EXPECT_EQ(attempts() - before, starts) << minutesAgo;
        // A sync that was started must end before the next case changes the login and the
        // addresses.
        EXPECT_TRUE(waitUntil([&] { return TestRoot::settle(), !app.hasQueuedThreads(); }));
    }
}

TEST_F(Navigation, NoticesANewDayHoweverItCame)
{
    struct Listener : PKCustomWidget {
        explicit Listener(PKCustomWidget* parent)
            : PKCustomWidget("PANativeCustomWidget", parent)
        {
        }
        // The comparison adds 1 for this notice and 0 for others.
        void onUpdate(int flags, const PKObject*) override { days += flags == Notice::sportOrDayChanged; }
        int days = 0;
    };
    // The zone is changed below, so where it cannot be set up the test ends without checking
    // anything.
    if (!inPlace("C.UTF-8", "UTC+12"))
        return;
    root.open();
    const Listener& listener = root->make<Listener>("listener");
    const auto daysAfterAMinute = [&] {
        app.fireTimer("updatecharts");
        TestRoot::settle();
        return listener.days;
    };
    EXPECT_EQ(daysAfterAMinute(), 0);
    ASSERT_TRUE(waitUntil([&] { return app.stopDocumentThreads(); })); // none may read the zone meanwhile
    // POSIX zones count westward, so UTC+12 is twelve hours behind UTC and UTC-12 twelve ahead.
    // The local time jumps by 24 hours, which gives a new date at whatever hour the test runs.
    qputenv("TZ", "UTC-12");
    EXPECT_EQ(daysAfterAMinute(), 1);
    EXPECT_TRUE(waitUntil([&] { return ann.metricsDay() == app.now().date; }));
    // The same day is not announced again at the next minute.
    EXPECT_EQ(daysAfterAMinute(), 1);
}

// Charts hear of a change before the sport filter does, which tells them what to show.
TEST_F(Navigation, ChartsShowANewSportAtOnce)
{
    // Notes the sports that the pane reports at the moment of a notice, so that a stale answer
    // shows up against the pane's own later answer.
    struct Chart : PKCustomWidget {
        Chart(PKCustomWidget* parent, PKRootWidget& pane)
            : PKCustomWidget("PANativeCustomWidget", parent)
            , pane(pane)
        {
        }
        void onUpdate(int flags, const PKObject*) override
        {
            shown = pane.selectedSportTypes();
            filterNotices += flags == Notice::sportOrDayChanged;
        }
        PKRootWidget& pane;
        std::vector<std::string> shown;
        int filterNotices = 0;
    };
    // Returns the running total of filter notices after each of three new sports. Totals of 0, 1,
    // 2 mean none for the first sport and one for each of the next two; 1, 1, 1 mean one for the
    // first only.
    const auto counts = [&](PKAthleteDocument& athlete, std::string_view chosenSports) {
        TestRoot::addRide(athlete, 1);
        // The choice is stored under the athlete's folder before she is shown, so it is there when
        // her page opens.
        app.homeDocument()
            ->viewSettings("sportfilter")
            .setValueForKey(athlete.relativeDirectory(), chosenSports);
        root.showAthlete(athlete);
        const Chart& chart = root->mainView()->make<Chart>("chart", *root);
        const HeldUpdates onlyTheListChanges(athlete);
        std::vector<int> filterNotices;
        for (const std::string_view sport : { Sport::run, Sport::row, Sport::swim }) {
            // The size grows by one in each round, so the rides get the numbers 2, 3 and 4 beside
            // the ride 1 from above.
            const OpenedDocument<PKWorkoutDocument> workout(
                TestRoot::addRide(athlete, 2 + int(filterNotices.size())));
            workout->setSportType(sport);
            std::string error;
            EXPECT_TRUE(workout->saveDocumentNow(error)) << error;
            athlete.sendDocumentChanged();
            TestRoot::settle();
            EXPECT_EQ(chart.shown, root->selectedSportTypes()) << sport;
            filterNotices.push_back(chart.filterNotices);
        }
        return filterNotices;
    };
    root.open();
    // A single sport has no filter, and a chart that hears of the second one asks her.
    EXPECT_THAT(counts(ann, {}), ElementsAre(0, 1, 2));
    // The second sport brings back the choice that she made when she had several before.
    EXPECT_THAT(counts(root.addAthlete("Bea"), Sport::roadBike), ElementsAre(1, 1, 1));
}
