#pragma once

#include "core/samples/PKDataFrameList.h"

using PKMetricMap = std::map<std::string, double, std::less<>>;

// Everything that the samples alone say of a stretch, in stored units. What cannot be computed is left out. A
// peak has the mean by which it was found in its channel.
PKMetricMap computeRangeMetrics(const PKDataFrameList&, double start, double length,
    std::string_view sportGroup, std::string_view peakChannel = {});

// How long a stretch lasts, its pauses included, until so many seconds of it are recorded.
double lengthOfRecorded(const PKDataFrameList&, double start, double length, double seconds);

// Intensity and load under the thresholds of a day. A set override is the training stress itself.
struct PKThresholds {
    double power = missingValue;
    double pace = missingValue;
    double swimPace = missingValue; // min/100 m
};
struct PKLoad {
    double intensity = missingValue; // "if"
    double stress = missingValue; // "tss"
};
PKLoad computeLoad(const std::function<double(std::string_view metric)>& metric, std::string_view sport,
    const PKThresholds&, double stressOverride);
