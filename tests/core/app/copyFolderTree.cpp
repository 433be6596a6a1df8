/*
 * Copies a small tree into a folder that already holds one of its files, then tries two copies
 * that cannot work. Files that exist at the destination are kept, so a user's edited chart
 * survives.
 */
#include "core/app/copyFolderTree.h"

#include "support/TestApp.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

TEST(CopyFolderTree, KeepsWhatIsThere)
{
    const TestFolder source, destination;
    const auto write = [](const std::string& path, const char* text) { std::ofstream(path) << text; };
    const auto read = [](const std::string& path) {
        std::ifstream file(path);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    // A stream does not create folders, so they come first.
    std::filesystem::create_directories(source / "Run/Deep");
    write(source / "Run/Deep/a.zeq4chart", "new");
    write(source / "b.zeq4chart", "new");
    write(destination / "b.zeq4chart", "edited");

    std::string error;
    EXPECT_TRUE(copyFolderTree(source.path(), destination.path(), error)) << error;
    EXPECT_EQ(read(destination / "Run/Deep/a.zeq4chart"), "new");
    EXPECT_EQ(read(destination / "b.zeq4chart"), "edited");

    write(source / "c", "new");
    std::filesystem::create_directories(destination / "blocked");
    write(destination / "blocked/file", "");
    // The destination is a file, so no folder can be made there, and error has to say why.
    EXPECT_FALSE(copyFolderTree(source.path(), destination / "blocked/file", error));
    EXPECT_NE(error, "");
    EXPECT_FALSE(copyFolderTree(source / "missing", destination.path(), error));
}
