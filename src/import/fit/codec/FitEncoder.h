#pragma once

#include "import/fit/codec/FitProfile.h"

#include <array>
#include <initializer_list>
#include <string>
#include <vector>

// One field of a message to write: numbers as they are stored, before any scale, or a text.
struct FitStoredField {
    FitStoredField(uint8_t number, FitType type, double value)
        : number(number)
        , type(type)
        , values { value }
    {
    }
    FitStoredField(uint8_t number, FitType type, std::vector<double> values)
        : number(number)
        , type(type)
        , values(std::move(values))
    {
    }
    FitStoredField(uint8_t number, std::string_view text)
        : number(number)
        , type(FitType::Text)
        , text(text)
    {
    }

    uint8_t number;
    FitType type;
    std::vector<double> values;
    std::string text;
    uint8_t dataIndex = 0; // of a developer field
};

// Writes a FIT file. Definitions are written when a message needs another one than before.
//     FitEncoder file;
//     file.add(FitMessageNumber::fileId, { { FitFileId::type, FitType::Enum, 4 } });
//     std::string bytes = file.finish();
class FitEncoder {
public:
    void add(uint16_t message, const std::vector<FitStoredField>& fields,
        const std::vector<FitStoredField>& developerFields = {});
    std::string finish() const;

private:
    std::string _records;
    std::array<std::string, 16> _definitions;
    unsigned _nextSlot = 0;
};

// Puts the header in front of records and the checksum after them.
std::string fitFileOfRecords(std::string_view records);
