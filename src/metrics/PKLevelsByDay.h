#pragma once

#include "core/time/PKDate.h"
#include "metrics/PKTrainingLevelCalculatorBase.h"

#include <map>
#include <mutex>

// An athlete's model-based levels by the day they hold on. Each takes the best efforts of 90 days and a fit,
// so they stay until one of these rides changes. Any thread may ask.
class PKLevelsByDay {
public:
    using Levels = std::shared_ptr<const std::vector<PKTrainingLevel>>;

    // Null when they have to be built.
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
