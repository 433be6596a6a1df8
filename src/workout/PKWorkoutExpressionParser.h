#pragma once

#include "expression/PKExpressionParser.h"

class PKWorkoutDocument;

// Expressions over one workout, along its elapsed time.
class PKWorkoutExpressionParser : public PKExpressionParser {
public:
    explicit PKWorkoutExpressionParser(PKThread* = nullptr);
    std::unique_ptr<PKExpressionParser> clone() const override;
    // The start and end that were set, else where the range lies in the workout.
    PKDateTime rangeStartDateTime() const override;
    PKDateTime rangeEndDateTime() const override;
    // Joins recordings with different steps at the times of the finer one.
    Value mergeDataFrames(const PKDataFrame& left, const PKDataFrame& right) override;

protected:
    Value evaluateStatements() override;
    Value evaluateSymbol(std::string_view name) override;
    Value evaluateBuiltinFunction(std::string_view name, std::span<const Value> arguments) override;

private:
    // These answer null, without an error, when the name is none of theirs (workoutSymbols.cpp).
    Value workoutSymbol(const PKWorkoutDocument&, std::string_view name);
    Value rangeMetric(const PKWorkoutDocument&, std::string_view name);
    Value channel(const PKWorkoutDocument&, std::string_view name);
    Value athleteValue(const PKWorkoutDocument&, std::string_view name);
    Value attribute(const PKWorkoutDocument&, std::string_view name);

    std::shared_ptr<const PKRangeItemBase> currentRange(const PKWorkoutDocument&) const;
    // The current range with its metrics up to date.
    std::shared_ptr<const PKRangeItemBase> measuredRange(const PKWorkoutDocument&) const;
    Value hasTag(const PKWorkoutDocument&, const PKDataFrame& tag);
    Value averageOfPeak(const PKWorkoutDocument&, const PKDataFrame& series);
};

// Called at start-up: expressions of athletes and levels evaluate workouts, too.
void registerWorkoutExpressions();
