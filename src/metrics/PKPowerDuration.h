#pragma once

#include "core/phenotypes.h"
#include "core/text/numbers.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string_view>

// How long an athlete can hold which power. An anaerobic reserve runs out within minutes. An aerobic power
// sets in within one minute, and declines slowly from the duration dmax on:
//
//   power(t) = frc / t * (1 - exp(-t / tau1)) + (ftp + s * ln(t / dmax) beyond dmax) * (1 - exp(-t / tau2))
//
// Powers are in watts or watts per kilogram, as the points are, and work in joules or joules per kilogram.
class PKPowerDuration {
public:
    using Points = std::map<uint32_t, double>; // power by whole seconds

    // Raise it when the fit finds other models: the models of days and the training levels that were kept
    // are worked out anew.
    static constexpr unsigned fitVersion = 2;

    PKPowerDuration() = default;
    explicit PKPowerDuration(Points points)
        : _points(std::move(points))
    {
    }

    // Keeps the point if its duration is one that the fit uses: five per cent apart, in whole seconds.
    void setMeanMaxPoint(double seconds, double power);
    const Points& points() const { return _points; }
    void forgetPoints() { _points.clear(); }

    // False when the points do not reach 40 minutes, or when no plausible athlete explains them. The
    // parameters then mean nothing.
    [[nodiscard]] bool fitModel();
    bool hasValidParameters() const;

    double modelPower(double seconds) const { return anaerobicPower(seconds) + aerobicPower(seconds); }
    double anaerobicPower(double seconds) const;
    double aerobicPower(double seconds) const;
    double durationForPower(double power) const; // missing when the model never falls that low
    Phenotype phenotype() const;
    double oxygenUptake() const; // maximal, litres a minute; of a model in watts only
    double slowFibres() const { return slowFibresOf(pmax, modelPower(30)); }
    // Estimated part of slow-twitch muscle fibres, from the power of one second and of 30.
    static double slowFibresOf(double pmax, double powerOfHalfMinute);

    double pmax = missingValue; // the power of the first second
    double frc = missingValue; // functional reserve capacity
    double tau1 = missingValue;
    double ftp = missingValue; // functional threshold power
    double tau2 = missingValue;
    double dmax = missingValue;
    double s = missingValue; // never above 0
    double tte = missingValue; // how long the threshold power can be held

    // Standard errors, and what the fit leaves unexplained.
    double pmaxe = missingValue;
    double frce = missingValue;
    double tau1e = missingValue;
    double ftpe = missingValue;
    double tau2e = missingValue;
    double dmaxe = missingValue;
    double se = missingValue;
    double sumsqr = missingValue;

private:
    class Fit;

    Points _points;
};

using PKFittedPowerDuration = std::shared_ptr<const PKPowerDuration>;

// The fitted model of these points, null when there is none. The fit is the slow part of every expression
// that asks for a threshold, so the same points are fitted once, whoever asks, on whatever thread.
PKFittedPowerDuration fittedPowerDuration(const PKPowerDuration::Points&);

// The model of a performance level from 1, untrained, to 8, world class, per kilogram. Null for another level
// or gender. Such a model has no pmax.
const PKPowerDuration* standardPowerDuration(std::string_view gender, unsigned level);
