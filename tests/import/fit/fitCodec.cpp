/*
 * Checks how FitDecoder reads FIT files, both those that FitEncoder writes and those put together
 * byte by byte. Most tests pass a file to decode(), which gathers the first value and the time of
 * each message, and compare these with what was written. Much of it is about broken files: which
 * ones still count as good, and which messages are handed out before or despite the damage. A file
 * may be excused for ending early, but not for bytes that make no sense in its middle.
 */
#include "import/fit/codec/FitDecoder.h"
#include "import/fit/codec/FitEncoder.h"

#include <cmath>
#include <gmock/gmock.h>

using enum FitType;
using namespace std::string_literals;
using namespace std::string_view_literals;

namespace {

struct Decoded {
    bool isGood;
    std::vector<double> values; // the first field of every message
    // In step with values: both grow by one with each message.
    std::vector<uint32_t> times;
};

// Needs definitions with at least one field, since it takes the front one. It also holds the
// decoder to its word in every test that comes through here: an error text exists exactly when
// decoding failed.
Decoded decode(std::string_view bytes)
{
    Decoded decoded {};
    FitDecoder decoder(bytes);
    decoded.isGood = decoder.decode([&](const FitMessage& message) {
        decoded.values.push_back(message.value(message.definition->fields.front()));
        decoded.times.push_back(message.timestamp);
        return true;
    });
    EXPECT_EQ(decoded.isGood, decoder.error().empty());
    return decoded;
}

// A definition of slot 0 for the heart rate of records, and two of these.
constexpr std::string_view definition = "\x40\0\0\x14\0\1\3\1\2"sv;
// The suffixes s and sv keep the length of the literal; as a plain C string it would end at its
// first zero byte.
const std::string twoRecords = std::string(definition) + "\0\x64\0\x65"s;

// The size was written ahead, and the battery ended before the last message did.
std::string unfinished(std::string_view records)
{
    std::string file = fitFileOfRecords(records);
    // Flipping a bit changes the byte whatever it was, so the checksum cannot match, while the
    // size in the header still does.
    file.back() ^= 1;
    return file;
}

} // namespace

TEST(FitCodec, ReadsEveryTypeAndItsInvalidValue)
{
    struct Case {
        FitType type;
        double stored;
        double invalid;
    };
    // Many stored values show a wrong sign or width at once: 60000 read as Int16 would be -5536.
    // For the types with a z, zero is the invalid value, so their highest number is an ordinary
    // one.
    const Case cases[] = {
        { Enum, 3, 0xFF },
        { Int8, -5, 0x7F },
        { UInt8, 200, 0xFF },
        { Int16, -30000, 0x7FFF },
        { UInt16, 60000, 0xFFFF },
        { Int32, -2e9, 0x7FFFFFFF },
        { UInt32, 4e9, 0xFFFFFFFF },
        { Float32, -1.5, NAN },
        { Float64, 1.1, INFINITY },
        { UInt8z, 0xFF, 0 },
        { UInt16z, 0xFFFF, 0 },
        { UInt32z, 0xFFFFFFFF, 0 },
        { UInt64z, 0x1p63, 0 },
        { Byte, 0xFE, 0xFF },
    };
    for (const auto& [type, stored, invalid] : cases) {
        FitEncoder file;
        file.add(1000, { { 0, type, stored } });
        file.add(1000, { { 0, type, invalid } });
        const Decoded decoded = decode(file.finish());
        // Stops here if a message is missing, as the lines below index both.
        ASSERT_EQ(decoded.values.size(), 2);
        EXPECT_EQ(decoded.values[0], stored) << int(type);
        // An invalid value must come out as NaN, not as the number that marks it.
        EXPECT_TRUE(std::isnan(decoded.values[1])) << int(type);
    }
}

TEST(FitCodec, KeepsToTheFraming)
{
    const std::string good = fitFileOfRecords(twoRecords);
    std::string wrongChecksum = good;
    wrongChecksum.back() ^= 1;
    std::string noSize = good; // as a device leaves it that ran out of battery
    // Bytes 4 to 7 of the header hold the size of the messages. The two bytes cut off next are the
    // checksum.
    std::fill_n(noSize.begin() + 4, 4, '\0');
    noSize.resize(noSize.size() - 2);
    // Holds the bytes 1, 2 and the next one 2, 1, but each names its own byte order, so both give
    // 0x0102 = 258.
    const std::string bigEndian = "\x40\0\1\0\x14\1\7\2\x84\0\1\2"s;
    const std::string redefined = twoRecords + "\x40\0\0\x14\0\1\7\2\x84\0\2\1"s;
    const std::string otherKind = "\x41\0\0\0\0\1\3\4\x8C"s;
    // Defines slot 1 and uses it at once, for a message with the value 7. Any otherKind before it
    // loses the slot.
    const std::string activity = "\x41\0\0\x22\0\1\0\1\2\1\7"s;
    // Slot 2 is defined in none of these files, so a message in it cannot be measured and reading
    // cannot go on.
    const std::string undefined = "\2\x64"s;
    // Two fields of one byte each. The size in the definition is enough to step over the first,
    // whose value is then NaN.
    const std::string unknownType = "\x40\0\0\x14\0\2\3\1\x55\3\1\2\0\x11\x22"s;

    struct Case {
        const char* what;
        std::string file;
        bool isGood;
        std::vector<double> values;
    };
    // Values are expected from bad files too, since messages are handed out before the checksum is
    // reached. A wrong checksum is excused if the last message is incomplete, but not if all of
    // them end properly. In the block of zeros, 23 bytes make four messages of five bytes, each an
    // invalid 0 and so NaN, and three bytes are left over. After the activity, the rest of an
    // older ride may be dropped: its second 7 does not appear. Once records follow the activity,
    // the damage counts again.
    const Case cases[] = {
        { "two records", good, true, { 100, 101 } },
        { "chained", good + good, true, { 100, 101, 100, 101 } },
        { "the second has slots of its own", good + fitFileOfRecords("\0\x64"sv), false, { 100, 101 } },
        { "other bytes after it", good + "padding", true, { 100, 101 } },
        { "wrong checksum", wrongChecksum, false, { 100, 101 } },
        { "unfinished", unfinished(twoRecords + "\0"s), true, { 100, 101 } },
        { "unfinished between two records", unfinished(otherKind + twoRecords + "\1\7\0\0\0\1"s), true,
            { 100, 101, 7 } },
        { "unfinished in a block of zeros",
            unfinished("\x40\0\0\0\0\1\3\4\x8C\x41\0\0\x14\0\1\3\1\2\1\x64"s + std::string(23, '\0')), false,
            { 100, NAN, NAN, NAN, NAN } },
        { "the rest of an older ride after it",
            unfinished(twoRecords + activity + otherKind + "\1\7\0\0\0"s + undefined), true,
            { 100, 101, 7 } },
        { "a cut definition after the ride", unfinished(twoRecords + activity + "\x40\0\0\x14"s), true,
            { 100, 101, 7 } },
        { "records of an older ride after it", unfinished(twoRecords + activity + "\0\x66\1\7"s + undefined),
            false, { 100, 101, 7, 102, 7 } },
        { "a wrong byte in the ride", unfinished(twoRecords + activity), false, { 100, 101, 7 } },
        { "damage in a ride that begins with its activity", unfinished(activity + twoRecords + undefined),
            false, { 7, 100, 101 } },
        { "a byte of it that became another activity",
            unfinished(activity + twoRecords + "\1\7"s + undefined), false, { 7, 100, 101, 7 } },
        { "damage before its first record", unfinished(activity + undefined), false, { 7 } },
        { "cut off", good.substr(0, good.size() - 3), true, { 100 } },
        { "no size", noSize, true, { 100, 101 } },
        { "without its checksum's last byte", good.substr(0, good.size() - 1), true, { 100, 101 } },
        { "no definition", fitFileOfRecords("\1\x64"sv), false, {} },
        { "big-endian", fitFileOfRecords(bigEndian), true, { 258 } },
        { "an unknown type is skipped", fitFileOfRecords(unknownType), true, { NAN } },
        { "a new definition replaces", fitFileOfRecords(redefined), true, { 100, 101, 258 } },
        { "another file", "<?xml version=\"1.0\"?>", false, {} },
        { "nothing", "", false, {} },
    };
    for (const Case& test : cases) {
        const Decoded decoded = decode(test.file);
        EXPECT_EQ(decoded.isGood, test.isGood) << test.what;
        // NaN equals nothing, itself included, so the plain matcher would fail where NaN is
        // expected.
        EXPECT_THAT(decoded.values, testing::Pointwise(testing::NanSensitiveDoubleEq(), test.values))
            << test.what;
    }
    // The usual check value of this kind of CRC-16.
    EXPECT_EQ(fitChecksum("123456789"), 0xBB3D);

    EXPECT_TRUE(hasFitHeader(good));
    // Eleven bytes end one short of the mark ".FIT", which takes bytes 8 to 11.
    EXPECT_FALSE(hasFitHeader(good.substr(0, 11)));
}

// Nothing but the messages themselves tells a file that lacks bytes from one that ends too early.
TEST(FitCodec, MissesBytesThatAreGoneFromTheMiddle)
{
    // Each rest follows two good records. 0x10 is refused as a header, but in 0x90 the top bit
    // makes the same bit part of a time offset, here 16.
    const std::pair<std::string, bool> cases[] = {
        { "\0\x65"s, true }, { "\0"s, true }, { "\x90\x65"s, true }, // a compressed time uses all bits
        { "\x10\x65"s, false }, { "\x20\x65"s, false }, { "\x50\0\0\x14\0\1\3\1\2"s, false },
        { "\x40\1\0\x14\0\1\3\1\2"s, false }, // no device sets the reserved byte
        { "\x40\0\2\x14\0\1\3\1\2"s, false }, // there are two byte orders
        { "\1\x65"s, false }, { "\x41\0\0\x22\0\1\0\1\2\1\7\2\x65"s, false }, // after the message "activity"
    };
    for (const auto& [rest, isGood] : cases) {
        std::string file = fitFileOfRecords(twoRecords + rest);
        file.resize(file.size() - 2);
        // With 200 the header promises more bytes than there are, so the file must make sense up
        // to its end. With 0 it promises nothing, and each rest is accepted. The two records
        // before it are handed out either way.
        for (const int promised : { 200, 0 }) {
            file[4] = char(promised);
            const Decoded decoded = decode(file);
            EXPECT_EQ(decoded.isGood, isGood || !promised) << testing::PrintToString(rest);
            EXPECT_GE(decoded.values.size(), 2);
        }
    }
}

// A session may stand after the message "activity", and so may the rest of an older ride.
TEST(FitCodec, MessagesOfAnOlderRideAreNotRead)
{
    constexpr size_t header = 14, checksum = 2;
    FitEncoder ride;
    // The session at 5002 follows the activity and still belongs to the ride; the one at 3000 goes
    // back in time and must be left out.
    for (const auto& [message, second] :
        { std::pair(FitMessageNumber::record, 5000), std::pair(FitMessageNumber::activity, 5001),
            std::pair(FitMessageNumber::session, 5002), std::pair(FitMessageNumber::session, 3000) })
        ride.add(message, { { fitTimestamp, UInt32, double(second) } });
    const std::string whole = ride.finish();
    // Header and checksum come off because unfinished() puts new ones around the messages. The
    // added 0x3F is a last byte that begins no complete message.
    const std::string messages = whole.substr(header, whole.size() - header - checksum);
    const Decoded decoded = decode(unfinished(messages + "\x3F"));
    EXPECT_TRUE(decoded.isGood);
    EXPECT_EQ(decoded.times, (std::vector<uint32_t> { 5000, 5001, 5002 }));
}

// Bytes that are out of step may still look like messages.
TEST(FitCodec, ALeapIsNoPartOfARecording)
{
    struct Place {
        double second, metres;
    };
    constexpr double day = 86400, today = 1e9;
    // The limits are tried from both sides: a day exactly is no leap, a second more is one,
    // forwards or backwards; 999 m in a second pass, 1001 m do not. Distance may fall back to 0,
    // and a clock may jump from a very low time to a real one.
    const struct {
        const char* what;
        Place before, after;
        bool isLeap;
    } cases[] = {
        { "a ride", { today, 1000 }, { today + 1, 1010 }, false },
        { "a day without a step", { today, 1000 }, { today + day, 9999 }, false },
        { "more than a day later", { today, 1000 }, { today + day + 1, 1000 }, true },
        { "more than a day before", { today, 1000 }, { today - day - 1, 1000 }, true },
        { "a clock that is set", { 1000, 1000 }, { today, 1010 }, false },
        { "too far", { today, 1000 }, { today + 1, 2001 }, true },
        { "a sensor that wakes up", { today, 1000 }, { today + 1, 1999 }, false },
        { "the next sport of a triathlon", { today, 9000 }, { today + 1, 0 }, false },
    };
    for (const auto& [what, before, after, isLeap] : cases) {
        FitEncoder ride;
        for (const auto& [second, metres] : { before, after })
            ride.add(FitMessageNumber::record,
                { { fitTimestamp, UInt32, second }, { FitRecord::distance, UInt32, metres * 100 } });
        const std::string whole = ride.finish();
        // The checksum is intact here, so even a leap is taken as recorded.
        EXPECT_EQ(decode(whole).values.size(), 2) << what;
        std::string cut = whole.substr(0, whole.size() - 2);
        // Without its checksum the file has only its messages to vouch for it, and a leap makes it
        // bad.
        EXPECT_EQ(decode(cut).isGood, !isLeap) << what;
        std::fill_n(cut.begin() + 4, 4, '\0');
        const Decoded unsized = decode(cut);
        EXPECT_TRUE(unsized.isGood) << what;
        // Without a size as well, the leap is taken for the end of the recording: the file is
        // good, but the message after the leap is dropped.
        EXPECT_EQ(unsized.values.size(), isLeap ? 1 : 2) << what;
    }
}

// A compressed header carries the low five bits of the time. The full time ends in 30, so offset
// 31 is one second later. Offset 2 is lower than 31 and so belongs to the next round of 32
// seconds: 0x10000020 + 2. The same offset again adds nothing, not another 32 seconds.
TEST(FitCodec, CompressedTimesCountFromTheLastOne)
{
    // Slot 1 has a time of its own, slot 0 none.
    const std::string records = std::string(definition) + "\x41\0\0\x14\0\1\xFD\4\x86"s
        + "\1\x1E\0\0\x10"s // 0x1000001E
        + "\x9F\x64"s // offset 31
        + "\x82\x65"s // offset 2: the next round
        + "\x82\x66"s;
    const Decoded decoded = decode(fitFileOfRecords(records));
    EXPECT_EQ(decoded.times, (std::vector<uint32_t> { 0x1000001E, 0x1000001F, 0x10000022, 0x10000022 }));
}

TEST(FitCodec, DeveloperFieldsAreReadAsTheirAppDescribesThem)
{
    FitEncoder file;
    // Writes the message that tells the type, scale and name of a developer field. It has to come
    // before the record that uses the number.
    const auto describe = [&](double number, FitType type, double scale, std::string_view name) {
        file.add(FitMessageNumber::fieldDescription,
            { { FitDescription::developerDataIndex, UInt8, 0 },
                { FitDescription::fieldNumber, UInt8, number },
                { FitDescription::baseType, UInt8, double(type) }, { FitDescription::scale, UInt8, scale },
                { FitDescription::fieldName, name } });
    };
    describe(1, UInt16, 10, "Stiffness");
    // 0xFF is the invalid value of a UInt8, so this field has no scale.
    describe(2, Text, 0xFF, "Mood");
    FitStoredField mood(2, "good");
    const FitStoredField unknown(3, UInt32, 7);
    // The field without a description stands first, so the other two are found only if its four
    // bytes are stepped over.
    file.add(FitMessageNumber::record, { { FitRecord::power, UInt16, 250 } },
        { unknown, { 1, UInt16, 143 }, mood });

    const std::string bytes = file.finish();
    FitDecoder decoder(bytes);
    std::vector<FitField> fields;
    ASSERT_TRUE(decoder.decode([&](const FitMessage& message) {
        if (message.definition->message == FitMessageNumber::record) {
            fields = message.definition->developerFields;
            EXPECT_FALSE(fields[0].description);
            EXPECT_EQ(fields[1].description->name, "Stiffness");
            // The stored 143 divided by the described scale of 10.
            EXPECT_EQ(message.value(fields[1]), 14.3);
            EXPECT_EQ(message.text(fields[2]), "good");
        }
        return true;
    }));
    // Also proves that the record was seen at all; otherwise the checks inside the callback would
    // have been passed over in silence.
    EXPECT_EQ(fields.size(), 3);
}
