#pragma once

#include "core/objects/PKObject.h"

#include <cstdint>
#include <vector>

class PKWriter;

enum class WireType : uint8_t { Unsigned = 0, Signed = 1, Double = 2, Text = 3, Record = 4, PackedArray = 5 };

// One record of the tagged encoding that every document file uses. Its own fields always stand before its
// child records, in whatever order the code writes them.
class PKEncoder {
public:
    explicit PKEncoder(uint32_t field, WireType type = WireType::Record)
        : _field(field)
        , _type(type)
    {
    }

    void encodeVarint(uint32_t field, uint32_t value);
    void encodeInt(uint32_t field, int32_t value);
    void encodeBool(uint32_t field, bool value);
    void encodeDouble(uint32_t field, double value);
    void encodeString(uint32_t field, std::string_view text);

    // The parent owns the child; the reference is good while the parent lives.
    PKEncoder& addObject(uint32_t field);
    PKEncoder& addPackedArray(uint32_t field);

    // Values without keys, for packed arrays.
    void writeVarint(uint32_t value);
    void writeZigzag(int32_t value);
    void writeRawDouble(double value);
    void writeRawBytes(const void* bytes, size_t count);
    void writeText(std::string_view text);

    uint32_t payloadSize() const;
    // The number of bytes written, 0 when a write failed.
    [[nodiscard]] uint32_t writeTo(PKWriter&) const;
    // The payload alone, as decode takes it.
    std::string payload() const;

private:
    bool writePayloadTo(PKWriter&) const;

    uint32_t _field;
    WireType _type;
    std::string _bytes;
    std::vector<std::unique_ptr<PKEncoder>> _children;
};
