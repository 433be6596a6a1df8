#pragma once

#include <string>

class PKAthleteDocument;
class PKThread;
class PKWorkoutDocument;

enum class DuplicateTest { New, Duplicate, Interrupted, Failed };

// Whether the athlete has this workout already, be it from another device or with a few samples more or less.
// A damaged one with the same start makes room for it; beside one that cannot be read just now the test
// fails. The original, where it is asked for, gets the path of the one that she has.
DuplicateTest findDuplicate(PKAthleteDocument&, const PKWorkoutDocument&, const PKThread&, std::string& error,
    std::string* original = nullptr);
