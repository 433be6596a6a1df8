/*
 * Packs small files into archives and reads them back inside a temporary folder that belongs to
 * the fixture. An archive is written by one PKZipFile and read by another, so its contents really
 * go through the disk. Writing takes three steps, create, add and close, and the source files have
 * to stay in place until the last.
 */
#include "core/encoding/PKZipFile.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <QTemporaryDir>

class ZipFile : public testing::Test {
protected:
    std::string path(std::string_view name) const
    {
        return _folder.filePath(QString::fromUtf8(name.data(), int(name.size()))).toStdString();
    }
    std::string write(std::string_view name, std::string_view bytes) const
    {
        // The stream is a temporary, so it is flushed and closed at the end of this statement,
        // before anyone opens the path.
        std::ofstream(path(name), std::ios::binary) << bytes;
        return path(name);
    }
    std::string makeArchive(const std::vector<std::pair<std::string, std::string>>& files) const
    {
        PKZipFile zip;
        EXPECT_TRUE(zip.createArchive(path("new.zip")));
        for (const auto& [name, bytes] : files)
            EXPECT_TRUE(zip.addFile(name, write("source " + name, bytes)));
        EXPECT_TRUE(zip.closeArchive());
        return path("new.zip");
    }

private:
    QTemporaryDir _folder;
};

TEST_F(ZipFile, WhatWasAddedComesBack)
{
    const std::string long_(200'000, 'x');
    const auto archive = makeArchive({ { "Träning.zeq4chart", "chart" }, { "empty", "" }, { "A", long_ } });

    PKZipFile zip;
    ASSERT_TRUE(zip.openArchive(archive));
    std::vector<std::string> names;
    for (const auto& [name, entry] : zip.entries())
        names.push_back(name);
    // Entries come sorted by the bytes of their names, whatever the order of adding, so capitals
    // precede small letters.
    EXPECT_EQ(names, (std::vector<std::string> { "A", "Träning.zeq4chart", "empty" }));
    EXPECT_EQ(zip.entries().find("A")->second.size, long_.size());
    EXPECT_GT(zip.entries().find("A")->second.modified.date.year(), 2000u);

    std::string bytes;
    EXPECT_TRUE(zip.readEntry("A", bytes));
    EXPECT_EQ(bytes, long_);
    EXPECT_TRUE(zip.readEntry("empty", bytes));
    EXPECT_EQ(bytes, "");
    EXPECT_FALSE(zip.readEntry("a", bytes));
    // The last argument is the most bytes the caller accepts: 199,999 turns down an entry of
    // 200,000.
    EXPECT_FALSE(zip.readEntry("A", bytes, long_.size() - 1));
}

TEST_F(ZipFile, NeverReplacesAFile)
{
    const auto taken = write("taken.zip", "something else");
    PKZipFile zip;
    EXPECT_FALSE(zip.createArchive(taken));
    EXPECT_FALSE(zip.openArchive(taken));
    EXPECT_FALSE(zip.openArchive(path("absent.zip")));
}

TEST_F(ZipFile, DamagedEntriesAreNotTakenForGood)
{
    const auto archive = makeArchive({ { "a", "0123456789" } });
    std::fstream file(archive, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(30 + 1 + 3); // inside the data, after the entry's header and name
    file.put('!');
    file.close();

    PKZipFile zip;
    // Opening succeeds because the directory at the end of the archive is intact; the damage shows
    // when the entry is read.
    ASSERT_TRUE(zip.openArchive(archive));
    std::string bytes;
    EXPECT_FALSE(zip.readEntry("a", bytes));
    EXPECT_EQ(bytes, "");
}

TEST_F(ZipFile, ClosingTellsWhenAFileDidNotGetIn)
{
    PKZipFile zip;
    ASSERT_TRUE(zip.createArchive(path("new.zip")));
    const auto source = write("source", "text");
    ASSERT_TRUE(zip.addFile("source", source));
    // Adding has already succeeded, so the loss of the source can only be told by closing, which
    // then leaves no archive behind.
    std::filesystem::remove(source);
    EXPECT_FALSE(zip.closeArchive());
    EXPECT_FALSE(std::filesystem::exists(path("new.zip")));
}
