/*
 * Fits the general expression parser to a single workout. It turns the range's seconds into dates,
 * brings two recordings to common times before the base class merges them, and tries its own
 * "hastag" and "avg" before the base's functions. While only units are wanted, series are not
 * resampled and neither tags nor metrics are read. registerWorkoutExpressions installs the factory
 * through which other code gets such a parser.
 */
#include "workout/PKWorkoutExpressionParser.h"

#include "core/documents/PKRangeItemBase.h"
#include "core/text/text.h"
#include "workout/computedRanges.h"
#include "workout/document/PKWorkoutDocument.h"

namespace {
using Value = PKExpressionValue;

constexpr double secondsPerDay = 24 * 60 * 60;

// The times of a recorded series; null when the value is none.
const PKVector* recordedTimes(const PKDataFrame& series)
{
    // atTimes uses x and y without checking them, so whatever passes here must have both, with as
    // many times as values.
    const PKVector* x = series.findVector("x");
    const PKVector* y = series.findVector("y");
    const bool isRecording = x && y && !y->isEmpty() && y->isNumeric() && x->count() == y->count()
        && unitsText(series, "unitsx") == UnitsKey::hhmmss;
    return isRecording ? x : nullptr;
}

// The series at other times. A sample stands for the time since the one before it.
PKDataFrame atTimes(const PKDataFrame& series, const PKVector& times)
{
    const PKVector& x = *series.findVector("x");
    const std::vector<double> ends = x.values();
    const std::vector<double> values = series.findVector("y")->values();
    double begin = x.previousValue();
    // With no time known before the first sample, its step is taken to be as long as the next:
    // ends of 10 and 15 give a begin of 5. A lone sample has no step to copy, so it yields no
    // value even at its own time.
    if (isMissingValue(begin))
        begin = ends.size() > 1 ? 2 * ends[0] - ends[1] : ends[0];

    constexpr double tolerance = 1e-7;
    std::vector<double> result;
    size_t row = 0;
    for (double time : times.values()) {
        // The row never goes back, so the times must ascend. With ends at 5 and 10 and a begin of
        // 0, the times 1 to 5 take the first value and 6 to 10 the second. Time 0 and times after
        // 10 get a missing value. The tolerance keeps a time that is a rounding error past 5 in
        // the first sample.
        while (row < ends.size() && ends[row] < time - tolerance)
            ++row;
        const bool isRecorded = row < ends.size() && !isMissingValue(time) && (row > 0 || time > begin);
        result.push_back(isRecorded ? values[row] : missingValue);
    }
    // The copy keeps the rest of the frame, such as its units; only x and y are built anew.
    PKDataFrame moved = series;
    for (std::string_view name : { "x", "y", "x'", "link" })
        moved.deleteVector(name);
    moved.addVector("x", times);
    moved.addVector("y", PKVector(std::move(result)));
    return moved;
}
} // namespace

PKWorkoutExpressionParser::PKWorkoutExpressionParser(PKThread* thread)
    : PKExpressionParser(Channel::elapsedtime, thread)
{
}

std::unique_ptr<PKExpressionParser> PKWorkoutExpressionParser::clone() const
{
    return std::make_unique<PKWorkoutExpressionParser>(thread());
}

void registerWorkoutExpressions()
{
    expressionHooks().makeWorkoutParser
        = [](PKThread* thread) { return std::make_unique<PKWorkoutExpressionParser>(thread); };
}

static PKDateTime momentInWorkout(const PKWorkoutDocumentBase* workout, double seconds)
{
    if (!workout)
        return {};
    // Date-times count in days: 5400 seconds add 0.0625. A missing time gives the workout's start.
    return isMissingValue(seconds) ? workout->startDateTime()
                                   : workout->startDateTime() + seconds / secondsPerDay;
}

PKDateTime PKWorkoutExpressionParser::rangeStartDateTime() const
{
    if (_rangeStart.isSet())
        return _rangeStart;
    return momentInWorkout(workoutDocument(), _rangeItem ? _rangeItem->start() : 0);
}

PKDateTime PKWorkoutExpressionParser::rangeEndDateTime() const
{
    if (_rangeEnd.isSet())
        return _rangeEnd;
    const auto* workout = workoutDocument();
    // This keeps the whole-workout range alive while the plain pointer below refers to it.
    const auto whole = workout && !_rangeItem ? workout->findRange(RangeId::all) : nullptr;
    const PKRangeItemBase* range = _rangeItem ? _rangeItem : whole.get();
    // Without a range, or when its start or length is missing, the end falls back to the workout's
    // start.
    const bool hasEnd = range && !isMissingValue(range->start()) && !isMissingValue(range->length());
    return momentInWorkout(workout, hasEnd ? range->start() + range->length() : 0);
}

Value PKWorkoutExpressionParser::mergeDataFrames(const PKDataFrame& left, const PKDataFrame& right)
{
    const PKVector* timesLeft = _unitsOnly ? nullptr : recordedTimes(left);
    const PKVector* timesRight = _unitsOnly ? nullptr : recordedTimes(right);
    if (!timesLeft || !timesRight || timesLeft->equals(*timesRight))
        return PKExpressionParser::mergeDataFrames(left, right);
    // The recording with more samples counts as the finer, and the left one wins a tie. Of 3600
    // and 720 samples, the 720 are spread over the 3600 times, so no sample of the finer one is
    // lost.
    if (timesLeft->count() >= timesRight->count())
        return PKExpressionParser::mergeDataFrames(left, atTimes(right, *timesLeft));
    return PKExpressionParser::mergeDataFrames(atTimes(left, *timesRight), right);
}

Value PKWorkoutExpressionParser::evaluateBuiltinFunction(
    std::string_view name, std::span<const Value> arguments)
{
    const auto* workout = dynamic_cast<PKWorkoutDocument*>(_document);
    if (workout && arguments.size() == 1 && equalsIgnoreCase(name, "hastag"))
        return hasTag(*workout, *arguments[0]);
    // Null means that the series is not the peak's own, and the base class then averages it. So
    // averageOfPeak must not report an error in that case.
    if (workout && arguments.size() == 1 && equalsIgnoreCase(name, "avg"))
        if (Value mean = averageOfPeak(*workout, *arguments[0]))
            return mean;
    return PKExpressionParser::evaluateBuiltinFunction(name, arguments);
}

// The average of a peak in its own channel, null for other series: the mean by which the peak was found, as
// the list of ranges shows it. Pauses count as 0 in that mean, so the samples alone would give more.
Value PKWorkoutExpressionParser::averageOfPeak(const PKWorkoutDocument& workout, const PKDataFrame& series)
{
    const std::string_view name
        = _rangeItem && !_unitsOnly ? channelOfPeak(_rangeItem->name()) : std::string_view();
    const Value own = name.empty() ? nullptr : channel(workout, name);
    const PKVector* samples = own ? own->findVector("y") : nullptr;
    const PKVector* y = series.findVector("y");
    // Compares the storage, not the numbers: a series with storage of its own, or another slice of
    // the channel, gets the plain average even if its values are equal.
    const bool isOwn = samples && y && y->sharesStorageWith(*samples) && y->offset() == samples->offset()
        && y->count() == samples->count();
    if (!isOwn)
        return nullptr;
    const double mean = measuredRange(workout)->metricValue(std::string(name) + ":avg");
    Value average = displayValue(name, PKVector::makeFilled(1, mean));
    // The mean takes over the units of the argument, so that it can stand in for the average of
    // those samples.
    replaceVector(*average, "unitsy", unitsVector(unitsText(series)));
    return average;
}

Value PKWorkoutExpressionParser::hasTag(const PKWorkoutDocument& workout, const PKDataFrame& tag)
{
    if (_unitsOnly)
        return makeValue();
    const auto text = singleText(tag);
    if (!text)
        return fail("Must specify a tag name.");
    // An empty tag name counts as present in every workout.
    return makeNumber(text->empty() || workout.tags().contains(*text));
}
