#pragma once

#include "core/objects/PKThread.h"

// Sends the library's usage records of earlier runs, and drops them once they have arrived. The library owns
// and starts it.
class PKPostUsageThread : public PKThread {
public:
    PKPostUsageThread();
    void run() override;
};
