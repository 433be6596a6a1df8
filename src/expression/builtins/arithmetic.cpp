/*
 * Computes the binary arithmetic on data frames and works out the units of the results.
 * combineSeries merges both sides into pairs of values and applies the vector operation; the
 * handler then derives unitsy from the units of its arguments, and divide also rescales the values
 * for some quotients. When _unitsOnly is set, the columns stay empty but the units are derived by
 * the same rules. A null result from combineSeries means that there was nothing to pair, and the
 * handlers pass it on.
 */
#include "core/samples/vectorOperations.h"
#include "expression/builtins.h"

namespace {
// Factors in these units leave the other side's quantity alone: watts times percent stays watts.
bool isPlain(std::string_view units)
{
    return units == UnitsKey::none || units == UnitsKey::percent || units == UnitsKey::balance;
}

bool isTime(std::string_view units)
{
    return units == UnitsKey::hhmmss || units == UnitsKey::seconds;
}

// Sums and most differences. The time between two dates counts days.
std::string unitsOfSum(const std::string& left, const std::string& right)
{
    if (left == UnitsKey::date && right == UnitsKey::date)
        return std::string(UnitsKey::days);
    // A plain number takes the other side's units: a date less 7 is a date, 10 plus watts is
    // watts. Two different real units leave none.
    if (left == right || right == UnitsKey::none)
        return left;
    return left == UnitsKey::none ? right : std::string(UnitsKey::none);
}

// A balance is written with the left leg first, but counts the right one's share. What a plain number leaves
// of it is the left one's, so as a balance it would swap the legs.
std::string unitsOfDifference(const std::string& left, const std::string& right)
{
    const bool isLeftShare = left == UnitsKey::none && right == UnitsKey::balance;
    return isLeftShare ? std::string(UnitsKey::percent) : unitsOfSum(left, right);
}

std::string unitsOfProduct(const std::string& left, const std::string& right)
{
    if (left == right || isPlain(right))
        return left;
    return isPlain(left) ? right : std::string(UnitsKey::none);
}

// A quotient often changes its quantity: watts per kilogram, a speed, a pace.
struct Quotient {
    std::string units;
    // Values are multiplied by factor and then divided by divisor. As a single factor, 1/60 would
    // have no exact double, while dividing by 60 rounds once.
    double factor = 1;
    double divisor = 1;
};

Quotient unitsOfQuotient(const std::string& left, const std::string& right, bool dividesSixty)
{
    using namespace UnitsKey;
    const auto quotient = [](std::string_view units, double factor = 1, double divisor = 1) {
        return Quotient { std::string(units), factor, divisor };
    };
    if (left == watts && right == kg)
        return quotient(wattskg);
    // A kilogram is 2.204623 pounds, so 300 W over 150 lb, which is 2 per pound, becomes 4.41
    // W/kg.
    if (left == watts && right == lb)
        return quotient(wattskg, 2.204623);
    // From per second to per hour: 10 km in 1800 s is 0.00556, and times 3600 that is 20 km/h.
    if (isTime(right) && (left == mi || left == km))
        return quotient(left == mi ? mph : kph, 3600);
    // Paces count minutes: 1500 s over 5 km is 300, and divided by 60 that is 5 min/km.
    if (isTime(left) && (right == mi || right == km))
        return quotient(right == mi ? pacemi : pacekm, 1, 60);
    // 60 / speed is a pace and 60 / pace a speed.
    if (dividesSixty && (right == mph || right == kph))
        return quotient(right == mph ? pacemi : pacekm);
    // The 60 already turns minutes into hours, so the numbers stay: 60 over 5 min/km is 12 km/h.
    if (dividesSixty && (right == pacemi || right == pacekm))
        return quotient(right == pacemi ? mph : kph);
    return isPlain(right) ? quotient(left) : quotient(none);
}

PKVector scaled(const PKVector& vector, const Quotient& quotient)
{
    auto values = vector.values();
    // Missing values are passed over, so that their marker is not multiplied into something else.
    for (double& value : values)
        if (!isMissingValue(value))
            value = value * quotient.factor / quotient.divisor;
    return PKVector(std::move(values), vector.previousValue());
}
} // namespace

PKExpressionValue PKExpressionParser::combineSeries(
    const PKDataFrame& left, const PKDataFrame& right, PKVector (*compute)(const PKVector&, const PKVector&))
{
    const PKVector* unitsx
        = left.findVector("unitsx") ? left.findVector("unitsx") : right.findVector("unitsx");
    auto result = std::make_unique<PKDataFrame>();
    if (_unitsOnly) {
        foreseeMerging(left, right);
        result->addEmptyVector("y");
        // Whether there will be an x is told from its units alone, as there is no merged frame to
        // look into.
        if (unitsx)
            result->addEmptyVector("x");
    } else {
        const Value merged = mergeDataFrames(left, right);
        const PKVector* y1 = merged ? merged->findVector("y1") : nullptr;
        const PKVector* y2 = merged ? merged->findVector("y2") : nullptr;
        if (!y1 || !y2)
            return nullptr;
        const PKVector& y = *result->addVector("y", compute(*y1, *y2));
        const PKVector* x = merged->findVector("x");
        // x goes along only with one entry for each y. An empty y still gets an empty x, without
        // which unitsx would be left out below.
        if (x && x->count() == y.count())
            result->addVector("x", *x);
        else if (x && y.isEmpty())
            result->addEmptyVector("x");
        const PKVector* link = merged->findVector("link");
        if (link && wantsLinks() && link->count() == y.count())
            result->addVector("link", *link);
    }
    if (unitsx && result->findVector("x"))
        result->addVector("unitsx", *unitsx);
    return result;
}

PKExpressionValue PKExpressionParser::add(const PKDataFrame& left, const PKDataFrame& right)
{
    Value result = combineSeries(left, right, vectorAdd);
    if (!result)
        return nullptr;
    // A text added to itself a few dozen times would not fit into any memory.
    if (const PKVector& y = *result->findVector("y"); y.isText()) {
        // The sum exists already when its bytes are counted; refusing it here stops the next
        // doubling. Ten bytes doubled 30 times would be about 10 GB.
        size_t bytes = 0;
        for (const std::string& text : y.texts())
            bytes += text.size();
        if (!allowsTexts(y.count(), double(bytes)))
            return nullptr;
    }
    result->addVector("unitsy", unitsVector(unitsOfSum(unitsText(left), unitsText(right))));
    return result;
}

PKExpressionValue PKExpressionParser::subtract(const PKDataFrame& left, const PKDataFrame& right)
{
    Value result = combineSeries(left, right, vectorSubtract);
    if (result)
        result->addVector("unitsy", unitsVector(unitsOfDifference(unitsText(left), unitsText(right))));
    return result;
}

PKExpressionValue PKExpressionParser::multiply(const PKDataFrame& left, const PKDataFrame& right)
{
    Value result = combineSeries(left, right, vectorMultiply);
    if (result)
        result->addVector("unitsy", unitsVector(unitsOfProduct(unitsText(left), unitsText(right))));
    return result;
}

PKExpressionValue PKExpressionParser::divide(const PKDataFrame& left, const PKDataFrame& right)
{
    Value result = combineSeries(left, right, vectorDivide);
    if (!result)
        return nullptr;
    const std::string leftUnits = unitsText(left);
    // Only a 60 without units asks for a pace or a speed; 50 over km/h goes by the general rule
    // and has no units.
    const bool dividesSixty = leftUnits == UnitsKey::none && singleNumber(left) == 60;
    const Quotient quotient = unitsOfQuotient(leftUnits, unitsText(right), dividesSixty);
    // Equal factor and divisor change nothing, and with _unitsOnly there are no values to scale.
    if (quotient.factor != quotient.divisor && !_unitsOnly) {
        PKVector& y = *result->findVector("y");
        y = scaled(y, quotient);
    }
    result->addVector("unitsy", unitsVector(quotient.units));
    return result;
}

PKExpressionValue PKExpressionParser::power(const PKDataFrame& base, const PKDataFrame& exponent)
{
    Value result = combineSeries(base, exponent, vectorPower);
    if (!result)
        return nullptr;
    // The fourth power of watts is what normalized power averages; its fourth root is watts again.
    const std::string units = unitsText(base);
    const double number = singleNumber(exponent);
    // Other exponents lose the units, so watts ^ 2 has none. key may point into units, which has
    // to live until unitsVector has read it.
    std::string_view key = UnitsKey::none;
    if (units == UnitsKey::watts && nearlyEqual(number, 4))
        key = UnitsKey::watts4;
    else if (units == UnitsKey::watts4 && nearlyEqual(number, 0.25))
        key = UnitsKey::watts;
    else if (nearlyEqual(number, 1))
        key = units;
    result->addVector("unitsy", unitsVector(key));
    return result;
}

namespace {
using P = PKExpressionParser;
// The two if rows differ by arity, which tells their calls apart. The order of rows here is free,
// as allBuiltins sorts them.
constexpr Builtin arithmeticTable[] = {
    { "add", two(&P::add), derivedUnits, "Sum, as the operator +", "add(power, 10)" },
    { "subtract", two(&P::subtract), derivedUnits, "Difference, as the operator -", "subtract(today, 7)" },
    { "multiply", two(&P::multiply), derivedUnits, "Product, as the operator *", "multiply(power, 0.95)" },
    { "divide", two(&P::divide), derivedUnits, "Quotient, as the operator /", "divide(power, 70 \"KG\")" },
    { "power", two(&P::power), derivedUnits, "Power, as the operator ^", "power(2, 10)" },
    { "logicaland", two(&P::logicaland), UnitsKey::none, "1 where both are true, as the operator and",
        "logicaland(power > 200, heartrate < 150)" },
    { "logicalor", two(&P::logicalor), UnitsKey::none, "1 where one of them is true, as the operator or",
        "logicalor(power > 400, heartrate > 170)" },
    { "if", two(&P::ifThen), derivedUnits, "The value where the condition is true, else nothing",
        "if(power > 0, power)" },
    { "if", three(&P::ifThenElse), derivedUnits,
        "The first value where the condition is true, else the second", "if(power > 250, 1, 0)" },
};
} // namespace
// constinit has the span filled before any dynamic initialization, so whoever reads it through the
// list in builtinTable.cpp finds the rows whichever file is initialized first.
constinit const std::span<const Builtin> arithmeticBuiltins = arithmeticTable;
