/*
 * Checks weighted moving filters, the kernels made for them, resampling to a fixed rate and the
 * detection of that rate. Small cases with numbers that can be worked out by hand stand beside a
 * long random series compared with a plain double loop. Throughout, a sample's position is the end
 * of the time it covers, and missing samples must not count as zeros.
 */
#include "core/objects/PKThread.h"
#include "expression/support.h"

#include <numeric>
#include <random>

namespace {
constexpr double na = missingValue;
}

TEST(Smoothing, FiltersAndDifferences)
{
    SeriesParser parser;
    // The weighted sum is divided by the weights that met a valid sample: {1, 2} at the left edge
    // gives 3 / 2 = 1.5. If the weights add up to zero, the sum stands undivided. With {1, −2, 1}
    // the second place is 1 − 4 + 6 = 3, while the right edge has weight −1 and gives (6 − 16) /
    // −1 = 10.
    check(parser,
        {
            { "delta({1, 3, na, 6})", { na, 2, na, na } },
            { "filter({1, 2, 3, 4}, {1, 1, 1}, 2)", { 1.5, 2, 3, 3.5 } },
            { "filter({1, 2, 3, 4}, {1, 1, 1}, 1)", { 1, 1.5, 2, 3 } },
            { "filter({1, 2, 6, 8}, {1, -2, 1}, 2)", { 0, 3, -2, 10 } },
            // The slope over five samples: its taps add up to nothing but for the last digits.
            { "last(first(filter({1, 2, 3, 4, 5}, {-0.2, -0.1, 0, 0.1, 0.2}, 2), 3), 1)", { 1 } },
            { "filter({1, na, na, na, 5}, {1, 3, 1}, 2)", { 1, 1, na, 5, 5 } },
            { "filter({1, 2}, {}, 2)", { na, na } },
            { "filter({1, 2, 3}, {na, 1}, 1)", { 1, na, na } },
            { "filter(7, {1, 2, 3, 4, 5}, 2)", { 7 } },
        });
    checkErrors(parser, { { "filter({1, 2}, 1, {1, 2})", "Expected 1 or 2 sides in third argument." } });

    // The filter is called directly here, since it has to notice the request to quit by itself and
    // return nothing without an error.
    PKThread cancelled;
    cancelled.requestQuit();
    SeriesParser cancelledParser(&cancelled);
    EXPECT_FALSE(cancelledParser.filter(*makeNumber(1), *makeNumber(1), *makeNumber(2)));
    EXPECT_EQ(cancelledParser.errorText(), "");
}

TEST(Smoothing, FiltersAsTheDefinitionSays)
{
    // The standard fixes the sequence of this generator for a given seed, so the data are the same
    // on each platform. About one value in twenty is missing.
    std::mt19937 random(3);
    std::vector<double> values(5000);
    for (double& value : values)
        value = random() % 20 ? double(random() % 400) : na;
    std::vector<double> taps(649);
    for (double& tap : taps)
        tap = double(random() % 100) / 7;
    SeriesParser parser;
    parser.give("ride", values);
    parser.give("taps", taps);
    // The lead is the number of samples before the current one that the taps reach: (649 − 1) / 2
    // = 324 with two sides and 648 with one.
    for (const auto& [text, lead] :
        { std::pair("filter(ride, taps, 2)", 324), { "filter(ride, taps, 1)", 648 } }) {
        std::vector<double> expected;
        for (int j = 0; j < 5000; ++j) {
            double sum = 0;
            double weight = 0;
            for (int k = 0; k < 649; ++k) {
                const int i = j - lead + k;
                if (i < 0 || i >= 5000 || isMissingValue(values[size_t(i)]))
                    continue;
                // Sums are compared for equality, and the taps are sevenths that have no exact
                // binary form. The order of the additions is therefore part of what is checked.
                sum += taps[size_t(k)] * values[size_t(i)];
                weight += taps[size_t(k)];
            }
            expected.push_back(sum / weight);
        }
        EXPECT_EQ(numbers(parser.evaluate(text, nullptr, nullptr)), expected) << text; // to the last digit
    }
}

TEST(Smoothing, KernelsAddUpToOne)
{
    SeriesParser parser;
    // Values below the lower limit give the single tap 1 instead of an error, while those above
    // the upper limit are refused further down. An even length grows by one so that the kernel has
    // a middle: 6 becomes 7.
    check(parser,
        {
            { "gaussian(0.5, 7)", { 1 } },
            { "isef(0.004, 7)", { 1 } },
            { "isef(0.5, 2)", { 0.25, 0.5, 0.25 } },
            { "length(gaussian(2, 6))", { 7 } },
            { "sum(gaussian(2, 6))", { 1 } },
        });
    // Index 3 is the middle, and index 5 lies two samples away, one sigma: e^(−2² / (2 × 2²)) =
    // e^(−0.5).
    const auto bell = numbers(parser.evaluate("gaussian(2, 6)", nullptr, nullptr));
    EXPECT_DOUBLE_EQ(bell[5] / bell[3], std::exp(-0.5));
    EXPECT_EQ(bell[1], bell[5]);
    checkErrors(parser,
        {
            { "gaussian(101, 7)", "Sigma must be between 1 and 100." },
            { "gaussian(2, 1001)", "Length must be between 1 and 1000." },
            { "isef(0.6, 7)", "Smoothing factor must be between 0.005 and 0.5." },
            { "isef({}, 7)", "Smoothing factor must be between 0.005 and 0.5." },
            { "isef(0.1, 0)", "Length must be between 1 and 1000." },
        });
}

TEST(Smoothing, Resamples)
{
    SeriesParser parser;
    parser.give("ride", { 100, 200 }, "WATTS", { 1, 2 });
    parser.give("gap", { 100, na, 200 }, "WATTS", { 1, 2, 3 });
    parser.give("lost", { 100, 200, 300 }, "WATTS", { 1, na, 3 });
    parser.give("pause", { 200, na }, "WATTS", { 0.4, 0.7 });
    parser.give("endless", { 1, 2 }, "WATTS", { 1, 1e12 });
    // Each step averages over time. At 1.5 s the first covers 1 s of 100 and half a second of 200,
    // and the last is cut off at 2, where the data end. Positions come rounded to three decimals,
    // so a third appears as 0.333. After a missing position nothing more is returned.
    const struct {
        const char* text;
        std::vector<double> y;
        std::vector<double> x;
    } cases[] = {
        { "resample(ride, 1)", { 100, 200 }, { 1, 2 } },
        { "resample(ride, 2)", { 150 }, { 2 } },
        { "resample(ride, 1.5)", { (100 + 0.5 * 200) / 1.5, 200 }, { 1.5, 2 } },
        { "resample(ride, 0.5)", { 100, 100, 200, 200 }, { 0.5, 1, 1.5, 2 } },
        { "resample(ride, 1/3)", { 100, 100, 100, 200, 200, 200 }, { 0.333, 0.667, 1, 1.333, 1.667, 2 } },
        { "resample(pause, 0.1)", { 200, 200, 200, 200, na, na, na }, { 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7 } },
        { "resample(gap, 1)", { 100, na, 200 }, { 1, 2, 3 } },
        { "resample(lost, 1)", { 100 }, { 1 } },
    };
    for (const auto& [text, y, x] : cases) {
        const auto value = parser.evaluate(text, nullptr, nullptr);
        expectNumbers(numbers(value), y, text);
        expectNumbers(numbers(value, "x"), x, text);
    }
    // The mean weighs the steps by their length: (133.33 × 1.5 + 200 × 0.5) / 2 = 150. Counting
    // both steps alike would give 166.67.
    check(parser, { { "avg(resample(ride, 1.5))", { 150 }, "WATTS" } });
    checkErrors(parser,
        {
            { "resample(ride, 61)", "Recording rate must be between 0.1 and 60." },
            { "resample(ride, {})", "Recording rate must be between 0.1 and 60." },
            { "resample(endless, 1)", "The result is too large." },
        });
}

TEST(Smoothing, FindsTheRecordingRate)
{
    std::vector<double> seconds(100);
    std::iota(seconds.begin(), seconds.end(), 1);
    // One step of 601 s among 99 must not change the rate of 1 s, and neither must the lost
    // position below.
    for (size_t i = 50; i < 100; ++i)
        seconds[i] += 600;
    const std::vector<double> watts(100, 200);
    SeriesParser parser;
    parser.give("paused", watts, "WATTS", seconds);
    seconds[20] = na;
    parser.give("lost", watts, "WATTS", seconds);
    for (size_t i = 0; i < 100; ++i)
        seconds[i] = double(i + i / 10);
    parser.give("smart", watts, "WATTS", seconds);
    check(parser,
        {
            { "recordingrate(paused)", { 1 }, "HHMMSS" },
            { "recordingrate(lost)", { 1 }, "HHMMSS" },
            { "recordingrate(smart)", { na }, "HHMMSS" },
        });
}
