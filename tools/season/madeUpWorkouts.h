#pragma once

#include <vector>

class PKWorkoutDocument;

// One lap of a made-up workout. An effort of 1 is the athlete's threshold.
struct MadeUpLap {
    unsigned seconds;
    double effort;
};
using MadeUpLaps = std::vector<MadeUpLap>;

// These give a workout its sport, its laps and the samples of an athlete who does as the laps say. The same
// seed makes the same samples.

// Power, heart rate, cadence, speed, elevation, temperature and a track, every second
void makeUpRide(PKWorkoutDocument&, const MadeUpLaps&, double thresholdWatts, unsigned seed);
// The same without power, but with ground contact and bounce
void makeUpRun(PKWorkoutDocument&, const MadeUpLaps&, double thresholdMinutesPerKilometre, unsigned seed);
// A row for each length of a pool of 25 m, and one for the rest after each lap
void makeUpSwim(PKWorkoutDocument&, const MadeUpLaps&, double thresholdMinutesPer100Metres, unsigned seed);
// Heart rate alone
void makeUpStrengthSession(PKWorkoutDocument&, const MadeUpLaps&, unsigned seed);
