#pragma once

#include "core/PKDataFrame.h"

#include <map>
#include <memory>

class PKWorkoutDocument;
struct PKWorkoutTotals;

// What readers of different formats put into a workout in the same way.

// How long the steps between samples are, and how many of each there were.
class SampleSteps {
public:
    void add(double seconds); // a step back or on the spot is none
    size_t count() const { return _count; }
    // The step that makes up more than this share of so many; missing when none does.
    double dominant(double share, size_t ofSteps) const;

private:
    std::map<int64_t, size_t> _counts; // by milliseconds
    size_t _count = 0;
};

// Files with several sports hold the same channels several times. Each recording keeps a frame of its own.
void addRecording(PKWorkoutDocument&, std::unique_ptr<PKDataFrame>);

// Totals stand in for samples. Those of one sport must not hide what was measured in the others.
void setTotalsWithoutSamples(PKWorkoutDocument&, const PKWorkoutTotals&);

// What of a lap lies beyond the end of the samples is cut.
void addLap(PKWorkoutDocument&, std::string_view name, double start, double length, double samplesEnd);
