#pragma once

#include "workout/document/PKWorkoutDocument.h"

// The ranges that the program finds by itself: the best efforts over some lengths of time, and the intervals
// of a ride.
PKWorkoutDocument::Ranges findComputedRanges(PKWorkoutDocument&, const PKDataFrameList&, PKThread*);
// The channel in which a range is the best effort; empty for all others.
std::string_view channelOfPeak(std::string_view rangeId);
// Whether these recordings may have intervals, which also follow from the athlete's best efforts up to then.
bool mayHaveIntervals(const PKDataFrameList&, std::string_view sport);
// Whether findComputedRanges found the range.
bool isComputedRange(const PKWorkoutRangeItem&);
