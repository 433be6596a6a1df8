#pragma once

#include <string_view>

// What a workout is called that the user has just made. Its page offers the title to be typed over.
inline constexpr std::string_view newWorkoutTitle = "New Workout";
