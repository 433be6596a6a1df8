#include "metrics/PKMeanMaxSweep.h"

#include "core/objects/PKThread.h"
#include "core/samples/PKVector.h"
#include "core/time/PKDate.h"

#include <algorithm>
#include <limits>
#include <numeric>

// How much rounding may take from a length: 0.3 to 0.5 km is still 0.2 km.
static constexpr double spanTolerance = 1e-7;

// If at least this share of a stretch has values, its gaps do not count as zero. The last digits make up for
// rounding: 49 of 50 samples are enough, whatever the steps.
static constexpr double nearlyComplete = 0.98 - 1e-9;

// How far from the beginning each sample starts, and where the last one ends. The steps beside a missing
// position have no length, as nothing is known there.
static std::vector<double> distancesFromStart(const PKMeanMaxSweep::Positions& positions, size_t count)
{
    std::vector<double> distances(count + 1);
    double origin = positions.previous;
    for (size_t i = 0; i < count; ++i) {
        double position = i < positions.values.size() ? positions.values[i] : missingValue;
        if (isMissingValue(position))
            origin = missingValue;
        else if (isMissingValue(origin))
            origin = position - distances[i];
        distances[i + 1] = isMissingValue(origin) ? distances[i] : position - origin;
    }
    return distances;
}

PKMeanMaxSweep::PKMeanMaxSweep(Positions x, std::span<const double> values, Positions weights)
    : _x(x)
    , _values(values)
    , _reach(distancesFromStart(x, values.size()))
    , _sums(values.size() + 1)
{
    const std::vector<double> weighed = distancesFromStart(weights, values.size());
    double largest = 0;
    double heaviest = 0;
    double lowestValue = missingValue;
    double highestValue = -missingValue;
    for (size_t i = 0; i < values.size(); ++i) {
        Sums sums = _sums[i];
        double weight = weighed[i + 1] - weighed[i];
        sums.total = weighed[i + 1];
        if (!isMissingValue(values[i])) {
            sums.valid += weight;
            sums.weighted += weight * values[i];
            heaviest = std::max(heaviest, std::fabs(weight));
            lowestValue = std::min(lowestValue, values[i]);
            highestValue = std::max(highestValue, values[i]);
        }
        largest = std::max(largest, std::fabs(sums.weighted));
        _sums[i + 1] = sums;
    }
    _roundingError = 4 * std::numeric_limits<double>::epsilon() * largest;
    if (heaviest > 0 && highestValue > lowestValue)
        _samplesPerLack = 1 / (heaviest * (highestValue - lowestValue));
}

void PKMeanMaxSweep::findBest(PKMeanMaxEntry& entry, GapMode gaps) const
{
    const double target = entry.targetSpan;
    const auto count = uint32_t(_values.size());
    entry = PKMeanMaxEntry(target);

    auto divisorOf = [gaps](const Sums& sums) {
        if (gaps == GapMode::LeftOut || sums.valid == sums.total || sums.valid / sums.total >= nearlyComplete)
            return sums.valid;
        return sums.total;
    };
    Stretch best;
    double highest = -std::numeric_limits<double>::infinity();
    auto consider = [&](const Stretch& stretch) {
        Sums sums = sumsBetween(stretch.first, stretch.end);
        trim(sums, stretch);
        if (!(sums.valid > 0))
            return;
        // Of stretches whose means differ only by rounding, the earliest stays.
        double divisor = divisorOf(sums);
        if (sums.weighted - _roundingError > highest * divisor) {
            highest = sums.weighted / divisor;
            best = stretch;
        }
    };

    uint32_t end = 0;
    for (uint32_t first = 0; first < count; ++first) {
        const double goal = _reach[first] + target;
        const bool afterPause = first && gaps == GapMode::CountsAsZero && isGap(first - 1);
        for (; end < count && _reach[end] < goal - spanTolerance; ++end) {
            // The best stretch may begin within a pause and end with a sample.
            if (afterPause)
                consider({ first, end, goal - _reach[end] });
        }
        if (_reach[end] < goal - spanTolerance) {
            // The data ends here: the last stretch of full length begins within the sample just passed.
            if (first)
                consider({ first, end, goal - _reach[end] });
            break;
        }
        const Sums sums = sumsBetween(first, end);
        const double lacking = highest * sums.valid - sums.weighted;
        if (highest < 0 || lacking < 0) {
            consider({ first, end, 0, end && isGap(end - 1) ? std::max(_reach[end] - goal, 0.0) : 0 });
            continue;
        }
        // Even without its gaps, this stretch has no higher mean than the best one. Skips those after it that
        // cannot have one either.
        const uint32_t lower = countLowerAfter(first, end, target, lacking);
        first += lower;
        end += lower;
    }
    if (std::isinf(highest))
        return;

    // Adds up anew, as running sums of a whole ride cost the last digits.
    Sums sums = addUp(best.first, best.end);
    trim(sums, best);
    entry.bestMean = sums.weighted / divisorOf(sums);
    entry.bestStart = positionBefore(best.first) - best.reachBack;
    entry.bestEnd = positionBefore(best.end) - best.surplus;
}

// How many samples both ends can skip without missing a better stretch. After the skip the stretch must just
// reach its length: with one sample less it would be too short.
uint32_t PKMeanMaxSweep::countLowerAfter(uint32_t first, uint32_t end, double length, double lacking) const
{
    const double left = double(_values.size()) - std::max(first, end);
    auto samples = uint32_t(std::min(lacking * _samplesPerLack, left));
    for (; samples > 1; samples /= 2) {
        const double goal = _reach[first + samples] + length - spanTolerance;
        if (_reach[end + samples] >= goal && _reach[end + samples - 1] < goal)
            return samples;
    }
    return 0;
}

PKMeanMaxSweep::Sums PKMeanMaxSweep::sumsBetween(uint32_t first, uint32_t end) const
{
    const Sums& before = _sums[first];
    const Sums& after = _sums[end];
    return { after.total - before.total, after.valid - before.valid, after.weighted - before.weighted };
}

PKMeanMaxSweep::Sums PKMeanMaxSweep::addUp(uint32_t first, uint32_t end) const
{
    Sums sums;
    for (uint32_t i = first; i < end; ++i) {
        double weight = _sums[i + 1].total - _sums[i].total;
        sums.total += weight;
        if (!isGap(i)) {
            sums.valid += weight;
            sums.weighted += weight * _values[i];
        }
    }
    return sums;
}

void PKMeanMaxSweep::trim(Sums& sums, const Stretch& stretch) const
{
    if (stretch.reachBack > 0) {
        uint32_t before = stretch.first - 1;
        double weight = stretch.reachBack * weightPerSpan(before);
        sums.total += weight;
        if (!isGap(before)) {
            sums.valid += weight;
            sums.weighted += weight * _values[before];
        }
    }
    if (stretch.surplus > 0)
        sums.total -= stretch.surplus * weightPerSpan(stretch.end - 1);
}

double PKMeanMaxSweep::weightPerSpan(uint32_t sample) const
{
    double span = _reach[sample + 1] - _reach[sample];
    return span > 0 ? (_sums[sample + 1].total - _sums[sample].total) / span : 0;
}

double PKMeanMaxSweep::positionBefore(uint32_t sample) const
{
    for (uint32_t i = sample; i > 0; --i) {
        if (!isMissingValue(_x.values[i - 1]))
            return _x.values[i - 1];
    }
    if (!isMissingValue(_x.previous))
        return _x.previous;
    auto first = std::ranges::find_if_not(_x.values, isMissingValue);
    return first == _x.values.end() ? 0 : *first;
}

bool computeMeanMaxWindows(const PKVector& span, const PKVector& value, const PKVector& weight, GapMode gaps,
    std::vector<PKMeanMaxEntry>& windows, const PKThread* thread)
{
    if (span.count() != value.count())
        return false;
    const std::vector<double> x = span.values();
    const std::vector<double> values = value.values();
    const std::vector<double> weights = &weight == &span ? x : weight.values();
    const PKMeanMaxSweep sweep({ x, span.previousValue() }, values, { weights, weight.previousValue() });
    for (PKMeanMaxEntry& window : windows) {
        if (thread && thread->shouldQuit())
            return false;
        sweep.findBest(window, gaps);
    }
    return true;
}

bool computeMeanMaxWindowsByStep(std::span<const double> days, std::span<const double> values,
    std::vector<PKMeanMaxEntry>& windows, const PKThread* thread)
{
    double firstDay = lastDayNumber;
    double lastDay = 0;
    for (double day : days) {
        if (isMissingValue(day))
            continue;
        firstDay = std::min(firstDay, std::floor(day));
        lastDay = std::max(lastDay, std::floor(day));
    }
    if (firstDay < 0 || lastDay > lastDayNumber || firstDay > lastDay)
        return false;

    std::vector<double> calendar(size_t(lastDay - firstDay) + 1);
    std::vector<double> sums(calendar.size(), 0.0);
    std::iota(calendar.begin(), calendar.end(), firstDay);
    for (size_t i = 0; i < days.size() && i < values.size(); ++i) {
        if (!isMissingValue(days[i]) && !isMissingValue(values[i]))
            sums[size_t(std::floor(days[i]) - firstDay)] += values[i];
    }
    const PKMeanMaxSweep::Positions steps { calendar, firstDay - 1 };
    const PKMeanMaxSweep sweep(steps, sums, steps);
    for (PKMeanMaxEntry& window : windows) {
        if (thread && thread->shouldQuit())
            return false;
        PKMeanMaxEntry wholeDays(std::ceil(window.targetSpan));
        sweep.findBest(wholeDays, GapMode::CountsAsZero);
        wholeDays.targetSpan = window.targetSpan;
        window = wholeDays;
    }
    return true;
}
