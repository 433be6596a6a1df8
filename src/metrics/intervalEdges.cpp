#include "core/text/numbers.h"
#include "metrics/intervals.h"

#include <algorithm>

namespace {
int signOf(double value)
{
    return (value > 0) - (value < 0);
}

// Where the curvature changes its sign: 1 at the steepest point of a rise, -1 at that of a fall. The ends of
// a straight part are marked, too.
std::vector<int> findInflections(std::span<const double> series)
{
    const size_t count = series.size();
    std::vector<int> curvature(count);
    for (size_t i = 1; i + 1 < count; ++i)
        curvature[i] = signOf(series[i - 1] - 2 * series[i] + series[i + 1]);

    std::vector<int> inflections(count);
    for (size_t i = 1; i + 1 < count; ++i) {
        const int turn = curvature[i] - curvature[i - 1];
        inflections[i] = -signOf(turn);
        // A turn through zero takes two steps but is one inflection.
        const bool isHalf = turn == 1 || turn == -1;
        if (isHalf && i + 2 < count && curvature[i + 1] - curvature[i] == turn)
            ++i;
    }
    return inflections;
}
} // namespace

std::vector<double> findEdges(std::span<const double> smoothed)
{
    // Smaller changes are no edges: smoothing alters the last digits of a constant series.
    double noise = 0;
    for (double value : smoothed)
        noise = std::max(noise, 1e-12 * std::fabs(value));

    const std::vector<int> inflections = findInflections(smoothed);
    std::vector<double> strengths(smoothed.size());
    for (size_t i = 1; i + 1 < smoothed.size(); ++i) {
        const double change = (smoothed[i] - smoothed[i - 1]) * inflections[i];
        strengths[i] = change > noise ? change : 0;
    }

    const double threshold = std::min(triangleThreshold(strengths).value_or(0), isodataThreshold(strengths));
    for (size_t i = 0; i < strengths.size(); ++i)
        strengths[i] = strengths[i] >= threshold ? strengths[i] * inflections[i] : 0;
    return strengths;
}

std::optional<double> triangleThreshold(std::span<const double> values)
{
    constexpr unsigned bins = 64;
    if (values.empty())
        return std::nullopt;
    const auto [lowest, highest] = std::ranges::minmax(values);
    if (!(lowest < highest))
        return std::nullopt;
    const double width = (highest - lowest) / bins;
    std::vector<double> histogram(bins);
    for (double value : values)
        ++histogram[std::min(size_t((value - lowest) / width), size_t(bins) - 1)];

    // A line joins the peak among the weakest values with the one among the strongest.
    const auto begin = histogram.begin();
    const auto strong = std::max_element(begin + int(0.8 * bins - 1), histogram.end());
    auto weak = begin + int(0.05 * bins - 1);
    for (auto bin = weak; bin != begin && *bin < *strong;) {
        --bin;
        if (*bin > *weak)
            weak = bin;
    }
    const double slope = strong == weak ? 0 : (*strong - *weak) / double(strong - weak);

    // The bin farthest from the line is the bend; of equal ones that nearest to the higher peak.
    double farthest = -1;
    auto bend = weak;
    for (auto bin = weak + 1; bin < strong; ++bin) {
        const double onLine = *weak + slope * double(bin - weak);
        const double distance = std::fabs(onLine - *bin) / std::hypot(slope, 1);
        if (distance > farthest || (slope > 0 && distance == farthest)) {
            farthest = distance;
            bend = bin;
        }
    }
    return double(bend - begin) * width;
}

double isodataThreshold(std::span<const double> values)
{
    constexpr double tolerance = 0.01;
    if (values.empty())
        return 0;
    const auto [lowest, highest] = std::ranges::minmax(values);
    double threshold = (lowest + highest) / 2;
    if (nearlyEqual(threshold, highest) || std::fabs((threshold - highest) / threshold) <= tolerance)
        return threshold;
    for (int refinement = 0; refinement < 39; ++refinement) {
        double sums[2] = {};
        double counts[2] = {};
        for (double value : values) {
            sums[value >= threshold] += value;
            ++counts[value >= threshold];
        }
        const double previous = threshold;
        threshold = (sums[0] / counts[0] + sums[1] / counts[1]) / 2;
        if (std::fabs((threshold - previous) / threshold) <= tolerance)
            break;
    }
    return threshold;
}
