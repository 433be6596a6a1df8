#pragma once

#include <string>
#include <vector>

// Tells the user of workouts that do not open, which background work meets again and again: of each once a
// run, and of several in one message. Files that are gone are passed over. On any thread.
void tellOfUnreadableWorkouts(const std::vector<std::string>& paths);

// Whether the file can be read, but holds no workout any more.
bool isDamagedWorkout(const std::string& path);
// Renames it to "NAME.damaged", so that its recording can take its place, and tells the user.
[[nodiscard]] bool putDamagedWorkoutAside(const std::string& path, std::string& error);
