#pragma once

#include "core/units/PKUnits.h"

// Units whose texts are more than a factor and a label.

// A tolerance: "+/-2.5".
class PKErrorUnits final : public PKUnits {
public:
    using PKUnits::PKUnits;
    std::unique_ptr<PKUnits> clone() const override { return std::make_unique<PKErrorUnits>(*this); }
    std::string format(double display, int precision = ownPrecision) const override;
};

// Stored in degrees Celsius.
class PKFahrenheitUnits final : public PKUnits {
public:
    using PKUnits::PKUnits;
    std::unique_ptr<PKUnits> clone() const override { return std::make_unique<PKFahrenheitUnits>(*this); }
    double toDisplay(double stored) const override;
    double fromDisplay(double display) const override;
};

// Display values stay fractions of 1; only their texts are in per cent.
class PKPercentUnits : public PKUnits {
public:
    using PKUnits::PKUnits;
    std::unique_ptr<PKUnits> clone() const override { return std::make_unique<PKPercentUnits>(*this); }
    std::string format(double display, int precision = ownPrecision) const override;
    double parse(std::string_view text) const override;
};

// The right leg's share, written as left and right: 0.48 is "52/48".
class PKBalanceUnits final : public PKPercentUnits {
public:
    using PKPercentUnits::PKPercentUnits;
    std::unique_ptr<PKUnits> clone() const override { return std::make_unique<PKBalanceUnits>(*this); }
    std::string format(double display, int precision = ownPrecision) const override;
    double parse(std::string_view text) const override;
};

// What kind of rider somebody is, as a word.
class PKPhenotypeUnits final : public PKUnits {
public:
    using PKUnits::PKUnits;
    std::unique_ptr<PKUnits> clone() const override { return std::make_unique<PKPhenotypeUnits>(*this); }
    std::string format(double display, int precision = ownPrecision) const override;
};

// Short distances are shown in whole feet or metres.
class PKEnglishDistanceUnits final : public PKUnits {
public:
    using PKUnits::PKUnits;
    std::unique_ptr<PKUnits> clone() const override
    {
        return std::make_unique<PKEnglishDistanceUnits>(*this);
    }
    std::string formatDisplayWithLabel(double stored, int precision = ownPrecision) const override;
};

class PKMetricDistanceUnits final : public PKUnits {
public:
    using PKUnits::PKUnits;
    std::unique_ptr<PKUnits> clone() const override { return std::make_unique<PKMetricDistanceUnits>(*this); }
    std::string formatDisplayWithLabel(double stored, int precision = ownPrecision) const override;
};
