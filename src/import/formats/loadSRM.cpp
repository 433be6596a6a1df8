/*
 * Turns the bytes of an SRM7 ride file into a workout, or only into its start date and time. One
 * cursor walks the bytes from front to back, so the reads and skips must stand in the order of the
 * layout: header, comment, markers, blocks, record count, records. Blocks give the clock time at
 * which runs of records begin, and from them each record gets its start in seconds. Markers name
 * records by number, so they become ranges only once those starts are known.
 */
#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "core/text/formatString.h"
#include "import/formats/ByteCursor.h"
#include "import/formats/dateSniffers.h"
#include "import/formats/fillWorkout.h"
#include "import/formats/SampleColumns.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {

constexpr size_t commentSize = 70;
constexpr size_t markerNameSize = 255;
constexpr size_t markerSize = 270;

struct Marker {
    std::string name;
    unsigned first; // record numbers, from 1
    unsigned last;
};

struct Block {
    double start; // since that of the first block
    unsigned records;
};

// The format's own bytes: printable ASCII and the degree sign of an old code page.
std::string cleanText(std::string_view field)
{
    std::string text;
    for (const unsigned char byte : field) {
        // Other bytes are dropped, zeros included. A zero doesn't end the text: what follows it is
        // still kept.
        if (byte >= 0x20 && byte < 0x80)
            text += char(byte);
        else if (byte == 0xF8)
            text += "\u00B0";
    }
    return text;
}

PKDate dateFromSrmDays(unsigned days)
{
    constexpr unsigned firstDay = 7670; // 1901-01-01, counted from 1880-01-01
    // Earlier days become day 0, as the unsigned subtraction would wrap. Day 7671 gives 1.
    return PKDate(days >= firstDay ? days - firstDay : 0);
}

PKTime timeFromHundredths(uint32_t hundredths)
{
    PKTime time;
    // Widened first, as the product can exceed 32 bits.
    time.setFromMilliseconds(uint64_t(hundredths) * 10);
    return time;
}

std::vector<Marker> readMarkers(ByteCursor& cursor, unsigned markerCount)
{
    std::vector<Marker> markers;
    // Runs to markerCount inclusive, because the count leaves out the entry for the whole ride: a
    // count of 2 means three entries.
    for (unsigned number = 0; number <= markerCount && !cursor.hasFailed(); ++number) {
        Marker marker { cleanText(cursor.readBytes(markerNameSize)), 0, 0 };
        cursor.skip(1);
        marker.first = cursor.readNumber<uint16_t>();
        marker.last = cursor.readNumber<uint16_t>();
        // The 5 are the skipped byte and the two record numbers, which leaves 10 bytes to the next
        // entry.
        cursor.skip(markerSize - markerNameSize - 5);
        if (marker.name.empty())
            marker.name = formatString("Marker %u", number);
        // Entries beyond the limit are still read, since the blocks begin only after the last one.
        if (number && markers.size() < mostLaps && !cursor.hasFailed()) // the first one is the whole ride
            markers.push_back(std::move(marker));
    }
    return markers;
}

std::vector<Block> readBlocks(ByteCursor& cursor, unsigned blockCount, uint32_t& firstHundredths)
{
    std::vector<Block> blocks;
    for (unsigned number = 0; number < blockCount && !cursor.hasFailed(); ++number) {
        const auto hundredths = cursor.readNumber<uint32_t>();
        if (!number)
            firstHundredths = hundredths;
        // Subtracted as doubles, so a block earlier than the first gets a negative start instead
        // of a huge one. Times of 3600000 and 3660000 give a start of 600 s.
        blocks.push_back({ (double(hundredths) - firstHundredths) / 100, cursor.readNumber<uint16_t>() });
    }
    return blocks;
}

// Fills a row for each record, and one for the pause before each later block. Answers when each record
// begins.
std::vector<double> readRecords(ByteCursor& cursor, unsigned recordCount, double interval,
    const std::vector<Block>& blocks, SampleColumns& columns)
{
    constexpr std::string_view channels[]
        = { Channel::elapsedtime, Channel::power, Channel::cadence, Channel::heartrate, Channel::speed,
              Channel::elevation, Channel::temperature, Channel::elapseddistance };
    SampleColumns::Column* vectors[std::size(channels)];
    for (size_t i = 0; i < std::size(channels); ++i)
        vectors[i] = &columns.add(channels[i], blocks.size() + recordCount);

    std::vector<double> starts;
    double time = 0, distance = 0;
    size_t block = 0;
    unsigned usedRecords = 0;
    for (unsigned record = 0; record < recordCount && !cursor.hasFailed(); ++record) {
        // A loop, not a single test, so that blocks without records are passed over. Records left
        // after the last block simply follow on.
        while (block < blocks.size() && usedRecords == blocks[block].records) {
            ++block;
            usedRecords = 0;
            // A block that begins before the records so far have ended adds no pause, so time
            // never runs backwards. With an interval of 1 s and 60 records in the first block, a
            // second one starting at 100 adds a row at 100, and its first record gets the row at
            // 101.
            if (block < blocks.size() && blocks[block].records && blocks[block].start > time) {
                time = blocks[block].start;
                columns.appendRow();
                vectors[0]->back() = time; // the row that ends the pause
            }
        }
        ++usedRecords;
        // Taken before time advances: a row carries the time at which its record ends, while
        // ranges need the beginning.
        starts.push_back(time);
        time += interval;
        const double power = cursor.readNumber<uint16_t>();
        const double cadence = cursor.readNumber<uint8_t>();
        const double heartRate = cursor.readNumber<uint8_t>();
        // A raw 10000 becomes 36 per hour, which adds 0.01 to the distance in a record of 1 s.
        const double speed = cursor.readNumber<uint32_t>() * 0.0036;
        const double elevation = cursor.readNumber<int32_t>();
        const double temperature = cursor.readNumber<int16_t>() / 10.0;
        // Leaves before the row is appended, so a record that was read only in part adds no row.
        if (cursor.hasFailed())
            break;
        distance += speed * interval / 3600;
        columns.appendRow();
        // Must keep the order of channels, as both are matched by index.
        const double values[] = { time, power, cadence, heartRate, speed, elevation, temperature, distance };
        for (size_t i = 0; i < std::size(values); ++i)
            vectors[i]->back() = values[i];
    }
    return starts;
}

} // namespace

bool PKWorkoutDocument::loadSRM(PKReader& reader, std::string& error)
{
    std::string bytes;
    reader.readAll(bytes);
    // Stored before anything is checked, so the document holds the bytes even when loading fails.
    setOriginalFile("srm", bytes);
    setSportType(Sport::roadBike);
    ByteCursor cursor(bytes);
    const bool isKnown = cursor.readBytes(4) == "SRM7";
    const PKDate day = dateFromSrmDays(cursor.readNumber<uint16_t>());
    cursor.skip(2);
    const unsigned numerator = cursor.readNumber<uint8_t>();
    const unsigned denominator = cursor.readNumber<uint8_t>();
    // A zero denominator would make the interval infinite or undefined, and a zero numerator would
    // keep time from advancing.
    if (!isKnown || !numerator || !denominator) {
        error = "Contents of file not recognized.";
        setRecordingInterval(missingValue);
        return false;
    }
    const double interval = double(numerator) / denominator;
    setRecordingInterval(interval);

    const unsigned blockCount = cursor.readNumber<uint16_t>();
    const unsigned markerCount = cursor.readNumber<uint16_t>();
    cursor.skip(1);
    const size_t commentLength = cursor.readNumber<uint8_t>();
    // The whole field is read before it is cut to its length, so the cursor reaches the markers
    // however short the comment is. A length above 70 just keeps the whole field.
    const std::string comment = cleanText(cursor.readBytes(commentSize).substr(0, commentLength));
    if (!comment.empty())
        addNote(PKApp::current()->newUUID(), comment);

    const std::vector<Marker> markers = readMarkers(cursor, markerCount);
    uint32_t firstHundredths = 0;
    const std::vector<Block> blocks = readBlocks(cursor, blockCount, firstHundredths);
    setStartDateTime(PKDateTime(day, timeFromHundredths(firstHundredths)));
    cursor.skip(4);
    const unsigned recordCount = cursor.readNumber<uint16_t>();
    cursor.skip(1);

    SampleColumns columns;
    const std::vector<double> starts = readRecords(cursor, recordCount, interval, blocks, columns);
    addRecording(*this, columns.makeFrame());

    for (const Marker& marker : markers) {
        // A marker that reaches the end of the ride may name a record after the last.
        const size_t last = std::min<size_t>(marker.last, starts.size());
        // Past this test both indexes below are valid: first is at least 1 and no greater than
        // last. Without records last is 0, so each marker is skipped.
        if (!marker.first || marker.first > last)
            continue;
        const double start = starts[marker.first - 1];
        // In the example of two blocks, a marker over records 1 to 60 ends at 59 + 1 = 60 s, not
        // at 100 where record 61 begins.
        const double end = starts[last - 1] + interval; // without the pause after a block
        auto range = std::make_shared<PKWorkoutRangeItem>(
            marker.name, newRangeId(), PKWorkoutRangeItem::Kind::User, start, end - start);
        range->addTag(RangeTag::user);
        addRange(std::move(range));
    }
    // After a failed read, what was filled in so far stays in the document.
    return !cursor.hasFailed();
}

bool srmWorkoutDateTime(PKReader& reader, PKDateTime& start)
{
    std::string bytes;
    reader.readAll(bytes);
    ByteCursor cursor(bytes);
    cursor.skip(4);
    const PKDate day = dateFromSrmDays(cursor.readNumber<uint16_t>());
    cursor.skip(6);
    const size_t markerCount = cursor.readNumber<uint16_t>();
    // Passes the rest of the header, the comment and all marker entries, to land on the time of
    // the first block. With 2 markers that is byte 86 + 3 * 270 = 896.
    cursor.skip(2 + commentSize + (markerCount + 1) * markerSize);
    const PKTime time = timeFromHundredths(cursor.readNumber<uint32_t>());
    // On failure start keeps the caller's value.
    if (cursor.hasFailed())
        return false;
    start = PKDateTime(day, time);
    return true;
}
