/*
 * Measures writing and loading a document with 15 channels of 21,600 values, one for each second
 * of six hours. StoredRide fills the document and writes its file in the constructor, so loading
 * finds a file even when it is measured first. Both functions throw when something fails, so a
 * failure can't count as a fast round.
 */
#include "core/app/PKApp.h"
#include "core/documents/PKExprCacheDocument.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "core/keys.h"
#include "harness.h"
#include "platform/files/replaceFile.h"
#include "support/TestApp.h"

#include <random>

namespace {

// load() compares the number of channels it gets back with the length of this list.
constexpr std::string_view channels[] = { Channel::elapsedtime, Channel::elapseddistance, Channel::power,
    Channel::heartrate, Channel::cadence, Channel::speed, Channel::elevation, Channel::temperature,
    Channel::latitude, Channel::longitude, Channel::torque, Channel::balance, Channel::smoothnessleft,
    Channel::smoothnessright, Channel::hrv };

// A 6 h ride in a document that holds a frame and little else.
struct StoredRide {
    PKExprCacheDocument document;
    TestFolder folder;
    // Declared after `folder`, because members are initialised in the order of their declaration
    // and the path is made from it.
    const std::string path = folder / "ride";

    StoredRide()
    {
        std::mt19937 random(1);
        std::vector<double> values(21'600);
        for (std::string_view channel : channels) {
            double value = 100;
            // Each sample adds between -0.3 and 0.699 to the one before, about 0.2 on average. A
            // channel thus climbs unevenly from 100 to roughly 4,400 and doesn't repeat one value.
            for (double& sample : values)
                sample = value += double(random() % 1000) / 1000 - 0.3;
            document.rollingDataFrame()
                .createVector(channel, uint32_t(values.size()), uint32_t(values.size()))
                ->setValues(values);
        }
        write();
    }
    void write()
    {
        // The document is encoded in memory first. If that fails, replaceFile() isn't reached and
        // the file on disk stays as it was.
        PKMemoryWriter writer(path);
        std::string error;
        if (!document.writeDocument(writer) || !replaceFile(path, writer.bytes(), error))
            throw std::runtime_error(error);
    }
    void load()
    {
        // A new document in every round; the one that write() encodes keeps its values.
        PKExprCacheDocument loaded;
        std::string bytes, error;
        if (!PKApp::current()->readFile(path, bytes, error))
            throw std::runtime_error(error);
        PKMemoryReader reader(bytes, path);
        // A load that reports success but lost a channel counts as failed too.
        if (!loaded.loadDocument(reader, {}, error)
            || loaded.rollingDataFrame().channels().size() != std::size(channels))
            throw std::runtime_error(error);
    }
};

// Built at the first call, not when the benchmarks below are set up at the start of the program.
StoredRide& ride()
{
    static StoredRide ride;
    return ride;
}

const Benchmark write({
    .name = "document-write",
    .what = "encode 15 channels of a 6 h ride and write them safely",
    .measured = [] { ride().write(); },
    .milliseconds = 50,
});
const Benchmark load({
    .name = "document-load",
    .what = "load them",
    .measured = [] { ride().load(); },
    .milliseconds = 20,
});

} // namespace
