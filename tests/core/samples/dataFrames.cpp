/*
 * Checks tables of samples, in which every channel is a named vector of numbers or texts and a row
 * is the same index in each. The tests go from the stored form through slicing, row edits, means,
 * sorting and selecting to lists of frames. Most operations must treat all channels alike, so many
 * tests carry a second channel whose values tell where each row went. Failure is told by a null
 * result, false or -1.
 */
#include "core/encoding/PKEncoder.h"
#include "core/samples/PKDataFrameList.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::ElementsAreArray;

// Compared with == throughout these tests, so it is an ordinary number and not a NaN.
static constexpr double missing = missingValue;
using Texts = std::vector<std::string>;

// Built from a range because the data contains zero bytes, which would end a C string.
static std::string bytesOf(std::initializer_list<int> numbers)
{
    return { numbers.begin(), numbers.end() };
}

static std::string encoded(const PKDataFrame& frame)
{
    PKEncoder encoder(1);
    frame.encode(encoder);
    return encoder.payload();
}

TEST(DataFrame, FileForm)
{
    const std::string bytes
        = bytesOf({ 0x9C, 0x93, 0x02, 0x3B, 0xAB, 0x06, 0x05, 0x70, 0x6F, 0x77, 0x65, 0x72, 0xB4, 0x06, 0x30,
            0xBA, 0x07, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xEF, 0x7F, 0xC2, 0x07, 0x00, 0x00, 0x00, 0x00,
            0x00, 0x00, 0x18, 0x40, 0xCD, 0x07, 0x19, 0xF8, 0x06, 0x00, 0x80, 0x07, 0x03, 0x92, 0x07, 0x00,
            0x00, 0x00, 0x00, 0x00, 0x00, 0xF0, 0x3F, 0xD0, 0x07, 0x07, 0x9D, 0x07, 0x03, 0x0A, 0x04, 0x01 });
    PKDataFrame frame;
    ASSERT_TRUE(frame.decode(bytes));
    EXPECT_THAT(frame.findVector("power")->values(), ElementsAre(5, 7, 6));
    EXPECT_EQ(frame.findVector("power")->version(), 7);
    // Decoding and encoding again must give the same bytes, so that a stored file does not change
    // by being opened.
    EXPECT_EQ(encoded(frame), bytes);

    // Written from scratch, only the version differs.
    PKDataFrame made;
    made.createVector("power", 3, 3)->setValues({ 5, 7, 6 });
    const std::string written = encoded(made);
    const size_t version = bytes.find("\xD0\x07") + 2;
    // The version may take more bytes in the new text, so the parts behind it are aligned from the
    // end: 63 bytes with the version at index 56 leave 6 to compare.
    const size_t tail = bytes.size() - version - 1;
    EXPECT_EQ(written.substr(written.size() - tail), bytes.substr(version + 1));
}

TEST(DataFrame, DecodingKeepsTheFirstOfAName)
{
    PKDataFrame first;
    first.addVector("a", PKVector({ 1, 2 }));
    PKDataFrame second;
    second.addVector("a", PKVector({ 3, 4 }));
    PKEncoder unknown(1);
    // A tag that the frame does not know makes decoding fail.
    unknown.addObject(4404);

    PKDataFrame frame;
    EXPECT_TRUE(frame.decode(encoded(first) + encoded(second)));
    EXPECT_EQ(frame.findVector("a")->valueAt(0), 1);
    EXPECT_FALSE(frame.decode(encoded(second) + unknown.payload()));
    // Decoding first drops what the frame held, and what was read before the failure stays: hence
    // 3 and no longer 1.
    EXPECT_EQ(frame.findVector("a")->valueAt(0), 3);
}

TEST(DataFrame, ChannelsByName)
{
    PKDataFrame frame;
    for (const char* name : { "y", "power", "x", "elapsedtime" })
        EXPECT_TRUE(frame.addEmptyVector(name));
    Texts names;
    for (const auto& [name, vector] : frame.channels())
        names.push_back(name);
    EXPECT_THAT(names, ElementsAre("elapsedtime", "power", "x", "y"));
    // A name in use is refused with null. Taking the vector out frees the name, so there is
    // nothing left to delete and it can be created again.
    EXPECT_FALSE(frame.createVector("power", 1, 1));
    EXPECT_TRUE(frame.takeVector("power"));
    EXPECT_FALSE(frame.deleteVector("power"));
    EXPECT_EQ(frame.createVector("power", 5, 8)->count(), 5u);

    // The channel's name decides how many decimals are kept: none for torqueleft, one for
    // torque_hub, up to seven for latitude, and no rounding for pace. Setting a number in title
    // leaves it missing.
    const struct {
        const char* name;
        double stored; // what remains of 1.23456789
    } cases[] = { { "torqueleft", 1 }, { "torque_hub", 1.2 }, { "totalhb", 1.23 }, { "leftpco", 1.235 },
        { "elapseddistance", 1.23457 }, { "latitude", 1.2345679 }, { "pace", 1.23456789 },
        { "title", missing } };
    for (const auto& [name, stored] : cases) {
        PKVector* vector = PKDataFrame().createVector(name, 1, 1) ? frame.createVector(name, 1, 1) : nullptr;
        ASSERT_TRUE(vector) << name;
        vector->setValueAt(0, 1.23456789);
        EXPECT_EQ(vector->valueAt(0), stored) << name;
    }
}

// Both ends of a range are included, so there are 21 rows, and the power is always the time plus
// 100.
static PKDataFrame rideOf20Seconds()
{
    PKDataFrame frame;
    frame.addVector("elapsedtime", PKVector::makeRange(0, 20, 1));
    frame.addVector("power", PKVector::makeRange(100, 120, 1));
    return frame;
}

TEST(DataFrame, SlicesByTime)
{
    const PKDataFrame ride = rideOf20Seconds();
    // The slice covers 10.5 to 15.5. Its last row is made at the cut, and the start is kept as the
    // value before the first row, so the first interval still lasts 0.5 seconds. The plain slice
    // below has only rows that exist.
    const PKDataFrame cut = *ride.sliceByKeyInterpolated(10.5, 5, "elapsedtime");
    const PKVector& time = *cut.findVector("elapsedtime");
    EXPECT_THAT(time.values(), ElementsAre(11, 12, 13, 14, 15, 15.5));
    EXPECT_EQ(time.previousValue(), 10.5);
    EXPECT_THAT(cut.findVector("power")->values(), ElementsAre(111, 112, 113, 114, 115, 116));
    EXPECT_THAT(ride.sliceByKeyRange(10.5, 5, "elapsedtime")->findVector("power")->values(),
        ElementsAre(111, 112, 113, 114, 115));

    // Whole steps cut nothing, and the end stops at the last sample.
    const PKDataFrame tail = *ride.sliceByKeyInterpolated(18, 100, "elapsedtime");
    // A sample exactly at the start belongs to the time before it, so 18 is left out and only
    // remembered as the previous value.
    EXPECT_THAT(tail.findVector("elapsedtime")->values(), ElementsAre(19, 20));
    EXPECT_EQ(tail.findVector("elapsedtime")->previousValue(), 18);

    // An empty range gives a frame with all channels but no rows, so callers still find their
    // types. With a length of 0 this holds even for an unknown key channel, which otherwise gives
    // null.
    for (const auto& nothing :
        { ride.sliceByKeyInterpolated(3, 0, "elapsedtime"), ride.sliceByKeyInterpolated(30, 5, "elapsedtime"),
            ride.sliceByKeyRange(3, 0, "no such channel") }) {
        EXPECT_EQ(nothing->channels().size(), 2u);
        EXPECT_TRUE(nothing->findVector("power")->isEmpty());
        EXPECT_TRUE(nothing->findVector("power")->isNumeric());
    }
    EXPECT_FALSE(ride.sliceByKeyInterpolated(3, 4, "no such channel"));
}

// A range that ends a hair before a sample must hold the same rows of every channel.
TEST(DataFrame, EdgesCloseToASampleKeepTheRowsTogether)
{
    PKDataFrame ride;
    std::vector<double> distances(21600);
    for (size_t i = 0; i < distances.size(); ++i)
        distances[i] = 0.0025 * double(i);
    ride.addVector("elapseddistance", PKVector(distances));
    ride.addVector("power", PKVector::makeFilled(21600, 200));
    // Row 20,000 lies at about 50, where neighbouring doubles are some 7e-15 apart. The smallest
    // hair therefore vanishes in the start but not in the length, while the largest is many steps
    // wide.
    for (const double hair : { 1e-15, 1e-14, 1e-13, 1e-12, 1e-11 })
        for (const double start : { distances[20000] - hair, distances[20000] + hair }) {
            const auto cut = ride.sliceByKeyInterpolated(start, 1 - hair, "elapseddistance");
            // If each channel looked for the edges by itself, rounding could give one of them a
            // row more than the other.
            EXPECT_EQ(cut->findVector("elapseddistance")->count(), cut->findVector("power")->count()) << hair;
            EXPECT_NEAR(cut->findVector("elapseddistance")->previousValue(), start, 1e-12) << hair;
        }
}

TEST(DataFrame, RowsOfAllChannels)
{
    PKDataFrame frame;
    frame.addVector("power", PKVector({ 1, 2, 3 }));
    frame.addVector("title", PKVector(Texts { "a", "b", "c" }));
    // Both calls return the index of the first new row. Numbers are filled with the missing value
    // and texts with empty ones.
    EXPECT_EQ(frame.insertMissingRows(1, 1), 1);
    EXPECT_EQ(frame.appendMissingRow(), 4);
    EXPECT_THAT(frame.findVector("power")->values(), ElementsAre(1, missing, 2, 3, missing));
    EXPECT_THAT(frame.findVector("title")->texts(), ElementsAre("a", "", "b", "c", ""));
    // The swap gives 3, missing, 2, 1, missing; rows 1 and 2 are then taken out.
    frame.swapRows(0, 3);
    EXPECT_TRUE(frame.eraseRows(1, 2));
    EXPECT_THAT(frame.findVector("power")->values(), ElementsAre(3, 1, missing));
    EXPECT_THAT(frame.findVector("title")->texts(), ElementsAre("c", "a", ""));
    // Row 7 lies beyond the three that are left, so nothing is inserted.
    EXPECT_EQ(frame.insertMissingRows(7, 1), -1);
}

TEST(DataFrame, MeansWeighEachValueByItsTime)
{
    PKDataFrame frame;
    // The 0 is the time before the first sample, so the values last 1, 1, 3 and 1 seconds.
    frame.addVector("elapsedtime", PKVector({ 1, 2, 5, 6 }, 0));
    frame.addVector("power", PKVector({ 100, 0, 200, missing }));
    frame.addVector("cadence", PKVector({ 90, 0, 60, 90 }));
    // (100 * 1 + 0 * 1 + 200 * 3) / 5 = 140: the missing value drops out together with its second.
    EXPECT_EQ(frame.timeWeightedMean("power").valueAt(0), 140);
    // For cadence a zero drops out as well: (90 * 1 + 60 * 3 + 90 * 1) / 5 = 72, where counting it
    // would give 60.
    EXPECT_EQ(frame.timeWeightedMean("cadence").valueAt(0), 72);
    EXPECT_EQ(frame.timeWeightedMean("speed").valueAt(0), missing);
    EXPECT_EQ(frame.maximumOfChannel("power").valueAt(0), 200);
    EXPECT_TRUE(frame.minimumOfChannel("speed").isEmpty());
}

TEST(DataFrame, SortsAllRowsByOneChannel)
{
    PKDataFrame frame;
    frame.addVector("y", PKVector({ 3, 1, 3, missing }));
    frame.addVector("x", PKVector({ 0, 1, 2, 3 }));
    // A channel with a single row must not disturb the sorting of the longer ones.
    frame.addVector("unitsy", PKVector(Texts { "WATTS" }));
    const PKDataFrame before(frame);
    frame.sortAscending("y");
    // Rows 0 and 2 have equal keys and keep their order in both directions, and the missing key
    // stays last even when descending.
    EXPECT_THAT(frame.findVector("x")->values(), ElementsAre(1, 0, 2, 3));
    EXPECT_THAT(frame.findVector("y")->values(), ElementsAre(1, 3, 3, missing));
    frame.sortDescending("y");
    EXPECT_THAT(frame.findVector("x")->values(), ElementsAre(0, 2, 1, 3));
    // Whoever shares the samples keeps them as they were.
    EXPECT_THAT(before.findVector("y")->values(), ElementsAre(3, 1, 3, missing));
}

TEST(DataFrame, SortsTextsWithoutCase)
{
    const struct {
        // Texts that differ only in case have the capital first, also when descending, and equal
        // ones keep their order; so the first case gives the same rows both ways.
        Texts texts;
        std::vector<double> ascending, descending;
    } cases[] = {
        { { "x", "X", "x" }, { 1, 0, 2 }, { 1, 0, 2 } },
        { { "b", "A", "c" }, { 1, 0, 2 }, { 2, 0, 1 } },
    };
    for (const auto& [texts, ascending, descending] : cases) {
        PKDataFrame frame;
        frame.addVector("title", PKVector(texts));
        frame.addVector("row", PKVector::makeRange(0, double(texts.size()) - 1, 1));
        // Each direction starts from the original order, since rows with equal texts depend on it.
        PKDataFrame other(frame);
        frame.sortAscending("title");
        other.sortDescending("title");
        EXPECT_THAT(frame.findVector("row")->values(), ElementsAreArray(ascending));
        EXPECT_THAT(other.findVector("row")->values(), ElementsAreArray(descending));
    }
}

TEST(DataFrame, SortsTextsThatRepeat)
{
    // The fixed start makes every run draw the same numbers, so a failing round can be repeated.
    // Unsigned overflow simply wraps, and the division drops the low bits, which vary least in
    // such generators.
    uint32_t state = 1;
    const auto draw = [&](uint32_t below) { return (state = state * 1664525 + 1013904223) / 65536 % below; };
    for (int round = 0; round < 500; ++round) {
        // Gives 2 to 13 texts of only four different letters, so from five on there must be a
        // repetition.
        Texts texts(2 + draw(12));
        for (auto& text : texts)
            text = std::string(1, char('a' + draw(4)));
        PKDataFrame frame;
        frame.addVector("title", PKVector(texts));
        frame.sortAscending("title");
        std::sort(texts.begin(), texts.end());
        ASSERT_EQ(frame.findVector("title")->texts(), texts) << round;
        // Descending starts from the ascending frame, so input that is already in order is covered
        // too.
        frame.sortDescending("title");
        std::reverse(texts.begin(), texts.end());
        ASSERT_EQ(frame.findVector("title")->texts(), texts) << round;
    }
}

TEST(DataFrame, SelectsTheBestRows)
{
    // Compares in three ways, and the larger result is the better row, so the largest keys are
    // selected.
    const auto larger = [](double a, double b) { return a < b ? -1 : a > b; };
    const struct {
        std::vector<double> keys;
        uint32_t number;
        // Selected rows keep their original order and are not sorted by key: 5 and 7 stay rows 0
        // and 2.
        std::vector<double> rows;
    } cases[] = {
        { { 5, 1, 7, 3 }, 2, { 0, 2 } },
        { { 5, 1, 7, 3 }, 4, { 0, 1, 2, 3 } },
        { { 5, 1, 7, 3 }, 0, {} },
        { { 1, 1, 1, 2, 3 }, 3, { 1, 3, 4 } }, // the earliest goes first, then the latest
        { { 1, 2, 3, 4, 5, 6 }, 2, { 4, 5 } },
    };
    for (const auto& [keys, number, rows] : cases) {
        PKDataFrame frame;
        frame.addVector("y", PKVector(keys));
        frame.addVector("x", PKVector::makeRange(0, double(keys.size()) - 1, 1));
        frame.addVector("unitsy", PKVector(Texts { "WATTS" }));
        const auto best = frame.selectRows("y", number, larger);
        EXPECT_THAT(best->findVector("x")->values(), ElementsAreArray(rows));
        // The unit is one text for the whole channel and survives even when row 0 is not selected
        // or no row is.
        EXPECT_EQ(best->findVector("unitsy")->textAt(0), "WATTS");
    }
    PKDataFrame names;
    names.addVector("title", PKVector(Texts { "b", "c", "a" }));
    const auto best = names.selectRowsByText(
        "title", 2, [](std::string_view a, std::string_view b) { return a.compare(b); });
    EXPECT_THAT(best->findVector("title")->texts(), ElementsAre("b", "c"));
    // There is no channel of that name, so the result is null.
    EXPECT_FALSE(names.selectRows("y", 1, larger));
}

TEST(DataFrame, NearestRowToAPosition)
{
    PKDataFrame frame;
    frame.addVector("latitude", PKVector({ missing, 60, 60, 60.1 }));
    // A position needs both channels; with latitudes alone no row can be found.
    EXPECT_EQ(frame.nearestRowToPosition(60, 10), -1);
    // At 60 degrees a degree of longitude is half as long as one of latitude, so row 2 is 0.05
    // away and row 3 is 0.1. Counting degrees alone would make them equal. Row 0 has no latitude
    // and is passed over.
    frame.addVector("longitude", PKVector({ 10, 10.3, 10.1, 10 }));
    // Meridians run together towards the pole.
    EXPECT_EQ(frame.nearestRowToPosition(60, 10), 2);
    EXPECT_EQ(frame.nearestRowToPosition(60.09, 10), 3);

    PKDataFrame acrossTheDateLine;
    acrossTheDateLine.addVector("latitude", PKVector({ -17, -17 }));
    acrossTheDateLine.addVector("longitude", PKVector({ 179.9, -179.99 }));
    // The distance goes across the date line: 0.02 degrees to row 1 against 0.09 to row 0.
    EXPECT_EQ(acrossTheDateLine.nearestRowToPosition(-17, 179.99), 1);
}

TEST(DataFrameList, EachChannelHasOneFrame)
{
    const auto frameWith = [](std::initializer_list<const char*> names) {
        auto frame = std::make_unique<PKDataFrame>();
        for (const char* name : names)
            frame->addVector(name, PKVector({ 1, 2 }));
        return frame;
    };
    PKDataFrameList list;
    auto ride = frameWith({ "elapsedtime", "power" });
    auto sensor = frameWith({ "elapsedtime", "sathb" });
    auto again = frameWith({ "elapsedtime", "power" });
    // Taken now because an accepted frame moves into the list and leaves its pointer empty.
    const PKDataFrame* first = ride.get();
    EXPECT_TRUE(list.addFrame(ride));
    // Sharing elapsedtime is allowed, as each frame has a time of its own; a second power channel
    // is what gets the third frame refused.
    EXPECT_TRUE(list.addFrame(sensor));
    EXPECT_FALSE(list.addFrame(again));
    // A refused frame stays with the caller, who can offer it again.
    EXPECT_TRUE(again);

    PKEncoder encoder(1);
    list.encode(encoder);
    PKDataFrameList read;
    EXPECT_TRUE(read.decode(encoder.payload()));
    ASSERT_EQ(read.frames().size(), 2u);
    // The order of the frames survives storing.
    EXPECT_EQ(read.findFrameWithChannel("sathb"), read.frames()[1].get());

    EXPECT_TRUE(list.removeFrame(first));
    EXPECT_FALSE(list.removeFrame(first));
    // With the first frame gone its channel is free, so the one refused before is now accepted.
    EXPECT_TRUE(list.addFrame(again));
}
