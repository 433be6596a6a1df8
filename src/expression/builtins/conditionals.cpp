/*
 * Picks between two values row by row under a condition. ifThen fills in a missing else-value and
 * leaves the work to ifThenElse, which settles units and the owner of the x first, as a units-only
 * pass needs no more. A full run then lines up the condition with the then-value, fits the
 * else-value to those rows, and turns the condition into decisions from which the elements are
 * chosen. A missing condition gives a missing element, not the else-value.
 */
#include "expression/PKExpressionParser.h"

PKExpressionValue PKExpressionParser::ifThen(const PKDataFrame& condition, const PKDataFrame& thenValue)
{
    const PKVector* y = thenValue.findVector("y");
    // The else-value has the type of the then-value, since choose drops an else-value of the other
    // type. The temporary lives until ifThenElse has returned.
    return ifThenElse(condition, thenValue, *(y && y->isText() ? makeText("") : makeNumber(missingValue)));
}

namespace {
// An empty y counts as rows too, namely none; only a y with exactly one element and no filled x is
// a single value.
bool hasRows(const PKDataFrame& value)
{
    const PKVector* x = value.findVector("x");
    const PKVector* y = value.findVector("y");
    return (x && !x->isEmpty()) || (y && y->count() != 1);
}

// Missing is kept apart from Else, so that an unknown condition does not select the else-value.
enum class Decision : char { Missing, Then, Else };

std::vector<Decision> decide(const PKVector& condition)
{
    std::vector<Decision> decisions;
    decisions.reserve(condition.count());
    if (condition.isText()) {
        // A text is either missing or true, never false: even "0" selects the then-value.
        for (const std::string& text : condition.texts())
            decisions.push_back(text.empty() ? Decision::Missing : Decision::Then);
    } else {
        // Zero is tested with a tolerance, so a tiny remainder of a calculation can count as
        // false. 1 and -3 both count as true.
        for (double value : condition.values())
            decisions.push_back(isMissingValue(value) ? Decision::Missing
                    : nearlyEqual(value, 0)           ? Decision::Else
                                                      : Decision::Then);
    }
    return decisions;
}

template <class Element>
std::vector<Element> chooseElements(const std::vector<Decision>& decisions,
    const std::vector<Element>& thenElements, const std::vector<Element>& elseElements,
    const Element& missing)
{
    // Every row starts as missing, so a source may be shorter than the decisions. Then, Else,
    // Missing with then-values {1, 2, 3} and else-values {9} gives 1, missing, missing.
    std::vector<Element> chosen(decisions.size(), missing);
    for (size_t i = 0; i < decisions.size(); ++i) {
        const auto& source = decisions[i] == Decision::Then ? thenElements : elseElements;
        if (decisions[i] != Decision::Missing && i < source.size())
            chosen[i] = source[i];
    }
    return chosen;
}

// The then-value where the condition is true, the else-value where it is false.
PKVector choose(const PKVector& condition, const std::vector<Decision>& decisions, const PKVector& thenY,
    const PKVector& elseY)
{
    // The then-value sets the type of the result. An else-value of the other type is replaced by
    // an empty vector, which leaves its rows missing.
    if (thenY.isText()) {
        const auto elseTexts = elseY.isText() ? elseY.texts() : std::vector<std::string>();
        return PKVector(chooseElements(decisions, thenY.texts(), elseTexts, std::string()));
    }
    const auto elseNumbers = elseY.isText() ? std::vector<double>() : elseY.values();
    PKVector y(chooseElements(decisions, thenY.values(), elseNumbers, missingValue));
    // The value before the first row is chosen by the condition's own previous value, by the same
    // rule as the rows. If that is unknown, or the condition is a text, none is set.
    const double decisive = condition.isText() ? missingValue : condition.previousValue();
    if (!isMissingValue(decisive))
        y.setPreviousValue(nearlyEqual(decisive, 0) ? elseY.previousValue() : thenY.previousValue());
    return y;
}

// The condition and the then-value lined up, as "y1" and "y2".
PKExpressionValue alignThen(PKExpressionParser& parser, const PKDataFrame& condition,
    const PKDataFrame& thenValue, const PKDataFrame& elseValue)
{
    if (hasRows(condition) || hasRows(thenValue) || !hasRows(elseValue))
        return parser.mergeDataFrames(condition, thenValue);
    // Two single values say nothing of rows: they repeat over those of the else-value.
    const auto conditions = parser.mergeDataFrames(condition, elseValue);
    const auto thenValues = parser.mergeDataFrames(thenValue, elseValue);
    if (!conditions || !thenValues)
        return nullptr;
    // The copy keeps the x and the other channels of the else-value; only its y gives way to the
    // two repeated values.
    auto rows = std::make_unique<PKDataFrame>(elseValue);
    rows->deleteVector("y");
    rows->addVector("y1", *conditions->findVector("y1"));
    rows->addVector("y2", *thenValues->findVector("y1"));
    return rows;
}

// Where the merge has put each row, or noIndex: it keeps those whose x both sides have, in order.
template <class X> std::vector<uint32_t> keptRows(const X& x, const X& keptX)
{
    // Walks both lists once. With x {1, 2, 3, 4} and kept {2, 4} the rows are noIndex, 0, noIndex,
    // 1. It requires the kept x to be in the same order as x; otherwise the walk stays at the
    // first one it cannot find.
    std::vector<uint32_t> rows(x.size(), noIndex);
    for (uint32_t i = 0, kept = 0; i < x.size() && kept < keptX.size(); ++i)
        if (x[i] == keptX[kept])
            rows[i] = kept++;
    return rows;
}

// Undoes the loss of rows in a merge: the result has one element per entry of `rows`, and entries
// with noIndex stay missing.
PKVector rearranged(const PKVector& source, const std::vector<uint32_t>& rows)
{
    const auto pick = [&rows](const auto& elements, const auto& missing) {
        auto picked = std::vector(rows.size(), missing);
        for (size_t i = 0; i < rows.size(); ++i)
            if (rows[i] < elements.size())
                picked[i] = elements[rows[i]];
        return picked;
    };
    if (source.isText())
        return PKVector(pick(source.texts(), std::string()));
    // The previous value belongs directly before the source's first element. If that element no
    // longer comes first, the value would stand before the wrong row.
    const bool startsTogether = !rows.empty() && !rows[0];
    return PKVector(
        pick(source.values(), missingValue), startsTogether ? source.previousValue() : missingValue);
}

// The else-values at the rows of a condition and its then-values.
std::optional<PKVector> alignElse(
    PKExpressionParser& parser, const PKDataFrame& rows, const PKDataFrame& elseValue)
{
    const auto merged = parser.mergeDataFrames(rows, elseValue);
    const PKVector* y = merged ? merged->findVector("y2") : nullptr;
    if (!y)
        return std::nullopt;
    const PKVector* x = rows.findVector("x");
    const PKVector* mergedX = merged->findVector("x");
    // Equal counts mean that the merge has dropped no row, so the else-values already fit.
    // Otherwise they are spread out again, and rows without an else-value become missing instead
    // of vanishing from the result.
    if (!x || !mergedX || y->count() != mergedX->count() || x->count() == mergedX->count())
        return *y;
    return rearranged(
        *y, x->isText() ? keptRows(x->texts(), mergedX->texts()) : keptRows(x->values(), mergedX->values()));
}
} // namespace

PKExpressionValue PKExpressionParser::ifThenElse(
    const PKDataFrame& condition, const PKDataFrame& thenValue, const PKDataFrame& elseValue)
{
    const PKVector* unitsy = thenValue.findVector("unitsy");
    if (!unitsy)
        return nullptr;
    // The result has the rows of the first value that has an "x", and takes the "x" from it.
    const PKDataFrame* rowsOf = &elseValue;
    // The then-value is asked before the condition, and the else-value remains if neither has an
    // x. The y units come from the then-value in any case.
    for (const PKDataFrame* value : { &thenValue, &condition })
        if (value->findVector("x")) {
            rowsOf = value;
            break;
        }
    const PKVector* unitsx = rowsOf->findVector("unitsx");

    auto result = std::make_unique<PKDataFrame>();
    result->addVector("unitsy", *unitsy);
    if (unitsx && rowsOf->findVector("x"))
        result->addVector("unitsx", *unitsx);
    if (_unitsOnly) {
        result->addEmptyVector("y");
        if (rowsOf->findVector("x"))
            result->addEmptyVector("x");
        // std::move is needed because the operand of a conditional expression is not moved
        // implicitly, and a unique_ptr cannot be copied.
        return hasFailed() ? nullptr : std::move(result);
    }

    const Value rows = alignThen(*this, condition, thenValue, elseValue);
    if (!rows)
        return nullptr;
    // Comes before alignElse, so that its merge sees the units of the x as well.
    if (unitsx)
        rows->addVector("unitsx", *unitsx);
    const auto elseY = alignElse(*this, *rows, elseValue);
    if (!elseY || hasFailed())
        return nullptr;

    const PKVector& conditionY = *rows->findVector("y1");
    const PKVector& thenY = *rows->findVector("y2");
    auto decisions = decide(conditionY);
    // A row without a then-value gets no decision, so the result is never longer than the
    // then-values.
    if (decisions.size() > thenY.count())
        decisions.resize(thenY.count());
    result->addVector("y", choose(conditionY, decisions, thenY, *elseY));
    // When the x belongs to the else-value, its own channels are offered first. A channel is taken
    // only if it has one element per decision, as it would otherwise not line up with the new y.
    const PKDataFrame* const sources[] = { rowsOf == &elseValue ? &elseValue : rows.get(), rows.get() };
    for (const PKDataFrame* source : sources)
        for (std::string_view name : { "x", "x'", "link" })
            if (const PKVector* channel = source->findVector(name);
                channel && channel->count() == decisions.size() && (name != "link" || wantsLinks()))
                result->addVector(name, *channel);
    // Keeps an empty "x" in a series without rows: a chart or "li" would miss the channel.
    if (decisions.empty() && rowsOf->findVector("x"))
        result->addEmptyVector("x");
    return result;
}
