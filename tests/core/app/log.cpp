/*
 * Checks how the log file is written and how it gives way to a new one when it is too large. A
 * full zeq4.log becomes zeq4.log.1, which is zipped to zeq4.log.1.zip while older archives move up
 * as far as 5. The zipping may end some time after the call of log, so the tests poll for it. Each
 * test begins with the folder free of logs.
 */
#include "core/app/PKApp.h"
#include "core/encoding/PKZipFile.h"
#include "support/waitUntil.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace {

class Log : public testing::Test {
protected:
    Log()
    {
        // The first line makes sure that the folder exists, since directory_iterator throws for a
        // missing one; the loop then deletes that log too.
        app.log("There is a folder.");
        for (const auto& entry : fs::directory_iterator(folder))
            if (entry.path().filename().string().starts_with("zeq4.log"))
                fs::remove_all(entry.path());
    }
    void write(const std::string& name, const std::string& text) { std::ofstream(folder / name) << text; }
    std::string read(const std::string& name)
    {
        std::ifstream file(folder / name);
        return { std::istreambuf_iterator<char>(file), {} };
    }
    // A log of that size that begins with the text.
    void writeLarge(const std::string& name, const std::string& text, uintmax_t size)
    {
        write(name, text);
        // Growing a file fills it with zero bytes, which archivedText cuts off again.
        fs::resize_file(folder / name, size);
    }
    std::string archivedText(int generation)
    {
        PKZipFile archive;
        std::string text;
        if (!archive.openArchive((folder / ("zeq4.log." + std::to_string(generation) + ".zip")).string())
            || !archive.readEntry("zeq4.log", text))
            return {};
        return text.substr(0, text.find('\0'));
    }
    // Until a full log has made room and is zipped.
    bool logUntilRotated()
    {
        // A line is logged at each try, so that zeq4.log is there when its size is asked;
        // file_size throws for a missing file.
        return waitUntil([&] {
            app.log("new");
            return fs::file_size(folder / "zeq4.log") < limit && !fs::exists(folder / "zeq4.log.1");
        });
    }

    PKApp& app = *PKApp::current();
    const fs::path folder = app.dataFolder();
    static constexpr uintmax_t limit = 20971520;
};

TEST_F(Log, WritesEachLineWithItsMoment)
{
    // Blank lines and the empty message leave nothing behind, and the 30000 characters must come
    // through whole, so exactly three lines are read back.
    app.log("%s\n\nsecond %d\n", "first", 2);
    app.log("");
    app.log("%s", std::string(30000, 'x'));

    std::istringstream lines(read("zeq4.log"));
    for (const auto& expected : { std::string("first"), std::string("second 2"), std::string(30000, 'x') }) {
        std::string line;
        ASSERT_TRUE(std::getline(lines, line));
        const auto stampEnd = line.find("] ");
        ASSERT_NE(stampEnd, std::string::npos);
        EXPECT_EQ(line.substr(stampEnd + 2), expected);
        EXPECT_EQ(line.substr(0, stampEnd).size(), 1 + app.shortDateText(app.now().date).size() + 9) << line;
    }
    EXPECT_EQ(lines.peek(), EOF);
}

TEST_F(Log, GrowsToTwentyMebibytesAndKeepsFiveOldOnes)
{
    writeLarge("zeq4.log", "old", limit);
    app.log("still fits");
    EXPECT_FALSE(fs::exists(folder / "zeq4.log.1"));

    for (int run = 1; run <= 7; ++run) {
        writeLarge("zeq4.log", "log " + std::to_string(run), limit + 1);
        ASSERT_TRUE(logUntilRotated());
    }
    // After seven runs archive 1 holds log 7 and archive 5 holds log 3; logs 1 and 2 have dropped
    // out.
    for (int generation = 1; generation <= 5; ++generation)
        EXPECT_EQ(archivedText(generation), "log " + std::to_string(8 - generation));
    EXPECT_FALSE(fs::exists(folder / "zeq4.log.6.zip"));
}

TEST_F(Log, ALogLeftByAnEarlierRunIsZippedFirst)
{
    write("zeq4.log.1", "left behind");
    writeLarge("zeq4.log", "full", limit + 1);
    ASSERT_TRUE(logUntilRotated());
    EXPECT_EQ(archivedText(1).substr(0, 4), "full");
    EXPECT_EQ(archivedText(2), "left behind");
}

TEST_F(Log, WhatCannotBeZippedCostsNoOldLog)
{
    for (int generation = 1; generation <= 5; ++generation)
        write("zeq4.log." + std::to_string(generation) + ".zip", "archive " + std::to_string(generation));
    // A folder with something in it cannot be overwritten by a file, so zipping fails at this
    // name. The full log then stays as zeq4.log.1, and the 50 further attempts may not push out an
    // archive.
    fs::create_directories(folder / "zeq4.log.0.zip" / "in the way");
    writeLarge("zeq4.log", "full", limit + 1);
    app.log("new");
    for (int i = 0; i < 50; ++i) {
        writeLarge("zeq4.log", "full again", limit + 1);
        app.log("new");
    }
    EXPECT_TRUE(fs::exists(folder / "zeq4.log.1"));
    for (int generation = 1; generation <= 5; ++generation)
        EXPECT_EQ(
            read("zeq4.log." + std::to_string(generation) + ".zip"), "archive " + std::to_string(generation));
}

} // namespace
