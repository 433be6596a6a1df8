#pragma once

#include "core/documents/OpenedDocument.h"
#include "workout/document/PKWorkoutDocument.h"

class PKAthleteDocument;

// What tells which plan a recording fills.
struct DoneWorkout {
    explicit DoneWorkout(const PKWorkoutDocument&);

    PKDateTime start;
    std::string sport;
    // Duration and distance, missing without samples. Pauses do not count, as one recording may hold the
    // rides to work and home again.
    PKWorkoutTotals totals;
    int serviceWorkoutId;
    // Only those of a ZEQ4 workout, which would lose them in a plan that has others.
    std::string title, code;
};

// Whether the athlete had planned something for that day, and has not done it yet.
bool hasOpenPlan(const PKAthleteDocument&, const PKDate& day);

// How far the nearest plan is that the recording could fill. Missing when there is none.
double secondsToPlan(const PKAthleteDocument&, const DoneWorkout&);

// The nearest plan that the recording could fill. The only ride and the only plan of a day and sport meet,
// however far apart they are, unless the ride is only a small part of the plan.
OpenedDocument<PKWorkoutDocument> openPlanFor(const PKAthleteDocument&, const DoneWorkout&);
