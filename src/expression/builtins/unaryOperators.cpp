/*
 * Applies plus, minus and logical not to a frame through one shared helper, which takes the
 * element-wise computation as a function pointer. The helper needs both y and its units, and
 * otherwise gives null.
 */
#include "core/samples/vectorOperations.h"
#include "expression/PKExpressionParser.h"

namespace {
PKExpressionValue transformOperand(
    const PKExpressionParser& parser, const PKDataFrame& operand, PKVector (*compute)(const PKVector&))
{
    const PKVector* y = operand.findVector("y");
    const PKVector* unitsy = operand.findVector("unitsy");
    if (!y || !unitsy)
        return nullptr;
    auto result = std::make_unique<PKDataFrame>();
    // A units-only pass leaves y empty, so nothing is computed.
    result->addVector("y", parser.unitsOnly() ? PKVector() : compute(*y));
    result->addVector("unitsy", *unitsy);
    parser.carryX(operand, *result);
    return result;
}
} // namespace

PKExpressionValue PKExpressionParser::unaryPlus(const PKDataFrame& operand)
{
    // Data that is not numeric becomes equally many missing values.
    return transformOperand(*this, operand,
        [](const PKVector& y) { return y.isNumeric() ? y : PKVector::makeFilled(y.count(), missingValue); });
}

PKExpressionValue PKExpressionParser::unaryMinus(const PKDataFrame& operand)
{
    return transformOperand(*this, operand, vectorNegate);
}

PKExpressionValue PKExpressionParser::logicalNot(const PKDataFrame& operand)
{
    return transformOperand(*this, operand, vectorNot);
}
