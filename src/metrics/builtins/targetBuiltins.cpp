/*
 * Turns the numbers 0 to 5 into the names, durations and powers of training targets, based on a
 * power curve. Durations and powers share evaluateTargets, which reads the numbers with codesOf
 * and calls one method of Targets for each; names need no curve and are looked up directly.
 * Targets gets threshold, reserve and time constant from other functions of the parser and passes
 * on a missing value when one of them has no answer. A request to quit gives a null result, not a
 * partial one.
 */
#include "expression/builtins.h"
#include "expression/unlessQuitting.h"

#include <cmath>
#include <iterator>

namespace {
using P = PKExpressionParser;
using Value = PKExpressionValue;

// The index is the number of the target. The first three belong to aerobicTargets and the rest to
// anaerobicHalfLives, so the lengths of those two tables must add up to the length of this one, in
// the same order.
constexpr std::string_view targetNames[] = { "Extensive Aerobic (FTP)", "Intensive Aerobic (FTP)",
    "Max Aerobic", "Extensive Anaerobic (FRC)", "Intensive Anaerobic (FRC)", "Max" };

// A target is a share of the threshold power, held until a share of the reserve is spent.
struct AerobicTarget {
    double power;
    double reserveSpent;
    // Can't be derived from power: 1.2 goes with 0.032 here. It serves only to compute durations.
    double aboveThreshold;
};
constexpr AerobicTarget aerobicTargets[] = { { 1, 0, 0 }, { 1.02, 0.9625, 0.0375 }, { 1.2, 0.1625, 0.032 } };

// The other targets last for some half-lives of the reserve.
constexpr double anaerobicHalfLives[] = { 5, 3, 1 };

// The numbers of the targets; null when the argument holds none.
std::optional<std::vector<unsigned>> codesOf(const P& parser, const PKDataFrame& codes)
{
    const PKVector* y = codes.findVector("y");
    if (!y || !y->isNumeric())
        return std::nullopt;
    std::vector<unsigned> result;
    result.reserve(y->count());
    for (double code : valuesUnlessQuitting(parser, *y)) {
        if (parser.shouldQuit())
            return std::nullopt;
        // A missing number becomes 6, the first one without a target, so the result keeps one
        // element for each number.
        result.push_back(isMissingValue(code) ? unsigned(std::size(targetNames)) : roundToUnsigned(code));
    }
    return result;
}

// Holds references, so the parser and the curve must outlive it. Nothing is cached: each call asks
// the parser again.
class Targets {
public:
    Targets(P& parser, const PKDataFrame& curve)
        : _parser(parser)
        , _curve(curve)
    {
    }

    double duration(unsigned code) const
    {
        // The shares of this target are both 0, so the formula below would divide 0 by 0.
        if (code == 0)
            return parameter(&P::tte);
        if (code < std::size(aerobicTargets)) {
            const double threshold = parameter(&P::ftp);
            const double reserve = joules();
            if (isMissingValue(threshold) || isMissingValue(reserve))
                return missingValue;
            const AerobicTarget& target = aerobicTargets[code];
            // Energy divided by power gives seconds. With a threshold of 250 W and a reserve of
            // 20,000 J, target 2 lasts 20,000 * 0.1625 / (250 * 0.032) = 406.25 s.
            return reserve * target.reserveSpent / (threshold * target.aboveThreshold);
        }
        // An unknown number gets a missing time constant, which also keeps it from being used as
        // an index into anaerobicHalfLives below. Target 3 has index 0 there, so a time constant
        // of 10 s gives 0.693 * 10 * 5, about 34.7 s.
        const double timeConstant = code < std::size(targetNames) ? parameter(&P::tau1) : missingValue;
        return isMissingValue(timeConstant)
            ? missingValue
            : std::log(2) * timeConstant * anaerobicHalfLives[code - std::size(aerobicTargets)];
    }

    double power(unsigned code) const
    {
        if (code < std::size(aerobicTargets)) {
            const double threshold = parameter(&P::ftp);
            return isMissingValue(threshold) ? missingValue : threshold * aerobicTargets[code].power;
        }
        const double seconds = duration(code);
        // These targets have no fixed share of the threshold; their power is what the modelled
        // curve holds at their duration.
        const Value model = isMissingValue(seconds) ? nullptr : _parser.pdcurve(_curve);
        const Value power = model ? _parser.li(*model, *makeNumber(seconds)) : nullptr;
        return power ? singleNumber(*power) : missingValue;
    }

private:
    double parameter(BuiltinHandler::One handler) const
    {
        const Value value = (_parser.*handler)(_curve);
        return value ? singleNumber(*value) : missingValue;
    }
    double joules() const
    {
        const Value reserve = _parser.frc(_curve);
        const double value = reserve ? singleNumber(*reserve) : missingValue;
        // Kilojoules become joules to match watts, while a reserve in other units is used as it
        // is. The test for a missing value must come first, because reserve may be null.
        return isMissingValue(value) || unitsText(*reserve) != UnitsKey::kj ? value : 1000 * value;
    }

    P& _parser;
    const PKDataFrame& _curve;
};

Value evaluateTargets(P& parser, const PKDataFrame& codes, const PKDataFrame& curve, std::string_view units,
    double (Targets::*value)(unsigned) const)
{
    if (parser.unitsOnly())
        return makeValue({}, units);
    const auto numbers = codesOf(parser, codes);
    if (!numbers)
        return nullptr;
    const Targets targets(parser, curve);
    std::vector<double> values;
    for (unsigned code : *numbers) {
        if (parser.shouldQuit())
            return nullptr;
        values.push_back((targets.*value)(code));
    }
    return makeValue(PKVector(std::move(values)), units);
}

constexpr Builtin targetTable[] = {
    { "targetduration", two(&P::targetduration), UnitsKey::hhmmss, "How long the training targets last",
        "targetduration({0:5}, meanmax(bikepower))" },
    { "targetname", one(&P::targetname), UnitsKey::none, "Names of the training targets, from 0 to 5",
        "targetname({0:5})" },
    { "targetpower", two(&P::targetpower), derivedUnits, "Powers of the training targets",
        "targetpower({0:5}, meanmax(bikepower))" },
};
} // namespace
constinit const std::span<const Builtin> targetBuiltins = targetTable;

PKExpressionValue PKExpressionParser::targetname(const PKDataFrame& codes)
{
    std::vector<std::string> names;
    if (!_unitsOnly) {
        const auto numbers = codesOf(*this, codes);
        if (!numbers)
            return nullptr;
        names.reserve(numbers->size());
        double characters = 0;
        for (unsigned code : *numbers) {
            names.emplace_back(code < std::size(targetNames) ? targetNames[code] : "");
            // The limit is checked after every name with the characters so far, so a long list is
            // given up early. A number without a target still adds an entry, which keeps names and
            // numbers aligned.
            if (shouldQuit()
                || !allowsTexts(double(numbers->size()), characters += double(names.back().size())))
                return nullptr;
        }
    }
    return makeValue(PKVector(std::move(names)));
}

PKExpressionValue PKExpressionParser::targetduration(const PKDataFrame& codes, const PKDataFrame& curve)
{
    return evaluateTargets(*this, codes, curve, UnitsKey::hhmmss, &Targets::duration);
}

PKExpressionValue PKExpressionParser::targetpower(const PKDataFrame& codes, const PKDataFrame& curve)
{
    // The curve decides the units, because the powers are computed from it.
    const bool perKilogram = unitsText(curve) == UnitsKey::wattskg;
    return evaluateTargets(
        *this, codes, curve, perKilogram ? UnitsKey::wattskg : UnitsKey::watts, &Targets::power);
}
