/*
 * Computes an exponentially weighted daily load in a single pass that advances through days and
 * workouts together.
 */
#include "metrics/trainingLoad.h"

#include "core/text/numbers.h"

#include <algorithm>

// A higher stress score does not count: it is a mistake of the recording.
static constexpr double largestStress = 5000;

std::vector<double> dailyTrainingLoad(std::span<const double> workoutDays, std::span<const double> stress,
    uint32_t firstDay, uint32_t dayCount, double constant)
{
    std::vector<double> loads(dayCount, 0.0);
    // In 64 bits, so that the sum cannot wrap around.
    const int64_t end = int64_t(firstDay) + dayCount;
    const size_t count = std::min(workoutDays.size(), stress.size());
    const double share = 1 / constant;
    double load = 0;
    size_t next = 0;
    auto skipUndated = [&] {
        while (next < count && isMissingValue(workoutDays[next]))
            ++next;
    };
    skipUndated();
    if (next == count)
        return loads;
    // No day before the calendar can hold a workout.
    for (int64_t day = std::max(floorToInt(workoutDays[next]), 0); day < end; ++day) {
        double sum = 0;
        // Adds up the workouts of one day; those dated before day 0 fall into the first day.
        for (; next < count && floorToInt(workoutDays[next]) <= day; ++next, skipUndated()) {
            if (stress[next] >= 0 && stress[next] <= largestStress)
                sum += stress[next];
        }
        // With a constant of 42, a stress of 84 lifts the load from 0 to 2; a day of rest then
        // lowers it to about 1.95.
        load += (sum - load) * share;
        if (day >= firstDay)
            loads[size_t(day - firstDay)] = load;
    }
    return loads;
}
