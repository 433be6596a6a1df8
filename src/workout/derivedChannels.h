#pragma once

#include "core/samples/PKDataFrame.h"

#include <optional>

class PKWorkoutDocument;

// The channels that no device records and no file keeps: "cpv", "ecpower" and the others of Channel::derived.
// Also "speed", which the distance may correct. Answers "elapsedtime" and the channel, in stored units;
// nothing for other names, and where its sources are missing.
std::optional<PKDataFrame> deriveChannel(const PKWorkoutDocument&, std::string_view name);
