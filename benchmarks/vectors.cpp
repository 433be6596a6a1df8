/*
 * Compares vector and frame operations with plain loops over the same six-hour ride. A single Ride
 * holds 15 channels twice, as a PKDataFrame and as arrays of doubles, and is built on first use.
 * Baselines work on the arrays, and the measured code works on the frame. Sorting changes its
 * data, so it gets a new copy for each preparation, and loading writes its own file first. The
 * other benchmarks can therefore run in any order.
 */
#include "harness.h"

#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKEncoder.h"
#include "core/encoding/PKWriter.h"
#include "core/samples/PKDataFrame.h"
#include "core/samples/vectorOperations.h"
#include "support/TestApp.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr uint32_t rows = 21600;

// A ride of 6 hours, as the frame keeps it and as plain arrays.
struct Ride {
    PKDataFrame frame;
    std::vector<std::vector<double>> plain;
    std::vector<double> result = std::vector<double>(rows);

    Ride()
    {
        uint32_t state = 1;
        for (const char* name :
            { "power", "heartrate", "cadence", "speed", "elevation", "temperature", "torque", "latitude",
                "longitude", "elapseddistance", "balance", "smoothness", "pace", "x", "y" }) {
            PKVector* vector = frame.createVector(name, rows, rows);
            std::vector<double> values(rows);
            for (double& value : values)
                value = (state = state * 1664525 + 1013904223) / 65536 % 500 / 2.0;
            vector->setValues(values);
            // Read back from the vector instead of taken from values, so that both sides hold the
            // same numbers even if the channel rounds what it stores.
            plain.push_back(vector->values());
        }
    }
    const PKVector& channel(std::string_view name) const { return *frame.findVector(name); }
    // Takes the place of the name among the frame's channels as the index into plain, so both must
    // keep the same order. The name must be one of the 15.
    const std::vector<double>& plainChannel(std::string_view name) const
    {
        return plain[std::distance(frame.channels().begin(), frame.channels().find(name))];
    }
};

Ride& ride()
{
    static Ride ride;
    return ride;
}

// Writes into an array that is allocated once with the ride, so the baseline pays for the
// additions and not for new memory.
void addPlain(std::string_view a, std::string_view b)
{
    const double* x = ride().plainChannel(a).data();
    const double* y = ride().plainChannel(b).data();
    double* result = ride().result.data();
    for (uint32_t i = 0; i < rows; ++i)
        result[i] = x[i] + y[i];
    keep(ride().result);
}

const Benchmark addWhole({
    .name = "vector-add",
    .what = "add power and heart rate of a 6 h ride",
    .baseline = [] { addPlain("power", "heartrate"); },
    .measured = [] { keep(vectorAdd(ride().channel("power"), ride().channel("heartrate"))); },
    .timesBaseline = 3,
});

const Benchmark addNumbers({
    .name = "vector-add-doubles",
    .what = "add two computed series of that length",
    .baseline = [] { addPlain("x", "y"); },
    .measured = [] { keep(vectorAdd(ride().channel("x"), ride().channel("y"))); },
    .timesBaseline = 3,
});

const Benchmark addScaled({
    .name = "vector-add-scaled",
    .what = "add speed and elevation, kept in tenths",
    .baseline =
        [] {
            // Whole numbers that stand for tenths: 123 becomes 12.3, and each sum is 24.6. The
            // loop converts both operands for every sample, as adding two scaled channels
            // requires.
            static const std::vector<int32_t> tenths(rows, 123);
            for (uint32_t i = 0; i < rows; ++i)
                ride().result[i] = tenths[i] / 10.0 + tenths[i] / 10.0;
            keep(ride().result);
        },
    .measured = [] { keep(vectorAdd(ride().channel("speed"), ride().channel("elevation"))); },
    .timesBaseline = 3,
});

// The baseline is an addition here too, as a measure of one pass over two channels.
const Benchmark compare({
    .name = "vector-compare",
    .what = "power >= heartrate",
    .baseline = [] { addPlain("power", "heartrate"); },
    .measured = [] { keep(vectorGreaterOrEqual(ride().channel("power"), ride().channel("heartrate"))); },
});

const Benchmark sum({
    .name = "vector-sum",
    .what = "the sum of a channel of a 6 h ride",
    .baseline = [] { keep(std::accumulate(ride().plain[1].begin(), ride().plain[1].end(), 0.0)); },
    .measured = [] { keep(ride().channel("power").sum()); },
    .timesBaseline = 2,
});

const Benchmark mean({
    .name = "vector-mean",
    .what = "its mean",
    .baseline = [] { keep(std::accumulate(ride().plain[1].begin(), ride().plain[1].end(), 0.0) / rows); },
    .measured = [] { keep(ride().channel("power").mean()); },
    .timesBaseline = 2,
});

const Benchmark version({
    .name = "vector-version",
    .what = "the versions of a thousand slices of a channel that has just changed",
    .baseline = [] { keep(std::accumulate(ride().plain[1].begin(), ride().plain[1].end(), 0.0)); },
    .measured =
        [] {
            // The value is changed before the slices are taken, so a version worked out for the
            // old values is of no use. Reading each slice through would cost about a thousand
            // passes, where the baseline makes one, so twenty times that leaves no room for it.
            PKVector power = ride().channel("power");
            power.setValueAt(0, power.valueAt(0) + 1);
            for (uint32_t first = 0; first < 1000; ++first)
                keep(power.slice(first, rows - 1).version());
        },
    .timesBaseline = 20,
});

const Benchmark extremes({
    .name = "vector-extremes",
    .what = "its minimum and maximum",
    .baseline =
        [] {
            double least = DBL_MAX;
            double greatest = -DBL_MAX;
            for (const double value : ride().plain[1])
                least = value < least ? value : least;
            // A second pass on purpose, since minimum and maximum are separate calls in .measured
            // as well.
            for (const double value : ride().plain[1])
                greatest = value > greatest ? value : greatest;
            keep(least);
            keep(greatest);
        },
    .measured =
        [] {
            keep(ride().channel("power").minimum());
            keep(ride().channel("power").maximum());
        },
    .timesBaseline = 2,
});

// Sorted in place, so .prepare copies the ride's frame into it again. Otherwise a later run would
// sort rows that are in order already.
PKDataFrame sorted;
// In new memory as well: others may still hold the channels as they were.
std::vector<std::vector<double>> plainSorted;

const Benchmark sort({
    .name = "frame-sort",
    .what = "sort a frame of 15 channels by one of them",
    .baseline =
        [] {
            const auto& key = ride().plain[0];
            std::vector<uint32_t> order(rows);
            std::iota(order.begin(), order.end(), 0);
            // With 500 possible values in 21,600 rows, each occurs about 43 times. Equal keys fall
            // back on the row number, so rows 3 and 9 with the same power stay in that order and
            // the result is fully determined.
            std::sort(order.begin(), order.end(),
                [&](uint32_t a, uint32_t b) { return key[a] != key[b] ? key[a] < key[b] : a < b; });
            for (const auto& channel : ride().plain) {
                // The reference is good until the next emplace_back, which may move the arrays, so
                // it is used within this round only.
                std::vector<double>& inOrder = plainSorted.emplace_back(rows);
                for (uint32_t i = 0; i < rows; ++i)
                    inOrder[i] = channel[order[i]];
            }
            keep(plainSorted);
        },
    .measured = [] { sorted.sortAscending("power"); },
    .prepare =
        [] {
            sorted = ride().frame;
            plainSorted.clear();
        },
    .timesBaseline = 2,
});

std::string rideFile()
{
    return TestApp::home() + "/ride";
}

bool writeRide()
{
    PKEncoder record(1);
    ride().frame.encode(record);
    PKFileWriter writer(rideFile());
    // Closing counts as part of the write, since buffered bytes may fail to reach the file only
    // then.
    return record.writeTo(writer) && writer.close();
}

const Benchmark write({
    .name = "frame-write",
    .what = "encode such a frame and write it to a file",
    .measured = [] { keep(writeRide()); },
    .milliseconds = 50,
});

const Benchmark load({
    .name = "frame-load",
    .what = "load it again",
    .measured =
        [] {
            std::string bytes;
            PKFileReader(rideFile()).readAll(bytes);
            PKDecoder file(bytes);
            PKDataFrame frame;
            // A load that fails early would look like a fast one, so anything short of 15 decoded
            // channels ends the run.
            if (!file.readNext() || !frame.decode(file.valueSpan()) || frame.channels().size() != 15)
                std::abort();
            keep(frame);
        },
    .prepare =
        [] {
            // Written once, by the first preparation, so that loading doesn't depend on the write
            // benchmark having run.
            static const bool written = writeRide();
            keep(written);
        },
    .milliseconds = 20,
});

const Benchmark editDistance({
    .name = "vector-edit-distance",
    .what = "compare two rides that differ in every 100th sample",
    .measured =
        [] {
            static const PKVector other = [] {
                PKVector other = ride().channel("power").clone();
                // Of the 216 places, 72 lose their sample and 144 get 1000, which no channel of
                // the ride reaches. Even if a replaced sample counted as two edits, that makes
                // 360, far below the limit of 4,320. The erasures leave 21,528 samples, so the
                // last index, 21,500, is still inside.
                for (uint32_t i = 0; i < rows; i += 100)
                    i % 300 ? other.setValueAt(i, 1000) : (void)other.erase(i, 1);
                return other;
            }();
            keep(PKVector::withinEditDistance(ride().channel("power"), other, rows / 5));
        },
    .milliseconds = 50,
});

// The opposite case with the same limit: these two channels agree by chance in about one sample of
// 500, so the distance lies far above 4,320.
const Benchmark differentRides({
    .name = "vector-edit-distance-far",
    .what = "compare two rides that have nothing in common",
    .measured =
        [] {
            keep(
                PKVector::withinEditDistance(ride().channel("power"), ride().channel("heartrate"), rows / 5));
        },
});

const Benchmark singles({
    .name = "vector-single",
    .what = "add two numbers",
    .measured =
        [] {
            static const PKVector two = PKVector::makeFilled(1, 2);
            // With a single sample in each vector, the cost of the call itself outweighs the
            // addition. A million of them in 100 ms is 100 ns each.
            for (int i = 0; i < 1000000; ++i)
                keep(vectorAdd(two, two));
        },
    .milliseconds = 100,
});

} // namespace
