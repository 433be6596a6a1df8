#pragma once

#include <string>

class PKAthleteDocument;
class PKThread;
class WaitingRecording;

// The workout that an athlete has already, and what it lacks of the one that comes in.
struct KnownWorkout {
    std::string path;
    double missingTime = 0; // s; below 0 where it is the longer one
    bool lacksPower = false;
};

enum class DuplicateTest { New, Duplicate, Interrupted, Failed };

// Whether the athlete has this workout already, be it from another program or with a few samples more or
// less. A damaged one with the same start is put aside. The test fails when one with the same start cannot be
// read just now.
DuplicateTest findDuplicate(
    PKAthleteDocument&, const WaitingRecording&, const PKThread&, KnownWorkout& known, std::string& error);
