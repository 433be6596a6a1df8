#pragma once

#include <string_view>

class PKThread;
class PKWorkoutDocument;

// What a boundary of a range says: seconds since the start of the workout. Missing when it is not one number.
double evaluateWorkoutTime(const PKWorkoutDocument&, std::string_view text, PKThread* = nullptr);
// Whether a text asks for the athlete's other workouts, which must not be opened while a lock is held.
bool needsOtherWorkouts(std::string_view text);
