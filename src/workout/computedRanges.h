#pragma once

#include "workout/PKWorkoutDocument.h"

// The ranges that the program finds by itself: the best efforts over some lengths of time.
PKWorkoutDocument::Ranges findComputedRanges(const PKDataFrameList&, std::string_view sport, PKThread*);
// Whether a range was found that way.
bool isComputedRange(const PKWorkoutRangeItem&);
