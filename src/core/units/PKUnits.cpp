/*
 * Converts between stored and shown values, rounds and formats them, and reads them back.
 * toDisplay multiplies by the factor and fromDisplay divides by it; format and parse work on shown
 * values, and formatDisplay and parseDisplay join the two steps. A missing value is never scaled:
 * it is written as missingText, which parse turns back into missingValue.
 */
#include "core/units/PKUnits.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/samples/PKVector.h"
#include "core/text/formatString.h"
#include "core/text/roundToStep.h"

#include <algorithm>

// A factor near zero becomes 1, since fromDisplay divides by it.
PKUnits::PKUnits(std::string_view name, int precision, std::string_view label, double factor)
    : PKObject(name)
    , _label(label)
    , _factor(nearlyEqual(factor, 0) ? 1 : factor)
    , _precision(isPlainPrecision(precision) ? precision : automaticPrecision)
    , _key(name)
{
}

double PKUnits::toDisplay(double stored) const
{
    if (isMissingValue(stored))
        return stored;
    return nearlyEqual(stored, 0) ? 0 : _factor * stored; // a negative zero would show its sign
}

double PKUnits::fromDisplay(double display) const
{
    return isMissingValue(display) ? display : display / _factor;
}

std::string PKUnits::format(double display, int precision) const
{
    if (isMissingValue(display) || std::isnan(display))
        return std::string(missingText);
    // Must be settled before the next test: ownPrecision only stands for the unit's own value,
    // which may itself be automatic.
    if (precision == ownPrecision)
        precision = _precision;

    // Automatic precision writes seven decimals, then trims the zeros: 2.5 goes in as 2.5000000.
    if (!isPlainPrecision(precision))
        return PKApp::current()->trimNumberZeros(formatString("%'.*f", 7, display));
    // Rounded as typed numbers are. The format alone would make 72 of 72.5.
    return formatString("%'.*f", std::max(-precision, 0), roundToDecimals(Exponent(precision), display));
}

double PKUnits::parse(std::string_view text) const
{
    return text.empty() || text == missingText ? missingValue : PKApp::current()->parseLocalDouble(text);
}

std::string PKUnits::formatDisplay(double stored, int precision) const
{
    return format(toDisplay(stored), precision);
}

double PKUnits::parseDisplay(std::string_view text) const
{
    return fromDisplay(parse(text));
}

static std::string withLabel(std::string text, const std::string& label)
{
    constexpr std::string_view thinSpace = "\xE2\x80\x89";
    if (!label.empty())
        text.append(thinSpace).append(label);
    return text;
}

std::string PKUnits::formatWithLabel(double display, int precision) const
{
    return withLabel(format(display, precision), _label);
}

std::string PKUnits::formatDisplayWithLabel(double stored, int precision) const
{
    return withLabel(formatDisplay(stored, precision), _label);
}

double PKUnits::ceilToPrecision(double display) const
{
    return ceilToStep(_precision, display);
}

double PKUnits::floorToPrecision(double display) const
{
    return floorToStep(_precision, display);
}

double PKUnits::roundToPrecision(double display) const
{
    // Automatic precision names no step to round to, so the value stays as it is.
    return isPlainPrecision(_precision) ? roundToDecimals(Exponent(_precision), display) : display;
}

PKVector PKUnits::vectorToDisplay(const PKVector& vector) const
{
    return vector.isNumeric() ? vector.toDisplayUnits(*this) : vector;
}

// A separate object from the UnitsKey::none row of PKAllUnits, so their addresses differ. It is
// made on the first call and lives to the end of the program.
const PKUnits& unitlessUnits()
{
    static const PKUnits units(UnitsKey::none, automaticPrecision, {}, 1);
    return units;
}
