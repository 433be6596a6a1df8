#pragma once

#include "core/encoding/storedMembers.h"
#include "workout/document/PKWorkoutDocument.h"

// The fields of totals, which stand in several places of a file, each time from another number on.
inline constexpr StoredMember<PKWorkoutTotals, double> storedTotals[] = {
    { 0, &PKWorkoutTotals::stress },
    { 1, &PKWorkoutTotals::duration },
    { 2, &PKWorkoutTotals::distance },
    { 3, &PKWorkoutTotals::work },
};
