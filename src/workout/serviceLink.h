#pragma once

#include <vector>

class PKWorkoutNote;
struct PKWorkoutFields;

// Afterwards the workout is one that the online service has never seen.
void unlinkFromService(PKWorkoutFields&, std::vector<PKWorkoutNote>&);
// What the workout knew of another record says nothing of this one, and is forgotten.
void linkToRecord(PKWorkoutFields&, std::vector<PKWorkoutNote>&, int workoutId, int athleteId);
