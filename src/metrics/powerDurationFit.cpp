/*
 * Fits the power-duration model to its own points by least squares and writes parameters, standard
 * errors and the sum of squares back into the model. fitModel checks the points and lets Fit run:
 * a guess, a stage for the shape, then one or two with the decline. A stage repeats linearize, a
 * QR solution and a short step until the parameters settle, then takes the errors from the last
 * decomposition. The later stages start from what the earlier ones left in the model.
 */
#include "metrics/PKPowerDuration.h"

#include <jama/jama_qr.h>

#include <algorithm>
#include <span>
#include <vector>

namespace {
// What a fit may change, in the order of the tables below. tau2 keeps its first value: how fast the aerobic
// system sets in hides behind the anaerobic reserve.
enum Parameter : unsigned { Reserve, ReserveTime, ThresholdPower, DeclineStart, Decline };

// Indexed by Parameter, so the rows must keep the order of that enumeration. The limits hold the
// decline at or below zero and its start at 1000 seconds or later.
struct {
    double PKPowerDuration::*value;
    double PKPowerDuration::*error;
    double lowest;
    double highest;
} constexpr parameters[] = {
    { &PKPowerDuration::frc, &PKPowerDuration::frce, 1, 1e15 },
    { &PKPowerDuration::tau1, &PKPowerDuration::tau1e, 1, 1e15 },
    { &PKPowerDuration::ftp, &PKPowerDuration::ftpe, 1, 1e15 },
    { &PKPowerDuration::dmax, &PKPowerDuration::dmaxe, 1000, 1e15 },
    { &PKPowerDuration::s, &PKPowerDuration::se, -1000, 0 },
};

constexpr double fortyMinutes = 2400;
// Half an hour and an hour, in seconds: the range for the guessed start of the decline, and the
// one into which run brings a fitted start.
constexpr double earliestDecline = 1800;
constexpr double latestDecline = 3600;

// Other values would change the results: where the iteration stops shows in their digits.
constexpr int maximumIterations = 500;
// Takes an eighth of the full step. Near the solution about 7/8 of the distance then remains after
// each iteration, so reducing it by a factor of 1e-5 takes some 86 of them.
constexpr double stepFactor = 0.125;
constexpr double tolerance = 1e-5;

double squared(double value)
{
    return value * value;
}
} // namespace

// Least squares in short steps, by stages: first the shape up to 40 minutes, then the decline beyond.
class PKPowerDuration::Fit {
public:
    explicit Fit(PKPowerDuration& model)
        : _model(model)
    {
        // The points come in ascending order of duration; the search in run and the last duration
        // in guess depend on it. The two vectors stay parallel.
        for (auto [seconds, power] : model._points) {
            _seconds.push_back(seconds);
            _powers.push_back(power);
        }
    }

    // False when not even the first stage found parameters: then there are only guesses.
    bool run();

private:
    void guess();
    double meanPower(double from, double to, double otherwise) const;
    bool adjust(size_t count, std::span<const Parameter>);
    // Fills in the equations of one step, and answers the sum of the squared residuals.
    double linearize(
        std::span<const Parameter>, TNT::Array2D<double>& jacobian, TNT::Array1D<double>& residuals) const;
    void estimateErrors(std::span<const Parameter>, const TNT::Array2D<double>& triangle, double variance);

    // Refers to the caller's model, so even a failed stage leaves its mark there.
    PKPowerDuration& _model;
    std::vector<double> _seconds;
    std::vector<double> _powers;
};

bool PKPowerDuration::fitModel()
{
    // Cleared first, so that a model refused for want of long points does not keep the sum of an
    // earlier fit.
    sumsqr = missingValue;
    if (_points.empty() || _points.rbegin()->first < fortyMinutes)
        return false;
    const bool found = Fit(*this).run() && hasValidParameters();
    tte = found ? durationForPower(ftp) : missingValue;
    return found;
}

bool PKPowerDuration::Fit::run()
{
    static constexpr Parameter shape[] = { Reserve, ReserveTime, ThresholdPower };
    static constexpr Parameter everything[] = { Reserve, ReserveTime, ThresholdPower, DeclineStart, Decline };
    static constexpr Parameter heldDecline[] = { Reserve, ReserveTime, ThresholdPower, Decline };

    guess();
    // Counts the points up to and including 2400 seconds: of 600, 1200, 2400 and 3600 the first
    // stage takes three, just enough for its three unknowns.
    const auto shapePoints = std::ranges::upper_bound(_seconds, fortyMinutes) - _seconds.begin();
    if (!adjust(size_t(shapePoints), shape))
        return false;
    // Kept for a return to this stage, with the guessed start and slope of the decline, which the
    // first stage does not touch.
    const PKPowerDuration firstStage = _model;
    if (adjust(_seconds.size(), everything)) {
        // A start outside the range is moved to the nearer limit, say from 5000 to 3600, and the
        // others are fitted again around it. Should that fail, the parameters stay as far as they
        // got and sumsqr is missing.
        const double plausible = std::clamp(_model.dmax, earliestDecline, latestDecline);
        if (_model.dmax != plausible) {
            _model.dmax = plausible;
            adjust(_seconds.size(), heldDecline);
        }
    } else if (!_model.hasValidParameters()) {
        // After a long, even ride the start of the decline runs off: holds the one that was guessed. What a
        // failed stage has reached stays while it is plausible.
        _model = firstStage;
        adjust(_seconds.size(), heldDecline);
    }
    return true;
}

void PKPowerDuration::Fit::guess()
{
    _model.pmax = meanPower(3, 5, _powers.front());
    _model.ftp = meanPower(900, 1200, 250);
    _model.tau1 = 15;
    // The power when a third of the way from the peak to the threshold is gone. With 900 and 300
    // watts that is 700.2; if the first power below it comes at 30 seconds, tau1 starts at 10.
    // Without such a point it stays 15.
    const double spent = _model.pmax - 0.333 * (_model.pmax - _model.ftp);
    const auto below = std::ranges::find_if(_powers, [&](double power) { return power < spent; });
    if (below != _powers.end())
        _model.tau1 = _seconds[size_t(below - _powers.begin())] / 3;
    _model.tau2 = 25;
    // For very short durations the anaerobic term tends to frc / tau1, so this product makes it
    // start at the guessed peak.
    _model.frc = _model.pmax * _model.tau1;
    _model.dmax = std::clamp(_seconds.back() - 300, earliestDecline, latestDecline);
    _model.s = -50;
}

// Both ends of the span count, and powers of zero or less are left out.
double PKPowerDuration::Fit::meanPower(double from, double to, double otherwise) const
{
    double sum = 0;
    int count = 0;
    for (size_t i = 0; i < _seconds.size(); ++i) {
        if (_seconds[i] >= from && _seconds[i] <= to && _powers[i] > 0) {
            sum += _powers[i];
            ++count;
        }
    }
    return count ? sum / count : otherwise;
}

// Fits the chosen parameters to the first count points. True also when the iterations run out;
// false with too few points or dependent equations.
bool PKPowerDuration::Fit::adjust(size_t count, std::span<const Parameter> fitted)
{
    _model.sumsqr = missingValue;
    // With fewer equations than unknowns the decomposition would read beyond its rows.
    if (count < fitted.size())
        return false;
    const auto rows = int(count);
    const auto unknowns = int(fitted.size());
    TNT::Array2D<double> jacobian(rows, unknowns);
    TNT::Array1D<double> residuals(rows);
    for (int iteration = 1;; ++iteration) {
        const double unexplained = linearize(fitted, jacobian, residuals);
        const JAMA::QR<double> equations(jacobian);
        const TNT::Array1D<double> step = equations.solve(residuals);
        // The solver answers an empty array when the matrix lacks full rank. The parameters then
        // keep the values of the previous iteration.
        if (step.dim1() != unknowns)
            return false;

        bool settled = true;
        double next[std::size(parameters)];
        for (int i = 0; i < unknowns; ++i) {
            const auto& parameter = parameters[fitted[size_t(i)]];
            const double value = _model.*parameter.value;
            next[i] = value + stepFactor * step[i];
            // A parameter pressed against its limit counts as settled; otherwise its step would
            // never shrink and the loop would run to the last iteration.
            const bool beyondLimit = next[i] < parameter.lowest || next[i] > parameter.highest;
            next[i] = std::clamp(next[i], parameter.lowest, parameter.highest);
            settled = settled && (beyondLimit || std::fabs(step[i] / value) < tolerance);
        }
        // Stops before taking the new values, so that the sum, the errors and the parameters in
        // the model all belong to the same point.
        if (settled || iteration == maximumIterations) {
            _model.sumsqr = unexplained;
            estimateErrors(fitted, equations.getR(), unexplained / rows);
            return true;
        }
        for (int i = 0; i < unknowns; ++i)
            _model.*parameters[fitted[size_t(i)]].value = next[i];
    }
}

double PKPowerDuration::Fit::linearize(
    std::span<const Parameter> fitted, TNT::Array2D<double>& jacobian, TNT::Array1D<double>& residuals) const
{
    const PKPowerDuration& model = _model;
    // The first stage leaves the decline out: its points reach 2400 seconds, while the guessed
    // start may be as early as 1800.
    const bool declines = std::ranges::find(fitted, Decline) != fitted.end();
    double sumOfSquares = 0;
    for (int row = 0; row < residuals.dim1(); ++row) {
        const double t = _seconds[size_t(row)];
        const double left = std::exp(-t / model.tau1);
        const double setIn = 1 - std::exp(-t / model.tau2);
        // Zero at the start of the decline, so the curve has no jump there. With s = -50 and dmax
        // = 3600, two hours give -50 * ln 2, about 35 watts less.
        const double beyond = t > model.dmax ? std::log(t / model.dmax) : 0;
        const double decline = declines ? model.s * beyond : 0;
        residuals[row] = _powers[size_t(row)] - model.frc / t * (1 - left) - (model.ftp + decline) * setIn;
        sumOfSquares += squared(residuals[row]);

        // The derivatives of the modelled power, in the order of Parameter; the columns pick those
        // being fitted.
        const double derivatives[std::size(parameters)]
            = { (1 - left) / t, -left * model.frc / squared(model.tau1), setIn,
                  t > model.dmax ? -setIn * model.s / model.dmax : 0, beyond * setIn };
        for (int column = 0; column < jacobian.dim2(); ++column)
            jacobian[row][column] = derivatives[fitted[size_t(column)]];
    }
    return sumOfSquares;
}

void PKPowerDuration::Fit::estimateErrors(
    std::span<const Parameter> fitted, const TNT::Array2D<double>& triangle, double variance)
{
    // The diagonal of the inverse of R'R: its element k is the squared length of the solution of R'x = e(k).
    for (int k = 0; k < triangle.dim1(); ++k) {
        // Solves forwards, as R' is a lower triangle; entries before k are zero. For R with rows
        // (2, 1) and (0, 4), k = 0 gives 0.5 and -0.125, so the length is 0.265625.
        double solution[std::size(parameters)] = {};
        double length = 0;
        for (int i = k; i < triangle.dim1(); ++i) {
            double rest = i == k ? 1 : 0;
            for (int j = k; j < i; ++j)
                rest -= triangle[j][i] * solution[j];
            solution[i] = rest / triangle[i][i];
            length += squared(solution[i]);
        }
        _model.*parameters[fitted[size_t(k)]].error = std::sqrt(length * variance);
    }
    _model.tau2e = 0;
    // Replaces the guessed peak by the model's power at one second. Its error combines those of
    // tau1, frc and ftp, each times its derivative at that second, as if they were independent.
    _model.pmax = _model.modelPower(1);
    const double left = std::exp(-1 / _model.tau1);
    _model.pmaxe = std::hypot(left * _model.frc / squared(_model.tau1) * _model.tau1e,
        (1 - left) * _model.frce, (1 - std::exp(-1 / _model.tau2)) * _model.ftpe);
}
