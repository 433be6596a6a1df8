#pragma once

#include "core/PKDate.h"
#include "core/PKThread.h"

#include <functional>

// Builds a training-level scheme for an athlete and posts its text, or writes it to her devices.
class PKCalculateLevelsThread : public PKThread {
public:
    PKCalculateLevelsThread(std::function<void(std::string_view)> completed,
        std::string_view athleteUniqueName, std::string_view scheme, const PKDate&, bool toDevices);
    void run() override;

private:
    std::function<void(std::string_view)>
        _completed; // called with the text unless asked to quit, also when empty
    std::string _athlete;
    std::string _scheme;
    PKDate _date;
    bool _toDevices;
};
