#pragma once

#include "charts/contents/layoutGraphContent.h"

#include <optional>
#include <vector>

using AxisRange = std::pair<double, double>; // minimum and maximum

// The level that shows all of a chart, and those that the user has zoomed to since.
class PKZoomHistory {
public:
    bool isEmpty() const { return _base.empty(); }
    // Called after every build. Zoomed levels stay as far as they still hold data.
    void setBase(PKZoomLevel);
    PKZoomLevel current() const;

    void zoomIn(std::string_view unitsKey, AxisRange);
    bool zoomOut(); // false at the base
    void reset() { _zoomed.clear(); }

    // How far an axis that shows this can be panned. Without a base there is no limit.
    std::optional<AxisRange> panLimits(std::string_view unitsKey, AxisRange shown) const;

private:
    struct Level {
        std::string unitsKey;
        AxisRange range;
    };
    PKZoomLevel _base;
    std::vector<Level> _zoomed;
};

// The range moved so that the value "grabbed" comes to lie where the value "target" is. It keeps its width.
AxisRange pannedRange(
    AxisRange, double grabbed, double target, bool logarithmic, std::optional<AxisRange> limits);
