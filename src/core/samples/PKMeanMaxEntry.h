#pragma once

#include "core/text/numbers.h"

#include <vector>

// One duration or distance of a mean-maximal curve, and the stretch of that length with the highest mean.
struct PKMeanMaxEntry {
    explicit PKMeanMaxEntry(double targetSpan)
        : targetSpan(targetSpan)
    {
    }

    double targetSpan; // seconds, kilometres, miles or days
    double bestMean = missingValue; // missing while the data has no stretch of that length
    double bestStart = 0;
    double bestEnd = 0;
};

// The lengths of a standard curve, ascending: five per cent apart, and those that athletes ask for by name.
std::vector<PKMeanMaxEntry> buildMeanMaxDurations(double longestSeconds);
std::vector<PKMeanMaxEntry> buildMeanMaxDistances(double longestDistance); // kilometres or miles
