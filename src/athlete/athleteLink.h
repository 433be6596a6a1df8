#pragma once

class PKAthleteDocument;
class PKWorkoutDocument;
struct PKAthleteFields;

// "Do not sync": afterwards nobody at the online service is this athlete.
void unlinkAthlete(PKAthleteFields&);

// Afterwards the workout is new to the service, unless its record is still to be deleted there: then the next
// sync knows what has become of that.
void unlinkWorkout(PKWorkoutDocument&, const PKAthleteDocument&);
