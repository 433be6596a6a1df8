#pragma once

#include "athlete/document/PKAthleteDocument.h"

// What the dialog of a tile edits, and within which bounds.
struct TileSettings {
    struct Bounds {
        double least;
        double most;
    };
    std::string_view title;
    std::string_view pageName;
    PKAlertLimits PKAthleteFields::*limits;
    int limitPrecision;
    Bounds alertLow, alertHigh, warningLow, warningHigh;
    double PKAthleteFields::*constant = nullptr; // days; not every tile has one
    std::string_view constantCaption = {};
    Bounds constantBounds = {};
};

inline constexpr TileSettings ctlSettings { "CTL Preferences", "ctlpreferences", &PKAthleteFields::ctlLimits,
    0, { 0, 500 }, { 0, 500 }, { 0, 500 }, { 0, 500 }, &PKAthleteFields::ctlConstant, "CTL Constant",
    { 24, 84 } };
inline constexpr TileSettings atlSettings { "ATL Preferences", "atlpreferences", &PKAthleteFields::atlLimits,
    0, { 0, 500 }, { 0, 500 }, { 0, 500 }, { 0, 500 }, &PKAthleteFields::atlConstant, "ATL Constant",
    { 3, 24 } };
inline constexpr TileSettings tsbSettings { "TSB Preferences", "tsbpreferences", &PKAthleteFields::tsbLimits,
    0, { -500, 500 }, { 0, 500 }, { -500, 500 }, { 0, 500 } };
inline constexpr TileSettings rampSettings { "RAMP Preferences", "ramppreferences",
    &PKAthleteFields::rampLimits, -1, { -50, 50 }, { -50, 50 }, { -50, 50 }, { 0, 500 },
    &PKAthleteFields::rampConstant, "Ramp Constant", { 7, 56 } };

// The constant to store for a typed number. Fitness never fades faster than fatigue.
double acceptedConstant(const TileSettings&, const PKAthleteFields&, double typed);
// The limits keep their order: alert, warning, warning, alert. One that is not set counts as 0.
double acceptedLimit(const TileSettings&, const PKAlertLimits&, double PKAlertLimits::*limit, double typed);
