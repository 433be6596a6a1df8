#include "workout/levelledHeights.h"

#include "core/text/numbers.h"

#include <algorithm>
#include <cmath>

namespace {

// Samples between two jumps, as rows. Both have a height.
struct Part {
    size_t first;
    size_t last;
    double duration;
};

std::vector<Part> partsBetweenJumps(const std::vector<double>& times, const std::vector<double>& heights)
{
    constexpr double highestStep = 30; // m
    constexpr double fastest = 10; // m/s
    std::vector<Part> parts;
    for (size_t row = 0; row < std::min(times.size(), heights.size()); ++row) {
        if (isMissingValue(times[row]) || isMissingValue(heights[row]))
            continue;
        if (!parts.empty()) {
            Part& part = parts.back();
            const double step = std::fabs(heights[row] - heights[part.last]);
            if (step <= highestStep || step <= fastest * (times[row] - times[part.last])) {
                part.last = row;
                part.duration = times[row] - times[part.first];
                continue;
            }
        }
        parts.push_back({ row, row, 0 });
    }
    return parts;
}

void raise(std::vector<double>& heights, const Part& part, double metres)
{
    for (size_t row = part.first; row <= part.last; ++row)
        if (!isMissingValue(heights[row]))
            heights[row] += metres;
}

} // namespace

std::vector<double> levelledHeights(const std::vector<double>& times, std::vector<double> heights)
{
    std::vector<Part> parts = partsBetweenJumps(times, heights);
    // The shortest go first: good heights between two dropouts are one part again without them.
    for (const double shortest : { 5.0, 20.0, 60.0 }) {
        if (parts.size() < 2)
            return heights;
        const size_t longest = std::ranges::max_element(parts, {}, &Part::duration)->first;
        for (const Part& part : parts)
            if (part.duration < shortest && part.first != longest)
                std::fill(heights.begin() + part.first, heights.begin() + part.last + 1, missingValue);
        parts = partsBetweenJumps(times, heights);
    }
    // What is left stood on another level for a while: its climbs count, the jumps do not.
    const size_t kept = std::ranges::max_element(parts, {}, &Part::duration) - parts.begin();
    for (size_t i = kept + 1; i < parts.size(); ++i)
        raise(heights, parts[i], heights[parts[i - 1].last] - heights[parts[i].first]);
    for (size_t i = kept; i-- > 0;)
        raise(heights, parts[i], heights[parts[i + 1].first] - heights[parts[i].last]);
    return heights;
}
