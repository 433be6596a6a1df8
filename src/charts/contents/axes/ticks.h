#pragma once

#include "charts/contents/axes/AxisScale.h"
#include "core/units/PKUnits.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

class PKFont;

// Seconds that read well as times; they suit plain numbers too.
inline constexpr double clockSteps[]
    = { 1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600, 7200, 18000, 36000, 86400 };

std::vector<double> multiplesBetween(double minimum, double maximum, double step); // both included
std::string tickText(const PKUnits&, double value, int precision = ownPrecision);
float labelWidth(const PKFont&, std::string_view text);

double finestYStep(const PKUnits&); // in display values: a watt, a second of a pace, a percent

// Ascending. None when the axis is too short for two.
std::vector<double> yTickValues(
    const PKUnits&, double minimum, double maximum, float height, float lineHeight);

struct XTick {
    std::string text; // empty where there is room for the mark only
    float mark; // pixels of the axis
    float left;
    float width; // may be less than the text needs
    bool isLowered = false; // into a second row
};

struct XAxisShape {
    const PKUnits& units;
    const PKFont& font;
    AxisScale scale;
    double maximum;
    float width;
    float leftmost; // as far as labels may reach
    float rightmost;
    std::span<const std::string> categories;
};

// From left to right, no label touching another. Nothing at all when the axis is too narrow for labels.
std::optional<std::vector<XTick>> xTicks(const XAxisShape&);
