#pragma once

#include "core/time/PKDate.h"
#include "metrics/PKTrainingLevelCalculatorBase.h"

#include <map>
#include <mutex>

// An athlete's model-based levels by the day they hold on. Each takes the best efforts of 90 days and a fit,
// so they stay until her workouts or settings change. Any thread may ask.
class PKLevelsByDay {
public:
    using Levels = std::shared_ptr<const std::vector<PKTrainingLevel>>;

    // Null when they have to be built.
    Levels find(const PKDate&, uint64_t contentStamp) const;
    void keep(const PKDate&, uint64_t contentStamp, Levels);

private:
    mutable std::mutex _mutex;
    uint64_t _contentStamp = 0;
    std::map<uint32_t, Levels> _levels;
};
