#pragma once

#include <string>

class PKAthleteDocument;

// The paths of three workouts of the last week that look good in a picture.
struct MadeUpSeason {
    std::string ride;
    std::string run;
    std::string swim;
};

// Gives an athlete her thresholds and so many days of a triathlete's training, the last of them today: three
// weeks that grow and an easy one with tests, over and over. Whichever day today is, the workouts are the
// same, and a shorter season is the end of a longer one. Returns when she is up to date.
//
// Previews, tests, the gallery and benchmarks all show this season. A test that needs less takes a week or
// two.
MadeUpSeason makeUpSeason(PKAthleteDocument&, unsigned days = 120);

// The same for a cyclist who rides one to five hours on five days of six, and runs or swims on the sixth.
// 3,000 rides are ten years, and take a minute to make. Her thresholds are set once, so that a change reaches
// all of them.
void makeUpCyclistsYears(PKAthleteDocument&, unsigned rides);
