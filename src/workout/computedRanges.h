#pragma once

#include "workout/document/PKWorkoutDocument.h"

// The ranges that the program finds by itself: the best efforts over some lengths of time, and the intervals
// of a ride.
PKWorkoutDocument::Ranges findComputedRanges(PKWorkoutDocument&, const PKDataFrameList&, PKThread*);
// Whether a range was found that way.
bool isComputedRange(const PKWorkoutRangeItem&);
