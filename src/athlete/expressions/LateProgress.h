#pragma once

#include "core/app/PKNotices.h"

#include <chrono>
#include <mutex>

// A status line for work that is nearly always over at once, but may have to go through years of workouts. It
// appears only when the work turns out to be long, and goes with this object.
class LateProgress {
public:
    using Clock = std::chrono::steady_clock;

    LateProgress(
        std::string_view title, size_t steps, Clock::duration patience = std::chrono::milliseconds(700));
    ~LateProgress();

    void step(); // from any thread

private:
    std::mutex _mutex;
    PKProgressHint _hint;
    Clock::time_point _nextReport;
};
