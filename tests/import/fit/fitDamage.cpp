/*
 * Builds one recording in memory with many kinds of messages, damages it in many ways, and hands
 * each damaged copy to both readers, the full loader and the quick look for a start time. A second
 * test builds a file whose few bytes describe a huge table and limits how much of it the loader
 * may lay out. Apart from that one, the tests compare no results: what counts is that the calls
 * return.
 */
#include "import/FitRecording.h"

#include "import/fit/fitFiles.h"

#include <random>

using namespace std::string_literals;

namespace {

// A little of everything that a file can hold.
std::string wholeRecording()
{
    FitRecording ride;
    ride.fileId(1, 2067, 77);
    // The description has to come before the records: it gives field 1 of the app, which each
    // record below fills with a text, its type and name.
    ride.add(FitMessageNumber::fieldDescription,
        { { FitDescription::developerDataIndex, UInt8, 0 }, { FitDescription::fieldNumber, UInt8, 1 },
            { FitDescription::baseType, UInt8, double(Text) }, { FitDescription::fieldName, "Mood" } });
    ride.timer(0, 0);
    for (int second = 1; second <= 12; ++second)
        ride.record(second,
            { { FitRecord::power, UInt16, 200.0 + second }, { FitRecord::balance, UInt8, 0xB0 },
                { FitRecord::compressedSpeedDistance, Byte, { 1, 2, double(second) } },
                { FitRecord::time128, UInt8, 64 } },
            { { 1, "good" } });
    ride.event(12, 43, 3, 0x11112222);
    ride.add(FitMessageNumber::length,
        { { FitLength::startTime, UInt32, ride.start }, { FitLength::totalElapsedTime, UInt32, 25000 },
            { FitLength::lengthType, Enum, 1 }, { FitLength::swimStroke, Enum, 2 } });
    ride.lap(0, 6);
    ride.lap(6, 6);
    ride.add(FitMessageNumber::hrv, { { FitHrv::time, UInt16, { 800, 900 } } });
    ride.session(12, 5, 17);
    ride.activity(3600);
    return ride.finish();
}

void readAll(const std::string& bytes)
{
    PKWorkoutDocument workout;
    loadFit(workout, bytes);
    PKMemoryReader reader(bytes, "ride.fit");
    PKDateTime dateTime;
    (void)garminWorkoutDateTime(reader, dateTime);
}

} // namespace

// What they answer matters less than that they do: the sanitizers look on.
TEST(FitDamage, CutAndChangedFilesAreSurvived)
{
    const std::string good = wholeRecording();
    // Every shorter length from 0 up is tried, so the cut falls inside the header, inside
    // definitions and inside values alike.
    for (size_t length = 0; length < good.size(); ++length)
        readAll(good.substr(0, length));

    // A fixed seed makes the same damage in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int round = 0; round < 1000; ++round) {
        std::string changed = good;
        // One to four bytes change: round 0 changes one, round 3 four. A place may be hit twice.
        for (int change = 0; change <= round % 4; ++change)
            changed[random() % changed.size()] = char(random());
        // Without a size there is no checksum that would refuse the file.
        std::fill_n(changed.begin() + 4, 4, '\0');
        readAll(changed);
    }
}

TEST(FitDamage, FewBytesCannotAskForAllTheMemory)
{
    // Four messages hold a thousand fields of an app, a million others one byte.
    constexpr int fields = 250;
    FitRecording ride;
    std::vector<FitStoredField> values;
    for (int index = 0; index < 4; ++index)
        for (int number = 0; number < fields; ++number) {
            // The thousand names, "0" to "999", all differ, so no two fields can share a channel
            // by name.
            ride.add(FitMessageNumber::fieldDescription,
                { { FitDescription::developerDataIndex, UInt8, double(index) },
                    { FitDescription::fieldNumber, UInt8, double(number) },
                    { FitDescription::fieldName, std::to_string(index * fields + number) } });
            values.emplace_back(number, UInt8, 1).dataIndex = uint8_t(index);
        }
    for (int index = 0; index < 4; ++index)
        ride.record(index, { { FitRecord::heartRate, UInt8, 100 } },
            { values.begin() + index * fields, values.begin() + (index + 1) * fields });
    const std::string file = ride.finish();
    // The header of 14 bytes and the checksum of 2 are cut off, which makes the 16, so that more
    // messages can follow. The suffix s matters: without it the literal would end at its first
    // zero byte.
    std::string records = file.substr(14, file.size() - 16) + "\x40\0\0\x14\0\1\3\1\2"s;
    for (int message = 0; message < 1'000'000; ++message)
        records += { char(0x80 | (message & 0x1F)), '\x64' };
    PKWorkoutDocument workout;
    EXPECT_TRUE(loadFit(workout, fitFileOfRecords(records)));
    size_t cells = 0;
    for (const auto& [name, channel] : workout.findDataFrame(Channel::heartrate)->channels())
        cells += channel.count();
    // A million rows for each of a thousand fields would be a thousand million cells. The limit
    // leaves room for about 21 full columns.
    EXPECT_LE(cells, 21'000'000);
}
