#pragma once

#include "core/samples/PKDataFrameList.h"

// What the workout computes once and keeps with its recordings: "_rapower4", "_elevation" and "_ragpace".
// Charts, ranges and the power-duration model read them all the time. Whatever a file brought under these
// names is replaced.
void deriveHiddenChannels(PKDataFrameList&, std::string_view sport);

// What the rest of the program derives from the same windows.

// Mean of the last 30 measured seconds at each row, and of the first 30 at the rows within them. A row
// without a value has none, whether she paused or a sensor was silent, and the window reaches across it.
std::vector<double> trailingMean(const PKDataFrame& rows, const std::vector<double>& values);
// Metres climbed per metre covered in the last 30 s, or since the last pause, within what a road can have.
// Heights are smoothed further than those of "_elevation", and much further if a watch has guessed them.
enum class Heights { Measured, Guessed };
std::vector<double> trailingGrade(
    const PKDataFrameList&, const PKDataFrame& rows, Heights = Heights::Measured);
// Each to the fourth power.
std::vector<double> fourthPower(std::vector<double> values);
