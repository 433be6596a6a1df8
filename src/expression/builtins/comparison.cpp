#include "core/samples/vectorOperations.h"
#include "expression/PKExpressionParser.h"

#include <algorithm>
#include <unordered_set>

namespace {
// Truth values, without units.
PKExpressionValue compareSeries(PKExpressionParser& parser, const PKDataFrame& left, const PKDataFrame& right,
    PKVector (*compare)(const PKVector&, const PKVector&))
{
    auto result = parser.combineSeries(left, right, compare);
    if (result)
        result->addVector("unitsy", unitsVector(UnitsKey::none));
    return result;
}
} // namespace

PKExpressionValue PKExpressionParser::equalTo(const PKDataFrame& left, const PKDataFrame& right)
{
    return compareSeries(*this, left, right, vectorEqual);
}

PKExpressionValue PKExpressionParser::notEqualTo(const PKDataFrame& left, const PKDataFrame& right)
{
    return compareSeries(*this, left, right, vectorNotEqual);
}

PKExpressionValue PKExpressionParser::lessThan(const PKDataFrame& left, const PKDataFrame& right)
{
    return compareSeries(*this, left, right, vectorLess);
}

PKExpressionValue PKExpressionParser::lessOrEqual(const PKDataFrame& left, const PKDataFrame& right)
{
    return compareSeries(*this, left, right, vectorLessOrEqual);
}

PKExpressionValue PKExpressionParser::greaterThan(const PKDataFrame& left, const PKDataFrame& right)
{
    return compareSeries(*this, left, right, vectorGreater);
}

PKExpressionValue PKExpressionParser::greaterOrEqual(const PKDataFrame& left, const PKDataFrame& right)
{
    return compareSeries(*this, left, right, vectorGreaterOrEqual);
}

PKExpressionValue PKExpressionParser::logicaland(const PKDataFrame& left, const PKDataFrame& right)
{
    return compareSeries(*this, left, right, vectorAnd);
}

PKExpressionValue PKExpressionParser::logicalor(const PKDataFrame& left, const PKDataFrame& right)
{
    return compareSeries(*this, left, right, vectorOr);
}

namespace {
// 1 for every element that the list holds: exact numbers, exact texts.
std::vector<double> memberships(const PKVector& values, const PKVector& list)
{
    if (values.isText() != list.isText())
        return std::vector<double>(values.count(), missingValue);
    std::vector<double> found;
    found.reserve(values.count());
    if (values.isText()) {
        const auto texts = list.texts();
        const std::unordered_set<std::string_view> known(texts.begin(), texts.end());
        for (const std::string& text : values.texts())
            found.push_back(known.contains(text));
    } else {
        auto known = list.values();
        std::ranges::sort(known);
        for (double value : values.values())
            found.push_back(std::ranges::binary_search(known, value));
    }
    return found;
}
} // namespace

PKExpressionValue PKExpressionParser::isIn(const PKDataFrame& values, const PKDataFrame& list)
{
    const PKVector* y = values.findVector("y");
    const PKVector* listY = list.findVector("y");
    if (!y || !listY)
        return nullptr;
    const PKVector* x = values.findVector("x");
    const bool carriesX = x && x->count() == y->count() && (_unitsOnly || !x->isEmpty());

    Value result = makeValue(_unitsOnly ? PKVector() : PKVector(memberships(*y, *listY)));
    if (carriesX) {
        result->addVector("x", _unitsOnly ? PKVector() : *x);
        if (const PKVector* unitsx = values.findVector("unitsx"))
            result->addVector("unitsx", *unitsx);
    }
    return result;
}
