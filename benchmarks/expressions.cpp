/*
 * Times the expression parser on a generated ride of six hours at one sample a second. One Ride,
 * built on first use, feeds the parser and the plain loops that serve as baselines, so both sides
 * work on the same numbers. The last benchmark leaves that ride alone: it evaluates long
 * expressions on a second thread and counts how long the event loop stands still once they are
 * asked to quit.
 */
#include "core/objects/PKThread.h"
#include "expression/support.h"
#include "harness.h"

#include <QEventLoop>
#include <QTimer>

#include <algorithm>
#include <random>
#include <thread>

namespace {
constexpr int rideLength = 21'600; // 6 h

struct Ride {
    SeriesParser parser;
    std::vector<double> power;
    std::vector<double> speed;

    Ride()
    {
        // The fixed seed and the plain remainders give the same ride in every run. A distribution
        // of the standard library could give other numbers with another library.
        std::mt19937 random(1);
        std::vector<double> seconds;
        for (int i = 1; i <= rideLength; ++i) {
            seconds.push_back(i);
            // Every hundredth power is missing, 216 of 21,600, so that operators have gaps to
            // carry along. The others are whole numbers from 0 to 499.
            power.push_back(i % 100 ? double(random() % 500) : missingValue);
            speed.push_back(double(random() % 400) / 10);
        }
        // Each with an x of its own, as every channel of a workout has when it is read.
        parser.give("power", power, "WATTS", seconds);
        parser.give("speed", speed, "KPH", seconds);
        // The same values as power, but with neither units nor x; it is the list that "power in
        // numbers" searches.
        parser.give("numbers", power);
    }

    // Throws when the expression gives no value or the parser has failed. Otherwise a mistyped
    // expression would pass for a very fast one.
    void evaluate(const char* text)
    {
        const auto value = parser.evaluate(text, nullptr, nullptr);
        if (!value || parser.hasFailed())
            throw std::runtime_error(parser.errorText());
        keep(value);
    }
};

Ride& ride()
{
    // The first call builds the ride inside the clock. That slows one round only, and the report
    // takes the fastest.
    static Ride ride;
    return ride;
}

// Ten passes, one for each operator of the measured expression, that add and multiply in turn.
// Each fills a new vector, and a sample missing on either side stays missing through the remaining
// passes.
void tenPlainLoops()
{
    std::vector<double> result = ride().power;
    const std::vector<double>& other = ride().speed;
    for (int operation = 0; operation < 10; ++operation) {
        std::vector<double> next(result.size(), missingValue);
        for (size_t i = 0; i < result.size(); ++i)
            if (!isMissingValue(result[i]) && !isMissingValue(other[i]))
                next[i] = operation % 2 ? result[i] * other[i] : result[i] + other[i];
        result = std::move(next);
    }
    keep(result);
}

void sortPlain()
{
    // Sorts a copy, because the other benchmarks need the shared ride in its order of time. The
    // copy counts as part of the baseline.
    auto numbers = ride().power;
    std::ranges::sort(numbers);
    keep(numbers);
}

const Benchmark operators({
    .name = "expression-operators",
    .what = "ten arithmetic operators in one expression over a 6 h ride",
    .baseline = tenPlainLoops,
    .measured =
        [] {
            ride().evaluate("((((((((((power + speed) * 0.5) + speed) * speed) - 3) * 2) + power) - speed) * "
                            "speed) + 1)");
        },
    .timesBaseline = 10,
    .milliseconds = 10,
});

// Speeds from 0 to 39.9 become positions from 0 to 19,950, which lie within the ride's 21,600
// seconds. As the speeds are random, neighbouring positions lie far apart, and a search can't
// simply go on from the last one.
const Benchmark interpolation({
    .name = "expression-li",
    .what = "a 6 h ride interpolated at 21,600 positions that go back and forth",
    .baseline = sortPlain,
    .measured = [] { ride().evaluate("li(power, speed * 500)"); },
    .timesBaseline = 10,
    .milliseconds = 20,
});

const Benchmark membership({
    .name = "expression-in",
    .what = "21,600 values looked up among 21,600",
    .baseline = sortPlain,
    .measured = [] { ride().evaluate("power in numbers"); },
    .timesBaseline = 10,
    .milliseconds = 20,
});

// A flat kernel costs as much as a bell-shaped one, since the weights don't change the number of
// steps. Half of 649 is 324, so i runs from 324 to 21,275 and the window never leaves the ride;
// the samples at both ends stay 0. That makes about 13.6 million multiplications.
void convolvePlain()
{
    const std::vector<double>& power = ride().power;
    constexpr size_t taps = 649;
    static const std::vector<double> kernel(taps, 1.0 / taps);
    std::vector<double> result(power.size());
    for (size_t i = taps / 2; i + taps / 2 < power.size(); ++i)
        for (size_t k = 0; k < taps; ++k)
            result[i] += kernel[k] * power[i - taps / 2 + k];
    keep(result);
}

const Benchmark smoothing({
    .name = "expression-filter",
    .what = "a 6 h ride filtered with 649 taps",
    .baseline = convolvePlain,
    .measured = [] { ride().evaluate("filter(power, gaussian(100, 649), 2)"); },
    .timesBaseline = 2,
});

const Benchmark sorting({
    .name = "expression-sort",
    .what = "the samples of a 6 h ride ordered by power, with their times",
    .baseline = sortPlain,
    .measured = [] { ride().evaluate("sort(power)"); },
    .timesBaseline = 10,
});

const Benchmark selection({
    .name = "expression-greatest",
    .what = "the greater half of the samples of a 6 h ride",
    .baseline = sortPlain,
    .measured = [] { ride().evaluate("greatest(power, 10800)"); },
    .timesBaseline = 10,
});

// The range includes both ends: 0 to 21,599 is one index for each sample.
const Benchmark indexing({
    .name = "expression-repeat",
    .what = "each of 21,600 samples taken by its index",
    .baseline = sortPlain,
    .measured = [] { ride().evaluate("repeat({0:21599}, power[r])"); },
    .timesBaseline = 100,
});

// There are at most 500 different powers, so a group has about 43 samples.
const Benchmark grouping({
    .name = "expression-groups",
    .what = "the mean speed at each power of a 6 h ride",
    .baseline = sortPlain,
    .measured = [] { ride().evaluate("avg(speed, power)"); },
    .timesBaseline = 10,
});

// The interface stands still from the request until the thread has ended.
void quitAfter(int milliseconds, const char* text)
{
    // Never started as a thread here: it only carries the request to quit into the parser. It must
    // outlive the worker, which the join below ensures.
    PKThread request;
    std::thread worker([&] { keep(SeriesParser(&request).evaluate(text, nullptr, nullptr)); });
    QEventLoop loop;
    // While this loop runs, the timer of reportStall keeps ticking, so the evaluation itself
    // doesn't count as a stall.
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
    request.requestQuit();
    // Blocks the event loop until the parser has noticed the request, and that gap is what gets
    // measured. If the expression was done before, the join returns at once.
    worker.join();
}

const Benchmark quitting({
    .name = "expression-quit",
    .what = "the longest wait for expressions of millions of elements, asked to quit at three moments",
    .measured =
        [] {
            for (const char* text : { "range({1:3000000}, {1:3000000})", "sum({1:9999999}, {1:9999999})",
                     "unique({1:9999999})", "string({1:5000000})", "formatdate({40000;5000000}, \"d MMM\")",
                     "{1:9999999} in {9999999:1:-1}", "targetname({1;5000000})" })
                for (const int milliseconds : { 20, 200, 800 })
                    quitAfter(milliseconds, text);
        },
    .stallMilliseconds = 200,
});
} // namespace
