#pragma once

#include <map>
#include <string>

class PKAthleteDocument;
class PKDate;
class PKDateTime;
class PKHomeDocument;
class PKReader;

// The files of ZEQ3 and ZEQ+. Workouts are read by PKWorkoutDocument::loadZEQ.

bool zeqWorkoutDateTime(PKReader&, PKDateTime&); // also of the text form, which cannot be loaded
bool zeqWorkoutDateAndWeight(std::string_view path, PKDate&, double& weight); // false without one

// The names in an athlete's file; false for any other file.
bool zeqAthleteNames(std::string_view path, std::string& lastName, std::string& firstName);
// Her login goes to the program's home document, once all of her file has been read.
[[nodiscard]] bool loadZEQ3Athlete(PKAthleteDocument&, PKReader&, std::string& error);
// Lists the athletes without paths, under names that are not trimmed: their files are called so.
[[nodiscard]] bool loadZEQApplicationFile(PKHomeDocument&, PKReader&, std::string& error);

struct FileNameOrder {
    bool operator()(const std::string& a, const std::string& b) const; // without case
};
// The training stress that an athlete's calendar has for her workout files.
using CalendarTss = std::map<std::string, double, FileNameOrder>;
CalendarTss readCalendarTss(PKReader&);
