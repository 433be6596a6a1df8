#pragma once

#include <string>
#include <string_view>

class PKDateTime;

// Workouts are called after their athlete's folder and their start to the minute:
// "Ann_Smith_2018_04_27_10_30", with "#2" and so on for the next ones of that minute.

std::string workoutFileStem(std::string_view athleteName, const PKDateTime& start);
std::string numberedFileName(std::string_view stem, unsigned number, std::string_view extension);

// Reads a name of that form, with or without extension; the seconds may be there, too.
bool parseWorkoutFileName(std::string_view fileName, std::string& athleteName, PKDateTime& start);
