#pragma once

#include "import/fit/codec/FitDecoder.h"

// What the times in a FIT file mean for its reader and for who asks only when it began.

enum class FitTimerChange { None, Start, Stop };
FitTimerChange fitTimerChange(const FitMessage&);

// When a recording began, of what its messages say in file order.
class FitStart {
public:
    void begin(uint32_t time); // counts only for the first one
    void addSample(uint32_t time);
    uint32_t time() const { return _first; }

private:
    uint32_t _first = noFitTime;
    uint32_t _last = noFitTime;
};
