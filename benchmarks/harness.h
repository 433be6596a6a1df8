#pragma once

#include <benchmark/benchmark.h>
#include <functional>
#include <memory>

// One line of ./bench. Benchmarks are declared as globals of their source file; README.md shows how.
struct Measurement {
    const char* name;
    const char* what;
    // The plainest code that does the same work; none when only the time counts.
    std::function<void()> baseline = {};
    std::function<void()> measured;
    // Runs before each measured call and each baseline call, outside the clock.
    std::function<void()> prepare = {};
    double timesBaseline = 0; // the limits; 0 is none
    double milliseconds = 0;
    // In place of the time: how much more memory is in use after one call of measured than before it.
    double megabytes = 0;
    // Or the longest that a timer had to wait during one call of measured, which runs the event loop.
    double stallMilliseconds = 0;
};

class Benchmark {
public:
    explicit Benchmark(Measurement);
};

// Data that needs the application. That ends before static data does, so this is never deleted.
template <class Data, class... Arguments> Data& makeLasting(Arguments&&... arguments)
{
    return *std::make_unique<Data>(std::forward<Arguments>(arguments)...).release();
}

// Keeps the compiler from dropping work whose result nobody uses: for all that it knows, somebody reads it
// through this address. Newer versions of the library warn of a constant value itself.
template <class Value> void keep(const Value& value)
{
    const void* address = &value;
    benchmark::DoNotOptimize(address);
}
