/*
 * Collects a record as its own bytes plus a list of child encoders, and writes the tree in one go
 * at the end. Values are appended at once, but a child's key and length are worked out only in
 * writeTo, when its content is complete. Children may therefore be filled in any order until then.
 * PKDecoder reads the result back.
 */
#include "core/encoding/PKEncoder.h"

#include "core/encoding/PKWriter.h"

#include <bit>

static_assert(std::endian::native == std::endian::little, "Doubles are stored in the order of the memory.");

namespace {

// Seven bits a byte, the lowest first; the high bit says that more follow.
void appendVarint(std::string& bytes, uint32_t value)
{
    // 300 becomes AC 02: its low seven bits with the high bit set, then the remaining 2.
    for (; value > 0x7F; value >>= 7)
        bytes += char(value | 0x80);
    bytes += char(value);
}

constexpr uint32_t varintSize(uint32_t value)
{
    // The bit width divided by seven, rounded up: 127 takes one byte, 128 two. The "| 1" gives
    // zero its one byte. This must agree with appendVarint, or the stored lengths are wrong.
    return (uint32_t(std::bit_width(value | 1)) + 6) / 7;
}

constexpr uint32_t keyOf(uint32_t field, WireType type)
{
    return field << 3 | uint32_t(type);
}

// Small magnitudes of either sign give small numbers.
constexpr uint32_t zigzag(int32_t value)
{
    // The right shift gives all zeros or all ones: 3 becomes 6, and -3 becomes 5.
    return uint32_t(value) << 1 ^ uint32_t(value >> 31);
}

} // namespace

void PKEncoder::encodeVarint(uint32_t field, uint32_t value)
{
    appendVarint(_bytes, keyOf(field, WireType::Unsigned));
    appendVarint(_bytes, value);
}

void PKEncoder::encodeInt(uint32_t field, int32_t value)
{
    appendVarint(_bytes, keyOf(field, WireType::Signed));
    appendVarint(_bytes, zigzag(value));
}

void PKEncoder::encodeBool(uint32_t field, bool value)
{
    // Goes out as a signed number, so true is stored as 2 and decoded to 1.
    encodeInt(field, value);
}

void PKEncoder::encodeDouble(uint32_t field, double value)
{
    appendVarint(_bytes, keyOf(field, WireType::Double));
    writeRawDouble(value);
}

void PKEncoder::encodeString(uint32_t field, std::string_view text)
{
    appendVarint(_bytes, keyOf(field, WireType::Text));
    writeText(text);
}

PKEncoder& PKEncoder::addObject(uint32_t field)
{
    // Held by pointer, so references given out earlier stay good when the list grows.
    return *_children.emplace_back(std::make_unique<PKEncoder>(field, WireType::Record));
}

PKEncoder& PKEncoder::addPackedArray(uint32_t field)
{
    return *_children.emplace_back(std::make_unique<PKEncoder>(field, WireType::PackedArray));
}

void PKEncoder::writeVarint(uint32_t value)
{
    appendVarint(_bytes, value);
}

void PKEncoder::writeZigzag(int32_t value)
{
    appendVarint(_bytes, zigzag(value));
}

void PKEncoder::writeRawDouble(double value)
{
    writeRawBytes(&value, sizeof value);
}

void PKEncoder::writeRawBytes(const void* bytes, size_t count)
{
    _bytes.append(static_cast<const char*>(bytes), count);
}

void PKEncoder::writeText(std::string_view text)
{
    appendVarint(_bytes, uint32_t(text.size()));
    _bytes += text;
}

uint32_t PKEncoder::payloadSize() const
{
    uint32_t size = uint32_t(_bytes.size());
    for (const auto& child : _children) {
        const uint32_t childSize = child->payloadSize();
        // Counts key, length and payload just as writeTo puts them out. A change to one needs the
        // same change to the other.
        size += varintSize(keyOf(child->_field, child->_type)) + varintSize(childSize) + childSize;
    }
    return size;
}

bool PKEncoder::writePayloadTo(PKWriter& writer) const
{
    if (!writer.writeString(_bytes))
        return false;
    for (const auto& child : _children)
        if (!child->writeTo(writer))
            return false;
    return true;
}

uint32_t PKEncoder::writeTo(PKWriter& writer) const
{
    // The length stands before the payload, so it must be known first. Every level counts its
    // subtree anew, which makes deep nesting cost more.
    const uint32_t size = payloadSize();
    std::string head;
    appendVarint(head, keyOf(_field, _type));
    appendVarint(head, size);
    // The head has at least two bytes, so even an empty record does not return the 0 of a failure.
    return writer.writeString(head) && writePayloadTo(writer) ? uint32_t(head.size()) + size : 0;
}

std::string PKEncoder::payload() const
{
    // Leaves out this record's own key and length, as the decoder for a payload expects to start
    // at the first field.
    PKMemoryWriter writer;
    (void)writePayloadTo(writer); // memory takes everything
    return writer.takeBytes();
}
