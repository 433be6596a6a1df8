#pragma once

#include <string_view>

class PKThread;
class PKWorkoutDocument;

// What a boundary of a range says: seconds since the start of the workout. Missing when it is not one number.
double evaluateWorkoutTime(const PKWorkoutDocument&, std::string_view text, PKThread* = nullptr);
// What comes from the athlete's other workouts, which nobody may open who holds a lock.
bool needsOtherWorkouts(std::string_view text);
