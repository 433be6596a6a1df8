/*
 * Runs the application object's file operations against real temporary folders and then looks at
 * what the disk holds: owners, modes, names in other letter case, listings, copies, moves and
 * failed writes. Starting files are laid down with put(), which goes round the application object,
 * while bytesAt() reads back through it. The tests share one error string, so its text counts
 * right after a call that failed. Some tests change the whole process, such as its file size limit
 * or its current folder, and must put that back before they go on.
 */
#include "core/app/PKCoreHooks.h"
#include "platform/files/libraryLock.h"
#include "support/TestApp.h"
#include "support/TestDocuments.h"

#include <gmock/gmock.h>

#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/xattr.h>

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Dereferences the current application object, so one has to exist before a test calls this.
const PACoreApp& app()
{
    return *PACoreApp::current();
}

// Uses the standard library instead of app(), so the file gets exactly the spelling given here,
// and its mode comes from the umask and not from the rules under test.
void put(const std::string& path, std::string_view bytes = "x")
{
    fs::create_directories(fs::path(path).parent_path());
    std::ofstream(path) << bytes;
}

// A failed read marks the test as failed but does not stop it. The read goes through app(), so the
// path may be spelled in other letter case than on disk.
std::string bytesAt(const std::string& path)
{
    std::string bytes, error;
    EXPECT_TRUE(app().readFile(path, bytes, error)) << path << ": " << error;
    return bytes;
}

// Keeps the order of the listing, so comparing the result with a list checks the order, too.
std::vector<std::string> names(const std::vector<PKFileAttributes>& entries)
{
    std::vector<std::string> list;
    for (const PKFileAttributes& entry : entries)
        list.push_back(entry.path);
    return list;
}

// A missing file gives 0, because the status starts zeroed and the result of stat() is not looked
// at. The mask drops the setgid and sticky bits; tests that care for those compare with 07777
// themselves.
unsigned modeOf(const std::string& path)
{
    struct stat status { };
    stat(path.c_str(), &status);
    return status.st_mode & 0777;
}

std::string error;

} // namespace

TEST(Files, WhatTheAdministratorMakesBelongsToTheOwnerOfTheFolder)
{
    TestFolder folder;
    constexpr uid_t owner = 1234;
    // The folder must change hands before anything is made in it, since the test is about what new
    // entries take over from it. An ordinary user may not give a folder away, hence the skip.
    if (chown(folder.path().c_str(), owner, owner) != 0)
        GTEST_SKIP() << "Only the administrator can try this.";
    ASSERT_TRUE(app().makeFolder(folder / "a/b", error)) << error;
    ASSERT_TRUE(app().writeFile(folder / "a/b/file", "x", error)) << error;
    // Append mode creates the missing file, so this covers files made through a stream as well as
    // those of writeFile().
    std::FILE* const log = app().openFile(folder / "a/log", "a");
    ASSERT_TRUE(log);
    std::fclose(log);
    // "a" was made only as the parent of "a/b", so the owner has to be handed on at every level
    // and not just to the last folder.
    for (const char* name : { "a", "a/b", "a/b/file", "a/log" }) {
        struct stat status { };
        ASSERT_EQ(stat((folder / name).c_str(), &status), 0);
        EXPECT_EQ(status.st_uid, owner) << name;
    }
}

TEST(Files, WhatIsMadeInASharedFolderIsForAllWhoShareIt)
{
    constexpr gid_t group = 2345;
    // Without write access for group or others, new entries are the owner's alone: 0755 gives 0700
    // and 0600. Where the group may write, its rights are passed on and those of others dropped:
    // 02775 gives 02770, with the setgid bit kept. Where others may write, all rights pass: 0757
    // gives files 0757 & 0666 = 0646. The sticky bit turns this off, so 01777 gives 0700.
    const struct {
        unsigned ofFolder, newFolder, newFile;
    } cases[] = {
        { 0700, 0700, 0600 }, { 0755, 0700, 0600 }, { 0770, 0770, 0660 }, { 02775, 02770, 0660 },
        { 0777, 0777, 0666 }, { 0757, 0757, 0646 }, { 01777, 0700, 0600 }, // like /tmp
    };
    for (const auto& [ofFolder, newFolder, newFile] : cases) {
        const TestFolder folder;
        (void)!chown(folder.path().c_str(), uid_t(-1), group); // only the administrator may
        // chmod() is not subject to the umask, so the folder gets exactly the bits of the case.
        chmod(folder.path().c_str(), ofFolder);
        ASSERT_TRUE(app().makeFolder(folder / "a/b", error)) << error;
        ASSERT_TRUE(app().writeFile(folder / "a/b/file", "x", error)) << error;
        ASSERT_TRUE(app().copyFile(folder / "a/b/file", folder / "a/copy", error)) << error;
        // The expected group is read back from the folder, because the chown above fails for an
        // ordinary user and the folder then keeps the group it had.
        struct stat shared { };
        stat(folder.path().c_str(), &shared);
        const std::pair<const char*, unsigned> made[]
            = { { "a", newFolder }, { "a/b", newFolder }, { "a/b/file", newFile }, { "a/copy", newFile } };
        for (const auto& [name, mode] : made) {
            struct stat status { };
            stat((folder / name).c_str(), &status);
            EXPECT_EQ(status.st_mode & 07777, mode) << std::oct << ofFolder << name;
            EXPECT_EQ(status.st_gid, shared.st_gid) << name;
        }
    }
}

TEST(Files, AFolderWithAGuestIsNotForItsWholeGroup)
{
    // As "setfacl -m user:1234:rwx" writes it: the guest may do all, the group nothing, and the mode says
    // 0770.
    struct Entry {
        // Two 16-bit fields and one of 32 bits fill 8 bytes without padding. The list is therefore
        // 4 + 5 * 8 = 44 bytes long, and sizeof can be handed to setxattr() as it is.
        uint16_t tag, rights;
        uint32_t who;
    };
    constexpr uint32_t nobody = 0xFFFFFFFF;
    constexpr struct {
        uint32_t version = 2;
        Entry entries[5]
            = { { 1, 7, nobody }, { 2, 7, 1234 }, { 4, 0, nobody }, { 16, 7, nobody }, { 32, 0, nobody } };
    } guestList;
    constexpr const char *list = "system.posix_acl_access", *inherited = "system.posix_acl_default";
    // The flags of 0 let the call create the attribute or replace one that is there. It returns
    // false on a disk without access lists, which the loop below turns into a skip.
    const auto admitGuest = [&](const std::string& path, const char* attribute) {
        return setxattr(path.c_str(), attribute, &guestList, sizeof guestList, 0) == 0;
    };
    // With no buffer, getxattr() only tells the size of the attribute; it returns -1 for a file
    // that has plain mode bits and no list.
    const auto hasList
        = [&](const std::string& path) { return getxattr(path.c_str(), list, nullptr, 0) > 0; };
    // The mode of 0770 alone must not open new entries to the group, so without an inherited list
    // they are private. With one, the list itself comes down to the new entries, and their modes
    // show 0770 and 0660.
    const struct {
        bool isInherited;
        unsigned newFolder, newFile;
    } cases[] = { { false, 0700, 0600 }, { true, 0770, 0660 } };
    for (const auto& [isInherited, newFolder, newFile] : cases) {
        const TestFolder folder;
        if (!admitGuest(folder.path(), list) || (isInherited && !admitGuest(folder.path(), inherited)))
            GTEST_SKIP() << "This disk has no access lists.";
        // Makes sure that the folder looks shared by its mode; otherwise private modes below would
        // prove nothing.
        ASSERT_EQ(modeOf(folder.path()), 0770u);
        ASSERT_TRUE(app().makeFolder(folder / "a", error)) << error;
        ASSERT_TRUE(app().writeFile(folder / "a/file", "x", error)) << error;
        ASSERT_TRUE(app().writeFile(folder / "file", "x", error)) << error;
        for (const auto& [made, mode] :
            { std::pair { "a", newFolder }, { "a/file", newFile }, { "file", newFile } }) {
            EXPECT_EQ(modeOf(folder / made), mode) << made;
            EXPECT_EQ(hasList(folder / made), isInherited) << made;
        }
        // Whom a file itself admits, a save does not put out.
        ASSERT_TRUE(admitGuest(folder / "file", list));
        ASSERT_TRUE(app().writeFile(folder / "file", "y", error)) << error;
        EXPECT_EQ(modeOf(folder / "file"), 0770u);
        EXPECT_TRUE(hasList(folder / "file"));
        // Who shares the library reads in its lock who has it, and nobody else does.
        std::string computer;
        ASSERT_TRUE(lockLibrary(folder.path(), computer)) << computer;
        EXPECT_TRUE(hasList(folder / ".ZEQ4.lock"));
        // The call names no folder, so each round gives up its lock before the next round takes
        // one in a new folder.
        unlockLibrary();
    }
}

TEST(Files, NamesAreFoundInAnyLetterCase)
{
    TestFolder folder;
    put(folder / "GARMIN/Activity/Ride.FIT", "ride");
    EXPECT_EQ(bytesAt(folder / "Garmin/activity/ride.fit"), "ride");
    PKFileAttributes attributes;
    EXPECT_TRUE(app().fileAttributes(folder / "garmin", attributes));
    // The path comes back as it was asked for, not as the disk spells it.
    EXPECT_EQ(attributes.path, folder / "garmin");
    EXPECT_TRUE(attributes.isFolder());
    // The ride lies one level deeper, in "Activity"; ignoring letter case must not turn into a
    // search below the folder.
    EXPECT_FALSE(app().fileExists(folder / "garmin/ride.fit"));

    // Writing under a name in other case must not make a second file that the next reader misses.
    ASSERT_TRUE(app().writeFile(folder / "garmin/ACTIVITY/RIDE.fit", "new", error)) << error;
    ASSERT_TRUE(app().writeFile(folder / "garmin/activity/other.fit", "", error)) << error;
    // A listing shows the disk's own spelling. Both files stand under "Activity", so neither write
    // made a second folder, and "RIDE.fit" went into the existing "Ride.FIT".
    EXPECT_THAT(names(app().listFolder(folder / "garmin", "", 9, ListKinds::Files)),
        ElementsAre("Activity/Ride.FIT", "Activity/other.fit"));
    EXPECT_EQ(bytesAt(folder / "GARMIN/Activity/Ride.FIT"), "new");
}

TEST(Files, ListsWhatMatchesAndEntersEachFolderOnce)
{
    TestFolder folder;
    for (const char* name : { "RIDE.FIT", "notes.txt", ".hidden.fit", "a/b/deep.fit", "a/near.fit",
             "c/other.fit", "TRASH/gone.fit", "x.fit/inner.fit" })
        put(folder / name);
    // This link leads back to the top and would make an endless walk. It is expected once, as a
    // folder, and nothing below it.
    fs::create_directory_symlink(folder.path(), folder / "a/b/around");
    // The broken link and the pipe both end in ".fit" but are neither file nor folder, so no case
    // expects them.
    fs::create_symlink("nowhere", folder / "broken.fit");
    mkfifo((folder / "pipe.fit").c_str(), 0600);

    // Depth 0 stays in the folder itself, 1 goes one level down, and unsigned(-1) is the largest
    // value, so in effect no limit. The extension may have its dot or not and matches in any case.
    // A folder's own matches come before those of its subfolders, which are entered from the last
    // name to the first: "x.fit", "c", "a". "TRASH" is listed but not entered, and the hidden file
    // is left out.
    const struct {
        const char* extension;
        unsigned depth;
        ListKinds kinds;
        std::vector<std::string> expected;
    } cases[] = {
        { "fit", 0, ListKinds::Both, { "RIDE.FIT", "x.fit" } },
        { ".fit", 1, ListKinds::Files, { "RIDE.FIT", "x.fit/inner.fit", "c/other.fit", "a/near.fit" } },
        { "", unsigned(-1), ListKinds::Folders, { "TRASH", "a", "c", "x.fit", "a/b", "a/b/around" } },
        { "fit", unsigned(-1), ListKinds::Files,
            { "RIDE.FIT", "x.fit/inner.fit", "c/other.fit", "a/near.fit", "a/b/deep.fit" } },
    };
    for (const auto& [extension, depth, kinds, expected] : cases)
        EXPECT_EQ(names(app().listFolder(folder.path(), extension, depth, kinds)), expected)
            << extension << depth;
    EXPECT_THAT(app().listFolder(folder / "absent", "", 9, ListKinds::Both), IsEmpty());
    // An empty path must not be taken for the current folder.
    EXPECT_THAT(app().listFolder("", "", 0, ListKinds::Both), IsEmpty());
}

TEST(Files, OnlyWhatLeavesTheLibraryIsForOthersToRead)
{
    const TestStore store;
    const TestFolder shared;
    // The same call gives 0644 outside the store and 0600 inside it, so the place decides.
    const std::pair<std::string, unsigned> cases[]
        = { { shared / "ride.pwx", 0644 }, { store.path("ride.pwx"), 0600 } };
    for (const auto& [path, mode] : cases) {
        EXPECT_TRUE(coreHooks().exportFile(path, "a ride", error)) << error;
        EXPECT_EQ(modeOf(path), mode) << path;
    }
    // A plain write to the same outside folder stays private: the wider mode belongs to
    // exportFile().
    EXPECT_TRUE(app().writeFile(shared / "draft", "a ride", error)) << error;
    EXPECT_EQ(modeOf(shared / "draft"), 0600u);
}

TEST(Files, CopiesAndMovesNeverReplace)
{
    TestFolder folder;
    put(folder / "a", "new");
    put(folder / "b", "old");
    // "B" is not on the disk, but it counts as taken because "b" is.
    for (const char* taken : { "b", "B" }) {
        EXPECT_FALSE(app().copyFile(folder / "a", folder / taken, error));
        EXPECT_EQ(error, "File exists");
        EXPECT_FALSE(app().moveFile(folder / "a", folder / taken, error));
    }
    EXPECT_EQ(bytesAt(folder / "b"), "old");

    // One time is for access and one for modification. 1000000000 seconds after the start of 1970
    // is 2001-09-09 01:46:40 UTC, which the copy must show in place of the time of copying.
    const timeval longAgo[] = { { 1000000000, 0 }, { 1000000000, 0 } };
    utimes((folder / "a").c_str(), longAgo);
    ASSERT_TRUE(app().copyFile(folder / "a", folder / "c", error)) << error;
    PKFileAttributes copy;
    ASSERT_TRUE(app().fileAttributes(folder / "c", copy));
    EXPECT_EQ(copy.modified, PKDateTime(2001, 9, 9, 1, 46, 40));
    EXPECT_EQ(copy.size, 3u);
    EXPECT_EQ(modeOf(folder / "c"), 0600u);

    // The new name finds the file itself, which must not count as a name that is taken.
    ASSERT_TRUE(app().moveFile(folder / "a", folder / "A", error)) << error; // only its case
    ASSERT_TRUE(app().moveFile(folder / "A", folder / "d", error)) << error;
    EXPECT_THAT(names(app().listFolder(folder.path(), "", 0, ListKinds::Both)), ElementsAre("b", "c", "d"));
    // A folder is refused as a source, and nothing may be left under the new name.
    EXPECT_FALSE(app().copyFile(folder.path(), folder / "e", error));
    EXPECT_FALSE(app().fileExists(folder / "e"));
}

TEST(Files, MovesToAnotherDisk)
{
    struct stat here, there;
    TestFolder folder;
    // A rename cannot cross from one file system to another, so the move has to copy and then
    // delete. Differing device numbers prove that this way is really taken.
    if (stat("/dev/shm", &there) != 0 || stat(folder.path().c_str(), &here) != 0
        || there.st_dev == here.st_dev)
        GTEST_SKIP() << "this machine has one disk";
    // The process number keeps runs at the same time apart. The file lies outside the TestFolder,
    // so the test deletes it itself.
    const std::string other = "/dev/shm/zeq4-" + std::to_string(getpid());
    put(folder / "a", "ride");
    ASSERT_TRUE(app().moveFile(folder / "a", other, error)) << error;
    EXPECT_FALSE(app().fileExists(folder / "a"));
    put(folder / "a", "second");
    EXPECT_FALSE(app().moveFile(folder / "a", other, error));
    EXPECT_EQ(bytesAt(other), "ride");
    EXPECT_EQ(bytesAt(folder / "a"), "second");
    EXPECT_TRUE(app().deleteFile(other, error));
    // This file can be read but not deleted. A move that cannot remove its source must fail and
    // take its copy back.
    EXPECT_FALSE(app().moveFile("/proc/version", folder / "stays", error));
    EXPECT_FALSE(app().fileExists(folder / "stays"));
}

TEST(Files, FoldersAreMadeWithTheirParents)
{
    TestFolder folder;
    ASSERT_TRUE(app().makeFolder(folder / "a/b/", error)) << error;
    // A folder that exists in other letter case is a success and makes nothing new, as the listing
    // below shows.
    EXPECT_TRUE(app().makeFolder(folder / "A/B", error)) << error;
    EXPECT_EQ(modeOf(folder / "a"), 0700u);
    EXPECT_THAT(names(app().listFolder(folder.path(), "", 9, ListKinds::Both)), ElementsAre("a", "a/b"));
    put(folder / "file");
    // The file blocks once as the last part of the path and once as a parent. The error is cleared
    // first, so that its text must come from this call.
    for (const char* blocked : { "file", "file/below" }) {
        error.clear();
        EXPECT_FALSE(app().makeFolder(folder / blocked, error));
        EXPECT_NE(error, "");
    }
}

TEST(Files, AFailedWriteIsToldAndKeepsTheOldBytes)
{
    TestFolder folder;
    put(folder / "a", "old");
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit is lowered; with the hard limit kept, an ordinary user can raise it
    // again. Going over it also sends SIGXFSZ, which ends a process that does not ignore or handle
    // it, and this test sets nothing up for that.
    const rlimit small { 1000, before.rlim_max };
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_FALSE(app().writeFile(folder / "a", std::string(5000, 'x'), error));
    EXPECT_EQ(error, "File too large");
    // The running program is larger than 1000 bytes, so the copy breaks off midway and its
    // beginning has to be removed.
    EXPECT_FALSE(app().copyFile("/proc/self/exe", folder / "program", error));
    // Lifted before the checks, since the limit holds for every file this process writes.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(bytesAt(folder / "a"), "old");
    EXPECT_FALSE(app().fileExists(folder / "program"));

    // Starts filled to show that a failed read empties it.
    std::string bytes = "before";
    EXPECT_FALSE(app().readFile(folder / "absent", bytes, error));
    EXPECT_EQ(error, "No such file or directory");
    EXPECT_EQ(bytes, "");
    EXPECT_FALSE(app().readFile(folder.path(), bytes, error));
    // The C library opens a folder for reading without complaint and fails only at the first read,
    // so openFile() has to notice it earlier.
    EXPECT_EQ(app().openFile(folder.path(), "rb"), nullptr);
}

// Setting read-only takes away all write bits, 0640 to 0440. Clearing it gives back the owner's
// alone, so 0440 becomes 0640 and not 0660.
TEST(Files, ReadOnlyComesAndGoes)
{
    TestFolder folder;
    put(folder / "a");
    chmod((folder / "a").c_str(), 0640);
    EXPECT_TRUE(app().setFileAttributes(folder / "a", true));
    EXPECT_EQ(modeOf(folder / "a"), 0440u);
    EXPECT_TRUE(app().setFileAttributes(folder / "a", false));
    EXPECT_EQ(modeOf(folder / "a"), 0640u);
    EXPECT_FALSE(app().setFileAttributes(folder / "b", true));
}

TEST(Files, PathsBelowAFolder)
{
    TestFolder folder;
    put(folder / "disk/Library/Ann/ride.zeq4");
    fs::create_directory_symlink(folder / "disk/Library", folder / "linked");
    // A path that is not below the folder comes back unchanged. Whole names are compared, so
    // "/database" is not below "/data"; the folder is not inside itself, and an empty folder holds
    // nothing. Links are followed on either side, even for "new.zeq4", which does not exist.
    const struct {
        std::string path;
        std::string folder;
        std::string relative;
        bool isInside;
    } cases[] = {
        { "/Data/ann/ride.zeq4", "/data/", "ann/ride.zeq4", true },
        { "/data", "/DATA", "", false },
        { "/database/x", "/data", "/database/x", false },
        { "../x", "/data", "../x", false },
        { "/x", "", "/x", false },
        { folder / "disk/library/Ann/ride.zeq4", folder / "linked", "Ann/ride.zeq4", true },
        { folder / "linked/Ann/new.zeq4", folder / "disk/Library", "Ann/new.zeq4", true },
    };
    for (const auto& [path, parent, relative, isInside] : cases) {
        EXPECT_EQ(app().relativePath(path, parent), relative) << path;
        EXPECT_EQ(app().isPathInFolder(path, parent), isInside) << path;
    }

    // A program that was started in an athlete's folder must not take the others for parts of her.
    const fs::path before = fs::current_path();
    fs::current_path(folder / "disk/Library/Ann");
    // Completed from the current folder, this path would come out as "Ann/Eve/ride.zeq4". It must
    // stay as it is.
    EXPECT_EQ(app().relativePath("Eve/ride.zeq4", folder / "disk/Library"), "Eve/ride.zeq4");
    fs::current_path(before);
}
