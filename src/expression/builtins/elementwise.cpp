/*
 * Supplies the mathematical functions that work on one number at a time, and the table that offers
 * them in expressions. Simple ones are plain functions from double to double, which a table row
 * passes to P::elementwise as a template argument. Functions with a second argument or with units
 * of their own are methods on top of mapNumbers, transformSeries or combineSeries. Where the code
 * itself finds no sensible answer, as at a pole or for the root of a negative number, it returns
 * the missing value.
 */
#include "core/samples/vectorOperations.h"
#include "expression/builtins.h"

#include <numbers>

namespace {
constexpr double pi = std::numbers::pi;

// Takes the function as a template argument, so that reciprocal<sine> is itself a plain function
// that a table row can name.
template <double (*function)(double)> double reciprocal(double value)
{
    const double divisor = function(value);
    // In doubles the sine of pi is about 1.2e-16, not 0. Without the threshold csc(pi) would come
    // out near 8e15 instead of missing.
    return std::fabs(divisor) < 1e-14 ? missingValue : 1 / divisor;
}

// The standard functions are overloaded, and a row of the table names a single one.
double sine(double value)
{
    return std::sin(value);
}
double cosine(double value)
{
    return std::cos(value);
}
// Missing at a pole: the double nearest to it has a tangent, the angle none.
double tangent(double value)
{
    // Counts half turns from the first pole, so a whole number marks a pole: pi / 2 gives 0 and 3
    // pi / 2 gives 1, while pi / 4 gives -0.25 and has a tangent.
    const double halfTurns = value / pi - 0.5;
    return nearlyEqual(halfTurns, std::trunc(halfTurns)) ? missingValue : std::tan(value);
}
double arcSine(double value)
{
    return std::asin(value);
}
double arcCosine(double value)
{
    return std::acos(value);
}
double arcTangent(double value)
{
    return std::atan(value);
}
double hyperbolicSine(double value)
{
    return std::sinh(value);
}
double hyperbolicCosine(double value)
{
    return std::cosh(value);
}
double hyperbolicTangent(double value)
{
    return std::tanh(value);
}
double areaSine(double value)
{
    return std::asinh(value);
}
double areaCosine(double value)
{
    return std::acosh(value);
}
double areaTangent(double value)
{
    return std::atanh(value);
}
double degreesToRadians(double value)
{
    return value * pi / 180;
}
double radiansToDegrees(double value)
{
    return value * 180 / pi;
}
// A right angle has 100 gradians, so 90 / 0.9 = 100. gradiansToDegrees must use the same factor to
// undo this.
double degreesToGradians(double value)
{
    return value / 0.9;
}
double gradiansToDegrees(double value)
{
    return value * 0.9;
}

double absolute(double value)
{
    return std::fabs(value);
}
double roundedUp(double value)
{
    return std::ceil(value);
}
double roundedDown(double value)
{
    return std::floor(value);
}
// Keeps the sign: -2.75 gives -0.75. Together with whole, which gives -2, it adds up to the value
// again.
double fraction(double value)
{
    return value - std::trunc(value);
}
// Cuts towards zero, so -2.75 becomes -2, where roundedDown gives -3.
double whole(double value)
{
    return std::trunc(value);
}
double rounded(double value)
{
    // Exponent 0 stands for ones. This goes through the same helper as the form with two
    // arguments, so round(x) and round(x, 0) treat halves alike.
    return roundToDecimals(Exponent(0), value);
}
double signOf(double value)
{
    // The comparisons count as 1 or 0: for -250 this is 0 - 1 = -1, and for 0 it is 0 - 0 = 0.
    return (value > 0) - (value < 0);
}
double squareRoot(double value)
{
    // std::sqrt would return NaN for a negative number; the test makes the outcome an explicit
    // missing value.
    return value < 0 ? missingValue : std::sqrt(value);
}
} // namespace

PKExpressionValue PKExpressionParser::abs(const PKDataFrame& series)
{
    // After an earlier failure no value is computed, so the null reaches the caller.
    return hasFailed() ? nullptr : mapNumbers(series, absolute);
}

PKExpressionValue PKExpressionParser::round(const PKDataFrame& series, const PKDataFrame& precision)
{
    const double number = singleNumber(precision);
    // A missing precision becomes 8, which lies just outside the permitted range, so the one test
    // below refuses it as well. A units-only pass skips the test, since the precision may have no
    // value then.
    const int power = isMissingValue(number) ? 8 : roundToInt(number);
    if (!_unitsOnly && (power < -7 || power > 7))
        return fail("Places must be between -7 and 7.");
    // The number is a power of ten, not a count of decimals: for 1234.5678, -2 gives 1234.57 and 2
    // gives 1200.
    return transformSeries(series, [power](const PKVector& y) {
        auto values = y.values();
        for (double& value : values)
            if (!isMissingValue(value))
                value = roundToDecimals(Exponent(power), value);
        // The value before the first row is rounded like the rest, so that a step from it to the
        // first element does not mix two precisions.
        const double previous = y.previousValue();
        return PKVector(std::move(values),
            isMissingValue(previous) ? previous : roundToDecimals(Exponent(power), previous));
    });
}

PKExpressionValue PKExpressionParser::sign(const PKDataFrame& series)
{
    Value result = mapNumbers(series, signOf);
    // The sign of a distance is no distance, so the units of the argument must not stay on the
    // result.
    if (result)
        replaceVector(*result, "unitsy", unitsVector(UnitsKey::none));
    return result;
}

PKExpressionValue PKExpressionParser::sqrt(const PKDataFrame& series)
{
    Value result = mapNumbers(series, squareRoot);
    if (!result)
        return nullptr;
    // The root of a quantity is not measured in the units of that quantity, so the result has
    // none.
    replaceVector(*result, "unitsy", unitsVector(UnitsKey::none));
    // A root keeps an x without units, too.
    if (const PKVector* x = series.findVector("x"))
        result->addVector("x", _unitsOnly ? PKVector() : *x);
    if (const PKVector* unitsx = series.findVector("unitsx"))
        result->addVector("unitsx", *unitsx);
    return result;
}

PKExpressionValue PKExpressionParser::atan2(const PKDataFrame& ordinate, const PKDataFrame& abscissa)
{
    const PKVector* y = ordinate.findVector("y");
    if (!_unitsOnly && y && !y->isNumeric())
        return fail("Expected numbers.");
    Value result = combineSeries(ordinate, abscissa, [](const PKVector& a, const PKVector& b) {
        // Both signs are used to find the quadrant: for 1 and -1 the angle is 3 pi / 4, whereas
        // the arc tangent of the quotient -1 would give -pi / 4.
        const auto angle = [](double opposite, double adjacent) {
            return isMissingValue(opposite) || isMissingValue(adjacent) ? missingValue
                                                                        : std::atan2(opposite, adjacent);
        };
        auto values = a.values();
        const auto others = b.values();
        // The ordinate sets the length of the result. Where the abscissa has no element, the angle
        // is missing.
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = angle(values[i], i < others.size() ? others[i] : missingValue);
        // The angle before the first row follows the same rule, and is missing as soon as one of
        // the two previous values is.
        return PKVector(std::move(values), angle(a.previousValue(), b.previousValue()));
    });
    if (!result || hasFailed())
        return nullptr;
    result->deleteVector("link");
    const std::string units = unitsText(ordinate);
    // Units survive only if both sides name the same ones. Two sides without units are treated
    // like two different ones and give none.
    result->addVector(
        "unitsy", unitsVector(!units.empty() && units == unitsText(abscissa) ? units : UnitsKey::none));
    return result;
}

PKExpressionValue PKExpressionParser::log(const PKDataFrame& series, const PKDataFrame& base)
{
    Value result = combineSeries(series, base, [](const PKVector& value, const PKVector& ofBase) {
        // A text on either side gives as many missing values as there are elements, so the result
        // still lines up with its rows.
        return value.isNumeric() && ofBase.isNumeric() ? vectorLog(value, ofBase)
                                                       : PKVector::makeFilled(value.count(), missingValue);
    });
    if (result)
        result->addVector("unitsy", unitsVector(UnitsKey::none));
    return result;
}

PKExpressionValue PKExpressionParser::ln(const PKDataFrame& series)
{
    // The base is a single number in a frame of its own. Natural and decimal logarithms thereby
    // share the treatment of texts, missing values and units in log.
    return log(series, PKDataFrame(2.718281828459045));
}

PKExpressionValue PKExpressionParser::log10(const PKDataFrame& series)
{
    return log(series, PKDataFrame(10));
}

namespace {
using P = PKExpressionParser;
// "round" appears twice, with one and with two arguments. The units stated in a row must agree
// with what its method sets: "sign" and "sqrt" say none, and both methods replace the "unitsy"
// vector accordingly. Whoever changes one side must change the other.
constexpr Builtin elementwiseTable[] = {
    { "abs", one(&P::abs), argumentUnits, "Distance from zero", "abs(-3)" },
    { "ceil", one(&P::elementwise<roundedUp>), argumentUnits, "The next whole number upwards", "ceil(2.1)" },
    { "floor", one(&P::elementwise<roundedDown>), argumentUnits, "The next whole number downwards",
        "floor(2.9)" },
    { "frac", one(&P::elementwise<fraction>), argumentUnits, "The part after the decimal point",
        "frac(2.75)" },
    { "trunc", one(&P::elementwise<whole>), argumentUnits, "The number without its decimal places",
        "trunc(-2.75)" },
    { "round", one(&P::elementwise<rounded>), argumentUnits, "The nearest whole number", "round(2.5)" },
    { "round", two(&P::round), argumentUnits, "The nearest multiple of a power of ten: -1 tenths, 2 hundreds",
        "round(1234.5678, -2)" },
    { "sign", one(&P::sign), UnitsKey::none, "-1, 0 or 1", "sign(-250)" },
    { "sqrt", one(&P::sqrt), UnitsKey::none, "Square root", "sqrt(16)" },
    { "sin", one(&P::elementwise<sine>), argumentUnits, "Sine of an angle in radians", "sin(pi / 6)" },
    { "cos", one(&P::elementwise<cosine>), argumentUnits, "Cosine of an angle in radians", "cos(pi / 3)" },
    { "tan", one(&P::elementwise<tangent>), argumentUnits, "Tangent of an angle in radians", "tan(pi / 4)" },
    { "csc", one(&P::elementwise<reciprocal<sine>>), argumentUnits, "1 / sine", "csc(pi / 6)" },
    { "sec", one(&P::elementwise<reciprocal<cosine>>), argumentUnits, "1 / cosine", "sec(pi / 3)" },
    { "cot", one(&P::elementwise<reciprocal<tangent>>), argumentUnits, "1 / tangent", "cot(pi / 4)" },
    { "asin", one(&P::elementwise<arcSine>), argumentUnits, "Angle in radians of a sine", "asin(0.5)" },
    { "acos", one(&P::elementwise<arcCosine>), argumentUnits, "Angle in radians of a cosine", "acos(0.5)" },
    { "atan", one(&P::elementwise<arcTangent>), argumentUnits, "Angle in radians of a tangent", "atan(1)" },
    { "atan2", two(&P::atan2), derivedUnits, "Angle in radians of a point, given as y and x",
        "atan2(1, -1)" },
    { "sinh", one(&P::elementwise<hyperbolicSine>), argumentUnits, "Hyperbolic sine", "sinh(1)" },
    { "cosh", one(&P::elementwise<hyperbolicCosine>), argumentUnits, "Hyperbolic cosine", "cosh(1)" },
    { "tanh", one(&P::elementwise<hyperbolicTangent>), argumentUnits, "Hyperbolic tangent", "tanh(1)" },
    { "asinh", one(&P::elementwise<areaSine>), argumentUnits, "Inverse of sinh", "asinh(1)" },
    { "acosh", one(&P::elementwise<areaCosine>), argumentUnits, "Inverse of cosh", "acosh(2)" },
    { "atanh", one(&P::elementwise<areaTangent>), argumentUnits, "Inverse of tanh", "atanh(0.5)" },
    { "deg2rad", one(&P::elementwise<degreesToRadians>), argumentUnits, "Degrees to radians",
        "deg2rad(180)" },
    { "rad2deg", one(&P::elementwise<radiansToDegrees>), argumentUnits, "Radians to degrees", "rad2deg(pi)" },
    { "deg2grad", one(&P::elementwise<degreesToGradians>), argumentUnits, "Degrees to gradians",
        "deg2grad(90)" },
    { "grad2deg", one(&P::elementwise<gradiansToDegrees>), argumentUnits, "Gradians to degrees",
        "grad2deg(100)" },
    { "log", two(&P::log), UnitsKey::none, "Logarithm to a base", "log(8, 2)" },
    { "ln", one(&P::ln), UnitsKey::none, "Natural logarithm", "ln(e)" },
    { "log10", one(&P::log10), UnitsKey::none, "Logarithm to the base 10", "log10(100)" },
    { "li", two(&P::li), argumentUnits, "The value at each position of x, on straight lines between samples",
        "li(power, {60, 90.5})" },
};
} // namespace
// A const object at namespace scope is visible to other sources only if an extern declaration
// comes before it, so the name and type here must match that declaration.
constinit const std::span<const Builtin> elementwiseBuiltins = elementwiseTable;
