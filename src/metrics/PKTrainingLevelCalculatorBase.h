#pragma once

#include "core/keys.h"
#include "core/text/numbers.h"

#include <algorithm>
#include <memory>
#include <span>
#include <string>
#include <vector>

class PKAthleteDocumentBase;
class PKDate;
class PKDocumentBase;
class PKThread;
class PKUnits;

// One level, or zone, of an athlete's intensity on one day. A fast pace is a small number, so there the lower
// intensity has the larger bound. A missing number is an open bound, or something that a scheme does not say.
struct PKTrainingLevel {
    std::string_view name; // "4a"
    std::string_view description; // "Sweetspot"
    double from = missingValue; // towards the lower intensity, in the units of the scheme
    double to = missingValue;
    double fromFraction = missingValue; // of the threshold
    double toFraction = missingValue;
    double fromDuration = missingValue; // seconds for which the power-duration model gives the bound
    double toDuration = missingValue;

    bool contains(double value) const { return std::min(from, to) <= value && value < std::max(from, to); }
};

// What a scheme says about every athlete. Its rows start with the highest intensity, as all levels do.
struct PKTrainingLevelScheme {
    struct Row {
        std::string_view name;
        std::string_view description;
        double fromFraction;
    };

    std::string_view displayName;
    std::string_view column; // above its values in a table
    std::string_view variable; // what it divides, which decides the units
    std::string_view threshold; // the athlete's setting that the fractions are of
    double highestFraction; // where the first row ends
    std::span<const Row> rows;
};

// Divides an athlete's power, heart rate or pace into levels that hold on one day. Their count and their
// names are known before any are built.
class PKTrainingLevelCalculatorBase {
public:
    explicit PKTrainingLevelCalculatorBase(const PKTrainingLevelScheme& scheme)
        : _scheme(scheme)
    {
    }
    virtual ~PKTrainingLevelCalculatorBase() = default;

    std::string_view displayName() const { return _scheme.displayName; }
    unsigned levelCount() const { return unsigned(_scheme.rows.size()); }
    // Index 0 is the highest intensity; past the last one there is no name.
    std::string_view levelName(unsigned index) const;
    std::string_view levelDescription(unsigned index) const;
    // The units of the bounds are those in which the document shows such values.
    const PKUnits& units(const PKDocumentBase*) const;

    // Replaces the levels. There are none when a thread was asked to quit, or when no model fits the
    // athlete's rides.
    virtual void buildLevels(PKAthleteDocumentBase&, const PKDate&, PKThread* = nullptr) = 0;
    const std::vector<PKTrainingLevel>& levels() const { return _levels; }
    const PKTrainingLevel* findLevel(double value) const; // null when none contains it
    // A table in the markup of styled texts, lowest level first; empty without levels.
    std::string levelsText() const;

protected:
    // Builds the levels as fractions of the threshold. When that is missing, no value is in any level.
    void divideThreshold(double threshold);

    const PKTrainingLevelScheme& _scheme;
    const PKUnits* _units = nullptr; // of the last build
    std::vector<PKTrainingLevel> _levels;
};

// By the key that settings and expressions hold, in lower case; null for another key.
std::unique_ptr<PKTrainingLevelCalculatorBase> createTrainingLevelCalculator(std::string_view key);
