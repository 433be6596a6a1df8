/*
 * Covers the vector itself: how elements are stored, shared, moved, sliced, converted and written
 * to files. A vector acts as a window on a storage that copies and slices may share, so many tests
 * change one holder and then look at the others. The previous value, which precedes the first
 * element, is followed through slices, unit conversion and decoding. Two helpers build scaled
 * vectors and encoded bytes; the last tests assemble storage fields by hand to try the older
 * layout and damaged input.
 */
#include "core/app/PKApp.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKEncoder.h"
#include "core/keys.h"
#include "core/samples/PKVector.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

static constexpr double missing = missingValue;

// The scale is the number of steps per unit, so 10 keeps one decimal. Values are set after
// construction and thus pass through the rounding under test.
static PKVector scaledVector(double scale, const std::vector<double>& values)
{
    PKVector vector(uint32_t(values.size()), uint32_t(values.size()), ElementKind::ScaledInteger, scale);
    vector.setValues(values);
    return vector;
}

static std::string encoded(const PKVector& vector)
{
    PKEncoder encoder(1);
    vector.encode(encoder);
    return encoder.payload();
}

TEST(Vector, ScaledIntegersRoundAndSaturateToMissing)
{
    // At scale 10, 12.34 becomes 123 steps and reads back as 12.3, and -0.05 is half a step that
    // rounds away from zero to -0.1. 3e8 would need 3e9 steps, more than a signed 32-bit integer
    // holds, and turns missing like infinity and NaN.
    const double infinity = std::numeric_limits<double>::infinity();
    const double numbers[] = { 12.34, -0.05, missing, std::nan(""), infinity, 3e8, -3e8 };
    EXPECT_THAT(scaledVector(10, { std::begin(numbers), std::end(numbers) }).values(),
        ElementsAre(12.3, -0.1, missing, missing, missing, missing, missing));
}

TEST(Vector, TextsOfNumbers)
{
    // Counts stay plain, measured values are grouped as the user writes them.
    EXPECT_THAT(scaledVector(1, { 1234, missing }).texts(), ElementsAre("1234", "--"));
    EXPECT_EQ(scaledVector(10, { 1234.5 }).textAt(0), "1,234.5");
    EXPECT_EQ(PKVector::makeFilled(1, 1234.5).textAt(0), "1,234.5");
    EXPECT_EQ(PKVector().textAt(0), "--");
}

TEST(Vector, CopiesShareWhatIsWrittenButNotWhatMoves)
{
    PKVector vector({ 0, 1, 2, 3, 4, 5, 6 }, -1);
    // Shares the elements, so the write below shows through even though this copy is const.
    const PKVector copy(vector);
    vector.setValueAt(3, 30);
    EXPECT_EQ(copy.valueAt(3), 30);

    PKVector erased(vector);
    // Takes a start and a count: the three elements from index 2 go. The other holders must not
    // notice, which the last two checks confirm.
    EXPECT_TRUE(erased.erase(2, 3));
    EXPECT_THAT(erased.values(), ElementsAre(0, 1, 5, 6));
    EXPECT_EQ(erased.previousValue(), -1);
    // An append to a slice must not write over the samples after it.
    PKVector slice = vector.slice(0, 1);
    // In the shared storage the place behind this slice holds the 2 of the original vector.
    slice.append(9);
    slice.insertValues(8, 0, 1);
    EXPECT_THAT(slice.values(), ElementsAre(8, 0, 1, 9));
    EXPECT_THAT(vector.values(), ElementsAre(0, 1, 2, 30, 4, 5, 6));
    EXPECT_THAT(copy.values(), ElementsAre(0, 1, 2, 30, 4, 5, 6));
}

TEST(Vector, InsertsAndErases)
{
    // Once as the only holder, once with the storage shared.
    for (const bool shared : { false, true }) {
        PKVector vector({ 0, 1, 2, 3, 4, 5, 6 });
        PKVector other;
        // Runs before a change, because an earlier change may have separated the two holders. In
        // the unshared round it leaves the other vector empty.
        const auto share = [&] { other = shared ? vector : PKVector(); };
        share();
        EXPECT_TRUE(vector.erase(5, 2));
        EXPECT_EQ(vector.lastValue(), 4);
        share();
        EXPECT_TRUE(vector.insertValues(9, 1, 2));
        EXPECT_THAT(vector.values(), ElementsAre(0, 9, 9, 1, 2, 3, 4));
        // Out-of-range changes are refused whole: index 8 lies beyond the 7 elements, erasing 3
        // from index 5 would need 8, and erasing nothing also reports false.
        EXPECT_FALSE(vector.insertValues(9, 8, 1));
        EXPECT_FALSE(vector.erase(5, 3));
        EXPECT_FALSE(vector.erase(0, 0));
        share();
        EXPECT_TRUE(vector.erase(0, 7));
        EXPECT_TRUE(vector.isEmpty());
        EXPECT_EQ(vector.lastValue(), missing);
    }
}

TEST(Vector, ErasedSamplesStayGone)
{
    PKVector vector({ 1, 2, 3 });
    vector.erase(0, 1);
    // Growing again must not uncover the old 3 that the erase moved down; the new place reads as
    // missing.
    vector.resize(3);
    EXPECT_THAT(vector.values(), ElementsAre(2, 3, missing));
    // What was only hidden comes back.
    vector.resize(1);
    vector.resize(2);
    EXPECT_THAT(vector.values(), ElementsAre(2, 3));
}

TEST(Vector, TextsMoveLikeNumbers)
{
    PKVector texts(std::vector<std::string> { "a", "b", "c" });
    // In a text vector an inserted missing number becomes an empty text, not the missing mark.
    EXPECT_TRUE(texts.insertValues(missing, 1, 1));
    EXPECT_TRUE(texts.insertText(0, "first"));
    EXPECT_THAT(texts.texts(), ElementsAre("first", "a", "", "b", "c"));
    EXPECT_TRUE(texts.erase(1, 3));
    EXPECT_THAT(texts.texts(), ElementsAre("first", "c"));
    texts.setTextAt(1, "--");
    EXPECT_TRUE(texts.isMissing(1));
    EXPECT_EQ(texts.valueAt(0), missing);

    // An empty vector takes its kind from the first append. The numbers appended last do not fit a
    // text vector and leave it unchanged.
    PKVector fresh;
    fresh.appendText("kept");
    fresh.appendVector(texts);
    fresh.appendVector(PKVector({ 1, 2 }));
    EXPECT_THAT(fresh.texts(), ElementsAre("kept", "first", "--"));
}

// A single number lives without a storage; nothing else about it differs.
TEST(Vector, SingleNumbers)
{
    PKVector single = PKVector::makeFilled(1, 5);
    EXPECT_TRUE(single.isNumeric());
    // Equality compares values, not the way they are stored.
    EXPECT_TRUE(single.equals(scaledVector(10, { 5 })));
    EXPECT_THAT(single.slice(0, 3).values(), ElementsAre(5));
    single.setPreviousValue(3);
    // Interpolation runs from the previous value 3 to the element 5: position 0.5 gives 4, and
    // 0.75 gives 4.5.
    EXPECT_EQ(single.sliceInterpolated(0.5, 0.75).previousValue(), 4);
    EXPECT_EQ(single.sliceInterpolated(0.5, 0.75).lastValue(), 4.5);
    PKVector read;
    EXPECT_TRUE(read.decode(encoded(single)));
    EXPECT_THAT(read.values(), ElementsAre(5));
    EXPECT_EQ(read.previousValue(), 3);
    single.setValueAt(0, 6);
    // A second element needs a storage; the previous value 3 must survive the move, as the delta 6
    // - 3 shows.
    single.append(7);
    EXPECT_THAT(single.values(), ElementsAre(6, 7));
    EXPECT_EQ(single.deltaAt(0), 3);
    EXPECT_TRUE(single.erase(0, 1));
    EXPECT_THAT(single.values(), ElementsAre(7));
}

TEST(Vector, Slices)
{
    const PKVector vector({ 10, 20, 30, 40, 50 });
    const PKVector slice = vector.slice(1, 3);
    EXPECT_THAT(slice.values(), ElementsAre(20, 30, 40));
    // The element before the window serves as its previous value.
    EXPECT_EQ(slice.previousValue(), 10);
    // An end beyond the window is cut back to it, so the 50 behind it in the storage stays out of
    // reach.
    EXPECT_THAT(slice.slice(0, 9).values(), ElementsAre(20, 30, 40));
    EXPECT_TRUE(slice.slice(3, 3).isEmpty());
    EXPECT_THAT(slice.wholeStorage().values(), ElementsAre(10, 20, 30, 40, 50));

    // Position n marks the end of element n - 1. So 1.5 lies halfway from 10 to 20, which gives
    // the previous value 15, and 3.25 is a quarter of the way from 30 to 40, which gives the last
    // element 32.5.
    const PKVector cut = vector.sliceInterpolated(1.5, 3.25);
    EXPECT_THAT(cut.values(), ElementsAre(20, 30, 32.5));
    EXPECT_EQ(cut.previousValue(), 15);
    EXPECT_EQ(cut.deltaAt(0), 5);
    // A slice from the first element on must keep the interpolated 15 and not fall back to the
    // stored 10.
    EXPECT_EQ(cut.slice(0, 1).previousValue(), 15);
    EXPECT_EQ(cut.clone().previousValue(), 15);
    EXPECT_TRUE(vector.sliceInterpolated(2, 2).isEmpty());
    // Positions within a window count from its start.
    const PKVector cutAgain = slice.sliceInterpolated(0.5, 3);
    EXPECT_THAT(cutAgain.values(), ElementsAre(20, 30, 40));
    EXPECT_EQ(cutAgain.previousValue(), 15);
}

TEST(Vector, MadeOfNumbers)
{
    // The comparison is exact, and 0.1 * 3 comes out slightly above 0.3 in floating point. The end
    // still belongs to the range despite that rounding.
    EXPECT_THAT(PKVector::makeRange(0, 0.3, 0.1).values(), ElementsAre(0, 0.1, 0.2, 0.1 * 3));
    EXPECT_TRUE(PKVector::makeRange(2, 1, 1).isEmpty());
    EXPECT_TRUE(PKVector::makeRange(0, missing, 1).isEmpty());
    EXPECT_FALSE(PKVector({ 1, 2 }).equals(PKVector(std::vector<std::string> { "1", "2" })));
    EXPECT_TRUE(PKVector({ 0.1 + 0.2, missing }).equals(PKVector({ 0.3, missing })));
}

TEST(Vector, UnitsConvertThePreviousValueToo)
{
    const auto& centimetres = PKApp::current()->unitsByName(UnitsKey::cm);
    // The slice leaves out the 0.5, which becomes its previous value and must be converted along
    // with the elements.
    const PKVector heights = PKVector({ 0.5, missing, 0.25 }).slice(1, 2);
    const PKVector shown = heights.toDisplayUnits(centimetres);
    EXPECT_THAT(shown.values(), ElementsAre(missing, 25));
    EXPECT_EQ(shown.previousValue(), 50);
    EXPECT_EQ(shown.fromDisplayUnits(centimetres).previousValue(), 0.5);
}

TEST(Vector, VersionFollowsFromTheElements)
{
    // One vector per way of holding elements: a single number, scaled integers, doubles and texts.
    const PKVector vectors[] = { PKVector::makeFilled(1, 1.5), scaledVector(10, { 1.5, missing, 7 }),
        PKVector({ 1.5, 0, 7 }), PKVector(std::vector<std::string> { "a", "", "bc" }) };
    for (const PKVector& original : vectors) {
        const int version = original.version();
        // A clone, since writing to a plain copy would change the original too.
        PKVector changed = original.clone();
        EXPECT_EQ(changed.version(), version);
        changed.isText() ? changed.setTextAt(0, "ab") : changed.setValueAt(0, 2);
        EXPECT_NE(changed.version(), version);
        // Restoring the old element restores the old version, so it cannot be a counter of
        // changes.
        changed.isText() ? changed.setTextAt(0, "a") : changed.setValueAt(0, 1.5);
        EXPECT_EQ(changed.version(), version);

        // Appending leaves room for more.
        PKVector grown = original.clone();
        grown.isText() ? grown.appendText("d") : grown.append(8);
        PKVector read;
        EXPECT_TRUE(read.decode(encoded(grown)));
        // The spare room of the grown vector must not influence the version, or it would differ
        // from that of the decoded one.
        EXPECT_EQ(read.version(), grown.version());
        EXPECT_EQ(read.clone().version(), grown.version());
        EXPECT_NE(grown.version(), version);
    }
}

TEST(Vector, OnlyTheWindowIsStored)
{
    // The accented text takes more bytes than characters in UTF-8, which tests that a window of
    // texts is cut at the right bytes.
    const PKVector vectors[] = { scaledVector(1000, { 1.5, missing, -2, 7 }),
        PKVector({ 1.5, missing, -2, 7 }), PKVector(std::vector<std::string> { "a", "", "été", "d" }) };
    for (const auto& vector : vectors) {
        const PKVector slice = vector.slice(1, 2);
        PKVector read;
        EXPECT_TRUE(read.decode(encoded(slice)));
        EXPECT_TRUE(read.equals(slice));
        // The previous value lies outside the window, so it has to be stored besides the elements.
        EXPECT_EQ(read.previousValue(), slice.previousValue());
        EXPECT_EQ(read.wholeStorage().count(), 2u);
    }
}

// The fields of a storage, without the version.
static std::string storageFields(uint32_t kind, uint32_t count, double scale, std::string_view elements)
{
    PKEncoder encoder(1);
    encoder.encodeVarint(111, kind);
    encoder.encodeVarint(112, count);
    encoder.encodeDouble(114, scale);
    // Raw bytes go in unchecked, so that callers can supply elements that contradict the kind or
    // the count.
    encoder.addPackedArray(115).writeRawBytes(elements.data(), elements.size());
    return encoder.payload();
}

TEST(Vector, OlderFilesHoldTheStorageDirectly)
{
    PKVector vector;
    // At scale 10 the steps 5, 7 and 6 read as 0.5, 0.7 and 0.6; the next test shows the same
    // bytes at scale 1.
    EXPECT_TRUE(vector.decode(storageFields(0, 3, 10, "\x0A\x04\x01")));
    EXPECT_THAT(vector.values(), ElementsAre(0.5, 0.7, 0.6));
    EXPECT_EQ(vector.lastValue(), 0.6);
}

TEST(Vector, DamagedFieldsClaimNothing)
{
    // The shorter of the count and the elements present decides, so a count of 0xFFFFFFFF with
    // three elements yields three. An unusable scale acts as 1, and an unknown kind leaves the
    // vector empty.
    const struct {
        const char* name;
        std::string bytes;
        std::vector<double> expected;
    } cases[] = {
        { "more elements than counted", storageFields(0, 2, 1, "\x0A\x04\x01"), { 5, 7 } },
        { "fewer elements than counted", storageFields(0, 0xFFFFFFFF, 1, "\x0A\x04\x01"), { 5, 7, 6 } },
        { "no scale", storageFields(0, 3, 0, "\x0A\x04\x01"), { 5, 7, 6 } },
        { "a scale that leads to infinity", storageFields(0, 3, 1e-320, "\x0A\x04\x01"), { 5, 7, 6 } },
        { "another kind", storageFields(9, 3, 1, "\x0A\x04\x01"), {} },
        { "half a number", storageFields(1, 1, 1, "\x0A\x04\x01"), {} },
        { "a count without elements", storageFields(0, 2, 1, "\x0A\x04").substr(0, 5), {} },
    };
    for (const auto& [name, bytes, expected] : cases) {
        PKVector vector;
        // Decoding succeeds in spite of the damage; what cannot be used is dropped.
        EXPECT_TRUE(vector.decode(bytes)) << name;
        EXPECT_EQ(vector.values(), expected) << name;
        // The kind holds for the elements that came with it.
        PKEncoder late(1);
        late.encodeVarint(111, 2);
        // The vector already holds the first result, so this also requires decoding to replace the
        // elements, not add to them.
        EXPECT_TRUE(vector.decode(bytes + late.payload())) << name;
        EXPECT_EQ(vector.values(), expected) << name;
    }
}
