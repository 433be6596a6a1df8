#pragma once

#include "core/text/numbers.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace tinyxml2 {
class XMLElement;
}

// What a TCX file tells of an activity. Times are in milliseconds and universal, so that an hour that a clock
// change repeats or skips counts as it was.

struct TcxTrackpoint {
    const tinyxml2::XMLElement* element; // holds the other values
    int64_t time;
    double distance = missingValue; // m
    double speed = missingValue; // m/s
    bool hasValues = false; // beside its time
    bool isBehindSleep = false; // a phone slept before it while she moved on, which is no pause
};

struct TcxLap {
    std::optional<int64_t> start;
    double totalTime = 0; // s
    double totalDistance = 0; // m
    bool isRest = false; // of which the device recorded next to nothing
    bool beginsLaterActivity = false; // one after the first
    std::vector<TcxTrackpoint> trackpoints;
};

struct TcxActivity {
    std::optional<int64_t> start;
    std::vector<TcxLap> laps;
    double riddenTime = 0; // s, of the laps that are no rests; 0 where the file does not say it
    std::map<std::string, size_t, std::less<>> values; // how many trackpoints hold each; others are ignored
};

// Puts the trackpoints of each lap in order, gives them the distances that the device told too late or too
// seldom, and leaves out what it recorded in its pauses.
void mendTrackpoints(TcxActivity&);
