/*
 * Evaluates the chart functions that draw a power-duration model: the whole of it, its anaerobic
 * or aerobic part, a standard's curve, or a profile that scores an athlete among the standards.
 * They check the argument, obtain a fitted or a standard model, sample it with curveOf and wrap
 * the numbers with makeCurve. When the parser wants just units, they answer an empty curve before
 * any model is fitted or read.
 */
#include "core/samples/PKMeanMaxEntry.h"
#include "core/text/text.h"
#include "expression/PKAthleteDocumentBase.h"
#include "metrics/builtins/powerDurationArguments.h"

#include <algorithm>

namespace {
using P = PKExpressionParser;
using Value = PKExpressionValue;

using Term = double (PKPowerDuration::*)(double) const;

// Rounds off the model's edge where the decline sets in: no athlete has one.
void smoothAround(size_t edge, std::vector<double>& curve)
{
    // Averages over up to 21 neighbours, fewer at the ends: for entry 4 the window holds entries 0
    // to 14. It counts entries, not seconds, so its width in time depends on how dense the
    // durations are.
    constexpr size_t reach = 10;
    // The sums read this copy; reading the curve itself would mix values already smoothed into the
    // later averages.
    const std::vector<double> sharp = curve;
    auto first = [](size_t middle) { return middle > reach ? middle - reach : 0; };
    auto end = [&](size_t middle) { return std::min(middle + reach + 1, sharp.size()); };
    for (size_t i = first(edge); i < end(edge); ++i) {
        double sum = 0;
        for (size_t j = first(i); j < end(i); ++j)
            sum += sharp[j];
        curve[i] = sum / double(end(i) - first(i));
    }
}

// The result has one value for each duration, in the same order, with a missing value where the
// term is not finite.
std::vector<double> curveOf(const PKPowerDuration& model, const std::vector<double>& seconds, Term term)
{
    std::vector<double> curve;
    for (double t : seconds)
        curve.push_back(finiteOrMissing((model.*term)(t)));
    // Finds the first duration at or past the start of the decline, which is the edge only if the
    // durations ascend. Just the whole model is smoothed there, and nothing is when the durations
    // end earlier.
    const auto edge = std::ranges::find_if(seconds, [&](double t) { return t >= model.dmax; });
    if (term == &PKPowerDuration::modelPower && edge != seconds.end())
        smoothAround(size_t(edge - seconds.begin()), curve);
    return curve;
}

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
    // The order of the checks matters: the units are known from the argument alone, so a units
    // request is answered before an athlete or a fit is needed.
    if (!isPowerCurve(argument))
        return refusePowers(parser, name);
    const std::string units = unitsText(argument);
    if (parser.unitsOnly())
        return makeCurve({}, {}, units);
    if (!parser.athleteDocument())
        return nullptr;
    const PKFittedPowerDuration model = modelOf(argument);
    // Without a fit the whole model still gives an empty curve with units, whereas a single term
    // gives no value at all.
    if (!model)
        return term == &PKPowerDuration::modelPower ? makeCurve({}, {}, units) : nullptr;
    std::vector<double> seconds = argument.findVector("x")->values();
    // Samples before the call below moves the durations away.
    std::vector<double> values = curveOf(*model, seconds, term);
    return makeCurve(std::move(seconds), std::move(values), units);
}

// The standard durations, up to that of the longest workout in the current range.
std::vector<double> rangeDurations(const P& parser)
{
    // The nested expression runs on a clone, not on the parser that is in the midst of evaluating
    // the caller.
    const Value workouts
        = parser.clone()->evaluate("duration", parser.document(), parser.rangeItem(), parser.selection());
    const PKVector* lengths = workouts ? workouts->findVector("y") : nullptr;
    // Stays 0 without workouts or with missing lengths only. The list of durations is then empty,
    // and so are the curves made from it.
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

// The position plus one is the level that standardPowerDuration gets, so the order counts. Names
// must be in lower case here, because the text is lowered before the comparison.
constexpr std::string_view standards[]
    = { "untrained", "fair", "moderate", "good", "verygood", "excellent", "exceptional", "worldclass" };

// 1 to 8, by name or number; 0 for anything else.
unsigned standardOf(const PKDataFrame& value)
{
    // A text has to be one of the names: "Good" gives 4, while an unknown word gives 0 and is not
    // tried as a number.
    if (auto text = singleText(value)) {
        const auto found = std::ranges::find(standards, toLowerCase(*text));
        return found == std::end(standards) ? 0 : unsigned(found - standards) + 1;
    }
    const double number = singleNumber(value);
    const int rounded = isMissingValue(number) ? 0 : roundToInt(number);
    return rounded >= 1 && rounded <= int(std::size(standards)) ? unsigned(rounded) : 0;
}

// Looks at the first letter alone, so "Male", "m" and "boy" agree. An empty answer means not
// recognized, and the caller has to check for it.
std::string_view genderOf(const PKDataFrame& value)
{
    const std::string text = toLowerCase(singleText(value).value_or(std::string()));
    const char initial = text.empty() ? 0 : text[0];
    if (initial == 'm' || initial == 'b')
        return "male";
    return initial == 'w' || initial == 'g' || initial == 'f' ? "female" : "";
}

// The score of a power: 10 at the first standard, one more at each further one, in proportion elsewhere.
double scoreAmong(const std::vector<double> (&curves)[std::size(standards)], size_t index, double power)
{
    // Expects the powers of the standards to rise with the level. If the first three are 4, 5 and
    // 6, a power of 2 scores 10 * 2 / 4 = 5, and 5.5 scores 9 + 2 + 0.5 = 11.5.
    if (power < curves[0][index])
        return 10 * power / curves[0][index];
    size_t above = 1;
    // Stops at the last standard at the latest. That one scores 17, and powers above it continue
    // along the gap between the last two.
    while (above + 1 < std::size(curves) && curves[above][index] <= power)
        ++above;
    const double below = curves[above - 1][index];
    return 9 + double(above) + (power - below) / (curves[above][index] - below);
}
} // namespace

PKExpressionValue PKExpressionParser::pdcurve(const PKDataFrame& curve)
{
    if (!hasPowers(*this, curve))
        return nullptr;
    if (curve.findVector("x"))
        return modelCurve(*this, curve, "pdcurve", &PKPowerDuration::modelPower);

    // A single value names a standard, for the athlete's own gender.
    const PKAthleteDocumentBase* athlete = athleteDocument();
    // A units request may come before there is a value or an athlete; a real evaluation needs
    // exactly one value and the athlete. So the athlete can be null below only for units, and the
    // other overload then returns before it reads the gender.
    const uint32_t count = curve.findVector("y")->count();
    if (_unitsOnly ? count > 1 : count != 1 || !athlete)
        return nullptr;
    return pdcurve(curve, *makeText(athlete ? athlete->gender() : std::string()));
}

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
    if (_unitsOnly)
        return makeCurve({}, {}, UnitsKey::wattskg);
    // Both checks must precede the sampling, which dereferences the standard's model without a
    // test: they leave a level from 1 to 8 and "male" or "female".
    const unsigned level = standardOf(standard);
    if (!level)
        return fail("Unrecognized standard, expected 1-8.");
    const std::string_view genderName = genderOf(gender);
    if (genderName.empty())
        return fail("Unrecognized value for gender.");
    if (!_rangeItem)
        return fail("Internal error. Missing range.");
    std::vector<double> seconds = rangeDurations(*this);
    std::vector<double> powers
        = curveOf(*standardPowerDuration(genderName, level), seconds, &PKPowerDuration::modelPower);
    return makeCurve(std::move(seconds), std::move(powers), UnitsKey::wattskg);
}

PKExpressionValue PKExpressionParser::pdprofile(const PKDataFrame& curve)
{
    if (!hasPowers(*this, curve))
        return nullptr;
    if (!isPowerCurve(curve) || unitsText(curve) != UnitsKey::wattskg)
        return refusePowers(*this, "pdprofile", "watts/kg");
    const PKAthleteDocumentBase* athlete = athleteDocument();
    if (!athlete)
        return fail("Internal error. Need athlete document.");
    if (!_rangeItem)
        return fail("Internal error. Missing range.");
    const std::string gender = athlete->gender();
    const PKVector* x = curve.findVector("x");
    const PKFittedPowerDuration model = _unitsOnly || !x ? nullptr : modelOf(curve);
    // Level 1 serves as a probe whether there are standards for this gender, since the loop below
    // dereferences the models of all eight levels.
    if (!model || !standardPowerDuration(gender, 1))
        return makeCurve({}, {}, UnitsKey::none);

    std::vector<double> seconds = rangeDurations(*this);
    std::vector<double> standardPowers[std::size(standards)];
    for (unsigned i = 0; i < std::size(standards); ++i)
        standardPowers[i]
            = curveOf(*standardPowerDuration(gender, i + 1), seconds, &PKPowerDuration::modelPower);

    // Scores only durations that the athlete has ridden: the range's longest workout may be longer.
    const std::vector<double> ridden = x->values();
    // Sampled at the athlete's own durations, so that powers[i] belongs to ridden[i]; the
    // standards are sampled at those of the range.
    const std::vector<double> powers = curveOf(*model, ridden, &PKPowerDuration::modelPower);
    std::vector<double> scores(seconds.size(), missingValue);
    for (size_t i = 0; i < ridden.size(); ++i) {
        // Needs ascending durations and takes exact matches only. With 1, 2 and 5 in the range, a
        // ridden 3 finds 5 and is skipped, so no score is interpolated and unmatched entries stay
        // missing.
        const auto found = std::ranges::lower_bound(seconds, ridden[i]);
        if (found != seconds.end() && *found == ridden[i] && !isMissingValue(powers[i])) {
            const auto index = size_t(found - seconds.begin());
            scores[index] = scoreAmong(standardPowers, index, powers[i]);
        }
    }
    return makeCurve(std::move(seconds), std::move(scores), UnitsKey::none);
}
