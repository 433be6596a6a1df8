/*
 * Checks in what order the thread queue runs its jobs, which duplicates it drops, and which
 * running jobs it stops and later begins anew. Each test puts a Record on its stack and points
 * record to it; the jobs write their class names there as they start. The first job then waits for
 * open, so a test can queue more while it runs, and afterwards notes whether it was asked to quit.
 * A test has to wait for the empty queue before its Record goes, since jobs still running would
 * use it.
 */
#include "core/app/PKApp.h"
#include "core/objects/PKClassRegistry.h"
#include "support/waitUntil.h"

#include <gtest/gtest.h>

namespace {

struct Record {
    std::mutex mutex;
    std::vector<std::string> started;
    std::atomic<bool> open { false }; // the first job goes on when this is true
    std::atomic<bool> firstAskedToQuit { false };
};

// Jobs that are made by class name get no arguments, so they find the Record through this pointer.
Record* record = nullptr; // of the test that runs

class Job : public PKThread {
public:
    Job()
        : PKThread("job")
    {
    }
    void run() override
    {
        std::unique_lock lock(record->mutex);
        record->started.push_back(objectClassName(*this));
        const bool isFirst = record->started.size() == 1;
        lock.unlock();
        if (isFirst) {
            waitUntil([] { return record->open.load(); });
            // Read only after open, when the test has queued everything that might stop this job.
            record->firstAskedToQuit = shouldQuit();
        }
    }
};

// The queue tells jobs by the names of their classes.
struct PKUpgradeZEQ3Thread : Job { };
struct PKCopyFilesThread : Job { };
struct PAScanFilesThread : Job { };
struct PAImportFilesThread : Job { };
struct PACobaltMeadowsThread : Job { };

std::unique_ptr<PKThread> makeJob(std::string_view kind)
{
    if (kind == "upgrade")
        return std::make_unique<PKUpgradeZEQ3Thread>();
    if (kind == "copy")
        return std::make_unique<PKCopyFilesThread>();
    if (kind == "scan")
        return std::make_unique<PAScanFilesThread>();
    if (kind == "import")
        return std::make_unique<PAImportFilesThread>();
    if (kind == "sync")
        return std::make_unique<PACobaltMeadowsThread>();
    return std::make_unique<Job>();
}

bool queueIsEmpty()
{
    return waitUntil([] { return !PKApp::current()->hasQueuedThreads(); });
}

TEST(ThreadQueue, OrderDuplicatesAndEarlyEnds)
{
    using Names = std::vector<std::string>;
    struct Case {
        Names queued; // the first runs while the others arrive
        Names started;
        bool firstAskedToQuit;
    };
    // Jobs of these three kinds can start again after a stop, and the new ones are made by name.
    registerClass<PAScanFilesThread>("PAScanFilesThread");
    registerClass<PAImportFilesThread>("PAImportFilesThread");
    registerClass<PACobaltMeadowsThread>("PACobaltMeadowsThread");
    // In the first case copy stops the running import, which has to begin anew; the import already
    // waiting serves for that, so two imports start, not three. In the last case the running copy
    // is left alone, and the others follow by rank: upgrade, copy, import, scan, sync, other. A
    // waiting duplicate of scan, import or sync is dropped, while each copy is kept.
    const Case cases[] = {
        { { "import", "import", "copy" },
            { "PAImportFilesThread", "PKCopyFilesThread", "PAImportFilesThread" }, true },
        { { "import", "copy" }, { "PAImportFilesThread", "PKCopyFilesThread", "PAImportFilesThread" }, true },
        { { "scan", "import", "copy", "copy" },
            { "PAScanFilesThread", "PKCopyFilesThread", "PKCopyFilesThread", "PAImportFilesThread",
                "PAScanFilesThread" },
            true },
        { { "scan", "scan", "scan" }, { "PAScanFilesThread", "PAScanFilesThread" }, true },
        { { "copy", "scan", "scan" }, { "PKCopyFilesThread", "PAScanFilesThread" }, false },
        { { "sync", "sync", "sync" }, { "PACobaltMeadowsThread", "PACobaltMeadowsThread" }, false },
        { { "sync", "copy", "sync", "copy" },
            { "PACobaltMeadowsThread", "PKCopyFilesThread", "PKCopyFilesThread", "PACobaltMeadowsThread" },
            true },
        { { "copy", "other", "sync", "import", "scan", "copy", "upgrade" },
            { "PKCopyFilesThread", "PKUpgradeZEQ3Thread", "PKCopyFilesThread", "PAImportFilesThread",
                "PAScanFilesThread", "PACobaltMeadowsThread", "Job" },
            false },
    };
    for (const auto& [queued, started, firstAskedToQuit] : cases) {
        Record ofThis;
        record = &ofThis;
        for (const auto& kind : queued)
            PKApp::current()->queueThread(makeJob(kind));
        record->open = true;
        ASSERT_TRUE(queueIsEmpty());
        EXPECT_EQ(record->started, started);
        EXPECT_EQ(record->firstAskedToQuit, firstAskedToQuit) << queued[0] << ' ' << queued[1];
    }
}

TEST(ThreadQueue, WhatTakesLongBeginsAnewForAnAthleteWhoGoes)
{
    registerClass<PAScanFilesThread>("PAScanFilesThread");
    registerClass<PAImportFilesThread>("PAImportFilesThread");
    registerClass<PACobaltMeadowsThread>("PACobaltMeadowsThread");
    // Two restarts in a row lead to one new start. A copy is not stopped at all.
    for (const auto& [kind, starts] :
        { std::pair { "scan", 2u }, { "import", 2u }, { "sync", 2u }, { "copy", 1u } }) {
        Record ofThis;
        record = &ofThis;
        PKApp::current()->queueThread(makeJob(kind));
        PKApp::current()->restartRunningJob();
        PKApp::current()->restartRunningJob();
        record->open = true;
        ASSERT_TRUE(queueIsEmpty());
        EXPECT_EQ(record->started, std::vector(starts, record->started.front())) << kind;
        EXPECT_EQ(record->firstAskedToQuit, starts == 2) << kind;
    }
    PKApp::current()->restartRunningJob(); // when none runs
}

TEST(ThreadQueue, NoCopyBringsBackAScanThatWasStopped)
{
    registerClass<PAScanFilesThread>("PAScanFilesThread");
    Record ofThis;
    record = &ofThis;
    PKApp::current()->queueThread(makeJob("scan"));
    // The scan still waits for open here, so it has been asked to quit but has not ended when the
    // copy arrives. Unlike a copy that stops a scan itself, this one must not make the scan come
    // back.
    PKApp::current()->quitBackgroundThreads();
    PKApp::current()->queueThread(makeJob("copy"));
    record->open = true;
    ASSERT_TRUE(queueIsEmpty());
    EXPECT_EQ(record->started, (std::vector<std::string> { "PAScanFilesThread", "PKCopyFilesThread" }));
}

TEST(ThreadQueue, AJobThatFailsDoesNotHoldUpTheNext)
{
    // Throws an int, which no handler for std::exception would catch. It is no Job and records
    // nothing, so the scan counts as the first job; open is set beforehand or the scan would wait.
    struct Failing : PKThread {
        void run() override { throw 1; }
    };
    Record ofThis;
    record = &ofThis;
    record->open = true;
    PKApp::current()->queueThread(std::make_unique<Failing>());
    PKApp::current()->queueThread(makeJob("scan"));
    ASSERT_TRUE(queueIsEmpty());
    EXPECT_EQ(record->started.size(), 1u);
}

} // namespace
