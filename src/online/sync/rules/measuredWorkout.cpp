/*
 * Works out a workout's totals and its stress from its entire range. The range is a copy, shared
 * with the returned stress function, so it outlives this call and changes to it leave the workout
 * alone.
 */
#include "online/sync/rules/measuredWorkout.h"

MeasuredWorkout measureWorkout(const PKWorkoutDocument& workout)
{
    MeasuredWorkout measured;
    const auto entire = workout.entireRange();
    if (!entire)
        return measured;
    const auto range = std::make_shared<PKWorkoutRangeItem>(*entire);
    measured.hasRange = true;
    measured.hasSamples = !isMissingValue(range->end()) && !nearlyEqual(range->length(), 0);
    if (measured.hasSamples && isMissingValue(range->metricValue(Metric::duration)))
        range->updateMetrics(workout);
    // Read before the typed distance is set below, so these totals keep the measured one.
    measured.totals.duration = range->metricValue(Metric::duration);
    measured.totals.distance = range->metricValue(Metric::distance);
    measured.totals.work = range->metricValue(Metric::work);
    if (const double typed = workout.completedTotals().distance; !isMissingValue(typed))
        range->setMetricValue(Metric::distance, typed); // the stress is that of the typed distance
    // The athlete's values are captured now; later changes to them do not alter the stress.
    measured.stress = [range, values = workout.currentAthleteValues()](std::string_view sport) {
        return rangeTrainingStressScore(*range, sport, values.thresholdPower, values.thresholdPace,
            values.thresholdSwimPace, missingValue);
    };
    return measured;
}
