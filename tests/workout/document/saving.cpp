/*
 * Saves workouts into a data store and checks the names, contents and notifications that come of
 * it. The fixture registers the document kind, builds the store and hands out workouts under its
 * athlete. A test then saves one with saveDocumentAsNew, which fills in a handle that is later
 * given back with closeDocument. The same string holds the reason when saving fails, so the
 * assertions print it.
 */
#include "core/documents/DocumentFile.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKWriter.h"
#include "support/TestDocuments.h"
#include "support/waitUntil.h"
#include "workout/support.h"

namespace {

// Real workouts in a real data store. Their athlete only counts how often she hears of one.
struct SavedWorkouts : testing::Test {
    SavedWorkouts()
    {
        registerWorkoutDocumentKind(); // before the store registers its own
        store = std::make_unique<TestStore>();
    }
    // The start time is fixed except for the year, so workouts of one year ask for the same file
    // name.
    PKWorkoutDocument* makeWorkout(uint32_t year)
    {
        auto* workout = dynamic_cast<PKWorkoutDocument*>(PKApp::current()->newDocument(workoutExtension));
        store->athlete->addChildDocument(*workout);
        workout->setStartDateTime({ year, 4, 27, 10, 30, 15 });
        return workout;
    }

    std::unique_ptr<TestStore> store;
};

} // namespace

TEST_F(SavedWorkouts, NewOnesGetANameOfTheirOwn)
{
    std::string handles[3];
    PKWorkoutDocument* workouts[3];
    for (int i = 0; i < 3; ++i) {
        workouts[i] = makeWorkout(2018);
        workouts[i]->setTitle("Ride " + std::to_string(i));
        ASSERT_TRUE(workouts[i]->saveDocumentAsNew(handles[i])) << handles[i];
    }
    // The three share the minute 2018-04-27 10:30. The first takes the plain name and the others
    // add a number that starts at 2: #2 for workouts[1], #3 for workouts[2].
    EXPECT_EQ(workouts[0]->path(), store->path("Ann/2018/Ann_2018_04_27_10_30.zeq4"));
    EXPECT_EQ(workouts[2]->path(), store->path("Ann/2018/Ann_2018_04_27_10_30#3.zeq4"));
    EXPECT_EQ(workouts[0]->documentKey(), "2018/Ann_2018_04_27_10_30.zeq4");
    for (int i = 0; i < 3; ++i)
        workouts[i]->closeDocument(handles[i]);

    std::string handle;
    const auto* reopened
        = openAs<PKWorkoutDocument>(store->path("Ann/2018/Ann_2018_04_27_10_30#2.zeq4"), handle);
    ASSERT_TRUE(reopened) << handle;
    EXPECT_EQ(reopened->title(), "Ride 1");
    EXPECT_FALSE(reopened->isModified());
    const_cast<PKWorkoutDocument*>(reopened)->closeDocument(handle);
}

// A new version would write each ride once more, and a household would have it twice.
TEST_F(SavedWorkouts, OlderOnesAreNotMeasuredAnew)
{
    auto& app = *PKApp::current();
    auto* workout = makeWorkout(2018);
    ASSERT_TRUE(workout->addDataFrame(makeFrame({ { Channel::power, { 200, 310, 120 } } })));
    workout->updateDocument(nullptr);
    std::string handle, file, error;
    ASSERT_TRUE(workout->saveDocumentAsNew(handle)) << handle;
    const std::string path = workout->path();
    workout->closeDocument(handle);

    // Their stamp goes on with that of the training levels.
    ASSERT_TRUE(app.readFile(path, file, error)) << error;
    PKDecoder records(std::string_view(file).substr(documentMagic(workoutExtension).size()));
    ASSERT_TRUE(records.readNext());
    std::string stamp;
    // There is no break on a match: a field can occur more than once, and the loop keeps the last
    // stamp it meets.
    for (PKDecoder fields(records.valueSpan()); fields.readNext();)
        if (fields.fieldNumber() == Field::computedRangeStamp)
            stamp = fields.stringValue();
    ASSERT_NE(stamp, "");
    // The root record is rebuilt from its own raw bytes with a second, different stamp behind
    // them, so no other field changes.
    PKEncoder older(Field::workoutRoot);
    older.writeRawBytes(records.valueSpan().data(), records.valueSpan().size());
    older.encodeString(Field::computedRangeStamp, stamp + " 00c0ffee00c0ffee"); // the last one counts
    PKMemoryWriter writer;
    ASSERT_TRUE(DocumentFile::write(writer, workoutExtension, older));
    ASSERT_TRUE(app.writeFile(path, writer.bytes(), error)) << error;

    auto* reopened = openAs<PKWorkoutDocument>(path, handle);
    ASSERT_TRUE(reopened) << handle;
    // The update meets a stamp unlike the one it wrote, yet it must leave the document unmodified.
    reopened->updateDocument(nullptr);
    EXPECT_FALSE(reopened->isModified());
    reopened->closeDocument(handle);
}

TEST_F(SavedWorkouts, OnesThatCannotBeSavedSayWhy)
{
    std::string error;
    // A plain file takes the place of the folder that a workout of 1999 needs, so saving has to
    // fail.
    ASSERT_TRUE(PKApp::current()->writeFile(store->path("Ann/1999"), "no folder", error)) << error;
    auto* workout = makeWorkout(1999);
    std::string handle;
    EXPECT_FALSE(workout->saveDocumentAsNew(handle));
    EXPECT_NE(handle, "");
    // A failed save leaves no handle to close. The workout is dropped with discardDocument instead
    // and must be gone from the open documents.
    EXPECT_EQ(workout->handleCount(), 0);
    workout->discardDocument();
    for (const auto* open : PKApp::current()->openDocuments())
        EXPECT_NE(open->documentType(), DocumentKind::workout);
}

TEST_F(SavedWorkouts, AnUpdateSavesOnceAndTellsTheAthlete)
{
    auto* workout = makeWorkout(2017);
    std::string handle;
    ASSERT_TRUE(workout->saveDocumentAsNew(handle)) << handle;
    ASSERT_TRUE(workout->addDataFrame(makeFrame({ { Channel::power, std::vector<double>(100, 200) } })));
    workout->startUpdateDocument();
    // Updates and saves each hold the document open.
    const auto isQuiet = [&] {
        // Both conditions are read under one lock. The count of 1 is the handle that the test
        // itself holds from saveDocumentAsNew.
        PKSharedLock lock("test", PKApp::current()->documentMutex());
        return workout->handleCount() == 1 && !workout->isModified();
    };
    EXPECT_TRUE(waitUntil(isQuiet));
    // 100 samples of one second at 200 W make 100 * 200 = 20000 J.
    EXPECT_EQ(workout->entireRange()->metricValue(Metric::work), 20000);
    // Taken after the first update has settled, so that anything told later must come from the
    // second one.
    const int told = store->athlete->updates;
    workout->startUpdateDocument();
    EXPECT_TRUE(waitUntil(isQuiet));
    EXPECT_EQ(store->athlete->updates, told) << "nothing had changed";
    workout->closeDocument(handle);
}
