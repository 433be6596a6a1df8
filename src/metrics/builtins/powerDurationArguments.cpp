/*
 * Checks that a data frame is a curve of powers over durations, and fits the power-duration model
 * to its points. The fit reads x and y without testing for them, so a caller has to make sure of
 * both first.
 */
#include "metrics/builtins/powerDurationArguments.h"

bool hasPowers(PKExpressionParser& parser, const PKDataFrame& curve)
{
    const PKVector* units = curve.findVector("unitsy");
    if (curve.findVector("y") && units && units->count() == 1)
        return true;
    parser.fail("Internal error; missing Y vector.");
    return false;
}

// The key on x is the one that meanMaxCurve gives to durations, so a curve over distances is
// turned down.
bool isPowerCurve(const PKDataFrame& curve)
{
    const std::string units = unitsText(curve);
    return unitsText(curve, "unitsx") == UnitsKey::hmsshort
        && (units == UnitsKey::watts || units == UnitsKey::wattskg);
}

PKFittedPowerDuration modelOf(const PKDataFrame& curve)
{
    const std::vector<double> seconds = curve.findVector("x")->values();
    const std::vector<double> powers = curve.findVector("y")->values();
    PKPowerDuration measured;
    // A missing power is skipped along with its duration.
    for (size_t i = 0; i < seconds.size() && i < powers.size(); ++i) {
        if (!isMissingValue(powers[i]))
            measured.setMeanMaxPoint(seconds[i], powers[i]);
    }
    return fittedPowerDuration(measured.points());
}

std::nullptr_t refusePowers(PKExpressionParser& parser, std::string_view name, std::string_view accepted)
{
    return parser.fail("Expecting mean maximal power data in %s as argument to %s.", accepted, name);
}
