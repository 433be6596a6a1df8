/*
 * Runs the benchmarks whose names contain the first argument, and prints a line for each. Globals
 * of the other sources have filled the list before main starts. Each entry gets a forked process,
 * in which report measures a stall, memory or time, whichever limit is set. The exit status
 * carries the verdict back, and the program itself ends with 0 only if something ran and nothing
 * went over its limit or crashed.
 */
#include "harness.h"
#include "platform/shell/PAProgram.h"
#include "support/TestWindowApp.h"

#include <QTimer>

#include <algorithm>
#include <chrono>
#include <limits>
#include <malloc.h>
#include <map>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {

using Clock = std::chrono::steady_clock;

// A static inside a function exists from the first call on. The constructors that fill it run in
// no fixed order across source files, so a global list might not be ready for them.
std::vector<Measurement>& measurements()
{
    static std::vector<Measurement> all;
    return all;
}

// Takes the time by hand so that prepare stays off the clock. This needs UseManualTime in enlist.
void time(benchmark::State& state, const std::function<void()>& work, const std::function<void()>& prepare)
{
    for (auto _ : state) {
        if (prepare)
            prepare();
        const auto start = Clock::now();
        work();
        state.SetIterationTime(std::chrono::duration<double>(Clock::now() - start).count());
    }
}

// The machine is busy with other things too, so the fastest of several rounds tells most about the code.
class FastestRounds : public benchmark::BenchmarkReporter {
public:
    // False would stop the library from running anything.
    bool ReportContext(const Context&) override { return true; }
    void ReportRuns(const std::vector<Run>& runs) override
    {
        for (const Run& run : runs) {
            // With repetitions the library also reports their mean, median and deviation, which
            // are no rounds.
            if (run.run_type != Run::RT_Iteration)
                continue;
            // The bare name, without the settings that the library appends to it. Starting from
            // the greatest double lets the first round always win.
            auto [entry, isNew]
                = _seconds.try_emplace(run.run_name.function_name, std::numeric_limits<double>::max());
            // The time is the sum over the iterations: 0.06 s for 3 of them is 20 ms.
            entry->second = std::min(entry->second, run.real_accumulated_time / double(run.iterations));
        }
    }
    double seconds(const std::string& name) const { return _seconds.at(name); }

private:
    std::map<std::string, double> _seconds;
};

// Without the early switch, 999.6 µs would print as 1e+03 µs; it becomes 1 ms.
std::string timeText(double seconds)
{
    char text[32];
    // Three digits round up to the next unit from 999.5 on.
    if (seconds < 999.5e-6)
        std::snprintf(text, sizeof text, "%.3g µs", seconds * 1e6);
    else if (seconds < 999.5e-3)
        std::snprintf(text, sizeof text, "%.3g ms", seconds * 1e3);
    else
        std::snprintf(text, sizeof text, "%.3g s", seconds);
    return text;
}

// The lambda holds references to both functions, so these must live until the benchmarks have run.
// They do as members of the measurement that report was given.
void enlist(const std::string& name, const std::function<void()>& work, const std::function<void()>& prepare)
{
    benchmark::RegisterBenchmark(name.c_str(), [&](benchmark::State& state) { time(state, work, prepare); })
        ->UseManualTime()
        ->MinTime(0.05)
        ->Repetitions(5);
}

double megabytesInUse()
{
    // Large blocks are mapped on their own and missing from the first figure, hence the sum.
    const struct mallinfo2 heap = mallinfo2();
    return double(heap.uordblks + heap.hblkhd) / 1e6;
}

// One call only, and what counts is the memory that it leaves in use, not its peak.
bool reportMemory(const Measurement& measurement)
{
    if (measurement.prepare)
        measurement.prepare();
    const double before = megabytesInUse();
    measurement.measured();
    const double growth = megabytesInUse() - before;
    const bool over = growth > measurement.megabytes;
    std::printf("%s: %s: %.1f MB (at most %g MB)%s\n", measurement.name, measurement.what, growth,
        measurement.megabytes, over ? " over" : "");
    return !over;
}

bool reportStall(const Measurement& measurement)
{
    if (measurement.prepare)
        measurement.prepare();
    double longest = 0;
    // Starts before the first tick, so a delay right at the beginning counts too.
    auto last = Clock::now();
    const auto tick = [&] {
        const auto before = std::exchange(last, Clock::now());
        longest = std::max(longest, std::chrono::duration<double>(last - before).count());
    };
    QTimer timer;
    timer.callOnTimeout(tick);
    timer.start(1);
    measurement.measured();
    // Counts the time since the timer last fired. A call that blocks at its end, as quitAfter does
    // in its join, would otherwise hide its stall.
    tick();
    const bool over = longest * 1e3 > measurement.stallMilliseconds;
    std::printf("%s: %s: %s (at most %g ms)%s\n", measurement.name, measurement.what,
        timeText(longest).c_str(), measurement.stallMilliseconds, over ? " over" : "");
    return !over;
}

// A limit for a stall goes before one for memory, and either leaves the time limits unused. A
// limit itself may be reached: 30 ms beside a baseline of 20 ms passes 1.5.
bool report(const Measurement& measurement)
{
    if (measurement.stallMilliseconds > 0)
        return reportStall(measurement);
    if (measurement.megabytes > 0)
        return reportMemory(measurement);
    // The library's list is global, so whatever is still registered would run again.
    benchmark::ClearRegisteredBenchmarks();
    enlist("measured", measurement.measured, measurement.prepare);
    if (measurement.baseline)
        enlist("baseline", measurement.baseline, measurement.prepare);
    FastestRounds rounds;
    benchmark::RunSpecifiedBenchmarks(&rounds);

    const double seconds = rounds.seconds("measured");
    bool over = measurement.milliseconds > 0 && seconds * 1e3 > measurement.milliseconds;
    std::string figures = timeText(seconds);
    std::string limit;
    if (measurement.baseline) {
        const double ratio = seconds / rounds.seconds("baseline");
        over |= measurement.timesBaseline > 0 && ratio > measurement.timesBaseline;
        char text[32];
        std::snprintf(text, sizeof text, ", %.2f × baseline", ratio);
        figures += text;
        std::snprintf(text, sizeof text, "%g ×", measurement.timesBaseline);
        if (measurement.timesBaseline > 0)
            limit = text;
    }
    if (measurement.milliseconds > 0)
        limit += (limit.empty() ? "" : ", ") + timeText(measurement.milliseconds / 1e3);
    std::printf("%s: %s: %s%s%s%s\n", measurement.name, measurement.what, figures.c_str(),
        limit.empty() ? "" : " (at most ", limit.c_str(),
        limit.empty() ? ""
            : over    ? ") over"
                      : ")");
    return !over;
}

// In a process of its own: the application has one library and one window, and each benchmark brings its own.
bool reportAlone(const Measurement& measurement, int argc, char** argv)
{
    // The child inherits text that is still buffered, and would print it a second time on its
    // exit.
    std::fflush(stdout);
    const pid_t child = fork();
    if (child == 0) {
        // The application has to be destroyed before std::exit, which doesn't clean up local
        // objects. Leaving the lambda does that.
        const auto run = [&] {
            const TestWindowApp app(argc, argv);
            return report(measurement);
        };
        std::exit(run() ? 0 : 1);
    }
    int status = 0;
    // An abort, which is how the benchmarks report a failure, ends the child by a signal and so
    // lands here.
    if (child < 0 || waitpid(child, &status, 0) < 0 || !WIFEXITED(status)) {
        std::printf("%s: crashed\n", measurement.name);
        return false;
    }
    return WEXITSTATUS(status) == 0;
}

} // namespace

Benchmark::Benchmark(Measurement measurement)
{
    measurements().push_back(std::move(measurement));
}

int main(int argc, char** argv)
{
    adjustHeaps(); // as the program does
    // Static, since a handler without captures can still reach it. It is the handler from before,
    // which gets the messages that aren't dropped.
    static const QtMessageHandler toLog = qInstallMessageHandler(
        [](QtMsgType type, const QMessageLogContext& context, const QString& message) {
            if (!isOfInvisibleScreen(message))
                toLog(type, context, message);
        });
    const std::string_view wanted = argc > 1 ? argv[1] : "";
    int interleaved = 2;
    // The library gets arguments of its own, so it never sees ours. Interleaving mixes the rounds
    // of both sides, so that a busy moment of the machine doesn't hit just one.
    char interleave[] = "--benchmark_enable_random_interleaving=true";
    char* arguments[] = { argv[0], interleave, nullptr };
    benchmark::Initialize(&interleaved, arguments);

    // The order of registration depends on the linker. The views compare the text of the names,
    // not their addresses.
    std::ranges::sort(measurements(), {}, [](const Measurement& one) { return std::string_view(one.name); });
    bool isFastEnough = true;
    bool any = false;
    for (const Measurement& measurement : measurements()) {
        if (std::string_view(measurement.name).find(wanted) == std::string_view::npos)
            continue;
        any = true;
        // Calls reportAlone even after a failure, so that one slow benchmark doesn't hide the
        // others.
        isFastEnough &= reportAlone(measurement, argc, argv);
    }
    if (!any)
        std::printf("No benchmark's name contains \"%s\".\n", argc > 1 ? argv[1] : "");
    return isFastEnough && any ? 0 : 1;
}
