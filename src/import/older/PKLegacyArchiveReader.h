#pragma once

#include "core/time/PKDateTime.h"
#include "import/formats/ByteCursor.h"

#include <map>
#include <string>

class PKReader;

// The stream in which the older product wrote all its files: values in a fixed order, without tags or lengths
// of records, so that unwanted ones must be read, too. The first failure stays, and all after it reads as
// zero or empty: a reader follows its whole layout and asks once, with finish.
class PKLegacyArchiveReader {
public:
    explicit PKLegacyArchiveReader(PKReader&); // takes all that is left of it
    explicit PKLegacyArchiveReader(std::string_view bytes); // borrowed
    PKLegacyArchiveReader(const PKLegacyArchiveReader&) = delete;
    PKLegacyArchiveReader& operator=(const PKLegacyArchiveReader&) = delete;

    bool hasFailed() const { return !_error.empty(); }
    void fail(std::string_view reason = "The file is damaged.");
    [[nodiscard]] bool finish(std::string& error) const; // false with the reason

    bool matchMagic(std::string_view expected);
    std::string_view readBytes(size_t count);
    uint16_t readUInt16() { return readNumber<uint16_t>(); }
    int32_t readInt32() { return readNumber<int32_t>(); }
    uint32_t readUInt32() { return readNumber<uint32_t>(); }
    double readDouble() { return readNumber<double>(); }
    uint32_t readVersion(uint32_t newest);
    uint32_t readCount(); // a word, or FFFF and four bytes
    uint32_t readInt32Count(); // fails when negative
    std::string readString();
    std::string readTrimmedString();
    std::string_view readClassTag();
    PKTime readTime();
    PKDate readDate();
    // Reads up to 64 bits, the lowest first. A negative width is that of a signed field. Fields share bytes
    // until something else is read.
    int64_t readBits(int width);

    void skipBytes(size_t count) { readBytes(count); }
    void skipInts(size_t count) { skipBytes(count * sizeof(int32_t)); }
    void skipDoubles(size_t count) { skipBytes(count * sizeof(double)); }
    void skipString() { readStringBytes(); }

    // Reads so many entries. Fails when fewer bytes are left, as no entry is shorter than one.
    template <class ReadEntry> void repeat(uint32_t count, ReadEntry readEntry)
    {
        if (count > _cursor.remaining())
            fail(cutShort);
        for (uint32_t entry = 0; entry < count && !hasFailed(); ++entry)
            readEntry();
    }

private:
    static constexpr std::string_view cutShort = "The file is cut short.";

    template <class Number> Number readNumber()
    {
        const std::string_view bytes = readBytes(sizeof(Number));
        return bytes.empty() ? Number() : numberFromBytes<Number>(bytes.data());
    }
    std::string_view readStringBytes();
    uint64_t takeBits(unsigned count); // up to 32

    std::string _ownBytes;
    ByteCursor _cursor;
    std::string _error;
    uint64_t _spareBits = 0; // what the last field left of its last byte
    unsigned _spareBitCount = 0;
    uint32_t _objectCounter = 0; // classes and objects are numbered together
    std::map<uint32_t, std::string_view> _classNames;
};
