/*
 * Checks replaceFile(), writeNewFile() and the application's moves, first on the disk as it is and
 * then on one that pretends to know only plain renames. For that, the program defines link(),
 * linkat() and renameat2() itself: they pass calls on to the kernel until isSimpleDisk is set, and
 * then refuse them. The tests also count the entries of the folder, which shows temporary files
 * that were left behind.
 */
#include "platform/files/replaceFile.h"

#include "core/app/PKApp.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

// The program finds these before the C library's own, so that every disk can be like a share in the network:
// a file has one name, and nothing but a plain renaming.
static bool isSimpleDisk = false;

// Fails the way a system call does, with the reason in errno and -1 as the result, so the
// functions below can return it directly.
static int refuse(int reason)
{
    errno = reason;
    return -1;
}
extern "C" int link(const char* from, const char* to) noexcept
{
    // symlink_status() does not follow the last link, so a name held by a broken link counts as
    // taken, too.
    if (isSimpleDisk)
        return refuse(fs::exists(fs::symlink_status(to)) ? EEXIST : EIO); // as mounted clouds do
    // Goes to the kernel by number, since a call by name would end in the replacement below.
    return int(syscall(SYS_linkat, AT_FDCWD, from, AT_FDCWD, to, 0));
}
extern "C" int linkat(int fromFolder, const char* from, int toFolder, const char* to, int flags) noexcept
{
    return isSimpleDisk ? refuse(EPERM) : int(syscall(SYS_linkat, fromFolder, from, toFolder, to, flags));
}
extern "C" int renameat2(
    int fromFolder, const char* from, int toFolder, const char* to, unsigned flags) noexcept
{
    // EINVAL is also the kernel's answer where a file system does not support the flags. Plain
    // rename() is not replaced and works on.
    return isSimpleDisk ? refuse(EINVAL) : int(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags));
}

namespace {

class ReplaceFile : public testing::Test {
protected:
    std::string contents(const fs::path& path)
    {
        std::ifstream file(path);
        return { std::istreambuf_iterator<char>(file), {} };
    }
    // Counts direct entries only, broken links among them; a default iterator marks the end.
    size_t entries() { return size_t(std::distance(fs::directory_iterator(folder), {})); }

    // Must stand before the path, because members are initialized in the order of their
    // declaration.
    QTemporaryDir _folder;
    const fs::path folder = _folder.path().toStdString();
    std::string error;
};

} // namespace

TEST_F(ReplaceFile, KeepsLinksOwnersAndModes)
{
    ASSERT_TRUE(replaceFile((folder / "file").string(), "first", error)) << error;
    EXPECT_EQ(fs::status(folder / "file").permissions(), fs::perms(0600));
    // The owner is compared with what stat() finds and not with 1234, as the chown below fails for
    // an ordinary user.
    struct stat before, after;
    (void)!chown((folder / "file").c_str(), 1234, 2345); // only the administrator may
    fs::permissions(folder / "file", fs::perms(0640));
    ASSERT_EQ(stat((folder / "file").c_str(), &before), 0);
    fs::create_symlink("file", folder / "link");
    fs::create_symlink("later", folder / "dangling");

    EXPECT_TRUE(replaceFile((folder / "link").string(), "second", error)) << error;
    EXPECT_TRUE(replaceFile((folder / "dangling").string(), "third", error)) << error;
    EXPECT_EQ(contents(folder / "file"), "second");
    EXPECT_EQ(contents(folder / "later"), "third");
    ASSERT_EQ(stat((folder / "file").c_str(), &after), 0);
    EXPECT_EQ(after.st_mode & 07777, 0640u);
    EXPECT_EQ(std::pair(after.st_uid, after.st_gid), std::pair(before.st_uid, before.st_gid));
    EXPECT_TRUE(fs::is_symlink(folder / "link") && fs::is_symlink(folder / "dangling"));
    // The file, the two links and "later", which was made through the broken link.
    EXPECT_EQ(entries(), 4u);
}

TEST_F(ReplaceFile, FailuresLeaveTheOldBytesAndNoLitter)
{
    const std::string path = folder / "file";
    ASSERT_TRUE(replaceFile(path, "old", error));
    // By default this signal ends the process when a write goes over the limit. Ignored, it lets
    // the write fail with an error that can be checked.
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

TEST_F(ReplaceFile, WorksWhereAFileHasOneNameOnly)
{
    const std::string path = folder / "file";
    // Hard links and renameat2() now fail, so a new file has to keep from replacing another in
    // some other way.
    isSimpleDisk = true;
    EXPECT_TRUE(writeNewFile(path, "first", error)) << error;
    EXPECT_FALSE(writeNewFile(path, "second", error));
    EXPECT_EQ(error, "File exists");
    EXPECT_EQ(contents(path), "first");
    EXPECT_TRUE(replaceFile(path, "third", error)) << error;
    EXPECT_EQ(contents(path), "third");
    const std::string moved = folder / "moved";
    EXPECT_TRUE(PKApp::current()->moveFile(path, moved, error)) << error;
    EXPECT_EQ(contents(moved), "third");
    EXPECT_TRUE(writeNewFile(path, "fourth", error)) << error;
    EXPECT_FALSE(PKApp::current()->moveFile(path, moved, error));
    EXPECT_EQ(error, "File exists");
    fs::remove(path);

    // A folder must not be merged into one of the same name in "Trash", which already holds 2025;
    // under the free name it arrives with its content.
    fs::create_directories(folder / "Ann/2026");
    fs::create_directories(folder / "Trash/Ann/2025");
    EXPECT_FALSE(
        PKApp::current()->moveFile((folder / "Ann").string(), (folder / "Trash/Ann").string(), error));
    EXPECT_TRUE(
        PKApp::current()->moveFile((folder / "Ann").string(), (folder / "Trash/Ann-1").string(), error))
        << error;
    EXPECT_TRUE(fs::exists(folder / "Trash/Ann-1/2026") && fs::exists(folder / "Trash/Ann/2025"));
    // The switch holds for the whole program and would reach later tests. An ASSERT above would
    // return early and leave it on, so only EXPECT is used.
    isSimpleDisk = false;
    EXPECT_EQ(entries(), 2u);
}
