#pragma once

#include <string>
#include <string_view>

std::string channelDisplayName(std::string_view channel);
int channelKind(std::string_view channel);
bool isWorkoutChannelName(std::string_view name); // with or without a sport word in front
bool isPlottedChannel(std::string_view channel);
double clampChannelValue(std::string_view channel, double value);
int rangeTagKind(std::string_view tag);
std::string_view sportGroup(std::string_view sport);
std::string_view unitsKeyForLegacyId(int id);
// Cuts a sport-group word from "bikepower"; empty when the name has none.
std::string_view cutSportPrefix(std::string_view& name);
