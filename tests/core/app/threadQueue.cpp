#include "core/app/PKApp.h"
#include "support/waitUntil.h"

#include <gtest/gtest.h>

namespace {

struct Record {
    std::mutex mutex;
    std::vector<std::string> started;
    std::atomic<bool> open { false }; // the first job goes on when this is true
    std::atomic<bool> firstAskedToQuit { false };
};

class Job : public PKThread {
public:
    explicit Job(Record& record)
        : PKThread("job")
        , _record(record)
    {
    }
    void run() override
    {
        std::unique_lock lock(_record.mutex);
        _record.started.push_back(objectClassName(*this));
        const bool isFirst = _record.started.size() == 1;
        lock.unlock();
        if (isFirst) {
            waitUntil([&] { return _record.open.load(); });
            _record.firstAskedToQuit = shouldQuit();
        }
    }

private:
    Record& _record;
};

// The queue tells jobs by the names of their classes.
struct PKUpgradeZEQ3Thread : Job {
    using Job::Job;
};
struct PKCopyFilesThread : Job {
    using Job::Job;
};
struct PAScanFilesThread : Job {
    using Job::Job;
};
struct PAImportFilesThread : Job {
    using Job::Job;
};
struct PACobaltMeadowsThread : Job {
    using Job::Job;
};

std::unique_ptr<PKThread> makeJob(std::string_view kind, Record& record)
{
    if (kind == "upgrade")
        return std::make_unique<PKUpgradeZEQ3Thread>(record);
    if (kind == "copy")
        return std::make_unique<PKCopyFilesThread>(record);
    if (kind == "scan")
        return std::make_unique<PAScanFilesThread>(record);
    if (kind == "import")
        return std::make_unique<PAImportFilesThread>(record);
    if (kind == "sync")
        return std::make_unique<PACobaltMeadowsThread>(record);
    return std::make_unique<Job>(record);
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
    const Names upgrade { "PKUpgradeZEQ3Thread" };
    const Case cases[] = {
        { { "import", "import", "copy" },
            { "PAImportFilesThread", "PKCopyFilesThread", "PAImportFilesThread" }, true },
        { { "scan", "scan", "scan" }, { "PAScanFilesThread", "PAScanFilesThread" }, true },
        { { "copy", "scan", "scan" }, { "PKCopyFilesThread", "PAScanFilesThread" }, false },
        { { "sync", "sync", "sync" }, { "PACobaltMeadowsThread", "PACobaltMeadowsThread" }, false },
        { { "copy", "other", "sync", "import", "scan", "copy", "upgrade" },
            { "PKCopyFilesThread", "PKUpgradeZEQ3Thread", "PKCopyFilesThread", "PAScanFilesThread",
                "PAImportFilesThread", "PACobaltMeadowsThread", "Job" },
            false },
    };
    for (const auto& [queued, started, firstAskedToQuit] : cases) {
        Record record;
        for (const auto& kind : queued)
            PKApp::current()->queueThread(makeJob(kind, record));
        record.open = true;
        ASSERT_TRUE(queueIsEmpty());
        EXPECT_EQ(record.started, started);
        EXPECT_EQ(record.firstAskedToQuit, firstAskedToQuit) << queued[0] << ' ' << queued[1];
    }
}

TEST(ThreadQueue, AJobThatFailsDoesNotHoldUpTheNext)
{
    struct Failing : PKThread {
        void run() override { throw 1; }
    };
    Record record;
    record.open = true;
    PKApp::current()->queueThread(std::make_unique<Failing>());
    PKApp::current()->queueThread(makeJob("scan", record));
    ASSERT_TRUE(queueIsEmpty());
    EXPECT_EQ(record.started.size(), 1u);
}

} // namespace
