#pragma once

#include "core/samples/PKVector.h"

#include <map>

// Where the next stacked bar of a chart begins at each x, upwards and downwards.
struct PKStackTotals {
    std::map<double, double> positive;
    std::map<double, double> negative;
};

// How far an x may be off after an offset was added to it and taken away again, which leaves a trace in the
// last digits.
inline double traceAt(double x)
{
    return 1e-11 * std::max(1.0, std::fabs(x));
}

// The number of the day, week, month or year of x, on an axis of these.
inline double periodOf(double x)
{
    return std::floor(x + traceAt(x));
}

// The samples of a series as plain numbers, with their extents. They are read once, on the thread that builds
// the chart, and never change: any number of plots can share them.
class PKPlotSamples {
public:
    using Shared = std::shared_ptr<const PKPlotSamples>;

    struct Column {
        Column() = default;
        explicit Column(const PKVector&);
        explicit Column(std::vector<double>);

        std::vector<double> values; // of texts: their indexes
        bool isText = false;
        double minimum = missingValue; // missing without any value, as the maximum
        double maximum = missingValue;
        bool ascending = true;
        bool complete = true; // none is missing
        double previous = missingValue; // just before the range

        uint32_t count() const { return uint32_t(values.size()); }
        bool isEmpty() const { return values.empty(); }
        double at(uint32_t index) const { return index < values.size() ? values[index] : missingValue; }
    };

    static Shared make(const PKVector& x, const PKVector& y, const PKVector& link = {});
    // These samples as bars on top of the totals, which grow by them: y holds the tops, base the bottoms.
    Shared stackedOn(PKStackTotals&) const;

    // The samples from the last one before the span to the first one after it, as [first, end). All of them
    // where x does not ascend.
    std::pair<uint32_t, uint32_t> indexesAround(double from, double to) const;
    // Both answer noIndex when there is none.
    uint32_t nearestToX(double) const;
    uint32_t nearestInPeriod(double x) const; // rather one that has a y

    Column x;
    Column y;
    std::vector<double> base;
    PKVector link;
};
