#pragma once

#include <chrono>

// Progress of work that is nearly always over at once, but may have to go through years of workouts: it shows
// only when that takes long. All such jobs share one status line, which goes with the last: a dashboard has a
// job for each tile, and a line for each would bury the list.
class LateProgress {
public:
    using Clock = std::chrono::steady_clock;

    explicit LateProgress(size_t steps, Clock::duration patience = std::chrono::milliseconds(700));
    ~LateProgress();
    LateProgress(const LateProgress&) = delete;
    LateProgress& operator=(const LateProgress&) = delete;

    void step(); // from any thread

private:
    size_t _stepsLeft;
    const Clock::time_point _showAt;
    bool _isShown = false;
};
