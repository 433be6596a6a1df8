/*
 * Times how a six-hour FIT ride becomes a loaded workout, beside gpsbabel reading the same bytes.
 * The ride is encoded once and kept in memory for the measured side, and written once to a folder
 * for the other program. A failure on either side aborts, so that a failed load is never timed as
 * a quick one.
 */
#include "harness.h"

#include "core/encoding/PKReader.h"
#include "import/fit/codec/FitEncoder.h"
#include "import/registerImport.h"
#include "support/TestApp.h"
#include "workout/document/PKWorkoutDocument.h"

#include <cmath>
#include <cstdlib>
#include <fstream>

namespace {

using enum FitType;

// Fifteen channels a second for six hours, from a bike with everything on it.
std::string makeRide()
{
    constexpr uint32_t start = 1'000'000'000, seconds = 6 * 3600;
    // A sine with a sawtooth of 0 to 11 on top, rounded down because the fields hold whole
    // numbers. A mean of 140 and a swing of 20 give 120 to 170. Fields of one byte have to stay
    // below 255, which FIT reads as no value.
    const auto wave = [](double mean, double swing, double period, uint32_t t) {
        return std::floor(mean + swing * std::sin(t / period) + std::fmod(t * 7.3, 11));
    };
    FitEncoder file;
    file.add(FitMessageNumber::fileId,
        { { FitFileId::type, Enum, 4 }, { FitFileId::manufacturer, UInt16, 1 },
            { FitFileId::product, UInt16, 2067 }, { FitFileId::serialNumber, UInt32z, 77 } });
    // Distance grows by 900 a second, 9 m in FIT's hundredths of a metre, which agrees with the
    // mean speed of 9000 thousandths.
    for (uint32_t t = 1; t <= seconds; ++t)
        file.add(FitMessageNumber::record,
            { { fitTimestamp, UInt32, double(start + t) },
                { FitRecord::latitude, Int32, 560'000'000.0 + 100 * t },
                { FitRecord::longitude, Int32, 130'000'000.0 + 100 * t },
                { FitRecord::distance, UInt32, 900.0 * t },
                { FitRecord::enhancedSpeed, UInt32, wave(9000, 2000, 200, t) },
                { FitRecord::enhancedAltitude, UInt32, wave(5500, 1500, 1500, t) },
                { FitRecord::power, UInt16, wave(210, 90, 240, t) },
                { FitRecord::heartRate, UInt8, wave(140, 20, 300, t) },
                { FitRecord::cadence, UInt8, wave(85, 8, 50, t) },
                { FitRecord::temperature, Int8, wave(18, 4, 5000, t) },
                { FitRecord::balance, UInt8, wave(0xAF, 3, 17, t) },
                { FitRecord::leftEffectiveness, UInt8, wave(140, 20, 70, t) },
                { FitRecord::rightEffectiveness, UInt8, wave(140, 20, 80, t) },
                { FitRecord::leftSmoothness, UInt8, wave(40, 8, 90, t) },
                { FitRecord::rightSmoothness, UInt8, wave(40, 8, 60, t) } });
    return file.finish();
}

const std::string& ride()
{
    static const std::string ride = makeRide();
    return ride;
}

// The file on the disk, for a program of its own.
const std::string& readCommand()
{
    // Comes before the command, whose initializer writes into this folder.
    static const TestFolder folder;
    static const std::string command = [] {
        const std::string path = folder / "ride.fit";
        // The unnamed stream closes at the end of the statement, so the file is complete before
        // gpsbabel opens it.
        std::ofstream(path, std::ios::binary) << ride();
        // The quotes keep a path with spaces together in the shell. No output format is given, so
        // gpsbabel only reads.
        return "gpsbabel -i garmin_fit -f '" + path + "'";
    }();
    return command;
}

const Benchmark loading({
    .name = "fit-load",
    .what = "a FIT file of 6 h with 15 channels to a loaded workout, against gpsbabel",
    .baseline =
        [] {
            // Any status but 0 ends up here, also the shell's own when gpsbabel isn't installed.
            if (std::system(readCommand().c_str()))
                std::abort(); // there is nothing to compare with
        },
    .measured =
        [] {
            registerImport();
            PKWorkoutDocument workout;
            PKMemoryReader reader(ride(), "ride.fit");
            std::string error;
            if (!workout.loadDocument(reader, {}, error))
                std::abort();
        },
    .timesBaseline = 1,
    .milliseconds = 60,
});

} // namespace
