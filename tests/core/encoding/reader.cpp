/*
 * Checks that PKMemoryReader and PKFileReader agree on lines, positions and whole contents, and
 * how files that can't be opened or written show themselves. Most cases run through both readers,
 * the file being written with PKFileWriter and closed before it is read.
 */
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "support/TestApp.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

namespace {

std::vector<std::string> linesOf(PKReader& reader)
{
    std::vector<std::string> lines;
    for (std::string line; reader.readLine(line);)
        lines.push_back(line);
    return lines;
}

} // namespace

TEST(Reader, LinesEndInEveryFashionOfTheWorld)
{
    using Lines = std::vector<std::string>;
    // CR LF and LF CR each count as one end, while the same character twice makes two ends with an
    // empty line between. So \n\r\n\rb is two empty lines and b. An end at the close of the text
    // starts no further line, and a zero byte cuts its line short: a\0b reads as a.
    const std::pair<std::string, Lines> cases[] = {
        { "", {} },
        { "a\r\nb", { "a", "b" } },
        { "a\n\nb", { "a", "", "b" } },
        { "a\r\rb\r", { "a", "", "b" } },
        { "a\r\n", { "a" } },
        { "a\n\r", { "a" } },
        { "abc", { "abc" } },
        { "\n\r\n\rb", { "", "", "b" } },
        { std::string("a\0b\nc", 5), { "a", "c" } },
        { std::string(5000, 'x') + "\ny\n", { std::string(5000, 'x'), "y" } },
    };
    const TestFolder folder;
    const std::string path = folder / "lines.txt";
    for (const auto& [bytes, expected] : cases) {
        PKMemoryReader memory(bytes);
        EXPECT_EQ(linesOf(memory), expected) << testing::PrintToString(bytes);

        PKFileWriter writer(path);
        ASSERT_TRUE(writer.writeString(bytes) && writer.close());
        PKFileReader file(path);
        EXPECT_EQ(linesOf(file), expected) << testing::PrintToString(bytes);
    }
}

TEST(Reader, PositionsAndWholeContents)
{
    const TestFolder folder;
    const std::string path = folder / "bytes";
    PKFileWriter writer(path);
    ASSERT_TRUE(writer.writeString("0123456789") && writer.close());
    PKFileReader file(path);
    PKMemoryReader memory("0123456789", "memory");
    EXPECT_EQ(memory.path(), "memory");

    char buffer[20] = {};
    EXPECT_EQ(memory.readBytes(buffer, 4, true), 4u);
    // With true as the last argument the memory reader looks ahead without moving, as the loop
    // below still gets 0123 first. The file reader gives nothing in this mode.
    EXPECT_EQ(file.readBytes(buffer, 4, true), 0u);
    for (PKReader* reader : { static_cast<PKReader*>(&file), static_cast<PKReader*>(&memory) }) {
        EXPECT_EQ(reader->size(), 10u);
        EXPECT_EQ(reader->readBytes(buffer, 4), 4u);
        EXPECT_EQ(std::string_view(buffer, 4), "0123");
        EXPECT_EQ(reader->remaining(), 6u);
        // Ten bytes less the four already read leave six, however many are asked for.
        EXPECT_EQ(reader->readBytes(buffer, 20), 6u);
        reader->rewind();
        std::string all = "old";
        EXPECT_EQ(reader->readAll(all), 10u);
        EXPECT_EQ(all, "0123456789");
    }
}

TEST(Reader, WhatDoesNotOpenReadsAsEmpty)
{
    const TestFolder folder;
    mkfifo((folder / "pipe").c_str(), 0600); // nobody will ever write into it
    // Opening a pipe for reading normally waits for a writer, so a plain open would hang the test
    // here. The other two are a missing file and a folder.
    for (const std::string& path : { folder / "absent", folder.path(), folder / "pipe" }) {
        PKFileReader reader(path);
        std::string text = "untouched";
        EXPECT_FALSE(reader.isOpen());
        EXPECT_EQ(reader.size() + reader.remaining() + reader.readAll(text), 0u);
        EXPECT_FALSE(reader.readLine(text));
        EXPECT_EQ(text, "untouched");
    }
    PKFileWriter writer(folder / "absent/file");
    EXPECT_FALSE(writer.writeString("x"));
    EXPECT_FALSE(writer.close());
}

// The bytes of a small file still wait in memory when the last write returns.
TEST(Writer, AFullDiskShowsAtTheLatestWhenClosing)
{
    // On Linux this device opens like a file but answers writes with a full disk.
    PKFileWriter writer("/dev/full");
    (void)writer.writeString("x");
    EXPECT_FALSE(writer.close());
}
