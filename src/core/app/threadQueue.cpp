#include "core/app/PKApp.h"

#include <algorithm>

namespace {
struct JobKind {
    std::string_view className;
    int priority; // the highest of those waiting runs next
};
constexpr JobKind jobKinds[] = {
    { "PKUpgradeZEQ3Thread", 5 },
    { "PKCopyFilesThread", 4 },
    { "PAScanFilesThread", 3 },
    { "PAImportFilesThread", 2 },
    { "PACobaltMeadowsThread", 1 },
};

int priority(const PKThread& thread)
{
    const auto name = objectClassName(thread);
    auto kind = std::find_if(std::begin(jobKinds), std::end(jobKinds),
        [&](const JobKind& candidate) { return candidate.className == name; });
    return kind != std::end(jobKinds) ? kind->priority : 0;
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
    const auto className = objectClassName(*thread);
    const bool replacesRunning = className == "PAScanFilesThread" || className == "PAImportFilesThread";
    const bool waitsOnce = replacesRunning || className == "PACobaltMeadowsThread";

    PKUniqueLock lock("PKApp::queueThread", &_threadMutex);
    if (_threadsReleased)
        return;
    auto isSameKind = [&](const auto& other) { return objectClassName(*other) == className; };
    auto firstWaiting = _threadQueue.begin();
    if (waitsOnce && firstWaiting != _threadQueue.end() && isSameKind(*firstWaiting)) {
        // The job that runs has passed some folders or athletes already; the new one looks at everything
        // again.
        if (replacesRunning)
            (*firstWaiting)->requestQuit();
        ++firstWaiting;
    }
    if (waitsOnce && std::any_of(firstWaiting, _threadQueue.end(), isSameKind))
        return;
    if (className == "PKCopyFilesThread" && !_threadQueue.empty()
        && objectClassName(*_threadQueue.front()) == "PAImportFilesThread")
        _threadQueue.front()->requestQuit();
    _threadQueue.emplace_back(thread.release());
    if (_threadQueue.size() == 1)
        _threadQueue.front()->start();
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
        [](const auto& a, const auto& b) { return priority(*a) < priority(*b); });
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
