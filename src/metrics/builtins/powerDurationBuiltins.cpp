/*
 * Answers questions about the power-duration model of a mean-maximal curve: its parameters, their
 * standard errors and estimates drawn from them. The methods with one argument pass a member of
 * PKPowerDuration and a choice of units to modelValue, which checks the curve, fits the model and
 * reads that member. Those with a second argument, the window in days, go to rollingUnits, which
 * checks and gives units but no values. Nothing is kept here between calls, so each question about
 * the same curve asks for the model again.
 */
#include "expression/builtins.h"
#include "metrics/builtins/builtinArguments.h"
#include "metrics/builtins/powerDurationArguments.h"

namespace {
using P = PKExpressionParser;
using Value = PKExpressionValue;

// The units of a result, for powers in watts and in watts per kilogram.
struct UnitsOf {
    // Views do not own their text, so these must refer to something lasting, as the UnitsKey
    // constants do.
    std::string_view watts;
    std::string_view wattsPerKilogram;

    constexpr UnitsOf(std::string_view watts, std::string_view wattsPerKilogram)
        : watts(watts)
        , wattsPerKilogram(wattsPerKilogram)
    {
    }
    // Deliberately not explicit: a method can pass a single key, such as UnitsKey::percent, where
    // a UnitsOf is expected, and gets it back for both kinds of power.
    constexpr UnitsOf(std::string_view always)
        : UnitsOf(always, always)
    {
    }
    // Whatever is not watts per kilogram is treated as watts. The helpers below call this only
    // after isPowerCurve has ruled out other units.
    std::string_view operator()(std::string_view power) const
    {
        return power == UnitsKey::wattskg ? wattsPerKilogram : watts;
    }
};
// Powers come out in the units in which they went in.
constexpr UnitsOf powerUnits(UnitsKey::watts, UnitsKey::wattskg);
// Standard errors have keys of their own, which tell them apart from the values they belong to.
constexpr UnitsOf powerErrorUnits(UnitsKey::wattsError, UnitsKey::wattskgError);
// Power times seconds is joules for watts and joules per kilogram for watts per kilogram. Only the
// first is shown in thousands, so modelValue divides for kj and leaves jkg as it is.
constexpr UnitsOf workUnits(UnitsKey::kj, UnitsKey::jkg);
constexpr UnitsOf workErrorUnits(UnitsKey::kjError, UnitsKey::jkgError);

// One value of the curve's model; missing when no model fits it. The name is only for the error text, where
// most of these functions are called "ftp".
template <class Member>
Value modelValue(P& parser, const PKDataFrame& curve, std::string_view name, UnitsOf unitsOf, Member member)
{
    // hasPowers reports its own error; a curve that lacks only x gives null without one.
    if (!hasPowers(parser, curve) || !curve.findVector("x"))
        return nullptr;
    if (!isPowerCurve(curve))
        return refusePowers(parser, name);
    const std::string_view units = unitsOf(unitsText(curve));
    // Answered before the document is looked at and before the fit, so the units are known without
    // an athlete and without the cost of a model.
    if (parser.unitsOnly())
        return makeValue({}, units);
    // Values exist only for an athlete document. In others the result is null and no error is set
    // here.
    if (!parser.athleteDocument())
        return nullptr;

    const PKFittedPowerDuration model = modelOf(curve);
    // std::invoke reads a data member and calls a member function alike, and double() accepts
    // results of other number types. Without a model the answer is a missing number with units,
    // not null.
    double value = model ? double(std::invoke(member, *model)) : missingValue;
    // The model counts in joules: 21500 becomes 21.5 kJ, while 300 J/kg stays 300. The marker for
    // a missing value is tested first so that it is never scaled.
    if (!isMissingValue(value) && (units == UnitsKey::kj || units == UnitsKey::kjError))
        value /= 1000;
    return makeNumber(value, units);
}

// Checks the arguments and answers only the units: values over a window of days come from the athlete's
// parser.
Value rollingUnits(
    P& parser, const PKDataFrame& curve, const PKDataFrame& window, std::string_view name, UnitsOf unitsOf)
{
    // The order decides which error is reported when several things are wrong: the powers first,
    // then the window, then the kind of curve.
    if (!hasPowers(parser, curve))
        return nullptr;
    // Checked although no value is computed, so a window of 0 is refused as soon as the units are
    // asked for.
    if (!isNonZeroNumber(parser, window))
        return parser.fail("Rolling window must be non-zero.");
    if (!curve.findVector("x"))
        return nullptr;
    if (!isPowerCurve(curve))
        return refusePowers(parser, name);
    // The result has units but no rows: frc of a curve in watts gives an empty series in kj, and
    // in jkg for watts per kilogram.
    return makeValue({}, unitsOf(unitsText(curve)));
}

// A name with two entries has its one-argument form first. argumentUnits stands where the result
// keeps the units of the curve, derivedUnits where they change with it, as from watts to kj. A
// fixed key is the same one that the method passes to its helper, so the two have to be changed
// together.
constexpr Builtin powerDurationTable[] = {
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
        "pdcurve(meanmax(bikepower))", { .gender = true } },
    { "pdcurve", two(&P::pdcurve), UnitsKey::wattskg,
        "The curve of a standard, from 1 or \"untrained\" to 8 or \"worldclass\"",
        "pdcurve(\"good\", \"female\")" },
    { "pdprofile", one(&P::pdprofile), UnitsKey::none,
        "Where the athlete stands among the standards, 10 for the first",
        "pdprofile(meanmax(bikepower / weight))", { .gender = true } },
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
constinit const std::span<const Builtin> powerDurationBuiltins = powerDurationTable;

PKExpressionValue PKExpressionParser::pmax(const PKDataFrame& curve)
{
    // A curve in watts per kilogram gives a highest power in watts per kilogram; no weight is
    // needed here.
    return modelValue(*this, curve, "ftp", powerUnits, &PKPowerDuration::pmax);
}

PKExpressionValue PKExpressionParser::pmaxe(const PKDataFrame& curve)
{
    // Shares its checks with pmax and differs in the member and in the error units.
    return modelValue(*this, curve, "ftp", powerErrorUnits, &PKPowerDuration::pmaxe);
}

PKExpressionValue PKExpressionParser::frc(const PKDataFrame& curve)
{
    // Given in joules by the model and turned into kilojoules by modelValue when the curve is in
    // watts.
    return modelValue(*this, curve, "frc", workUnits, &PKPowerDuration::frc);
}

PKExpressionValue PKExpressionParser::frce(const PKDataFrame& curve)
{
    // The error goes through the same division as frc, because modelValue tests for kjError too.
    // Without that it would be a thousand times too large beside its value.
    return modelValue(*this, curve, "frc", workErrorUnits, &PKPowerDuration::frce);
}

PKExpressionValue PKExpressionParser::tau1(const PKDataFrame& curve)
{
    // A time constant does not depend on whether the powers were divided by weight, so one key
    // serves both kinds of curve.
    return modelValue(*this, curve, "tau1", UnitsKey::none, &PKPowerDuration::tau1);
}

PKExpressionValue PKExpressionParser::tau1e(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "tau1", UnitsKey::none, &PKPowerDuration::tau1e);
}

PKExpressionValue PKExpressionParser::ftp(const PKDataFrame& curve)
{
    // Keeps the units of the curve, which is what argumentUnits in the table promises.
    return modelValue(*this, curve, "ftp", powerUnits, &PKPowerDuration::ftp);
}

PKExpressionValue PKExpressionParser::ftpe(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", powerErrorUnits, &PKPowerDuration::ftpe);
}

PKExpressionValue PKExpressionParser::tau2(const PKDataFrame& curve)
{
    // Marked as having no units like tau1, although the number counts seconds.
    return modelValue(*this, curve, "ftp", UnitsKey::none, &PKPowerDuration::tau2);
}

PKExpressionValue PKExpressionParser::tau2e(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", UnitsKey::none, &PKPowerDuration::tau2e);
}

PKExpressionValue PKExpressionParser::dmax(const PKDataFrame& curve)
{
    // The key is plain seconds here, whereas tte uses hhmmss. Neither is scaled by modelValue.
    return modelValue(*this, curve, "ftp", UnitsKey::seconds, &PKPowerDuration::dmax);
}

PKExpressionValue PKExpressionParser::dmaxe(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", UnitsKey::seconds, &PKPowerDuration::dmaxe);
}

PKExpressionValue PKExpressionParser::s(const PKDataFrame& curve)
{
    // A measure of steepness, passed on as the model gives it and without units.
    return modelValue(*this, curve, "ftp", UnitsKey::none, &PKPowerDuration::s);
}

PKExpressionValue PKExpressionParser::se(const PKDataFrame& curve)
{
    return modelValue(*this, curve, "ftp", UnitsKey::none, &PKPowerDuration::se);
}

PKExpressionValue PKExpressionParser::sumsqr(const PKDataFrame& curve)
{
    // The sum depends on the units of the curve although it carries none. For an athlete of 70 kg
    // a residual of 7 watts adds 49, but the same residual as 0.1 watts per kilogram adds 0.01.
    // Only sums from curves in the same units can be compared.
    return modelValue(*this, curve, "sumsqr", UnitsKey::none, &PKPowerDuration::sumsqr);
}

PKExpressionValue PKExpressionParser::tte(const PKDataFrame& curve)
{
    // Only the key differs from that of dmax: it has the number treated as a time of day or
    // duration, not as a count of seconds.
    return modelValue(*this, curve, "ftp", UnitsKey::hhmmss, &PKPowerDuration::tte);
}

PKExpressionValue PKExpressionParser::phenotype(const PKDataFrame& curve)
{
    // The kind of athlete travels as a number like any other result, and its key is what marks it
    // as a phenotype.
    return modelValue(*this, curve, "ftp", UnitsKey::phenotype, &PKPowerDuration::phenotype);
}

// A curve without powers or without x skips this refusal and goes on to modelValue, which answers
// for those cases itself. The text about watts thus appears only for a complete curve in the wrong
// units.
PKExpressionValue PKExpressionParser::vo2max(const PKDataFrame& curve)
{
    // Refuses watts per kilogram: they would need other constants than watts.
    if (hasPowers(*this, curve) && curve.findVector("x")
        && !(isPowerCurve(curve) && unitsText(curve) == UnitsKey::watts))
        return refusePowers(*this, "vo2max", "watts");
    // A curve that gets this far and is complete is in watts, so the wider check inside modelValue
    // accepts it.
    return modelValue(*this, curve, "vo2max", UnitsKey::oxygen, &PKPowerDuration::oxygenUptake);
}

PKExpressionValue PKExpressionParser::fibertype(const PKDataFrame& curve)
{
    // An estimate read from the fitted model. Both kinds of power are accepted, unlike in vo2max.
    return modelValue(*this, curve, "fibertype", UnitsKey::percent, &PKPowerDuration::slowFibres);
}

PKExpressionValue PKExpressionParser::pmax(const PKDataFrame& curve, const PKDataFrame& window)
{
    // Here the error text names the function itself, unlike in the one-argument form. The same
    // holds for the other methods with a window.
    return rollingUnits(*this, curve, window, "pmax", powerUnits);
}

PKExpressionValue PKExpressionParser::ftp(const PKDataFrame& curve, const PKDataFrame& window)
{
    // Uses the same powerUnits as the form without a window, so both answer in the units of the
    // curve.
    return rollingUnits(*this, curve, window, "ftp", powerUnits);
}

PKExpressionValue PKExpressionParser::frc(const PKDataFrame& curve, const PKDataFrame& window)
{
    // workUnits only names the units here. There is no number yet, so the division by 1000 in
    // modelValue has no counterpart.
    return rollingUnits(*this, curve, window, "frc", workUnits);
}

PKExpressionValue PKExpressionParser::tte(const PKDataFrame& curve, const PKDataFrame& window)
{
    // The single key becomes a UnitsOf that ignores the units of the power, as in the form without
    // a window.
    return rollingUnits(*this, curve, window, "tte", UnitsKey::hhmmss);
}

PKExpressionValue PKExpressionParser::vo2max(const PKDataFrame& curve, const PKDataFrame& window)
{
    return rollingUnits(*this, curve, window, "vo2max", UnitsKey::oxygen);
}

PKExpressionValue PKExpressionParser::fibertype(const PKDataFrame& curve, const PKDataFrame& window)
{
    // Like the others with a window, it returns an empty series on success and null after a failed
    // check, so a caller can tell the two apart.
    return rollingUnits(*this, curve, window, "fibertype", UnitsKey::percent);
}
