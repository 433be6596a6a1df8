/*
 * Applies an operator to two vectors element by element, or to a single vector, and returns a new
 * one. Pairing settles how long the result is and whether the two lengths go together; combine and
 * combineTexts then run a small rule over the numbers or the texts. Longer numeric operands are
 * read block by block under a lock, and each element is made finite or missing before it is
 * stored. Arithmetic operators afterwards work out the value before the first element from the
 * operands' own previous values.
 */
#include "core/samples/vectorOperations.h"

#include "core/app/PKApp.h"
#include "core/samples/PKVectorReader.h"
#include "core/samples/wideLoops.h"
#include "core/text/text.h"

#include <algorithm>

namespace {

// How many elements a pair of operands makes; a single one goes with every element of the other side.
struct Pairing {
    // Lengths 1 and 5 match and make 5; 3 and 5 also make 5, but do not match; an empty operand
    // makes 0 whatever the other side holds. The count alone does not tell whether elements can be
    // paired.
    Pairing(const PKVector& a, const PKVector& b)
        : count(a.isEmpty() || b.isEmpty() ? 0 : std::max(a.count(), b.count()))
        , matches(a.count() == b.count() || a.count() == 1 || b.count() == 1)
    {
    }
    uint32_t count;
    bool matches;
};

// An operand of a pair, block by block.
class Operand {
public:
    // Here count is the length of the result, not of this operand. A single element is copied into
    // the array once, so that block can hand out the same pointer for each stretch.
    Operand(const PKVector& vector, uint32_t count)
        : _reader(vector)
        , _repeats(vector.count() == 1 && count > 1)
    {
        if (_repeats)
            std::fill_n(_repeated, std::min(count, PKVectorReader::blockSize), _reader[0]);
    }
    // For a repeated element the position does not matter, as the filled part of the array holds
    // one value throughout. The number must not exceed the block size.
    const double* block(uint32_t first, uint32_t number)
    {
        return _repeats ? _repeated : _reader.block(first, number);
    }
    // Null sends combineFirst to block instead. A repeated element is held only as doubles, so it
    // takes that way.
    const int32_t* wholeNumbers(uint32_t first, uint32_t number) const
    {
        return _repeats ? nullptr : _reader.wholeNumbers(first, number);
    }

private:
    PKVectorReader _reader;
    bool _repeats;
    double _repeated[PKVectorReader::blockSize];
};

// The values must be finite or missing already, as combineBlock leaves them.
PKVector fromFinite(std::vector<double> values)
{
    return PKVector(std::make_unique<PKVectorStorageX>(std::move(values)));
}

// The rule takes doubles, and an int32_t converts to one exactly, so both kinds of input give the
// same results. A rule may yield infinity or NaN; that is caught here, so rules need not test for
// it.
template <class Number, class Rule>
PK_WIDE_LOOPS void combineBlock(const Number* x, const Number* y, uint32_t number, double* out, Rule rule)
{
    for (uint32_t i = 0; i < number; ++i)
        out[i] = finiteOrMissing(rule(x[i], y[i]));
}

// Combines the first count elements by the rule, which gives missing where there is no answer.
template <class Rule> PKVector combineFirst(uint32_t count, const PKVector& a, const PKVector& b, Rule rule)
{
    if (count == 1)
        return PKVector::makeFilled(1, rule(a.valueAt(0), b.valueAt(0)));
    std::vector<double> result(count);
    // Made before the operands, so that it is released only after both readers are gone; the loop
    // works on pointers that they give.
    const PKVectorLock lock(a, b);
    Operand left(a, count);
    Operand right(b, count);
    for (uint32_t first = 0; first < count; first += PKVectorReader::blockSize) {
        const uint32_t number = std::min(PKVectorReader::blockSize, count - first);
        double* out = result.data() + first;
        // Most pairs are whole numbers: watts, heart rates and cadences without a gap.
        const int32_t* x = left.wholeNumbers(first, number);
        // Both sides must offer whole numbers. Otherwise this stretch alone is read as doubles,
        // and the next one is tried afresh.
        const int32_t* y = x ? right.wholeNumbers(first, number) : nullptr;
        if (y)
            combineBlock(x, y, number, out, rule);
        else
            combineBlock(left.block(first, number), right.block(first, number), number, out, rule);
    }
    return fromFinite(std::move(result));
}

// An empty operand gives an empty result. Lengths of 3 and 5, or a text on either side, give
// missing elements in the longer length.
template <class Rule> PKVector combine(const PKVector& a, const PKVector& b, Rule rule)
{
    const Pairing pairing(a, b);
    if (!pairing.count)
        return {};
    if (!pairing.matches || a.isText() || b.isText())
        return PKVector::makeFilled(pairing.count, missingValue);
    return combineFirst(pairing.count, a, b, rule);
}

// Unmatched lengths give a value of the caller's choice, repeated for the longer length. Callers
// test areTexts first, so neither side is empty here.
template <class Rule>
PKVector combineTexts(const PKVector& a, const PKVector& b, double mismatched, Rule rule)
{
    const Pairing pairing(a, b);
    if (!pairing.matches)
        return PKVector::makeFilled(pairing.count, mismatched);
    std::vector<double> result(pairing.count);
    const PKVectorLock lock(a, b);
    const PKTextReader left(a);
    const PKTextReader right(b);
    for (uint32_t i = 0; i < pairing.count; ++i)
        result[i] = rule(left[i], right[i]);
    return PKVector(std::move(result));
}

bool areTexts(const PKVector& a, const PKVector& b)
{
    return !a.isEmpty() && !b.isEmpty() && a.isText() && b.isText();
}

// Makes a rule give missing unless both numbers are there.
template <class Rule> auto whenPresent(Rule rule)
{
    return [rule](double x, double y) {
        // The rule runs even on missing operands and its result is dropped afterwards, so it must
        // bear any number and have no side effects. The single | tests both sides without a jump,
        // which suits the loop in combineBlock.
        const double result = rule(x, y);
        return isMissingValue(x) | isMissingValue(y) ? missingValue : result;
    };
}

// Compares numbers by their rule, and texts by the sign of their comparison.
template <class Rule, class TextRule>
PKVector compare(const PKVector& a, const PKVector& b, Rule rule, TextRule textRule)
{
    if (areTexts(a, b))
        return combineTexts(a, b, missingValue,
            [&](const std::string& x, const std::string& y) { return textRule(compareNoCase(x, y)); });
    return combine(a, b, whenPresent([rule](double x, double y) { return double(rule(x, y)); }));
}

// The value before the first element follows the elements' own rule.
template <class Rule> PKVector withPrevious(PKVector result, double x, double y, Rule rule)
{
    // An empty result has no first element, so nothing is set. The wrapping makes the value
    // missing when either previous value is.
    if (!result.isEmpty())
        result.setPreviousValue(finiteOrMissing(whenPresent(rule)(x, y)));
    return result;
}

// With lengths such as 1 and 5 the result keeps the previous value it was made with.
template <class Rule>
PKVector withPairedPrevious(PKVector result, const PKVector& a, const PKVector& b, Rule rule)
{
    return a.count() == b.count()
        ? withPrevious(std::move(result), a.previousValue(), b.previousValue(), rule)
        : std::move(result);
}

// For operators by which a single element pairs with the other side's previous value, too.
template <class Rule>
PKVector withRepeatedPrevious(PKVector result, const PKVector& a, const PKVector& b, Rule rule)
{
    if (!Pairing(a, b).matches)
        return result;
    // Take 10, 20 with 5 before them, plus a single 3: the 3 stands in for its own previous value,
    // so 8 comes before 13, 23. Where both sides are single, each gives the value stored before
    // it.
    const auto previousOf = [](const PKVector& vector, const PKVector& other) {
        return vector.count() == 1 && other.count() > 1 ? vector.valueAt(0) : vector.previousValue();
    };
    return withPrevious(std::move(result), previousOf(a, b), previousOf(b, a), rule);
}

// What rounds to 0 is false.
bool isTrue(double value)
{
    // 0.5 and -0.5 reach 1 and are true; 0.4 reaches 0.9 and is false. The missing value would
    // pass as true, so callers must deal with it first, as whenPresent and transform do.
    return std::fabs(value) + 0.5 >= 1;
}

bool isNearlyZero(double value)
{
    // DBL_MIN is the smallest normal double, so only 0 and the subnormal numbers below it pass.
    return std::fabs(value) < DBL_MIN;
}

} // namespace

// A missing number on either side gives missing, even beside a 0. Among texts only the empty one
// is false, so blanks count as true.
PKVector vectorAnd(const PKVector& a, const PKVector& b)
{
    if (areTexts(a, b))
        return combineTexts(a, b, missingValue,
            [](const std::string& x, const std::string& y) { return !x.empty() && !y.empty(); });
    return combine(a, b, whenPresent([](double x, double y) { return double(isTrue(x) & isTrue(y)); }));
}

PKVector vectorOr(const PKVector& a, const PKVector& b)
{
    if (areTexts(a, b))
        return combineTexts(a, b, missingValue,
            [](const std::string& x, const std::string& y) { return !x.empty() || !y.empty(); });
    // One true side settles the answer, so whenPresent would be wrong here: 1 or missing gives 1,
    // while 0 or missing stays missing. Numbers are not rounded as in vectorAnd: 0.3 or 0 gives 1.
    return combine(a, b, [](double x, double y) {
        const bool missingX = isMissingValue(x);
        const bool missingY = isMissingValue(y);
        const bool either = (!missingX & !isNearlyZero(x)) | (!missingY & !isNearlyZero(y));
        return either ? 1 : missingX | missingY ? missingValue : 0;
    });
}

PKVector vectorEqual(const PKVector& a, const PKVector& b)
{
    return compare(
        a, b, [](double x, double y) { return nearlyEqual(x, y); }, [](int order) { return order == 0; });
}

PKVector vectorNotEqual(const PKVector& a, const PKVector& b)
{
    return compare(
        a, b, [](double x, double y) { return !nearlyEqual(x, y); }, [](int order) { return order != 0; });
}

// Nearly equal numbers are left out, so that a pair which vectorEqual accepts is neither less nor
// greater.
PKVector vectorLess(const PKVector& a, const PKVector& b)
{
    return compare(
        a, b, [](double x, double y) { return (x < y) & !nearlyEqual(x, y); },
        [](int order) { return order < 0; });
}

PKVector vectorLessOrEqual(const PKVector& a, const PKVector& b)
{
    return compare(
        a, b, [](double x, double y) { return (x < y) | nearlyEqual(x, y); },
        [](int order) { return order <= 0; });
}

PKVector vectorGreater(const PKVector& a, const PKVector& b)
{
    return compare(
        a, b, [](double x, double y) { return (x > y) & !nearlyEqual(x, y); },
        [](int order) { return order > 0; });
}

PKVector vectorGreaterOrEqual(const PKVector& a, const PKVector& b)
{
    auto result = compare(
        a, b, [](double x, double y) { return (x > y) | nearlyEqual(x, y); },
        [](int order) { return order >= 0; });
    return withPairedPrevious(std::move(result), a, b, [](double x, double y) { return double(x > y); });
}

PKVector vectorAdd(const PKVector& a, const PKVector& b)
{
    if (areTexts(a, b)) {
        const Pairing pairing(a, b);
        std::vector<std::string> joined(pairing.count);
        const PKVectorLock lock(a, b);
        const PKTextReader left(a);
        const PKTextReader right(b);
        // Unmatched lengths end the loop at once and leave as many empty texts as the longer side
        // has elements.
        for (uint32_t i = 0; i < pairing.count && pairing.matches; ++i)
            joined[i] = left[i] + right[i];
        return PKVector(std::move(joined));
    }
    const auto add = [](double x, double y) { return x + y; };
    return withRepeatedPrevious(combine(a, b, whenPresent(add)), a, b, add);
}

PKVector vectorSubtract(const PKVector& a, const PKVector& b)
{
    const auto subtract = [](double x, double y) { return x - y; };
    const Pairing pairing(a, b);
    // Past this test both operands are numeric, differ in length and have at least two elements
    // each, so combineFirst repeats neither of them.
    if (!pairing.count || pairing.matches || a.isText() || b.isText())
        return withRepeatedPrevious(combine(a, b, whenPresent(subtract)), a, b, subtract);
    // Series of different lengths are subtracted as far as both go.
    auto result = combineFirst(std::min(a.count(), b.count()), a, b, whenPresent(subtract));
    // Of 4 and 6 elements, 4 differences are worked out, and the result then takes the length 6.
    result.resize(pairing.count);
    return withPrevious(std::move(result), a.previousValue(), b.previousValue(), subtract);
}

PKVector vectorMultiply(const PKVector& a, const PKVector& b)
{
    const auto multiply = [](double x, double y) { return x * y; };
    return withRepeatedPrevious(combine(a, b, whenPresent(multiply)), a, b, multiply);
}

PKVector vectorDivide(const PKVector& a, const PKVector& b)
{
    // A subnormal divisor is treated like 0, since dividing by it could overflow.
    const auto divide = [](double x, double y) { return isNearlyZero(y) ? missingValue : x / y; };
    // Only equal lengths pair their previous values, so a series divided by a single number gets
    // none from here, unlike in vectorMultiply.
    return withPairedPrevious(combine(a, b, whenPresent(divide)), a, b, divide);
}

PKVector vectorPower(const PKVector& a, const PKVector& b)
{
    // Numbers of unmatched lengths give an empty vector, where combine would give missing
    // elements. Texts still go on to combine.
    if (!a.isText() && !b.isText() && !Pairing(a, b).matches)
        return {};
    const auto power = [](double x, double y) { return std::pow(x, y); };
    // 1 to any power is 1, even a missing one.
    auto result = combine(a, b, [&](double x, double y) {
        // A missing base gives missing whatever the exponent, and so does 3 to a missing power.
        return !isMissingValue(x) && !isMissingValue(y) ? power(x, y) : nearlyEqual(x, 1) ? 1 : missingValue;
    });
    return withPairedPrevious(std::move(result), a, b, power);
}

PKVector vectorLog(const PKVector& value, const PKVector& base)
{
    // By change of base, 8 to base 2 is log 8 / log 2 = 3. Base 0 needs its own test: its
    // logarithm is minus infinity, and dividing by that would give a plausible 0. Base 1 divides
    // by 0, and combineBlock turns the outcome into missing.
    const auto logarithm
        = [](double x, double y) { return y == 0 ? missingValue : std::log(x) / std::log(y); };
    return withPairedPrevious(combine(value, base, whenPresent(logarithm)), value, base, logarithm);
}

PKVector vectorHas(const PKVector& text, const PKVector& part)
{
    // Numbers or an empty operand give an empty vector. Texts of unmatched lengths count as not
    // found and give 0 instead of missing.
    if (!areTexts(text, part))
        return {};
    return combineTexts(text, part, 0,
        [](const std::string& x, const std::string& y) { return PKApp::current()->findNoCase(x, y) >= 0; });
}

namespace {

// Missing elements bypass the rule, because the missing value is itself a number: negated, it
// would no longer be recognised. The value before the first element goes through the same rule.
template <class Rule> PKVector transform(const PKVector& vector, Rule rule)
{
    const auto whenThere = [rule](double x) { return isMissingValue(x) ? missingValue : rule(x); };
    std::vector<double> result;
    if (vector.count() == 1) {
        result = { whenThere(vector.valueAt(0)) };
    } else {
        result.reserve(vector.count());
        forEachBlock(vector, [&](const double* block, uint32_t number) {
            // Blocks come in order, and each is written where the result ended before it grew.
            const size_t first = result.size();
            result.resize(first + number);
            std::transform(block, block + number, result.data() + first, whenThere);
        });
    }
    return PKVector(std::move(result), whenThere(vector.previousValue()));
}

} // namespace

PKVector vectorNegate(const PKVector& vector)
{
    return transform(vector, std::negate<double>());
}

PKVector vectorNot(const PKVector& vector)
{
    if (!vector.isText()) {
        auto result = transform(vector, [](double value) { return double(!isTrue(value)); });
        // Replaces what transform set: before the first element, only an exact 0 turns into 1.
        if (const double previous = vector.previousValue(); !isMissingValue(previous))
            result.setPreviousValue(previous == 0);
        return result;
    }
    std::vector<double> result;
    // The mark for a missing text is tested first, so it stays missing; empty and blank texts give
    // 1, others 0.
    for (const auto& text : vector.texts())
        result.push_back(text == "--" ? missingValue : text.empty() || PKApp::current()->isBlank(text));
    return PKVector(std::move(result));
}
