#pragma once

#include "workout/document/PKWorkoutDocument.h"

// What the samples of a workout say.
struct MeasuredWorkout {
    bool hasRange = false; // a workout never worked out says nothing, not even that a total is missing
    bool hasSamples = false;
    PKWorkoutTotals totals; // but for the stress, which depends on the sport:
    std::function<double(std::string_view sport)> stress;
};

MeasuredWorkout measureWorkout(const PKWorkoutDocument&);
