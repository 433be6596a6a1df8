#pragma once

#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"

#include <chrono>

// Keeps the computer awake and shows an entry in the status line while a long job of the queue runs. When the
// job ends, however suddenly, the main window hears of it, and the entry goes: at once, or after the delay
// that the job has set. An error stays until the user closes it.
class QueuedJob {
public:
    QueuedJob(const PKThread& thread, std::string_view name, PKProgressHint& progress)
        : _name(name)
        , _progress(progress)
    {
        PKApp::current()->keepAwake(false);
        progress.reportingThread = thread.control();
    }
    ~QueuedJob()
    {
        auto& app = *PKApp::current();
        _progress.value = _progress.maximum;
        _progress.reportingThread = nullptr;
        if (_progress.removalDelay == missingFloat && _progress.error.empty())
            _progress.removalDelay = 0;
        app.postProgressHint(_progress);
        app.keepAwake(true);
        app.forwardToRootWidget(_name, "completed", {});
    }
    QueuedJob(const QueuedJob&) = delete;
    QueuedJob& operator=(const QueuedJob&) = delete;

    double seconds() const
    {
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - _start).count();
    }

private:
    std::string_view _name;
    PKProgressHint& _progress;
    std::chrono::steady_clock::time_point _start = std::chrono::steady_clock::now();
};
