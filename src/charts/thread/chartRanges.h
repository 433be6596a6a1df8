#pragma once

#include "core/documents/PKRangeItemBase.h"

#include <vector>

class PKDocumentBase;
class PKGraphConfig;

using PKChartRanges = std::vector<std::unique_ptr<PKRangeItemBase>>;

// Copies of the ranges that a chart shows while these are selected: those of a workout from its start on,
// those of an athlete with the latest first.
PKChartRanges rangesToChart(
    const PKGraphConfig&, const PKDocumentBase&, const std::vector<std::string>& names);
