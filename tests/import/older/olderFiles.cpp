/*
 * Tests the readers of the older workout, athlete and application files and of the calendar text.
 * Bytes are either spelled in hex through spelledBytes or made by the writers of
 * olderProductFiles.h. They go through loadOlderBytes or LoadedWorkout into a document, whose
 * fields, channels and ranges are then compared. isReadToItsEnd pairs a load of the whole bytes
 * with one that lacks the last byte, which shows that a reader stays in step up to the end. Other
 * tests damage the bytes and expect a certain error, or simply that the load ends.
 */
#include "import/older/olderFiles.h"

#include "import/LoadedWorkout.h"
#include "import/older/PKLegacyArchiveReader.h"
#include "import/olderProductFiles.h"
#include "support/TestLibrary.h"

#include <gmock/gmock.h>
#include <sstream>

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pointwise;

namespace {

// "00*14" is 14 zero bytes.
std::string spelledBytes(const std::string& text)
{
    std::string bytes;
    std::istringstream words(text);
    // A longer word has its count from the fourth character on, and stoi stops at the star, so
    // 00*14 appends the byte 0 fourteen times.
    for (std::string word; words >> word;)
        bytes.append(word.size() > 2 ? std::stoul(word.substr(3)) : 1, char(std::stoi(word, nullptr, 16)));
    return bytes;
}

// Spelled by hand, so that the readers and the writer of the tests cannot share a misreading.
std::string spelledWorkout()
{
    // The version 1F is 31, and the time A0 AD 39 is 3780000 hundredths of a second, which is
    // 10:30. The 32 packed bytes start with D0 07: a 0 bit that announces an interval, then 1000
    // ms, since 0x07D0 is 2000, or 1000 shifted by one bit.
    return spelledBytes(R"(
        5A 45 51 1A 1F 00 00 00 8F 9A 00 00 03 54 FC 72 00 03 50 44 41 06 00 00 00 00 A0 0F 00 00 03 52 6F 65
        03 41 6E 6E A0 AD 39 00 A0 0F 00*14 FA 00*11 52 1C 00*34 03 00 00 00
        00*372 01 00 05 00*11 05 4C 61 70 20 31 00 00 00 00 00 01 00 00 00 02 00*19
        03 00 20 00 D0 07 00 00 00 88 0C E8 03 80 F3 FF FF 7F F4 01 80 0C 00 40 1F 00 00 00 90 25 A0 0F 80 FF
        FF 03 0B 0C
        8F 9A 00*7 01 00*12 40 4A 40 00*8 4D 00 00 00)");
}

// Without a reason from the caller the error goes to a local string, so loadDocument has somewhere
// to write in both cases.
bool loadOlderBytes(PKDocumentBase& document, const std::string& bytes, std::string* reason = nullptr)
{
    registerImport();
    PKMemoryReader reader(bytes);
    std::string error;
    return document.loadDocument(reader, "zeq", reason ? *reason : error);
}

// It loads, and would not without its last byte.
template <class Document> bool isReadToItsEnd(Document& document, const std::string& bytes)
{
    // The shortened bytes get a document of their own, so that nothing a failed load leaves behind
    // can pass for a result of the second one. The bytes must not be empty.
    Document shorter;
    std::string error;
    return !loadOlderBytes(shorter, bytes.substr(0, bytes.size() - 1), &error)
        && error == "The file is cut short." && loadOlderBytes(document, bytes);
}

// Spells a range as its name and start+length, followed by lap, linked or hers where these apply,
// so that one comparison covers them all. The range over the entire workout is left out. Only the
// id 7 shows as linked.
std::vector<std::string> madeRanges(const PKWorkoutDocument& workout)
{
    std::vector<std::string> ranges;
    for (const auto& range : workout.ranges())
        if (range != workout.entireRange())
            ranges.push_back(
                formatString("%s %g+%g%s%s%s", range->displayName(), range->start(), range->length(),
                    range->hasTag(RangeTag::device) ? " lap" : "", range->hasTag("Linked 7") ? " linked" : "",
                    range->kind() == PKWorkoutRangeItem::Kind::User ? " hers" : ""));
    return ranges;
}

} // namespace

TEST(OlderArchive, ReadsTheLongFormsAndRefusesWhatItCannot)
{
    // The string has the long form: FF, FF FF, then the length 3 in four bytes. It ends at its
    // zero byte, so the 42 behind it is read but lost. The count is FF FF and then 10 27 00 00,
    // which is 10000. The three low bits of FD are 101, hence 5, and the next number starts at a
    // fresh byte.
    const std::string bytes
        = spelledBytes("FF FF FF 03 00 00 00 41 00 42  FF FF 10 27 00 00  FD 07 00 FF"
                       " FF FF 01 00 01 00 41  01 80  FF FF 01 00 01 00 42  FF 7F 04 00 00 80");
    PKLegacyArchiveReader archive(bytes);
    EXPECT_EQ(archive.readString(), "A");
    EXPECT_EQ(archive.readCount(), 10000u);
    EXPECT_EQ(archive.readBits(3), 5);
    EXPECT_EQ(archive.readUInt16(), 7);
    EXPECT_EQ(archive.readBits(-8), -1);
    // Classes and objects share one numbering. A is class 1 with the objects 2 and 3, so B is
    // class 4, and the last tag refers to it in the long form, 0x7FFF followed by 0x80000004.
    for (const char* name : { "A", "A", "B", "B" })
        EXPECT_EQ(archive.readClassTag(), name);
    EXPECT_FALSE(archive.hasFailed());

    // In turn: zero, a number without the class bit, a class that has not been named yet, and half
    // a tag.
    for (const char* spelled : { "00 00", "05 00", "01 80", "FF" }) {
        const std::string tag = spelledBytes(spelled);
        PKLegacyArchiveReader bad(tag);
        bad.readClassTag();
        EXPECT_TRUE(bad.hasFailed()) << spelled;
    }
    // Taken as a length, 0xFEFF would be 65279, and 70000 bytes follow, so the first string is
    // refused for its form and not for want of bytes. The other two announce more bytes than there
    // are.
    for (const char* spelled : { "FF FE FF 00*70000", "FF FF FF FF FF FF 7F 41", "02 41" }) {
        const std::string text = spelledBytes(spelled);
        PKLegacyArchiveReader bad(text);
        bad.readString();
        EXPECT_TRUE(bad.hasFailed()) << spelled;
    }
}

TEST(OlderWorkout, SpelledByHandLoads)
{
    // Catches a slip in the hex, because the offsets in the next test count on these 606 bytes.
    ASSERT_EQ(spelledWorkout().size(), 606u);
    const LoadedWorkout ride(spelledWorkout(), "ZEQ");
    ASSERT_TRUE(ride.succeeded) << ride.error;
    const PKWorkoutFields fields = ride.document.fields();
    EXPECT_EQ(fields.sport, "Road Bike");
    EXPECT_EQ(fields.firstName + ' ' + fields.lastName, "Ann Roe");
    EXPECT_EQ(fields.start, PKDateTime(2009, 5, 1, 10, 30, 0));
    EXPECT_EQ(fields.description, "Tür");
    EXPECT_THAT(fields.tags, ElementsAre("Race", "SRM PCIV"));
    EXPECT_EQ(fields.athleteValues.thresholdPower, 250);
    EXPECT_EQ(fields.athleteValues.weight, 72.5);
    EXPECT_EQ(fields.completed, PKWorkoutTotals { .stress = 52.5 });
    EXPECT_EQ(fields.serviceWorkoutId, 77);
    EXPECT_THAT(ride.channel("elapsedtime"), ElementsAre(1, 2, 4));
    // The missing power has all its 12 bits set. The missing elevation below is the greatest
    // signed number of 20 bits.
    EXPECT_THAT(ride.channel("power"), ElementsAre(200, missingValue, 300));
    EXPECT_THAT(ride.channel("elapseddistance"), Pointwise(DoubleNear(1e-9), { 0.01, 0.02, 0.04 }));
    EXPECT_THAT(ride.channel("elevation"), ElementsAre(-5, 10, missingValue));
    EXPECT_THAT(madeRanges(ride.document), ElementsAre("Lap 1 1+3 lap"));
    EXPECT_EQ(ride.document.originalFileType(), "");
}

TEST(OlderWorkout, SaysWhyItFails)
{
    // Overwrites without changing the length, so the offsets hold for each case.
    const auto changed
        = [](size_t at, std::string_view bytes) { return spelledWorkout().replace(at, bytes.size(), bytes); };
    // The changes hit a packed sample byte while the sum stays as it was; the version, since a
    // space is 32; the third byte of the date; a number behind the samples, which becomes
    // 0x7FFFFFFF; and the count of samples, 65534 for only 32 packed bytes.
    const std::pair<std::string, const char*> cases[] = {
        { changed(540, "\x89"), "checksum" },
        { changed(4, " "), "too new" },
        { changed(10, "\x02"), "date" },
        { changed(582, "\xFF\xFF\xFF\x7F"), "cut short" },
        { changed(531, "\xFE\xFF"), "samples are damaged" },
        { "[Workout]\r\nDate=20080315\r\n", "text form" },
    };
    for (const auto& [bytes, reason] : cases) {
        const LoadedWorkout ride(bytes, "zeq");
        EXPECT_FALSE(ride.succeeded) << reason;
        EXPECT_THAT(ride.error, HasSubstr(reason));
    }
}

// Goes through the versions of three formats in one loop. Workouts run up to 31, application files
// to 11 and athlete files to 10, hence the two places that continue early. A comparison with
// version marks where the writer gains a field: a workout before version 2 holds no sport, for
// example, and comes out as Road Bike.
TEST(OlderFiles, OfEveryVersionAreReadToTheirLastByte)
{
    const PKDate day(2009, 1, 1);
    for (const bool withCaches : { false, true })
        for (int version = 0; version <= 31; ++version) {
            SCOPED_TRACE(version);
            PKWorkoutDocument workout;
            ASSERT_TRUE(isReadToItsEnd(workout,
                OlderWorkoutFile { .version = version, .withCaches = withCaches, .sport = 3, .stress = 9 }
                    .bytes()));
            const PKWorkoutFields fields = workout.fields();
            EXPECT_EQ(fields.sport, version < 2 ? "Road Bike" : "Run");
            EXPECT_EQ(fields.athleteValues.weight, 72.5);
            EXPECT_EQ(fields.deviceModel, "PCIV");
            // The file holds 3000000 cm in each version, hence 30, but the stress only from
            // version 29 on.
            EXPECT_EQ(
                fields.completed, (PKWorkoutTotals { version < 29 ? missingValue : 9, missingValue, 30 }));
            EXPECT_EQ(fields.serviceWorkoutId, version < 31 ? 0 : 77);
            EXPECT_THAT(valuesOf(workout, "cadence"), ElementsAre(90, 91, 92));
            EXPECT_THAT(madeRanges(workout), ElementsAre("Lap 1 1+3 lap"));
            if (version > 11)
                continue;

            PKHomeDocument home;
            ASSERT_TRUE(isReadToItsEnd(
                home, OlderApplicationFile { .version = version, .withCaches = withCaches }.bytes()));
            ASSERT_EQ(home.athleteCount(), 2u);
            // The file has Smith first. The order ignores case, as a capital S would otherwise
            // come before a small a.
            EXPECT_EQ(home.athletes()[0]->lastName, "adams ");
            EXPECT_EQ(home.athletes()[1]->tags.contains("Team"), version >= 8);
            EXPECT_EQ(home.serviceAccounts().size(), version >= 3 ? 1u : 0u);
            EXPECT_EQ(home.athleteLink("Smith, Ann"), version >= 10 ? "Smith, A." : "");
            // The file holds --- for this athlete, which means that there is no link.
            EXPECT_EQ(home.athleteLink("adams,"), "");
            if (version > 10)
                continue;

            PKAthleteDocument athlete;
            ASSERT_TRUE(isReadToItsEnd(
                athlete, OlderAthleteFile { .version = version, .withCaches = withCaches }.bytes()));
            athlete.fillDefaultSettings();
            EXPECT_EQ(athlete.gender(), version < 3 ? "female" : "male");
            EXPECT_EQ(athlete.tagSet().contains("Own"), version >= 9);
            EXPECT_EQ(athlete.datedValue("sftp", day), 300);
            EXPECT_EQ(athlete.datedValue("thr", day), 165);
            // The writer puts this value 20 above the threshold of 165.
            EXPECT_EQ(athlete.datedValue("mhr", day), 185);
            // Versions 3 and 7 store the pace as a double and the others as an integer, with the
            // same outcome.
            EXPECT_NEAR(athlete.datedValue("tpace", day), 3.728, 0.0005);
        }
}

TEST(OlderFiles, EndAtOnceWhereverAHugeCountStands)
{
    // One pattern is a huge number of four bytes, the other the FF FF that opens a long count and
    // then the same number. Both are laid over one offset after another, as far as six bytes fit.
    // The results are not compared, since damage may fall on bytes that readers skip; what counts
    // is that each load returns.
    const auto damageEverywhere = [](PKDocumentBase&& document, const std::string& good) {
        for (size_t at = 0; at + 6 <= good.size(); ++at)
            for (const std::string_view count : { "\xFF\xFF\xFF\x7F", "\xFF\xFF\xFF\xFF\xFF\x7F" })
                loadOlderBytes(document, std::string(good).replace(at, count.size(), count));
    };
    damageEverywhere(PKWorkoutDocument(), OlderWorkoutFile().bytes());
    damageEverywhere(PKAthleteDocument(), OlderAthleteFile().bytes());
    damageEverywhere(PKHomeDocument(), OlderApplicationFile().bytes());
}

// The same letter changes its width and unit with the version. 2047 fills the 11 bits of power in
// version 2 and is missing, but is a plain value in the 12 bits of version 3. Elevation counts
// tenths by version 7. The letters E and ? take no bits, and a second H is read but dropped. In
// the long last row the value comes out right only if the fields before it are read with the right
// widths.
TEST(OlderWorkout, FieldsBecomeValuesByVersion)
{
    const struct {
        int version;
        const char* letters;
        // The file does not store these. The reader has to derive them from version and letter, so
        // a wrong width here puts it out of step.
        std::vector<int> widths;
        // Packing keeps the low bits of a negative number. A position counts 180 degrees as 1 <<
        // 31, so -(1 << 29) is -45.
        std::vector<int64_t> fields;
        const char* channel;
        double value;
    } cases[] = {
        { 2, "P", { 11 }, { 2047 }, "power", missingValue },
        { 3, "P", { 12 }, { 2047 }, "power", 2047 },
        { 3, "A", { 14 }, { 0x1FFF }, "elevation", missingValue },
        { 3, "A", { 14 }, { -100 }, "elevation", -100 },
        { 7, "A", { 16 }, { -100 }, "elevation", -10 },
        { 8, "D", { 11 }, { 5 }, "elapseddistance", 0.005 },
        { 9, "D", { 11 }, { 5 }, "elapseddistance", 0.00005 },
        { 11, "D", { 22 }, { 5 }, "elapseddistance", 0.00005 },
        { 31, "G", { 32, 32 }, { 1 << 30, -(1 << 29) }, "longitude", -45 },
        { 31, "G", { 32, 32 }, { INT32_MAX, 0 }, "latitude", missingValue },
        { 31, "S", { 11 }, { 2000 }, "speed", missingValue },
        { 31, "EST", { 11, 11 }, { 1, 305 }, "torque_hub", 30.5 },
        { 31, "H?HC", { 8, 8, 8 }, { 1, 2, 3 }, "heartrate", 1 },
        { 31, "H?HC", { 8, 8, 8 }, { 1, 2, 3 }, "cadence", 3 },
        { 31, "W^+RVOK!", { 11, 20, 8, 11, 11, 11, 12, 8 }, { 1, 2, 3, 4, 5, 6, 7, 150 }, "target_heartrate",
            150 },
    };
    for (const auto& [version, letters, widths, fields, channel, value] : cases) {
        const OlderWorkoutFile file {
            .version = version, .letters = letters, .widths = widths, .samples = { { 1000, fields } }
        };
        EXPECT_THAT(LoadedWorkout(file.bytes(), "zeq").channel(channel), ElementsAre(DoubleNear(value, 1e-9)))
            << version << letters;
    }
}

TEST(OlderWorkout, AStepWithoutADistanceAddsNothing)
{
    // 0x3FFFFF sets all 22 bits, so the second step has no distance and the total stays at 500 cm,
    // or 0.005 km.
    const OlderWorkoutFile file { .version = 11,
        .letters = "D",
        .widths = { 22 },
        .samples = { { 1000, { 500 } }, { 1000, { 0x3FFFFF } } } };
    EXPECT_THAT(LoadedWorkout(file.bytes(), "zeq").channel("elapseddistance"), ElementsAre(0.005, 0.005));
}

// The first sample lasts no time and the last one 400000 seconds, so only samples 1 and 2 are
// stored, ending at 1 and 3 seconds. Ranges are cut to them: -4 to 1 becomes 0+1, and 1 to 99
// becomes 0+3. Those of kind 2, those that run backwards and those without a stored sample vanish.
// An empty name becomes Range, and Lap3 without a space gets no lap tag.
TEST(OlderWorkout, RangesFollowTheSamplesThatAreStored)
{
    const OlderWorkoutFile file {
        .samples = { { 0, { 1, 1 } }, { 1000, { 2, 2 } }, { 2000, { 3, 3 } }, { 400'000'000, { 4, 4 } } },
        .ranges = { { "Lap3", -4, 1 }, { "", 2, 2, 1, 1, 7 }, { "Beyond", 1, 99 }, { "Kind", 1, 2, 2 },
            { "Backwards", 2, 1 }, { "Late", 3, 3 }, { "Outside", 4, 9 } },
    };
    const LoadedWorkout ride(file.bytes(), "zeq");
    EXPECT_THAT(ride.channel("heartrate"), ElementsAre(2, 3));
    EXPECT_THAT(madeRanges(ride.document), ElementsAre("Lap3 0+1", "Range 1+2 linked hers", "Beyond 0+3"));
}

// The laps count the samples of the file, which do not say how long somebody stood still.
TEST(OlderWorkout, AStopIsNotRidden)
{
    const auto load = [](const std::vector<uint64_t>& intervals) {
        // The empty list replaces the three default samples.
        OlderWorkoutFile file { .samples = {}, .ranges = { { "Lap 1", 0, 1 }, { "Lap 2", 2, 3 } } };
        for (const uint64_t interval : intervals)
            file.samples.push_back({ interval, { 120, 90 } });
        return std::make_unique<LoadedWorkout>(file.bytes(), "zeq");
    };
    // Sample 2 comes 600 seconds after sample 1, at 610. It keeps the usual 5 seconds, and the 595
    // before it become one missing sample that ends at 605. Lap 2 still starts at 10, so it
    // includes the stop.
    const auto stop = load({ 5000, 5000, 600'000, 5000 });
    EXPECT_THAT(stop->channel("elapsedtime"), ElementsAre(5, 10, 605, 610, 615));
    EXPECT_THAT(stop->channel("heartrate"), ElementsAre(120, 120, missingValue, 120, 120));
    EXPECT_THAT(madeRanges(stop->document), ElementsAre("Lap 1 0+10 lap", "Lap 2 10+605 lap"));

    // A step of 30 seconds among steps of 5 is no stop, and neither are steps of 60 seconds
    // throughout.
    EXPECT_THAT(load({ 5000, 30'000, 5000 })->channel("elapsedtime"), ElementsAre(5, 35, 40));
    EXPECT_THAT(load({ 60'000, 60'000, 60'000 })->channel("elapsedtime"), ElementsAre(60, 120, 180));
}

TEST(OlderWorkout, OfTheTextFormHasOnlyADate)
{
    PKDateTime start;
    // A space before the section and a key in small letters do no harm, but a date in a later
    // section does not count.
    PKMemoryReader dated(" [Workout]\r\nName=x\r\ndate=20080315\r\n"),
        late("[Workout]\n[B]\nDate=20080315\n");
    EXPECT_TRUE(zeqWorkoutDateTime(dated, start));
    EXPECT_EQ(start, PKDateTime(2008, 3, 15, 0, 0, 0));
    EXPECT_FALSE(zeqWorkoutDateTime(late, start));
}

// This one and the next were spelled by somebody who had not seen the writer.
TEST(OlderAthlete, SpelledByHandLoads)
{
    // The fourth set of zones names its class as 01 80, which is class 1 of the file, CPowerZones.
    // The day numbers 17 9A and 8F 9A lie 120 days apart, on 1 January and 1 May 2009. They bring
    // 300 and 310, and the new value holds from its own day on.
    const std::string bytes = "Marrowbright Athlete File\x1A" + spelledBytes(R"(
        0A 00 00 00  03 4D FC 68  04 20 41 6E 6E  01 00 00 00 03 55 32 33  01 00 00 00  00*16
        04 00
        FF FF 01 00 0B 00 43 50 6F 77 65 72 5A 6F 6E 65 73
            01 00 00 00 17 9A 00 00 01 00 01 00 00 00 02 4C 31 00 96 00 00 00  01 00 00 00 2C 01 00 00
        FF FF 01 00 0F 00 43 48 65 61 72 74 72 61 74 65 5A 6F 6E 65 73
            01 00 00 00 17 9A 00 00 00 00  01 00 00 00 A5 00 00 00 BE 00 00 00
        FF FF 01 00 0A 00 43 50 61 63 65 5A 6F 6E 65 73
            01 00 00 00 17 9A 00 00 00 00  02 00 00 00 10 27 00 00 00*4
        01 80
            01 00 00 00 8F 9A 00 00 00 00  01 00 00 00 36 01 00 00
        01 00 FF FF 01 00 10 00 43 52 69 64 65 4E 6F 74 65 73 43 6F 6E 66 69 67
            02 00 00 00 01 4E 01 00 00 00 07 00 00 00
        01 00 08 55 53 45 52 4E 41 4D 45 03 61 6E 6E
        03 00 00 00 01 00 00 00 00*4 01 78 00*8
        00*20)");
    PKAthleteDocument athlete;
    ASSERT_TRUE(isReadToItsEnd(athlete, bytes));
    const PKAthleteFields fields = athlete.fields();
    EXPECT_EQ(fields.lastName + ", " + fields.firstName, "Müh, Ann");
    EXPECT_THAT(fields.tags, ElementsAre("U23"));
    EXPECT_EQ(fields.gender, "male");
    EXPECT_EQ(fields.serviceLoginName, "ann");
    EXPECT_EQ(athlete.datedValue("sftp", { 2009, 4, 30 }), 300);
    EXPECT_EQ(athlete.datedValue("sftp", { 2009, 5, 1 }), 310);
    EXPECT_EQ(athlete.datedValue("thr", { 2009, 1, 1 }), 165);
    EXPECT_EQ(athlete.datedValue("mhr", { 2009, 1, 1 }), 190);
    EXPECT_NEAR(athlete.datedValue("tpace", { 2009, 1, 1 }), 3.728, 0.001);
}

TEST(OlderApplicationFile, SpelledByHandLoads)
{
    const std::string bytes = "Marrowbright Application File\x1A" + spelledBytes(R"(
        0B 00 00 00  00  04 43 4F 4D 31  00*4  00  00*16  8F 9A 00 00
        02 00 00 00
            04 52 6F 65 20 03 41 6E 6E 01 00 00 00 03 55 32 33 00*4
            03 44 6F 65 00 00*4 00*4
        8F 9A 00 00  00 00  00 00
        03 00 08 55 53 45 52 4E 41 4D 45 02 63 6F  08 50 41 53 53 57 4F 52 44 02 70 77  04 33 32 30 34 01 31
        00
        01 00 00 00 01 00 05 00 00 00 01 78
        01 00 00 00 03 57 51 41 01 00 00 00 00 01 00 00 00 02 00 00 00 00 00 00*4 01 00 00 00 01 79 00*8
        02 00 08 52 6F 65 2C 20 41 6E 6E 06 52 6F 65 2C 20 41  05 44 6F 65 2C 20 03 2D 2D 2D)");
    PKHomeDocument home;
    ASSERT_TRUE(isReadToItsEnd(home, bytes));
    ASSERT_EQ(home.athletes().size(), 2);
    EXPECT_EQ(home.athletes()[0]->lastName, "Doe");
    // The space behind Roe in the file stays in the last name, yet the link below is found under
    // the name without it.
    EXPECT_EQ(home.athletes()[1]->lastName, "Roe ");
    EXPECT_THAT(home.athletes()[1]->tags, ElementsAre("U23"));
    ASSERT_EQ(home.serviceAccounts().size(), 1);
    EXPECT_EQ(home.serviceAccounts()[0].userName + ' ' + home.serviceAccounts()[0].password, "co pw");
    EXPECT_EQ(home.athleteLink("Roe, Ann"), "Roe, A");
    EXPECT_EQ(home.athleteLink("Doe,"), "");
}

TEST(OlderAthlete, KeepsOnlyThresholdsThatMakeSense)
{
    // Of the power values only the one of 1970 counts. The one with an empty date gives way to it,
    // 0 is no threshold, and the day after tomorrow is refused, so 280 still holds three days from
    // now. A pace of 0 leaves the default of 4.66.
    const OlderAthleteFile file { .zones
        = { { "CPowerZones", { 1970, 1, 1 }, 280 }, { "CPowerZones", {}, 300 },
            { "CPowerZones", { 2005, 1, 1 }, 0 }, { "CPaceZones", {}, 0 },
            { "CPowerZones", PKDate::today() + 2, 400 } } };
    PKAthleteDocument athlete;
    ASSERT_TRUE(loadOlderBytes(athlete, file.bytes()));
    athlete.fillDefaultSettings();
    EXPECT_EQ(athlete.datedValue("sftp", PKDate::today() + 3), 280);
    EXPECT_EQ(athlete.datedValue("tpace", PKDate::today()), 4.66);
}

TEST(OlderAthlete, LoginIsStoredOnlyFromAWholeFileAndLosesNoPassword)
{
    const TestLibrary library;
    const std::string whole
        = OlderAthleteFile { .texts = { { "USERNAME", "ann" }, { "PASSWORD", "p" } } }.bytes();
    PKAthleteDocument athlete;
    // The login stands before the end of the file, so a reader that stored it at once would leave
    // an account behind here.
    EXPECT_FALSE(loadOlderBytes(athlete, whole.substr(0, whole.size() - 1)));
    EXPECT_TRUE(library.home->serviceAccounts().empty());
    EXPECT_TRUE(loadOlderBytes(athlete, whole));
    // The same login without a password must not wipe the password that is already stored.
    EXPECT_TRUE(loadOlderBytes(athlete, OlderAthleteFile { .texts = { { "USERNAME", "ann" } } }.bytes()));
    EXPECT_EQ(athlete.fields().serviceLoginName, "ann");
    EXPECT_EQ(library.home->serviceAccounts().at(0).password, "p");
}

TEST(OlderCalendar, GivesTheStressOfRowsThatHaveOne)
{
    // Rows count only below the [Workouts] heading, so early.zeq is left out. Names are trimmed
    // and compared without case, so the later row of a.zeq wins with 523 tenths, or 52.3. An
    // escaped comma belongs to the name, and 0 is a value. An empty or negative stress gives none,
    // and neither does the last row, which breaks off at its backslash.
    const std::string text = calendarRow("early.zeq", "10") + " [Workouts] \r\n" + calendarRow("a.zeq", "1")
        + calendarRow(" A.ZEQ ", "523") + calendarRow("T\xFCr\\,.zeq", "0") + calendarRow("empty.zeq", "")
        + calendarRow("less.zeq", "-5") + "1,2,short.zeq\\";
    PKMemoryReader reader(text);
    EXPECT_EQ(readCalendarTss(reader), (CalendarTss { { "a.zeq", 52.3 }, { "Tür,.zeq", 0 } }));
}
