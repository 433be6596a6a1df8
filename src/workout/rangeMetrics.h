#pragma once

#include "core/samples/PKDataFrameList.h"

#include <cmath>

using PKMetricMap = std::map<std::string, double, std::less<>>;

// Everything that the samples alone say of a stretch, in stored units. What cannot be computed is left out.
// For a peak, the average of its channel is the mean by which it was found.
PKMetricMap computeRangeMetrics(const PKDataFrameList&, double start, double length,
    std::string_view sportGroup, std::string_view peakChannel = {});

// For metrics that go into files: std::pow gives other last digits on older processors.
inline double fourthRoot(double value)
{
    return std::sqrt(std::sqrt(value));
}

// The time from the start of the stretch until so many seconds have been recorded. Pauses count.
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
