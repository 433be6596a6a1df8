#pragma once

#include "expression/PKExpressionParser.h"

class PKWorkoutDocument;

// Expressions over one workout, along its elapsed time.
class PKWorkoutExpressionParser : public PKExpressionParser {
public:
    explicit PKWorkoutExpressionParser(PKThread* = nullptr);
    std::unique_ptr<PKExpressionParser> clone() const override;
    PKDateTime rangeStartDateTime() const override;
    PKDateTime rangeEndDateTime() const override;
    Value mergeDataFrames(const PKDataFrame& left, const PKDataFrame& right) override;

protected:
    Value evaluateSymbol(std::string_view name) override;
    Value evaluateBuiltinFunction(std::string_view name, std::span<const Value> arguments) override;

private:
    Value rangeMetric(std::string_view name);
    Value channel(std::string_view name);
    Value athleteSetting(std::string_view name);
    Value attribute(std::string_view name);
};
