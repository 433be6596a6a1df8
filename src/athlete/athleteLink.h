#pragma once

struct PKAthleteFields;

// "Do not sync": afterwards nobody at the online service is this athlete.
void unlinkAthlete(PKAthleteFields&);
