#include "import/fit/codec/FitDecoder.h"

#include "import/formats/ByteCursor.h"
#include "import/formats/deviceClock.h"

#include <cmath>
#include <optional>

namespace {

constexpr double noValue = std::numeric_limits<double>::quiet_NaN();
constexpr size_t smallestHeader = 12;
constexpr size_t checksumSize = 2;

struct Header {
    size_t size = 0;
    uint32_t dataSize = 0;
};

Header readHeader(std::string_view bytes)
{
    ByteCursor cursor(bytes);
    const size_t size = cursor.readNumber<uint8_t>();
    cursor.skip(3); // versions of protocol and profile
    const auto dataSize = cursor.readNumber<uint32_t>();
    const bool isHeader = cursor.readBytes(4) == ".FIT" && size >= smallestHeader && size <= bytes.size();
    return isHeader ? Header { size, dataSize } : Header();
}

// The checksum of each byte, so that a file costs one step a byte instead of eight.
constexpr std::array<uint16_t, 256> checksumTable = [] {
    std::array<uint16_t, 256> table {};
    for (unsigned byte = 0; byte < table.size(); ++byte) {
        unsigned sum = byte;
        for (int bit = 0; bit < 8; ++bit)
            sum = sum & 1 ? sum >> 1 ^ 0xA001 : sum >> 1;
        table[byte] = uint16_t(sum);
    }
    return table;
}();

template <class Number> double readValue(const char* bytes, bool isBigEndian, Number invalid)
{
    const auto number = numberFromBytes<Number>(bytes, isBigEndian);
    return number == invalid ? noValue : double(number);
}

template <class Number> double readFloat(const char* bytes, bool isBigEndian)
{
    const auto number = numberFromBytes<Number>(bytes, isBigEndian);
    return std::isfinite(number) ? double(number) : noValue;
}

template <class Number> constexpr Number highest = std::numeric_limits<Number>::max();

double storedNumber(FitType type, const char* bytes, bool isBigEndian)
{
    switch (type) {
    case FitType::Enum:
    case FitType::UInt8:
        return readValue(bytes, isBigEndian, highest<uint8_t>);
    case FitType::Int8:
        return readValue(bytes, isBigEndian, highest<int8_t>);
    case FitType::Int16:
        return readValue(bytes, isBigEndian, highest<int16_t>);
    case FitType::UInt16:
        return readValue(bytes, isBigEndian, highest<uint16_t>);
    case FitType::Int32:
        return readValue(bytes, isBigEndian, highest<int32_t>);
    case FitType::UInt32:
        return readValue(bytes, isBigEndian, highest<uint32_t>);
    case FitType::Int64:
        return readValue(bytes, isBigEndian, highest<int64_t>);
    case FitType::UInt64:
        return readValue(bytes, isBigEndian, highest<uint64_t>);
    case FitType::UInt8z:
        return readValue(bytes, isBigEndian, uint8_t(0));
    case FitType::UInt16z:
        return readValue(bytes, isBigEndian, uint16_t(0));
    case FitType::UInt32z:
        return readValue(bytes, isBigEndian, uint32_t(0));
    case FitType::UInt64z:
        return readValue(bytes, isBigEndian, uint64_t(0));
    case FitType::Float32:
        return readFloat<float>(bytes, isBigEndian);
    case FitType::Float64:
        return readFloat<double>(bytes, isBigEndian);
    case FitType::Byte:
        return numberFromBytes<uint8_t>(bytes);
    case FitType::Text:
        break;
    }
    return noValue;
}

bool mayBeDefinition(ByteCursor ahead)
{
    const auto reserved = ahead.readNumber<uint8_t>();
    const auto byteOrder = ahead.readNumber<uint8_t>();
    return !reserved && byteOrder <= 1;
}

// Tells by the times and distances of the messages so far whether the next one still belongs to the
// recording. Other bytes would soon show a time or a distance that nobody reaches from there.
class Course {
public:
    bool goesOnWith(const FitMessage& message)
    {
        const bool isRecord = message.definition->message == FitMessageNumber::record;
        if (message.timestamp == noFitTime
            || (!isRecord && message.definition->message != FitMessageNumber::event))
            return true;
        const double time = message.timestamp;
        if (std::isnan(_start))
            _start = _time = time;
        if (std::abs(time - _time) > day && !isClockSetting(_start, _time, time))
            return false;
        _time = time;

        constexpr double shortestLeap = 1000, highestSpeed = 100; // m, m/s
        const double metres = isRecord ? message.value(FitRecord::distance) : noValue;
        if (std::isnan(metres))
            return true;
        const double newMetres = metres - _metres; // below 0 where the next sport of a triathlon begins
        if (newMetres > shortestLeap && newMetres > highestSpeed * (time - _distanceTime))
            return false;
        _metres = metres;
        _distanceTime = time;
        return true;
    }
    // Whether a message may stand at the end of the recording: it is no older than the last sample, and at
    // most a day younger.
    bool mayEndWith(const FitMessage& message) const
    {
        const uint32_t time = message.time(fitTimestamp);
        return time >= _time && time <= _time + day;
    }

private:
    static constexpr double day = 86400;
    double _start = noValue, _time = noValue;
    double _metres = noValue, _distanceTime = noValue;
};

// Tells by the kinds of the messages so far whether the device is still recording.
class RideProgress {
public:
    void add(uint16_t message)
    {
        ++_sinceRecord;
        if (message == FitMessageNumber::record) {
            ++_records;
            _sinceRecord = 0;
        } else if (message == FitMessageNumber::activity && !_recordsOfRide) {
            _recordsOfRide = _records;
        }
    }
    // Whether the message "activity", which ends a ride, has come, and no record since. In one file of eight
    // it comes first, and nothing tells the end.
    bool isOver() const { return _records && _records == _recordsOfRide; }
    bool isRecording() const
    {
        constexpr int mostBetween = 3; // messages of other kinds between the records of a watch
        return _records && _sinceRecord <= mostBetween;
    }

private:
    size_t _records = 0;
    std::optional<size_t> _recordsOfRide; // before the first message "activity"
    int _sinceRecord = 0; // messages
};

} // namespace

bool hasFitHeader(std::string_view bytes)
{
    return readHeader(bytes).size;
}

uint16_t fitChecksum(std::string_view bytes)
{
    unsigned sum = 0;
    for (const char byte : bytes)
        sum = sum >> 8 ^ checksumTable[(sum ^ uint8_t(byte)) & 0xFF];
    return uint16_t(sum);
}

// Fields

unsigned FitField::count() const
{
    const unsigned one = fitTypeSize(type);
    return one && size % one == 0 ? size / one : 0;
}

const FitField* FitDefinition::findField(uint8_t number) const
{
    const auto found = std::ranges::find(fields, number, &FitField::number);
    return found == fields.end() ? nullptr : &*found;
}

double FitMessage::value(const FitField& field, unsigned index) const
{
    if (index >= field.count())
        return noValue;
    const char* stored = bytes + field.position;
    // A field of bytes is one value, which is missing only where all of them are FF.
    if (field.type == FitType::Byte
        && std::all_of(stored, stored + field.size, [](char byte) { return byte == '\xFF'; }))
        return noValue;
    const double number
        = storedNumber(field.type, stored + index * fitTypeSize(field.type), field.isBigEndian);
    if (field.profile)
        return number / field.profile->scale - field.profile->offset;
    if (field.description)
        return number / field.description->scale - field.description->offset;
    return number;
}

double FitMessage::value(uint8_t number, unsigned index) const
{
    const FitField* field = definition->findField(number);
    return field ? value(*field, index) : noValue;
}

std::string_view FitMessage::text(const FitField& field) const
{
    if (field.type != FitType::Text)
        return {};
    const std::string_view stored(bytes + field.position, field.size);
    return stored.substr(0, stored.find('\0'));
}

std::string_view FitMessage::text(uint8_t number) const
{
    const FitField* field = definition->findField(number);
    return field ? text(*field) : std::string_view();
}

// Decoding

bool FitDecoder::decode(const std::function<bool(const FitMessage&)>& receive)
{
    std::string_view rest = _bytes;
    Header header = readHeader(rest);
    if (!header.size) {
        _error = "This is not a FIT file.";
        return false;
    }
    // Devices chain the files of one session one after the other.
    for (; header.size; header = readHeader(rest)) {
        // A device that ran out of battery never wrote the size and the checksum.
        const bool hasSize = header.dataSize;
        const size_t end = header.size + header.dataSize;
        Seal seal = Seal::Missing;
        if (hasSize && end + checksumSize <= rest.size())
            seal = fitChecksum(rest.substr(0, end)) == numberFromBytes<uint16_t>(rest.data() + end)
                ? Seal::Good
                : Seal::Broken;
        const std::string_view records = rest.substr(header.size, hasSize ? header.dataSize : rest.npos);
        const Ending ending = decodeRecords(records, seal, receive);
        if (ending == Ending::Stopped || !hasSize)
            return true;
        if (seal == Seal::Broken && ending != Ending::Unfinished)
            _error = "The file is damaged: its checksum does not match.";
        else if (ending == Ending::Damaged)
            _error = seal == Seal::Good ? "The file is damaged: a message has no definition."
                                        : "The file is damaged: bytes are missing in the middle.";
        if (!_error.empty())
            return false;
        if (seal != Seal::Good)
            return true;
        rest.remove_prefix(end + checksumSize);
    }
    return true;
}

FitDecoder::Ending FitDecoder::decodeRecords(
    std::string_view records, Seal seal, const std::function<bool(const FitMessage&)>& receive)
{
    const bool isSealed = seal == Seal::Good;
    std::array<const FitDefinition*, 16> slots {};
    _knownDefinitions.clear();
    _developerFields.clear();
    uint32_t lastTime = 0;
    Course course;
    ByteCursor cursor(records);
    RideProgress progress;
    // Whether the next bytes may be the rest of an older file, over which this one was written: the ride is
    // over, but the checksum is wrong. Such a rest breaks off anywhere.
    const auto isInRest = [&] { return seal == Seal::Broken && progress.isOver(); };
    const auto damaged = [&] { return isInRest() ? Ending::Unfinished : Ending::Damaged; };
    const auto cut
        = [&] { return isInRest() || progress.isRecording() ? Ending::Unfinished : Ending::Complete; };
    while (cursor.remaining()) {
        const auto head = cursor.readNumber<uint8_t>();
        const bool hasTimeOffset = head & 0x80;
        const bool isDefinition = !hasTimeOffset && head & 0x40;
        // No device sets these bits.
        const int reservedBits = hasTimeOffset ? 0 : isDefinition ? 0x10 : 0x30;
        if (!isSealed && (head & reservedBits || (isDefinition && !mayBeDefinition(cursor))))
            return damaged();
        if (isDefinition) {
            const FitDefinition* definition = readDefinition(cursor, head & 0x20);
            if (!definition)
                return cut();
            slots[head & 0x0F] = definition;
            continue;
        }
        const FitDefinition* definition = slots[hasTimeOffset ? head >> 5 & 3 : head & 0x0F];
        if (!definition)
            return damaged();
        const std::string_view bytes = cursor.readBytes(definition->size);
        if (cursor.hasFailed())
            return cut();

        FitMessage message { definition, bytes.data() };
        if (hasTimeOffset) {
            const uint32_t offset = head & 0x1F;
            message.timestamp = (lastTime & ~0x1Fu) + offset + (offset < (lastTime & 0x1F) ? 0x20 : 0);
        } else if (const FitField* field = definition->findField(fitTimestamp)) {
            message.timestamp = message.number(field->number, noFitTime);
        }
        if (!isSealed && !course.goesOnWith(message))
            return damaged();
        if (message.timestamp != noFitTime)
            lastTime = message.timestamp;
        if (definition->message == FitMessageNumber::fieldDescription
            || definition->message == FitMessageNumber::developerDataId)
            describeField(message);
        // Skips messages of another time: bytes of the older file may look like a session or a lap.
        if (isInRest() && definition->message != FitMessageNumber::record && !course.mayEndWith(message))
            continue;
        progress.add(definition->message);
        if (!receive(message))
            return Ending::Stopped;
    }
    return Ending::Complete;
}

const FitDefinition* FitDecoder::readDefinition(ByteCursor& cursor, bool hasDeveloperFields)
{
    constexpr size_t fieldSize = 3; // number, size, and type or data index
    ByteCursor ahead = cursor;
    ahead.skip(1);
    const bool isBigEndian = ahead.readNumber<uint8_t>();
    FitDefinition definition;
    definition.message = ahead.readNumber<uint16_t>(isBigEndian);
    const std::string_view fields = ahead.readBytes(ahead.readNumber<uint8_t>() * fieldSize);
    const std::string_view developerFields
        = hasDeveloperFields ? ahead.readBytes(ahead.readNumber<uint8_t>() * fieldSize) : std::string_view();
    if (ahead.hasFailed())
        return nullptr;
    const std::string_view whole = cursor.readBytes(ahead.position() - cursor.position());
    const FitDefinition*& known = _knownDefinitions[whole];
    if (known)
        return known;

    const auto addField = [&](std::vector<FitField>& list, const char* stored) -> FitField& {
        FitField& field = list.emplace_back();
        field.number = uint8_t(stored[0]);
        field.size = uint8_t(stored[1]);
        field.isBigEndian = isBigEndian;
        field.position = uint16_t(definition.size);
        definition.size += field.size;
        return field;
    };
    definition.fields.reserve(fields.size() / fieldSize);
    for (size_t at = 0; at < fields.size(); at += fieldSize) {
        FitField& field = addField(definition.fields, &fields[at]);
        field.type = FitType(uint8_t(fields[at + 2]));
        field.profile = findFitProfileField(definition.message, field.number);
    }
    for (size_t at = 0; at < developerFields.size(); at += fieldSize) {
        FitField& field = addField(definition.developerFields, &developerFields[at]);
        const auto described = _developerFields.find({ uint8_t(developerFields[at + 2]), field.number });
        if (described != _developerFields.end()) {
            field.description = described->second;
            field.type = described->second->type;
        }
    }
    return known = &_definitions.emplace_back(std::move(definition));
}

void FitDecoder::describeField(const FitMessage& message)
{
    // A definition keeps the field descriptions that were known when it was made, so from now on even an
    // equal one is made anew.
    _knownDefinitions.clear();
    if (message.definition->message == FitMessageNumber::developerDataId) {
        const auto index = message.number<uint8_t>(FitDeveloperDataId::developerDataIndex, 0xFF);
        std::erase_if(
            _developerFields, [&](const auto& described) { return described.first.first == index; });
        return;
    }
    const double scale = message.value(FitDescription::scale);
    const double offset = message.value(FitDescription::offset);
    _developerFields[{ message.number<uint8_t>(FitDescription::developerDataIndex, 0xFF),
        message.number<uint8_t>(FitDescription::fieldNumber, 0xFF) }]
        = &_descriptions.emplace_back(FitFieldDescription { message.text(FitDescription::fieldName),
            FitType(message.number(FitDescription::baseType, uint8_t(FitType::UInt8))), scale > 0 ? scale : 1,
            std::isnan(offset) ? 0 : offset });
}
