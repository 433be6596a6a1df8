#pragma once

#include "core/encoding/PKEncoder.h"
#include "core/encoding/PKReader.h"

// Reads the fields of one record, one at a time. Damaged data ends the record; it never reads past the bytes
// that are there. A nested decoder works on its parent's current value: finish it before the parent goes on.
class PKDecoder {
public:
    explicit PKDecoder(PKReader&); // borrowed, for the top level of a file
    explicit PKDecoder(std::string_view payload); // borrowed as well

    bool readNext();
    // The record ended inside a field: whatever followed is lost.
    bool isDamaged() const { return _damaged; }
    uint32_t fieldNumber() const { return _field; }
    WireType wireType() const { return _type; }

    uint32_t unsignedValue() const { return _integer; }
    int32_t intValue() const { return int32_t(_integer); }
    bool boolValue() const { return _integer != 0; }
    double doubleValue() const; // what is not finite reads as missing
    std::string_view valueSpan() const { return _value; }
    std::string stringValue() const { return std::string(_value); }

    // Values without keys, for packed arrays; false at the end of the data.
    bool readVarint(uint32_t& value);
    bool readZigzag(int32_t& value);
    bool readRawDouble(double& value);
    bool readLengthDelimited(); // then call valueSpan

private:
    bool take(void* out, uint32_t count);
    bool readField();

    PKReader* _reader = nullptr; // null: _payload is walked directly, without a copy
    std::string_view _payload;
    std::string _buffer;
    std::string_view _value;
    uint32_t _field = 0;
    uint32_t _integer = 0;
    double _double = 0;
    WireType _type = WireType::Unsigned;
    bool _damaged = false;
};
