/*
 * Checks how paths with symbolic links are resolved and what the application object does when
 * links in a library lead out of it. The fixture builds a new home for each test, with a library
 * and some files of the user beside it. The tests lay links into the library, write, copy or move
 * through them, and then look both at the links and at the places they lead to.
 */
#include "platform/files/links.h"

#include "support/TestApp.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

TEST(Links, ResolvedPathsNameOneFileOnce)
{
    const TestFolder folder;
    fs::create_directories(folder / "real/deep");
    fs::create_directory_symlink("real", folder / "alias");
    fs::create_directory_symlink("real", folder / "a.lias");
    // canonical() demands that the path exists and "new" does not, so only the folder is resolved
    // here and the rest is appended. "real/../a.lias/./deep//new" must come out the same: back out
    // of "real", through the link into it again, then "deep/new".
    const std::string expected = fs::canonical(folder.path()) / "real/deep/new";
    for (const char* spelling : { "real/deep/new", "alias/deep/new", "real/../a.lias/./deep//new" })
        EXPECT_EQ(resolvedPath(folder / spelling), expected) << spelling;
    EXPECT_EQ(resolvedPath(folder / "a.lias"), fs::canonical(folder / "real"));
}

namespace {

// Her home, and a library that she was given and has unpacked there.
class StrangersLinks : public testing::Test {
protected:
    // "away" and ".profile" are left out on purpose, so that links to them lead nowhere.
    StrangersLinks()
    {
        for (const char* folder : { "library/Import", "library/systemd", "disk", ".config/autostart" })
            fs::create_directories(home / folder);
        for (const char* file : { "disk/there.zeq4", ".bashrc" })
            std::ofstream(home / file) << "hers";
    }
    // A missing file or a broken link gives an empty string, which the cases written Nowhere count
    // on.
    static std::string contents(const std::string& path)
    {
        std::ifstream file(path);
        return { std::istreambuf_iterator<char>(file), {} };
    }

    const PKApp& app = *PKApp::current();
    const TestFolder home;
    std::string error;
};

} // namespace

TEST_F(StrangersLinks, AFileGoesOnlyWhereALinkLeadsToOneOfItsType)
{
    enum Written { AtTheTarget, InPlaceOfTheLink, Nowhere };
    // A link is followed if its target has the same library type in any letter case, even if the
    // file is still to be made. If the target's folder is missing, the write fails and the link
    // stays. With another type, or a link to itself, the link is replaced by a file. Sharing an
    // extension is not enough for "Ride.json".
    const struct {
        const char* link;
        const char* target;
        Written written;
    } cases[] = {
        { "a.zeq4", "../disk/there.zeq4", AtTheTarget },
        { "b.zeq4", "../disk/later.ZEQ4", AtTheTarget },
        { "c.zeq4", "../away/there.zeq4", Nowhere }, // its disk comes back
        { "d.zeq4", "../.bashrc", InPlaceOfTheLink },
        { "e.zeq4", "../.profile", InPlaceOfTheLink }, // which she does not have yet
        { "f.zeq4", "../away/.profile", InPlaceOfTheLink },
        { "g.zeq4", "g.zeq4", InPlaceOfTheLink },
        { "Ann.zeq4athlete.new", "../.bashrc", InPlaceOfTheLink },
        { "Ride.fit.meta", "../.bashrc", InPlaceOfTheLink },
        { "Ride.json", "../.config/settings.json", InPlaceOfTheLink },
    };
    for (const auto& [name, target, written] : cases) {
        const std::string link = home / "library" + '/' + name;
        fs::create_symlink(target, link);
        // The link's own name is written as the content, so the bytes found later show which write
        // they came from.
        EXPECT_EQ(app.writeFile(link, name, error), written != Nowhere) << name << ": " << error;
        EXPECT_EQ(fs::is_symlink(link), written != InPlaceOfTheLink) << name;
        EXPECT_EQ(contents(link), written == Nowhere ? "" : name);
    }
    EXPECT_EQ(contents(home / ".bashrc"), "hers");
    EXPECT_FALSE(fs::exists(home / ".profile"));

    // A new file takes nobody's place, not even that of a link.
    const std::string taken = home / "library/taken.zeq4";
    fs::create_symlink("../.profile", taken);
    // exists() follows links and would call this name free; the copy must still see it as taken,
    // or it would create ".profile".
    EXPECT_FALSE(app.copyFile(home / "disk/there.zeq4", taken, error));
    EXPECT_FALSE(fs::exists(home / ".profile"));
}

TEST_F(StrangersLinks, NothingMovesToWhereItWouldBeStarted)
{
    const std::string library = home / "library";
    // The target counts from the link's own folder, so two steps up from "library/Import" is the
    // home.
    fs::create_symlink("../../.config/autostart", library + "/Import/fail");
    fs::create_symlink("../.config", library + "/Trash");
    fs::create_symlink("../disk", library + "/linked");
    for (const char* file : { "run.desktop", "ls", "a.zeq4chart" })
        std::ofstream(library + "/Import/" + file) << "his";
    // The cases build on each other: the fourth renames the file that the third moved, and the
    // sixth needs the "systemd" that the fifth left in place. "Trash" leads to ".config", where
    // "systemd" is refused by its name but "systemd-1" is not.
    const struct {
        const char* from;
        const char* to;
        bool isMoved;
    } cases[] = {
        { "Import/run.desktop", "Import/fail/run.desktop", false },
        { "Import/ls", "Import/fail/ls", false },
        { "Import/a.zeq4chart", "Import/fail/a.zeq4chart", true },
        { "Import/fail/a.zeq4chart", "Import/fail/a.old", true }, // within the linked folder
        { "systemd", "Trash/systemd", false },
        { "systemd", "Trash/systemd-1", true },
        { "linked", "Trash/linked-1", true },
    };
    for (const auto& [from, to, isMoved] : cases)
        EXPECT_EQ(app.moveFile(library + '/' + from, library + '/' + to, error), isMoved) << to << error;
}
