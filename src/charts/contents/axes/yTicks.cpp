/*
 * Chooses the values that get a tick on a y axis. yTickValues() turns the height into a number of
 * divisions, StepLadder rounds the resulting distance to a step that reads well, and
 * multiplesBetween() lists its multiples. Steps are found in the smaller counts of a unit, such as
 * the seconds of a pace, and the values are divided back before they are returned.
 */
#include "charts/contents/axes/ticks.h"

#include "core/keys.h"
#include "core/units/timeUnits.h"

namespace {

// The steps that suit a unit: 1, 2 and 5 times a power of ten, or those of a clock.
class StepLadder {
public:
    explicit StepLadder(const PKUnits& units)
    {
        const bool isPace = dynamic_cast<const PKPaceUnits*>(&units);
        _isClock = isPace || dynamic_cast<const PKDurationUnits*>(&units);
        _countsPerUnit = isPace ? 60 : units.hasKey(UnitsKey::balance) ? 100 : 1;
        // The precision is a power of ten: -1 makes 0.1 the finest step, 0 makes it 1.
        _finest = std::pow(10.0, units.precision() == automaticPrecision ? -7 : units.precision());
    }

    // Steps count what the precision counts: the seconds of a pace, the percent of a balance.
    double countsPerUnit() const { return _countsPerUnit; }
    double finest() const { return _finest; }

    double near(double raw) const
    {
        if (!_isClock)
            return std::max(_finest, nearDecimal(raw));
        // A clock step is rounded up, so 37 becomes 60, while a decimal 37 becomes 50. Past the
        // longest clock step it counts hours: 100000 seconds are 27.8 hours and become 50.
        const auto found = std::ranges::lower_bound(clockSteps, raw);
        return found != std::end(clockSteps) ? *found : hour * nearDecimal(raw / hour);
    }

    double below(double step) const
    {
        // The first clock step has none before it, so from 1 down the steps are decimal.
        if (!_isClock || step <= 1)
            return belowDecimal(step);
        const auto found = std::ranges::lower_bound(clockSteps, step);
        return found != std::end(clockSteps) ? *std::prev(found) : hour * belowDecimal(step / hour);
    }

private:
    static constexpr double hour = 3600;

    static double magnitudeOf(double value) { return std::pow(10.0, std::floor(std::log10(value))); }

    static double nearDecimal(double raw)
    {
        const double magnitude = magnitudeOf(raw);
        // The digit is 1 to 10 after rounding; 3 and 4 become 5, and anything above 5 becomes 10.
        const double digit = std::floor(raw / magnitude + 0.5);
        return magnitude * (digit > 5 ? 10 : digit > 2 ? 5 : digit);
    }

    // The factor leads from 10 to 5, 2 and 1: 5 gives 2.25, rounded to 2, and 2 gives 0.9, rounded
    // to 1.
    static double belowDecimal(double step) { return nearDecimal(step * 0.45); }

    bool _isClock;
    double _countsPerUnit;
    double _finest;
};

// The ends of an axis, moved a little inwards, so that their labels do not read "18:44:23.328".
std::vector<double> roundedEnds(const StepLadder& ladder, double minimum, double maximum)
{
    constexpr double stepsAlongAxis = 100;
    const double step
        = ladder.near((maximum - minimum) * ladder.countsPerUnit() / stepsAlongAxis) / ladder.countsPerUnit();
    // For 12.3 to 87.6 the step is 1, if the unit allows it, and the ends are 13 and 87.
    const std::vector<double> values = multiplesBetween(minimum, maximum, step);
    return values.size() < 2 ? std::vector { minimum, maximum }
                             : std::vector { values.front(), values.back() };
}

} // namespace

double finestYStep(const PKUnits& units)
{
    const StepLadder ladder(units);
    return ladder.finest() / ladder.countsPerUnit();
}

std::vector<double> yTickValues(
    const PKUnits& units, double minimum, double maximum, float height, float lineHeight)
{
    const int room = floorToInt(height / lineHeight / 1.5);
    // Written as a negation so that a NaN is refused as well.
    if (room < 2 || !(minimum < maximum) || !std::isfinite(maximum - minimum))
        return {};
    const StepLadder ladder(units);
    if (room == 2)
        return roundedEnds(ladder, minimum, maximum);

    // A high axis has hardly more ticks than a low one.
    constexpr int plenty = 6;
    // Room for 9 labels gives 6 + 1 - 1 = 6 divisions, and room for 38 gives 6 + 5 - 1 = 10.
    const int divisions
        = std::min(room, plenty) + (room > plenty ? floorToInt(std::log2(room - plenty)) : 0) - 1;
    const double from = minimum * ladder.countsPerUnit();
    const double to = maximum * ladder.countsPerUnit();
    double step = ladder.near((to - from) / divisions);
    std::vector<double> values = multiplesBetween(from, to, step);
    // A rounded step can be too long for two ticks. It shrinks until there are two, but not below
    // the finest step; the 0.99 forgives rounding errors.
    while (values.size() < 2 && std::isfinite(step) && ladder.below(step) > ladder.finest() * 0.99) {
        step = ladder.below(step);
        values = multiplesBetween(from, to, step);
    }
    for (double& value : values)
        value /= ladder.countsPerUnit();
    return values;
}
