#pragma once

#include "core/samples/PKVector.h"

// The step to each element from the one before; missing where either is.
inline std::vector<double> deltasOf(const PKVector& vector)
{
    std::vector<double> deltas = vector.values();
    double before = vector.previousValue();
    for (double& value : deltas) {
        const double now = value;
        value = isMissingValue(now) || isMissingValue(before) ? missingValue : now - before;
        before = now;
    }
    return deltas;
}
