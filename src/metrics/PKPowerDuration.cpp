/*
 * Evaluates the model from public parameters, which must be filled in beforehand: the evaluations
 * read them unchecked. Total power is the sum of the anaerobic and aerobic parts, and the inverse
 * search, phenotype, oxygen uptake and fibre estimate all build on those parameters. Points pass
 * through a fixed grid of durations before they are stored. Ready-made models per kilogram come
 * from two tables that are built once and shared.
 */
#include "metrics/PKPowerDuration.h"

#include <algorithm>
#include <array>
#include <vector>

static const std::vector<uint32_t>& standardDurations()
{
    static const std::vector<uint32_t> durations = [] {
        std::vector<uint32_t> result;
        for (int step = 0; step < 264; ++step) {
            auto seconds = uint32_t(std::floor(std::pow(1.05, step) + 0.5));
            // Short steps round to the same second: steps 0 to 8 all give 1, step 9 gives 2. The
            // sequence never falls, so comparing with the last entry removes every duplicate and
            // leaves the strict order that the binary search in setMeanMaxPoint needs.
            if (result.empty() || result.back() != seconds)
                result.push_back(seconds);
        }
        return result;
    }();
    return durations;
}

void PKPowerDuration::setMeanMaxPoint(double seconds, double power)
{
    const double rounded = std::floor(seconds + 0.5);
    // Written as a negation so that NaN is refused as well. The range must be checked before the
    // cast, since converting a double outside uint32_t is undefined.
    if (!(rounded > 0 && rounded <= standardDurations().back()))
        return;
    // Around half a minute the grid holds 29, 30 and 32, so a point at 30.4 is kept as 30 and one
    // at 30.6 is dropped as 31. A second point for the same duration replaces the first.
    if (std::ranges::binary_search(standardDurations(), uint32_t(rounded)))
        _points[uint32_t(rounded)] = power;
}

double PKPowerDuration::anaerobicPower(double seconds) const
{
    // The work drawn from the reserve by this time, spread over the time. With frc 20000 and tau1
    // 20, 20 seconds give 1000 * 0.632 = 632. Needs seconds above 0, as 0 yields NaN.
    return frc / seconds * (1 - std::exp(-seconds / tau1));
}

double PKPowerDuration::aerobicPower(double seconds) const
{
    double decline = seconds > dmax ? s * std::log(seconds / dmax) : 0;
    return (ftp + decline) * (1 - std::exp(-seconds / tau2));
}

// Brackets the power between two durations, then bisects. The upper end may double nine times, up
// to 1024 * dmax; a model still above the power there has no answer. A power above the whole curve
// ends between 1 and 2 seconds.
double PKPowerDuration::durationForPower(double power) const
{
    double shorter = 1;
    double longer = 2 * dmax;
    for (int doublings = 0; modelPower(longer) > power; ++doublings) {
        if (doublings == 9)
            return missingValue;
        shorter = longer;
        longer *= 2;
    }
    // Halves the ratio, not the difference: the curve is straight over the logarithm of time.
    auto middle = [&] { return std::pow(10, (std::log10(shorter) + std::log10(longer)) / 2); };
    double seconds = middle();
    // Enough once both ends lie within the same whole second.
    for (int halvings = 0; halvings < 24 && std::trunc(longer) > std::trunc(shorter); ++halvings) {
        (modelPower(seconds) > power ? shorter : longer) = seconds;
        seconds = middle();
    }
    return seconds;
}

bool PKPowerDuration::hasValidParameters() const
{
    // Refuses NaN, too, which fails every comparison, and missing values, which exceed every limit.
    return pmax > 0 && pmax < 3000 && frc > 0 && frc <= 80000 && tau1 > 0 && tau1 < 90 && ftp > 0 && ftp < 600
        && tau2 > 0 && tau2 < 300 && dmax >= 1800 && dmax <= 3600 && std::fabs(s) < missingValue;
}

Phenotype PKPowerDuration::phenotype() const
{
    // Both are divisors below.
    if (nearlyEqual(ftp, 0) || nearlyEqual(pmax, 0))
        return Phenotype::None;
    const double sprint = pmax / ftp;
    const double reserve = frc / pmax;
    const double endurance = frc / ftp;
    // Each type has a polynomial of the three ratios, found by regression; the highest value decides.
    const struct {
        Phenotype type;
        double sprint, reserve, sprintSquared, endurance, reserveSquared, constant;
    } types[] = {
        { Phenotype::AllRounder, 60.973, 1.404, -6.653, -0.081, -0.03, -150.73 },
        { Phenotype::Pursuiter, 11.454, 1.047, -1.635, 0.022, -0.018, -39.772 },
        { Phenotype::Sprinter, 81.122, -1.181, -8.521, 0.758, -0.091, -213.943 },
        { Phenotype::TTer, 19.044, 1.253, -2.786, -0.043, -0.034, -43.392 },
    };
    Phenotype result = Phenotype::None;
    // Scores can all be negative: pmax 1000, ftp 250 and frc 20000 give about -3.7, -4.6, -25.2
    // and -3.8, so AllRounder wins. NaN scores beat nothing and leave None.
    double highest = -missingValue;
    for (auto& type : types) {
        double score = type.sprint * sprint + type.reserve * reserve + type.sprintSquared * sprint * sprint
            + type.endurance * endurance + type.reserveSquared * reserve * reserve + type.constant;
        if (score > highest) {
            highest = score;
            result = type.type;
        }
    }
    return result;
}

double PKPowerDuration::oxygenUptake() const
{
    return (frc / 589 + ftp) / 84.5 + 0.656;
}

double PKPowerDuration::slowFibresOf(double pmax, double powerOfHalfMinute)
{
    // Guards the division. With 1000 falling to 600 the result is 1.393 - 0.7724 = 0.62; the clamp
    // matters for losses below about 20 or above about 72 per cent.
    if (nearlyEqual(pmax, 0))
        return missingValue;
    // Fast fibres tire: what is left of the sprint after half a minute is the work of the slow ones.
    return std::clamp(1.393 - (pmax - powerOfHalfMinute) * 1.931 / pmax, 0.0, 1.0);
}

const PKPowerDuration* standardPowerDuration(std::string_view gender, unsigned level)
{
    using Levels = std::array<PKPowerDuration, 8>;
    auto build = [](const double(&rows)[8][6]) {
        Levels levels;
        for (size_t i = 0; i < levels.size(); ++i) {
            // Binds by position, so the columns of both tables must keep this order. Fields not
            // set here stay missing, which is why hasValidParameters() refuses these models.
            auto [frc, tau1, ftp, tau2, dmax, s] = rows[i];
            levels[i].frc = frc;
            levels[i].tau1 = tau1;
            levels[i].ftp = ftp;
            levels[i].tau2 = tau2;
            levels[i].dmax = dmax;
            levels[i].s = s;
        }
        return levels;
    };
    static const Levels male = build({
        { 265.7, 24.6, 1.68, 11.7, 1800, -0.426 },
        { 263.0, 20.6, 2.29, 10.7, 2057, -0.438 },
        { 264.4, 17.9, 2.89, 10.3, 2314, -0.431 },
        { 267.8, 16.0, 3.50, 9.8, 2571, -0.409 },
        { 273.3, 14.3, 4.09, 10.9, 2829, -0.376 },
        { 279.1, 13.0, 4.68, 11.5, 3086, -0.335 },
        { 289.1, 12.0, 5.27, 14.5, 3343, -0.289 },
        { 303.5, 11.3, 5.85, 17.9, 3600, -0.237 },
    });
    static const Levels female = build({
        { 221.5, 24.6, 1.36, 11.6, 1800, -0.426 },
        { 214.4, 20.6, 1.92, 10.8, 2057, -0.438 },
        { 210.6, 17.6, 2.47, 11.7, 2314, -0.431 },
        { 225.1, 16.1, 2.99, 23.7, 2571, -0.409 },
        { 231.6, 14.8, 3.53, 26.0, 2829, -0.376 },
        { 229.8, 13.2, 4.09, 24.2, 3086, -0.335 },
        { 277.3, 14.7, 4.55, 39.9, 3343, -0.289 },
        { 301.1, 14.7, 5.06, 45.5, 3600, -0.237 },
    });
    const Levels* levels = gender == "male" ? &male : gender == "female" ? &female : nullptr;
    // Points into the static tables: the caller must not delete it. Level 0 is refused before 1 is
    // subtracted.
    return levels && level >= 1 && level <= levels->size() ? &(*levels)[level - 1] : nullptr;
}
