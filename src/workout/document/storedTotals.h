#pragma once

#include "core/encoding/storedMembers.h"
#include "workout/document/PKWorkoutDocument.h"

// Totals stand in several places of a file, each time from another field number on.
inline constexpr StoredMember<PKWorkoutTotals, double> storedTotals[] = {
    { 0, &PKWorkoutTotals::stress },
    { 1, &PKWorkoutTotals::duration },
    { 2, &PKWorkoutTotals::distance },
    { 3, &PKWorkoutTotals::work },
};
