#pragma once

class PKAthleteDocument;
class PKWorkoutDocument;
struct PKAthleteFields;

// Forgets who the athlete is at the online service, as "Do not sync" asks.
void unlinkAthlete(PKAthleteFields&);

// Makes the workout new to the service. The link stays while its record is still to be deleted there, so that
// the next sync learns the outcome.
void unlinkWorkout(PKWorkoutDocument&, const PKAthleteDocument&);
