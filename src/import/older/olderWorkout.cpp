/*
 * Loads older workout files into a workout document, and answers quick questions about their start
 * and weight. The three steps of LegacyHeader each include the one before, so a caller runs just
 * one of them on a fresh archive. loadZEQ then goes through block table, ranges, settings, samples
 * and trailer in the order of the stream. The sample block supplies the times of the ranges, which
 * are therefore added last, when the recording is in place. Files in the text form are recognised
 * only after the binary header has failed.
 */
#include "core/encoding/PKReader.h"
#include "core/text/formatString.h"
#include "core/text/text.h"
#include "core/units/conversions.h"
#include "import/formats/fillWorkout.h"
#include "import/older/legacySamples.h"
#include "import/older/legacySettings.h"
#include "import/older/olderFiles.h"
#include "import/older/PKLegacyArchiveReader.h"
#include "workout/document/PKWorkoutDocument.h"

namespace {

constexpr std::string_view olderWorkoutMagic = "ZEQ\x1A";
constexpr int32_t bikeCode = 2;
constexpr int32_t raceCode = 6;

// A race counts as road cycling here; applyLegacyHeader tells it apart by a tag. Unlisted codes
// become the general sport.
std::string_view legacySportName(int32_t code)
{
    constexpr std::pair<int32_t, std::string_view> sports[] = {
        { 1, Sport::swim },
        { bikeCode, Sport::roadBike },
        { 3, Sport::run },
        { raceCode, Sport::roadBike },
        { 7, Sport::dayOff },
        { 8, Sport::mountainBike },
        { 9, Sport::strength },
        { 11, Sport::xCSki },
        { 12, Sport::row },
    };
    for (const auto& [itsCode, name] : sports)
        if (itsCode == code)
            return name;
    return Sport::other;
}

// Make and model, by the number in the file.
constexpr std::pair<std::string_view, std::string_view> legacyDevices[]
    = { { "Unknown", "Unknown" }, { "CycleOps", "PowerTap Pro" }, { "Ergomo", "Ergomo" }, { "SRM", "PCIV" },
          { "SRM", "PCV" }, { "Polar", "S678" }, { "RacerMate", "Computrainer" }, { "Velodyne", "Velodyne" },
          { "Powercoach", "PowerCoach" }, { "Polar", "S4" }, { "Polar", "S5" }, { "Cateye", "3DX" },
          { "Timex", "Timex" }, { "Tacx", "Tacx" }, { "Ciclosport", "HAC4" }, { "Garmin", "101/201" },
          { "Garmin", "301" }, { "Ergomo", "2005" }, { "Garmin", "E305" }, { "Garmin", "F305" },
          { "iBike", "iBike" }, { "Suunto", "T6" }, { "CycleOps", "300PT" }, { "Symbol", "CS1504" },
          { "Symbol", "Flic" }, { "Lemond", "Lemond" }, { "SRM", "PCVI" } };

// Read in three steps, since some callers want only the start or the weight.
struct LegacyHeader {
    uint32_t version = 0;
    PKDateTime start;
    std::string description, notes, letters, code, lastName, firstName;
    // Holds for files before version 5, whose header has no code. Those of versions 2 to 4 name
    // their sport in the trailer.
    int32_t sportCode = bikeCode;
    int32_t milliseconds = 0;
    int32_t centimetres = 0;
    int32_t thresholdPower = 0;
    double weight = missingValue;
    uint32_t device = 0;

    void readToStart(PKLegacyArchiveReader& archive)
    {
        archive.matchMagic(olderWorkoutMagic);
        version = archive.readVersion(31);
        start.date = archive.readDate();
        description = archive.readTrimmedString();
        notes = archive.readTrimmedString();
        letters = archive.readTrimmedString();
        if (version >= 5) {
            sportCode = archive.readInt32();
            code = archive.readTrimmedString();
        }
        // From version 6 on the duration stands before the names, in earlier files behind the
        // start time, where readToWeight fetches it. Each file has it once.
        if (version >= 6)
            milliseconds = archive.readInt32();
        lastName = archive.readTrimmedString();
        firstName = archive.readTrimmedString();
        start.time = archive.readTime();
    }

    void readToWeight(PKLegacyArchiveReader& archive)
    {
        constexpr double tooHeavy = 250;
        readToStart(archive);
        if (version < 6)
            milliseconds = archive.readInt32();
        centimetres = archive.readInt32();
        archive.skipInts(3);
        thresholdPower = archive.readInt32();
        // Version 15 has two doubles here, later versions one and earlier ones none.
        archive.skipDoubles((version == 15) + (version >= 15));
        // The file has hundredths of a kilogram, which are rounded to tenths: 7256 gives 725.6,
        // then 726, then 72.6. Zero, which is also what a failed archive reads, and weights from
        // 250 up leave the weight missing.
        const double kilograms = std::round(archive.readInt32() / 10.0) / 10;
        if (kilograms > 0 && kilograms < tooHeavy)
            weight = kilograms;
    }

    void read(PKLegacyArchiveReader& archive)
    {
        readToWeight(archive);
        archive.skipInts(version >= 7 ? 8 : 7);
        device = archive.readUInt32();
    }
};

void applyLegacyHeader(const LegacyHeader& header, PKWorkoutDocument& workout)
{
    workout.setStartDateTime(header.start);
    workout.setDescription(header.description);
    workout.addNotesFromText(header.notes);
    workout.setSportType(legacySportName(header.sportCode));
    if (header.sportCode == raceCode)
        workout.addTag("Race");
    workout.setCode(header.code);
    workout.editFields([&](PKWorkoutFields& fields) {
        fields.lastName = header.lastName;
        fields.firstName = header.firstName;
        fields.athleteValues.weight = header.weight;
        // Without a threshold in the file, the one that the document has is left alone.
        if (header.thresholdPower > 0)
            fields.athleteValues.thresholdPower = header.thresholdPower;
    });
    // The number is an index into the table, so its entries must keep their places: 3 is the SRM
    // PCIV. A number past the end leaves the device unset.
    if (header.device < std::size(legacyDevices)) {
        const auto& [make, model] = legacyDevices[header.device];
        workout.setDeviceMakeAndModel(make, model);
        workout.addTag(formatString("%s %s", make, model));
    }
}

void skipLegacyBlockTable(PKLegacyArchiveReader& archive)
{
    // The file does not say how many blocks there are; it follows from the version, 14 for version
    // 3 for instance. The last index is also the newest version accepted, so a new entry raises
    // both.
    constexpr uint32_t blocksByVersion[] = { 8, 8, 11, 14, 16 };
    archive.repeat(blocksByVersion[archive.readVersion(std::size(blocksByVersion) - 1)], [&] {
        archive.readVersion(1);
        readLegacyRangeSpec(archive);
        archive.skipInts(5);
        // Widened before doubling, as twice a large count would not fit in 32 bits.
        archive.skipInts(2 * size_t(archive.readCount()));
    });
}

std::vector<LegacyRangeRecord> readLegacyRangeRecords(PKLegacyArchiveReader& archive)
{
    std::vector<LegacyRangeRecord> records;
    archive.repeat(archive.readCount(), [&] {
        // The first records had no version, and began with a kind below 4.
        const int32_t first = archive.readInt32();
        // A first number of 5 is a version, and the kind comes next. A first number of 1 is the
        // kind itself, in a record of version 1.
        const int32_t version = first >= 4 ? first : 1;
        const int32_t kind = version >= 4 ? archive.readInt32() : first;
        archive.skipInts(1);
        std::string name = archive.readTrimmedString();
        archive.skipString();
        const bool isUsers = archive.readInt32() != 0;
        // A start of -3 becomes 0. With the test start <= end below, neither number is negative
        // when it is turned into a size_t.
        const int32_t start = std::max(archive.readInt32(), 0);
        const int32_t end = archive.readInt32();
        const uint32_t linkedId = archive.readUInt32();
        archive.skipInts((version >= 5) + (version >= 4));
        // Tested only now, because a record that is dropped must still be read to its end.
        if ((kind == 0 || kind == 1) && start <= end)
            records.push_back({ std::move(name), isUsers, size_t(start), size_t(end), linkedId });
    });
    return records;
}

void skipLegacyExtraTable(PKLegacyArchiveReader& archive)
{
    archive.readVersion(1);
    archive.repeat(archive.readInt32Count(), [&] {
        archive.skipInts(5);
        archive.skipDoubles(1);
    });
}

// Must run after the samples are added, since the totals depend on which channels were recorded.
void readLegacyTrailer(PKLegacyArchiveReader& archive, const LegacyHeader& header, PKWorkoutDocument& workout)
{
    const uint32_t version = header.version;
    // Later files have the sport in their header. In version 1 neither place has it, and the
    // header's default stays.
    if (version >= 2 && version <= 4)
        workout.setSportType(legacySportName(archive.readInt32()));
    if (version >= 14) {
        archive.readDate();
        archive.readTime();
    }
    if (version >= 13)
        archive.skipString();
    if (version >= 17)
        skipLegacyExtraTable(archive);
    const double stress = version >= 29 ? outsideNumber(archive.readDouble()) : missingValue;
    archive.skipDoubles(version >= 30);
    if (version >= 31)
        workout.setServiceWorkoutId(archive.readInt32());

    // The header's totals stand in for what was not recorded.
    PKWorkoutTotals totals;
    if (stress >= 0)
        totals.stress = stress;
    if (header.milliseconds > 0 && !workout.findDataFrame(Channel::elapsedtime))
        totals.duration = toSeconds(header.milliseconds);
    // Centimetres become kilometres: 4,000,000 are 40 km. A recorded distance makes this total
    // unnecessary.
    if (header.centimetres > 0 && !workout.findDataFrame(Channel::elapseddistance))
        totals.distance = header.centimetres / 1e5;
    workout.setCompletedTotals(totals);
}

void addLegacyRanges(const std::vector<LegacyRangeRecord>& records, PKWorkoutDocument& workout)
{
    using enum PKWorkoutRangeItem::Kind;
    const double samplesEnd = workout.recordedLength();
    if (isMissingValue(samplesEnd))
        return;
    size_t added = 0;
    for (const LegacyRangeRecord& record : records) {
        // A range may reach past the recording and is cut at its end. What is then empty or next
        // to nothing is left out below.
        const double end = std::min(record.endSeconds, samplesEnd);
        if (record.startSeconds >= end || nearlyEqual(record.startSeconds, end))
            continue;
        auto range = std::make_shared<PKWorkoutRangeItem>(record.name.empty() ? "Range" : record.name,
            workout.newRangeId(), record.isUsers ? User : Device, record.startSeconds,
            roundToThousandths(end - record.startSeconds));
        // The name in the file decides, so a nameless range that is shown as "Range" gets the
        // user's tag.
        range->addTag(startsWith(record.name, "Lap ") ? RangeTag::device : RangeTag::user);
        // Ranges with the same number get the same tag, such as "Linked 7"; zero means no link.
        if (record.linkedId)
            range->addTag(formatString("Linked %u", record.linkedId));
        workout.addRange(std::move(range));
        // Counts only ranges that were added, so skipped records do not use up the limit.
        if (++added == mostLaps)
            return;
    }
}

bool readTrimmedLine(PKReader& reader, std::string& line)
{
    const bool isRead = reader.readLine(line);
    trimText(line);
    return isRead;
}

// Leaves the reader after the first line.
bool isTextForm(PKReader& reader)
{
    std::string line;
    // Needed because the archive has already taken the reader's bytes.
    reader.rewind();
    return readTrimmedLine(reader, line) && line == "[Workout]";
}

// Goes on where isTextForm stopped and searches up to the next heading. The line must have exactly
// eight characters behind the key, 13 in all; other lines are passed over. The start is changed
// only once such a line is found.
bool readDateOfTextForm(PKReader& reader, PKDateTime& start)
{
    constexpr std::string_view key = "Date=";
    constexpr size_t digits = 8;
    for (std::string line; readTrimmedLine(reader, line) && !line.starts_with('[');)
        if (line.size() == key.size() + digits && startsWithNoCase(line, key)) {
            start = {};
            return start.date.setFromText(line.substr(key.size()));
        }
    return false;
}

} // namespace

bool PKWorkoutDocument::loadZEQ(PKReader& reader, std::string& error)
{
    PKLegacyArchiveReader archive(reader);
    LegacyHeader header;
    header.read(archive);
    // The text form is looked for only after a failure, and before the document is touched. Any
    // other damage runs on through the layout with empty values until finish reports it.
    if (archive.hasFailed() && isTextForm(reader)) {
        error = "The workout is in the text form, which ZEQ4 cannot import.";
        return false;
    }
    applyLegacyHeader(header, *this);
    skipLegacyBlockTable(archive);
    auto ranges = readLegacyRangeRecords(archive);
    // The texts are not needed here, but they and the settings stand before the samples.
    readLegacyTextMap(archive);
    readLegacyConfigList(archive);
    // Also writes the times into the ranges. No frame is not an error in itself: a workout without
    // samples goes on to the trailer.
    if (auto frame = decodeLegacySampleBlock(archive, header.version, header.letters, ranges))
        addRecording(*this, std::move(frame), header.centimetres / 1e5);
    readLegacyTrailer(archive, header, *this);
    addLegacyRanges(ranges, *this);
    return archive.finish(error);
}

bool zeqWorkoutDateTime(PKReader& reader, PKDateTime& start)
{
    PKLegacyArchiveReader archive(reader);
    LegacyHeader header;
    header.readToStart(archive);
    // The caller's start is left alone until the header has been read without failure, or the text
    // form has given a date.
    if (archive.hasFailed())
        return isTextForm(reader) && readDateOfTextForm(reader, start);
    start = header.start;
    return true;
}

bool zeqWorkoutDateAndWeight(std::string_view path, PKDate& date, double& weight)
{
    PKFileReader file(path);
    PKLegacyArchiveReader archive(file);
    LegacyHeader header;
    header.readToWeight(archive);
    weight = header.weight; // the last that is read, so there is none after a failure
    date = isMissingValue(weight) ? PKDate() : header.start.date;
    return !isMissingValue(weight);
}
