/*
 * Checks how a version of a document found on disk is judged against the version known here and
 * the edits made here since, and that the history behind this judgement survives in the file.
 * Versions are chained with after, which passes on to next, and meetingWith then names the
 * relation between two of them.
 */
#include "core/documents/FileVersion.h"

#include "core/documents/DocumentFile.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKWriter.h"

#include <gtest/gtest.h>

namespace {

FileVersion after(const FileVersion& before, std::string edits, const FileVersion* replaced = nullptr)
{
    return before.next(std::move(edits), replaced);
}

} // namespace

TEST(FileVersions, WhatASaveMeets)
{
    const FileVersion first { {}, "250 W", {} }; // of an older program
    const FileVersion known = after(first, "260 W"), newer = after(known, "270 W");
    const FileVersion aside = after(first, "280 W"), joined = after(aside, "290 W", &known);
    // back carries the same edits as known but comes later, and olderProgram carries those of
    // newer without any history. Text alone therefore can't settle which version follows which.
    const FileVersion back = after(newer, "260 W"), olderProgram { {}, "270 W", {} };
    const struct {
        const char* what;
        FileVersion found;
        std::string here;
        Meeting expected;
    } cases[] = {
        { "only notes", after(known, "260 W"), "260 W", Meeting::SameEdits },
        { "only notes, and an edit here", known, "265 W", Meeting::SameEdits },
        { "the same on both sides", newer, "270 W", Meeting::SameEdits },
        { "an edit there", newer, "260 W", Meeting::EditedThere },
        { "an edit on each side", newer, "265 W", Meeting::EditedOnBothSides },
        { "an edit there that has replaced ours with a backup", joined, "260 W", Meeting::EditedThere },
        { "an edit there by somebody who has never seen ours", aside, "260 W", Meeting::EditedOnBothSides },
        { "what ours has replaced", first, "260 W", Meeting::OlderEdits },
        { "what ours has replaced, and an edit here", first, "265 W", Meeting::OlderEdits },
        { "an edit by an older program", olderProgram, "260 W", Meeting::EditedThere },
        { "edits here and by an older program", olderProgram, "265 W", Meeting::EditedOnBothSides },
    };
    for (const auto& [what, found, here, expected] : cases)
        EXPECT_EQ(meetingWith(found, known, here), expected) << what;
    // The chain is now known 260, newer 270, back 260, again 270. Each text occurs twice, so the
    // answers have to come from the order of the versions: seen from back, newer is older and
    // again is an edit there.
    const FileVersion again = after(back, "270 W");
    EXPECT_EQ(meetingWith(back, newer, "270 W"), Meeting::EditedThere) << "an edit there that was taken back";
    EXPECT_EQ(meetingWith(newer, back, "260 W"), Meeting::OlderEdits) << "what was taken back here";
    EXPECT_EQ(meetingWith(again, back, "260 W"), Meeting::EditedThere)
        << "what was taken back, typed again there";
}

TEST(FileVersions, TheHistoryStandsInTheFile)
{
    PKEncoder root = DocumentFile::makeRoot(Field::athleteRoot);
    root.encodeString(Field::lastName, "Smith");
    PKMemoryWriter writer;
    ASSERT_TRUE(DocumentFile::write(writer, "zeq4athlete", root));
    const std::string plain = writer.bytes();
    EXPECT_TRUE(FileVersion::fromFile(plain).history.empty());

    FileVersion version;
    for (int edit = 0; edit < 3000; ++edit)
        version = after(version, std::to_string(edit));
    std::string file = plain;
    version.writeHistory(file);
    const FileVersion read = FileVersion::fromFile(file);
    EXPECT_EQ(read.history, version.history);
    EXPECT_EQ(read.checksum, version.checksum);
    // This allows less than four bytes on average for each of the 3000 edits.
    EXPECT_LT(file.size() - plain.size(), 12'000u);
    // Programs that know of no history read the file as before.
    EXPECT_EQ(DocumentFile::contentsWithout({}, file), DocumentFile::contentsWithout({}, plain));
    // The cuts take away the last byte, the whole history, and all but three letters of the
    // header.
    for (const size_t cut : { file.size() - 1, plain.size(), size_t(3) })
        EXPECT_NE(FileVersion::fromFile(file.substr(0, cut)).checksum, version.checksum) << cut;
}
