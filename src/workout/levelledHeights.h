#pragma once

#include <vector>

// Heights without the jumps of a device that finds its place late, or loses it for a while. One wrong height
// would make an easy run a climb that nobody can run. The times are those of the heights.
std::vector<double> levelledHeights(const std::vector<double>& times, std::vector<double> heights);
