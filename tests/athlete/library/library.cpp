/*
 * Drives the home document and its list of athletes against a real folder on disk: adding,
 * renaming, copying, scanning, trashing and restarting. The tests change files behind the
 * program's back with std::filesystem, then call updateAthleteList or restart the library, and
 * compare the list with what lies in the folders. Much of it turns on the folder name, which
 * identifies an athlete, is compared without regard to capitals and stays when her name changes.
 * The last tests check units, usage reports and the folders for charts and imports.
 */
#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "core/app/PKNotices.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/sideCopies.h"
#include "core/encoding/PKJson.h"
#include "core/keys.h"
#include "support/TestLibrary.h"
#include "support/waitUntil.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace fs = std::filesystem;

namespace {

struct LibraryTest : testing::Test {
    // What the list knows of an athlete once the threads are through.
    template <class Condition> bool becomes(std::string_view folder, Condition condition)
    {
        // The entry is looked up anew at each poll, and a missing one counts as not yet, so the
        // condition gets an athlete that exists.
        return waitUntil([&] {
            const auto athlete = library.home->findAthleteByPath(folder);
            return athlete && condition(*athlete);
        });
    }

    PKApp& app = *PKApp::current();
    TestLibrary library;
    // Bound to the library above, so it must be declared after it. Tests that call
    // library.restart() go through library.home again afterwards instead of using this reference.
    PKHomeDocument& home = *library.home;
    std::string error;
};

} // namespace

TEST_F(LibraryTest, EveryAthleteGetsAFolderOfHerOwn)
{
    // The order matters, as each athlete stays and takes her name from those that follow: "ANN
    // smith" differs from "Ann Smith" in capitals alone and gets "_2". Trash and Import are the
    // library's own folders, so athletes of that name get a number too.
    const std::tuple<const char*, const char*, std::string> cases[] = {
        { " Smith ", "Ann", "Ann_Smith" },
        { "smith", "ANN", "ANN_smith_2" },
        { "", "Trash", "Trash_2" },
        { "Import", "", "Import_2" },
        { "../Trash", "", "___Trash" },
        { "", "", "Athlete" },
        { "Adams", "Eve", "Eve_Adams" },
        { "Baker", "Eve", "Eve_Baker_2" },
        { "Athlete", "New", "New_Athlete_151" },
    };
    // An empty folder may be taken over, so Eve Adams gets the plain name. Eve Baker's holds
    // something already, and she has to move on to "_2".
    fs::create_directory(library.path("Eve_Adams")); // as a killed program leaves it
    fs::create_directories(library.path("Eve_Baker/Pictures"));
    // In years, a club adds many with "+", and deletes some of them.
    fs::create_directories(library.path("Trash/New_Athlete"));
    // With the plain name and the numbers 2 to 150 taken in the trash, 151 is the first that is
    // free, though none of them lies in the library itself.
    for (int number = 2; number <= 150; ++number)
        fs::create_directories(library.path(formatString("Trash/New_Athlete_%d", number)));
    for (const auto& [last, first, folder] : cases) {
        auto* athlete = library.addAthlete(last, first);
        ASSERT_TRUE(athlete);
        EXPECT_EQ(athlete->path(), library.path(folder + "/" + folder + ".zeq4athlete"));
        EXPECT_TRUE(app.fileExists(athlete->path()));
    }
    // Sorted by last name, then first name: those without a last name lead, and "Eve Adams" comes
    // before "New Athlete". The names are shown without outer spaces but otherwise as typed, not
    // as the folders spell them.
    EXPECT_EQ(home.athleteNames(),
        (std::vector<std::string> { "", "Trash", "../Trash", "Eve Adams", "New Athlete", "Eve Baker",
            "Import", "Ann Smith", "ANN smith" }));
}

// A library that was copied in part has the folder, but not always the athlete's file in it.
TEST_F(LibraryTest, AnAthleteAddedAnewFindsHerWorkoutsAgain)
{
    const PKDateTime start(2020, 5, 1, 10, 30, 0);
    auto* workout = library.addAthlete("Smith", "Ann")->newWorkoutDocument(start);
    std::string handle;
    ASSERT_TRUE(workout->saveDocumentAsNew(handle)) << handle;
    workout->closeDocument(handle);
    library.restart();
    const auto folderFor
        = [&](const char* lastName) { return library.home->assignUniqueAthleteDirectory(lastName, "Ann"); };
    // Her folder holds her file, so a second Ann Smith has to go elsewhere.
    EXPECT_EQ(folderFor("Smith"), "Ann_Smith_2");
    const std::string file = library.path("Ann_Smith/Ann_Smith.zeq4athlete"), damaged = file + ".damaged";
    fs::rename(file, damaged);
    // The backups go as well, so that the damaged file is the one thing left that speaks for her.
    for (int generation = 1; generation <= backupGenerations; ++generation)
        fs::remove(backupPath(file, generation));
    library.home->updateAthleteList(nullptr);
    EXPECT_EQ(folderFor("Smith"), "Ann_Smith_2") << "Somebody may still mend it.";
    fs::remove(damaged);
    // Now the folder has workouts but no athlete, and may be given out again. It keeps its own
    // spelling, though the name was asked for in capitals.
    EXPECT_EQ(folderFor("SMITH"), "Ann_Smith");

    PKAthleteDocument* const ann = library.addAthlete("Smith", "Ann");
    PKProgressHint hint;
    // Her new file knows nothing of the old workout, so the folder is scanned before the workout
    // is looked up.
    EXPECT_TRUE(ann->updateWorkoutCache(nullptr, hint));
    EXPECT_TRUE(ann->findWorkoutByDateTime(start));
    EXPECT_EQ(folderFor("Smith"), "Ann_Smith_2");
}

TEST_F(LibraryTest, AnAthleteWithAStrangeNameKeepsHerWorkouts)
{
    const PKDateTime start(2020, 5, 1, 10, 30, 0);
    // Used as it stands, this name would lead out of the library. Her folder is "___Trash", with
    // one underscore for each of the two dots and the slash.
    auto* workout = library.addAthlete("../Trash", "")->newWorkoutDocument(start);
    std::string handle;
    ASSERT_TRUE(workout->saveDocumentAsNew(handle)) << handle;
    workout->closeDocument(handle);
    library.restart();

    // Asks by folder name, since the typed name is no path. The document is opened from disk after
    // the restart, so the workout has to be found from what was saved.
    auto* athlete = dynamic_cast<PKAthleteDocument*>(
        app.openDocument(library.home->athletePathFromUniqueName("___Trash"), handle));
    ASSERT_TRUE(athlete);
    EXPECT_TRUE(athlete->findWorkoutByDateTime(start));
    athlete->closeDocument(handle);
}

TEST_F(LibraryTest, TheListFollowsTheAthletes)
{
    auto* ann = library.addAthlete("Smith", "Ann");
    library.addAthlete("Jones", "Bea");
    // Set before the edit, so that the check of visited below shows that saving renews her entry
    // without losing what the list alone knows.
    home.setAthleteCacheFlag(ann->path(), true);
    ann->editFields([](PKAthleteFields& fields) {
        fields.lastName = "Adams";
        fields.tags = { "Team" };
        fields.devices.emplace_back("Garmin", "EDGE520", "77");
    });
    ASSERT_TRUE(ann->saveDocumentNow(error)) << error;
    EXPECT_EQ(home.athleteNames(), (std::vector<std::string> { "Ann Adams", "Bea Jones" }));
    EXPECT_EQ(home.athleteTags(), PKTagSet { "Team" });
    // She is called Adams by now, but the answer is her folder, which keeps the name it was made
    // with.
    EXPECT_EQ(home.findAthleteByDevice("Garmin", "EDGE520", "77"), "Ann_Smith");
    EXPECT_EQ(home.findAthleteByDevice("Garmin", "EDGE520", "78"), "");
    EXPECT_TRUE(home.findAthleteByPath(ann->path())->visited);

    // The first folder below the library has to match as a whole, apart from capitals:
    // "Ann_Smith_2" and "Ann" merely begin alike. Relative paths count from the library, and the
    // same folder name elsewhere does not count.
    const std::pair<std::string, bool> paths[] = {
        { library.path("Ann_Smith/2020/Ride.zeq4"), true },
        { "ann_smith/2020/Ride.zeq4", true },
        { library.path("Ann_Smith_2/2020/Ride.zeq4"), false },
        { library.path("Ann/Ride.zeq4"), false },
        { home.path(), false },
        { "/elsewhere/Ann_Smith/Ride.zeq4", false },
    };
    for (const auto& [path, isHers] : paths)
        EXPECT_EQ(home.findAthleteByPath(path) != nullptr, isHers) << path;
}

TEST_F(LibraryTest, NamesakesKeepTheirPlaces)
{
    PKAthleteDocument* const namesakes[] = { library.addAthlete("Smith", "Ann"),
        library.addAthlete("Smith", "Ann"), library.addAthlete("Smith", "Ann") };
    // All three sort alike by name, so each save, which renews one entry, could move it past the
    // others. The order is compared after every single save.
    for (PKAthleteDocument* const changed : namesakes) {
        changed->editFields([](PKAthleteFields& fields) { fields.tags = { "Team" }; });
        ASSERT_TRUE(changed->saveDocumentNow(error)) << error;
        std::vector<std::string> folders;
        for (const auto& athlete : home.athletes())
            folders.push_back(athlete->uniqueName());
        EXPECT_EQ(folders, (std::vector<std::string> { "Ann_Smith", "Ann_Smith_2", "Ann_Smith_3" }));
    }
}

TEST_F(LibraryTest, AScanFindsWhatWasCopiedIntoTheFolderAndDropsWhatIsGone)
{
    library.addAthlete("Smith", "Ann");
    library.addAthlete("Jones", "Bea");
    library.restart();
    auto& home = *library.home;
    // The result tells whether the scan changed the list, and here nothing on disk has changed.
    EXPECT_FALSE(home.updateAthleteList(nullptr));

    fs::create_directory(library.path("Cleo"));
    fs::copy(library.path("Ann_Smith/Ann_Smith.zeq4athlete"), library.path("Cleo/Cleo.zeq4athlete"));
    // With two athlete files in one folder, the one named like the folder counts. Cleo thus adds a
    // single entry, which shows "Ann Smith" because the name comes from the copied file.
    fs::copy(library.path("Ann_Smith/Ann_Smith.zeq4athlete"), library.path("Cleo/Backup.zeq4athlete"));
    fs::remove_all(library.path("Bea_Jones"));
    EXPECT_TRUE(home.updateAthleteList(nullptr));
    EXPECT_EQ(home.athleteNames(), (std::vector<std::string> { "Ann Smith", "Ann Smith" }));
    EXPECT_TRUE(home.findAthleteByPath("Cleo"));

    // No document thread should be at work in the folder while it is moved away.
    ASSERT_TRUE(waitUntil([&] { return app.stopDocumentThreads(); }));
    const std::string folder = home.folderPath();
    fs::rename(folder, folder + " unplugged");
    // A library that cannot be found is not an empty one: the scan reports no change and both
    // athletes stay listed.
    EXPECT_FALSE(home.updateAthleteList(nullptr));
    EXPECT_EQ(home.athleteCount(), 2u);
    fs::rename(folder + " unplugged", folder);

    // There, but unreadable
    fs::remove(library.path("Cleo/Cleo.zeq4athlete"));
    // A link to nowhere still has its entry in the folder, unlike a deleted file, so Cleo must not
    // be dropped as Bea was.
    fs::create_symlink("/dead/disk", library.path("Cleo/Cleo.zeq4athlete"));
    EXPECT_FALSE(home.updateAthleteList(nullptr));
    EXPECT_EQ(home.athleteCount(), 2u);
}

// As it lies in the trash, or after somebody renamed it: her file has another name than her folder.
TEST_F(LibraryTest, AnAthleteWhoseFolderHasANewNameIsListed)
{
    library.addAthlete("Smith", "Ann");
    library.addAthlete("Jones", "Bea");
    library.restart();
    // The folder of a year is the sign of workouts, by which a folder whose file bears another
    // name is still taken for an athlete's.
    fs::create_directory(library.path("Bea_Jones/2020"));
    // Stands for an older backup, which has to take on the new folder name together with the file
    // itself.
    fs::copy(
        library.path("Bea_Jones/Bea_Jones.zeq4athlete"), library.path("Bea_Jones/Bea_Jones.zeq4athlete.2"));
    fs::rename(library.path("Bea_Jones"), library.path("Bea_Jones-1"));
    // A copy beside its original may be somebody's backup, and a folder without workouts anything.
    fs::create_directories(library.path("Ann_Smith (copy)/2020"));
    fs::create_directories(library.path("Pictures"));
    // The first copy has a year's folder but lies beside its original, the second has no year's
    // folder. Neither may be listed or have its file renamed.
    for (const char* copy : { "Ann_Smith (copy)/Ann_Smith.zeq4athlete", "Pictures/Ann.zeq4athlete" })
        fs::copy(library.path("Ann_Smith/Ann_Smith.zeq4athlete"), library.path(copy));

    EXPECT_TRUE(library.home->updateAthleteList(nullptr));
    EXPECT_EQ(library.home->athleteNames(), (std::vector<std::string> { "Bea Jones", "Ann Smith" }));
    EXPECT_TRUE(library.home->findAthleteByPath("Bea_Jones-1"));
    EXPECT_TRUE(fs::exists(library.path("Bea_Jones-1/Bea_Jones-1.zeq4athlete.2")));
    EXPECT_TRUE(fs::exists(library.path("Ann_Smith (copy)/Ann_Smith.zeq4athlete")));
}

TEST_F(LibraryTest, AnAthleteWhoseFolderHasOtherCapitalsIsListed)
{
    library.addAthlete("Smith", "Ann");
    library.restart();
    fs::create_directory(library.path("Ann_Smith/2020"));
    // The file inside keeps its capitals, so it matches the folder name except for them. One entry
    // must come out of this, not none and not two.
    fs::rename(library.path("Ann_Smith"), library.path("ann_smith"));
    library.home->safeRemoveAthleteFromCache("Ann_Smith"); // as in a home file that was made anew
    library.restart();
    library.home->updateAthleteList(nullptr);
    EXPECT_EQ(library.home->athleteNames(), std::vector<std::string> { "Ann Smith" });
}

TEST_F(LibraryTest, FoldersThatDifferOnlyInCapitalsAreTwoAthletes)
{
    library.addAthlete("Smith", "Ann");
    library.restart();
    // Needs a file system that tells capitals apart, as otherwise both paths would lead to the
    // same folder.
    fs::create_directories(library.path("ann_smith/2020"));
    fs::copy(
        library.path("Ann_Smith/Ann_Smith.zeq4athlete"), library.path("ann_smith/ann_smith.zeq4athlete"));
    EXPECT_TRUE(library.home->updateAthleteList(nullptr));
    EXPECT_EQ(library.home->athleteCount(), 2u);
    // Lookups ignore capitals, so two such folders could not be told apart. The scan renames the
    // newcomer with its file and workouts, and "ann_smith" goes on finding the first athlete.
    EXPECT_TRUE(fs::exists(library.path("ann_smith_2/2020")));
    EXPECT_EQ(library.home->findAthleteByPath("ann_smith")->relativePath, "Ann_Smith/Ann_Smith.zeq4athlete");
    EXPECT_EQ(
        library.home->findAthleteByPath("ann_smith_2")->relativePath, "ann_smith_2/ann_smith_2.zeq4athlete");
}

TEST_F(LibraryTest, ACopiedAthleteLeavesTheServiceToTheFirstOne)
{
    constexpr int byNameOnly = -1; // as many as came from the older product
    // The id of the original, then the one the copy should end up with. With 7 the copy loses id
    // and login name; with -1 there is no id to share, and it keeps both.
    const std::pair<int, int> cases[] = { { 7, 0 }, { byNameOnly, byNameOnly } };
    for (const auto& [id, idOfCopy] : cases) {
        auto* ann = library.addAthlete("Smith", "Ann");
        ann->editFields([id](PKAthleteFields& fields) {
            fields.serviceLoginName = "ann";
            fields.serviceAthleteId = id;
        });
        // The folder is asked for, not assumed: in the second round the first Ann still has
        // "Ann_Smith", so this one gets "Ann_Smith_2" and her copy "Ann_Smith_2-copy".
        const std::string folder = ann->relativeDirectory(), copy = folder + "-copy";
        library.restart();
        fs::create_directory(library.path(copy));
        fs::copy(library.path(folder + '/' + folder + ".zeq4athlete"),
            library.path(copy + '/' + copy + ".zeq4athlete"));
        EXPECT_TRUE(library.home->updateAthleteList(nullptr));
        library.restart(); // what the list says is in her file
        EXPECT_EQ(library.home->findAthleteByPath(folder)->serviceAthleteId, id);
        // Opens the copy itself, because the change has to be in its file and not just in the
        // list.
        const OpenedDocument<PKAthleteDocument> second(library.home->athletePathFromUniqueName(copy));
        ASSERT_TRUE(second);
        EXPECT_EQ(second->fields().serviceAthleteId, idOfCopy);
        EXPECT_EQ(second->fields().serviceLoginName.empty(), idOfCopy == 0);
    }
}

TEST_F(LibraryTest, ANewAthleteInheritsNothingFromADeletedOne)
{
    std::string handle;
    const std::string path = library.addAthlete("Smith", "Ann")->relativePath();
    // The ways a setting can belong to her: under her folder name alone, with the name before or
    // after a bar, and under the path of her file.
    const std::string keys[] = { "Ann_Smith", "Ann_Smith|zones", "filterwidget|athlete|Ann_Smith",
        "select:" + app.toUniformPath(path) };
    library.restart();
    auto& home = *library.home;
    for (const std::string& key : keys)
        home.viewSettings("list").setValueForKey(key, "old");
    // Shares part of the name but belongs to another folder, so it must outlast the cleaning.
    home.viewSettings("list").setValueForKey("Bea_Smith", "kept");
    ASSERT_TRUE(home.moveAthleteToTrash(path, error)) << error;
    EXPECT_EQ(home.assignUniqueAthleteDirectory("Smith", "Ann"), "Ann_Smith_2"); // she may come back

    // Once the trash is empty nobody can bring her back, and her folder name is free again. The
    // new Ann gets the same path, so old settings under it would become hers.
    fs::remove_all(library.path("Trash"));
    EXPECT_EQ(library.addAthlete("Smith", "Ann")->relativePath(), path);
    for (const std::string& key : keys)
        EXPECT_EQ(home.viewSettings("list").valueForKey(key), "") << key;
    EXPECT_EQ(home.viewSettings("list").valueForKey("Bea_Smith"), "kept");
}

TEST_F(LibraryTest, AnAthleteGoesToTheTrashOnceNobodyHasHerOpen)
{
    std::string handle;
    auto* ann = home.addAthlete("Smith", "Ann", handle);
    home.safeRemoveAthleteFromCache(ann->relativePath());
    EXPECT_FALSE(home.updateAthleteList(nullptr)); // a scan must not bring her back

    std::string left;
    // The move calls this to have the folder left. Her document is changed and closed at that very
    // moment, so the move has to cope with an unsaved change that would otherwise write her folder
    // anew.
    coreHooks().leaveFolder = [&](std::string_view folder) {
        left = folder;
        ann->setModified(true);
        ann->closeDocument(handle);
    };
    EXPECT_TRUE(home.moveAthleteToTrash("Ann_Smith/Ann_Smith.zeq4athlete", error)) << error;
    // The hook refers to locals of this test and must not stay behind.
    coreHooks().leaveFolder = nullptr;
    EXPECT_EQ(left, library.path("Ann_Smith"));
    EXPECT_FALSE(app.fileExists(library.path("Ann_Smith")));
    EXPECT_TRUE(app.fileExists(library.path("Trash/Ann_Smith/Ann_Smith.zeq4athlete")));
    EXPECT_EQ(home.athleteCount(), 0u);
}

TEST_F(LibraryTest, AnAthleteWhomTheTrashCannotTakeKeepsHerEdits)
{
    std::string handle;
    auto* ann = home.addAthlete("Smith", "Ann", handle);
    const std::string path = ann->path(), folder = home.folderPath();
    ASSERT_TRUE(waitUntil([&] { return app.stopDocumentThreads(); }));
    // With the folder gone, the save that follows the closing has to fail, and the edit exists in
    // memory alone.
    fs::rename(folder, folder + " unplugged");
    ann->editFields([](PKAthleteFields& fields) { fields.gender = "edited"; });
    ann->closeDocument(handle);
    ASSERT_TRUE(waitUntil([&] { return !app.hasPendingSaves(); }));
    // The failed move must not throw away the document with its unsaved edit. The folder then
    // comes back, and opening her path again has to show the edit.
    EXPECT_FALSE(home.moveAthleteToTrash("Ann_Smith/Ann_Smith.zeq4athlete", error));
    fs::rename(folder + " unplugged", folder);
    const OpenedDocument<PKAthleteDocument> again(path);
    ASSERT_TRUE(again);
    EXPECT_EQ(again->fields().gender, "edited");
}

TEST_F(LibraryTest, AnAthleteWhoCannotBeSavedGoesToTheTrashAllTheSame)
{
    std::string handle;
    auto* ann = home.addAthlete("Smith", "Ann", handle);
    // A thread still saving could put the file back between the next two steps.
    ASSERT_TRUE(waitUntil([&] { return app.stopDocumentThreads(); }));
    const std::string path = ann->path();
    fs::remove(path);
    fs::create_directory(path); // no file can take its place
    ann->setModified(true);
    ann->closeDocument(handle);
    ASSERT_TRUE(waitUntil([&] { return !app.hasPendingSaves(); }));
    // A document that could not be saved stays open even after it was closed. The move must let go
    // of it, or a later attempt to save would bring her folder back.
    ASSERT_TRUE(app.findOpenDocument(path));
    EXPECT_TRUE(home.moveAthleteToTrash("Ann_Smith/Ann_Smith.zeq4athlete", error)) << error;
    EXPECT_FALSE(app.findOpenDocument(path));
    EXPECT_FALSE(app.fileExists(library.path("Ann_Smith")));
}

TEST_F(LibraryTest, WhatCannotBeMovedToTheTrashStaysInTheList)
{
    std::string handle;
    home.addAthlete("Smith", "Ann", handle)->closeDocument(handle);
    // A plain file has the name of the trash, so its folder cannot be made and the move has to
    // fail with the athlete still in place.
    ASSERT_TRUE(app.writeFile(library.path("Trash"), "no folder", error));
    EXPECT_FALSE(home.moveAthleteToTrash("Ann_Smith/Ann_Smith.zeq4athlete", error));
    EXPECT_EQ(home.athleteCount(), 1u);
    // None of these names an athlete in the list: the library itself, its parent, one of its own
    // folders, a path outside and somebody unknown. All must be refused before anything is moved.
    for (const char* path : { "", ".", "..", "Import", "../Library", "Nobody/Nobody.zeq4athlete" })
        EXPECT_FALSE(home.moveAthleteToTrash(path, error)) << path;
    EXPECT_TRUE(app.fileExists(library.path("Ann_Smith/Ann_Smith.zeq4athlete")));
}

// Also those of a day to come, from a clock that once ran ahead
TEST_F(LibraryTest, MetricsOfAnotherDayAreBroughtUpToDate)
{
    // Yesterday and tomorrow: a check for older days alone would leave Bea's metrics as they are.
    // Without a last name, the first name is also the folder.
    for (const auto& [name, days] : { std::pair { "Ann", -1 }, { "Bea", 1 } }) {
        std::string handle;
        home.addAthlete("", name, handle)->closeDocument(handle);
        // An update still running could write today's metrics over the stale entry set below.
        ASSERT_TRUE(waitUntil([&] { return app.stopDocumentThreads(); }));
        PKAthleteCacheItem stale = *home.findAthleteByPath(name);
        stale.metricsDay = PKDate::today() + days;
        ASSERT_TRUE(home.setAthlete(stale));
        home.startUpdateDocument();
        EXPECT_TRUE(becomes(name, [](const PKAthleteCacheItem& athlete) {
            return athlete.metricsDay == PKDate::today();
        })) << name;
    }
}

TEST_F(LibraryTest, UnitsFollowTheChosenSystem)
{
    // The middle column belongs to system 1, the last to system 0. Units without an English form
    // stay the same in both.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        { "speed", "km/h", "mi/h" },
        { "weight", "kg", "lb" },
        { "tl", "TSS/day", "TSS/day" },
        { "ramp", "TSS/day/week", "TSS/day/week" },
        { "frc", "kJ", "kJ" },
        { "stamina", "%", "%" },
    };
    for (const auto& [variable, metric, english] : cases) {
        home.setDefaultUnitsSystem(1);
        EXPECT_EQ(home.unitsForVariable(variable).label(), metric);
        home.setDefaultUnitsSystem(0);
        EXPECT_EQ(home.unitsForVariable(variable).label(), english);
    }
    // Outer spaces and capitals do not matter when units are looked up by name.
    EXPECT_EQ(home.unitsByName(" KM/H ").key(), UnitsKey::kph);
}

TEST_F(LibraryTest, UsageIsReportedOnlyWhenAllowedAndWithoutTheRunningSession)
{
    home.addUsageRecord();
    EXPECT_EQ(home.usageInfoJson(), "");
    library.restart(); // closes the record
    auto& home = *library.home;
    // Opens a record for the new session, so the single entry in the report is the one closed by
    // the restart, and it counts as a clean exit.
    home.addUsageRecord();
    PKJson json;
    ASSERT_TRUE(json.parse(home.usageInfoJson()));
    ASSERT_EQ(json.size(), 1u);
    EXPECT_EQ(json.at(0).lookupMember("CleanExit").stringValue(), "1");
    EXPECT_EQ(json.at(0).lookupMember("AthleteCount").stringValue(), "0");
    EXPECT_EQ(json.at(0).lookupMember("AnonymousID").stringValue(), home.anonymousId());
    home.purgeUsageInfo();
    EXPECT_EQ(home.usageInfoJson(), "");

    home.setUsageReporting(false);
    library.restart();
    EXPECT_EQ(library.home->usageInfoJson(), "");
}

TEST_F(LibraryTest, ANewChartLibraryIsFilledWithTheDefaultCharts)
{
    // The folder is removed first, so a chart found there at the end must have been put in anew.
    fs::remove_all(library.path("Chart Library"));
    home.setChartSetLevel(Setting::intermediate);
    EXPECT_EQ(home.chartLibraryFolder(DocumentKind::workout), library.path("Chart Library/Workout"));
    EXPECT_TRUE(app.fileExists(library.path("Chart Library/Workout/Overlay.zeq4chart")));
}

TEST_F(LibraryTest, AFolderThatCannotBeMadeIsNone)
{
    EXPECT_EQ(home.importFolder(), library.path("Import"));
    // Takes away the empty folder so that a file can have its name. The folder cannot be made
    // then, and the answer is an empty path, not one that leads to a file.
    fs::remove(library.path("Import"));
    ASSERT_TRUE(app.writeFile(library.path("Import"), "no folder", error)) << error;
    EXPECT_EQ(home.importFolder(), "");
}
