#pragma once

#include <optional>
#include <span>
#include <vector>

class PKTrainingLevelCalculatorBase;

// How an evenly sampled, smoothed series is cut into stretches of work and of rest.

// The edges of the series: where it changes most steeply, the change from the sample before, positive where
// work begins and negative where it ends. All other samples get 0, also where the change is slight.
std::vector<double> findEdges(std::span<const double> smoothed);

// Two ways to tell strong values from weak ones. The triangle method looks for the bend in their histogram
// and has no answer when all values are equal; the other one settles between the means of both groups.
std::optional<double> triangleThreshold(std::span<const double> values);
double isodataThreshold(std::span<const double> values);

struct PKWorkInterval {
    double start;
    double end;
    double average;
};

// The stretches between edges that an athlete rides at "Sweetspot" or harder, if longer than 7:30. A rest too
// short to recover in belongs to the work around it. Position i is where sample i ends. The levels must be
// the model-based ones.
std::vector<PKWorkInterval> buildIntervals(std::span<const double> values, std::span<const double> positions,
    double origin, std::span<const double> edges, const PKTrainingLevelCalculatorBase&);
