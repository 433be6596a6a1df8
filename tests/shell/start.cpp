/*
 * Starts whole sessions inside the test process and checks what each one ends in: an opened
 * library, the wizard, a question with its buttons, or an error. The fixture builds a library,
 * keeps a copy of it beside the program's folders and puts that copy back on request, so a test
 * only has to spoil files, set the answers and call start(). Locks are tried with a second
 * process, with lock files written by hand and with a replaced flock. What a session leaves behind
 * is checked after the scope that holds it has closed, since its end does the last saving and
 * unlocking.
 */
#include "platform/app/PASession.h"
#include "shell/RunningProgram.h"
#include "support/TestRoot.h"

#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

// The program finds this before the C library's own: a disk may know no locks, or those of other computers.
static int refusalOfLocks = 0;
extern "C" int flock(int file, int operation) noexcept
{
    // Calling flock by name would only come back here, so the kernel is asked directly.
    if (refusalOfLocks == 0)
        return int(syscall(SYS_flock, file, operation));
    // A refusal looks like a real one to the caller: -1, with the reason in errno.
    errno = refusalOfLocks;
    return -1;
}

namespace {

// A library with Ann Smith at its usual place, used twice, so that all its files have backups.
class Start : public testing::Test {
protected:
    Start()
    {
        registerRooms();
        clear();
        {
            // The braces end this session before start() opens the next one and before the files
            // are copied.
            PASession session;
            std::string error, handle;
            EXPECT_TRUE(session.start(error)) << error;
            PKDocumentBase* const home = app.newDocument(homeExtension);
            home->setPath(app.settingsDocument()->homeDocumentPath());
            const std::string homeHandle = home->addHandle({});
            EXPECT_TRUE(home->saveDocumentNow(error) && app.openHomeDocument()) << error;
            home->closeDocument(homeHandle);
            // The handle that addAthlete fills in is the one the document must be closed with.
            if (PKAthleteDocument* const ann = app.homeDocument()->addAthlete("Smith", "Ann", handle))
                ann->closeDocument(handle);
        }
        EXPECT_EQ(start(), "Ann Smith");
        fs::copy(TestApp::home() + "/data", kept / "data", fs::copy_options::recursive);
        fs::copy(documents, kept / "Documents", fs::copy_options::recursive);
        // A file dialog runs an event loop of its own inside start(), so code after that call
        // would come too late to answer it. The timer still fires in that loop, every 5
        // milliseconds, and answers from there.
        _chooser.callOnTimeout([this] { chooseFolder(); });
        _chooser.start(5);
    }
    ~Start() override { clear(); }

    void clear() const
    {
        // A folder that is missing is no error for remove_all, so this works before the first
        // library exists and after a test has moved it.
        fs::remove_all(documents);
        fs::remove_all(app.dataFolder());
    }
    void restore() const
    {
        // The folders have to go first: without an overwrite option, copy throws on a file that is
        // already there, and files added by the last case would stay.
        clear();
        fs::copy(kept / "data", TestApp::home() + "/data", fs::copy_options::recursive);
        fs::copy(kept / "Documents", documents, fs::copy_options::recursive);
    }
    // The first athlete of the library, or what a start without one ends in.
    std::string start() const
    {
        // The session lives until this method returns, after the result has been made. Each call
        // is therefore one whole run, and the caller sees the files as the end of the session left
        // them.
        PASession session;
        std::string error;
        // A refused start without a reason becomes "quit", one with a reason becomes that text,
        // and the tests compare both.
        if (!session.start(error))
            return error.empty() ? "quit" : error;
        if (!app.homeDocument())
            return "wizard";
        app.homeDocument()->updateAthleteList(nullptr); // as the scan does
        QCoreApplication::processEvents(); // what it has to tell
        return app.homeDocument()->athleteNames().empty() ? "nobody"
                                                          : app.homeDocument()->athleteNames().front();
    }

    // The order of these members counts: settingsFile is asked of app, and library and homeFile
    // are put together from the strings before them.
    PAApp& app = *PAApp::current();
    const std::string documents = TestApp::home() + "/Documents", library = documents + "/ZEQ4",
                      homeFile = library + "/ZEQ4.zeq4home", settingsFile = app.settingsFilePath();
    TestFolder kept;
    // Tests set the buttons before a start and fetch the questions after it with takeAsked(),
    // which begins a new list for the next start.
    TestAnswers answers;
    // Read when the dialog is up, so it has to be set before start().
    std::string chosenFolder;

private:
    void chooseFolder()
    {
        // Most ticks find no file dialog in front and do nothing, which lets the timer run through
        // the whole test.
        if (auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget())) {
            dialog->findChild<QLineEdit*>()->setText(QString::fromStdString(chosenFolder));
            // accept() is protected in QFileDialog, so the slot is called by its name.
            QMetaObject::invokeMethod(dialog, "accept");
        }
    }
    // As the last member it is destroyed first, so that its callback cannot meet a chosenFolder
    // that is already gone.
    QTimer _chooser;
};

void overwrite(const std::string& path, std::string_view bytes)
{
    // The temporary stream cuts off the old content and closes at the semicolon, so the bytes are
    // in the file when the next statement runs.
    std::ofstream(path) << bytes;
}

} // namespace

// Each case spoils a fresh copy and starts twice without repairing anything in between. In "no
// home file", the first start tells of the backup it took and opens Ann Smith; the second opens
// her without a word, because the first has put the file back.
TEST_F(Start, NeverPassesALibraryOver)
{
    const std::string moved = documents + "/Training";
    const auto loseHome = [&] { fs::remove(homeFile); };
    const auto loseHomeBackup = [&] { fs::remove(homeFile + ".1"); };
    const auto loseSettings = [&] { fs::remove(settingsFile); };
    const auto loseSettingsBackup = [&] { fs::remove(settingsFile + ".1"); };
    const auto move = [&] { fs::rename(library, moved); };
    const char* const isGone = "is not there. Is its disk connected?";
    struct {
        const char* state;
        // Run in this order. "disk gone" first renames the library and then makes an empty folder
        // in its old place; the other way round, the rename would carry off the new folder or
        // fail.
        std::vector<std::function<void()>> losses;
        std::deque<std::string> buttons;
        std::string folder;
        // A part of each message, one for one and in the order of asking.
        std::vector<const char*> told;
        const char* result;
        // Differs from result only in "another folder chosen": there the first start gets through
        // two questions to the wizard, while the second finds the library still missing.
        const char* nextResult;
    } const cases[] = {
        { "whole", {}, {}, {}, {}, "Ann Smith", "Ann Smith" },
        { "no home file", { loseHome }, {}, {}, { "was gone. Its last good copy" }, "Ann Smith",
            "Ann Smith" },
        { "no home file at all", { loseHome, loseHomeBackup }, {}, {},
            { "was gone. A new one was made: the athletes are all there" }, "Ann Smith", "Ann Smith" },
        { "damaged for good", { loseHomeBackup, [&] { overwrite(homeFile, "x"); } }, {}, {},
            { "was damaged. A new one was made" }, "Ann Smith", "Ann Smith" },
        { "home file on a dead disk", { loseHome, [&] { fs::create_symlink("/dead/disk", homeFile); } }, {},
            {}, { "Unable to read", "Unable to open the library" }, "quit", "quit" },
        { "disk gone", { move, [&] { fs::create_directory(library); } }, {}, {}, { isGone }, "quit", "quit" },
        { "folder renamed", { move }, { "Choose Folder..." }, moved, { isGone }, "Ann Smith", "Ann Smith" },
        { "another folder chosen", { move }, { "Choose Folder...", "New Library..." }, documents,
            { isGone, "is not a valid ZEQ4 data store." }, "wizard", "quit" },
        { "no settings", { loseSettings }, {}, {}, { "was gone. Its last good copy" }, "Ann Smith",
            "Ann Smith" },
        { "no settings at all",
            { loseSettings, loseSettingsBackup, [&] { fs::rename(library, library + "(3)"); },
                [&] { fs::create_directory(library); } },
            {}, {}, {}, "Ann Smith", "Ann Smith" },
        { "first start", { [&] { clear(); } }, {}, {}, {}, "wizard", "wizard" },
    };
    for (const auto& [state, losses, buttons, folder, told, result, nextResult] : cases) {
        SCOPED_TRACE(state);
        restore();
        for (const auto& lose : losses)
            lose();
        answers.buttons = buttons;
        chosenFolder = folder;
        EXPECT_EQ(start(), result);
        // Fetched before the second start, whose questions are counted on their own.
        const std::vector<std::string> asked = answers.takeAsked();
        // This has to stop the test, because the loop below reads asked at each index of told.
        ASSERT_EQ(asked.size(), told.size()) << testing::PrintToString(asked);
        for (size_t i = 0; i < told.size(); ++i)
            EXPECT_THAT(asked[i], HasSubstr(told[i]));
        EXPECT_EQ(start(), nextResult);
        // The second start must be silent if it gets anywhere and must say something if it quits.
        // The std::string makes this a comparison of texts, not of pointers.
        EXPECT_EQ(answers.takeAsked().empty(), nextResult != std::string("quit"));
    }
}

TEST_F(Start, OpensALibraryWhoseDiskIsConnectedWhileItAsks)
{
    fs::rename(library, library + " away");
    // The library comes back to its old path while the first question is still open. No folder is
    // set for a dialog, so the one question must be enough to find it.
    answers.whileAsking = [&] { fs::rename(library + " away", library); };
    answers.buttons = { "Choose Folder..." };
    EXPECT_EQ(start(), "Ann Smith");
    EXPECT_THAT(answers.takeAsked(), SizeIs(1));
}

TEST_F(Start, NeverReplacesSettings)
{
    // With the backup gone there is no good copy to fall back on, so the damaged file must end the
    // start with an error that names it.
    fs::remove(settingsFile + ".1");
    overwrite(settingsFile, "x");
    EXPECT_THAT(start(), HasSubstr("Unable to open the settings " + settingsFile));
}

// This test runs in two processes. The first starts its own program again with the variable set to
// its library; the second sees the variable, opens that library through a link and prints its
// process id, which the first needs to end it.
TEST_F(Start, OpensALibraryOnlyWhereNoOtherProgramHasIt)
{
    constexpr const char* sharedLibrary = "ZEQ_TEST_SHARED";
    if (const char* shared = std::getenv(sharedLibrary)) {
        fs::remove_all(library);
        // The second process has its own path for the library, here a link to the shared folder.
        // Should it reach its end, remove_all in clear() deletes the link and not what it leads
        // to.
        fs::create_directory_symlink(shared, library);
        PASession session;
        std::string error;
        ASSERT_TRUE(session.start(error) && app.homeDocument()) << error;
        std::printf("open in %d\n", int(getpid()));
        // Output into a pipe is held back in a buffer, and the first process would wait for this
        // line for the whole minute.
        std::fflush(stdout);
        // Keeps the library open until the first process kills this one. The limit is for the case
        // that nobody does.
        std::this_thread::sleep_for(std::chrono::minutes(1));
        return;
    }
    // Not as a QProcess: it misleads the thread sanitizer (see inPlace).
    const std::string command
        = formatString("%s='%s' exec '%s' --gtest_filter=Start.OpensALibraryOnlyWhereNoOtherProgramHasIt",
            sharedLibrary, library, QCoreApplication::applicationFilePath().toStdString());
    // Because of the exec, the program takes the place of the shell, so killing the printed id
    // ends the very process that pclose waits for.
    FILE* const output = popen(command.c_str(), "r");
    std::string text;
    int other = 0;
    // The test framework prints lines of its own first. They leave other at 0 and are gathered in
    // text, which explains the failure if the output ends without an id.
    for (char line[256]; other == 0 && fgets(line, sizeof line, output); text += line)
        std::sscanf(line, "open in %d", &other);
    ASSERT_NE(other, 0) << text;

    const auto isOpenOn
        = [](const std::string& computer, const char* reason = "Quit it there first. \"Open Anyway\"") {
              return HasSubstr("The library is open in ZEQ4 on " + computer + ". " + reason);
          };
    // The owner of /proc/self is the user this process runs as, and the second process runs as the
    // same one.
    const std::string here
        = "this computer, in the session of " + QFileInfo("/proc/self").owner().toStdString();
    // One button for two questions: against a living program on this computer "Open Anyway" only
    // leads to the second message, and the start ends in "quit".
    answers.buttons = { "Open Anyway" };
    EXPECT_EQ(start(), "quit");
    EXPECT_THAT(
        answers.takeAsked(), ElementsAre(isOpenOn(here), isOpenOn(here, "Quit it there first: on one")));
    // SIGKILL cannot be caught, so the program has no chance to delete its lock file, while the
    // kernel drops its lock. pclose then waits until the process is really gone.
    kill(other, SIGKILL);
    pclose(output);
    EXPECT_EQ(start(), "Ann Smith") << "The dead hold nothing.";
    EXPECT_THAT(answers.takeAsked(), IsEmpty());
    EXPECT_FALSE(fs::exists(library + "/.ZEQ4.lock"));

    // No process holds this file, but its third line names another computer, which the question
    // repeats. Here a single "Open Anyway" is enough.
    overwrite(library + "/.ZEQ4.lock", "77\nzeq4\ncoach-pc\n0123\n4567\n");
    answers.buttons = { "Open Anyway" };
    EXPECT_EQ(start(), "Ann Smith");
    EXPECT_THAT(answers.takeAsked(), ElementsAre(isOpenOn("coach-pc")));
    overwrite(library + "/.ZEQ4.lock", ""); // killed before it had written its name
    EXPECT_EQ(start(), "Ann Smith");
    EXPECT_THAT(answers.takeAsked(), IsEmpty());
}

TEST_F(Start, NoLockOfTheDeadOrFarKeepsItsOwnerOut)
{
    const std::string lock = library + "/.ZEQ4.lock";
    // True if the start asked exactly once and then opened the library.
    const auto isOpenedAnyway = [&](int refusal) {
        answers.buttons = { "Open Anyway" };
        // The refusal begins only while the question is open, so the first attempt at the lock
        // still reaches the kernel and only those after the answer are refused. With 0 nothing is
        // refused.
        answers.whileAsking = [refusal] { refusalOfLocks = refusal; };
        const std::string opened = start();
        // The variable serves the whole process, so the next start would be refused as well.
        refusalOfLocks = 0;
        return opened == "Ann Smith" && answers.takeAsked().size() == 1;
    };
    constexpr int noLocks = ENOLCK, lockedThroughTheNetwork = EWOULDBLOCK;
    for (const int refusal : { noLocks, lockedThroughTheNetwork }) {
        overwrite(lock, "77\nzeq4\ncoach-pc\n0123\n4567\n");
        EXPECT_TRUE(isOpenedAnyway(refusal)) << refusal;
    }
    fs::create_directory(lock); // stands for a file that cannot be deleted
    EXPECT_TRUE(isOpenedAnyway(0));
    // This removes an empty folder as well as a file, and does not mind if neither is there.
    fs::remove(lock);
    fs::create_symlink(homeFile, lock); // a stranger's
    EXPECT_EQ(start(), "Ann Smith");
    EXPECT_THAT(answers.takeAsked(), IsEmpty());

    // A living program in a container has another computer's name, but the same run of the system.
    overwrite(lock, "77\nzeq4\ncontainer\n0123\n" + QSysInfo::bootUniqueId().toStdString() + '\n');
    // The last line of the file now equals the boot id of this system. The same EWOULDBLOCK that
    // was passed over for "4567" now means a living program nearby, and the answer must not open
    // the library.
    EXPECT_FALSE(isOpenedAnyway(lockedThroughTheNetwork));
}

TEST_F(Start, TheAdministratorGivesNothingAwayThatALinkLeadsTo)
{
    const std::string secret = kept / "secret", lock = app.dataFolder() + "/zeq4.lock";
    overwrite(secret, "");
    fs::remove(lock);
    fs::create_symlink(secret, lock);
    constexpr uid_t owner = 1234;
    // Changing the owner doubles as the check for the right to do so: it fails for an ordinary
    // user, and the test is skipped.
    if (chown(app.dataFolder().c_str(), owner, owner) != 0)
        GTEST_SKIP() << "Only the administrator can try this.";
    EXPECT_EQ(start(), "Ann Smith");
    struct stat status { };
    ASSERT_EQ(stat(secret.c_str(), &status), 0);
    // A change of owner made through the link would show up here as 1234, the owner of the data
    // folder.
    EXPECT_NE(status.st_uid, owner);
}

TEST_F(Start, EndsWellWhereTheLibraryWasRenamedMeanwhile)
{
    const std::string moved = documents + "/Training", lock = moved + "/.ZEQ4.lock",
                      rescued = app.dataFolder() + "/Rescued ZEQ4.zeq4home";
    // What happens between the rename and the end of the session: nothing more, another computer's
    // lock in the moved library, a second library at the old path, or an edit that has lost its
    // place.
    enum Meanwhile { Nothing, Takeover, DiskIsBack, Edit };
    for (const Meanwhile meanwhile : { Nothing, Takeover, DiskIsBack, Edit }) {
        SCOPED_TRACE(meanwhile);
        restore();
        {
            PASession session;
            std::string error;
            ASSERT_TRUE(session.start(error)) << error;
            while (app.hasPendingSaves()) // of this run's record
                app.sleepSeconds(0.001f);
            fs::rename(library, moved);
            EXPECT_TRUE(fs::exists(lock));
            if (meanwhile == Takeover) {
                // Deleted first, so that the name gets a new file. Overwriting would change the
                // very file that the session made.
                fs::remove(lock);
                overwrite(lock, "77\nzeq4\ncoach-pc\n0123\n4567\n");
            }
            if (meanwhile == DiskIsBack) // other files than before
                fs::copy(moved, library, fs::copy_options::recursive);
            if (meanwhile == Edit)
                app.homeDocument()->setWeekStart(3);
        }
        // This covers DiskIsBack too, where the copy brought a lock file along to the old path.
        EXPECT_FALSE(fs::exists(library + "/.ZEQ4.lock"));
        // The session takes its own lock away even from the moved folder, but leaves the one that
        // another computer has put there.
        EXPECT_EQ(fs::exists(lock), meanwhile == Takeover);
        // A home file in which only this run is new would be told of like an edit.
        EXPECT_EQ(fs::exists(rescued), meanwhile == Edit);
        EXPECT_THAT(answers.takeAsked(), SizeIs(meanwhile == Edit ? 1 : 0));
    }
    // Edit has to be the last round: restore() would delete both the moved library and the rescued
    // file, which are put together here to show that the edit survived.
    fs::rename(moved, library);
    fs::rename(rescued, homeFile);
    PASession session;
    std::string error;
    ASSERT_TRUE(session.start(error)) << error;
    EXPECT_EQ(app.homeDocument()->weekStart(), 3);
}

// The last save of an athlete has the home bring itself up to date, and open other athletes for it.
TEST_F(Start, ClosesTheHomeOnlyWhenNoUpdateNeedsItAnyMore)
{
    {
        PASession session;
        std::string error, handle;
        ASSERT_TRUE(session.start(error)) << error;
        auto& home = *app.homeDocument();
        home.addAthlete("Jones", "Bea", handle)->closeDocument(handle);
        PKDocumentBase* const ann = app.openDocument(library + "/Ann_Smith/Ann_Smith.zeq4athlete", handle);
        // When no document comes back, the handle is printed as the reason.
        ASSERT_TRUE(ann) << handle;
        while (!app.stopDocumentThreads())
            app.sleepSeconds(0.001f);
        PKAthleteCacheItem bea = *home.findAthleteByPath("Bea_Jones");
        // Yesterday, so that Bea's figures are out of date and the home has a reason to open her
        // document.
        bea.metricsDay = PKDate::today() + -1;
        ASSERT_TRUE(home.setAthlete(bea));
        // With the library away, Ann's edit cannot reach its file while the pending saves are
        // waited for.
        fs::rename(library, library + " unplugged");
        dynamic_cast<PKAthleteDocument&>(*ann).editFields(
            [](auto& fields) { fields.birthDate = PKDate::today(); });
        ann->closeDocument(handle);
        while (app.hasPendingSaves())
            app.sleepSeconds(0.001f);
        // Back before the closing brace, so that the end of the session finds the place to save
        // to.
        fs::rename(library + " unplugged", library);
    }
    EXPECT_THAT(app.openDocuments(), IsEmpty());
}

// Where library and data folder share one full disk, there is no place for a copy either.
TEST_F(Start, AsksForRoomBeforeItLetsAnEditGo)
{
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    std::string error;
    {
        PASession session;
        ASSERT_TRUE(session.start(error)) << error;
        while (app.hasPendingSaves())
            app.sleepSeconds(0.001f);
        app.homeDocument()->setWeekStart(3);
        // Only the soft limit drops, to one byte per file. The hard limit stays as it was, so that
        // the process may raise the soft one again.
        const rlimit full { 1, before.rlim_max };
        setrlimit(RLIMIT_FSIZE, &full);
        // This one still has to tell that it failed when the question comes.
        ASSERT_TRUE(app.homeDocument()->saveDocument(error)) << error;
        // saveDocument has returned true although the disk is full: it only begins the save, and
        // the failure comes during this wait.
        while (app.hasPendingSaves())
            app.sleepSeconds(0.001f);
        // Answered as by somebody who presses a key without reading
        answers.whileAsking = [&] { setrlimit(RLIMIT_FSIZE, &before); };
    }
    // Needed if no question came, because the limit holds for the whole process and would stop the
    // next session from writing.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_THAT(answers.takeAsked(), ElementsAre(HasSubstr(homeFile + " could not be saved. ")));
    PASession session;
    ASSERT_TRUE(session.start(error)) << error;
    EXPECT_EQ(app.homeDocument()->weekStart(), 3);
}
