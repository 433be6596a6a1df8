#pragma once

#include "core/documents/PKPanelConfig.h"
#include "core/text/numbers.h"
#include "core/text/textLists.h"
#include "core/time/PKDateTime.h"

#include <map>

using PKNumbersByName = std::map<std::string, double, std::less<>>;

// Tables of a struct's plain members and their field numbers. One table serves for writing and reading, so
// the two cannot differ.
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
inline void encodeMember(PKEncoder& encoder, uint32_t field, const PKDate& date)
{
    encoder.addObject(field).encodeVarint(Field::dayNumber, date.dayNumber());
}
inline void encodeMember(PKEncoder& encoder, uint32_t field, const PKDateTime& moment)
{
    moment.encode(encoder.addObject(field));
}
inline void encodeMember(PKEncoder& encoder, uint32_t field, const PKNumbersByName& numbers)
{
    PKEncoder& list = encoder.addObject(field);
    for (const auto& [name, number] : numbers) {
        list.encodeString(Field::key, name);
        list.encodeDouble(Field::value, number);
    }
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
inline void decodeMember(const PKDecoder& field, PKDate& date)
{
    for (PKDecoder record(field.valueSpan()); record.readNext();)
        if (record.fieldNumber() == Field::dayNumber)
            date.setDayNumber(record.unsignedValue());
}
inline void decodeMember(const PKDecoder& field, PKDateTime& moment)
{
    moment.decode(field.valueSpan());
}
inline void decodeMember(const PKDecoder& field, PKNumbersByName& numbers)
{
    std::string name;
    for (PKDecoder list(field.valueSpan()); list.readNext();)
        if (list.fieldNumber() == Field::key)
            name = list.stringValue();
        else if (list.fieldNumber() == Field::value)
            numbers[name] = list.doubleValue();
}

// The table's field numbers count from "first" on, for structs that stand in several places.
template <class Object, class Value, size_t count>
void encodeAll(PKEncoder& encoder, const Object& object, const StoredMember<Object, Value> (&members)[count],
    uint32_t first = 0)
{
    for (const auto& [field, member] : members)
        encodeMember(encoder, first + field, object.*member);
}

// Reads the field into its member; false for other fields.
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

// The object's bytes in a file. Objects with the same bytes are the same to everybody.
inline std::string encodedPayload(const PKObject& object)
{
    PKEncoder encoder(Field::value);
    object.encode(encoder);
    return encoder.payload();
}

// Calls take(bytes) for each record of a list.
template <class Take> void forEachRecord(std::string_view bytes, Take take)
{
    PKDecoder list(bytes);
    while (list.readNext())
        if (list.fieldNumber() == Field::value)
            take(list.valueSpan());
}

// Adds an entry to a map from texts to records; the caller fills the record.
inline PKEncoder& addMapEntry(PKEncoder& map, std::string_view key)
{
    PKEncoder& entry = map.addObject(Field::mapEntry);
    entry.encodeString(Field::key, key);
    return entry.addObject(Field::value);
}

// Calls take(key, bytes) for each entry.
template <class Take> void forEachMapEntry(std::string_view bytes, Take take)
{
    PKDecoder map(bytes);
    while (map.readNext()) {
        if (map.fieldNumber() != Field::mapEntry)
            continue;
        std::string key;
        PKDecoder entry(map.valueSpan());
        while (entry.readNext())
            if (entry.fieldNumber() == Field::key)
                key = entry.stringValue();
            else if (entry.fieldNumber() == Field::value)
                take(key, entry.valueSpan());
    }
}
