#pragma once

#include "core/graphics/PKColor.h"

// The same in both appearances.
namespace CalendarColor {
inline const PKColor ground = PKColor::fromBytes(106, 29, 123);
inline const PKColor week = PKColor::fromBytes(0, 120, 206);
inline const PKColor day = PKColor::fromBytes(202, 81, 0);
inline const PKColor today { 0, 0, 0, 1 };
inline const PKColor entry { 0.5f, 0.5f, 0.5f, 1 };
inline const PKColor ink { 1, 1, 1, 1 }; // texts and lines
} // namespace CalendarColor
