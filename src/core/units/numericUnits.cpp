/*
 * Overrides the conversions and texts of PKUnits where one factor and a label are not enough, and
 * falls back on the base class for the rest. The temperature and per cent units let missing values
 * skip the arithmetic, which would make them unrecognisable. The two distance units choose between
 * their own unit and a smaller one by the stored kilometres, before any conversion.
 */
#include "core/units/numericUnits.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/phenotypes.h"
#include "core/text/formatString.h"
#include "core/text/roundToStep.h"

std::string PKErrorUnits::format(double display, int precision) const
{
    const std::string text = PKUnits::format(display, precision);
    return text == missingText ? text : "+/-" + text;
}

double PKFahrenheitUnits::toDisplay(double stored) const
{
    return isMissingValue(stored) ? stored : stored * 1.8 + 32;
}

double PKFahrenheitUnits::fromDisplay(double display) const
{
    return isMissingValue(display) ? display : (display - 32) * 0.5555555555555556;
}

std::string PKPercentUnits::format(double display, int precision) const
{
    return PKUnits::format(
        std::isfinite(display) && !isMissingValue(display) ? 100 * display : missingValue, precision);
}

double PKPercentUnits::parse(std::string_view text) const
{
    const double percent = PKUnits::parse(text);
    return isMissingValue(percent) ? percent : percent / 100;
}

std::string PKBalanceUnits::format(double display, int precision) const
{
    // Written as a negation so that NaN, for which both comparisons fail, also ends here.
    if (!(display >= 0 && display <= 1))
        return "--/--";
    if (precision == ownPrecision)
        precision = this->precision();

    const double right = 100 * display;
    const int decimals = precision < 0 ? -precision : 0;
    auto left = formatString("%'.*f", decimals, 100 - right);
    auto rest = formatString("%'.*f", decimals, right);
    if (!isPlainPrecision(precision)) {
        left = PKApp::current()->trimNumberZeros(left);
        rest = PKApp::current()->trimNumberZeros(rest);
    }
    return left + '/' + rest;
}

double PKBalanceUnits::parse(std::string_view text) const
{
    const size_t slash = text.find('/');
    // A text without a slash is the right share: "52/48" and "48" both give 0.48.
    return PKPercentUnits::parse(slash == text.npos ? text : text.substr(slash + 1));
}

std::string PKPhenotypeUnits::format(double display, int) const
{
    return std::string(phenotypeName(isMissingValue(display) ? 0 : unsigned(roundToInt(display))));
}

std::string PKEnglishDistanceUnits::formatDisplayWithLabel(double stored, int precision) const
{
    static const PKUnits feet(UnitsKey::ft, 0, "ft", 3280.84);
    // Feet keep their own precision of 0, whatever the caller asked for: 0.1 km is 328.084 and
    // shows as 328.
    const bool isShort = stored > 0 && stored < 0.25 && !nearlyEqual(stored, 0);
    return isShort ? feet.formatDisplayWithLabel(stored) : PKUnits::formatDisplayWithLabel(stored, precision);
}

std::string PKMetricDistanceUnits::formatDisplayWithLabel(double stored, int precision) const
{
    static const PKUnits meters(UnitsKey::meters, 0, "m", 1000);
    // Zero, negative distances and those from 1 km on go to the base class, with the caller's
    // precision.
    const bool isShort = stored > 0 && stored < 1 && !nearlyEqual(stored, 0);
    return isShort ? meters.formatDisplayWithLabel(stored)
                   : PKUnits::formatDisplayWithLabel(stored, precision);
}
