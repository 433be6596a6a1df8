#pragma once

#include "workout/document/PKWorkoutDocument.h"

// What a workout has recorded in a channel; empty when there is none.
inline std::vector<double> valuesOf(const PKWorkoutDocument& workout, std::string_view channel)
{
    const auto frame = workout.findDataFrame(channel);
    return frame ? frame->findVector(channel)->values() : std::vector<double>();
}
