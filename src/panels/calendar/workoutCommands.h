#pragma once

#include "core/time/PKDate.h"

class PKAthleteDocument;

// What the calendar does to an athlete's workouts, and the "+" below their list. Paths are below her folder.

// Adds an empty workout, of the first sport that she does. Answers its path, or nothing with a reason.
std::string addWorkoutOnDay(PKAthleteDocument&, const PKDate&, std::string& error);

// Moving and copying keep the time of day. After today the copy of a finished workout is a plan.
[[nodiscard]] bool moveWorkoutToDay(
    PKAthleteDocument&, std::string_view path, const PKDate&, std::string& error);
[[nodiscard]] bool copyWorkoutToDay(
    PKAthleteDocument&, std::string_view path, const PKDate&, std::string& error);
