/*
 * Builds the bytes of a FIT file in memory. Each message added becomes a data message, preceded by
 * its definition where no slot holds an equal one, and both go to the end of the collected
 * records. Finishing puts a header before the records and a checksum after them, and leaves the
 * records as they are.
 */
#include "import/fit/codec/FitEncoder.h"

#include "import/fit/codec/FitDecoder.h"

#include <algorithm>
#include <bit>

namespace {

template <class Number> void appendNumber(std::string& bytes, Number value)
{
    auto stored = std::bit_cast<std::array<char, sizeof(Number)>>(value);
    if (std::endian::native == std::endian::big)
        std::ranges::reverse(stored);
    bytes.append(stored.data(), stored.size());
}

// One byte less than the largest field, as texts end with a zero.
constexpr size_t longestText = 254;

// Must agree with what appendField writes, because a reader finds the next field by this size.
// "abc" takes 4 bytes with its zero.
unsigned storedSize(const FitStoredField& field)
{
    return field.type == FitType::Text ? unsigned(std::min(field.text.size(), longestText) + 1)
                                       : unsigned(field.values.size()) * fitTypeSize(field.type);
}

// Takes the number as it is stored: scale and offset, which FitMessage::value undoes, are not
// applied here.
void appendValue(std::string& bytes, FitType type, double value)
{
    switch (type) {
    case FitType::Float32:
        return appendNumber(bytes, float(value));
    case FitType::Float64:
        return appendNumber(bytes, value);
    case FitType::UInt64:
    case FitType::UInt64z:
        return appendNumber(bytes, uint64_t(value));
    default:
        // Drops the fraction, then writes the lowest byte first: 300 as UInt16 gives 2C 01.
        const auto whole = int64_t(value);
        for (unsigned byte = 0; byte < fitTypeSize(type); ++byte)
            bytes += char(whole >> 8 * byte);
    }
}

void appendField(std::string& bytes, const FitStoredField& field)
{
    if (field.type == FitType::Text)
        bytes.append(field.text, 0, longestText) += '\0';
    else
        for (const double value : field.values)
            appendValue(bytes, field.type, value);
}

} // namespace

void FitEncoder::add(uint16_t message, const std::vector<FitStoredField>& fields,
    const std::vector<FitStoredField>& developerFields)
{
    std::string definition(2, '\0'); // reserved, little-endian
    appendNumber(definition, message);
    definition += char(fields.size());
    for (const FitStoredField& field : fields)
        definition += { char(field.number), char(storedSize(field)), char(field.type) };
    if (!developerFields.empty()) {
        definition += char(developerFields.size());
        for (const FitStoredField& field : developerFields)
            definition += { char(field.number), char(storedSize(field)), char(field.dataIndex) };
    }

    // Sizes are part of the definition, so a text of another length needs a new one. When none
    // matches, slots are replaced in turn.
    auto slot = std::ranges::find(_definitions, definition);
    if (slot == _definitions.end()) {
        slot = _definitions.begin() + _nextSlot;
        _nextSlot = (_nextSlot + 1) % unsigned(_definitions.size());
        *slot = definition;
        // The low bits name the slot: with developer fields, slot 3 gives 0x63, and its data
        // messages start with 0x03.
        _records += char(0x40 | (developerFields.empty() ? 0 : 0x20) | (slot - _definitions.begin()));
        _records += definition;
    }
    _records += char(slot - _definitions.begin());
    for (const auto* list : { &fields, &developerFields })
        for (const FitStoredField& field : *list)
            appendField(_records, field);
}

std::string FitEncoder::finish() const
{
    return fitFileOfRecords(_records);
}

std::string fitFileOfRecords(std::string_view records)
{
    constexpr uint8_t headerSize = 14, protocolVersion = 0x20;
    constexpr uint16_t profileVersion = 2078;
    std::string file { char(headerSize), char(protocolVersion) };
    appendNumber(file, profileVersion);
    // Counts the records only, without header and checksums.
    appendNumber(file, uint32_t(records.size()));
    file += ".FIT";
    appendNumber(file, fitChecksum(file));
    file += records;
    // Covers the header too, including the header's own checksum.
    appendNumber(file, fitChecksum(file));
    return file;
}
