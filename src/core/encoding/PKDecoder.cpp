/*
 * Walks the fields of one record, taken from a reader or straight from bytes in memory. readNext
 * reads a key, then the value that its wire type calls for, and the accessors return what that
 * call left behind. The same primitives read packed arrays, where values follow each other without
 * keys.
 */
#include "core/encoding/PKDecoder.h"

#include "core/text/numbers.h"

#include <cstring>

PKDecoder::PKDecoder(PKReader& reader)
    : _reader(&reader)
{
}

PKDecoder::PKDecoder(std::string_view payload)
    : _payload(payload)
{
}

bool PKDecoder::take(void* out, uint32_t count)
{
    if (_reader)
        return _reader->readBytes(out, count) == count;
    if (_payload.size() < count)
        return false;
    std::memcpy(out, _payload.data(), count);
    _payload.remove_prefix(count);
    return true;
}

bool PKDecoder::readVarint(uint32_t& value)
{
    value = 0;
    // The shifts run 0, 7, 14, 21, 28. The bytes AC 02 give 0x2C + (2 << 7) = 300.
    for (unsigned shift = 0; shift < 35; shift += 7) {
        uint8_t byte;
        if (!take(&byte, 1))
            return false;
        value |= uint32_t(byte & 0x7F) << shift;
        if (!(byte & 0x80))
            return true;
    }
    return false; // no number is longer than five bytes
}

bool PKDecoder::readZigzag(int32_t& value)
{
    uint32_t bits;
    if (!readVarint(bits))
        return false;
    // The lowest bit is the sign: 0, 1, 2, 3 read as 0, -1, 1, -2.
    value = int32_t(bits >> 1 ^ (0 - (bits & 1)));
    return true;
}

bool PKDecoder::readRawDouble(double& value)
{
    return take(&value, sizeof value);
}

bool PKDecoder::readLengthDelimited()
{
    _value = {};
    uint32_t length;
    if (!readVarint(length))
        return false;
    if (!_reader) {
        if (length > _payload.size())
            return false;
        _value = _payload.substr(0, length);
        _payload.remove_prefix(length);
        return true;
    }
    // A damaged length must not make anybody reserve gigabytes.
    if (length > _reader->remaining())
        return false;
    _buffer.resize(length);
    if (!take(_buffer.data(), length))
        return false;
    // This view lies in _buffer, which the next such value from the reader overwrites. Copy what
    // must last longer.
    _value = _buffer;
    return true;
}

bool PKDecoder::readNext()
{
    // Data that ends between two fields is the regular end and leaves _damaged alone.
    if (!(_reader ? _reader->remaining() : _payload.size()))
        return false;
    _damaged = !readField();
    return !_damaged;
}

bool PKDecoder::readField()
{
    // A field of another type than its reader expects must read as nothing, not as its predecessor.
    _value = {};
    _integer = 0;
    _double = 0;
    uint32_t key;
    if (!readVarint(key))
        return false;
    // The low three bits are the type: a key of 27 is field 3 with type 3, a text.
    _field = key >> 3;
    _type = WireType(key & 7);
    switch (_type) {
    case WireType::Unsigned:
        return readVarint(_integer);
    case WireType::Signed: {
        int32_t value = 0;
        const bool complete = readZigzag(value);
        // Kept as the same 32 bits, which intValue turns back into the signed number.
        _integer = uint32_t(value);
        return complete;
    }
    case WireType::Double:
        return readRawDouble(_double);
    default: // types of later versions carry their length, too
        return readLengthDelimited();
    }
}

double PKDecoder::doubleValue() const
{
    return finiteOrMissing(_double);
}
