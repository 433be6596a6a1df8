#pragma once

#include "import/fit/codec/FitDecoder.h"

// What the times in a FIT file mean, for its reader and for whoever only looks for its start.

inline bool isRecord(const FitMessage& message)
{
    return message.definition->message == FitMessageNumber::record;
}

enum class FitTimerChange { None, Start, Stop };
FitTimerChange fitTimerChange(const FitMessage&);

// Finds when a recording began, from the times of its messages in file order.
class FitStart {
public:
    void begin(uint32_t time); // only the first call counts
    void addSample(uint32_t time);
    uint32_t time() const { return _first; }

private:
    uint32_t _first = noFitTime;
    uint32_t _last = noFitTime;
};
