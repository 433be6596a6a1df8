#pragma once

#include "workout/document/PKWorkoutDocument.h"

// A workout as its device recorded it: its owner may have cut and mended the samples since.
class Recording {
public:
    explicit Recording(const PKWorkoutDocument&);

    // The measured values of a channel, without the rows that each program writes in its own way for pauses.
    // Those of the latitude stand for whole places, with the longitude.
    PKVector values(std::string_view channel) const;
    bool isMeasured() const; // by any sensor that tells workouts apart

    // The heart rates that the watch recorded during a pool swim, whose rows are its lengths and have none.
    PKVector heartRatesBesideLengths() const;

    PKDateTime start() const { return _workout.startDateTime(); }
    PKDateTime recordedStart() const; // before its owner corrected it
    bool isRun() const;
    bool wasPlan() const { return _original.isPlan(); } // as its own file has it, or without one
    double length() const { return (_hasOriginal ? _original : _workout).recordedLength(); }

private:
    const PKWorkoutDocument& _workout;
    PKWorkoutDocument _original;
    bool _hasOriginal = false;
};

// Whether both are of the same ride, whichever programs wrote them. Empty where they have no sensor in
// common, as the samples then tell nothing.
std::optional<bool> haveSameSamples(const Recording&, const Recording&);

// Whether a power meter took part: without one, some programs write zeros.
bool hasPower(const Recording&);

// Whether only the second of two recordings of one ride has the power that was measured. One that agrees with
// the other to the second is a copy into which a service has written the power that it guessed. A run's power
// does not count, as its stress comes from the pace.
bool lacksPowerOf(const Recording&, const Recording&);
