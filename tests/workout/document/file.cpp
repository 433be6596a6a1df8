/*
 * Writes workouts to memory, loads them again and compares either the fields or the bytes. The
 * helpers write() and load() carry the data between documents, and fill() makes a workout with
 * fields, samples, a lap, a note and an original file. Comparing bytes also shows that measuring a
 * loaded workout again, or in other circumstances, leaves its file as it was. The remaining tests
 * load files that are cut off, overwritten, too old or of another kind.
 */
#include "workout/support.h"

#include "core/app/PKApp.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKWriter.h"
#include "metrics/levelSupport.h"

#include <algorithm>

namespace {

std::string write(PKWorkoutDocument& workout)
{
    PKMemoryWriter writer;
    EXPECT_TRUE(workout.writeDocument(writer));
    return writer.takeBytes();
}

// Passes no type, so the extension of the name has to choose the reader.
bool load(PKWorkoutDocument& workout, std::string_view bytes, std::string& error)
{
    PKMemoryReader reader(bytes, "ride.zeq4");
    return workout.loadDocument(reader, {}, error);
}

// The text has an umlaut and a CR LF, and the power a missing sample, so that the round trip
// covers these too. An ASSERT that fails in here ends this function but not the test that called
// it.
void fill(PKWorkoutDocument& workout)
{
    workout.setStartDateTime({ 2018, 4, 27, 10, 30, 15 });
    workout.editFields([](PKWorkoutFields& fields) {
        fields.title = "Intervals ü";
        fields.sport = Sport::roadBike;
        fields.description = "4 x 8 min\r\nlegs fine";
        fields.recordingInterval = 1;
        fields.planned = { 80, 5400, 45.5, 900000 };
        fields.completed.stress = 91;
        fields.serviceWorkoutId = 4711;
        fields.serviceHasDeviceFile = true;
        fields.serviceSnapshot.title = "Intervals";
        fields.serviceSnapshot.actualMetres = 45123;
        fields.serviceSnapshot.totals.work = 812000;
        fields.tags = { "race", "Hills" };
        fields.athleteValues.thresholdPower = 251.5;
    });
    ASSERT_TRUE(workout.addDataFrame(makeFrame(
        { { Channel::power, { 200, missingValue, 310, 120 } }, { Channel::cadence, { 90, 0, 80, 70 } } })));
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::hrv, { 0.8, 0.9 } } }, 0.85)));
    auto lap = std::make_shared<PKWorkoutRangeItem>(
        "Lap 1", workout.newRangeId(), PKWorkoutRangeItem::Kind::Device, 0.5, 2);
    lap->addTag(RangeTag::device);
    ASSERT_TRUE(workout.addRange(lap));
    workout.addNote("note", "Well done");
    workout.setOriginalFile("fit", "0123456789");
    // Comes last, so that the metrics of the lap and the ranges found by measuring are in the
    // document before it is written.
    workout.updateDocument(nullptr);
}

// Has a number that an older program has drawn.
struct OlderRange : PKWorkoutRangeItem {
    // Copies a range and changes just its number. The cast is to a reference, so it throws if the
    // range is of another class.
    explicit OlderRange(const PKRangeItemBase& range)
        : PKWorkoutRangeItem(dynamic_cast<const PKWorkoutRangeItem&>(range))
    {
        _identityNumber = 4711;
    }
};

} // namespace

TEST(WorkoutFile, OlderOnesSayOtherwiseThatNoServiceKnowsThem)
{
    PKWorkoutDocument older, read;
    // Edits the fields directly, because setServiceWorkoutId() would already turn this number into
    // 0 and loading would have nothing left to do.
    older.editFields(
        [](PKWorkoutFields& fields) { fields.serviceWorkoutId = fields.serviceAthleteId = 2147483647; });
    std::string error;
    ASSERT_TRUE(load(read, write(older), error)) << error;
    EXPECT_EQ(read.serviceWorkoutId(), 0);
    EXPECT_EQ(read.serviceAthleteId(), 0);
}

TEST(WorkoutFile, KeepsEverythingAndIsWrittenAlike)
{
    PKWorkoutDocument original, copy, third;
    fill(original);
    const std::string first = write(original);
    std::string error;
    ASSERT_TRUE(load(copy, first, error)) << error;
    const std::string second = write(copy);
    ASSERT_TRUE(load(third, second, error)) << error;
    // Compares the files written after one and after two loads. EXPECT_TRUE with == keeps a
    // failure from printing two binary strings.
    EXPECT_TRUE(write(third) == second);

    const PKWorkoutFields before = original.fields(), after = copy.fields();
    EXPECT_EQ(after.start, before.start);
    EXPECT_EQ(after.title, before.title);
    EXPECT_EQ(after.description, before.description);
    EXPECT_EQ(after.planned, before.planned);
    EXPECT_EQ(after.completed, before.completed);
    EXPECT_EQ(after.athleteValues, before.athleteValues);
    EXPECT_EQ(after.tags, before.tags);
    EXPECT_EQ(after.serviceWorkoutId, 4711);
    EXPECT_TRUE(after.serviceHasDeviceFile);
    EXPECT_EQ(after.serviceSnapshot.actualMetres, 45123);
    EXPECT_EQ(after.serviceSnapshot.totals, before.serviceSnapshot.totals);
    EXPECT_EQ(copy.allChannelNames(), original.allChannelNames());
    EXPECT_EQ(valuesOf(copy, Channel::power), valuesOf(original, Channel::power));
    EXPECT_EQ(copy.noteText("note"), "Well done");
    EXPECT_EQ(copy.originalFileType(), "fit");
    EXPECT_EQ(copy.originalFileData(), "0123456789");
    ASSERT_TRUE(copy.findRange("range13"));
    // The lap goes from 0.5 to 2.5 s and a sample lasts one second: half of 200 W gives 100, the
    // missing sample nothing and half of 310 W gives 155, together 255 J.
    EXPECT_EQ(copy.findRange("range13")->metricValue(Metric::work), 255);
    // The lap already has range13, so a loaded document has to go on after the numbers in its
    // file.
    EXPECT_EQ(copy.newRangeId(), "range14");

    third.updateDocument(nullptr);
    EXPECT_TRUE(write(third) == second) << "looking at a workout must not change it";
}

// In a library that two computers share, a cloud would keep both files.
TEST(WorkoutFile, WhoeverMeasuresAWorkoutWritesTheSame)
{
    LeveledAthlete athlete;
    PKWorkoutDocument recorded;
    recorded.setStartDateTime({ 2018, 4, 27, 10, 30, 0 });
    recorded.setSportType(Sport::roadBike);
    // Ten minutes at 245 W stand out from 120 W, enough for both a best effort and an interval.
    // The heights climb by one every 7 s up to 89 and drop back to 0 at row 630.
    std::vector<double> power(1800, 120), heights(1800);
    std::fill(power.begin() + 600, power.begin() + 1200, 245);
    for (size_t row = 0; row < heights.size(); ++row)
        heights[row] = double(row / 7 % 90);
    ASSERT_TRUE(
        recorded.addDataFrame(makeFrame({ { Channel::power, power }, { Channel::elevation, heights } })));

    // Loads a file into a new workout of the athlete, measures it and returns what is written
    // then. The stamp differs from call to call while the expected bytes stay the same. The
    // athlete outlives the local workout, which is therefore removed before the end.
    const auto measured = [&](const std::string& file, uint64_t levelsStamp) {
        athlete.stamp = levelsStamp; // other rides of these weeks are measured already, or not yet
        PKWorkoutDocument workout;
        athlete.addChildDocument(workout);
        std::string error;
        EXPECT_TRUE(load(workout, file, error)) << error;
        workout.updateDocument(nullptr);
        EXPECT_TRUE(workout.findRange("best_power_300"));
        EXPECT_TRUE(workout.findRange("interval_1"));
        athlete.removeChildDocument(workout);
        return write(workout);
    };
    const std::string unmeasured = write(recorded);
    const std::string file = measured(unmeasured, 1);
    EXPECT_TRUE(measured(unmeasured, 2) == file);
    // A file that was measured before must come out unchanged when it is measured again.
    EXPECT_TRUE(measured(file, 3) == file);

    PKWorkoutDocument older;
    std::string error;
    ASSERT_TRUE(load(older, file, error)) << error;
    // The copy is made before the original is removed, and the removal comes before the adding
    // because addRange() refuses an id that is taken. Measuring must then replace the foreign
    // number, or the files would differ.
    const auto interval = std::make_shared<OlderRange>(*older.findRange("interval_1"));
    older.removeRange("interval_1");
    older.addRange(interval);
    EXPECT_TRUE(measured(write(older), 4) == file);
}

TEST(WorkoutFile, DamagedOnesAreRefusedOrReadSafely)
{
    PKWorkoutDocument original, damaged;
    fill(original);
    const std::string whole = write(original);
    std::string error;
    // Each shorter beginning of the file, the empty one included, must be refused. A single
    // overwritten byte may still give a readable file, for example within the title, so no result
    // is expected there; if it loads, the update has to cope with what was read.
    for (size_t at = 0; at < whole.size(); ++at) {
        EXPECT_FALSE(load(damaged, whole.substr(0, at), error)) << at;
        std::string overwritten = whole;
        overwritten[at] = '\xFF';
        if (load(damaged, overwritten, error))
            damaged.updateDocument(nullptr);
    }
}

TEST(WorkoutFile, RefusesWhatItCannotRead)
{
    // Builds a small file by hand: the signature, then a root object with the build and a title.
    const auto fileOf = [](std::string_view build, bool withUnknownField) {
        PKEncoder root(Field::workoutRoot);
        root.encodeString(Field::createdBuild, build);
        root.encodeString(Field::title, "Ride");
        if (withUnknownField) {
            // A value and a nested object under numbers that the reader does not know must be
            // skipped without spoiling the rest.
            root.encodeDouble(4999, 1);
            root.addObject(4998).encodeString(1, "later");
        }
        PKMemoryWriter writer;
        EXPECT_TRUE(writer.writeString("zeq4\x1A") && root.writeTo(writer));
        return writer.takeBytes();
    };
    const std::string old = "Your data was created by build 18, which is not supported by this version of "
        + PKApp::current()->buildText() + '.';
    const std::string good = fileOf("381", true);
    // Build 19 is the oldest that loads, and 18 gets a message of its own. The fifth case puts
    // another signature before the same content, since substr(5) drops the five bytes of
    // "zeq4\x1A".
    const std::pair<std::string, std::string> cases[] = {
        { good, "" },
        { fileOf("19", false), "" },
        { fileOf("18", false), old },
        { good.substr(0, good.size() - 3), "Invalid workout file." },
        { "zeq4chart\x1A" + good.substr(5), "Invalid workout file." },
        { "", "Invalid workout file." },
    };
    for (const auto& [bytes, expected] : cases) {
        PKWorkoutDocument workout;
        std::string error;
        EXPECT_EQ(load(workout, bytes, error), expected.empty());
        EXPECT_EQ(error, expected);
        // A refused file leaves no title behind, even if its title could have been read.
        EXPECT_EQ(workout.title(), expected.empty() ? "Ride" : "");
    }
}
