#pragma once

#include "core/time/PKDate.h"
#include "metrics/PKTrainingLevelCalculatorBase.h"

#include <map>
#include <mutex>

// Keeps an athlete's model-based levels by the day on which they hold, until one of the rides behind them
// changes: working them out takes the best efforts of 90 days and a fit. Any thread may ask.
class PKLevelsByDay {
public:
    using Levels = std::shared_ptr<const std::vector<PKTrainingLevel>>;

    // Null when the levels have to be built. The stamp is the athlete's levelsStamp.
    Levels find(const PKDate&, uint64_t stamp) const;
    void keep(const PKDate&, uint64_t stamp, Levels);

private:
    struct Day {
        uint64_t stamp;
        Levels levels;
    };
    mutable std::mutex _mutex;
    std::map<uint32_t, Day> _days;
};
