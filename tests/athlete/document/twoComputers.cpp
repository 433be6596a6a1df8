/*
 * Plays two computers that have one athlete open, and checks what memory, the file and the
 * numbered backups hold after saves in various orders. The fixture makes a library with one
 * athlete who owns one watch; a test opens computers on her file, types or copies, saves and
 * compares. An edit from one side alone is taken over by the other side's next save. Where both
 * have typed, the later save wins, the other version becomes a backup, and a message names it. The
 * random test at the end compares the outcome with its own record.
 */
#include "core/app/PKNotices.h"
#include "core/app/waitUntilIdle.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/saveChanged.h"
#include "core/documents/sideCopies.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "core/keys.h"
#include "support/ComputerWith.h"
#include "support/editElsewhere.h"
#include "support/soakRounds.h"
#include "support/TestLibrary.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include <sys/resource.h>

// One athlete whom two computers have open, each with documents of its own in memory.

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const PKDate may(2026, 5, 1), june(2026, 6, 1);
const PKDevice watch("Garmin", "Forerunner", "77");

struct Computer : ComputerWith<PKAthleteDocument> {
    using ComputerWith::ComputerWith;

    void type(std::string_view key, const PKDate& day, double value)
    {
        (*this)->setDatedValue(value, key, day);
    }
    double says(std::string_view key, const PKDate& day) const { return (*this)->datedValue(key, day, true); }
    void copyFromWatch(const std::string& ride)
    {
        (*this)->editFields([&](PKAthleteFields& fields) { fields.devices[0].copiedFiles.insert(ride); });
    }
};

std::string bytesOf(const std::string& file)
{
    std::string bytes, error;
    EXPECT_TRUE(PKApp::current()->readFile(file, bytes, error)) << file << ": " << error;
    return bytes;
}

double inFile(const std::string& file, std::string_view key, const PKDate& day)
{
    const std::string bytes = bytesOf(file);
    PKMemoryReader reader(bytes);
    PKAthleteDocument athlete;
    std::string error;
    EXPECT_TRUE(athlete.loadDocument(reader, athleteExtension, error)) << file << ": " << error;
    return athlete.datedValue(key, day, true);
}

struct TwoComputers : testing::Test {
    TwoComputers()
    {
        PKAthleteDocument* const ann = library.addAthlete("Smith", "Ann");
        ann->editFields([](auto& fields) { fields.devices = { watch }; });
        // Makes her caches, which all objects of hers in this program share. Where the computers' and the
        // library's own made them, they would keep each other open.
        ann->startUpdateDocument();
        waitUntilIdle();
        library.restart();
    }

    TestLibrary library;
    // Has to stand after library, since members are initialised in the order of their declaration
    // and this one asks library for the path.
    const std::string file = library.path("Ann_Smith/Ann_Smith.zeq4athlete");
};

} // namespace

TEST_F(TwoComputers, WhatWasTypedOnOneIsTakenOverByTheOther)
{
    Computer laptop(file), desktop(file);
    laptop.copyFromWatch("old.fit");
    ASSERT_TRUE(laptop.save());
    ASSERT_TRUE(desktop.save());

    desktop.type(AthleteSetting::sftp, june, 281);
    desktop.copyFromWatch("june.fit");
    desktop->addAthleteRange(std::make_shared<PKAthleteRangeItem>("Camp", "camp", PKDateRange(), true));
    desktop->ranges().front()->setFromText("today - 12");
    desktop->insertChartName(DocumentKind::athlete, {}, "Form.zeq4chart", {});
    ASSERT_TRUE(desktop.save());
    // With the time two days back the file looks older than the laptop's own last save, so a newer
    // time can't be what tells the laptop of the desktop's edits.
    const auto typed = fs::last_write_time(file);
    fs::last_write_time(file, typed - 48h); // as some clouds do

    // This pointer and the range below are held across the save. The takeover has to change these
    // objects in place, or whoever holds them would go on with the old ones.
    auto* const charts = laptop->chartNames(DocumentKind::athlete, {});
    const auto range = laptop->ranges().front(); // a dialog has it open
    laptop.copyFromWatch("laptop.fit");
    TestApp::takeNotices();
    ASSERT_TRUE(laptop.save());
    EXPECT_EQ(laptop.says(AthleteSetting::sftp, june), 281);
    EXPECT_TRUE(laptop->findRangeByName("Camp"));
    EXPECT_THAT(*charts, ElementsAre("Form.zeq4chart"));
    EXPECT_EQ(range->fromText(), "today - 12");
    EXPECT_EQ(range, laptop->ranges().front());
    EXPECT_THAT(
        TestApp::takeNotices(), testing::Contains(std::pair(Notice::chartTabsChanged, std::string())));
    EXPECT_EQ(inFile(file, AthleteSetting::sftp, june), 281);
    // Both know what was copied from the watch, or rides that she has deleted would come back.
    ASSERT_TRUE(desktop.save());
    for (const Computer* computer : { &laptop, &desktop })
        EXPECT_THAT(
            (*computer)->fields().devices[0].copiedFiles, ElementsAre("june.fit", "laptop.fit", "old.fit"));
    EXPECT_TRUE(laptop.told.empty() && desktop.told.empty());
}

// Both have typed since they last agreed. The laptop saves later, so its values replace the
// desktop's, whose version goes to backup 1. The lists of what was copied or deleted are joined
// instead.
TEST_F(TwoComputers, EditsOnBothSidesLeaveABackupAndAMessage)
{
    Computer laptop(file), desktop(file);
    desktop.type(AthleteSetting::sftp, june, 281);
    desktop.copyFromWatch("june.fit");
    desktop->editFields([](PKAthleteFields& fields) {
        fields.devices.emplace_back("Garmin", "Edge", "78").copiedFiles = { "new.fit" };
        fields.deletedServiceWorkoutIds = { 7 };
    });
    ASSERT_TRUE(desktop.save());
    const std::string replaced = bytesOf(file);

    laptop.type(AthleteSetting::weight, june, 61);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // The limit holds for each file that this process writes. A backup as large as replaced fits
    // with 10 bytes to spare; the tag of 1000 characters below takes the laptop's version far
    // beyond them.
    const rlimit full { replaced.size() + 10, before.rlim_max }; // takes the backup, but not what replaces it
    laptop->editFields([](PKAthleteFields& fields) { fields.tags = { std::string(1000, 'x') }; });
    // Two tries fail and the third succeeds. Backup 1 must be the desktop's version after each of
    // them, and the retries must not push further copies of it into backup 2.
    for (const bool isFull : { true, true, false }) {
        setrlimit(RLIMIT_FSIZE, isFull ? &full : &before);
        EXPECT_EQ(laptop.save(), !isFull);
        setrlimit(RLIMIT_FSIZE, &before);
        EXPECT_EQ(bytesOf(backupPath(file, 1)), replaced);
    }
    EXPECT_NE(bytesOf(backupPath(file, 2)), replaced) << "kept once for each try";
    ASSERT_FALSE(laptop.told.empty());
    EXPECT_THAT(laptop.told.back(), testing::AllOf(HasSubstr(file), HasSubstr(backupPath(file, 1))));

    EXPECT_EQ(inFile(file, AthleteSetting::weight, june), 61);
    // Dated values of the two versions are not mixed: the file has the laptop's weight of 61 but
    // no longer the desktop's 281.
    EXPECT_TRUE(isMissingValue(inFile(file, AthleteSetting::sftp, june)));
    ASSERT_TRUE(desktop.save());
    EXPECT_EQ(desktop.says(AthleteSetting::weight, june), 61);
    EXPECT_TRUE(desktop.told.empty());
    // Though the laptop's version won, the second watch, the copied rides and the deleted id came
    // from the desktop alone and must be on both.
    for (const Computer* computer : { &laptop, &desktop }) {
        const PKAthleteFields fields = (*computer)->fields();
        ASSERT_EQ(fields.devices.size(), 2u);
        EXPECT_THAT(fields.devices[0].copiedFiles, ElementsAre("june.fit"));
        EXPECT_THAT(fields.devices[1].copiedFiles, ElementsAre("new.fit"));
        EXPECT_THAT(fields.deletedServiceWorkoutIds, ElementsAre(7));
    }
}

// As when a ride is taken out of the trash: the other computer must not have the next sync delete it.
TEST_F(TwoComputers, ADeletionThatIsTakenBackDoesNotReturn)
{
    Computer laptop(file), desktop(file);
    // Replaces the whole list rather than adding to it, so an empty list takes the deletion back.
    const auto mark = [&](std::vector<int> ids) {
        laptop->editFields([&](PKAthleteFields& fields) { fields.deletedServiceWorkoutIds = ids; });
    };
    mark({ 7 });
    ASSERT_TRUE(laptop.save());
    desktop.copyFromWatch("june.fit");
    ASSERT_TRUE(desktop.save());
    // The file, last written by the desktop, holds 7 as well. Were the two lists simply joined, 7
    // would come back at the next save; an id that the laptop has removed must stay removed.
    mark({});
    ASSERT_TRUE(laptop.save());
    EXPECT_THAT(laptop->fields().devices[0].copiedFiles, ElementsAre("june.fit"));
    ASSERT_TRUE(desktop.save());
    for (const Computer* computer : { &laptop, &desktop })
        EXPECT_THAT((*computer)->fields().deletedServiceWorkoutIds, testing::IsEmpty());
}

TEST_F(TwoComputers, WhatIsTypedBeforeTheTakeoverIsNotLost)
{
    Computer laptop(file), desktop(file);
    desktop.type(AthleteSetting::sftp, june, 281);
    ASSERT_TRUE(desktop.save());
    std::string error;
    laptop->setModified(true);
    ASSERT_TRUE(laptop->saveDocumentNow(error)) << error; // finds the edit, and asks for the takeover
    // Typed in the gap between finding the desktop's version and taking it over. A takeover that
    // went ahead regardless would wipe out the 61, so this has to end like edits on both sides.
    laptop.type(AthleteSetting::weight, june, 61);
    laptop.settle();
    EXPECT_EQ(inFile(file, AthleteSetting::weight, june), 61);
    EXPECT_EQ(inFile(backupPath(file, 1), AthleteSetting::sftp, june), 281);
    EXPECT_EQ(laptop.told.size(), 1u);
}

// A program that closes her has no window left in which a takeover could run.
TEST_F(TwoComputers, ALastSaveLeavesTheEditsOfOthers)
{
    Computer laptop(file), desktop(file);
    desktop.type(AthleteSetting::sftp, june, 281);
    ASSERT_TRUE(desktop.save());
    laptop.copyFromWatch("laptop.fit");
    // Only a copied ride is new here, so the desktop's 281 must stay in the file, and the ride
    // must still be known when she is opened again.
    laptop.close();
    EXPECT_EQ(inFile(file, AthleteSetting::sftp, june), 281);
    laptop.open();
    EXPECT_THAT(laptop->fields().devices[0].copiedFiles, ElementsAre("laptop.fit"));
}

// The saves at the exit leave the file, and must not follow each other for ever: no takeover comes in
// between.
TEST_F(TwoComputers, AFailedSaveEndsWithTheProgramWhenSheWasEditedElsewhere)
{
    Computer laptop(file), desktop(file);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full { 100, before.rlim_max };
    setrlimit(RLIMIT_FSIZE, &full);
    std::string error;
    laptop->setModified(true);
    EXPECT_TRUE(laptop->saveDocument(error)) << error; // fails on its thread
    // The save has to meet the limit, so it must be over before the limit is lifted. That
    // saveDocument returned true doesn't mean that she was written.
    laptop.settle();
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_TRUE(laptop->isModified());

    desktop.type(AthleteSetting::sftp, june, 281);
    ASSERT_TRUE(desktop.save());
    // Has to come to an end with nothing left to save. The laptop has typed nothing, so the
    // desktop's 281 stays.
    laptop.finishSaves();
    EXPECT_FALSE(laptop->isModified());
    EXPECT_EQ(laptop.says(AthleteSetting::sftp, june), 281);
    EXPECT_EQ(inFile(file, AthleteSetting::sftp, june), 281);
}

// It writes no history, and may have read her before something was typed here.
TEST_F(TwoComputers, AnOlderProgramsEditsLeaveABackupOfThisComputers)
{
    // Taken before 281 is typed and written back below, as by a program that had read her too
    // early. The laptop's saved 281 is then missing from the file.
    const std::string stale = bytesOf(file);
    Computer laptop(file);
    laptop.type(AthleteSetting::sftp, june, 281);
    ASSERT_TRUE(laptop.save());
    std::string error;
    ASSERT_TRUE(PKApp::current()->writeFile(file, stale, error)) << error;
    editElsewhere(
        *laptop, [](PKAthleteDocument& theirs) { theirs.setDatedValue(61, AthleteSetting::weight, june); });
    ASSERT_TRUE(laptop.save());
    EXPECT_EQ(laptop.says(AthleteSetting::weight, june), 61);
    EXPECT_EQ(inFile(backupPath(file, 1), AthleteSetting::sftp, june), 281);
    EXPECT_TRUE(laptop.told.empty());
}

// Many clouds keep the newer of two versions.
TEST_F(TwoComputers, OnlyEditsMakeAFileNew)
{
    Computer laptop(file);
    // Gives by how much a save moves the file's time on from one set an hour back. A save that
    // stamps the present gives at least 1h, since the earlier time was no later than now; one that
    // only steps on from the old time gives far less.
    const auto ageAfter = [&](PKDocumentBase& document, const std::function<void()>& edit) {
        laptop.settle(); // else the library looks at her last save, and saves her in the same moment
        edit();
        const auto old = fs::last_write_time(document.path()) - 1h;
        fs::last_write_time(document.path(), old);
        std::string error;
        document.setModified(true);
        EXPECT_TRUE(document.saveDocumentNow(error)) << error;
        return fs::last_write_time(document.path()) - old;
    };
    // A save without an edit steps on by 4 seconds, so a cloud would still prefer a version that
    // somebody edited in the meantime.
    EXPECT_EQ(ageAfter(*laptop, [] {}), 4s);
    EXPECT_GE(ageAfter(*laptop, [&] { laptop.type(AthleteSetting::weight, may, 61); }), 1h);
    // Without settings, a start goes by the time of the library's own file.
    EXPECT_GE(ageAfter(*library.home, [] {}), 1h);
}

TEST_F(TwoComputers, AFileThatIsGoneOrDamagedIsWrittenAnew)
{
    const std::string whole = bytesOf(file);
    Computer laptop(file);
    // The last member says whether there are bytes to keep: a file that is gone leaves nothing to
    // set aside, and so no message.
    const std::tuple<const char*, std::string, bool> cases[] = {
        { "half-written", whole.substr(0, whole.size() / 2), true },
        { "empty", "", true },
        { "gone", "", false },
    };
    for (const auto& [what, bytes, isKept] : cases) {
        laptop.told.clear();
        std::string error;
        if (isKept)
            ASSERT_TRUE(PKApp::current()->writeFile(file, bytes, error)) << error;
        else
            fs::remove(file);
        ASSERT_TRUE(laptop.save()) << what;
        EXPECT_TRUE(isMissingValue(inFile(file, AthleteSetting::sftp, june))) << what;
        ASSERT_EQ(laptop.told.size(), isKept) << what;
        if (!isKept)
            continue;
        // The message ends with the name of the kept copy and one closing character. That name
        // starts with the file's own path, so the last place where the path occurs is where it
        // begins. With x for the path, a tail of "x.damaged." is cut to "x.damaged" below.
        const std::string keptAs = laptop.told[0].substr(laptop.told[0].rfind(file));
        EXPECT_EQ(bytesOf(keptAs.substr(0, keptAs.size() - 1)), bytes) << laptop.told[0];
    }
}

TEST_F(TwoComputers, ADamagedFileIsKeptOnceHoweverOftenTheSaveIsTried)
{
    Computer laptop(file);
    std::string error;
    ASSERT_TRUE(PKApp::current()->writeFile(file, "damaged", error)) << error;
    fs::permissions(file, fs::perms::owner_write); // only root can read it now
    // Two failed tries and then a good one meet the same damaged file. Unless the program
    // remembers that it has set the file aside, each try would add a copy, the second as
    // .damaged-2.
    laptop.saveOnFullDisk();
    laptop.saveOnFullDisk();
    EXPECT_TRUE(laptop.save());
    EXPECT_TRUE(fs::exists(file + ".damaged"));
    EXPECT_FALSE(fs::exists(file + ".damaged-2"));
}

TEST_F(TwoComputers, LibrariesAndSettingsTakeOverTheirChoices)
{
    PKHomeDocument& home = *library.home;
    PKSettingsDocument& settings = *library.settings;
    waitUntilIdle();
    const auto save = [](PKDocumentBase& document) {
        saveChanged(document);
        waitUntilIdle();
    };
    editElsewhere(home, [](PKHomeDocument& theirs) {
        theirs.setWeekStart(0);
        theirs.setDefaultUnitsSystem(0);
        theirs.setAthleteLink("Smith, Ann", "Smith, A.");
    });
    save(home);
    EXPECT_EQ(home.weekStart(), 0);
    EXPECT_EQ(home.unitSystem(), 0);
    EXPECT_EQ(home.athleteLink("Smith, Ann"), "Smith, A.");
    EXPECT_EQ(home.athleteCount(), 1u);
    editElsewhere(settings, [](PKSettingsDocument& theirs) { theirs.setAppearance(1); });
    save(settings);
    EXPECT_EQ(settings.appearance(), 1);
}

// The parameter is true where both computers use one file, and false where each has its own and
// carryOver goes between them.
struct RandomYear : TwoComputers, testing::WithParamInterface<bool> { };
INSTANTIATE_TEST_SUITE_P(TwoComputers, RandomYear, testing::Bool(),
    [](const auto& test) { return test.param ? "InOneFolder" : "WithACloud"; });

// One folder for both, or two folders and a cloud that carries the newer file over. Each typed value must be
// there in the end, or in a backup of which somebody was told; and what was copied from her watch or deleted
// stays known.
TEST_P(RandomYear, LosesNoTypedValue)
{
    const int steps = soakRounds(400);
    // A fixed seed and a plain remainder give the same random numbers on each run and with each
    // standard library, so a failure can be repeated.
    std::mt19937 random(20260501);
    const auto below = [&](unsigned end) { return random() % end; };
    const bool isOneFolder = GetParam();
    const std::string otherFile = isOneFolder ? file : library.path("Other/Ann_Smith/Ann_Smith.zeq4athlete");
    if (!isOneFolder) {
        fs::create_directories(fs::path(otherFile).parent_path());
        fs::copy_file(file, otherFile);
    }
    Computer computers[] = { Computer(file), Computer(otherFile) };

    struct Typed {
        std::string_view key;
        PKDate day;
        double value;
    };
    std::vector<Typed> typed;
    std::set<std::string> copied;
    std::set<int> deleted;
    std::set<double> inBackups;
    const auto type = [&](Computer& computer) {
        // Each value and day only once, so that nobody overwrites a value himself
        const int number = int(typed.size());
        // Entry 5, for example, gets the value 105 on may + 5. A value alone therefore tells which
        // entry it belongs to, which inBackups relies on.
        typed.push_back(
            { below(2) ? AthleteSetting::sftp : AthleteSetting::weight, may + number, 100. + number });
        computer.type(typed.back().key, typed.back().day, typed.back().value);
    };
    const auto carryOver = [&] {
        if (isOneFolder)
            return;
        // The newer file wins as a whole and replaces the other. With equal times, file goes over
        // otherFile.
        const bool isNewer = fs::last_write_time(otherFile) > fs::last_write_time(file);
        const std::string &from = isNewer ? otherFile : file, &to = isNewer ? file : otherFile;
        fs::copy_file(from, to, fs::copy_options::overwrite_existing);
        // Cuts the time down to whole seconds: a source at 12.7 s leaves a copy at 12 s. The copy
        // is never newer than its source, so it can't win over it without a further save.
        fs::last_write_time(to, std::chrono::floor<std::chrono::seconds>(fs::last_write_time(from)));
    };
    // Looks only at backup 1, and only where somebody was told, so it has to run after each step,
    // before another backup takes that place. The exchange empties the messages, so an old one
    // doesn't count again for a later backup.
    const auto readBackups = [&] {
        for (Computer& computer : computers)
            if (!std::exchange(computer.told, {}).empty())
                for (const Typed& entry : typed)
                    if (inFile(backupPath(computer.file, 1), entry.key, entry.day) == entry.value)
                        inBackups.insert(entry.value);
    };
    for (int step = 0; step < steps; ++step) {
        Computer& computer = computers[below(2)];
        const std::string number = std::to_string(step);
        // Cases 0 to 6 have one number each; 7 and 8 fall to the default, so a plain save comes up
        // twice as often as any other step.
        switch (below(9)) {
        case 0:
            type(computer);
            break;
        case 1:
            computer.copyFromWatch(*copied.insert(number).first);
            break;
        case 2:
            deleted.insert(step);
            computer->editFields([&](auto& fields) { fields.deletedServiceWorkoutIds.push_back(step); });
            break;
        case 3:
            computer.save(); // what a cloud drops while nobody has it open is lost, unless that keeps it
            computer.close();
            computer.open();
            break;
        case 4:
            computer.saveOnFullDisk();
            break;
        case 5:
            carryOver();
            break;
        case 6: { // types while a save has found edits that are yet to be taken over
            std::string error;
            computer->setModified(true);
            ASSERT_TRUE(computer->saveDocumentNow(error)) << error;
            type(computer);
            computer.settle();
            break;
        }
        default:
            computer.save();
        }
        readBackups();
    }
    // Each computer saves and is carried over several times, so that what the second one wrote
    // last also gets back to the first.
    for (int round = 0; round < 3; ++round)
        for (Computer& computer : computers) {
            ASSERT_TRUE(computer.save());
            readBackups();
            carryOver();
        }

    for (const Computer& computer : computers) {
        for (const auto& [key, day, value] : typed)
            EXPECT_TRUE(computer.says(key, day) == value || inBackups.contains(value))
                << key << ' ' << value << " on " << computer.file;
        const PKAthleteFields fields = computer->fields();
        EXPECT_EQ(fields.devices[0].copiedFiles, copied);
        EXPECT_EQ(std::set(fields.deletedServiceWorkoutIds.begin(), fields.deletedServiceWorkoutIds.end()),
            deleted);
    }
}
