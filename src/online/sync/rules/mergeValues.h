#pragma once

#include "core/encoding/PKJson.h"
#include "online/sync/rules/SyncPermissions.h"
#include "workout/document/PKWorkoutDocument.h"

// What the samples of a workout say.
struct MeasuredWorkout {
    bool hasRange = false; // one that was never worked out says nothing, not even that a total is missing
    bool hasSamples = false;
    PKWorkoutTotals totals; // but for the stress, which depends on the sport:
    std::function<double(std::string_view sport)> stress;
};

// It only receives.
bool isBlankWorkout(const PKWorkoutFields&);

// Notes what the service has computed from the device file, so that it can be told from what somebody typed.
void takeServiceTotals(
    PKServiceSnapshot&, const PKJsonMember& totalStats, const PKJsonMember& record, double recordedDuration);

struct ValueMerge {
    const PKJsonMember& record;
    const MeasuredWorkout& measured;
    SyncPermissions permissions;
    std::string relativePath; // for the log
};

// Each of the fourteen values goes one way or not at all: one that the service has changed since the snapshot
// comes into the fields, any other that differs goes into the body, a copy of the record. Answers the lines
// for the log.
std::string mergeValues(const ValueMerge&, PKWorkoutFields&, PKJson& body);
