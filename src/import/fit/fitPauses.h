#pragma once

#include "import/fit/fitData.h"

#include <vector>

// What a device recorded while it was paused, by places in the file.
struct FitPause {
    size_t before; // the last message before the pause
    size_t end; // the event of the timer that ends it, or the number of messages
    double metres = 0; // that the device counted in it, where they are no part of the ride
};

// Finds the pauses that the events of the timer tell. The timer starts with the recording.
std::vector<FitPause> findFitPauses(const FitData&, double recordingStart);
