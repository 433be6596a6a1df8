#include "import/older/PKLegacyArchiveReader.h"

#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "core/text/text.h"

#include <cstdlib>

namespace {

constexpr uint16_t longerFormFollows = 0xFFFF;

std::string restOf(PKReader& source)
{
    std::string bytes;
    source.readAll(bytes);
    return bytes;
}

} // namespace

PKLegacyArchiveReader::PKLegacyArchiveReader(PKReader& source)
    : _ownBytes(restOf(source))
    , _cursor(_ownBytes)
{
}

PKLegacyArchiveReader::PKLegacyArchiveReader(std::string_view bytes)
    : _cursor(bytes)
{
}

void PKLegacyArchiveReader::fail(std::string_view reason)
{
    if (!hasFailed())
        _error = reason;
    _cursor.skip(_cursor.remaining());
}

bool PKLegacyArchiveReader::finish(std::string& error) const
{
    if (hasFailed())
        error = _error;
    return !hasFailed();
}

std::string_view PKLegacyArchiveReader::readBytes(size_t count)
{
    _spareBits = 0;
    _spareBitCount = 0;
    const std::string_view bytes = _cursor.readBytes(count);
    if (_cursor.hasFailed())
        fail(cutShort);
    return bytes;
}

bool PKLegacyArchiveReader::matchMagic(std::string_view expected)
{
    if (readBytes(expected.size()) != expected)
        fail("This is no file of ZEQ3 or ZEQ+.");
    return !hasFailed();
}

uint32_t PKLegacyArchiveReader::readVersion(uint32_t newest)
{
    const uint32_t version = readUInt32();
    if (version <= newest)
        return version;
    fail(formatString("The file's version is too new (%u, where %u is the newest known).", version, newest));
    return 0;
}

uint32_t PKLegacyArchiveReader::readCount()
{
    const uint16_t count = readUInt16();
    return count == longerFormFollows ? readUInt32() : count;
}

uint32_t PKLegacyArchiveReader::readInt32Count()
{
    const int32_t count = readInt32();
    if (count >= 0)
        return uint32_t(count);
    fail();
    return 0;
}

std::string_view PKLegacyArchiveReader::readStringBytes()
{
    constexpr uint8_t wordFollows = 0xFF;
    constexpr uint16_t wideCharacters = 0xFFFE;
    if (const auto length = readNumber<uint8_t>(); length != wordFollows)
        return readBytes(length);
    const uint16_t length = readUInt16();
    if (length == wideCharacters)
        fail();
    return readBytes(length == longerFormFollows ? readUInt32() : length);
}

std::string PKLegacyArchiveReader::readString()
{
    const std::string_view bytes = readStringBytes();
    return PKApp::current()->textFromLegacyBytes(bytes.substr(0, bytes.find('\0')));
}

std::string PKLegacyArchiveReader::readTrimmedString()
{
    std::string text = readString();
    trimText(text);
    return text;
}

std::string_view PKLegacyArchiveReader::readClassTag()
{
    constexpr uint16_t newClass = 0xFFFF;
    constexpr uint16_t longTagFollows = 0x7FFF;
    constexpr uint32_t classBit = 0x80000000; // without it a tag stands for an object, which no file has
    const uint16_t word = readUInt16();
    if (word == newClass) {
        readUInt16(); // its schema
        const std::string_view name = readBytes(readUInt16());
        _classNames[_objectCounter + 1] = name;
        _objectCounter += 2;
        return name;
    }
    const uint32_t tag = word == longTagFollows ? readUInt32() : (word & 0x8000u) << 16 | (word & 0x7FFFu);
    const auto known = _classNames.find(tag & ~classBit);
    if (!(tag & classBit) || known == _classNames.end()) {
        fail();
        return {};
    }
    ++_objectCounter;
    return known->second;
}

PKTime PKLegacyArchiveReader::readTime()
{
    const uint32_t hundredths = readUInt32();
    return PKTime(hundredths * 10);
}

PKDate PKLegacyArchiveReader::readDate()
{
    PKDate date;
    if (!date.setDayNumber(readUInt32()))
        fail("The file is damaged: it holds an impossible date.");
    return date;
}

uint64_t PKLegacyArchiveReader::takeBits(unsigned count)
{
    uint64_t bits = _spareBits;
    unsigned available = _spareBitCount;
    if (available < count)
        for (const char byte : readBytes((count - available + 7) / 8)) {
            bits |= uint64_t(uint8_t(byte)) << available;
            available += 8;
        }
    if (hasFailed())
        return 0;
    _spareBits = bits >> count;
    _spareBitCount = available - count;
    return bits & ((uint64_t(1) << count) - 1);
}

int64_t PKLegacyArchiveReader::readBits(int width)
{
    constexpr unsigned half = 32;
    const auto count = unsigned(std::abs(width));
    uint64_t bits = takeBits(std::min(count, half));
    if (count > half)
        bits |= takeBits(count - half) << half;
    if (width >= 0)
        return int64_t(bits);
    const unsigned above = 2 * half - count;
    return int64_t(bits << above) >> above;
}
