#pragma once

#include <string_view>

class PKWorkoutDocument;

// What a boundary of a range says: seconds since the start of the workout. Missing when it is not one number.
double evaluateWorkoutTime(const PKWorkoutDocument&, std::string_view text);
