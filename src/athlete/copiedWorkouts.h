#pragma once

#include <string>
#include <vector>

class PKAthleteDocument;

// Tells the user of the copies among these workouts, all in one message. A cloud that keeps the folders of
// two computers alike leaves a copy, "Ann_Smith_2018_04_27_10_30 (conflicted copy).zeq4", when both changed a
// workout. Nobody knows which is wanted, so both stay listed. On any thread.
void tellOfCopiedWorkouts(const PKAthleteDocument&, const std::vector<std::string>& relativePaths);
