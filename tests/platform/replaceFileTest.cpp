#include "platform/replaceFile.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace {

class ReplaceFile : public testing::Test {
protected:
    std::string contents(const fs::path& path)
    {
        std::ifstream file(path);
        return { std::istreambuf_iterator<char>(file), {} };
    }
    size_t entries() { return size_t(std::distance(fs::directory_iterator(folder), {})); }

    QTemporaryDir _folder;
    const fs::path folder = _folder.path().toStdString();
    std::string error;
};

} // namespace

TEST_F(ReplaceFile, KeepsLinksAndModes)
{
    ASSERT_TRUE(replaceFile((folder / "file").string(), "first", error)) << error;
    EXPECT_EQ(fs::status(folder / "file").permissions(), fs::perms(0600));
    fs::permissions(folder / "file", fs::perms(0640));
    fs::create_symlink("file", folder / "link");
    fs::create_symlink("later", folder / "dangling");

    EXPECT_TRUE(replaceFile((folder / "link").string(), "second", error)) << error;
    EXPECT_TRUE(replaceFile((folder / "dangling").string(), "third", error)) << error;
    EXPECT_EQ(contents(folder / "file"), "second");
    EXPECT_EQ(contents(folder / "later"), "third");
    EXPECT_EQ(fs::status(folder / "file").permissions(), fs::perms(0640));
    EXPECT_TRUE(fs::is_symlink(folder / "link") && fs::is_symlink(folder / "dangling"));
    EXPECT_EQ(entries(), 4u);
}

TEST_F(ReplaceFile, FailuresLeaveTheOldBytesAndNoLitter)
{
    const std::string path = folder / "file";
    ASSERT_TRUE(replaceFile(path, "old", error));
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small { 1000, before.rlim_max };
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_FALSE(replaceFile(path, std::string(5000, 'x'), error));
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(error, "File too large");
    EXPECT_EQ(contents(path), "old");

    EXPECT_FALSE(replaceFile((folder / "absent/file").string(), "x", error));
    EXPECT_EQ(error, "No such file or directory");
    EXPECT_FALSE(replaceFile(folder.string(), "x", error));
    EXPECT_EQ(error, "Is a directory");
    EXPECT_EQ(entries(), 1u);
}

TEST_F(ReplaceFile, ResolvedPathsNameOneFileOnce)
{
    fs::create_directories(folder / "real/deep");
    fs::create_directory_symlink("real", folder / "alias");
    const std::string expected = fs::canonical(folder) / "real/deep/new";
    for (const char* spelling : { "real/deep/new", "alias/deep/new", "real/../alias/./deep//new" })
        EXPECT_EQ(resolvedPath((folder / spelling).string()), expected) << spelling;
}
