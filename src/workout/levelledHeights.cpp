#include "workout/levelledHeights.h"

#include "core/text/numbers.h"

#include <algorithm>
#include <cmath>

namespace {

// Samples between two high steps, as rows. The first and the last have a height.
struct Part {
    size_t first;
    size_t last;
    double duration;
    // Whether the step before the part was faster than anybody moves. After any other high step the athlete
    // really was there: she went on during a pause, or took a cable car.
    bool beginsWithJump;
};

std::vector<Part> partsBetweenSteps(const std::vector<double>& times, const std::vector<double>& heights)
{
    constexpr double highestStep = 30;
    constexpr double fastest = 10; // m/s
    std::vector<Part> parts;
    for (size_t row = 0; row < std::min(times.size(), heights.size()); ++row) {
        if (isMissingValue(times[row]) || isMissingValue(heights[row]))
            continue;
        if (parts.empty()) {
            parts.push_back({ row, row, 0, false });
            continue;
        }
        Part& part = parts.back();
        const double step = std::fabs(heights[row] - heights[part.last]);
        if (step > highestStep) {
            parts.push_back({ row, row, 0, step > fastest * (times[row] - times[part.last]) });
            continue;
        }
        part.last = row;
        part.duration = times[row] - times[part.first];
    }
    return parts;
}

// Whether the heights of a part are wrong. It is short then, and a jump leads to it or away from it. At
// either end of the recording any high step to a long part will do, as nothing on the other side speaks for
// the short one.
bool isDropout(const std::vector<Part>& parts, size_t i, double shortest)
{
    const bool hasPrevious = i > 0, hasNext = i + 1 < parts.size();
    if (parts[i].duration >= shortest)
        return false;
    if (parts[i].beginsWithJump || (hasNext && parts[i + 1].beginsWithJump))
        return true;
    return hasPrevious != hasNext && parts[hasPrevious ? i - 1 : i + 1].duration >= shortest;
}

// By how much to raise a part that stands this far below the one beside it. A jump is closed. Any other step
// may be a climb during a pause: the part is raised like the one beside it, or not at all where the device
// has found the right level again, whichever leaves the smaller step.
double metresToRaise(double metresBelow, bool isJump, double raisedBeside)
{
    if (isJump)
        return metresBelow;
    return std::fabs(metresBelow - raisedBeside) < std::fabs(metresBelow) ? raisedBeside : 0;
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
    std::vector<Part> parts = partsBetweenSteps(times, heights);
    // The shortest go first: good heights between two dropouts are one part again without them.
    for (const double shortest : { 5.0, 20.0, 60.0 }) {
        if (parts.size() < 2)
            return heights;
        const size_t longest = std::ranges::max_element(parts, {}, &Part::duration) - parts.begin();
        for (size_t i = 0; i < parts.size(); ++i)
            if (i != longest && isDropout(parts, i, shortest))
                std::fill(
                    heights.begin() + parts[i].first, heights.begin() + parts[i].last + 1, missingValue);
        parts = partsBetweenSteps(times, heights);
    }
    // Parts that are left beyond a jump were measured from another level: their climbs count, the jump does
    // not.
    const size_t kept = std::ranges::max_element(parts, {}, &Part::duration) - parts.begin();
    double metres = 0;
    for (size_t i = kept + 1; i < parts.size(); ++i) {
        metres = metresToRaise(
            heights[parts[i - 1].last] - heights[parts[i].first], parts[i].beginsWithJump, metres);
        raise(heights, parts[i], metres);
    }
    metres = 0;
    for (size_t i = kept; i-- > 0;) {
        metres = metresToRaise(
            heights[parts[i + 1].first] - heights[parts[i].last], parts[i + 1].beginsWithJump, metres);
        raise(heights, parts[i], metres);
    }
    return heights;
}
