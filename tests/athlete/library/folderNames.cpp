/*
 * Checks how names typed by people or coming from outside become names on disk, with one table for
 * athletes' folders and one for single files.
 */
#include "athlete/library/folderNames.h"

#include <gtest/gtest.h>

TEST(FolderNames, AthletesFoldersAreMadeOfLettersAndDigits)
{
    // Bytes that are no valid character become underscores like other signs, and a name without a
    // usable letter falls back to "Athlete". Long names are cut between characters.
    const std::tuple<const char*, const char*, std::string> cases[] = {
        { "Smith", "Ann", "Ann_Smith" },
        { "Smith", "", "Smith" },
        { "O'Neill-Öst", "Mary Ann", "Mary_Ann_O_Neill-Öst" },
        { "../../Trash", "", "______Trash" },
        { "..", "/", "Athlete" },
        { "", "", "Athlete" },
        { "\xC3", "Ann", "Ann__" },
        { "Smith", "ééééééééééééééééééééééééééééééé", "éééééééééééééééééééééééééééééé" },
        { "🚴", "éééééééééééééééééééééééééééééa", "éééééééééééééééééééééééééééééa_" },
    };
    for (const auto& [last, first, expected] : cases)
        EXPECT_EQ(makeFileNameStem(last, first), expected) << first << ' ' << last;
}

TEST(FolderNames, NamesFromOutsideStayInTheirFolder)
{
    // Dots and spaces go from both ends, so ".." leaves nothing.
    const std::pair<const char*, const char*> cases[] = {
        { "Power / heart rate", "Power _ heart rate" },
        { "..", "" },
        { "../../etc/passwd", "_.._etc_passwd" },
        { "C:\\photo.jpg", "C__photo.jpg" },
        { " .hidden. ", "hidden" },
        { "Größe\n1", "Größe_1" },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(plainFileName(text), expected) << text;
}
