#pragma once

#include "core/graphics/PKColor.h"
#include "core/text/numbers.h"

enum class ScaleType : int32_t { Linear = 0, Logarithmic = 1 };

// How a chart draws the axis of one unit. The limits are stored values; a missing one is automatic.
class PKAxisConfig : public PKObject {
public:
    bool compareObjects(const PKObject& other) const override;
    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;

    double minimum = missingValue;
    double maximum = missingValue;
    ScaleType scaleType = ScaleType::Linear;
    PKColor color { 0, 0, 0, 0 }; // written, but never read back
    bool showsGridLines = false;
    bool showsLabel = true;
    bool isInverted = false;
};

class PKXAxisConfig final : public PKAxisConfig { };

// Begins at 0, which gives way where it would hide values (minimumGivesWay).
class PKYAxisConfig final : public PKAxisConfig {
public:
    PKYAxisConfig() { minimum = 0; }
};
