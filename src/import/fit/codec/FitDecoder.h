#pragma once

#include "import/fit/codec/FitProfile.h"

#include <deque>
#include <functional>
#include <limits>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

inline constexpr uint32_t noFitTime = 0xFFFFFFFF; // times are seconds since 1989-12-31 00:00 UTC

// What the maker of an app on the device says about a field of his own.
struct FitFieldDescription {
    std::string_view name; // as it stands in the file, in any encoding
    FitType type = FitType::UInt8;
    double scale = 1;
    double offset = 0;
};

// Where the messages of one definition keep a field.
struct FitField {
    uint8_t number = 0;
    FitType type = FitType::Byte;
    uint8_t size = 0; // bytes
    bool isBigEndian = false;
    uint16_t position = 0;
    const FitProfileField* profile = nullptr;
    const FitFieldDescription* description = nullptr; // of a developer field

    unsigned count() const; // of values; 0 when the size does not suit the type
};

struct FitDefinition {
    uint16_t message = 0;
    unsigned size = 0;
    std::vector<FitField> fields;
    std::vector<FitField> developerFields;

    const FitField* findField(uint8_t number) const;
};

// A view into the file: good as long as the decoder and the bytes that it reads.
struct FitMessage {
    const FitDefinition* definition = nullptr;
    const char* bytes = nullptr;
    uint32_t timestamp = noFitTime;

    // Scaled, in the units of the profile. NaN stands for "no value": absent, marked invalid or not finite.
    double value(const FitField&, unsigned index = 0) const;
    double value(uint8_t number, unsigned index = 0) const;
    std::string_view text(const FitField&) const;
    std::string_view text(uint8_t number) const;
    // The field's value, scaled, where it is valid and fits the type; else the other one. A whole type cuts
    // off the fraction.
    template <class Number> Number number(uint8_t field, Number otherwise) const
    {
        const double found = value(field);
        return found >= double(std::numeric_limits<Number>::lowest())
                && found <= double(std::numeric_limits<Number>::max())
            ? Number(found)
            : otherwise;
    }
    uint32_t time(uint8_t field) const { return number(field, noFitTime); }
};

// Decodes the bytes of a FIT file, which it borrows. Recordings that were cut off give what they hold.
class FitDecoder {
public:
    explicit FitDecoder(std::string_view bytes)
        : _bytes(bytes)
    {
    }
    // Hands out the messages in file order until the receiver answers false. False with an error text when
    // the file is damaged; the messages before that point were good.
    [[nodiscard]] bool decode(const std::function<bool(const FitMessage&)>& receive);
    const std::string& error() const { return _error; }

private:
    // Unfinished: the messages break off, but all that was recorded is there. Either the device wrote the
    // size first and went off while it recorded: then one of the last messages is a record. Or it wrote the
    // file over an older and longer one, whose rest remains: then the message "activity" came before, which
    // ends a ride.
    enum class Ending {
        Complete,
        Unfinished,
        Stopped, // by the receiver
        Damaged, // what follows is no recording
    };

    // Whether the checksum proves the bytes. If not, each message is checked by itself.
    enum class Seal { Good, Broken, Missing };
    Ending decodeRecords(
        std::string_view records, Seal, const std::function<bool(const FitMessage&)>& receive);
    const FitDefinition* readDefinition(class ByteCursor&, bool hasDeveloperFields);
    void describeField(const FitMessage&);

    std::string_view _bytes;
    std::string _error;
    std::deque<FitDefinition> _definitions;
    // Equal definitions are made once, as some devices define their messages again and again.
    std::unordered_map<std::string_view, const FitDefinition*> _knownDefinitions;
    std::deque<FitFieldDescription> _descriptions;
    std::map<std::pair<uint8_t, uint8_t>, const FitFieldDescription*> _developerFields; // data index, number
};

bool hasFitHeader(std::string_view bytes);
uint16_t fitChecksum(std::string_view bytes);
