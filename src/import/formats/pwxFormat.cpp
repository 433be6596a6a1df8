/*
 * Holds the two tables that translate between PWX files and the program, one for the values of a
 * sample and one for sports. Each is searched in both directions or listed in order, so the order
 * of the rows decides which one wins where a name or a sport occurs twice. Nothing here changes at
 * run time.
 */
#include "import/formats/pwxFormat.h"

#include "core/text/text.h"

#include <algorithm>
#include <ranges>

std::span<const PwxValue> pwxValues()
{
    using enum PwxValue::Form;
    // The number multiplies what the file says: a spd of 10 is stored as 36, a dist of 500 as 0.5.
    // Static, since callers keep a span of it.
    static constexpr PwxValue values[] = {
        { "hr", Channel::heartrate, 1, Whole },
        { "spd", Channel::speed, 3.6, Plain },
        { "pwr", Channel::power, 1, Rounded },
        { "torq", Channel::torque, 1, Plain },
        { "cad", Channel::cadence, 1, Whole },
        { "dist", Channel::elapseddistance, 0.001, Plain },
        { "lat", Channel::latitude, 1, Degrees },
        { "lon", Channel::longitude, 1, Degrees },
        { "alt", Channel::elevation, 1, Plain },
        { "temp", Channel::temperature, 1, Plain },
        { "pwrright", Channel::balance, 1, Plain }, // watts in the file, a share of the power here
        { "torque_effectiveness_left", Channel::effectivenessleft, 0.01, Plain },
        { "torque_effectiveness_right", Channel::effectivenessright, 0.01, Plain },
        { "pedal_smoothness_left", Channel::smoothnessleft, 0.01, Plain },
        { "pedal_smoothness_right", Channel::smoothnessright, 0.01, Plain },
        { "smoothness", Channel::smoothness, 1, Plain },
        { "vertical_oscillation", Channel::verticaloscillation, 1, Plain },
        { "stance_time", Channel::stancetime, 1, Plain },
        { "smoothness", Channel::runsmoothness, 1, Plain },
    };
    return values;
}

const PwxValue* pwxValueForElement(std::string_view element)
{
    // From the back, so that "smoothness" finds the row of runsmoothness before that of
    // smoothness.
    const auto reversed = pwxValues() | std::views::reverse;
    const auto found = std::ranges::find(reversed, element, &PwxValue::element);
    // Points into the static table, not into the local view, and so stays valid.
    return found == reversed.end() ? nullptr : &*found;
}

namespace {
struct SportName {
    std::string_view text;
    std::string_view sport;
};
// For a sport with several texts the first is written: "Race" is read as roadBike, but goes out as
// "Bike".
constexpr SportName sportNames[] = {
    { "Bike", Sport::roadBike },
    { "Race", Sport::roadBike },
    { "Mountain Bike", Sport::mountainBike },
    { "Run", Sport::run },
    { "Walk", Sport::walk },
    { "Swim", Sport::swim },
    { "Day Off", Sport::dayOff },
    { "Strength", Sport::strength },
    { "XC Ski", Sport::xCSki },
    { "Rowing", Sport::row },
};
} // namespace

std::string_view pwxSportFromText(std::string_view text)
{
    for (const SportName& name : sportNames)
        if (equalsIgnoreCase(name.text, text))
            return name.sport;
    // "Other" has no row either and ends up here, which matches what pwxTextFromSport writes for a
    // sport without one.
    return Sport::other;
}

std::string_view pwxTextFromSport(std::string_view sport)
{
    // Unlike the texts, sports must match exactly, including case.
    const auto* found = std::ranges::find(sportNames, sport, &SportName::sport);
    return found == std::end(sportNames) ? "Other" : found->text;
}
