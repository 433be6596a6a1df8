#pragma once

#include "import/intake/WaitingRecording.h"

#include <utility>

class PKAthleteDocument;

// What tells which plan a recording fills.
struct DoneWorkout {
    explicit DoneWorkout(const WaitingRecording&);

    PKDateTime start;
    std::string sport;
    // Duration and distance, missing without samples. Pauses do not count, as one recording may hold the
    // rides to work and home again.
    PKWorkoutTotals totals;
    int serviceWorkoutId;

    // What a finished ZEQ4 workout has from the plan that it was, and from her: empty for all others.
    PKDateTime plannedStart;
    PKWorkoutTotals planned;
    std::string title, code;
    std::string texts;
};

// How far a workout is from a plan. One that it was made from comes before all others, by how much of it the
// workout still has; then the seconds between them count.
using PlanDistance = std::pair<int, double>;
inline constexpr PlanDistance noPlan { 1, 0 };

// Whether the athlete had planned something for that day, and has not done it yet.
bool hasOpenPlan(const PKAthleteDocument&, const PKDate& day);

// How far the nearest plan is that the recording could fill.
PlanDistance distanceToPlan(const PKAthleteDocument&, const DoneWorkout&);

// The nearest plan that the recording could fill. A finished ZEQ4 workout goes back to the plan that it was
// made from, though she has moved it or given it another title. Otherwise the only ride and the only plan of
// a day and sport meet, however far apart they are, unless the ride is only a small part of the plan.
OpenedDocument<PKWorkoutDocument> openPlanFor(const PKAthleteDocument&, const DoneWorkout&);

// By what a plan is known again, in a file or in a library:

// Whether a workout was planned for that minute. Its file keeps the name of its first start, whenever she has
// done it since. One that she made herself may have got its day later, so an open plan's own start counts,
// too.
bool wasPlannedFor(const PKDateTime& minute, std::string_view path, const PKDateTime& startOfOpenPlan);
// Whether all planned numbers stand in the other. The online service may have rounded those of either.
bool hasNumbersOf(const PKWorkoutTotals& plan, const PKWorkoutTotals& other);
std::string textsOf(const PKWorkoutDocument&); // its description and its notes
