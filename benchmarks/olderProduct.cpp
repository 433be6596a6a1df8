/*
 * Times how files of an older product are taken over: a single six-hour workout into a document,
 * and a whole folder of 1,000 workouts into a library. The folder is written once, before the
 * clock starts, and both sides of the upgrade read it. The baseline does the plain part of that
 * work, a copy and a side file for each workout.
 */
#include "harness.h"

#include "core/encoding/PKReader.h"
#include "import/intake/sideFiles.h"
#include "import/olderProductFiles.h"
#include "import/registerImport.h"
#include "online/upgrade/PKUpgradeZEQ3Thread.h"
#include "platform/app/PAApp.h"
#include "support/TestLibrary.h"

#include <filesystem>
#include <fstream>

namespace {

OlderWorkoutFile olderRide(int seconds)
{
    // The eight widths belong to the eight values that each sample below brings, so a change to
    // one list needs the same in the other.
    OlderWorkoutFile ride { .letters = "PHCSDAG", .widths = { 12, 8, 8, 11, 22, 20, 32, 32 }, .samples = {} };
    for (int second = 0; second < seconds; ++second)
        ride.samples.push_back({ 1000,
            { 150 + second % 200, 120 + second % 50, 80 + second % 20, 300, 833, second % 5000,
                600'000'000 + second * 90, 100'000'000 + second * 90 } });
    return ride;
}

const Benchmark olderWorkout({
    .name = "older-workout",
    .what = "6 h at 1 s of the older product, to a loaded workout",
    .measured =
        [] {
            // The comma registers the import first and then builds the bytes. Both happen only in
            // the first call, which the fastest round leaves out.
            static const std::string bytes = (registerImport(), olderRide(6 * 3600).bytes());
            PKMemoryReader reader(bytes, "ride.zeq");
            PKWorkoutDocument document;
            if (std::string error; !document.loadDocument(reader, {}, error))
                std::abort();
        },
    .milliseconds = 20,
});

constexpr int olderWorkoutCount = 1000;

const TestFolder& olderDataFolder()
{
    static const auto folder = [] {
        // Held by a pointer, so that the folder itself is neither copied nor moved when the lambda
        // returns it.
        auto made = std::make_unique<TestFolder>();
        std::filesystem::create_directory(*made / "Smith Ann");
        std::ofstream(*made / "Marrowbright.dat") << OlderApplicationFile { { { "Smith", "Ann" } } }.bytes();
        std::ofstream(*made / "Smith Ann.dat") << OlderAthleteFile().bytes();
        std::ofstream calendar(*made / "Smith Ann/calendar.dat");
        calendar << "[Workouts]\n";
        OlderWorkoutFile ride = olderRide(3600);
        // The date moves on by a day with each file, so the workouts have 1,000 different starts
        // although their samples are the same.
        for (int number = 0; number < olderWorkoutCount; ++number, ++ride.start.date) {
            // The baseline builds the same names, from 0.zeq to 999.zeq, to find its sources. Both
            // patterns have to agree.
            const std::string name = formatString("%d.zeq", number);
            std::ofstream(*made / ("Smith Ann/" + name)) << ride.bytes();
            calendar << calendarRow(name, "523");
        }
        return made;
    }();
    return *folder;
}

// Each round has a library of its own, whose making and going take next to no time beside the files.
const Benchmark olderUpgrade({
    .name = "older-upgrade",
    .what = "the upgrade of 1,000 workouts, beside copying them and writing a side file for each",
    .baseline =
        [] {
            const TestLibrary library;
            const std::string folder = library.home->importFolder();
            std::string error;
            for (int number = 0; number < olderWorkoutCount; ++number) {
                const std::string source = olderDataFolder() / formatString("Smith Ann/%d.zeq", number);
                // The date in the name is the same for all copies; the number at the end keeps
                // them apart.
                const std::string copy = formatString("%s/Ann_Smith_2009_05_01_%05d.zeq", folder, number);
                if (!PKApp::current()->copyFile(source, copy, error)
                    || !writeStressSideFile(copy, 52.3, error))
                    std::abort();
            }
        },
    .measured =
        [] {
            const TestLibrary library;
            // Loads the application's own file into the new library before the thread turns to the
            // athletes' data.
            if (std::string error;
                !loadOlderFile(*library.home, olderDataFolder() / "Marrowbright.dat", error))
                std::abort();
            // Calls run directly instead of starting a thread, so the work happens right here and
            // is done when the call returns.
            PKUpgradeZEQ3Thread(olderDataFolder().path()).run();
            // Before it hears of the end, and opens the main window.
            PAApp::current()->closeWindows();
        },
    .prepare =
        [] {
            registerImport();
            // Called just to have the folder written outside the clock; later calls find it made.
            olderDataFolder();
        },
    .timesBaseline = 1.5,
});

} // namespace
