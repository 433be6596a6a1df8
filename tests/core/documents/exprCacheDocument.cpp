/*
 * Writes expression caches to memory, loads them into documents and checks what comes back and
 * what is turned away. bytesOf builds a cache file by hand from raw field numbers, so that a case
 * can choose its version, build and keys, and load returns either the word loaded or the error
 * text. The language test also goes through a file on disk.
 */
#include "core/documents/PKExprCacheDocument.h"

#include "core/app/PKApp.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKWriter.h"
#include "support/TestApp.h"

#include <gtest/gtest.h>

namespace {

struct CacheFile {
    const char* expression = "np";
    unsigned version = 14;
    const char* writtenBuild = "381";
    std::vector<const char*> keys { "/a.zeq4" };
};

std::string bytesOf(const CacheFile& file)
{
    PKEncoder root(600);
    root.encodeString(461, file.expression);
    root.encodeVarint(4021, file.version);
    root.encodeString(991, file.writtenBuild);
    PKEncoder& items = root.addObject(601);
    // The weight goes up by one with each key, which tells equal keys apart after loading: /a, /b,
    // /a get 70, 71 and 72.
    double weight = 70;
    for (const char* key : file.keys) {
        PKExprCacheItem item(key);
        item.weight = weight++;
        item.universalDateTime = PKDateTime(2018, 4, 27, 10, 0, 0);
        item.encode(items.addObject(102));
    }
    PKMemoryWriter writer;
    EXPECT_TRUE(writer.writeString("zeq4cache\x1A") && root.writeTo(writer));
    return writer.takeBytes();
}

std::string load(PKExprCacheDocument& cache, std::string_view bytes)
{
    std::string error;
    PKMemoryReader reader(bytes);
    return cache.loadDocument(reader, {}, error) ? "loaded" : error;
}

} // namespace

TEST(ExprCache, ResultsComeBack)
{
    PKExprCacheDocument cache;
    cache.setExpression("meanmax(power)");
    cache.setVersion(PKExprCacheDocument::currentVersion);
    cache.setUnitSystem(0);
    PKExprCacheItem& item = cache.itemForKey("/Ann/ride.zeq4");
    item.sport = "Bike";
    item.thresholdSwimPace = 1.25;
    item.dateTime = PKDateTime(2018, 4, 27, 12, 0, 0);
    item.result = PackedFrame(PKDataFrame(300.5));
    cache.rollingDataFrame().addVector("y", PKVector::makeRange(1, 3, 1));
    PKMemoryWriter writer;
    ASSERT_TRUE(cache.writeDocument(writer));

    PKExprCacheDocument loaded;
    ASSERT_EQ(load(loaded, writer.bytes()), "loaded");
    EXPECT_EQ(loaded.expression(), "meanmax(power)");
    EXPECT_EQ(loaded.unitSystem(), 0);
    EXPECT_EQ(loaded.rollingDataFrame().findVector("y")->values(), std::vector<double>({ 1, 2, 3 }));
    const PKExprCacheItem* found = loaded.findItem("/Ann/ride.zeq4");
    ASSERT_TRUE(found);
    EXPECT_EQ(found->sport, "Bike");
    EXPECT_EQ(found->thresholdSwimPace, 1.25);
    EXPECT_EQ(found->dateTime, item.dateTime);
    EXPECT_EQ(found->result.unpacked().findVector("y")->values(), std::vector<double> { 300.5 });

    // The copy has to own its frame: setting its first value to 1 may not show in the item it was
    // copied from, which must still read 300.5.
    PKExprCacheItem copy = *found;
    copy.result.unpacked().findVector("y")->setValueAt(0, 1);
    EXPECT_EQ(found->result.unpacked().findVector("y")->valueAt(0), 300.5);
}

TEST(ExprCache, DamagedFilesAreRefusedOrReadSafely)
{
    PKExprCacheDocument cache;
    cache.setVersion(PKExprCacheDocument::currentVersion);
    PKDataFrame frame(300.5);
    frame.addVector("unitsy", PKVector(std::vector<std::string> { "WATTS" }));
    frame.createVector("power", 3, 3)->setValues({ 5, 7, 6 });
    cache.itemForKey("/Ann/ride.zeq4").result = PackedFrame(frame);
    PKMemoryWriter writer;
    ASSERT_TRUE(cache.writeDocument(writer));
    const std::string whole = writer.takeBytes();
    // One document takes all these loads in turn, so a load has to replace the items and not add
    // to them. A file cut at any length, even by its last byte alone, is refused. With one byte
    // turned to FF the outcome is left open, because that byte may lie in plain content such as
    // the key.
    for (size_t at = 0; at < whole.size(); ++at) {
        EXPECT_EQ(load(cache, whole.substr(0, at)), "Invalid cache file.") << at;
        std::string overwritten = whole;
        overwritten[at] = '\xFF';
        load(cache, overwritten);
        EXPECT_LE(cache.items().size(), 1u);
    }
}

TEST(ExprCache, ResultsOfOlderProgramsAreDroppedWhereTheyDiffer)
{
    // Each pair is a file and the number of results that outlive its load. Version 13 costs the
    // file its results, yet the load succeeds and the document goes on as version 14. For Bin the
    // build decides: 261 is too old, while 262 BETA is new enough in spite of its suffix.
    const std::pair<CacheFile, size_t> cases[] = {
        { {}, 1 },
        { { .version = 13 }, 0 },
        { { .expression = "Bin(power)", .writtenBuild = "261" }, 0 },
        { { .expression = "Bin(power)", .writtenBuild = "262 BETA" }, 1 },
        { { .expression = "VAM", .writtenBuild = "" }, 0 },
        { { .keys = { "/a", "/b", "/a", "" } }, 2 },
    };
    for (const auto& [file, expected] : cases) {
        PKExprCacheDocument cache;
        EXPECT_EQ(load(cache, bytesOf(file)), "loaded");
        EXPECT_EQ(cache.items().size(), expected) << file.expression << file.version << file.writtenBuild;
        EXPECT_EQ(cache.version(), 14u);
        const auto* repeated = cache.findItem("/a");
        EXPECT_TRUE(!repeated || repeated->weight == 72); // the later one
    }
    PKExprCacheDocument cache;
    EXPECT_EQ(load(cache, "zeq4chart\x1A"), "Invalid cache file.");
    EXPECT_EQ(load(cache, "zeq4cache\x1A"), "Invalid cache file.");
}

// Numbers with a comma on the screen must not get one on the disk.
TEST(ExprCache, FilesAreTheSameInEveryLanguage)
{
    // "power" with 5, 7, 6, and the stamp that would differ from run to run
    constexpr char frame[] = "\x9C\x93\x02\x3B\xAB\x06"
                             "\x05power"
                             "\xB4\x06\x30\xBA\x07\xFF\xFF\xFF\xFF\xFF\xFF\xEF\x7F\xC2\x07\x00\x00\x00\x00"
                             "\x00\x00\x18\x40\xCD\x07"
                             "\x19\xF8\x06\x00\x80\x07\x03\x92\x07\x00\x00\x00\x00\x00\x00\xF0\x3F\xD0\x07"
                             "\x07\x9D\x07\x03\x0A\x04\x01";
    PKExprCacheDocument cache;
    cache.setExpression("avg(power) * 1234.5");
    PKExprCacheItem& item = cache.itemForKey("/Zoë/ride.zeq4");
    item.weight = 1234.5;
    item.dateTime = PKDateTime(2018, 4, 27, 12, 0, 0);
    // Unpacking the bytes and packing them again puts the program's own packing under test as
    // well. The explicit length keeps the zero bytes inside the array and leaves out the one that
    // ends the literal.
    item.result = PackedFrame(PackedFrame(std::string_view(frame, sizeof frame - 1)).unpacked());
    ASSERT_FALSE(item.result.isEmpty());
    PKMemoryWriter writer;
    ASSERT_TRUE(cache.writeDocument(writer));

    const TestFolder folder;
    std::string error, bytes;
    ASSERT_TRUE(PKApp::current()->writeFile(folder / "english", writer.bytes(), error)) << error;
    // The last argument keeps a value that is already set. A process that inherits the variable
    // therefore compares its bytes with the file named there, not with the one it has just
    // written.
    setenv("ZEQ_TEST_ENGLISH_FILE", (folder / "english").c_str(), false);
    if (!inPlace("de_DE.UTF-8"))
        return;
    ASSERT_TRUE(PKApp::current()->readFile(std::getenv("ZEQ_TEST_ENGLISH_FILE"), bytes, error)) << error;
    EXPECT_EQ(PKApp::current()->decimalPoint(), ",");
    EXPECT_EQ(writer.bytes(), bytes);
}

TEST(ExprCache, FileNames)
{
    EXPECT_EQ(exprCacheFileName("AVG ( Power )"), "d71b874d1a28f4ede7a593a593778361.zeq4cache");
    EXPECT_EQ(exprCacheFileName("avg(power)"), "d71b874d1a28f4ede7a593a593778361.zeq4cache");
    EXPECT_EQ(exprCacheFileName("hastag( \"tempo run\" )"), exprCacheFileName("HASTAG(\"tempo run\")"));
    EXPECT_NE(exprCacheFileName("\"tempo run\""), exprCacheFileName("\"temporun\""));
    EXPECT_NE(exprCacheFileName("sport in {\"Run\"}"), exprCacheFileName("sport in {\"run\"}"));
    // The blank goes and the letters become small, which leaves ab. Its bytes 61 62, in groups of
    // five bits, are 01100 00101 10001 00000, or M, F, R, A, and no padding follows.
    EXPECT_EQ(exprCacheFileNameBase32("a B"), "MFRA.zeq4cache");
}
