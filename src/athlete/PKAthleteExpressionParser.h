#pragma once

#include "expression/PKExpressionParser.h"

// Expressions over an athlete's workouts, along the calendar. A call that names a sampled channel is
// evaluated workout by workout, through a cache of its own text, and the results are combined.
class PKAthleteExpressionParser : public PKExpressionParser {
public:
    explicit PKAthleteExpressionParser(PKThread* = nullptr);
    std::unique_ptr<PKExpressionParser> clone() const override;
    Value mergeDataFrames(const PKDataFrame& left, const PKDataFrame& right) override;

protected:
    Value evaluateStatements() override;
    Value evaluateSymbol(std::string_view name) override;
    Value evaluateFunctionCall(std::vector<std::string>& argumentTexts) override;
    Value evaluateBuiltinFunction(std::string_view name, std::span<const Value> arguments) override;

private:
    Value evaluateSampledCall(std::string_view source, std::string_view function);
    Value evaluateRollingPowerDuration(
        std::string_view function, std::string_view curveSource, const PKDataFrame& window);

    std::string _sampledName; // the channel that an enclosing call must bring down to one value a workout
};
