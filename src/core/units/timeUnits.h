#pragma once

#include "core/units/PKUnits.h"

// Durations in seconds; the key decides how they read: "1:05:09", "1 hour 5 minutes", "1h5m".
class PKDurationUnits final : public PKUnits {
public:
    using PKUnits::PKUnits;
    std::unique_ptr<PKUnits> clone() const override { return std::make_unique<PKDurationUnits>(*this); }
    std::string format(double display, int precision = ownPrecision) const override;
    double parse(std::string_view text) const override;
    // A clock text explains itself: no label.
    std::string formatDisplayWithLabel(double stored, int precision = ownPrecision) const override
    {
        return formatDisplay(stored, precision);
    }
};

// Durations as expressions write them: "1:05:09.5" in every language.
const PKUnits& expressionDurationUnits();

// Decimal minutes per distance, written as "4:35". The precision counts in seconds.
class PKPaceUnits final : public PKUnits {
public:
    using PKUnits::PKUnits;
    std::unique_ptr<PKUnits> clone() const override { return std::make_unique<PKPaceUnits>(*this); }
    std::string format(double display, int precision = ownPrecision) const override;
    double parse(std::string_view text) const override;
    double ceilToPrecision(double display) const override;
    double floorToPrecision(double display) const override;
    double roundToPrecision(double display) const override;
};

// Day numbers, shown as a date or as the week, month or year that holds it. The display value of the latter
// three counts weeks, months or years since 1901, with a fraction.
class PKDateUnits final : public PKUnits {
public:
    using PKUnits::PKUnits;
    std::unique_ptr<PKUnits> clone() const override { return std::make_unique<PKDateUnits>(*this); }
    double toDisplay(double stored) const override;
    double fromDisplay(double display) const override;
    std::string format(double display, int precision = ownPrecision) const override;
    double parse(std::string_view text) const override; // a day number, whatever the key
};
