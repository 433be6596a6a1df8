/*
 * Builds and reads the frames that stand for values. The makers all end in makeValue, so their
 * frames have a y and a unitsy of one element, while the readers answer empty or missing when a
 * channel does not hold exactly one element of the right kind.
 */
#include "expression/values.h"

std::string unitsText(const PKDataFrame& value, std::string_view channel)
{
    const PKVector* units = value.findVector(channel);
    return units && units->count() == 1 ? units->textAt(0) : std::string();
}

PKVector unitsVector(std::string_view key)
{
    return PKVector::makeFilledText(1, key);
}

void replaceVector(PKDataFrame& value, std::string_view name, PKVector vector)
{
    // Deleting first leaves one vector under the name.
    value.deleteVector(name);
    value.addVector(name, std::move(vector));
}

double singleNumber(const PKDataFrame& value)
{
    const PKVector* y = value.findVector("y");
    // A stored missing value and a failed test look the same to the caller.
    return y && y->count() == 1 && y->isNumeric() ? y->valueAt(0) : missingValue;
}

std::optional<std::string> singleText(const PKDataFrame& value)
{
    const PKVector* y = value.findVector("y");
    if (!y || y->count() != 1 || !y->isText())
        return std::nullopt;
    return y->textAt(0);
}

PKExpressionValue makeValue(PKVector y, std::string_view unitsKey)
{
    auto value = std::make_unique<PKDataFrame>();
    value->addVector("y", std::move(y));
    value->addVector("unitsy", unitsVector(unitsKey));
    return value;
}

PKExpressionValue makeNumber(double number, std::string_view unitsKey)
{
    return makeValue(PKVector(std::vector<double> { number }), unitsKey);
}

PKExpressionValue makeText(std::string_view text)
{
    return makeValue(PKVector::makeFilledText(1, text));
}
