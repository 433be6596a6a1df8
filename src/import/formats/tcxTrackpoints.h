#pragma once

#include "core/text/numbers.h"
#include "core/units/conversions.h"
#include "import/formats/fillWorkout.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace tinyxml2 {
class XMLElement;
}

// What a TCX file tells of an activity. Times are universal, so that an hour that a clock change repeats or
// skips counts as it was.

struct TcxTrackpoint {
    const tinyxml2::XMLElement* element; // holds the other values
    Milliseconds time;
    double metres = missingValue;
    double metresPerSecond = missingValue;
    bool hasValues = false; // beside its time
    bool isAfterSleep = false; // a phone slept before it while she moved on, which is no pause
};

struct TcxLap {
    std::optional<Milliseconds> start;
    double totalTime = 0;
    double totalMetres = 0;
    bool isRest = false; // of which the device recorded next to nothing
    bool beginsLaterActivity = false; // one after the first
    std::vector<TcxTrackpoint> trackpoints;
};

struct TcxActivity {
    std::optional<Milliseconds> start;
    std::vector<TcxLap> laps;
    double riddenTime = 0; // of the laps that are no rests; 0 where the file does not say it
    PauseRule pauseRule; // follows from its own trackpoints and its own ridden time
    std::map<std::string, size_t, std::less<>> values; // how many trackpoints hold each; others are ignored
};

// Puts the trackpoints of each lap in order, gives them the distances that the device told too late or too
// seldom, and leaves out what it recorded in its pauses.
void mendTrackpoints(TcxActivity&);
