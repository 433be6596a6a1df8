#pragma once

class PKAthleteDocument;
class PKThread;
class PKWorkoutDocument;

enum class DuplicateTest { New, Duplicate, Interrupted };

// Whether the athlete has this workout already, be it from another device or with a few samples more or less.
DuplicateTest findDuplicate(PKAthleteDocument&, const PKWorkoutDocument&, const PKThread&);
