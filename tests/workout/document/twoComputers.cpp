/*
 * Plays two computers that edit the same workout file and checks that neither loses the other's
 * changes. Each Computer holds its own document for the path, so an edit reaches the other one
 * through the file: one side saves, then the other side saves and takes over what it finds there.
 * The tests therefore depend on the order of the saves, and a save without edits serves to read.
 * The fixture makes the plan they start from, and helpers rewrite it in the older form or read
 * back its notes and power.
 */
#include "core/app/PKNotices.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "support/ComputerWith.h"
#include "support/editElsewhere.h"
#include "support/SaveCounter.h"
#include "support/soakRounds.h"
#include "support/TestDocuments.h"
#include "workout/support.h"

#include <gmock/gmock.h>

#include <random>

// One workout that two computers have open in one folder, each with an object of its own in memory

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

using Computer = ComputerWith<PKWorkoutDocument>;

// A failed read fails the test but does not stop it; the caller goes on with whatever bytes were
// filled in.
std::string bytesOf(const std::string& file)
{
    std::string bytes, error;
    EXPECT_TRUE(PKApp::current()->readFile(file, bytes, error)) << error;
    return bytes;
}

// Turns a file into one as older programs wrote them, without a checksum at its end.
void rewriteAsOlderProgram(const std::string& path)
{
    const std::string file = bytesOf(path);
    // What comes up to and including the first 0x1A byte is kept as it stands, and the records are
    // decoded from behind it.
    const size_t start = file.find('\x1A') + 1;
    PKDecoder records(std::string_view(file).substr(start));
    EXPECT_TRUE(records.readNext());
    // The root keeps its field number, and its fields are copied as raw bytes in their old order.
    // What followed the root in the file is not written back.
    PKEncoder root(records.fieldNumber());
    root.encodeString(Field::sport, ""); // then the field that promises a checksum is not the first
    root.writeRawBytes(records.valueSpan().data(), records.valueSpan().size());
    PKMemoryWriter writer;
    EXPECT_TRUE(writer.writeString(file.substr(0, start)) && root.writeTo(writer));
    std::string error;
    EXPECT_TRUE(PKApp::current()->writeFile(path, writer.bytes(), error)) << error;
}

std::vector<std::string> noteTexts(const PKWorkoutDocument& workout)
{
    std::vector<std::string> texts;
    for (const PKWorkoutNote& note : workout.notes())
        texts.push_back(note.text());
    return texts;
}

// The first sample is enough, since fill gives the three samples of a ride one value. A workout
// without a power channel, such as a plan, gives missingValue.
double powerOf(const PKWorkoutDocument& workout)
{
    const auto frame = workout.findDataFrame(Channel::power);
    return frame ? frame->findVector(Channel::power)->valueAt(0) : missingValue;
}

struct SharedWorkout : testing::Test {
    SharedWorkout()
    {
        registerWorkoutDocumentKind(); // before the store registers its own
        store = std::make_unique<TestStore>();
    }
    // A plan for half past six
    std::string addPlan()
    {
        auto* plan = dynamic_cast<PKWorkoutDocument*>(PKApp::current()->newDocument(workoutExtension));
        store->athlete->addChildDocument(*plan);
        plan->setStartDateTime({ 2026, 5, 1, 6, 30, 0 });
        plan->setSportType(Sport::roadBike);
        plan->setPlannedTotals({ .duration = 3600 });
        std::string handle;
        EXPECT_TRUE(plan->saveDocumentAsNew(handle)) << handle;
        const std::string path = plan->path();
        // The plan is closed and the app idle before the path is handed out, so the computers
        // opened next start from a finished file.
        plan->closeDocument(handle);
        waitUntilIdle();
        return path;
    }
    // As the import does when a ride comes in
    static void fill(PKWorkoutDocument& plan, double power)
    {
        PKWorkoutDocument ride;
        // ASSERT_TRUE needs a function that returns void, and on failure it leaves fill, not the
        // test that called it.
        ASSERT_TRUE(ride.addDataFrame(makeFrame({ { Channel::power, { power, power, power } } })));
        ride.setOriginalFile("fit", std::to_string(power));
        plan.copySensorDataFrom(ride);
        // The start moves from 6:30 to 7:12, by which a test can tell the ride's time from the
        // plan's.
        plan.setStartDateTime({ 2026, 5, 1, 7, 12, 0 });
        plan.fastUpdateDocument();
    }

    std::unique_ptr<TestStore> store;
};

} // namespace

TEST_F(SharedWorkout, APlanThatIsOpenTakesOverItsRide)
{
    for (const bool isOlder : { false, true }) {
        const std::string file = addPlan();
        if (isOlder)
            rewriteAsOlderProgram(file);
        // Both open the plan before the ride comes in, so the laptop still holds a plan without
        // samples when it saves.
        Computer laptop(file), desktop(file);
        fill(*desktop, 250);
        desktop->addNote({}, "Windy");
        desktop->setDescription("Hills");
        desktop->setCompletedTotals({ .stress = 80 });
        ASSERT_TRUE(desktop.save());

        // Counting starts after the desktop has saved, and older notices are thrown away, so what
        // is checked below comes from the laptop's save.
        SaveCounter saves(PKApp::current()->parentFolder(file));
        TestApp::takeNotices();
        laptop->addNote({}, "Tired");
        laptop->setTitle("Climbs");
        std::string error;
        ASSERT_TRUE(laptop->saveDocumentNow(error)) << error;
        EXPECT_FALSE(laptop->isModified());
        laptop.settle();
        // A second write would mean that the laptop saved its own version first and the merged one
        // after it.
        EXPECT_EQ(saves.count(laptop->fileName()), 1);
        EXPECT_THAT(TestApp::takeNotices(), testing::Contains(std::pair(Notice::documentChanged, file)));

        // The desktop has no edits left; this save makes it take over the laptop's note and title.
        ASSERT_TRUE(desktop.save());
        for (const Computer* computer : { &laptop, &desktop }) {
            const PKWorkoutDocument& workout = **computer;
            EXPECT_TRUE(workout.isRecording()) << isOlder;
            EXPECT_EQ(powerOf(workout), 250);
            EXPECT_EQ(workout.entireRange()->length(), 3);
            EXPECT_EQ(workout.startDateTime(), PKDateTime(2026, 5, 1, 7, 12, 0));
            EXPECT_THAT(noteTexts(workout), UnorderedElementsAre("Windy", "Tired"));
            EXPECT_EQ(workout.title(), "Climbs");
            EXPECT_EQ(workout.description(), "Hills");
            EXPECT_EQ(workout.completedTotals().stress, 80);
        }
    }
}

// The end of its file is that of the version before.
TEST_F(SharedWorkout, AnOlderProgramsNoteIsTakenOver)
{
    const std::string file = addPlan();
    rewriteAsOlderProgram(file);
    Computer laptop(file);
    editElsewhere(*laptop, [](PKWorkoutDocument& theirs) { theirs.addNote({}, "Windy"); });
    // The file is rewritten once more after the edit, so the laptop meets the new note in the
    // older form too.
    rewriteAsOlderProgram(file);
    laptop->addNote({}, "Tired");
    ASSERT_TRUE(laptop.save());
    EXPECT_THAT(noteTexts(*laptop), UnorderedElementsAre("Windy", "Tired"));
}

// Who changes a note has read what the other computer had saved of it.
TEST_F(SharedWorkout, ANoteThatIsCorrectedStaysOne)
{
    const std::string file = addPlan();
    Computer laptop(file), desktop(file);
    const std::pair<Computer&, const char*> corrections[] = { { laptop, "Tierd" }, { laptop, "Tird" },
        { desktop, "Tired" }, { desktop, "Very tired" }, { laptop, "Ill" } };
    for (const auto& [writer, text] : corrections) {
        // The name "note" is the same on both computers, so each text replaces the one before. The
        // first step finds no such note and has to create it.
        writer->setNoteText("note", text);
        ASSERT_TRUE(writer.save());
        // Both save after each correction, so the next writer starts from the text just written,
        // also where the turn passes from laptop to desktop.
        for (Computer* reader : { &laptop, &desktop }) {
            ASSERT_TRUE(reader->save());
            EXPECT_THAT(noteTexts(**reader), ElementsAre(text));
        }
    }
}

// A page that shows the workout still has its old words.
TEST_F(SharedWorkout, WordsThatWereCorrectedElsewhereAreTakenOver)
{
    const std::string file = addPlan();
    Computer laptop(file), desktop(file);
    const auto write = [](Computer& computer, const char* title, const char* description) {
        computer->setTitle(title);
        computer->setDescription(description);
        ASSERT_TRUE(computer.save());
    };
    const auto words = [](Computer& computer) { return computer->title() + ": " + computer->description(); };
    write(laptop, "Hils", "Windy");
    // The desktop learns the misspelt title first. Its copy is then old but not edited here, so
    // the correction wins although the desktop saves last.
    ASSERT_TRUE(desktop.save());
    write(laptop, "Hills", "Windy\nand cold");
    desktop->addNote({}, "Tired");
    ASSERT_TRUE(desktop.save());
    EXPECT_EQ(words(desktop), "Hills: Windy\nand cold");

    // What was written here stays, and an empty text never wins.
    write(laptop, "Climbs", "");
    // Both sides have now changed the title since they last agreed. The desktop saves later, and
    // its Mountains stands against Climbs.
    desktop->setTitle("Mountains");
    ASSERT_TRUE(desktop.save());
    EXPECT_EQ(words(desktop), "Mountains: Windy\nand cold");
    ASSERT_TRUE(laptop.save());
    EXPECT_EQ(laptop->title(), "Mountains");
}

// The next sync would take the coach's new words for hers, if it still looked for his old ones.
TEST_F(SharedWorkout, WhatTheServiceHasSaidOfATextComesWithIt)
{
    const std::string file = addPlan();
    Computer laptop(file), desktop(file);
    // The description changes together with what the service said of it, while the snapshot title
    // changes without the workout's own title. The desktop is therefore expected to take over the
    // first and leave the second empty.
    laptop->editFields([](PKWorkoutFields& fields) {
        fields.description = fields.serviceSnapshot.coachComments = "Hard";
        fields.serviceSnapshot.title = "Hills";
    });
    ASSERT_TRUE(laptop.save());
    desktop->addNote({}, "Tired");
    ASSERT_TRUE(desktop.save());
    EXPECT_EQ(desktop->fields().serviceSnapshot.coachComments, "Hard");
    EXPECT_EQ(desktop->fields().serviceSnapshot.title, "") << "goes with the title";
}

TEST_F(SharedWorkout, WhatIsDeletedStaysAway)
{
    const std::string file = addPlan();
    Computer laptop(file), desktop(file);
    laptop->addNote("windy", "Windy");
    laptop->addNote("tired", "Tierd");
    laptop->setCompletedTotals({ .distance = 20 });
    ASSERT_TRUE(laptop.save());
    // The desktop has to know both notes before one is removed, or its later save would not show
    // that an old copy brings nothing back.
    ASSERT_TRUE(desktop.save());
    ASSERT_THAT(noteTexts(*desktop), ElementsAre("Windy", "Tierd"));

    laptop->removeNote("windy");
    laptop->setNoteText("tired", "Tired");
    laptop->setCompletedTotals({});
    ASSERT_TRUE(laptop.save());
    desktop->setTitle("Climbs"); // on a page that still shows the old notes
    ASSERT_TRUE(desktop.save());
    // The laptop reads what the desktop saved. The removed note or the distance of 20 would turn
    // up again here if the old copy had won.
    ASSERT_TRUE(laptop.save());
    EXPECT_THAT(noteTexts(*laptop), ElementsAre("Tired"));
    EXPECT_TRUE(isMissingValue(laptop->completedTotals().distance));
    EXPECT_EQ(laptop->title(), "Climbs");
}

TEST_F(SharedWorkout, ADamagedFileIsKept)
{
    const std::string file = addPlan(), damaged = bytesOf(file).substr(0, 100);
    Computer laptop(file);
    std::string error;
    ASSERT_TRUE(PKApp::current()->writeFile(file, damaged, error)) << error;
    // Saving has to succeed although the file is cut short. The broken bytes are kept beside it
    // under another name, and one message is recorded.
    ASSERT_TRUE(laptop.save());
    EXPECT_EQ(bytesOf(file + ".damaged"), damaged);
    EXPECT_EQ(laptop.told.size(), 1u);
}

// Plans of one day are filled, noted on, saved and closed by turns. Each word is written once.
TEST_F(SharedWorkout, ByTurnsNoRideAndNoNoteIsLost)
{
    constexpr int plans = 3;
    const int steps = soakRounds(600);
    // A fixed seed gives the same sequence of numbers on each run.
    std::mt19937 random(20260501);
    const auto below = [&](size_t end) { return random() % end; };
    std::vector<std::unique_ptr<Computer>> computers; // two for each plan
    for (int plan = 0; plan < plans; ++plan) {
        const std::string file = addPlan();
        for (int i = 0; i < 2; ++i)
            computers.push_back(std::make_unique<Computer>(file));
    }
    // What the end must show: the words that went with no removed note, and for each filled plan
    // the step number, which served as its power.
    std::map<std::string, std::set<std::string>> written; // by file
    std::map<std::string, double> rides;

    for (int step = 0; step < steps; ++step) {
        Computer& computer = *computers[below(computers.size())];
        // The semicolon ends the word, so that a search for "w1;" does not find "w12;".
        const std::string word = 'w' + std::to_string(step) + ';';
        // The list is held for the whole step, because note.text() is still read after removeNote.
        const auto notes = computer->notes();
        switch (below(8)) {
        case 0:
            // The save first brings in a ride that the other computer may have saved. After it
            // isPlan tells whether the plan is still unfilled, so rides gets one value for each
            // file.
            ASSERT_TRUE(computer.save()); // as before a ride comes in
            if (computer->isPlan() && below(4) == 0) {
                rides[computer.file] = step;
                fill(*computer, step);
                ASSERT_TRUE(computer.save());
            }
            break;
        case 1:
            computer->addNote({}, word);
            written[computer.file].insert(word);
            break;
        case 2:
            if (notes.empty())
                break;
            if (const PKWorkoutNote& note = notes[below(notes.size())]; !note.text().empty()) {
                computer->setNoteText(note.name(), note.text() + ' ' + word);
                written[computer.file].insert(word);
            }
            break;
        case 3:
            if (notes.empty())
                break;
            if (const PKWorkoutNote& note = notes[below(notes.size())]; computer->removeNote(note.name())) {
                // The expected words go by the text this computer has. A word that the other one
                // has since added to the same note stays expected and must survive the removal.
                std::erase_if(written[computer.file],
                    [&](const std::string& word) { return note.text().find(word) != std::string::npos; });
                ASSERT_TRUE(computer.save());
                EXPECT_THAT(noteTexts(*computer), testing::Not(testing::Contains(note.text()))) << step;
            }
            break;
        case 4:
            // Nothing is taken out of written, so a save on a full disk may not cost a word.
            computer.saveOnFullDisk();
            break;
        case 5:
            // Words not yet saved stay expected too, so closing and opening must carry them over.
            computer.close();
            computer.open();
            break;
        default:
            ASSERT_TRUE(computer.save());
        }
    }
    // In the first round a computer may save before its partner has written its last edits. The
    // second round brings them to it.
    for (int round = 0; round < 2; ++round)
        for (auto& computer : computers)
            ASSERT_TRUE(computer->save());
    // Without a single ride the comparison of power below would prove little.
    EXPECT_FALSE(rides.empty());
    for (auto& computer : computers) {
        const PKWorkoutDocument& workout = **computer;
        const auto ride = rides.find(computer->file);
        EXPECT_EQ(powerOf(workout), ride == rides.end() ? missingValue : ride->second) << workout.path();
        const std::string notes = joinStrings("\n", noteTexts(workout));
        for (const std::string& word : written[computer->file])
            EXPECT_NE(notes.find(word), notes.npos) << word << ' ' << workout.path();
        EXPECT_TRUE(computer->told.empty());
    }
}
