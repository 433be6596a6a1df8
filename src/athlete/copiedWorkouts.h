#pragma once

#include <string>
#include <vector>

class PKAthleteDocument;

// Where a cloud keeps the folders of two computers alike, a workout that both have changed gets a copy beside
// it: "Ann_Smith_2018_04_27_10_30 (conflicted copy).zeq4". Nobody knows which of them is wanted, so both stay
// listed, and the user hears of the copies among these workouts, all in one message. On any thread.
void tellOfCopiedWorkouts(const PKAthleteDocument&, const std::vector<std::string>& relativePaths);
