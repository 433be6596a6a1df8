#pragma once

#include <vector>

class PKWorkoutNote;
struct PKWorkoutFields;

// Makes the workout one that the online service has never seen.
void unlinkFromService(PKWorkoutFields&, std::vector<PKWorkoutNote>&);
// Links the workout to a record of the service, and forgets what it knew of another.
void linkToRecord(PKWorkoutFields&, std::vector<PKWorkoutNote>&, int workoutId, int athleteId);
