/*
 * Fits a power-duration model to a mean maximal curve and offers its parameters, its curves and a
 * comparison with fitness standards as functions of the expression language. Functions of one
 * argument mostly go through modelValue, which checks the curve, settles the units and reads one
 * number from a fresh fit. Those with a rolling window only check their arguments and give units.
 * The curve functions evaluate the model, or one of its terms, at a list of durations. Throughout,
 * units are answered before the data is fitted, so that an expression can be checked without
 * calculating it.
 */
#include "core/PKMeanMaxEntry.h"
#include "core/text.h"
#include "expression/builtins.h"
#include "expression/PKAthleteDocumentBase.h"
#include "metrics/builtinArguments.h"
#include "metrics/PKPowerDuration.h"

#include <algorithm>

namespace {
using P = PKExpressionParser;
using Value = PKExpressionValue;

// Units of a value by those of the powers it comes from.
struct UnitsOf {
    // Both are views, so the texts must outlive the object. The constants of UnitsKey do.
    std::string_view watts;
    std::string_view wattsPerKilogram;

    constexpr UnitsOf(std::string_view watts, std::string_view wattsPerKilogram)
        : watts(watts)
        , wattsPerKilogram(wattsPerKilogram)
    {
    }
    // Not explicit on purpose: a plain key such as UnitsKey::seconds can be passed wherever
    // UnitsOf is expected, and then holds for both kinds of power.
    constexpr UnitsOf(std::string_view always)
        : UnitsOf(always, always)
    {
    }
    // Anything but watts per kilogram is taken for watts, so callers check the curve with
    // isPowerCurve first.
    std::string_view operator()(std::string_view power) const
    {
        return power == UnitsKey::wattskg ? wattsPerKilogram : watts;
    }
};
constexpr UnitsOf powerUnits(UnitsKey::watts, UnitsKey::wattskg);
constexpr UnitsOf powerErrorUnits(UnitsKey::wattsError, UnitsKey::wattskgError);
// Watts over time give work in kilojoules, watts per kilogram give joules per kilogram. Only the
// first needs scaling, which modelValue does.
constexpr UnitsOf workUnits(UnitsKey::kj, UnitsKey::jkg);
constexpr UnitsOf workErrorUnits(UnitsKey::kjError, UnitsKey::jkgError);

// Reports the error itself, so callers just return null after a false. It looks neither at x nor
// at which units they are, as pdcurve also accepts a single value that names a standard.
bool hasPowers(P& parser, const PKDataFrame& curve)
{
    const PKVector* units = curve.findVector("unitsy");
    if (curve.findVector("y") && units && units->count() == 1)
        return true;
    parser.fail("Internal error; missing Y vector.");
    return false;
}

// Stays silent on a mismatch; the caller words the error, usually with refuse.
bool isPowerCurve(const PKDataFrame& curve)
{
    const std::string units = unitsText(curve);
    return unitsText(curve, "unitsx") == UnitsKey::hmsshort
        && (units == UnitsKey::watts || units == UnitsKey::wattskg);
}

// Needs both x and y, which callers must have checked. The result is empty when no model fits.
PKFittedPowerDuration modelOf(const PKDataFrame& curve)
{
    const std::vector<double> seconds = curve.findVector("x")->values();
    const std::vector<double> powers = curve.findVector("y")->values();
    PKPowerDuration measured;
    // Stops at the shorter of both vectors, and leaves gaps out of the fit instead of counting
    // them as zero power.
    for (size_t i = 0; i < seconds.size() && i < powers.size(); ++i) {
        if (!isMissingValue(powers[i]))
            measured.setMeanMaxPoint(seconds[i], powers[i]);
    }
    return fittedPowerDuration(measured.points());
}

using Parameter = double (*)(const PKPowerDuration&);
// Turns a member into a plain function at compile time, so that fields and computed values such as
// oxygenUptake can be passed to modelValue in the same way.
template <double PKPowerDuration::*member> double parameter(const PKPowerDuration& model)
{
    return model.*member;
}

// Takes the accepted units as text because some functions allow only one kind: pdprofile asks for
// "watts/kg", vo2max for "watts".
Value refuse(P& parser, std::string_view name, std::string_view accepted = "watts or watts/kg")
{
    return parser.fail("Expecting mean maximal power data in %s as argument to %s.", accepted, name);
}

// One value of the curve's model; missing when no model fits it. The name is the one that the error text
// gives, which most of these functions share.
Value modelValue(
    P& parser, const PKDataFrame& curve, std::string_view name, UnitsOf unitsOf, Parameter parameter)
{
    // A missing y has been reported by hasPowers, while a missing x gives null without an error
    // text.
    if (!hasPowers(parser, curve) || !curve.findVector("x"))
        return nullptr;
    if (!isPowerCurve(curve))
        return refuse(parser, name);
    const std::string_view units = unitsOf(unitsText(curve));
    // Must come before the athlete is asked for, since units have to be known without one.
    if (parser.unitsOnly())
        return makeValue({}, units);
    if (!parser.athleteDocument())
        return nullptr;

    const PKFittedPowerDuration model = modelOf(curve);
    double value = model ? parameter(*model) : missingValue;
    // The model holds work in joules: 20000 becomes 20 kJ. Joules per kilogram stay as they are,
    // and a missing value is not touched.
    if (!isMissingValue(value) && (units == UnitsKey::kj || units == UnitsKey::kjError))
        value /= 1000;
    return makeNumber(value, units);
}

// Over a window of days only the athlete's parser has values; here come the checks and the units.
Value rollingUnits(
    P& parser, const PKDataFrame& curve, const PKDataFrame& window, std::string_view name, UnitsOf unitsOf)
{
    // The checks run in the order y, window, x, units, so a zero window is reported even when the
    // curve has no durations.
    if (!hasPowers(parser, curve))
        return nullptr;
    if (!isNonZeroNumber(parser, window))
        return parser.fail("Rolling window must be non-zero.");
    if (!curve.findVector("x"))
        return nullptr;
    if (!isPowerCurve(curve))
        return refuse(parser, name);
    return makeValue({}, unitsOf(unitsText(curve)));
}

// Takes the reserve in joules, before modelValue could scale it. With a reserve of 20000 J and a
// threshold of 250 W this gives (33.96 + 250) / 84.5 + 0.656, about 4.02 litres.
double oxygenUptake(const PKPowerDuration& model)
{
    return (model.frc / 589 + model.ftp) / 84.5 + 0.656;
}

// How much of the sprint is left after half a minute tells fast fibres from slow ones.
double slowFibres(const PKPowerDuration& model)
{
    // The drop is measured relative to pmax, so there is no answer without one.
    if (nearlyEqual(model.pmax, 0))
        return missingValue;
    // The result is a fraction between 0 and 1. Falling from 1000 W to 600 W gives 1.393 - 0.772 =
    // 0.621; a deeper fall gives less, and the clamp holds extreme curves within bounds.
    return std::clamp(1.393 - (model.pmax - model.modelPower(30)) * 1.931 / model.pmax, 0.0, 1.0);
}

// --- Curves

using Term = double (PKPowerDuration::*)(double) const;

// Where the decline sets in the model has an edge that no athlete has.
void smoothAround(size_t edge, std::vector<double>& curve)
{
    // Counted in entries of the curve, not in seconds: each point becomes the mean of up to 21
    // neighbours.
    constexpr size_t reach = 10;
    // The means are taken from this copy. Reading from the curve itself would mix in points that
    // have already been smoothed.
    const std::vector<double> sharp = curve;
    // Subtracting first would wrap around, as indices are unsigned.
    auto first = [](size_t middle) { return middle > reach ? middle - reach : 0; };
    auto end = [&](size_t middle) { return std::min(middle + reach + 1, sharp.size()); };
    // Near the ends the window shrinks instead of reaching outside. For an edge at entry 5 the
    // points 0 to 15 are smoothed, and point 0 is the mean of the 11 entries 0 to 10.
    for (size_t i = first(edge); i < end(edge); ++i) {
        double sum = 0;
        for (size_t j = first(i); j < end(i); ++j)
            sum += sharp[j];
        // Divided by the entries really summed, so shortened windows don't pull the curve down.
        curve[i] = sum / double(end(i) - first(i));
    }
}

std::vector<double> curveOf(const PKPowerDuration& model, const std::vector<double>& seconds, Term term)
{
    std::vector<double> curve;
    // A term may overflow or divide by zero at some durations; such points become missing but keep
    // their place, so that the values stay aligned with the durations.
    for (double t : seconds)
        curve.push_back(finiteOrMissing((model.*term)(t)));
    // The first duration at or after dmax. A curve that ends earlier has no edge and stays as it
    // is.
    const auto edge = std::ranges::find_if(seconds, [&](double t) { return t >= model.dmax; });
    // Only the whole model is smoothed. The separate terms are returned exactly as calculated, so
    // around dmax their sum can differ from the whole.
    if (term == &PKPowerDuration::modelPower && edge != seconds.end())
        smoothAround(size_t(edge - seconds.begin()), curve);
    return curve;
}

// Gives x the units that isPowerCurve asks for. Values and durations must be of equal length and
// in the same order.
Value makeCurve(std::vector<double> seconds, std::vector<double> values, std::string_view units)
{
    Value curve = makeValue(PKVector(std::move(values)), units);
    curve->addVector("x", PKVector(std::move(seconds)));
    curve->addVector("unitsx", unitsVector(UnitsKey::hmsshort));
    return curve;
}

// One term of the fitted model, or the whole, at the durations of the argument.
Value modelCurve(P& parser, const PKDataFrame& argument, std::string_view name, Term term)
{
    // Does not check that x and y exist. Callers do so first, as modelOf reads both.
    if (!isPowerCurve(argument))
        return refuse(parser, name);
    const std::string units = unitsText(argument);
    if (parser.unitsOnly())
        return makeCurve({}, {}, units);
    if (!parser.athleteDocument())
        return nullptr;
    const PKFittedPowerDuration model = modelOf(argument);
    // Without a model the whole curve is empty but keeps its units, whereas a single term gives no
    // value at all.
    if (!model)
        return term == &PKPowerDuration::modelPower ? makeCurve({}, {}, units) : nullptr;
    std::vector<double> seconds = argument.findVector("x")->values();
    // Must be done before the durations are moved into the result on the next line.
    std::vector<double> values = curveOf(*model, seconds, term);
    return makeCurve(std::move(seconds), std::move(values), units);
}

// The durations of a curve over the workouts of the current range, up to the longest of them.
std::vector<double> rangeDurations(const P& parser)
{
    // Evaluated by a clone, because this parser is itself in the middle of an expression.
    const Value workouts
        = parser.clone()->evaluate("duration", parser.document(), parser.rangeItem(), parser.selection());
    const PKVector* lengths = workouts ? workouts->findVector("y") : nullptr;
    // Stays 0 when there are no workouts or none has a duration. The list is then empty, and so
    // are the curves built on it.
    double longest = 0;
    for (double seconds : lengths ? lengths->values() : std::vector<double>()) {
        if (!isMissingValue(seconds))
            longest = std::max(longest, seconds);
    }
    std::vector<double> durations;
    if (longest > 0) {
        for (const PKMeanMaxEntry& entry : buildMeanMaxDurations(longest))
            durations.push_back(entry.targetSpan);
    }
    return durations;
}

// The order is the ranking: the position plus one is the level passed to standardPowerDuration,
// and pdprofile builds its table by the same numbers.
constexpr std::string_view standards[]
    = { "untrained", "fair", "moderate", "good", "verygood", "excellent", "exceptional", "worldclass" };

// 1 to 8, by name or number; 0 for anything else.
unsigned standardOf(const PKDataFrame& value)
{
    // Text is compared by name only, without regard to case: "Good" gives 4, but the text "4"
    // gives 0.
    if (auto text = singleText(value)) {
        const auto found = std::ranges::find(standards, toLowerCase(*text));
        return found == std::end(standards) ? 0 : unsigned(found - standards) + 1;
    }
    const double number = singleNumber(value);
    // Fractions are rounded, so 3.6 means standard 4. A missing number becomes 0 and is refused
    // like any other outside the range.
    const int rounded = isMissingValue(number) ? 0 : roundToInt(number);
    return rounded >= 1 && rounded <= int(std::size(standards)) ? unsigned(rounded) : 0;
}

// Only the first letter counts, in either case. Numbers, empty text and other letters give an
// empty name, which callers must check.
std::string_view genderOf(const PKDataFrame& value)
{
    const std::string text = toLowerCase(singleText(value).value_or(std::string()));
    const char initial = text.empty() ? 0 : text[0];
    if (initial == 'm' || initial == 'b')
        return "male";
    return initial == 'w' || initial == 'g' || initial == 'f' ? "female" : "";
}

// 10 for the first standard, one more for each further one, in between and above by proportion.
double scoreAmong(const std::vector<double> (&curves)[std::size(standards)], size_t index, double power)
{
    // Below the first standard the score is proportional to the power: half of its power scores 5.
    if (power < curves[0][index])
        return 10 * power / curves[0][index];
    size_t above = 1;
    // Finds the first standard that is stronger than the power, but stops at the last one, so that
    // there are always two neighbours to measure between.
    while (above + 1 < std::size(curves) && curves[above][index] <= power)
        ++above;
    const double below = curves[above - 1][index];
    // With standards at 2, 2.5 and 3 W/kg, a power of 2.75 stops at the third: 9 + 2 + 0.25 / 0.5
    // = 11.5. Reaching the eighth standard gives 17, and stronger powers go on beyond it at the
    // slope of the last step.
    return 9 + double(above) + (power - below) / (curves[above][index] - below);
}

// A name appears twice when it can be called with one or with two arguments. The units of pdcurve
// with one argument are derived, as they follow the curve given but are watts per kilogram for a
// standard.
constexpr Builtin rows[] = {
    { "dmax", one(&P::dmax), UnitsKey::seconds, "When the threshold power begins to decline",
        "dmax(meanmax(bikepower))" },
    { "dmaxe", one(&P::dmaxe), UnitsKey::seconds, "Standard error of dmax", "dmaxe(meanmax(bikepower))" },
    { "fibertype", one(&P::fibertype), UnitsKey::percent, "Estimated part of slow-twitch muscle fibres",
        "fibertype(meanmax(bikepower))" },
    { "fibertype", two(&P::fibertype), UnitsKey::percent, "The same day by day, from the days before",
        "fibertype(meanmax(bikepower), 90)" },
    { "frc", one(&P::frc), derivedUnits,
        "Functional reserve capacity: the work that can be done above the threshold",
        "frc(meanmax(bikepower))" },
    { "frc", two(&P::frc), derivedUnits, "The same day by day, from the days before",
        "frc(meanmax(bikepower), 90)" },
    { "frccurve", one(&P::frccurve), argumentUnits,
        "The part of the power-duration curve that the reserve supplies", "frccurve(meanmax(bikepower))" },
    { "frce", one(&P::frce), derivedUnits, "Standard error of frc", "frce(meanmax(bikepower))" },
    { "ftp", one(&P::ftp), argumentUnits, "Functional threshold power of the power-duration model",
        "ftp(meanmax(bikepower))" },
    { "ftp", two(&P::ftp), argumentUnits, "The same day by day, from the days before",
        "ftp(meanmax(bikepower), 90)" },
    { "ftpcurve", one(&P::ftpcurve), argumentUnits,
        "The part of the power-duration curve that the threshold supplies", "ftpcurve(meanmax(bikepower))" },
    { "ftpe", one(&P::ftpe), derivedUnits, "Standard error of ftp", "ftpe(meanmax(bikepower))" },
    { "pdcurve", one(&P::pdcurve), derivedUnits, "The power-duration model of a mean-maximal curve",
        "pdcurve(meanmax(bikepower))" },
    { "pdcurve", two(&P::pdcurve), UnitsKey::wattskg,
        "The curve of a standard, from 1 or \"untrained\" to 8 or \"worldclass\"",
        "pdcurve(\"good\", \"female\")" },
    { "pdprofile", one(&P::pdprofile), UnitsKey::none,
        "Where the athlete stands among the standards, 10 for the first",
        "pdprofile(meanmax(bikepower / weight))" },
    { "phenotype", one(&P::phenotype), UnitsKey::phenotype,
        "All-rounder, sprinter, time trialist or pursuiter", "phenotype(meanmax(bikepower))" },
    { "pmax", one(&P::pmax), argumentUnits, "The highest power of the power-duration model",
        "pmax(meanmax(bikepower))" },
    { "pmax", two(&P::pmax), argumentUnits, "The same day by day, from the days before",
        "pmax(meanmax(bikepower), 90)" },
    { "pmaxe", one(&P::pmaxe), derivedUnits, "Standard error of pmax", "pmaxe(meanmax(bikepower))" },
    { "s", one(&P::s), UnitsKey::none, "How steeply the threshold power declines after dmax",
        "s(meanmax(bikepower))" },
    { "se", one(&P::se), UnitsKey::none, "Standard error of s", "se(meanmax(bikepower))" },
    { "sumsqr", one(&P::sumsqr), UnitsKey::none,
        "What the model leaves unexplained: the sum of the squared residuals", "sumsqr(meanmax(bikepower))" },
    { "tau1", one(&P::tau1), UnitsKey::none, "Time constant of the reserve, in seconds",
        "tau1(meanmax(bikepower))" },
    { "tau1e", one(&P::tau1e), UnitsKey::none, "Standard error of tau1", "tau1e(meanmax(bikepower))" },
    { "tau2", one(&P::tau2), UnitsKey::none, "Time constant with which the aerobic power sets in, in seconds",
        "tau2(meanmax(bikepower))" },
    { "tau2e", one(&P::tau2e), UnitsKey::none, "Standard error of tau2", "tau2e(meanmax(bikepower))" },
    { "tte", one(&P::tte), UnitsKey::hhmmss, "Time to exhaustion at the threshold power",
        "tte(meanmax(bikepower))" },
    { "tte", two(&P::tte), UnitsKey::hhmmss, "The same day by day, from the days before",
        "tte(meanmax(bikepower), 90)" },
    { "vo2max", one(&P::vo2max), UnitsKey::oxygen, "Estimated maximal oxygen uptake, in litres a minute",
        "vo2max(meanmax(bikepower))" },
    { "vo2max", two(&P::vo2max), UnitsKey::oxygen, "The same day by day, from the days before",
        "vo2max(meanmax(bikepower), 90)" },
};
} // namespace
constinit const std::span<const Builtin> powerDurationBuiltins = rows;

PKExpressionValue PKExpressionParser::pmax(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", powerUnits, parameter<&PKPowerDuration::pmax>);
}

PKExpressionValue PKExpressionParser::pmaxe(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", powerErrorUnits, parameter<&PKPowerDuration::pmaxe>);
}

// The model's joules come out as kilojoules for a curve in watts and as joules per kilogram for
// one in watts per kilogram.
PKExpressionValue PKExpressionParser::frc(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "frc", workUnits, parameter<&PKPowerDuration::frc>);
}

// The error is scaled along with the reserve, so that both can be compared directly.
PKExpressionValue PKExpressionParser::frce(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "frc", workErrorUnits, parameter<&PKPowerDuration::frce>);
}

PKExpressionValue PKExpressionParser::tau1(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "tau1", UnitsKey::none, parameter<&PKPowerDuration::tau1>);
}

PKExpressionValue PKExpressionParser::tau1e(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "tau1", UnitsKey::none, parameter<&PKPowerDuration::tau1e>);
}

PKExpressionValue PKExpressionParser::ftp(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", powerUnits, parameter<&PKPowerDuration::ftp>);
}

PKExpressionValue PKExpressionParser::ftpe(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", powerErrorUnits, parameter<&PKPowerDuration::ftpe>);
}

PKExpressionValue PKExpressionParser::tau2(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", UnitsKey::none, parameter<&PKPowerDuration::tau2>);
}

PKExpressionValue PKExpressionParser::tau2e(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", UnitsKey::none, parameter<&PKPowerDuration::tau2e>);
}

PKExpressionValue PKExpressionParser::dmax(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", UnitsKey::seconds, parameter<&PKPowerDuration::dmax>);
}

PKExpressionValue PKExpressionParser::dmaxe(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", UnitsKey::seconds, parameter<&PKPowerDuration::dmaxe>);
}

PKExpressionValue PKExpressionParser::s(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", UnitsKey::none, parameter<&PKPowerDuration::s>);
}

PKExpressionValue PKExpressionParser::se(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", UnitsKey::none, parameter<&PKPowerDuration::se>);
}

PKExpressionValue PKExpressionParser::sumsqr(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "sumsqr", UnitsKey::none, parameter<&PKPowerDuration::sumsqr>);
}

PKExpressionValue PKExpressionParser::tte(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", UnitsKey::hhmmss, parameter<&PKPowerDuration::tte>);
}

// The kind is passed on as its number, since modelValue deals in numbers only; the units tell that
// it is a phenotype. The lambda captures nothing and so converts to a plain function pointer.
PKExpressionValue PKExpressionParser::phenotype(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", UnitsKey::phenotype,
        [](const PKPowerDuration& model) { return double(unsigned(model.phenotype())); });
}

PKExpressionValue PKExpressionParser::vo2max(const PKDataFrame& curve)
{
    // Oxygen per kilogram would need other constants.
    if (hasPowers(*this, curve) && curve.findVector("x")
        && !(isPowerCurve(curve) && unitsText(curve) == UnitsKey::watts))
        return refuse(*this, "vo2max", "watts");
    // Curves without y or x get here as well, and modelValue answers them as it does for the other
    // functions.
    return modelValue(*this, curve, "vo2max", UnitsKey::oxygen, oxygenUptake);
}

// The units are percent, but the number is the fraction that slowFibres returns.
PKExpressionValue PKExpressionParser::fibertype(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "fibertype", UnitsKey::percent, slowFibres);
}

// Gives no numbers, only checks and units. The same holds for the other functions with a window
// below.
PKExpressionValue PKExpressionParser::pmax(const PKDataFrame& curve, const PKDataFrame& window)
{
    return rollingUnits(*this, curve, window, "pmax", powerUnits);
}

PKExpressionValue PKExpressionParser::ftp(const PKDataFrame& curve, const PKDataFrame& window)
{
    return rollingUnits(*this, curve, window, "ftp", powerUnits);
}

PKExpressionValue PKExpressionParser::frc(const PKDataFrame& curve, const PKDataFrame& window)
{
    return rollingUnits(*this, curve, window, "frc", workUnits);
}

PKExpressionValue PKExpressionParser::tte(const PKDataFrame& curve, const PKDataFrame& window)
{
    return rollingUnits(*this, curve, window, "tte", UnitsKey::hhmmss);
}

PKExpressionValue PKExpressionParser::vo2max(const PKDataFrame& curve, const PKDataFrame& window)
{
    return rollingUnits(*this, curve, window, "vo2max", UnitsKey::oxygen);
}

PKExpressionValue PKExpressionParser::fibertype(const PKDataFrame& curve, const PKDataFrame& window)
{
    return rollingUnits(*this, curve, window, "fibertype", UnitsKey::percent);
}

// Has two meanings, told apart by x: a curve with durations is fitted, while a single value
// without them is looked up as a standard.
PKExpressionValue PKExpressionParser::pdcurve(const PKDataFrame& curve)
{
    if (!hasPowers(*this, curve))
        return nullptr;
    if (curve.findVector("x"))
        return modelCurve(*this, curve, "pdcurve", &PKPowerDuration::modelPower);

    // A single value names a standard, for the athlete's own gender.
    const PKAthleteDocumentBase* athlete = athleteDocument();
    // The athlete is needed only for the gender, which the call below does not read when only
    // units are wanted.
    if (curve.findVector("y")->count() != 1 || (!athlete && !_unitsOnly))
        return nullptr;
    return pdcurve(curve, *makeText(athlete ? athlete->gender() : std::string()));
}

// The check for x belongs here because modelCurve relies on it. In pdcurve a missing x is no error
// but selects the other meaning.
PKExpressionValue PKExpressionParser::frccurve(const PKDataFrame& curve)
{
    if (!hasPowers(*this, curve) || !curve.findVector("x"))
        return nullptr;
    return modelCurve(*this, curve, "frccurve", &PKPowerDuration::anaerobicPower);
}

PKExpressionValue PKExpressionParser::ftpcurve(const PKDataFrame& curve)
{
    if (!hasPowers(*this, curve) || !curve.findVector("x"))
        return nullptr;
    return modelCurve(*this, curve, "ftpcurve", &PKPowerDuration::aerobicPower);
}

PKExpressionValue PKExpressionParser::pdcurve(const PKDataFrame& standard, const PKDataFrame& gender)
{
    // Comes before the arguments are looked at, as the units are the same for every standard.
    if (_unitsOnly)
        return makeCurve({}, {}, UnitsKey::wattskg);
    const unsigned level = standardOf(standard);
    if (!level)
        return fail("Unrecognized standard, expected 1-8.");
    const std::string_view genderName = genderOf(gender);
    if (genderName.empty())
        return fail("Unrecognized value for gender.");
    // The standard itself has no durations; they are taken from the workouts of the range.
    if (!_rangeItem)
        return fail("Internal error. Missing range.");
    std::vector<double> seconds = rangeDurations(*this);
    // Evaluated before the durations are moved away below. Level and gender have both been
    // narrowed to known values by now.
    std::vector<double> powers
        = curveOf(*standardPowerDuration(genderName, level), seconds, &PKPowerDuration::modelPower);
    return makeCurve(std::move(seconds), std::move(powers), UnitsKey::wattskg);
}

PKExpressionValue PKExpressionParser::pdprofile(const PKDataFrame& curve)
{
    if (!hasPowers(*this, curve))
        return nullptr;
    // The standards are in watts per kilogram, so absolute power can't be compared with them.
    if (!isPowerCurve(curve) || unitsText(curve) != UnitsKey::wattskg)
        return refuse(*this, "pdprofile", "watts/kg");
    const PKAthleteDocumentBase* athlete = athleteDocument();
    if (!athlete)
        return fail("Internal error. Need athlete document.");
    if (!_rangeItem)
        return fail("Internal error. Missing range.");
    const std::string gender = athlete->gender();
    const PKVector* x = curve.findVector("x");
    const PKFittedPowerDuration model = _unitsOnly || !x ? nullptr : modelOf(curve);
    // The first standard serves as a probe for the gender. If there is none, the profile is empty
    // instead of an error.
    if (!model || !standardPowerDuration(gender, 1))
        return makeCurve({}, {}, UnitsKey::none);

    std::vector<double> seconds = rangeDurations(*this);
    // One row for each standard, all at the same durations, so that one index picks the same
    // duration in every row.
    std::vector<double> standardPowers[std::size(standards)];
    for (unsigned i = 0; i < std::size(standards); ++i)
        standardPowers[i]
            = curveOf(*standardPowerDuration(gender, i + 1), seconds, &PKPowerDuration::modelPower);

    // The athlete may not have ridden for as long as the range's longest workout.
    const std::vector<double> ridden = x->values();
    // The power of the model is scored, not the measured one, just as the standards come from
    // models.
    const std::vector<double> powers = curveOf(*model, ridden, &PKPowerDuration::modelPower);
    // Durations that the athlete has not ridden keep a missing score, so the profile still spans
    // the whole list.
    std::vector<double> scores(seconds.size(), missingValue);
    for (size_t i = 0; i < ridden.size(); ++i) {
        // The binary search needs the durations in ascending order. Only exact matches count: with
        // 1, 5 and 10 seconds in the list, 5 is scored at index 1, while 7 finds 10 and is
        // skipped.
        const auto found = std::ranges::lower_bound(seconds, ridden[i]);
        if (found != seconds.end() && *found == ridden[i] && !isMissingValue(powers[i])) {
            const auto index = size_t(found - seconds.begin());
            scores[index] = scoreAmong(standardPowers, index, powers[i]);
        }
    }
    return makeCurve(std::move(seconds), std::move(scores), UnitsKey::none);
}
