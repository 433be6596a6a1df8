/*
 * Takes the application object through start and exit: it opens and closes the settings and the
 * home document, calls programReady and stops the background threads. The settings come first,
 * since the home document does not open without them, and programReady leaves the crash counter
 * alone until a home document is open. The tests share one application object, so the fixture
 * deletes leftover files before a test and afterwards closes both documents and waits until none
 * is open.
 */
#include "core/app/PKApp.h"
#include "core/objects/PKClassRegistry.h"
#include "support/TestApp.h"
#include "support/TestDocuments.h"
#include "support/waitUntil.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

class Lifecycle : public testing::Test {
protected:
    Lifecycle()
    {
        registerTestKinds();
        // With their backups
        for (const auto& path : { app.settingsFilePath(), homePath() }) {
            for (auto suffix : { "", ".1", ".2", ".3" })
                std::remove((path + suffix).c_str());
        }
    }
    ~Lifecycle() override
    {
        app.closeHomeDocument();
        app.closeSettingsDocument();
        // Documents may stay open for a while after they are closed. Without this wait the next
        // test could find this one's documents instead of reading its own files.
        EXPECT_TRUE(waitUntil([&] { return app.openDocuments().empty(); }));
    }
    std::string homePath() { return app.joinPath(TestSettings().dataLocation(), homeFileName); }
    void makeHomeFile()
    {
        TestHome home;
        PKMemoryWriter writer;
        std::string error;
        ASSERT_TRUE(home.writeDocument(writer));
        ASSERT_TRUE(app.makeFolder(app.parentFolder(homePath()), error)) << error;
        ASSERT_TRUE(app.writeFile(homePath(), writer.bytes(), error)) << error;
    }

    PACoreApp& app = *PACoreApp::current();
};

TEST_F(Lifecycle, TheCrashCounterTellsHowTheLastRunEnded)
{
    auto* settings = app.openSettingsDocument();
    ASSERT_TRUE(settings);
    EXPECT_EQ(settings->path(), app.settingsFilePath());
    EXPECT_EQ(settings->handleCount(), 1u);
    EXPECT_EQ(app.openSettingsDocument(), settings);
    settings->setCrashCounter(4);
    app.closeSettingsDocument();
    ASSERT_TRUE(waitUntil([&] { return app.openDocuments().empty(); }));

    settings = app.openSettingsDocument();
    ASSERT_TRUE(settings);
    EXPECT_EQ(settings->crashCounter(), 0u);
}

TEST_F(Lifecycle, SettingsThatCannotBeReadAreNotReplaced)
{
    std::string error, bytes;
    ASSERT_TRUE(app.makeFolder(app.dataFolder(), error)) << error;
    ASSERT_TRUE(app.writeFile(app.settingsFilePath(), "valuable", error)) << error;
    EXPECT_FALSE(app.openSettingsDocument());
    ASSERT_TRUE(app.readFile(app.settingsFilePath(), bytes, error)) << error;
    EXPECT_EQ(bytes, "valuable");

    // Somebody keeps them on a disk that is not there today.
    ASSERT_TRUE(app.deleteFile(app.settingsFilePath(), error)) << error;
    // The link points to nothing, so a plain test for existence, which follows links, would say
    // there are no settings. Opening must fail rather than start new ones. The fixture's
    // std::remove takes away the link itself.
    std::filesystem::create_symlink(app.dataFolder() + "/elsewhere", app.settingsFilePath());
    EXPECT_FALSE(app.openSettingsDocument());
}

TEST_F(Lifecycle, HomeIsOpenedWhenThereIsOneAndRecordsACleanExit)
{
    EXPECT_FALSE(app.openHomeDocument()); // without settings
    ASSERT_TRUE(app.openSettingsDocument());
    EXPECT_FALSE(app.openHomeDocument()); // without a file
    makeHomeFile();
    ASSERT_TRUE(app.openHomeDocument());
    app.closeHomeDocument();
    EXPECT_FALSE(app.homeBase());
    ASSERT_TRUE(waitUntil([&] { return app.openDocuments().size() == 1; }));

    auto* home = dynamic_cast<TestHome*>(app.openHomeDocument());
    ASSERT_TRUE(home);
    EXPECT_EQ(home->text(), "CleanExit=1;AthleteCount=1;");
}

TEST_F(Lifecycle, ReadyQueuesTheScanAndMarksTheRun)
{
    static std::atomic<int> ran;
    struct Counting : PKThread {
        void run() override { ++ran; }
    };
    // programReady makes its threads by class name, so these stand in for the real ones, and ran
    // must reach 3, one for each name.
    for (auto name : { "PAScanFilesThread", "PAImportFilesThread", "PKChartExchangeThread" })
        registerClass<Counting>(name);
    makeHomeFile();
    auto* settings = app.openSettingsDocument();
    ASSERT_TRUE(settings);
    settings->setCrashCounter(3);
    TestApp::setRootWidget(reinterpret_cast<PKRootWidget*>(this));

    app.programReady(); // no home document yet
    EXPECT_EQ(settings->crashCounter(), 3u);
    ASSERT_TRUE(app.openHomeDocument());
    app.programReady();
    EXPECT_EQ(settings->crashCounter(), 3u) << "the restored chart may still crash";
    // Until here the counter has stayed at 3, with and without a home document. Only the timer
    // brings it down to 1.
    app.fireTimer("crashtimer");
    EXPECT_EQ(settings->crashCounter(), 1u);
    EXPECT_TRUE(waitUntil([&] { return app.quitBackgroundThreads(); }));
    EXPECT_EQ(ran, 3);
    TestApp::setRootWidget(nullptr);
}

TEST_F(Lifecycle, TheExitWaitsForQueuedThreads)
{
    struct Busy : PKThread {
        void run() override
        {
            // Goes on until asked to quit and then lingers for 20 ms, so the first call of
            // quitBackgroundThreads has to answer false; repeated calls see the end.
            while (!shouldQuit())
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
    };
    app.queueThread(std::make_unique<Busy>());
    app.queueThread(std::make_unique<Busy>());
    EXPECT_FALSE(app.quitBackgroundThreads());
    EXPECT_TRUE(waitUntil([&] { return app.quitBackgroundThreads(); }));
    EXPECT_FALSE(app.hasQueuedThreads());
}

} // namespace
