#pragma once

#include "expression/PKExpressionParser.h"

class PKAthleteDocument;
class PKWorkoutCacheItem;
class PKWorkouts;

// Expressions over an athlete's workouts, along the calendar. What she keeps of each workout is a series by
// date. Samples are not kept: the innermost call that brings them down to fewer values is evaluated workout
// by workout, through a cache of its own text, and the answers are combined.
class PKAthleteExpressionParser : public PKExpressionParser {
public:
    explicit PKAthleteExpressionParser(PKThread* = nullptr);
    std::unique_ptr<PKExpressionParser> clone() const override;
    PKDateTime rangeStartDateTime() const override;
    PKDateTime rangeEndDateTime() const override;
    // Joins by date: settings hold from their day on, loads for a whole day.
    Value mergeDataFrames(const PKDataFrame& left, const PKDataFrame& right) override;

protected:
    Value evaluateStatements() override;
    Value evaluateSymbol(std::string_view name) override;
    Value evaluateFunctionCall(std::vector<std::string>& argumentTexts) override;
    Value evaluateBuiltinFunction(std::string_view name, std::span<const Value> arguments) override;
    Value assign(std::string_view name, const PKDataFrame& value, const std::string& source) override;
    std::string assignmentsForDates(const std::string& expression) const override;

private:
    using Workouts = std::vector<std::shared_ptr<const PKWorkoutCacheItem>>;
    struct Place;

    // Of the range and the selected sports, by start.
    Workouts selectedWorkouts(const PKWorkouts&, const PKRangeItemBase*) const;
    std::string linkTo(const PKWorkoutCacheItem&) const;
    double firstDayOfRange() const;
    Value groupByPeriod(std::string_view function, const PKDataFrame& series, std::string_view period);

    bool needsWholeHistory(const Variable&) const;
    Value overWholeHistory(const Variable&);

    // These answer null, without an error, when the name is none of theirs (athleteSymbols.cpp).
    Value athleteSymbol(const PKAthleteDocument&, std::string_view name, std::string_view sportGroup);
    Value workoutSeries(std::string_view name, std::string_view sportGroup);
    Value settingOverTime(const PKAthleteDocument&, std::string_view name);
    bool isSampled(const PKAthleteDocument&, std::string_view name) const;
    bool isSteps(const PKDataFrame&) const;

    // Calls over samples (sampledCalls.cpp)
    Value evaluateSampledCall(const Call&, const PKDataFrame& units);
    Value averageOfAllSamples(const Call&, const PKDataFrame& units);
    enum class Curves { Refused, OfEachWorkout };
    std::string withVariables(const std::string& source, Curves = Curves::Refused) const;
    std::string replacementOf(const Variable&, Curves) const;
    bool holdsForWorkoutsAlone(const Variable&) const;
    Value evaluateRollingPowerDuration(std::string_view function, std::string_view curveSource,
        const PKDataFrame& powers, const PKDataFrame& window, const PKDataFrame& units);

    PKAthleteDocument* _athlete = nullptr; // of this evaluation
    std::string _sampledName; // the samples that an enclosing call must bring down
    std::vector<PKVector> _stepDates; // the x of settings over time, by which their values are known
};

// Called at start-up: workouts and training levels evaluate expressions over athletes, too.
void registerAthleteExpressions();
