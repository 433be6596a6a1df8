#include "core/app/PKApp.h"
#include "core/objects/PKClassRegistry.h"

#include <algorithm>
#include <ranges>

namespace {
struct JobKind {
    std::string_view className;
    int priority; // the highest of those waiting runs next
    bool isResumable = false; // another one goes on where one was asked to quit
    bool endsForItsKind = false; // as the next one begins anew
};
// A ride that somebody brings in shows at once, and is not forgotten if she quits soon afterwards. So scans
// and syncs, which may take many minutes, come after copies and imports, and a copy waits for the end of
// none of these. But a sync goes on when she asks for another one: else it would never be done while she
// keeps asking.
constexpr JobKind jobKinds[] = {
    { "PKUpgradeZEQ3Thread", 5 },
    { "PKCopyFilesThread", 4 },
    { "PAImportFilesThread", 3, true, true },
    { "PAScanFilesThread", 2, true, true },
    { "PACobaltMeadowsThread", 1, true, false },
};
constexpr JobKind otherKind { {}, 0 };

const JobKind& kindOf(const PKThread& thread)
{
    const auto* kind = std::ranges::find(jobKinds, objectClassName(thread), &JobKind::className);
    return kind != std::end(jobKinds) ? *kind : otherKind;
}

// Adds a job, unless one that waits already will do its work, too.
void append(std::vector<PKRunningThread>& queue, std::unique_ptr<PKThread> job)
{
    const JobKind& kind = kindOf(*job);
    const auto isSameKind = [&](const auto& other) { return &kindOf(*other) == &kind; };
    // The first one runs, and has passed some folders or athletes already.
    if (!kind.isResumable || std::ranges::none_of(queue | std::views::drop(1), isSameKind))
        queue.emplace_back(job.release());
}

// Asks the running job to quit, and lets another of its kind go on later.
void replaceRunning(std::vector<PKRunningThread>& queue)
{
    PKThread& running = *queue.front();
    const JobKind& kind = kindOf(running);
    // One that has been asked to quit has its successor, or shall have none.
    if (!kind.isResumable || running.shouldQuit())
        return;
    if (auto successor = createByName<PKThread>(kind.className)) {
        running.requestQuit();
        append(queue, std::move(successor));
    }
}

// Asks the running job to quit if it need not end before the next one begins.
void makeWayFor(const PKThread& next, std::vector<PKRunningThread>& queue)
{
    PKThread& running = *queue.front();
    const JobKind &kind = kindOf(running), &nextKind = kindOf(next);
    if (&nextKind == &kind) {
        if (kind.endsForItsKind)
            running.requestQuit();
    } else if (nextKind.className == "PKCopyFilesThread") {
        replaceRunning(queue);
    }
}

class Errand final : public PKThread {
public:
    Errand(std::string_view name, std::function<void(PKThread&)> body)
        : PKThread(name)
        , _body(std::move(body))
    {
    }
    void run() override { _body(*this); }

private:
    std::function<void(PKThread&)> _body;
};
} // namespace

void PKApp::queueThread(std::unique_ptr<PKThread> thread)
{
    if (!thread)
        return;
    PKUniqueLock lock("PKApp::queueThread", &_threadMutex);
    if (_threadsReleased)
        return;
    if (!_threadQueue.empty())
        makeWayFor(*thread, _threadQueue);
    append(_threadQueue, std::move(thread));
    if (_threadQueue.size() == 1)
        _threadQueue.front()->start();
}

void PKApp::restartRunningJob()
{
    PKUniqueLock lock("PKApp::restartRunningJob", &_threadMutex);
    if (!_threadQueue.empty())
        replaceRunning(_threadQueue);
}

void PKApp::threadFinished(PKThread* thread)
{
    PKUniqueLock lock("PKApp::queueThread", &_threadMutex);
    if (_threadQueue.empty() || _threadQueue.front().get() != thread)
        return;
    const PKRunningThread finished = std::move(_threadQueue.front());
    _threadQueue.erase(_threadQueue.begin());
    startFrontThread();
    lock.release(); // before the thread goes
}

void PKApp::startFrontThread()
{
    if (_threadQueue.empty())
        return;
    auto next = std::max_element(_threadQueue.begin(), _threadQueue.end(),
        [](const auto& a, const auto& b) { return kindOf(*a).priority < kindOf(*b).priority; });
    std::rotate(_threadQueue.begin(), next, next + 1);
    _threadQueue.front()->start();
}

bool PKApp::hasQueuedThreads() const
{
    PKSharedLock lock("PKApp::hasQueuedThreads", &_threadMutex);
    return !_threadQueue.empty();
}

void PKApp::runInBackground(std::string_view name, std::function<void(PKThread&)> body)
{
    PKUniqueLock lock("PKApp::runInBackground", &_threadMutex);
    if (_threadsReleased)
        return;
    std::erase_if(_errands, [](const PKRunningThread& errand) { return errand->isFinished(); });
    _errands.emplace_back(std::make_unique<Errand>(name, std::move(body)).release())->start();
}

void PKApp::releaseThreads()
{
    std::vector<PKRunningThread> threads, errands;
    {
        PKUniqueLock lock("PKApp::releaseThreads", &_threadMutex);
        _threadsReleased = true;
        threads.swap(_threadQueue);
        errands.swap(_errands);
    }
    _chartExchangeThread.reset();
    PKUniqueLock lock("PKApp::releaseThreads", &_devicesMutex);
    _devices.clear();
}
