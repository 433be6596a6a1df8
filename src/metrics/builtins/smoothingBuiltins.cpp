#include "core/samples/deltasOf.h"
#include "core/samples/middleValue.h"
#include "core/samples/wideLoops.h"
#include "expression/builtins.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace {
using P = PKExpressionParser;
using Value = PKExpressionValue;

// --- Filter

// Results are divided by the sum of their taps, unless it is less than this. So a kernel that measures a
// slope works, too: its taps add up to 0, but for rounding errors.
double leastWeight(const std::vector<double>& taps)
{
    double total = 0;
    bool canCancel = false;
    for (double tap : taps) {
        if (std::isfinite(tap)) {
            total += std::fabs(tap);
            canCancel = canCancel || tap < 0;
        }
    }
    return canCancel ? 1e-12 * total : DBL_MIN;
}

// Adds the products of one tap to many outputs, several at once. Each output still adds its products in the
// order of the taps.
PK_WIDE_LOOPS void addTap(
    double tap, const double* values, const double* present, uint32_t number, double* sums, double* weights)
{
    for (uint32_t i = 0; i < number; ++i) {
        sums[i] += tap * values[i];
        weights[i] += tap * present[i];
    }
}

// The weighted mean of the samples under the kernel. Tap k meets the sample that lies k - lead after the
// output. Samples that are missing or beyond the ends take no part in the weight. Null after a request to
// quit.
std::optional<std::vector<double>> convolve(
    const P& parser, std::vector<double> values, const std::vector<double>& taps, int64_t lead)
{
    constexpr int64_t outputsAtOnce = 1024; // what they read and write stays in the nearest cache
    constexpr int64_t tapsBetweenPolls = 65'536;
    const int64_t count = int64_t(values.size());
    const int64_t tapCount = int64_t(taps.size());

    std::vector<double> present(values.size());
    std::vector<int64_t> presentBefore(values.size() + 1);
    for (size_t i = 0; i < values.size(); ++i) {
        present[i] = isMissingValue(values[i]) ? 0 : 1;
        values[i] = isMissingValue(values[i]) ? 0 : values[i];
        presentBefore[i + 1] = presentBefore[i] + int64_t(present[i]);
    }

    std::vector<double> sums(values.size());
    std::vector<double> weights(values.size());
    for (int64_t block = 0; block < count; block += outputsAtOnce) {
        const int64_t blockEnd = std::min(block + outputsAtOnce, count);
        for (int64_t k = 0; k < tapCount; ++k) {
            if (k % tapsBetweenPolls == 0 && parser.shouldQuit())
                return {};
            const int64_t distance = k - lead;
            const int64_t first = std::max(block, -distance);
            const int64_t end = std::min(blockEnd, count - distance);
            if (first < end)
                addTap(taps[size_t(k)], &values[size_t(first + distance)], &present[size_t(first + distance)],
                    uint32_t(end - first), &sums[size_t(first)], &weights[size_t(first)]);
        }
    }
    const double least = leastWeight(taps);
    for (int64_t i = 0; i < count; ++i) {
        const int64_t first = std::clamp<int64_t>(i - lead, 0, count);
        const int64_t end = std::clamp<int64_t>(i - lead + tapCount, 0, count);
        double& result = sums[size_t(i)];
        if (presentBefore[size_t(first)] == presentBefore[size_t(end)])
            result = missingValue;
        else if (std::fabs(weights[size_t(i)]) >= least)
            result /= weights[size_t(i)];
    }
    return sums;
}

// --- Kernels

// A symmetric kernel whose taps add up to 1; weightAt answers the weight at a distance from the middle.
template <class WeightAt> Value makeKernel(P& parser, const PKDataFrame& width, WeightAt weightAt)
{
    const PKVector* y = width.findVector("y");
    const double length = y && y->count() == 1 ? y->valueAt(0) : 1;
    if (!(length >= 1 && length <= 1000))
        return parser.fail("Length must be between 1 and 1000.");
    const int half = int(roundToUnsigned(length) / 2);
    std::vector<double> taps;
    for (int distance = -half; distance <= half; ++distance)
        taps.push_back(weightAt(std::abs(distance)));
    const double sum = std::accumulate(taps.begin(), taps.end(), 0.0);
    for (double& tap : taps)
        tap /= sum;
    return makeValue(PKVector(std::move(taps)));
}

// --- Resampling

// Time-weighted means over steps of equal length.
class Resampler {
public:
    Resampler(double origin, double step)
        : _origin(origin)
        , _step(step)
    {
    }

    void add(double length, double value)
    {
        while (_filled + length > _step - _sliver) {
            const double part = std::min(_step - _filled, length);
            addToSum(part, value);
            // Counts from the origin: added up, steps of a third would lose a second in every thousand.
            emit(_step, roundToDecimals(Exponent(-3), _origin + double(x.size() + 1) * _step));
            length -= part;
        }
        if (length > _sliver) {
            addToSum(length, value);
            _filled += length;
        }
    }

    void finish()
    {
        if (_filled > 0)
            emit(_filled, _origin + double(x.size()) * _step + _filled);
    }

    std::vector<double> x;
    std::vector<double> y;

private:
    void addToSum(double length, double value)
    {
        if (!isMissingValue(value) && length > 0)
            _sum = value * length + (isMissingValue(_sum) ? 0 : _sum);
    }

    void emit(double length, double position)
    {
        y.push_back(isMissingValue(_sum) ? missingValue : _sum / length);
        x.push_back(position);
        _filled = 0;
        _sum = missingValue;
    }

    double _origin;
    double _step;
    // Drops the rest of a sample when it is no longer than this: it is a rounding error, and would give a
    // step within a pause a value of almost 0.
    double _sliver = 1e-7 * _step;
    double _filled = 0; // of the current step
    double _sum = missingValue;
};

bool isComplete(const PKDataFrame& series)
{
    return series.findVector("y") && series.findVector("x") && series.findVector("unitsx")
        && !unitsText(series).empty();
}

constexpr Builtin smoothingTable[] = {
    { "delta", one(&P::delta), argumentUnits, "The change from each value to the next", "delta(heartrate)" },
    { "filter", three(&P::filter), argumentUnits,
        "The series smoothed by a kernel, around each sample (2 sides) or before it (1 side)",
        "filter(power, gaussian(10, 61), 2)" },
    { "gaussian", two(&P::gaussian), UnitsKey::none, "A bell-shaped kernel: its width and number of samples",
        "gaussian(10, 61)" },
    { "isef", two(&P::isef), UnitsKey::none,
        "A kernel that falls off exponentially on both sides: its factor and number of samples",
        "isef(0.1, 61)" },
    { "recordingrate", one(&P::recordingrate), derivedUnits,
        "The step between samples, if nearly all have it", "recordingrate(power)" },
    { "resample", two(&P::resample), argumentUnits, "Averages over equal steps, 0.1 to 60 long",
        "resample(power, 5)" },
};
} // namespace
constinit const std::span<const Builtin> smoothingBuiltins = smoothingTable;

PKExpressionValue PKExpressionParser::delta(const PKDataFrame& series)
{
    return transformSeries(series, [](const PKVector& y) { return PKVector(deltasOf(y)); });
}

PKExpressionValue PKExpressionParser::filter(
    const PKDataFrame& series, const PKDataFrame& kernel, const PKDataFrame& sides)
{
    const PKVector* y = series.findVector("y");
    const PKVector* taps = kernel.findVector("y");
    const PKVector* side = sides.findVector("y");
    if (!y)
        return fail("Internal error: Missing data y.");
    if (!series.findVector("unitsy"))
        return fail("Internal error: Missing data y units.");
    if (!taps)
        return fail("Internal error: Missing kernel.");
    if (!side)
        return fail("Internal error: Missing sides.");
    if (side->count() != 1 && !_unitsOnly)
        return fail("Expected 1 or 2 sides in third argument.");

    auto result = std::make_unique<PKDataFrame>();
    if (_unitsOnly) {
        result->addEmptyVector("y");
    } else if (y->isText()) {
        result->addVector("y", *y);
    } else if (taps->isEmpty()) {
        result->addVector("y", PKVector::makeFilled(y->count(), missingValue));
    } else {
        std::vector<double> weights = taps->values();
        // Where a missing weight would count, there is no result.
        std::ranges::replace(weights, missingValue, std::numeric_limits<double>::infinity());
        const int64_t lead = int64_t(weights.size() - 1) / (side->valueAt(0) == 2 ? 2 : 1);
        auto filtered = convolve(*this, y->values(), weights, lead);
        if (!filtered)
            return nullptr;
        result->addVector("y", PKVector(std::move(*filtered)));
    }
    result->addVector("unitsy", *series.findVector("unitsy"));
    carryX(series, *result);
    return result;
}

PKExpressionValue PKExpressionParser::gaussian(const PKDataFrame& sigma, const PKDataFrame& width)
{
    if (_unitsOnly)
        return makeValue();
    const PKVector* y = sigma.findVector("y");
    const double deviation = y && y->count() == 1 ? y->valueAt(0) : 1;
    if (!(deviation >= 0 && deviation <= 100))
        return fail("Sigma must be between 1 and 100.");
    if (deviation <= 1)
        return makeNumber(1); // leaves a series as it is
    return makeKernel(*this, width,
        [=](double distance) { return std::exp(-distance * distance / (2 * deviation * deviation)); });
}

PKExpressionValue PKExpressionParser::isef(const PKDataFrame& smoothness, const PKDataFrame& width)
{
    if (_unitsOnly)
        return makeValue();
    const double factor = singleNumber(smoothness);
    if (!(factor >= 0 && factor <= 0.5))
        return fail("Smoothing factor must be between 0.005 and 0.5.");
    if (factor <= 0.005)
        return makeNumber(1);
    return makeKernel(*this, width, [=](double distance) { return std::pow(1 - factor, distance); });
}

PKExpressionValue PKExpressionParser::recordingrate(const PKDataFrame& series)
{
    if (!isComplete(series))
        return nullptr;
    const std::string units = unitsText(series, "unitsx");
    if (_unitsOnly)
        return makeValue({}, units);
    const PKVector& x = *series.findVector("x");
    std::vector<unsigned> stepsInThousandths;
    double before = x.previousValue();
    for (double position : x.values()) {
        if (!isMissingValue(position) && !isMissingValue(before))
            stepsInThousandths.push_back(roundToUnsigned((position - before) * 1000));
        before = position;
    }
    if (stepsInThousandths.empty())
        return makeNumber(missingValue, units);
    // A step that nearly all samples share is also the one in the middle.
    const unsigned middle = middleValue(stepsInThousandths);
    const double share
        = double(std::ranges::count(stepsInThousandths, middle)) / double(stepsInThousandths.size());
    return makeNumber(share > 0.95 ? middle / 1000.0 : missingValue, units);
}

PKExpressionValue PKExpressionParser::resample(const PKDataFrame& series, const PKDataFrame& step)
{
    if (!isComplete(series))
        return nullptr;
    auto result = std::make_unique<PKDataFrame>();
    if (_unitsOnly) {
        result->addEmptyVector("y");
        result->addEmptyVector("x");
    } else {
        const double length = singleNumber(step);
        if (!(length >= 0.1 && length <= 60))
            return fail("Recording rate must be between 0.1 and 60.");
        const PKVector& x = *series.findVector("x");
        const std::vector<double> positions = x.values();
        std::vector<double> values = series.findVector("y")->values();
        values.resize(positions.size(), missingValue);
        const double origin = isMissingValue(x.previousValue()) ? 0 : x.previousValue();

        // How much of x each sample covers, from the one before it; nothing where either position is missing.
        std::vector<double> lengths(positions.size());
        double before = origin;
        for (size_t i = 0; i < positions.size(); before = positions[i++])
            if (!isMissingValue(positions[i]) && !isMissingValue(before))
                lengths[i] = std::max(positions[i] - before, 0.0);
        if (!allowsElements(std::accumulate(lengths.begin(), lengths.end(), 0.0) / length))
            return nullptr;

        Resampler resampler(origin, length);
        for (size_t i = 0; i < lengths.size(); ++i)
            resampler.add(lengths[i], values[i]);
        resampler.finish();
        result->addVector("y", PKVector(std::move(resampler.y)));
        result->addVector("x", PKVector(std::move(resampler.x), origin));
    }
    result->addVector("unitsy", *series.findVector("unitsy"));
    result->addVector("unitsx", *series.findVector("unitsx"));
    return result;
}
