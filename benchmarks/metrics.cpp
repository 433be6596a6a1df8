/*
 * Times the search for the best mean powers of a six-hour ride, and the fit of the power-duration
 * model to such a curve. Both start from one generated series with pauses. A plain sliding window
 * is the baseline of the search, and also makes the points for the fit, so that the second
 * benchmark doesn't depend on the first.
 */
#include "harness.h"
#include "metrics/PKMeanMaxSweep.h"
#include "metrics/PKPowerDuration.h"
#include "support/ExpressionDocuments.h"

#include "expression/PKExpressionParser.h"

#include <algorithm>
#include <random>

namespace {

// Six hours, a sample a second, with a short pause every hour.
const std::vector<double>& powers()
{
    static const std::vector<double> powers = [] {
        std::mt19937 random(6);
        std::vector<double> result;
        double power = 200;
        for (int second = 0; second < 21600; ++second) {
            // A walk in steps of -10 to 10 between 0 and 900, so that neighbouring seconds are
            // alike as on a real ride. It goes on unseen during the pauses, the first five seconds
            // of each hour.
            power = std::clamp(power + double(random() % 21) - 10, 0.0, 900.0);
            result.push_back(second % 3600 < 5 ? missingValue : power);
        }
        return result;
    }();
    return powers;
}

class RideParser : public PKExpressionParser {
public:
    RideParser()
        : PKExpressionParser("elapsedtime")
        , _ride(0, 21600)
        , _power(makeValue(PKVector(powers()), UnitsKey::watts))
    {
        // Points into this object, so the parser and its range have to stay together.
        _rangeItem = &_ride;
        PKVector seconds = PKVector::makeRange(1, 21600, 1);
        // Puts a 0 before the first x of 1, which gives the first sample a second of its own like
        // the others.
        seconds.setPreviousValue(0);
        _power->addVector("x", std::move(seconds));
        _power->addVector("unitsx", unitsVector(UnitsKey::hhmmss));
    }
    const PKDataFrame& power() const { return *_power; }

private:
    TestRange _ride;
    PKExpressionValue _power;
};

double bestMean(const std::vector<double>& values, size_t length)
{
    double sum = 0;
    double best = 0;
    size_t valid = 0;
    for (size_t i = 0; i < values.size(); ++i) {
        if (!isMissingValue(values[i])) {
            sum += values[i];
            ++valid;
        }
        // With a length of 3, index 3 drops value 0. Missing values never entered the sum, so they
        // don't leave it either.
        if (i >= length && !isMissingValue(values[i - length])) {
            sum -= values[i - length];
            --valid;
        }
        // Only full windows count. With at least 98% of its values a window is divided by their
        // number, otherwise by its length, as if the gaps were zeros. At 200 watts with five
        // seconds missing, 300 seconds give 200, but 200 seconds give 195. An empty window gives
        // 0, not a division by zero.
        if (i + 1 >= length)
            best = std::max(best, sum / double(double(valid) / double(length) >= 0.98 ? valid : length));
    }
    return best;
}

const Benchmark meanMax({
    .name = "meanmax",
    .what = "meanmax(power) of a 6 h ride, 179 durations",
    .baseline =
        [] {
            for (const PKMeanMaxEntry& entry : buildMeanMaxDurations(21600))
                keep(bestMean(powers(), size_t(entry.targetSpan)));
        },
    .measured =
        [] {
            static RideParser parser;
            keep(parser.meanmax(parser.power()));
        },
    .timesBaseline = 1.5,
    .milliseconds = 50,
});

const Benchmark fit({
    .name = "fit",
    .what = "the power-duration model of a 6 h curve",
    .measured =
        [] {
            // The points are made once; the model is new in each call, so none starts from an
            // earlier fit.
            static const PKPowerDuration::Points points = [] {
                PKPowerDuration measured;
                for (const PKMeanMaxEntry& entry : buildMeanMaxDurations(21600))
                    measured.setMeanMaxPoint(entry.targetSpan, bestMean(powers(), size_t(entry.targetSpan)));
                return measured.points();
            }();
            PKPowerDuration model(points);
            keep(model.fitModel());
        },
    .milliseconds = 15,
});

} // namespace
