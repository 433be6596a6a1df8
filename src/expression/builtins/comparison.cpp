/*
 * Compares series, joins truth values and tests membership in a list, with results that carry no
 * units of the operands. The six comparisons pass through compareSeries, which brings a time and a
 * pace to the same scale, and then through judgeSeries; the logical operators enter at judgeSeries
 * directly. isIn takes its own path and builds a lookup from the list before it walks the values.
 * Its loops stop early on a request to quit and leave partial data behind, which isIn then
 * discards.
 */
#include "core/samples/vectorOperations.h"
#include "expression/PKExpressionParser.h"
#include "expression/TreeArena.h"
#include "expression/unlessQuitting.h"

#include <algorithm>
#include <set>

namespace {
using Judge = PKVector (*)(const PKVector&, const PKVector&);

// Truth values, without units.
PKExpressionValue judgeSeries(
    PKExpressionParser& parser, const PKDataFrame& left, const PKDataFrame& right, Judge judge)
{
    auto result = parser.combineSeries(left, right, judge);
    // A combination that yielded nothing is handed on as null, so callers see the failure
    // unchanged.
    if (result)
        result->addVector("unitsy", unitsVector(UnitsKey::none));
    return result;
}

// A pace counts minutes, but a written time seconds: "pace < 0:05:30" asks for less than five and a half.
PKExpressionValue compareSeries(
    PKExpressionParser& parser, const PKDataFrame& left, const PKDataFrame& right, Judge compare)
{
    const auto isTimeForPace = [](const PKDataFrame& time, const PKDataFrame& pace) {
        return unitsText(time) == UnitsKey::hhmmss && unitsText(pace).starts_with("PACE");
    };
    const bool isTimeOnLeft = isTimeForPace(left, right);
    // The prefix test accepts every units key that begins with "PACE". All other pairs are
    // compared as they stand.
    if (!isTimeOnLeft && !isTimeForPace(right, left))
        return judgeSeries(parser, left, right, compare);
    // 0:05:30 arrives as 330 seconds, and 330 / 60 = 5.5 can be held against a pace in minutes.
    const auto minutes = parser.divide(isTimeOnLeft ? left : right, *makeNumber(60));
    if (!minutes)
        return nullptr;
    // The converted operand stays on its own side, because "less" and "greater" depend on the
    // order.
    return isTimeOnLeft ? judgeSeries(parser, *minutes, right, compare)
                        : judgeSeries(parser, left, *minutes, compare);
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

// Needs no conversion of times: the operands are taken as truth values, not measured against each
// other.
PKExpressionValue PKExpressionParser::logicaland(const PKDataFrame& left, const PKDataFrame& right)
{
    return judgeSeries(*this, left, right, vectorAnd);
}

PKExpressionValue PKExpressionParser::logicalor(const PKDataFrame& left, const PKDataFrame& right)
{
    return judgeSeries(*this, left, right, vectorOr);
}

namespace {
// Sorts in runs, which are then merged, so that a request to quit is heard between them.
void sortUnlessQuitting(const PKExpressionParser& parser, std::vector<double>& values)
{
    // 65536 elements, the most that are sorted between two looks at shouldQuit.
    constexpr size_t run = 1 << 16;
    // Clamps to the end, so the last run may be short and a merge may find its second half empty.
    const auto at = [&](size_t index) { return values.begin() + ptrdiff_t(std::min(index, values.size())); };
    for (size_t first = 0; first < values.size() && !parser.shouldQuit(); first += run)
        std::sort(at(first), at(first + run));
    // Each round doubles the length of the sorted runs. For 150000 values the first round merges
    // the first two runs and leaves the short third alone; the second round joins it to them.
    // After a request to quit the order is incomplete, so the values must not be searched for a
    // result that is kept.
    for (size_t length = run; length < values.size(); length *= 2)
        for (size_t first = 0; first < values.size() && !parser.shouldQuit(); first += 2 * length)
            std::inplace_merge(at(first), at(first + length), at(first + 2 * length));
}

// 1 for every element that the list holds: exact numbers, exact texts.
std::vector<double> memberships(
    const PKExpressionParser& parser, const PKVector& values, const PKVector& list)
{
    // Between texts and numbers the question has no answer, so every element is missing instead of
    // 0.
    if (values.isText() != list.isText())
        return std::vector<double>(values.count(), missingValue);
    std::vector<double> found;
    found.reserve(values.count());
    if (values.isText()) {
        const auto texts = textsUnlessQuitting(parser, list);
        // The set holds views into `texts`, not copies, so `texts` must stay alive and unchanged
        // as long as the set is searched.
        const TreeArena<std::pmr::set<std::string_view>> known;
        for (size_t i = 0; i < texts.size() && !parser.shouldQuit(); ++i)
            known->insert(texts[i]);
        const auto wanted = textsUnlessQuitting(parser, values);
        for (size_t i = 0; i < wanted.size() && !parser.shouldQuit(); ++i)
            found.push_back(known->contains(wanted[i]));
    } else {
        // A local copy is sorted, so the list keeps its order. The binary search below requires
        // the sorting; it spares a walk through the whole list for each value.
        auto known = valuesUnlessQuitting(parser, list);
        sortUnlessQuitting(parser, known);
        const auto wanted = valuesUnlessQuitting(parser, values);
        for (size_t i = 0; i < wanted.size() && !parser.shouldQuit(); ++i)
            found.push_back(std::ranges::binary_search(known, wanted[i]));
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
    // An x of another length would not line up with the results. In a units-only pass an empty x
    // is normal and is kept, so that the pass announces the channel.
    const bool carriesX = x && x->count() == y->count() && (_unitsOnly || !x->isEmpty());

    Value result = makeValue(_unitsOnly ? PKVector() : PKVector(memberships(*this, *y, *listY)));
    // Must follow the call above: after a request to quit, the memberships may be fewer than the
    // values.
    if (shouldQuit())
        return nullptr;
    if (carriesX) {
        result->addVector("x", _unitsOnly ? PKVector() : *x);
        if (const PKVector* unitsx = values.findVector("unitsx"))
            result->addVector("unitsx", *unitsx);
    }
    return result;
}
