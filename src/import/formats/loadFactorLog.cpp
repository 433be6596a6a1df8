/*
 * Reads a binary log: a header with the start, then records of a fixed size that hold one second
 * of samples each. Records are collected up to the first that is cut short or fails its checksum.
 * The table of rates tells where the numbers of a channel lie in a record, and drives the loop
 * that builds one frame for each rate: 1, 10 and 200 samples per second. The times of all frames
 * count from the same first record, so they fit together in the document.
 */
#include "core/encoding/PKReader.h"
#include "import/formats/ByteCursor.h"
#include "import/formats/dateSniffers.h"
#include "import/formats/fillWorkout.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>
#include <array>

namespace {

constexpr size_t headerSize = 32;
constexpr size_t recordSize = 2209;
constexpr uint32_t fileMagic = 0x3166621C;

// The table of a 16-bit CRC, high bit first, with the polynomial 0x1021. An entry is what remains
// once the eight bits of its byte are shifted out: for byte 1, seven shifts give 0x8000, and the
// eighth leaves 0x1021.
constexpr std::array<uint16_t, 256> checksumTable = [] {
    std::array<uint16_t, 256> table {};
    for (unsigned byte = 0; byte < table.size(); ++byte) {
        auto remainder = uint16_t(byte << 8);
        for (int bit = 0; bit < 8; ++bit)
            remainder = uint16_t(remainder & 0x8000 ? remainder << 1 ^ 0x1021 : remainder << 1);
        table[byte] = remainder;
    }
    return table;
}();

// Both header and records end in the checksum of what follows their first four bytes.
bool hasValidChecksum(std::string_view block)
{
    // The 6 are the four bytes in front and the two of the checksum itself. A block must be at
    // least that long; the callers pass a full header or record.
    uint16_t checksum = 0;
    for (const char byte : block.substr(4, block.size() - 6))
        checksum = uint16_t(checksum << 8 ^ checksumTable[uint8_t(checksum >> 8 ^ uint8_t(byte))]);
    return checksum == numberFromBytes<uint16_t>(block.data() + block.size() - 2);
}

bool readStart(std::string_view header, PKDateTime& start)
{
    // Where char is signed, a byte above 127 would turn negative without the cast.
    const auto byte = [&](size_t offset) { return uint8_t(header[offset]); };
    return start.setDateTime(
        numberFromBytes<uint16_t>(header.data() + 10), byte(9), byte(8), byte(5), byte(6), byte(7));
}

// Where a record holds the numbers of a channel, one after the other. What is stored is (number - zero) x
// factor.
struct Field {
    std::string_view channel;
    size_t offset;
    size_t width;
    double zero;
    double factor;
};

// The channels that the logger samples equally often.
struct Rate {
    size_t perSecond;
    std::vector<Field> fields;
};

// A channel takes perSecond x width bytes of the record: the left torque fills 200 x 2 = 400 from
// offset 8, and the right one begins at 408. An elevation stored as 32868 becomes (32868 - 32768)
// x 1 = 100.
const Rate rates[] = {
    { 1,
        { { Channel::power, 2198, 2, 0, 1 }, { Channel::balance, 2200, 1, 0, 0.01 },
            { Channel::heartrate, 2201, 1, 0, 1 }, { Channel::elevation, 2196, 2, 32768, 1 } } },
    { 10,
        { { Channel::cadence, 2008, 2, 0, 1 }, { Channel::speed, 2028, 2, 0, 0.1 },
            { Channel::latitude, 2108, 4, 2147483648, 1e-7 },
            { Channel::longitude, 2148, 4, 2147483648, -1e-7 } } },
    { 200,
        { { Channel::torqueleft, 8, 2, 32768, 1 }, { Channel::torqueright, 408, 2, 32768, 1 },
            { Channel::forceleft, 808, 2, 32768, 1 }, { Channel::forceright, 1208, 2, 32768, 1 },
            { Channel::crankposition, 1608, 2, 0, 1 } } },
};

double numberAt(const char* bytes, size_t width)
{
    return width == 1 ? uint8_t(*bytes)
        : width == 2  ? numberFromBytes<uint16_t>(bytes)
                      : numberFromBytes<uint32_t>(bytes);
}

void addChannel(PKDataFrame& frame, std::string_view channel, const std::vector<double>& values)
{
    const auto count = uint32_t(values.size());
    frame.createVector(channel, count, count)->setValues(values);
}

std::vector<double> distancesOf(const std::vector<const char*>& records)
{
    constexpr double kilometresPerCentimetre = 0.00001;
    std::vector<double> distances(records.size());
    uint32_t centimetres = 0; // the record holds the low half of their number
    double base = 0;
    for (size_t i = 0; i < records.size(); ++i) {
        // A low half smaller than the one before has wrapped. After 65530, a 20 means 65536 + 20 =
        // 65556, which is 26 cm further. This holds while she covers less than 65536 cm between
        // two records.
        const auto low = numberFromBytes<uint16_t>(records[i] + 2192);
        if (low < (centimetres & 0xFFFF))
            centimetres += 0x10000;
        centimetres = (centimetres & 0xFFFF0000) | low;
        if (!i)
            base = centimetres * kilometresPerCentimetre;
        distances[i] = centimetres * kilometresPerCentimetre - base;
    }
    return distances;
}

} // namespace

bool PKWorkoutDocument::loadFactorLog(PKReader& reader, std::string& error)
{
    std::string bytes;
    reader.readAll(bytes);
    setOriginalFile("log", bytes);
    setSportType(Sport::roadBike);
    setDeviceMakeAndModel("Factor", "Logger");
    addDevice("Factor Logger");
    const std::string_view header = std::string_view(bytes).substr(0, headerSize);
    if (header.size() < headerSize || numberFromBytes<uint32_t>(header.data()) != fileMagic) {
        error = "Contents of file not recognized.";
        return false;
    }
    // A header with a wrong checksum leaves the workout without a start, but its records are still
    // read. When the checksum is right and the date is not accepted, the loop below reads none.
    bool isDated = true;
    if (hasValidChecksum(header)) {
        PKDateTime start;
        isDated = readStart(header, start);
        if (isDated)
            setStartDateTime(start);
    }
    std::vector<const char*> records;
    for (size_t position = headerSize; isDated && position + recordSize <= bytes.size();
         position += recordSize) {
        const std::string_view record = std::string_view(bytes).substr(position, recordSize);
        if (!hasValidChecksum(record))
            break;
        // These point into bytes, which must stay unchanged until the last frame is filled.
        records.push_back(record.data());
    }

    // The first record ends the first second.
    std::vector<double> seconds(records.size());
    // Stamps are unsigned milliseconds. The first is made a double before the subtraction, so that
    // an earlier stamp gives a negative difference and not a huge one. Stamps of 5000 and 6000
    // become 1 and 2 s.
    for (size_t i = 0; i < records.size(); ++i)
        seconds[i]
            = (double(numberFromBytes<uint32_t>(records[i] + 4)) - numberFromBytes<uint32_t>(records[0] + 4))
                * 0.001
            + 1;
    for (const Rate& rate : rates) {
        auto frame = std::make_unique<PKDataFrame>();
        std::vector<double> values(records.size() * rate.perSecond);
        // At 10 per second, value 13 is sample 3 of record 1: with records a second apart, its
        // time is 2 + 3 / 10 = 2.3 s. The fields below find their bytes by the same division.
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = seconds[i / rate.perSecond] + double(i % rate.perSecond) / double(rate.perSecond);
        addChannel(*frame, Channel::elapsedtime, values);
        if (rate.perSecond == 1)
            addChannel(*frame, Channel::elapseddistance, distancesOf(records));
        for (const Field& field : rate.fields) {
            for (size_t i = 0; i < values.size(); ++i) {
                const char* number
                    = records[i / rate.perSecond] + field.offset + i % rate.perSecond * field.width;
                values[i] = (numberAt(number, field.width) - field.zero) * field.factor;
            }
            addChannel(*frame, field.channel, values);
        }
        addRecording(*this, std::move(frame));
    }
    return true;
}

bool factorLogWorkoutDateTime(PKReader& reader, PKDateTime& start)
{
    // Needs no more than the header; a file shorter than that has no date.
    char header[headerSize];
    return reader.readBytes(header, headerSize) == headerSize && readStart({ header, headerSize }, start);
}
