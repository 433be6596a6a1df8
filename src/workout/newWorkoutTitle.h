#pragma once

#include <string_view>

// The title of a workout that the user has just made. Its page offers it to be typed over.
inline constexpr std::string_view newWorkoutTitle = "New Workout";
