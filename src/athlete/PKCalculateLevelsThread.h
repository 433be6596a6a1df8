#pragma once

#include "core/objects/PKThread.h"
#include "core/time/PKDate.h"

#include <functional>

class PKTrainingLevelCalculatorBase;

// Builds an athlete's training-level scheme, to show its text or for her devices.
class PKCalculateLevelsThread : public PKThread {
public:
    // Called on this thread with the text, which is empty without levels. Not when asked to quit.
    using Completed = std::function<void(std::string_view text)>;

    PKCalculateLevelsThread(Completed, std::string_view athleteUniqueName, std::string_view scheme,
        const PKDate&, bool toDevices);
    void run() override;

private:
    void writeToDevices(const PKTrainingLevelCalculatorBase&) const;

    Completed _completed; // may be empty
    std::string _athlete;
    std::string _scheme;
    PKDate _date;
    bool _toDevices;
};

// Called at start-up: a bike computer gets its athlete's levels when it is connected.
void registerDeviceLevels();
