/*
 * Stores one ride of 3600 samples, copies it 300 times into the folder of an athlete, starts the
 * thread that scans files, and moves the athlete to the trash once the first workouts are listed.
 * The athlete file in the trash must then list fewer than 300 workouts, which shows that the scan
 * gave up part of the way.
 */
#include "core/app/waitUntilIdle.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "core/objects/PKClassRegistry.h"
#include "import/registerImport.h"
#include "support/TestLibrary.h"
#include "support/waitUntil.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

// After an upgrade, or on a new computer, a scan reads the files of an athlete for minutes.
TEST(Scanning, StopsForAnAthleteWhoGoesToTheTrash)
{
    constexpr unsigned rides = 300;
    registerImport();
    auto& app = *PKApp::current();
    TestLibrary library;
    const std::string file = library.addAthlete("Smith", "Ann")->relativePath();
    library.restart();
    PKWorkoutDocument ride;
    ride.setStartDateTime({ 2020, 5, 1, 10, 30, 0 });
    auto samples = std::make_unique<PKDataFrame>();
    samples->createVector(Channel::power, 3600, 3600)->setValues(std::vector<double>(3600, 200));
    ASSERT_TRUE(ride.addDataFrame(std::move(samples)));
    PKMemoryWriter bytes;
    ASSERT_TRUE(ride.writeDocument(bytes));
    std::filesystem::create_directory(library.path("Ann_Smith/2020"));
    for (unsigned number = 0; number < rides; ++number)
        std::ofstream(library.path(formatString("Ann_Smith/2020/%03u.zeq4", number))) << bytes.bytes();

    const auto countListed = [](const std::string& path) {
        const OpenedDocument<PKAthleteDocument> ann(path);
        return ann ? ann->countWorkouts() : 0;
    };
    app.queueThread(createByName<PKThread>("PAScanFilesThread"));
    // A count above zero proves that the scan has begun to add rides. Once all of them were added,
    // the comparison with 300 below could not hold.
    ASSERT_TRUE(waitUntil([&] { return countListed(library.path(file)) > 0; }));
    std::string error;
    EXPECT_TRUE(library.home->moveAthleteToTrash(file, error)) << error;

    PKAthleteDocument trashed;
    std::string saved;
    ASSERT_TRUE(app.readFile(library.path("Trash/" + file), saved, error)) << error;
    PKMemoryReader reader(saved);
    ASSERT_TRUE(trashed.loadDocument(reader, {}, error)) << error;
    EXPECT_LT(trashed.countWorkouts(), rides);
    // The athlete must still be gone when the queued work has ended, so the last count waits for
    // it.
    waitUntilIdle();
    EXPECT_EQ(library.home->athleteCount(), 0u);
}
