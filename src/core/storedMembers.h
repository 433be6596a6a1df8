#pragma once

#include "core/numbers.h"
#include "core/PKPanelConfig.h"
#include "core/textLists.h"

// Tables of the plain members of a struct and their field numbers. One table serves for writing and for
// reading, so the two cannot part.
template <class Object, class Value> struct StoredMember {
    uint32_t field;
    Value Object::*member;
};

inline void encodeMember(PKEncoder& encoder, uint32_t field, const std::string& text)
{
    if (!text.empty())
        encoder.encodeString(field, text);
}
inline void encodeMember(PKEncoder& encoder, uint32_t field, double value)
{
    if (!isMissingValue(value))
        encoder.encodeDouble(field, value);
}
inline void encodeMember(PKEncoder& encoder, uint32_t field, int value)
{
    encoder.encodeInt(field, value);
}
inline void encodeMember(PKEncoder& encoder, uint32_t field, const PKTagSet& texts)
{
    encodeTexts(encoder, field, texts);
}

inline void decodeMember(const PKDecoder& field, std::string& text)
{
    text = field.valueSpan();
}
inline void decodeMember(const PKDecoder& field, double& value)
{
    value = field.doubleValue();
}
inline void decodeMember(const PKDecoder& field, int& value)
{
    value = field.intValue();
}
inline void decodeMember(const PKDecoder& field, PKTagSet& texts)
{
    texts = decodeTexts<PKTagSet>(field.valueSpan());
}

// The numbers in the table count from the first one, for structs that stand in several places.
template <class Object, class Value, size_t count>
void encodeAll(PKEncoder& encoder, const Object& object, const StoredMember<Object, Value> (&members)[count],
    uint32_t first = 0)
{
    for (const auto& [field, member] : members)
        encodeMember(encoder, first + field, object.*member);
}

// Whether the field was one of these.
template <class Object, class Value, size_t count>
bool decodeOne(const PKDecoder& record, Object& object, const StoredMember<Object, Value> (&members)[count],
    uint32_t first = 0)
{
    for (const auto& [field, member] : members)
        if (first + field == record.fieldNumber()) {
            decodeMember(record, object.*member);
            return true;
        }
    return false;
}

// Calls take(bytes) for each record of a list.
template <class Take> void forEachRecord(std::string_view bytes, Take take)
{
    PKDecoder list(bytes);
    while (list.readNext())
        if (list.fieldNumber() == Field::value)
            take(list.valueSpan());
}
