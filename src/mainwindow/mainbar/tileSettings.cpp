/*
 * Turns a typed number into one that may be stored, by rounding it and holding it within the
 * tile's bounds and its stored neighbours. Nothing is stored here.
 */
#include "mainwindow/mainbar/tileSettings.h"

#include <algorithm>

double acceptedConstant(const TileSettings& tile, const PKAthleteFields& athlete, double typed)
{
    const double days = std::clamp(
        roundToDecimals(Exponent(0), typed), tile.constantBounds.least, tile.constantBounds.most);
    // The other constant is applied after the bounds and wins over them: a CTL constant typed as
    // 30 beside a stored ATL constant of 40 becomes 40.
    if (tile.constant == &PKAthleteFields::ctlConstant)
        return std::max(days, athlete.atlConstant);
    if (tile.constant == &PKAthleteFields::atlConstant)
        return std::min(days, athlete.ctlConstant);
    return days;
}

double acceptedLimit(
    const TileSettings& tile, const PKAlertLimits& stored, double PKAlertLimits::*limit, double typed)
{
    const auto rounded = [&](double value) {
        return isMissingValue(value) ? 0 : roundToDecimals(Exponent(tile.limitPrecision), value);
    };
    // Where the bounds cross, the lower one wins.
    const auto between = [&](double below, double above, TileSettings::Bounds bounds) {
        // With alertLow at 60 and warningHigh not set, a warningLow typed as 80 on the CTL tile
        // first drops to 0 and then rises to 60.
        return std::max({ std::min({ rounded(typed), above, bounds.most }), below, bounds.least });
    };
    if (limit == &PKAlertLimits::alertLow)
        return between(tile.alertLow.least, rounded(stored.warningLow), tile.alertLow);
    if (limit == &PKAlertLimits::warningLow)
        return between(rounded(stored.alertLow), rounded(stored.warningHigh), tile.warningLow);
    if (limit == &PKAlertLimits::warningHigh)
        return between(rounded(stored.warningLow), rounded(stored.alertHigh), tile.warningHigh);
    return between(rounded(stored.warningHigh), tile.alertHigh.most, tile.alertHigh);
}
