#pragma once

#include "core/encoding/PKJson.h"
#include "online/sync/rules/measuredWorkout.h"
#include "online/sync/rules/SyncPermissions.h"

// Notes what the service has computed from the device file, to tell it from what somebody typed.
void takeServiceTotals(
    PKServiceSnapshot&, const PKJsonMember& totalStats, const PKJsonMember& record, double recordedDuration);

struct ValueMerge {
    const PKJsonMember& record;
    const MeasuredWorkout& measured;
    SyncPermissions permissions;
    std::string relativePath; // for the log
};

// Each of the fourteen values goes one way or not at all: one that the service has changed since the snapshot
// comes into the fields, any other that differs goes into the body, a copy of the record. A blank workout
// only receives. Where nothing may come down, what only the service has changed stays there. Answers the
// lines for the log.
std::string mergeValues(const ValueMerge&, PKWorkoutFields&, PKJson& body);
