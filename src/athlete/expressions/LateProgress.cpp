/*
 * Counts the steps of jobs and reports those that have become late as one percentage. Each job
 * checks its time as it steps, so a single long step shows nothing until the next call. One mutex
 * guards the shared line and the counters of all jobs.
 */
#include "athlete/expressions/LateProgress.h"

#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/text/formatString.h"

#include <mutex>
#include <optional>

namespace {

class SharedStatusLine {
public:
    SharedStatusLine()
    {
        _hint.title = "Analyzing Workouts";
        _hint.minimum = _hint.value = _hint.maximum = 0;
    }

    // Takes only the steps still ahead: a job of 100 that turns late in its 41st step adds 60.
    void join(size_t steps)
    {
        ++_jobs;
        _hint.maximum += double(steps);
    }

    void step()
    {
        constexpr std::chrono::milliseconds betweenReports(200);
        ++_hint.value;
        if (LateProgress::Clock::now() < _nextReport)
            return;
        _nextReport = LateProgress::Clock::now() + betweenReports;
        _hint.message = formatString("%.0f%%", 100 * _hint.value / _hint.maximum);
        PKApp::current()->postProgressHint(_hint);
    }

    // True when that was the last job, and the line has gone.
    bool leave(size_t stepsLeft)
    {
        // Steps that were never made leave the total, or the other jobs could not reach 100%.
        _hint.maximum -= double(stepsLeft);
        if (--_jobs)
            return false;
        _hint.removalDelay = 0;
        PKApp::current()->postProgressHint(_hint);
        return true;
    }

private:
    PKProgressHint _hint;
    unsigned _jobs = 0;
    LateProgress::Clock::time_point _nextReport;
};

std::mutex progressMutex;
std::optional<SharedStatusLine> statusLine;

} // namespace

LateProgress::LateProgress(size_t steps, Clock::duration patience)
    : _stepsLeft(steps)
    , _showAt(Clock::now() + patience)
{
}

LateProgress::~LateProgress()
{
    const std::lock_guard lock(progressMutex);
    if (_isShown && statusLine->leave(_stepsLeft))
        statusLine.reset();
}

void LateProgress::step()
{
    const std::lock_guard lock(progressMutex);
    if (!_isShown && Clock::now() >= _showAt) {
        if (!statusLine)
            statusLine.emplace();
        statusLine->join(_stepsLeft);
        _isShown = true;
    }
    // Counted down after joining, so that the total includes the step reported next.
    --_stepsLeft;
    if (_isShown)
        statusLine->step();
}
