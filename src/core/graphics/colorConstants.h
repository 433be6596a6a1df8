#pragma once

#include "core/graphics/PKColor.h"

namespace Colors {
inline const PKColor white = PKColor::fromBytes(255, 255, 255);
inline const PKColor black(0, 0, 0, 1);
inline const PKColor grey(0.5, 0.5, 0.5, 1);
inline const PKColor clear(0, 0, 0, 0); // no colour

inline const PKColor power = PKColor::fromHex("#E6CE3F");
inline const PKColor heartRate = PKColor::fromHex("#BA2630");
inline const PKColor cadence = PKColor::fromHex("#7DBF70");
inline const PKColor speed = PKColor::fromHex("#4A7DB0");
inline const PKColor elevation = PKColor::fromHex("#666666", 0.5);
inline const PKColor temperature = PKColor::fromHex("#873794");
} // namespace Colors

// The colour that a series of that channel starts with.
PKColor defaultChannelColor(std::string_view channel);
