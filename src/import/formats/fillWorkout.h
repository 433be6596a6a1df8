#pragma once

#include "core/samples/PKDataFrame.h"
#include "core/units/conversions.h"

#include <map>
#include <memory>
#include <set>
#include <vector>

class PKWorkoutDocument;
struct PKWorkoutTotals;

// What readers of different formats put into a workout in the same way.

inline constexpr double longestWorkout = 2147483; // what the time channel can hold: nearly 25 days
inline constexpr double longestPause = 21600; // readers of the service's formats shorten longer ones to it

inline constexpr std::string_view severalWorkoutsError
    = "The file holds several workouts. Export each into a file of its own.";

// A number from outside: what is not finite, or larger than any measurement, counts as absent.
double outsideNumber(double);
double outsideNumber(std::string_view text);

// False for what devices write without a reading, and for speeds and powers that nobody reaches.
bool isMeasured(std::string_view channel, double stored);

// Three decimals, as times are kept.
inline double roundToThousandths(double value)
{
    return roundToDecimals(Exponent(-3), value);
}

// Turns what a device counts into the distance since the start. It never falls, though a device may take a
// few metres back, or begin anew while it records. What was counted before the start is left out, as in the
// run of a triathlon: the first distance is then too far for the time since the start.
class DistanceCounter {
public:
    double last() const { return _last; }
    double next(double metres, double time = missingValue); // the last one where the distance is missing

private:
    double _last = 0;
    double _shift = 0; // from the device's count to the distance
    bool _hasRead0 = false; // since the last distance above 0
};

// What tells the pauses of a recording.
struct PauseRule {
    double longestStep = 0; // between two samples; a longer one is a pause
    double stepBeside = 0; // how long the sample beside a pause lasts
    // A longer step, up to this one, is no pause where she moved on meanwhile: a phone slept, and the ridden
    // time counts it.
    double longestSleep = 0;
};

// Fills in missing distances, evenly between those that a device has counted: some apps write each heart rate
// in a sample without a distance, and she would seem to stop there. In pauses the distance stays. 5 s without
// any value are a pause, too, as some apps end one with an empty sample.
void fillMetres(const std::vector<double>& times, const std::vector<bool>& hasValues,
    std::vector<double>& metres, const PauseRule&);

// Counts the steps between samples by their length. Few devices write samples while they are paused, so a
// step too long for the others is a pause.
class SampleSteps {
public:
    static constexpr double limit = 300; // a longer one is a pause, whatever the file says

    void add(double seconds); // only steps forward count
    size_t count() const { return _count; }
    // The step that makes up more than this share of so many steps; missing when none does.
    double dominant(double share, size_t ofSteps) const;
    // Tells which steps are pauses. Without a common step the ridden time decides alone; where that is 0, as
    // the file does not say it, steps up to the accepted one are no pauses.
    PauseRule pauseRule(double commonStep, double riddenTime, double accepted) const;

private:
    double usual() const; // what three quarters of the steps do not exceed
    double longestRidden(double riddenTime) const;

    std::map<Milliseconds, size_t> _counts;
    size_t _count = 0;
};

// Adds a file's recording, which takes the place of its totals. Only the total distance stays where the
// samples tell none; it is 0 when the file does not say it.
void addRecording(PKWorkoutDocument&, std::unique_ptr<PKDataFrame>, double totalDistance = 0);

// Sets the totals unless the workout has samples already. In a file of several sports, the totals of one must
// not hide what was measured in the others.
void setTotalsWithoutSamples(PKWorkoutDocument&, const PKWorkoutTotals&);

inline constexpr size_t mostLaps = 5000; // more are no laps, and a workout looks through all its ranges

// Adds a lap, and cuts what of it lies beyond the end of the samples.
void addLap(PKWorkoutDocument&, std::string_view name, double start, double length, double samplesEnd);

// The sports of a file's sessions. Where they are mixed, as in a triathlon, the workout is of none of them:
// its ride would count as the fastest swim ever.
class SessionSports {
public:
    void add(std::string_view sport);
    bool areMixed() const { return _groups.size() > 1; }

private:
    std::set<std::string, std::less<>> _groups;
};
