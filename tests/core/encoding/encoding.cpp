/*
 * Checks the binary record format from both ends: the exact bytes PKEncoder produces, and what
 * PKDecoder makes of sound, cut, overwritten and unexpected ones. An encoder collects fields and
 * nested records and writes them with their lengths; a decoder steps through them with readNext
 * and opens a nested record through a second decoder on valueSpan. sampleRecord supplies the bytes
 * for the round trip and for the damage test, and countFields walks them without knowing any
 * field.
 */
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKWriter.h"
#include "core/text/numbers.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

namespace {

std::string bytesOf(const PKEncoder& encoder)
{
    PKMemoryWriter writer;
    const uint32_t written = encoder.writeTo(writer);
    EXPECT_EQ(written, writer.bytes().size());
    return writer.takeBytes();
}

// One field of each kind, and a record inside a record.
std::string sampleRecord()
{
    PKEncoder root(1001);
    root.encodeVarint(111, 4000000000);
    PKEncoder& child = root.addObject(16);
    child.encodeInt(15, -2000000000);
    child.encodeBool(2, true);
    child.addPackedArray(5).writeZigzag(-64);
    // This field and the next are added after the child record but stand before it in the bytes.
    // The round trip below relies on that order: number, double, string, child.
    root.encodeDouble(3, -0.1);
    root.encodeString(102, "Zürich");
    return bytesOf(root);
}

// Walks everything, in the way of a loader that knows no field.
unsigned countFields(PKDecoder& decoder)
{
    // No value is fetched here except the spans of records, so readNext has to get past unread
    // values by itself.
    unsigned count = 0;
    for (; decoder.readNext(); ++count) {
        if (decoder.wireType() == WireType::Record) {
            PKDecoder nested(decoder.valueSpan());
            count += countFields(nested);
        }
    }
    return count;
}

} // namespace

TEST(Encoding, FieldsHaveTheirPublishedBytes)
{
    struct Case {
        std::function<void(PKEncoder&)> write;
        std::string expected;
    };
    // A key is the field number times 8 plus the type: 4900 * 8 + 4 is 39204, in groups of seven
    // bits from the low end A4 B2 02. Signed numbers are zigzag coded, so -1 becomes 1, the
    // smallest int32 becomes FFFFFFFF, and a true bool, written the same way, is 2. Strings with a
    // zero byte at the end need their explicit length, or they would stop before it.
    const Case cases[] = {
        { [](PKEncoder& e) { e.addObject(4900); }, { "\xA4\xB2\x02\x00", 4 } },
        { [](PKEncoder& e) { e.encodeString(401, "PKGraphConfig"); }, "\x8B\x19\x0DPKGraphConfig" },
        { [](PKEncoder& e) { e.encodeInt(102, -1); }, "\xB1\x06\x01" },
        { [](PKEncoder& e) { e.encodeVarint(111, 0); }, { "\xF8\x06\x00", 3 } },
        { [](PKEncoder& e) { e.encodeBool(1, true); }, "\x09\x02" },
        { [](PKEncoder& e) { e.writeVarint(0xFFFFFFFF); }, "\xFF\xFF\xFF\xFF\x0F" },
        { [](PKEncoder& e) { e.writeZigzag(std::numeric_limits<int32_t>::min()); }, "\xFF\xFF\xFF\xFF\x0F" },
        // A record's own fields go first, whenever they were written.
        { [](PKEncoder& e) { e.addObject(1).encodeVarint(2, 3), e.encodeVarint(4, 5); },
            "\x20\x05\x0C\x02\x10\x03" },
    };
    for (const Case& c : cases) {
        PKEncoder record(1);
        c.write(record);
        EXPECT_EQ(record.payload(), c.expected) << testing::PrintToString(c.expected);
    }
}

TEST(Encoding, EveryValueComesBack)
{
    const std::string bytes = sampleRecord();
    PKMemoryReader reader(bytes);
    PKDecoder file(reader);
    ASSERT_TRUE(file.readNext());
    EXPECT_EQ(file.fieldNumber(), 1001u);

    PKDecoder root(file.valueSpan());
    ASSERT_TRUE(root.readNext());
    EXPECT_EQ(root.unsignedValue(), 4000000000);
    ASSERT_TRUE(root.readNext());
    EXPECT_EQ(root.doubleValue(), -0.1);
    ASSERT_TRUE(root.readNext());
    EXPECT_EQ(root.stringValue(), "Zürich");
    ASSERT_TRUE(root.readNext());
    EXPECT_EQ(root.fieldNumber(), 16u);

    PKDecoder child(root.valueSpan());
    ASSERT_TRUE(child.readNext());
    EXPECT_EQ(child.intValue(), -2000000000);
    ASSERT_TRUE(child.readNext());
    EXPECT_TRUE(child.boolValue());
    ASSERT_TRUE(child.readNext());
    EXPECT_EQ(child.wireType(), WireType::PackedArray);
    PKDecoder array(child.valueSpan());
    int32_t element;
    ASSERT_TRUE(array.readZigzag(element));
    EXPECT_EQ(element, -64);
    EXPECT_FALSE(array.readZigzag(element));

    // readNext returns false at a regular end and at damage alike; isDamaged tells the two apart.
    for (PKDecoder* decoder : { &child, &root, &file }) {
        EXPECT_FALSE(decoder->readNext());
        EXPECT_FALSE(decoder->isDamaged());
    }
}

// Lengths are computed before anything is written; a wrong one would shift the rest of the file.
TEST(Encoding, SizesAgreeWithTheBytesAtEveryBoundary)
{
    // The values lie on both sides of the points where a key or a length grows by a byte. Field 15
    // gives the key 15 * 8 + 4 = 124, which fits in seven bits, while 16 gives 132 and takes two
    // bytes. With field 16 and length 128 the payload is 2 + 2 + 128 = 132 bytes.
    for (uint32_t field : { 1, 15, 16, 2047, 2048, 262143, 262144 })
        for (size_t length : { 0, 127, 128, 16383, 16384 }) {
            PKEncoder root(1);
            PKEncoder& child = root.addObject(field);
            child.writeRawBytes(std::string(length, 'x').data(), length);
            const std::string payload = root.payload();
            EXPECT_EQ(root.payloadSize(), payload.size()) << field << ' ' << length;
            PKDecoder decoder(payload);
            ASSERT_TRUE(decoder.readNext());
            EXPECT_EQ(decoder.fieldNumber(), field);
            EXPECT_EQ(decoder.valueSpan().size(), length);
        }
}

TEST(Encoding, NotANumberReadsAsMissing)
{
    for (double value : { std::numeric_limits<double>::infinity(), -std::numeric_limits<double>::infinity(),
             std::numeric_limits<double>::quiet_NaN() }) {
        PKEncoder record(1);
        record.encodeDouble(2, value);
        const std::string payload = record.payload();
        PKDecoder decoder(payload);
        ASSERT_TRUE(decoder.readNext());
        EXPECT_EQ(decoder.doubleValue(), missingValue);
    }
}

TEST(Encoding, DamagedFieldsEndTheRecord)
{
    const std::string_view damaged[] = {
        "\x80", // ends inside the key
        "\xFF\xFF\xFF\xFF\xFF\x01", // a key of more than five bytes
        "\x08", // no value
        "\x08\xFF\xFF\xFF\xFF\xFF\x01", // a number of more than five bytes
        "\x0A\x01\x02\x03", // half a double
        "\x0B\x04xyz", // one byte short
        "\x0C\xFF\xFF\xFF\xFF\x0Fxyz", // four gigabytes that are not there
        "\x0E\x05xyz", // a type that does not exist yet
    };
    for (std::string_view bytes : damaged) {
        PKMemoryReader reader(bytes);
        PKDecoder fromReader(reader), fromMemory(bytes);
        // A decoder on a reader and one on memory must come to the same verdict.
        for (PKDecoder* decoder : { &fromReader, &fromMemory }) {
            EXPECT_FALSE(decoder->readNext()) << testing::PrintToString(bytes);
            EXPECT_TRUE(decoder->isDamaged());
        }
    }
    // Unknown types are skipped by their length.
    PKDecoder decoder("\x0E\x01x\x0F\x01y\x10\x07");
    // The first two fields have types 6 and 7 with one byte of content each. The third, key 10
    // hex, is field 2 of type 0 and holds the 7.
    ASSERT_TRUE(decoder.readNext() && decoder.readNext() && decoder.readNext());
    EXPECT_EQ(decoder.unsignedValue(), 7u);
}

// A field of the wrong type must not hand its reader the value of the field before it.
TEST(Encoding, UnexpectedTypesReadAsNothing)
{
    PKEncoder record(1);
    record.encodeString(2, "before");
    record.encodeVarint(3, 9);
    record.encodeString(4, "after");
    const std::string payload = record.payload();
    PKDecoder decoder(payload);
    // The decoder now stands on the number 9, after passing the string; asking for a string must
    // give neither of them.
    ASSERT_TRUE(decoder.readNext() && decoder.readNext());
    EXPECT_EQ(decoder.stringValue(), "");
    ASSERT_TRUE(decoder.readNext());
    EXPECT_EQ(decoder.unsignedValue(), 0u);
}

TEST(Encoding, CutAndOverwrittenFilesAreWalkedSafely)
{
    const std::string whole = sampleRecord();
    for (size_t at = 0; at < whole.size(); ++at) {
        const std::string cut = whole.substr(0, at);
        std::string overwritten = whole;
        overwritten[at] = '\xFF';
        for (const std::string& bytes : { cut, overwritten }) {
            PKMemoryReader reader(bytes);
            PKDecoder decoder(reader);
            // An overwritten byte may leave a readable file, so damage is not demanded here. The
            // bound catches a walk that goes over the same bytes again and again, as a field takes
            // up at least one byte.
            EXPECT_LE(countFields(decoder), whole.size());
        }
    }
}

namespace {

// Takes so many bytes and no more, like a disk that fills up.
class FullWriter final : public PKWriter {
public:
    explicit FullWriter(size_t room)
        : _room(room)
    {
    }
    bool writeBytes(const void*, uint32_t count) override
    {
        const bool fits = count <= _room;
        // A write that doesn't fit uses up the rest, so a smaller one after it fails too: with 5
        // bytes left, a write of 8 fails and so does a following one of 1.
        _room = fits ? _room - count : 0;
        return fits;
    }
    std::string path() const override { return {}; }

private:
    size_t _room;
};

} // namespace

TEST(Encoding, AFullDiskIsReportedWhereverItFills)
{
    PKEncoder root(1001);
    root.encodeVarint(1, 2);
    root.addObject(3).encodeString(4, "text");
    const uint32_t size = uint32_t(bytesOf(root).size());
    for (uint32_t room = 0; room <= size; ++room) {
        FullWriter writer(room);
        // Any shortfall, even of one byte, gives 0 and not the count written so far. The same
        // encoder is written again in each round, so writing must not use it up.
        EXPECT_EQ(root.writeTo(writer), room == size ? size : 0) << room;
    }
}
