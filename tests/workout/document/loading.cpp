/*
 * Checks how a workout gets its content: which registered reader loadDocument() calls, what it
 * does to the document around that call, and how a file type is told from the first bytes. The
 * small readers registered here ignore their input and add fixed frames or fail, so the results
 * depend on the loading alone. The last two tests cover what the document does with notes and
 * fields set by hand, such as trimming, default titles and values that stand for nothing.
 */
#include "workout/support.h"

#include "core/encoding/PKReader.h"

using namespace std::string_view_literals;

TEST(WorkoutLoading, TheFileTypeChoosesTheReader)
{
    registerWorkoutReader("good", [](PKWorkoutDocument& workout, PKReader&, std::string&) {
        return workout.addDataFrame(makeFrame({ { Channel::power, { 100, 200 } } }));
    });
    registerWorkoutReader("bad", [](PKWorkoutDocument&, PKReader&, std::string& error) {
        error = "Broken.";
        return false;
    });
    struct Case {
        std::string_view path, type, error;
    };
    // A type that is passed wins over the extension, so "ride.good" fails with the error of the
    // bad reader. The extension is compared without regard to case, and a name without one is as
    // unknown as "xyz".
    const Case cases[] = {
        { "ride.GOOD", "", "" },
        { "ride.xyz", "good", "" },
        { "ride.good", "bad", "Broken." },
        { "ride.xyz", "", "Unknown document type." },
        { "ride", "", "Unknown document type." },
    };
    for (const auto& [path, type, expected] : cases) {
        PKWorkoutDocument workout;
        // Set beforehand to show that loading empties the document first, also when no reader is
        // found or the reader fails.
        workout.setTitle("before");
        PKMemoryReader reader("", path);
        std::string error;
        EXPECT_EQ(workout.loadDocument(reader, type, error), expected.empty()) << path;
        EXPECT_EQ(error, expected) << path;
        EXPECT_EQ(workout.title(), "");
        EXPECT_EQ(workout.recordedLength(), expected.empty() ? 2 : missingValue);
        // The reader adds a frame but no range, so the entire range comes from loadDocument()
        // after a success.
        EXPECT_EQ(workout.entireRange() != nullptr, expected.empty());
    }
}

TEST(WorkoutLoading, RowsOfAnyFileGetInOrder)
{
    registerWorkoutReader("jumbled", [](PKWorkoutDocument& workout, PKReader&, std::string&) {
        workout.editFrames([](PKDataFrameList& frames) {
            auto frame = std::make_unique<PKDataFrame>();
            // The rows are out of order and the power is one value short. Sorted by time they give
            // 100, 200, nothing and 400, as the row at 3 s is the one without power.
            frame->addVector(Channel::elapsedtime, PKVector(std::vector<double> { 1, 4, 2, 3 }));
            frame->addVector(Channel::power, PKVector(std::vector<double> { 100, 400, 200 }));
            EXPECT_TRUE(frames.addFrame(frame));
        });
        return true;
    });
    PKWorkoutDocument workout;
    PKMemoryReader reader("", "ride.jumbled");
    std::string error;
    ASSERT_TRUE(workout.loadDocument(reader, {}, error)) << error;
    EXPECT_EQ(valuesOf(workout, Channel::power), (std::vector<double> { 100, 200, missingValue, 400 }));
    EXPECT_EQ(workout.entireRange()->length(), 4);
}

TEST(WorkoutLoading, FirstBytesTellTheType)
{
    // The sv suffix keeps the length of each literal; without it the bytes of the fit case would
    // end at their first zero. The comment in the tcx case names another type, so the root element
    // must decide and not the first match. A byte order mark and white space before the brace do
    // not hide JSON.
    const std::pair<std::string_view, std::string_view> cases[] = {
        { "zeq4\x1A..."sv, "zeq4" },
        { "zeq4chart\x1A"sv, "" },
        { "ZEQ\x1A"sv, "zeq" },
        { "SRM7"sv, "srm" },
        { "\x1C\x62\x66\x31"sv, "log" },
        { "\x0E\x10\xD9\x07\x00\x00\x00\x00.FIT\x00\x00"sv, "fit" },
        { "<?xml version=\"1.0\"?>\n<pwx>"sv, "pwx" },
        { "<?xml version=\"1.0\"?><!-- pwx --><TrainingCenterDatabase xmlns=\"\">"sv, "tcx" },
        { "\xEF\xBB\xBF \n{\"workoutId\":1}"sv, "json" },
        { "a,b\n1,2"sv, "" },
        { ""sv, "" },
    };
    for (const auto& [bytes, type] : cases)
        EXPECT_EQ(workoutFileTypeFromData(bytes), type) << bytes;
}

TEST(WorkoutNotes, SayWhoWroteThem)
{
    DatedAthlete athlete;
    PKWorkoutDocument workout;
    athlete.addChildDocument(workout);
    // An empty id asks for a new one, which has 32 characters. The text loses the white space at
    // its ends, and CR LF becomes LF.
    const std::string id = workout.addNote("", "  First line\r\nsecond \r\n");
    EXPECT_EQ(id.size(), 32);
    EXPECT_EQ(workout.noteText(id), "First line\nsecond");
    const std::string header = workout.notes().front().headerText();
    EXPECT_TRUE(header.starts_with("Ann Smith wrote ") && header.ends_with(':')) << header;
    EXPECT_EQ(PKWorkoutNote().headerText(), "Unknown Person:");

    workout.setNoteText(id, "changed");
    // An id that is not there yet adds a note, while text of nothing but white space adds none,
    // which makes two notes in the end.
    workout.setNoteText("other", "new");
    workout.addNotesFromText(" \n ");
    EXPECT_EQ(workout.notes().size(), 2);
    EXPECT_EQ(workout.noteText(id), "changed");
    EXPECT_TRUE(workout.removeNote(id));
    EXPECT_FALSE(workout.removeNote(id));
    EXPECT_EQ(workout.noteText("other"), "new");
}

TEST(WorkoutFields, SettersKeepTheRules)
{
    PKWorkoutDocument workout;
    // Midnight is stored as one second past it, which is 1000 ms.
    workout.setStartDateTime({ 2018, 4, 27, 0, 0, 0 });
    EXPECT_EQ(workout.startDateTime().time.millisecondsOfDay(), 1000) << "no time set";
    // The largest 32-bit number and negative ones both mean that there is no id, and are kept as
    // 0.
    for (const auto& [id, expected] : { std::pair(2147483647, 0), { -1, 0 }, { 5, 5 } }) {
        workout.setServiceWorkoutId(id);
        EXPECT_EQ(workout.serviceWorkoutId(), expected);
    }
    // Tags that differ only in case are one tag, and the first spelling stays.
    workout.addTag("Race");
    workout.addTag("race");
    EXPECT_EQ(workout.tags(), PKTagSet { "Race" });

    // The title shown is the first of these that exists: the title, the first line of the
    // description without white space around it, or the sport with the date.
    EXPECT_EQ(workout.documentTitle(), "Other 4/27/2018");
    workout.setDescription("  Long run \r\nalong the river");
    EXPECT_EQ(workout.documentTitle(), "Long run");
    workout.setTitle("Title");
    EXPECT_EQ(workout.documentTitle(), "Title");
}
