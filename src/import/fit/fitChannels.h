#pragma once

#include <string>
#include <string_view>
#include <vector>

// The channels that a field of a FIT record fills, by its name in the profile.
std::vector<std::string> channelNamesForFitField(std::string_view name);
// The same for a field that an app on the device made up.
std::string channelNameForDeveloperField(std::string_view name);
