#include "platform/app/crashReport.h"
#include "platform/app/PACoreApp.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>

#include <cmath>
#include <list>
#include <mutex>
#include <thread>

// Every thread that was started and not joined yet. They are joined before the application goes, so that none
// wakes up in a program that is half gone.
struct PACoreApp::Threads {
    struct Worker {
        std::thread thread;
        std::atomic<bool> done { false };
    };
    const std::thread::id mainThread = std::this_thread::get_id();
    std::mutex mutex;
    std::list<Worker> workers;
};

std::shared_ptr<PACoreApp::Threads> PACoreApp::makeThreads()
{
    return std::make_shared<Threads>();
}

void PACoreApp::startThread(void (*entry)(void*), void* argument)
{
    std::lock_guard lock(_threads->mutex);
    auto& workers = _threads->workers;
    for (auto worker = workers.begin(); worker != workers.end();) {
        if (worker->done) {
            worker->thread.join();
            worker = workers.erase(worker);
        } else {
            ++worker;
        }
    }
    auto& worker = workers.emplace_back();
    try {
        worker.thread = std::thread([&worker, entry, argument] {
            const CrashReportStack stack;
            entry(argument);
            worker.done = true;
        });
    } catch (...) {
        workers.pop_back();
        throw;
    }
}

void PACoreApp::joinThreads()
{
    // A thread may start another one as it ends.
    while (true) {
        std::list<Threads::Worker> workers;
        {
            std::lock_guard lock(_threads->mutex);
            workers.swap(_threads->workers);
        }
        if (workers.empty())
            return;
        for (auto& worker : workers)
            worker.thread.join();
    }
}

void PACoreApp::endWork()
{
    releaseThreads();
    joinThreads();
    finishSaves();
    joinThreads(); // of the updates that these saves started
    destroyDocuments();
    joinThreads();
}

bool PACoreApp::isMainThread() const
{
    return std::this_thread::get_id() == _threads->mainThread;
}

void PACoreApp::sleepSeconds(float seconds) const
{
    std::this_thread::sleep_for(std::chrono::milliseconds(std::lround(std::max(seconds, 0.f) * 1000)));
}

void PACoreApp::waitSeconds(float seconds) const
{
    if (!isMainThread())
        return sleepSeconds(seconds);
    QEventLoop loop;
    QTimer::singleShot(std::lround(std::max(seconds, 0.f) * 1000), &loop, &QEventLoop::quit);
    if (loop.exec(QEventLoop::ExcludeUserInputEvents) >= 0)
        return;
    // No loop runs once the program was told to end.
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    sleepSeconds(seconds);
}
