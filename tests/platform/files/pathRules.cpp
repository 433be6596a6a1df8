/*
 * Holds the Windows and the POSIX rules for paths against tables of expected text. Both sets are
 * plain objects that exist on every system, and fullPath() is handed the current folder as an
 * argument, so the Windows cases run on any machine and the paths in them need not exist.
 */
#include "platform/files/PathRules.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
const PathRules& windows = PathRules::windows;
const PathRules& posix = PathRules::posix;
} // namespace

TEST(PathRules, FullPathsAreAbsoluteAndPlain)
{
    // A separator at the end goes, except that of a root. Under POSIX a backslash is an ordinary
    // letter: in "/a//b/./../c\d" the ".." takes back "b", which leaves "/a/c\d". Going up from
    // the root stays there, and an empty path stays empty and does not become the current folder.
    const struct {
        const PathRules& rules;
        const char* path;
        const char* current;
        const char* full;
    } cases[] = {
        { windows, "C:\\Data\\", "D:\\", "C:\\Data" },
        { windows, "C:\\", "D:\\", "C:\\" },
        { windows, "a/b.fit", "C:\\Data", "C:\\Data\\a\\b.fit" },
        { windows, "\\\\server\\share\\", "C:\\", "\\\\server\\share" },
        { posix, "", "/home/ann", "" },
        { posix, "rides/", "/home/ann", "/home/ann/rides" },
        { posix, "/a//b/./../c\\d", "/x", "/a/c\\d" },
        { posix, "/../..", "/x", "/" },
    };
    for (const auto& [rules, path, current, full] : cases)
        EXPECT_EQ(rules.fullPath(path, current), full) << path;
}

TEST(PathRules, JoiningStaysBelowTheFolder)
{
    // A separator before the name does not make it absolute, but a server path replaces the
    // folder. ".." does climb: "a" with "../../b" uses up "a" with the first step and keeps the
    // second, which gives "../b". A separator at the end of the name is kept.
    const struct {
        const PathRules& rules;
        const char* folder;
        const char* name;
        const char* joined;
    } cases[] = {
        { windows, "C:\\a", "\\b", "C:\\a\\b" },
        { windows, "C:\\", "b", "C:\\b" },
        { windows, "C:\\a", "..\\b\\.\\c", "C:\\b\\c" },
        { windows, "C:\\a", "\\\\server\\b", "\\\\server\\b" },
        { posix, "/a/", "//b/", "/a/b/" },
        { posix, "/a", "../share/zeq4", "/share/zeq4" },
        { posix, "a", "../../b", "../b" },
        { posix, "", "a", "a" },
        { posix, "/a", "", "/a" },
    };
    for (const auto& [rules, folder, name, joined] : cases)
        EXPECT_EQ(rules.joinPath(folder, name), joined) << folder << " + " << name;
}

TEST(PathRules, PartsOfAPath)
{
    // A root has neither parent nor name. Only the last dot of the last name counts, so "a.tar.gz"
    // has "gz" and "C:\a.b\c" has nothing. What follows the dot in "No. 5" holds a space and is no
    // extension. removeExtension() returns a path without one untouched, even with its separator
    // at the end.
    const struct {
        const PathRules& rules;
        const char* path;
        const char* parent;
        const char* name;
        const char* withoutExtension;
        const char* extension;
    } cases[] = {
        { windows, "C:\\", "", "", "C:\\", "" },
        { windows, "C:\\a", "C:\\", "a", "C:\\a", "" },
        { windows, "C:\\a\\b\\", "C:\\a", "b", "C:\\a\\b\\", "" },
        { windows, "C:\\a.b\\c", "C:\\a.b", "c", "C:\\a.b\\c", "" },
        { posix, "/", "", "", "/", "" },
        { posix, "/a", "/", "a", "/a", "" },
        { posix, "ride.fit", "", "ride.fit", "ride", "fit" },
        { posix, "/x/a.tar.gz", "/x", "a.tar.gz", "/x/a.tar", "gz" },
        { posix, "/x/No. 5", "/x", "No. 5", "/x/No. 5", "" },
        { posix, "/x/10:30.fit", "/x", "10:30.fit", "/x/10:30", "fit" },
    };
    for (const auto& [rules, path, parent, name, withoutExtension, extension] : cases) {
        EXPECT_EQ(rules.parentFolder(path), parent) << path;
        EXPECT_EQ(rules.fileName(path), name) << path;
        EXPECT_EQ(rules.removeExtension(path), withoutExtension) << path;
        EXPECT_EQ(rules.fileExtension(path), extension) << path;
    }
}

TEST(PathRules, ComponentsStartWithTheRoot)
{
    EXPECT_THAT(windows.pathComponents("C:\\a\\b"), ElementsAre("C:\\", "a", "b"));
    EXPECT_THAT(windows.pathComponents("\\a\\b"), ElementsAre("\\", "a", "b"));
    // A server path starts with a single separator here, so its components do not differ from
    // those of "\S\H".
    EXPECT_THAT(windows.pathComponents("\\\\S\\H"), ElementsAre("\\", "S", "H"));
    EXPECT_THAT(windows.pathComponents("a\\\\b\\"), ElementsAre("a", "b"));
    EXPECT_THAT(windows.pathComponents("C:"), ElementsAre("C:"));
    EXPECT_THAT(posix.pathComponents("/C:/a\\b/"), ElementsAre("/", "C:", "a\\b"));
    EXPECT_THAT(posix.pathComponents(""), IsEmpty());
}

TEST(PathRules, StoredPathsAreTheSameOnEverySystem)
{
    EXPECT_EQ(windows.toUniform("C:\\Data\\a"), "UNIFORM:C:/Data/a");
    EXPECT_EQ(windows.toUniform(""), "UNIFORM:");
    EXPECT_EQ(windows.fromUniform("UNIFORM:C:/Data/a"), "C:\\Data\\a");
    // Text without the prefix still gets the separators of the system.
    EXPECT_EQ(windows.fromUniform("a/b"), "a\\b");
    // The backslash is part of a name here and must survive both ways.
    EXPECT_EQ(posix.fromUniform(posix.toUniform("/home/a\\b/ZEQ4")), "/home/a\\b/ZEQ4");
    // The prefix counts only in capitals; other text comes back as it is.
    EXPECT_EQ(posix.fromUniform("uniform:a"), "uniform:a");
}
