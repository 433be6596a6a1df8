/*
 * Checks where the application object keeps its settings, which folder it proposes for a new
 * library and where it finds the data of older products, all below the home that TestApp gives.
 * The tests create the folders that these answers depend on. They remove them at the end, because
 * a "Documents" left behind would change the answers in the next test.
 */
#include "support/TestApp.h"

#include <gtest/gtest.h>

#include <QStandardPaths>

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

TEST(Folders, BelongToTheUserAndTheProgram)
{
    const PACoreApp& app = *PACoreApp::current();
    EXPECT_EQ(app.settingsFilePath(), TestApp::home() + "/data/ZEQ4/ZEQ4.zeq4settings");
    EXPECT_EQ(app.desktopFolder(), TestApp::home() + "/Desktop");
    EXPECT_TRUE(fs::is_directory(app.programDataFolder())) << app.programDataFolder();
    EXPECT_EQ(app.buildText(), "ZEQ4 Build 381");
}

TEST(Folders, ANewLibraryTakesTheFirstFreeName)
{
    const PACoreApp& app = *PACoreApp::current();
    const fs::path documents = TestApp::home() + "/Documents";
    EXPECT_EQ(app.newLibraryFolder(), documents / "ZEQ4");
    fs::create_directories(documents / "ZEQ4");
    std::ofstream(documents / "ZEQ4(2)") << "a file counts, too";
    EXPECT_EQ(app.newLibraryFolder(), documents / "ZEQ4(3)");
    // With the folder "ZEQ4" and the file "ZEQ4(2)" this takes every name up to "ZEQ4(100)". The
    // search then gives up with an empty path and does not go on to 101.
    for (int number = 3; number <= 100; ++number)
        fs::create_directory(documents / ("ZEQ4(" + std::to_string(number) + ")"));
    EXPECT_EQ(app.newLibraryFolder(), "");
    fs::remove_all(documents);
}

TEST(Folders, DataOfOlderProductsIsFoundWhereItWasCopied)
{
    const PACoreApp& app = *PACoreApp::current();
    const fs::path documents = TestApp::home() + "/Documents";
    EXPECT_EQ(app.olderProductDataFolder(), "");
    fs::create_directories(documents / "Marrowbright/Old/Data");
    std::ofstream(documents / "Marrowbright/Old/Data/marrowbright.DAT") << "x";
    EXPECT_EQ(app.olderProductDataFolder(), documents / "Marrowbright/Old/Data");

    const fs::path userFolders
        = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation).toStdString()
        + "/user-dirs.dirs";
    fs::create_directories(userFolders.parent_path());
    // The new setting must count at once in the running program: new libraries go to "Dokumente",
    // while the old data is still found in "Documents".
    std::ofstream(userFolders) << "XDG_DOCUMENTS_DIR=\"$HOME/Dokumente\"\n";
    EXPECT_EQ(app.newLibraryFolder(), TestApp::home() + "/Dokumente/ZEQ4");
    EXPECT_EQ(app.olderProductDataFolder(), documents / "Marrowbright/Old/Data");
    fs::remove(userFolders);
    fs::remove_all(documents);
}
