/*
 * Follows a made-up ride of six hours from its file to its metrics: loading, the first update, a
 * moving selection, and an expression with a window for each second. The file is written once,
 * into memory, and each load reads it into the one document that all measurements share. Their
 * preparations bring that document into the state they need: just loaded for the first update,
 * updated at least once for the selection and the expression.
 */
#include "harness.h"

#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "core/keys.h"
#include "metrics/levelSupport.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/PKWorkoutExpressionParser.h"

#include <cmath>

namespace {

// What a head unit with a power meter writes in six hours, and a lap every ten minutes.
std::string makeRide()
{
    constexpr uint32_t seconds = 6 * 3600;
    auto frame = std::make_unique<PKDataFrame>();
    // Fills a channel with one value a second. Row 0 holds the value at second 1, the last row
    // that at 21,600.
    const auto add = [&](std::string_view channel, auto valueAt) {
        std::vector<double> values(seconds);
        for (uint32_t row = 0; row < seconds; ++row)
            values[row] = valueAt(double(row + 1));
        frame->createVector(channel, seconds, seconds)->setValues(values);
    };
    // A slow sine with a sawtooth between 0 and 11 on top, which keeps neighbouring samples apart:
    // at t = 1, 2 and 3 it adds 7.3, 3.6 and 10.9.
    const auto wave = [](double mean, double swing, double period) {
        return [=](double t) { return mean + swing * std::sin(t / period) + std::fmod(t * 7.3, 11); };
    };
    add(Channel::elapsedtime, [](double t) { return t; });
    add(Channel::elapseddistance, [](double t) { return t * 0.009; });
    add(Channel::power, wave(210, 90, 240));
    add(Channel::heartrate, wave(140, 20, 300));
    add(Channel::cadence, wave(85, 8, 50));
    add(Channel::speed, wave(30, 9, 200));
    add(Channel::elevation, wave(600, 300, 1500));
    add(Channel::temperature, wave(18, 4, 5000));
    add(Channel::latitude, [](double t) { return 47 + t * 1e-5; });
    add(Channel::longitude, [](double t) { return 11 + t * 1e-5; });
    add(Channel::balance, [](double t) { return 0.5 + 0.02 * std::sin(t); });
    PKWorkoutDocument workout;
    workout.setStartDateTime({ 2018, 4, 27, 10, 30, 0 });
    workout.setSportType(Sport::roadBike);
    (void)workout.addDataFrame(std::move(frame));
    // 36 laps of 600 s cover the 21,600 s without a gap; the last one starts at 21,000.
    for (int lap = 0; lap < 36; ++lap)
        workout.addRange(std::make_shared<PKWorkoutRangeItem>(
            "Lap", workout.newRangeId(), PKWorkoutRangeItem::Kind::Device, lap * 600, 600));
    // Adds 1 MiB for the original file, so the document holds more than its samples.
    workout.setOriginalFile("fit", std::string(1 << 20, 'x'));
    PKMemoryWriter writer;
    (void)workout.writeDocument(writer);
    return writer.takeBytes();
}

void load(PKWorkoutDocument& workout)
{
    // Made by the first call only; each call then reads the same bytes from their beginning with a
    // reader of its own.
    static const std::string file = makeRide();
    PKMemoryReader reader(file, "ride.zeq4");
    std::string error;
    keep(workout.loadDocument(reader, {}, error));
}

// Intervals are found by the training levels of its athlete.
struct Ride {
    LeveledAthlete athlete;
    PKWorkoutDocument workout;

    Ride() { athlete.addChildDocument(workout); }
    // Members go in reverse order, the workout before the athlete, so it has to leave the
    // athlete's children first.
    ~Ride() { athlete.removeChildDocument(workout); }
};

PKWorkoutDocument& ride()
{
    static Ride ride;
    return ride.workout;
}

const Benchmark loading({
    .name = "workout-load",
    .what = "load a 6 h ride, with its checksum",
    .measured = [] { load(ride()); },
    .milliseconds = 50,
});

const Benchmark updating({
    .name = "workout-update",
    .what = "its first update, with 36 laps, all peaks and intervals",
    .measured = [] { ride().updateDocument(nullptr); },
    .prepare = [] { load(ride()); },
    .milliseconds = 300,
});

void updateOnce()
{
    // An entire range is taken as the sign that the ride has been updated. The measurements can
    // thus run in any order, or alone.
    if (ride().entireRange())
        return;
    load(ride());
    ride().updateDocument(nullptr);
}

const Benchmark selecting({
    .name = "workout-selection",
    .what = "the metrics of a new selection of 3 h in it",
    .measured =
        [] {
            static int start = 0;
            // The start moves on by a second each time and wraps after 3,599, so the selection is
            // a new one at each step. The latest ends at 3,599 + 10,800 = 14,399 s, well within
            // the ride.
            ride().setTransientRange(start = (start + 1) % 3600, 3 * 3600);
            const auto selection = std::static_pointer_cast<PKWorkoutRangeItem>(ride().transientRange());
            keep(selection->updateMetrics(ride()));
        },
    .prepare = updateOnce,
    .milliseconds = 10,
});

const Benchmark movingAverage({
    .name = "workout-moving-average",
    .what = "a derived channel averaged over the 30 s before each second of its first hour",
    .measured =
        [] {
            // Each second from 1 to 3,600 gets its own window; that of second 100 goes from 70 to
            // 100.
            const auto value = ride().evaluateExpression(
                nullptr, nullptr, {}, "workoutrange({1:3600} - 30, {1:3600}, avg(ecpower))");
            // An expression that fails or stops early would be quick, and would pass for a good
            // time.
            if (!value || value->findVector("y")->count() != 3600)
                throw std::runtime_error("There are no averages.");
        },
    .prepare =
        [] {
            registerWorkoutExpressions();
            updateOnce();
        },
    .milliseconds = 1000,
});

} // namespace
