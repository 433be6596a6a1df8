/*
 * Times the way of recordings from the import folder into an athlete's library. A Rider adds an
 * athlete, puts rides with their side files into the folder and runs the import to its end. One
 * benchmark compares a large batch with a small one. The other tests a waiting ride against an
 * imported one of the same day, on a pair that is built once and kept.
 */
#include "harness.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/waitUntilIdle.h"
#include "core/encoding/PKReader.h"
#include "core/objects/PKClassRegistry.h"
#include "import/intake/duplicates.h"
#include "import/intake/WaitingRecording.h"
#include "import/registerImport.h"
#include "support/makeFitRide.h"
#include "support/TestLibrary.h"
#include "workout/workoutFileNames.h"

#include <fstream>

namespace {

// A new athlete in the library that is open, or in one of our own.
class Rider {
public:
    Rider()
    {
        registerImport();
        auto& app = *PKApp::current();
        // The library outlasts this rider, so later rounds in the same process add their athletes
        // to the same one.
        if (!app.homeDocument())
            makeLasting<TestLibrary>();
        _athlete = app.homeDocument()->addAthlete("Rider", {}, _handle);
    }
    ~Rider()
    {
        // Closes with the handle that addAthlete was given, then waits, so that work still queued
        // doesn't run into the next round.
        _athlete->closeDocument(_handle);
        waitUntilIdle();
    }
    PKAthleteDocument& athlete() const { return *_athlete; }

    // With a side file, as each copy has one. Answers its path.
    std::string putIntoImport(const PKDateTime& start, const std::string& ride)
    {
        // The name depends on the athlete's folder and the start alone. Two rides of one athlete
        // with the same start would overwrite each other.
        const std::string stem = workoutFileStem(_athlete->relativeDirectory(), start);
        const std::string path = PKApp::current()->homeDocument()->importFolder() + '/' + stem + ".fit";
        std::ofstream(path) << ride;
        if (std::string error; !writeSideFile(path, start, {}, error))
            std::abort();
        return path;
    }
    void import()
    {
        // Queued like any other background work; after the wait, callers can count the workouts at
        // once.
        PKApp::current()->queueThread(createByName<PKThread>("PAImportFilesThread"));
        waitUntilIdle();
    }

private:
    PKAthleteDocument* _athlete;
    std::string _handle;
};

void importDays(unsigned count)
{
    Rider rider;
    for (unsigned ride = 0; ride < count; ++ride) {
        // Four rides a day, at 6, 10, 14 and 18 o'clock, so no two starts are equal. Ride 5 falls
        // on January 2 at 10, and 1,000 rides take 250 days.
        const PKDateTime start(PKDate(2021, 1, 1) + int(ride / 4), PKTime(6 + ride % 4 * 4, 0, 0));
        rider.putIntoImport(start, makeFitRide(start, 60, 100 + ride % 97));
    }
    rider.import();
    // A ride that got lost or was taken for a duplicate would make the import look faster than it
    // is.
    if (rider.athlete().countWorkouts() != count)
        std::abort();
}

// Ten times the files may take 15 times as long. Work that grew with the square of their number
// would take about 100 times.
const Benchmark batch({
    .name = "import-batch",
    .what = "1,000 files at once, beside 100 of them",
    .baseline = [] { importDays(100); },
    .measured = [] { importDays(1000); },
    .timesBaseline = 15,
});

// A ride of six hours, and the other one of that day, on its way in.
struct SecondRide {
    // The morning ride ends at 12 and the other starts at 14. They share the day but don't
    // overlap, so the test has to find the second one new. Only the first is imported; the second
    // stays in the folder as a waiting recording.
    SecondRide()
    {
        const PKDateTime morning(2021, 6, 1, 6, 0, 0), afternoon(2021, 6, 1, 14, 0, 0);
        rider.putIntoImport(morning, makeFitRide(morning, 6 * 3600, 210));
        rider.import();
        next.emplace(rider.putIntoImport(afternoon, makeFitRide(afternoon, 6 * 3600, 190)));
        if (!*next)
            std::abort();
    }
    Rider rider;
    std::optional<WaitingRecording> next;
};
SecondRide& secondRide()
{
    static SecondRide& ride = makeLasting<SecondRide>();
    return ride;
}

void decodeOriginal(const PKWorkoutDocument& workout)
{
    // Decodes from the stored original, not from the loaded workout; value() throws if there is
    // none.
    const std::string bytes = workout.originalFileData().value();
    PKMemoryReader reader(bytes, "original.fit");
    PKWorkoutDocument decoded;
    std::string error;
    keep(decoded.loadDocument(reader, {}, error));
}

const Benchmark duplicate({
    .name = "import-duplicate",
    .what = "is a 6 h ride that of the same day? Beside opening that one and decoding both",
    .baseline =
        [] {
            auto& athlete = secondRide().rider.athlete();
            std::string handle;
            auto* known = dynamic_cast<PKWorkoutDocument*>(PKApp::current()->openDocument(
                PKApp::current()->joinPath(athlete.folderPath(), athlete.workouts()[0]->path), handle));
            decodeOriginal(*known);
            decodeOriginal(**secondRide().next);
            known->closeDocument(handle);
        },
    .measured =
        [] {
            const PKThread thread;
            KnownWorkout known;
            std::string error;
            if (findDuplicate(secondRide().rider.athlete(), *secondRide().next, thread, known, error)
                != DuplicateTest::New)
                std::abort();
        },
    .timesBaseline = 1.5,
});

} // namespace
