/*
 * Builds the bytes of two kinds of logger file in memory, so that tests can choose the markers,
 * blocks and distances. Values go in through put, with the width and byte order of the type
 * passed. srmFile appends from the header to the records, while factorFile fills zeroed blocks at
 * fixed offsets and has seal write the checksum of each block last.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The binary files of two loggers, as small as they can be.

template <class Number> void put(std::string& bytes, Number number)
{
    bytes.append(reinterpret_cast<const char*>(&number), sizeof(number));
}

// Overwrites in place, so offset plus size must lie within the bytes; the length then stays the
// same.
template <class Number> void put(std::string& bytes, size_t offset, Number number)
{
    bytes.replace(offset, sizeof(number), reinterpret_cast<const char*>(&number), sizeof(number));
}

struct SrmMarker {
    std::string name;
    uint16_t first;
    uint16_t last;
};
struct SrmBlock {
    uint32_t hundredths; // of the day
    uint16_t records;
};

// 250 W, 90 rpm, 140 bpm, 36 km/h, 500 m, -5 degrees, once a second.
inline std::string srmFile(
    const std::vector<SrmMarker>& markers, const std::vector<SrmBlock>& blocks, std::string comment = {})
{
    std::string bytes = "SRM7";
    put<uint16_t>(bytes, 7670 + 43494); // 2020-01-31
    bytes.append(2, '\0').append("\1\1", 2);
    put<uint16_t>(bytes, uint16_t(blocks.size()));
    put<uint16_t>(bytes, uint16_t(markers.size()));
    bytes += '\0';
    // The length is taken before the comment is padded to 70 bytes with zeros.
    bytes += char(comment.size());
    comment.resize(70);
    bytes += comment;
    const auto marker = [&](std::string name, uint16_t first, uint16_t last) {
        name.resize(256);
        bytes += name;
        put(bytes, first);
        put(bytes, last);
        bytes.append(10, '\0');
    };
    // This unnamed marker comes on top of the count written above, which covers only the markers
    // passed in.
    marker("", 1, 1);
    for (const SrmMarker& one : markers)
        marker(one.name, one.first, one.last);
    uint16_t records = 0;
    for (const SrmBlock& block : blocks) {
        put(bytes, block.hundredths);
        put(bytes, block.records);
        records += block.records;
    }
    bytes.append(4, '\0');
    put(bytes, records);
    bytes += '\0';
    for (int record = 0; record < records; ++record) {
        put<uint16_t>(bytes, 250);
        bytes += char(90);
        bytes += char(140);
        // Speed counts millimetres per second, so 10000 is 36 km/h; the temperature below counts
        // tenths of a degree.
        put<uint32_t>(bytes, 10000);
        put<int32_t>(bytes, 500);
        put<int16_t>(bytes, -50);
    }
    return bytes;
}

// A CRC-16 with the polynomial 0x1021, starting from 0 and taking the high bit first. It covers
// the bytes from the fifth up to the last two, which receive the result. A single byte 01 gives
// 0x1021. A covered byte that is changed after this call no longer fits the checksum.
inline void seal(std::string& block)
{
    uint16_t checksum = 0;
    for (size_t i = 4; i < block.size() - 2; ++i) {
        checksum ^= uint16_t(uint8_t(block[i]) << 8);
        for (int bit = 0; bit < 8; ++bit)
            checksum = uint16_t(checksum & 0x8000 ? checksum << 1 ^ 0x1021 : checksum << 1);
    }
    put(block, block.size() - 2, checksum);
}

inline constexpr size_t factorHeaderSize = 32;
inline constexpr size_t factorRecordSize = 2209;

inline std::string factorFile(const std::vector<uint16_t>& distances)
{
    std::string header("\x1C\x62\x66\x31", 4);
    header.resize(factorHeaderSize);
    header.replace(5, 5, "\x0A\x1E\x05\x1B\x04"); // 10:30:05, 27 April
    put<uint16_t>(header, 10, 2018);
    seal(header);
    uint32_t time = 5000;
    for (const uint16_t distance : distances) {
        std::string record(factorRecordSize, '\0');
        put<uint32_t>(record, 4, time);
        for (size_t i = 0; i < 10; ++i) {
            put<uint32_t>(record, 2108 + 4 * i, 2147483648u + 474000000);
            put<uint32_t>(record, 2148 + 4 * i, 2147483648u + 85000000);
        }
        put<uint16_t>(record, 2192, distance);
        put<uint16_t>(record, 2196, 33268);
        put<uint16_t>(record, 2198, 200);
        record[2200] = 52;
        seal(record);
        header += record;
        time += 1000;
    }
    return header;
}
