/*
 * Moves files and folders of a temporary library to the trash and checks where they end up, under
 * which name, and what is refused. A taken name gets a number before its extension, and the trash
 * is that of the athlete or of the library, depending on who owns the file.
 */
#include "support/TestApp.h"
#include "support/TestDocuments.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

TEST(Trash, KeepsEveryFileThatGoesThere)
{
    TestStore store;
    const PKApp& app = *PKApp::current();
    std::string error;
    // The workout is created anew under the same name in each round, as the round before has moved
    // it away.
    for (const char* expected : { "Ann/Trash/ride.zeq4", "Ann/Trash/ride-1.zeq4", "Ann/Trash/ride-2.zeq4" }) {
        const std::string workout = store.addWorkout("ride.zeq4", expected);
        ASSERT_TRUE(app.trashFile(workout, error)) << error;
        EXPECT_FALSE(app.fileExists(workout));
        EXPECT_TRUE(app.fileExists(store.path(expected))) << expected;
    }
    // A hundred of them are no reason to refuse the next one.
    for (int number = 3; number <= 150; ++number)
        std::ofstream(store.path("Ann/Trash/ride-" + std::to_string(number) + ".zeq4")) << "x";
    // Numbers 1 to 150 and the plain name are taken by now, so the search has to go on to 151.
    EXPECT_TRUE(app.trashFile(store.addWorkout("ride.zeq4", "last"), error)) << error;
    EXPECT_TRUE(app.fileExists(store.path("Ann/Trash/ride-151.zeq4")));

    // What no athlete owns lies in the trash of the library.
    std::ofstream(store.path("loose.zeq4")) << "x";
    // Lying in the folder of an athlete is not enough to belong to her: this one goes to the
    // library's trash too.
    std::ofstream(store.path("Ann/notes")) << "x";
    EXPECT_TRUE(app.trashFile(store.path("loose.zeq4"), error)) << error;
    EXPECT_TRUE(app.trashFile(store.path("Ann/notes"), error)) << error;
    EXPECT_TRUE(app.fileExists(store.path("Trash/loose.zeq4")));
    EXPECT_TRUE(app.fileExists(store.path("Trash/notes")));
}

// In a stranger's library it may be a link to where her desktop looks for a folder of that name.
TEST(Trash, BehindALinkAFolderGetsANewName)
{
    TestStore store;
    const TestFolder elsewhere;
    // The folder has to go first, since a link can't be created over an existing path.
    std::filesystem::remove_all(store.path("Trash"));
    std::filesystem::create_directory_symlink(elsewhere.path(), store.path("Trash"));
    std::filesystem::create_directory(store.path("autostart"));
    std::string error;
    EXPECT_TRUE(PKApp::current()->trashFile(store.path("autostart"), error)) << error;
    EXPECT_FALSE(std::filesystem::exists(elsewhere / "autostart"));
    EXPECT_TRUE(std::filesystem::exists(elsewhere / "autostart-1"));
}

TEST(Trash, RefusesWhatIsOpenAbsentOrElsewhere)
{
    TestStore store;
    const PKApp& app = *PKApp::current();
    TestFolder elsewhere;
    std::ofstream(elsewhere / "file") << "x";
    for (const std::string& path : { elsewhere / "file", store.path("absent"), store.athlete->path() }) {
        std::string error;
        EXPECT_FALSE(app.trashFile(path, error)) << path;
        EXPECT_NE(error, "") << path;
    }
    EXPECT_TRUE(app.fileExists(elsewhere / "file"));
    EXPECT_TRUE(app.fileExists(store.athlete->path()));
}
