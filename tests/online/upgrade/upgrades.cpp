/*
 * Builds a folder as the older product leaves it, runs the upgrade thread over it into a test
 * library, and checks what arrived, what was reported and what the next start would say. The
 * fixture fills the folder with two athletes; a test may add files or change the listing, and then
 * calls upgrade(), which writes the listing, loads it into the library's home and queues the
 * thread. A timer closes message boxes meanwhile and keeps their texts for the tests. Workouts may
 * still be on their way when upgrade() returns, so the tests poll for them with runUntil.
 */
#include "core/documents/OpenedDocument.h"
#include "import/olderProductFiles.h"
#include "online/upgrade/PKUpgradeProgressDialog.h"
#include "online/upgrade/PKUpgradeZEQ3Thread.h"
#include "shell/RunningProgram.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

class Upgrade : public testing::Test {
protected:
    Upgrade()
    {
        // A modal box runs an event loop of its own, in which this timer still fires. Without the
        // click the test would stand still there. Text and picture are taken first, while the box
        // is still open.
        _clicker.callOnTimeout([this] {
            if (auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
                boxes.push_back(box->text().toStdString());
                boxPicture = box->grab();
                box->escapeButton()->click();
            }
        });
        _clicker.start(5);
        std::filesystem::remove(library.path("Chart Library")); // so that there are default charts

        // Upper and lower case differ between the listing, this file, the folder and the calendar
        // rows (ONE.zeq for one.ZEQ), so the upgrade has to match names without regard to case.
        put("SMITH ANN.DAT", OlderAthleteFile().bytes());
        putRide("smith ann/one.ZEQ", { 2009, 5, 1 }, 7020);
        putRide("smith ann/two.zeq", { 2009, 5, 3 }, 7020);
        putRide("smith ann/three.zeq", { 2009, 6, 1 }, 7100, 80);
        put("smith ann/typed.zeq",
            OlderWorkoutFile { .start = { 2009, 5, 1, 7, 0, 0 }, .weight = 0, .samples = {} }.bytes());
        // Covers three sources of stress: one.ZEQ has none of its own and takes 523 from here as
        // 52.3, two.zeq finds an empty field and stays without, and three.zeq keeps its own 80
        // although the calendar says 523.
        put("smith ann/Calendar.dat",
            "[Workouts]\r\n" + calendarRow("ONE.zeq", "523") + calendarRow("two.zeq", "")
                + calendarRow("three.zeq", "523"));
        // The first name ends in a blank. The file name keeps it before the extension, but the
        // folder below has none, since Windows drops blanks at the end of folder names.
        put("Müller Jo .dat",
            OlderAthleteFile { "M\xFCller", "Jo ", { { "USERNAME", "a-jo" }, { "PASSWORD", "sesame too" } } }
                .bytes());
        putRide("Müller Jo/one.zeq", { 2010, 1, 1 }, 8000);
    }
    ~Upgrade() override
    {
        app.closeWindows();
        // Members are destroyed after this body, so the threads have to end here, while library
        // and older still exist.
        EXPECT_TRUE(runUntil([&] { return app.quitBackgroundThreads(); }));
    }

    void put(const std::string& name, const std::string& bytes) const
    {
        std::filesystem::create_directories(app.parentFolder(older / name));
        std::ofstream(older / name, std::ios::binary) << bytes;
    }
    // An hour at 300 W.
    void putRide(const std::string& name, PKDate day, int weight, double stress = -1) const
    {
        // A stress of -1 counts as none. Weights are in hundredths: 7020 arrives as 70.2.
        put(name,
            OlderWorkoutFile { .start = { day, PKTime(10, 30, 0) },
                .weight = weight,
                .stress = stress,
                .letters = "P",
                .widths = { 12 },
                .samples = { 3600, { 1000, { 300 } } } }
                .bytes());
    }
    auto olderFolderAsItIs() const
    {
        // Takes in folders as well as files. A file that was made and deleted again still shows,
        // as it changes the write time of its folder.
        std::map<std::string, std::pair<std::filesystem::file_time_type, std::string>> entries;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(older.path())) {
            std::string bytes, error;
            (void)app.readFile(entry.path().string(), bytes, error);
            entries[entry.path()] = { entry.last_write_time(), bytes };
        }
        return entries;
    }
    // beforeTheThread runs when the listing is loaded but nothing is upgraded yet. A failed ASSERT
    // returns from this function only, so the calling test goes on.
    void upgrade(const std::function<void()>& beforeTheThread = [] {})
    {
        // Written here and not in the constructor, so that a test can change the listing first,
        // and before the snapshot, which would otherwise differ by this file.
        put("Marrowbright.dat", listing.bytes());
        const auto before = olderFolderAsItIs();
        std::string error;
        ASSERT_TRUE(loadOlderFile(*library.home, older / "Marrowbright.dat", error)) << error;
        beforeTheThread();
        app.queueThread(std::make_unique<PKUpgradeZEQ3Thread>(older.path()));
        bool isReady = false;
        app.whenWindowIsFree([&] { isReady = true; });
        ASSERT_TRUE(runUntil([&] { return isReady && !app.hasQueuedThreads(); }));
        // With EXPECT_EQ a failure would print the bytes of all the files.
        EXPECT_TRUE(olderFolderAsItIs() == before);
    }
    OpenedDocument<PKAthleteDocument> open(std::string_view uniqueName) const
    {
        return OpenedDocument<PKAthleteDocument>(library.home->athletePathFromUniqueName(uniqueName));
    }

    PAApp& app = *PAApp::current();
    TestLibrary library;
    TestFolder older;
    OlderApplicationFile listing { .athletes = { { "Smith", "Ann" }, { "M\xFCller", "Jo " } } };
    std::vector<std::string> boxes;
    QPixmap boxPicture;

private:
    // Declared last and so destroyed first, before the boxes and the picture that its callback
    // writes to.
    QTimer _clicker;
};

} // namespace

TEST_F(Upgrade, BringsAthletesWorkoutsWeightsAndLogins)
{
    upgrade();
    EXPECT_THAT(boxes, ElementsAre());
    ASSERT_THAT(library.home->athleteNames(), ElementsAre("Jo Müller", "Ann Smith"));

    const auto jo = open(library.home->athletes()[0]->uniqueName());
    EXPECT_TRUE(runUntil([&] { return jo->countWorkouts() == 1; }));
    EXPECT_EQ(jo->fields().serviceLoginName, "a-jo");
    EXPECT_EQ(jo->fields().serviceAthleteId, -1);

    const auto ann = open("Ann_Smith");
    const PKAthleteFields fields = ann->fields();
    EXPECT_EQ(fields.serviceLoginName, "coach"); // though Jo's comes first by now
    // The name at the service is kept apart from the athlete's own: Ann is "A." there.
    EXPECT_EQ(fields.serviceLastName + '|' + fields.serviceFirstName, "Smith|A.");
    EXPECT_THAT(fields.tags, ElementsAre("Team"));
    EXPECT_FALSE(ann->chartNames(DocumentKind::athlete, {})->empty());
    // Four workouts give two values: the rides of 1 and 3 May share 70.2, and the typed one has a
    // weight of 0, which is not taken for a weight.
    EXPECT_THAT(ann->datedValues("weight").findVector("weight")->values(), ElementsAre(70.2, 71));
    // A day before the first value gets that first value.
    EXPECT_EQ(ann->datedValue("weight", PKDate(1980, 1, 1), true), 70.2);
    EXPECT_EQ(ann->datedValue("weight", PKDate(2009, 6, 1), true), 71);

    ASSERT_TRUE(runUntil([&] { return ann->countWorkouts() == 4; }));
    const auto totalsOf
        = [&](const PKDateTime& start) { return ann->findWorkoutByDateTime(start)->fields.completed; };
    // Two workouts fall on this day, and the start time tells them apart.
    EXPECT_EQ(totalsOf({ 2009, 5, 1, 7, 0, 0 }), (PKWorkoutTotals { .duration = 3600, .distance = 30 }));
    EXPECT_EQ(totalsOf({ 2009, 5, 1, 10, 30, 0 }).stress, 52.3);
    EXPECT_EQ(totalsOf({ 2009, 5, 3, 10, 30, 0 }).stress, missingValue);
    EXPECT_EQ(totalsOf({ 2009, 6, 1, 10, 30, 0 }).stress, 80);
}

// The texts of older files are in the code page of her Windows, the names of the files are not.
TEST_F(Upgrade, FindsAthletesWhoseLettersAreNotWesternEuropean)
{
    const std::string lastName = "\xAFy\xB3", firstName = "\xA3ucja"; // in Windows-1250
    const std::string petrov = "\xCF\xE5\xF2\xF0\xEE\xE2", petr = "\xCF\xB8\xF2\xF0"; // in Windows-1251
    // One listing holds both code pages, so no single one fits: in Windows-1251 the bytes of the
    // Polish last name would read "Їyі". The file names on the disk are another record of the
    // letters.
    listing.athletes = { { lastName, firstName }, { petrov, petr } };
    const std::string link = lastName + ", " + firstName;
    // Last and first name in one text, in the raw bytes. It is expected back as two fields in
    // proper letters.
    listing.links = { { link, link } };
    put("Żył Łucja.dat", OlderAthleteFile { lastName, firstName }.bytes());
    // A copy with the same content must not become a second Łucja.
    put("Żył Łucja - Kopia.dat", OlderAthleteFile { lastName, firstName }.bytes());
    put("Петров Пётр.dat", OlderAthleteFile { petrov, petr }.bytes());
    putRide("Żył Łucja/one.zeq", { 2010, 1, 1 }, 6000);
    upgrade();
    EXPECT_THAT(boxes, ElementsAre());
    ASSERT_THAT(library.home->athleteNames(), ElementsAre("Łucja Żył", "Пётр Петров"));
    const auto lucja = open(library.home->athletes()[0]->uniqueName());
    EXPECT_EQ(lucja->fields().serviceLastName + '|' + lucja->fields().serviceFirstName, "Żył|Łucja");
    EXPECT_TRUE(runUntil([&] { return lucja->countWorkouts() == 1; }));
}

TEST_F(Upgrade, TellsWhatDidNotComeAlong)
{
    // Used as paths, the last two names could lead out of the older folder. Neither may become an
    // athlete.
    listing.athletes.insert(listing.athletes.end(), { { "Short", "Cy" }, { "../x", "" }, { " ..", "" } });
    const std::string cy
        = OlderAthleteFile { "Short", "Cy", { { "USERNAME", "cy" }, { "PASSWORD", "sesame" } } }.bytes();
    // One byte short, which is enough for Cy to be left out.
    put("Short Cy.dat", cy.substr(0, cy.size() - 1));
    putRide("Short Cy/one.zeq", { 2010, 1, 1 }, 8000);
    put("smith ann/no header.zeq", "ZEQ\x1A");
    std::string changed = OlderWorkoutFile { .version = 1, .start = { 2007, 1, 1, 9, 0, 0 } }.bytes();
    // Flips one bit and keeps the length, so that the checksum has to tell.
    changed[changed.size() - 3] ^= 1;
    put("smith ann/changed.zeq", changed);
    upgrade();

    ASSERT_TRUE(runUntil([&] { return !boxes.empty(); }));
    EXPECT_THAT(boxes,
        ElementsAre(AllOf(
            HasSubstr("Cy Short"), HasSubstr("../x"), HasSubstr("copied: 1\n"), HasSubstr("unchanged"))));
    EXPECT_THAT(library.home->athleteNames(), ElementsAre("Jo Müller", "Ann Smith"));
    EXPECT_TRUE(runUntil([&] { return open("Ann_Smith")->countWorkouts() == 4; }));
    // The damaged workout is kept, under a name made of the athlete and its start, 2007-01-01
    // 09:00.
    EXPECT_TRUE(app.fileExists(library.path("Import/fail/Ann_Smith_2007_01_01_09_00.zeq")));
    std::string log, error;
    ASSERT_TRUE(app.readFile(app.joinPath(app.dataFolder(), "zeq4.log"), log, error));
    // The last word is in the passwords of both Cy and Jo, so neither may get into the log.
    EXPECT_THAT(log,
        AllOf(HasSubstr("cut short"), HasSubstr("no header.zeq"), HasSubstr("checksum"),
            Not(HasSubstr("sesame"))));
}

TEST_F(Upgrade, AnAthleteWhoCannotBeSavedIsAFailure)
{
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    upgrade([&] {
        // Called for its effect alone, and before the limit, after which no file can grow.
        library.home->chartLibraryFolder({});
        // Only the soft limit drops to 0. The hard one stays, or an ordinary user could not raise
        // the limit again.
        const rlimit full { 0, usual.rlim_max };
        // By default this signal ends the process. Ignored, it lets the write fail with an error,
        // much as on a full disk.
        std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &full);
    });
    // The limit holds for the whole process, so it is lifted before anything else is checked.
    setrlimit(RLIMIT_FSIZE, &usual);
    // testing::Value turns the matcher into a plain bool, so tries that come too early do not fail
    // the test.
    EXPECT_TRUE(runUntil(
        [&] { return testing::Value(boxes, testing::Contains(HasSubstr("Jo Müller\nAnn Smith"))); }));
    EXPECT_EQ(library.home->athleteCount(), 0u);
    EXPECT_TRUE(app.listFolder(library.path("Import"), {}, 1, ListKinds::Files).empty());
}

TEST_F(Upgrade, AMissingFolderIsNoFailureButOneThatCannotBeListedIs)
{
    listing.athletes = { { "None", "" }, { "Blocked", "" } };
    put("None.dat", OlderAthleteFile { "None", "" }.bytes());
    put("Blocked.dat", OlderAthleteFile { "Blocked", "" }.bytes());
    // A plain file where the folder of workouts should be. None has nothing there at all.
    put("Blocked", "in the way");
    upgrade();
    ASSERT_TRUE(runUntil([&] { return !boxes.empty(); }));
    // Blocked stands between the heading and a blank line, which leaves no room for None in the
    // list.
    EXPECT_THAT(boxes, ElementsAre(HasSubstr("incomplete:\nBlocked\n\n")));
}

TEST_F(Upgrade, TheNextStartKnowsWhetherItCameToItsEnd)
{
    upgrade([&] {
        std::string error;
        // Saved before the restart, so that the message comes from what a new start would read
        // while the upgrade is still pending.
        ASSERT_TRUE(library.home->saveDocumentNow(error)) << error;
        library.restart();
        EXPECT_THAT(interruptedUpgradeMessage(*library.home),
            AllOf(HasSubstr("interrupted"), HasSubstr(library.home->folderPath())));
    });
    EXPECT_EQ(interruptedUpgradeMessage(*library.home), "");
}

TEST_F(Upgrade, Gallery)
{
    writeGalleryPicture("upgradeProgress", [] {
        PKUpgradeProgressDialog dialog;
        auto& page = dialog.make<PKUpgradeProgressPage>("page");
        dialog.prepare();
        dialog.nativeWidget()->activate();
        // No thread takes part: the test sends the worker's actions itself, and 2500 of 5000 puts
        // the bar at half.
        page.sendAction("worker", "title", "ZEQ4 is preparing to import 12 athletes and 5000 files.");
        page.sendAction("worker", "range", "0,5000");
        page.sendAction("worker", "value", "2500");
        QCoreApplication::processEvents();
        return windowOf(dialog)->grab();
    });
    writeGalleryPicture("upgradeMessage", [&] {
        // Counts on the fixture's timer, which takes the picture and closes the box before the
        // next line returns it.
        app.showError(
            UpgradeFailures { { "Cy Short", "Jo Müller" }, 3 }.message("/home/ann/Marrowbright/Data"));
        return boxPicture;
    });
}
