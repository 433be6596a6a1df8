#pragma once

#include "core/samples/PKMeanMaxEntry.h"

#include <cstdint>
#include <span>

class PKThread;
class PKVector;

// What a sample without a value does to the mean of a stretch.
enum class GapMode {
    CountsAsZero, // unless at most two per cent of the stretch are missing
    LeftOut
};

// Finds the stretch of a given length with the highest mean. Sample k covers x from sample k - 1 up to
// itself, so a pause in the recording is one long sample without a value.
class PKMeanMaxSweep {
public:
    struct Positions {
        std::span<const double> values;
        double previous = missingValue; // where the first sample begins
    };
    // The weights say how much each sample counts in a mean: x itself, or the times where x is a distance.
    // All arrays are borrowed.
    PKMeanMaxSweep(Positions x, std::span<const double> values, Positions weights);

    void findBest(PKMeanMaxEntry&, GapMode) const;

private:
    struct Sums {
        double total = 0; // weight of all samples
        double valid = 0; // of those that have a value
        double weighted = 0;
    };
    struct Stretch {
        uint32_t first = 0;
        uint32_t end = 0; // one past the last sample
        double reachBack = 0; // how much of the sample before the first belongs to it
        double surplus = 0; // how much of the last sample does not
    };

    uint32_t countLowerAfter(uint32_t first, uint32_t end, double length, double lacking) const;
    Sums sumsBetween(uint32_t first, uint32_t end) const;
    Sums addUp(uint32_t first, uint32_t end) const;
    void trim(Sums&, const Stretch&) const;
    double weightPerSpan(uint32_t sample) const;
    double positionBefore(uint32_t sample) const;
    bool isGap(uint32_t sample) const { return isMissingValue(_values[sample]); }

    Positions _x;
    std::span<const double> _values;
    // Length and sums before each sample: those of a stretch are the difference of two elements.
    std::vector<double> _reach;
    std::vector<Sums> _sums;
    double _roundingError = 0; // of such a difference
    double _samplesPerLack = 0; // how many samples a stretch must move on to gain 1 in its weighted sum
};

// Finds the best stretch for each entry, whatever their order. False when span and value differ in size, or
// when the thread was asked to quit; the entries then mean nothing.
[[nodiscard]] bool computeMeanMaxWindows(const PKVector& span, const PKVector& value, const PKVector& weight,
    GapMode, std::vector<PKMeanMaxEntry>&, const PKThread* = nullptr);

// As computeMeanMaxWindows, but over calendar days: the values of a day are added up, and a day without any
// counts as zero. False when there is no day, when one lies outside the calendar, or when the thread was
// asked to quit.
[[nodiscard]] bool computeMeanMaxWindowsByStep(std::span<const double> days, std::span<const double> values,
    std::vector<PKMeanMaxEntry>&, const PKThread* = nullptr);
