#include "support/soakRounds.h"
#include "support/TestApp.h"
#include "support/TestDocuments.h"

#include "core/documents/PKDocumentHost.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QProcess>

#include <sys/resource.h>

#include <filesystem>
#include <fstream>
#include <latch>
#include <random>
#include <thread>

namespace fs = std::filesystem;
using testing::HasSubstr;

namespace {

class Documents : public testing::Test {
protected:
    // What the file of a workout says, read without the application.
    static std::string textIn(const std::string& path)
    {
        const std::string bytes = contents(path);
        PKMemoryReader reader(bytes, path);
        std::string error;
        TestWorkout workout;
        return workout.loadDocument(reader, {}, error) ? workout.text() : error;
    }
    static std::string contents(const std::string& path)
    {
        std::ifstream file(path);
        return { std::istreambuf_iterator<char>(file), {} };
    }
    static void overwrite(const std::string& path, std::string_view bytes) { std::ofstream(path) << bytes; }
    std::string log() const { return contents(app.dataFolder() + "/zeq4.log"); }

    PKApp& app = *PKApp::current();
    TestStore store;
    std::string handle, error;
};

class DocumentThreads : public Documents { };

} // namespace

TEST_F(Documents, AHandleOnAWorkoutKeepsItsAncestorsOpen)
{
    const std::string path = store.addWorkout("ride.zeq4", "hills");
    const size_t athleteHandles = store.athlete->handleCount();
    std::string first, second;
    auto* workout = openAs<TestWorkout>(path, first);
    ASSERT_TRUE(workout) << first;
    EXPECT_EQ(openAs<TestWorkout>(path, second), workout);
    EXPECT_NE(first, second);
    EXPECT_EQ(workout->text(), "hills");
    EXPECT_EQ(workout->parentDocument(), store.athlete);
    EXPECT_EQ(workout->name(), path);
    for (const PKDocumentBase* document : { (PKDocumentBase*)store.athlete, (PKDocumentBase*)store.home })
        EXPECT_TRUE(document->handles().count(first) && document->handles().count(second));

    workout->closeDocument(first);
    EXPECT_EQ(app.findOpenDocument(path), workout);
    workout->closeDocument(first); // logged, and nothing else
    EXPECT_EQ(store.athlete->handleCount(), athleteHandles + 1);
    workout->closeDocument(second);
    EXPECT_FALSE(app.findOpenDocument(path));
    EXPECT_EQ(store.athlete->handleCount(), athleteHandles);
    EXPECT_FALSE(store.athlete->findChildDocument(path));
}

TEST_F(Documents, EverySpellingOfAPathIsOneDocument)
{
    const std::string path = store.addWorkout("Spelling.zeq4", "old");
    fs::remove(store.path("Link"));
    fs::create_directory_symlink("Ann", store.path("Link"));
    fs::remove(store.path("Ann/alias.zeq4"));
    fs::create_symlink("Spelling.zeq4", store.path("Ann/alias.zeq4"));

    auto* workout = openAs<TestWorkout>(store.path("Ann/alias.zeq4"), handle);
    ASSERT_TRUE(workout) << handle;
    for (const char* spelling : { "Ann/Spelling.zeq4", "Ann/../Ann//spelling.ZEQ4", "Link/alias.zeq4" })
        EXPECT_EQ(app.findOpenDocument(store.path(spelling)), workout) << spelling;

    workout->setText("new");
    ASSERT_TRUE(workout->saveDocumentNow(error)) << error;
    EXPECT_EQ(app.findOpenDocument(path), workout); // though the file is another one now
    EXPECT_TRUE(fs::is_symlink(store.path("Ann/alias.zeq4")));
    EXPECT_EQ(textIn(path), "new");

    // Also while the disk is away that a link leads to
    fs::rename(store.path("Ann"), store.path("unplugged"));
    EXPECT_EQ(app.findOpenDocument(store.path("Link/Spelling.zeq4")), workout);
    fs::rename(store.path("unplugged"), store.path("Ann"));
    workout->closeDocument(handle);
}

// The handle tells why; where there is nothing to tell it stays as it was.
TEST_F(Documents, WhatDoesNotOpen)
{
    store.addWorkout("whole.zeq4", "text");
    overwrite(store.path("Ann/garbage.zeq4"), "no workout");
    overwrite(store.path("Ann/empty.zeq4"), "");
    overwrite(store.path("Ann/endless.zeq4"), "");
    fs::resize_file(store.path("Ann/endless.zeq4"), 1ull << 40); // takes no room on the disk
    fs::create_directories(store.path("Ann/folder.zeq4"));
    TestWorkout old;
    old.createdBuild = "18";
    PKMemoryWriter writer;
    ASSERT_TRUE(old.writeDocument(writer));
    overwrite(store.path("Ann/old.zeq4"), writer.bytes());
    overwrite(app.dataFolder() + "/outside.zeq4", contents(store.path("Ann/whole.zeq4")));

    const std::pair<std::string, const char*> cases[] = {
        { store.path("Ann/absent.zeq4"), "No such file or directory" },
        { store.path("Ann/folder.zeq4"), "Is a directory" },
        { store.path("Ann/endless.zeq4"), "File too large" },
        { store.path("Ann/garbage.zeq4"), "Unable to load contents of " },
        { store.path("Ann/empty.zeq4"), "Unable to load contents of " },
        { store.path("Ann/old.zeq4"), "Your data was created by build 18, which is not supported" },
        { "", "unchanged" },
        { app.dataFolder() + "/outside.zeq4", "unchanged" },
        { app.dataFolder() + "/second.zeq4settings", "unchanged" },
        { store.path("second.zeq4home"), "unchanged" },
    };
    for (const auto& [path, expected] : cases) {
        handle = "unchanged";
        EXPECT_FALSE(app.openDocument(path, handle)) << path;
        EXPECT_THAT(handle, HasSubstr(expected)) << path;
    }
    EXPECT_EQ(contents(store.path("Ann/garbage.zeq4")), "no workout");
}

TEST_F(DocumentThreads, TheLastCloseSavesWhatChanged)
{
    const std::string path = store.addWorkout("closed.zeq4", "old");
    auto* workout = openAs<TestWorkout>(path, handle);
    const int updates = store.athlete->updates;
    workout->setText("new");
    workout->closeDocument(handle);
    app.finishSaves();
    EXPECT_EQ(textIn(path), "new");
    EXPECT_FALSE(app.findOpenDocument(path));
    EXPECT_EQ(store.athlete->updates, updates + 1);

    // What may not be written is let go.
    workout = openAs<TestWorkout>(path, handle);
    workout->setReadOnly(true);
    workout->setText("never");
    EXPECT_FALSE(workout->saveDocument(error));
    EXPECT_EQ(error, "Document is flagged read-only.");
    workout->closeDocument(handle);
    EXPECT_FALSE(app.findOpenDocument(path));
    EXPECT_EQ(textIn(path), "new");
}

TEST_F(DocumentThreads, ARecordingIsNeverOverwritten)
{
    const std::string path = store.path("Ann/device.fit");
    overwrite(path, contents(store.addWorkout("device.zeq4", "a ride")));
    auto* workout = openAs<TestWorkout>(path, handle);
    ASSERT_TRUE(workout) << handle;
    const std::string recording = contents(path);
    workout->setText("edited");
    EXPECT_FALSE(workout->saveDocumentNow(error));
    workout->closeDocument(handle);
    app.finishSaves();
    EXPECT_EQ(contents(path), recording);
    EXPECT_FALSE(app.findOpenDocument(path));
}

TEST_F(DocumentThreads, TheTrashGetsTheLastChanges)
{
    const std::string path = store.addWorkout("unwanted.zeq4", "old");
    auto* workout = openAs<TestWorkout>(path, handle);
    workout->setText("new");
    workout->trashDocument(handle);
    app.finishSaves();
    EXPECT_FALSE(fs::exists(path));
    EXPECT_EQ(textIn(store.path("Ann/Trash/unwanted.zeq4")), "new");

    // A disk that takes no more must not keep a file from being thrown away.
    store.addWorkout("unwanted.zeq4", "old");
    workout = openAs<TestWorkout>(path, handle);
    workout->setText("new");
    workout->whileWriting = [] { throw std::runtime_error("the disk is full"); };
    workout->trashDocument(handle);
    app.finishSaves();
    EXPECT_FALSE(fs::exists(path));
    EXPECT_EQ(textIn(store.path("Ann/Trash/unwanted-1.zeq4")), "old");
}

TEST_F(DocumentThreads, AnEditDuringASaveIsNotForgotten)
{
    const std::string path = store.addWorkout("edited.zeq4", "old");
    auto* workout = openAs<TestWorkout>(path, handle);
    workout->setText("first");
    workout->whileWriting = [workout] {
        workout->whileWriting = nullptr;
        workout->setText("second");
    };
    ASSERT_TRUE(workout->saveDocumentNow(error)) << error;
    EXPECT_EQ(textIn(path), "first");
    EXPECT_TRUE(workout->isModified());
    workout->closeDocument(handle);
    app.finishSaves();
    EXPECT_EQ(textIn(path), "second");
}

TEST_F(DocumentThreads, SavesRunInOrderAndTakeNewerOnesIn)
{
    const std::string path = store.addWorkout("busy.zeq4", "old");
    auto* workout = openAs<TestWorkout>(path, handle);
    std::atomic<int> writes { 0 };
    std::latch begun(1), mayEnd(1);
    workout->whileWriting = [&] {
        if (++writes == 1) {
            begun.count_down();
            mayEnd.wait();
        }
    };
    ASSERT_TRUE(workout->saveDocument(error));
    begun.wait();
    EXPECT_TRUE(app.hasPendingSaves());
    EXPECT_FALSE(app.stopDocumentThreads());
    for (const char* text : { "a", "b", "c" }) {
        workout->setText(text);
        ASSERT_TRUE(workout->saveDocument(error));
    }
    // Who saves now may delete the file next: no save that still waited may bring it back.
    std::thread helper([&] { mayEnd.count_down(); });
    ASSERT_TRUE(workout->saveDocumentNow(error)) << error;
    helper.join();
    EXPECT_EQ(textIn(path), "c");
    fs::remove(path);
    app.finishSaves();
    EXPECT_FALSE(fs::exists(path));
    EXPECT_LE(writes, 3);
    workout->whileWriting = nullptr;
    workout->closeDocument(handle);
}

// A document that is closed, saved and opened again all the time must never be read from an older file.
TEST_F(DocumentThreads, NoEditIsLostAmongManyThatOpenAndClose)
{
    constexpr int threads = 4, edits = 50;
    const std::string path = store.addWorkout("shared.zeq4", "0");
    std::atomic<int> busy = threads;
    std::vector<std::thread> editors;
    for (int i = 0; i < threads; ++i)
        editors.emplace_back([&] {
            for (int edit = 0; edit < edits; ++edit) {
                std::string own;
                auto* workout = openAs<TestWorkout>(path, own);
                ASSERT_TRUE(workout) << own;
                {
                    PKUniqueLock lock("edit", workout->updateMutex());
                    workout->setText(std::to_string(std::stoi(workout->text()) + 1));
                }
                workout->closeDocument(own);
            }
            --busy;
        });
    while (busy)
        app.finishSaves(); // of documents that the others may close at any moment
    for (auto& editor : editors)
        editor.join();
    app.finishSaves();
    EXPECT_EQ(textIn(path), std::to_string(threads * edits));
    EXPECT_FALSE(app.findOpenDocument(path));
}

TEST_F(DocumentThreads, WhatCannotBeSavedWaitsAndIsRescuedAtTheEnd)
{
    const std::string path = store.addWorkout("stuck.zeq4", "old");
    auto* workout = openAs<TestWorkout>(path, handle);
    bool isFull = true;
    workout->whileWriting = [&] {
        if (isFull)
            throw std::runtime_error("the disk is full");
    };
    const auto waitForSaves = [&] {
        while (app.hasPendingSaves())
            app.sleepSeconds(0.001f);
    };
    workout->setText("precious");
    workout->setModified(false); // asking for a save says as well that something changed
    ASSERT_TRUE(workout->saveDocument(error)) << error;
    workout->closeDocument(handle);
    waitForSaves();
    EXPECT_EQ(textIn(path), "old");
    // Nobody has it open any more, but it is there, with its changes.
    ASSERT_EQ(openAs<TestWorkout>(path, handle), workout);
    EXPECT_EQ(workout->text(), "precious");
    EXPECT_TRUE(workout->isModified());

    // When something else can be saved again, so can this.
    isFull = false;
    ASSERT_TRUE(store.home->saveDocumentNow(error)) << error;
    waitForSaves();
    EXPECT_EQ(textIn(path), "precious");
    workout->closeDocument(handle);
    EXPECT_FALSE(app.findOpenDocument(path));

    workout = openAs<TestWorkout>(path, handle);
    workout->setText("more precious");
    fs::remove(path);
    fs::create_directory(path); // no file can take its place
    workout->closeDocument(handle);
    testing::internal::CaptureStderr();
    app.finishSaves();
    const std::string copy = app.dataFolder() + "/Rescued stuck.zeq4";
    EXPECT_EQ(textIn(copy), "more precious");
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(copy));
    EXPECT_THAT(log(), HasSubstr(copy));
    fs::remove(copy);
    EXPECT_FALSE(app.findOpenDocument(path));
}

// A save tells her athlete of the workout, and ends only after that. The next one may have failed by then.
TEST_F(DocumentThreads, ASaveThatEndsLateHidesNoNewerFailure)
{
    const std::string path = store.addWorkout("late.zeq4", "old");
    auto* workout = openAs<TestWorkout>(path, handle);
    const auto waitForSaves = [&] {
        while (app.hasPendingSaves())
            app.sleepSeconds(0.001f);
    };
    std::atomic<bool> isFull { false };
    workout->whileWriting = [&] {
        if (isFull)
            throw std::runtime_error("the disk is full");
    };
    store.athlete->whileUpdating = [&] {
        isFull = true;
        workout->setText("newer");
        ASSERT_TRUE(workout->saveDocument(error)) << error;
        waitForSaves();
    };
    workout->setText("new");
    ASSERT_TRUE(workout->saveDocumentNow(error)) << error;
    waitForSaves(); // it has brought a retry
    store.athlete->whileUpdating = nullptr;
    EXPECT_EQ(textIn(path), "new");
    isFull = false;
    ASSERT_TRUE(store.home->saveDocumentNow(error)) << error;
    waitForSaves();
    EXPECT_EQ(textIn(path), "newer");
    workout->closeDocument(handle);
}

// Saves now and in the background, of which every other fails, among edits and the retries that the saves of
// other documents bring.
TEST_F(DocumentThreads, HoweverSavesMeetNoEditIsLeftBehind)
{
    constexpr int threads = 4, steps = 10;
    const int rounds = soakRounds(20);
    const auto waitForSaves = [&] {
        while (app.hasPendingSaves())
            app.sleepSeconds(0.001f);
    };
    for (int round = 0; round < rounds; ++round) {
        const std::string path = store.addWorkout(formatString("%d.zeq4", round), "0");
        auto* const workout = openAs<TestWorkout>(path, handle);
        std::atomic<int> edits { 0 }, writes { round };
        std::atomic<bool> isFull { true };
        workout->whileWriting = [&] {
            if (std::minstd_rand(unsigned(++writes))() / 16 % 2 && isFull)
                throw std::runtime_error("the disk is full");
        };
        store.athlete->whileUpdating = [&] { app.sleepSeconds(float(writes % 4) * 0.001f); };
        std::vector<std::thread> editors;
        for (int i = 0; i < threads; ++i)
            editors.emplace_back([&, random = std::mt19937(unsigned(round * threads + i))]() mutable {
                for (int step = 0; step < steps; ++step) {
                    std::string reason;
                    {
                        PKUniqueLock lock("edit", workout->updateMutex());
                        workout->setText(std::to_string(++edits));
                    }
                    if (random() % 4 == 0)
                        (void)store.home->saveDocumentNow(reason);
                    if (random() % 2 || !workout->saveDocumentNow(reason))
                        (void)workout->saveDocument(reason);
                }
            });
        for (auto& editor : editors)
            editor.join();
        waitForSaves();
        isFull = false;
        ASSERT_TRUE(store.home->saveDocumentNow(error)) << error;
        waitForSaves();
        EXPECT_EQ(textIn(path), std::to_string(edits)) << round;
        EXPECT_EQ(workout->handleCount(), 1u) << round;
        workout->closeDocument(handle);
        EXPECT_FALSE(app.findOpenDocument(path)) << round;
        store.athlete->whileUpdating = nullptr;
    }
}

TEST_F(DocumentThreads, WhatWasOnlyWorkedOutIsLetGoUnlessItsFileIsNew)
{
    const std::string path = store.addWorkout("measured.zeq4", "old"), copy = store.path("Ann/copy.zeq4");
    for (const std::string& target : { path, copy }) {
        auto* workout = openAs<TestWorkout>(path, handle);
        bool isFull = true, isAskedAgain = false;
        workout->whileWriting = [&] {
            std::string ignored;
            if (!std::exchange(isAskedAgain, true)) // by the window, which shows another one from now on
                workout->saveDocument(ignored);
            if (isFull)
                throw std::runtime_error("the disk is full");
        };
        workout->noteRecomputed();
        EXPECT_TRUE(target == path ? workout->saveDocument(error) : workout->saveDocumentAs(target, error));
        workout->closeDocument(handle);
        while (app.hasPendingSaves())
            app.sleepSeconds(0.001f);
        EXPECT_EQ(app.findOpenDocument(target) != nullptr, target == copy);
        isFull = false;
        app.finishSaves();
    }
    EXPECT_EQ(textIn(copy), "old");
}

// On a full disk as many may fail as there are workouts.
TEST_F(DocumentThreads, HundredsThatCouldNotBeSavedFollowInTurn)
{
    constexpr int count = 600;
    constexpr int together = 8;
    std::atomic<int> running { 0 }, most { 0 }, ended { 0 };
    std::atomic<bool> isFull { true };
    std::vector<std::string> paths;
    // The first saves end at the same moment: none of them may leave the next to the others.
    const auto waitForOthers = [&ended](void*) {
        ++ended;
        ended.notify_all();
        for (int count = ended; count < together; count = ended)
            ended.wait(count);
    };
    for (int number = 0; number < count; ++number) {
        paths.push_back(store.addWorkout(formatString("%d.zeq4", number), "old"));
        auto* workout = openAs<TestWorkout>(paths.back(), handle);
        ASSERT_TRUE(workout) << handle;
        const std::shared_ptr<void> goesWithTheDocument(nullptr, waitForOthers);
        workout->whileWriting = [&, goesWithTheDocument] {
            if (isFull)
                throw std::runtime_error("the disk is full");
            most = std::max(most.load(), ++running);
            app.sleepSeconds(0.001f);
            --running;
        };
        workout->setText("new");
        workout->closeDocument(handle);
    }
    const auto waitForSaves = [&] {
        while (app.hasPendingSaves())
            app.sleepSeconds(0.001f);
    };
    waitForSaves();

    isFull = false;
    ASSERT_TRUE(store.home->saveDocumentNow(error)) << error;
    waitForSaves();
    EXPECT_LE(most, together);
    for (const std::string& path : paths) {
        EXPECT_FALSE(app.findOpenDocument(path));
        EXPECT_EQ(textIn(path), "new");
    }
}

TEST_F(DocumentThreads, TheBoxOfRescuedFilesFitsTheScreen)
{
    for (const char* name : { "1", "2", "3", "4", "5", "6", "7" }) {
        const std::string path = store.addWorkout(formatString("%s.zeq4", name), "old");
        auto* workout = openAs<TestWorkout>(path, handle);
        fs::remove(path);
        fs::create_directory(path); // no file can take its place
        workout->setText("new");
        workout->closeDocument(handle);
    }
    testing::internal::CaptureStderr();
    app.finishSaves();
    const std::string told = testing::internal::GetCapturedStderr();
    // With the title, a line for all others, and what to do now
    EXPECT_EQ(std::ranges::count(told, '\n'), 9) << told;
    EXPECT_THAT(told,
        testing::AllOf(
            HasSubstr("... and 2 more. See " + app.dataFolder()), HasSubstr("copy each kept file over")));
    for (const char* name : { "1", "2", "3", "4", "5", "6", "7" })
        EXPECT_TRUE(fs::remove(app.dataFolder() + formatString("/Rescued %s.zeq4", name)));
}

// Nobody misses a cache, and its message would be the only one that a full disk gets.
TEST_F(DocumentThreads, ACacheThatCannotBeSavedIsGivenUp)
{
    const std::string path = store.path("Cache/np.zeq4cache");
    auto* cache = app.newDocument(cacheExtension);
    handle = cache->addHandle({});
    cache->setPath(path);
    fs::create_directories(path); // no file can take its place
    testing::internal::CaptureStderr();
    cache->closeDocument(handle);
    while (app.hasPendingSaves())
        app.sleepSeconds(0.001f);
    app.waitSeconds(0);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    EXPECT_FALSE(app.findOpenDocument(path));
}

TEST_F(DocumentThreads, WhatTheTrashRefusesKeepsItsLastChanges)
{
    const std::string path = store.addWorkout("kept.zeq4", "old");
    auto* workout = openAs<TestWorkout>(path, handle);
    workout->setText("new");
    fs::remove_all(store.path("Ann/Trash"));
    overwrite(store.path("Ann/Trash"), "no folder");
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full { 1, before.rlim_max };
    setrlimit(RLIMIT_FSIZE, &full);
    workout->trashDocument(handle);
    while (app.hasPendingSaves())
        app.sleepSeconds(0.001f);
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(textIn(path), "old");
    app.finishSaves();
    EXPECT_EQ(textIn(path), "new");
    fs::remove(store.path("Ann/Trash"));
}

TEST_F(DocumentThreads, WhatIsRescuedAgainIsNoNews)
{
    const std::string path = store.addWorkout("changing.zeq4", "old");
    auto* workout = openAs<TestWorkout>(path, handle);
    fs::remove(path);
    fs::create_directory(path);
    const std::string copy = app.dataFolder() + "/Rescued changing.zeq4";
    for (const char* text : { "new", "newer" }) {
        workout->setText(text);
        testing::internal::CaptureStderr();
        app.finishSaves();
        EXPECT_EQ(testing::internal::GetCapturedStderr().empty(), text == std::string("newer"));
        EXPECT_EQ(textIn(copy), text);
    }
    workout->closeDocument(handle);
    fs::remove(copy);
}

TEST_F(DocumentThreads, AFolderThatGoesAwayIsNotMadeAnew)
{
    const std::string path = store.addWorkout("ride.zeq4", "old");
    auto* workout = openAs<TestWorkout>(path, handle);
    const std::string library = store.path(""), athlete = store.path("Ann");
    const std::tuple<std::string, bool, const char*> cases[] = {
        { library, false, "The library folder" },
        { library, true, "The library folder" }, // a mount point stays
        { athlete, false, "The athlete's folder" },
    };
    for (const auto& [folder, leavesPlace, reason] : cases) {
        const std::string away = app.dataFolder() + "/away";
        fs::rename(folder, away);
        if (leavesPlace)
            fs::create_directory(folder);
        workout->setText(reason);
        EXPECT_FALSE(workout->saveDocumentNow(error));
        EXPECT_THAT(error, testing::AllOf(HasSubstr(reason), HasSubstr("is not there.")));
        EXPECT_FALSE(app.makeFolder(store.path("Ann/2026"), error));
        EXPECT_THAT(error, HasSubstr(reason));
        EXPECT_TRUE(!fs::exists(folder) || fs::is_empty(folder));

        fs::remove(folder);
        fs::rename(away, folder);
        EXPECT_TRUE(workout->saveDocumentNow(error)) << error;
        EXPECT_EQ(textIn(path), reason);
    }
    workout->closeDocument(handle);
}

TEST_F(Documents, ABlankDocumentTakesNobodysPlace)
{
    overwrite(store.path("Ann/Bob.zeq4athlete"), "unreadable");
    auto* athlete = app.newDocument(athleteExtension);
    handle = athlete->addHandle({});
    athlete->setPath(store.path("Ann/Bob.zeq4athlete"));
    EXPECT_FALSE(athlete->saveDocumentNow(error));
    EXPECT_EQ(contents(store.path("Ann/Bob.zeq4athlete")), "unreadable");
    athlete->setModified(false);
    athlete->closeDocument(handle);
}

// Backups and recovery

namespace {

class DocumentBackups : public Documents {
protected:
    DocumentBackups()
    {
        for (const auto& entry : fs::directory_iterator(store.path("Ann")))
            if (entry.path().filename().string().starts_with("Eve"))
                fs::remove(entry.path());
        write(path, "today");
    }
    void write(const std::string& file, std::string_view text)
    {
        TestAthlete athlete;
        athlete.setText(text);
        PKMemoryWriter writer;
        ASSERT_TRUE(athlete.writeDocument(writer));
        overwrite(file, writer.bytes());
    }
    std::string openAndClose()
    {
        auto* athlete = openAs<TestAthlete>(path, handle);
        const std::string text = athlete ? athlete->text() : handle;
        if (athlete)
            athlete->closeDocument(handle);
        return text;
    }
    static void makeOlder(const std::string& file, int hours)
    {
        fs::last_write_time(file, fs::last_write_time(file) - std::chrono::hours(hours));
    }

    const std::string path = store.path("Ann/Eve.zeq4athlete");
};

} // namespace

TEST_F(DocumentBackups, OneADayMovesUpTheOthers)
{
    for (const char* generation : { "1", "2", "3" })
        overwrite(path + '.' + generation, generation);
    makeOlder(path + ".1", 23);
    openAndClose();
    EXPECT_EQ(contents(path + ".1"), "1");

    makeOlder(path + ".1", 2);
    openAndClose();
    EXPECT_EQ(contents(path + ".1"), contents(path));
    EXPECT_EQ(contents(path + ".2"), "1");
    EXPECT_EQ(contents(path + ".3"), "2");

    // Only as far as they must: a gap takes one in, and the oldest stays.
    fs::remove(path + ".1");
    openAndClose();
    EXPECT_EQ(contents(path + ".2"), "1");
    EXPECT_EQ(contents(path + ".3"), "2");
}

TEST_F(DocumentBackups, ADamagedFileGivesWayToItsNewestGoodCopy)
{
    const std::string whole = contents(path);
    write(path + ".2", "last week");
    overwrite(path + ".1", "damaged as well");
    makeOlder(path + ".1", 100);
    overwrite(path, whole.substr(0, whole.size() - 1));

    // On a full disk nothing changes.
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full { 1, before.rlim_max };
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_EQ(openAndClose(),
        "Unable to load contents of " + path + ".\n\nUnable to replace " + path + ". File too large");
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(fs::exists(path + ".damaged"));

    EXPECT_EQ(openAndClose(), "last week");
    EXPECT_EQ(contents(path + ".damaged"), whole.substr(0, whole.size() - 1));
    EXPECT_EQ(openAndClose(), "last week");

    // Without a good copy it stays in its place, and nobody opens it.
    for (const char* generation : { ".1", ".2", ".3" })
        fs::remove(path + generation);
    overwrite(path, "damaged again");
    EXPECT_EQ(openAndClose(), "Unable to load contents of " + path + '.');
    EXPECT_EQ(contents(path), "damaged again");
}

// They come out of the archive with a stranger's library.
TEST_F(DocumentBackups, LinksBesideADocumentLeadNoneOfItsBytesAway)
{
    const TestFolder home;
    const std::string whole = contents(path), hers = home / ".bashrc", none = home / ".profile";
    const auto link = [&](const std::string& name, const std::string& target) {
        fs::remove(path + name);
        fs::create_symlink(target, path + name);
    };
    overwrite(hers, "hers");

    for (const std::string& target : { hers, home / "any.new" }) {
        link(".new", target);
        fs::remove(path + ".1");
        EXPECT_EQ(openAndClose(), "today");
        EXPECT_FALSE(fs::is_symlink(path + ".1"));
    }
    link("", hers); // the backup takes its place
    EXPECT_EQ(openAndClose(), "today");
    EXPECT_FALSE(fs::is_symlink(path));

    overwrite(path, "damaged");
    link(".damaged", none);
    openAndClose();

    EXPECT_EQ(contents(hers), "hers");
    EXPECT_FALSE(fs::exists(none) || fs::exists(home / "any.new"));
}

TEST_F(DocumentBackups, AFileOfAnotherBuildIsNotDamaged)
{
    write(path + ".1", "yesterday");
    TestAthlete old;
    old.createdBuild = "18 BETA";
    PKMemoryWriter writer;
    ASSERT_TRUE(old.writeDocument(writer));
    overwrite(path, writer.bytes());
    EXPECT_THAT(openAndClose(), HasSubstr("Your data was created by build 18 BETA"));
    EXPECT_EQ(contents(path), writer.bytes());
}

// Real processes that end badly

namespace {

// Runs the current test once more in a process of its own, which finds the store in the folder.
class OtherProcess {
public:
    explicit OtherProcess(const std::string& folder)
    {
        const auto* test = testing::UnitTest::GetInstance()->current_test_info();
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("ZEQ_TEST_STORE", QString::fromStdString(folder));
        process.setProcessEnvironment(environment);
        process.setProcessChannelMode(QProcess::MergedChannels);
        process.start(QCoreApplication::applicationFilePath(),
            { "--gtest_brief=1",
                QString("--gtest_filter=%1.%2").arg(test->test_suite_name(), test->name()) });
    }
    static bool isThis() { return std::getenv("ZEQ_TEST_STORE"); }

    QProcess process;
};

size_t countOf(std::string_view text, std::string_view part)
{
    size_t count = 0;
    for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1))
        ++count;
    return count;
}

} // namespace

TEST(DocumentsInOtherProcesses, AFullDiskLosesNothingAndEndsTheProgram)
{
    std::string handle, error;
    if (OtherProcess::isThis()) {
        TestStore store;
        const rlimit small { 100'000, 100'000 };
        setrlimit(RLIMIT_FSIZE, &small);
        store.athlete->setText(std::string(1'000'000, 'x'));
        for (int save = 0; save < 3; ++save) {
            ASSERT_TRUE(store.athlete->saveDocument(error));
            while (PKApp::current()->hasPendingSaves())
                PKApp::current()->sleepSeconds(0.001f);
            PKApp::current()->waitSeconds(0);
        }
        return;
    }
    const TestFolder folder;
    const std::string path = folder / "Ann/Ann.zeq4athlete";
    {
        setenv("ZEQ_TEST_STORE", folder.path().c_str(), true);
        TestStore store;
        unsetenv("ZEQ_TEST_STORE");
    }
    std::ifstream before(path);
    const std::string old { std::istreambuf_iterator<char>(before), {} };
    ASSERT_FALSE(old.empty());

    OtherProcess other(folder.path());
    ASSERT_TRUE(other.process.waitForFinished(20'000));
    const std::string output = other.process.readAll().toStdString();
    EXPECT_EQ(other.process.exitCode(), 0) << output;
    EXPECT_EQ(countOf(output, "The changes are kept."), 1u) << output;
    std::ifstream after(path);
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(after), {}), old);
}

TEST(DocumentsInOtherProcesses, KilledAtAnyMomentEveryFileLoads)
{
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "The thread sanitizer overlooks every lock of a thread that has started a process.";
#endif
    constexpr const char* names[] = { "Ann/0.zeq4", "Ann/1.zeq4", "Ann/2.zeq4" };
    std::string handle, error;
    if (OtherProcess::isThis()) {
        TestStore store;
        TestWorkout* workouts[std::size(names)];
        for (size_t i = 0; i < std::size(names); ++i)
            ASSERT_TRUE(workouts[i] = openAs<TestWorkout>(store.path(names[i]), handle)) << handle;
        for (int save = 0; save < 200; ++save) {
            auto* workout = workouts[save % std::size(workouts)];
            workout->setText(std::string(50'000 + 1000 * save, char('a' + save % 26)));
            ASSERT_TRUE(save % 2 ? workout->saveDocument(error) : workout->saveDocumentNow(error)) << error;
        }
        std::_Exit(0);
    }
    const TestFolder folder;
    setenv("ZEQ_TEST_STORE", folder.path().c_str(), true);
    TestStore store;
    unsetenv("ZEQ_TEST_STORE");
    for (const char* name : names)
        store.addWorkout(std::string(name).substr(4), "a");
    std::mt19937 random(std::random_device {}());
    for (int round = 0; round < 8; ++round) {
        OtherProcess other(folder.path());
        ASSERT_TRUE(other.process.waitForStarted());
        other.process.waitForFinished(std::uniform_int_distribution(100, 900)(random));
        other.process.kill();
        other.process.waitForFinished();
        for (const char* name : names) {
            auto* workout = openAs<TestWorkout>(folder / name, handle);
            ASSERT_TRUE(workout) << handle;
            const std::string text = workout->text();
            EXPECT_EQ(text, std::string(text.size(), text.front()));
            workout->closeDocument(handle);
        }
    }
}
