#pragma once

#include "core/objects/PKObject.h"
#include "core/text/numbers.h"

class PKVector;

// Asks for the unit's own precision.
inline constexpr int ownPrecision = 0x7FFFFFFF;
// Up to seven decimals, without trailing zeros.
inline constexpr int automaticPrecision = -8;

// One unit of measure. Stored values are in the base unit of their quantity (km, km/h, s, J, W, kg, m);
// a display value is what the user sees. Precisions are exponents of ten: -2 two decimals, 2 whole hundreds.
class PKUnits : public PKObject {
public:
    PKUnits(std::string_view name, int precision, std::string_view label, double factor);

    const std::string& key() const { return _key; }
    const std::string& label() const { return _label; }
    int precision() const { return _precision; }
    double factor() const { return _factor; }
    bool hasKey(std::string_view key) const { return _key == key; }
    bool hasSameKey(const PKUnits& other) const { return _key == other._key; }

    virtual std::unique_ptr<PKUnits> clone() const { return std::make_unique<PKUnits>(*this); }
    virtual double toDisplay(double stored) const;
    virtual double fromDisplay(double display) const;
    virtual std::string format(double display, int precision = ownPrecision) const;
    virtual double parse(std::string_view text) const; // the display value
    virtual std::string formatDisplay(double stored, int precision = ownPrecision) const;
    virtual double parseDisplay(std::string_view text) const; // the stored value
    virtual std::string formatWithLabel(double display, int precision = ownPrecision) const;
    virtual std::string formatDisplayWithLabel(double stored, int precision = ownPrecision) const;
    virtual double ceilToPrecision(double display) const;
    virtual double floorToPrecision(double display) const;
    virtual double roundToPrecision(double display) const;

    PKVector vectorToDisplay(const PKVector&) const;

    PKUnits(const PKUnits&) = default;

private:
    friend class PKAllUnits; // names its custom units

    std::string _label;
    double _factor = 1;
    int _precision = automaticPrecision;
    std::string _key;
};

// What look-ups answer when they find nothing: key "NONE", no label.
const PKUnits& unitlessUnits();
