#pragma once

#include <algorithm>
#include <cmath>

// Converts between an axis' display values and its pixels. A plain value, for loops over many samples.
struct AxisScale {
    double minimum = 0;
    double pixelsPerUnit = 1; // for each power of ten when logarithmic
    double lastPixel = 0;
    bool logarithmic = false;
    bool reversed = false; // the minimum lies at the last pixel

    float toPixel(double value) const
    {
        if (logarithmic && value <= 0)
            return 0;
        const double distance = (logarithmic ? std::log10(value / minimum) : value - minimum) * pixelsPerUnit;
        // Far outside any screen, and still a number that a float counts exactly. A NaN ends there too.
        constexpr double farthest = 4e6;
        return float(std::max(-farthest, std::min(farthest, reversed ? lastPixel - distance : distance)));
    }

    double toValue(double pixel) const
    {
        const double units = (reversed ? lastPixel - pixel : pixel) / pixelsPerUnit;
        return logarithmic ? std::pow(10, units) * minimum : units + minimum;
    }
};
