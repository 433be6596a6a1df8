/*
 * Checks what the files of settings, library and other documents must hold to: they come back byte
 * for byte, damage is refused, a backup steps in, a password stays out, and bookkeeping is told
 * from edits. The first tests work in memory, where a filled document is turned into bytes and the
 * bytes, whole or changed, are loaded again. The later ones use a library on disk, and need its
 * restarts and the waits for idle so that pending work is done before they look at the result.
 */
#include "core/app/PKApp.h"
#include "core/app/waitUntilIdle.h"
#include "core/documents/DocumentFile.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKDocumentKind.h"
#include "core/documents/PKExprCacheDocument.h"
#include "core/encoding/PKWriter.h"
#include "core/encoding/storedMembers.h"
#include "support/TestLibrary.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

// What holds for the files of settings and library alike.

namespace {

std::string written(PKDocumentBase& document)
{
    PKMemoryWriter writer;
    EXPECT_TRUE(document.writeDocument(writer));
    return writer.bytes();
}

// Puts the records of a file after an unknown field, with another build that made it.
std::string edited(const std::string& file, std::string_view createdBuild)
{
    // The header ends with \x1A: in a file that begins with zeq4chart and \x1A, that character is
    // at 9 and the records start at 10.
    const size_t start = file.find('\x1A') + 1;
    PKDecoder records(std::string_view(file).substr(start));
    EXPECT_TRUE(records.readNext());
    PKEncoder root(records.fieldNumber());
    root.encodeString(99999, "of a later version");
    root.writeRawBytes(records.valueSpan().data(), records.valueSpan().size());
    // Comes after the original records, which may have a build of their own, so the loader has to
    // go by the last one.
    root.encodeString(Field::createdBuild, createdBuild);
    PKMemoryWriter writer;
    EXPECT_TRUE(writer.writeString(file.substr(0, start)) && root.writeTo(writer));
    return writer.bytes();
}

bool load(PKDocumentBase& document, const std::string& file, std::string& error)
{
    PKMemoryReader reader(file);
    return document.loadDocument(reader, {}, error);
}

void fill(PKSettingsDocument& settings)
{
    settings.setDataLocation("/data/Library");
    settings.setLibraryItem("athletedocument", "Form.zeq4chart", {});
}

// Sets something in many parts of the document, because a part left at its default would compare
// equal even if it were never written. The password test relies on the account of ann with
// "secret".
void fill(PKHomeDocument& home)
{
    PKAthleteCacheItem ann;
    ann.relativePath = "Ann_Smith/Ann_Smith.zeq4athlete";
    ann.lastName = "Smith";
    ann.metrics["metric_ctl"] = 61.5;
    ann.devices.emplace_back("Garmin", "EDGE520", "77");
    home.setAthlete(ann);
    home.viewSettings("root").setValueForKey("explore", "Ann_Smith");
    PKCobaltMeadowsAccount account;
    account.userName = "ann";
    account.password = "secret";
    home.setServiceAccount(account);
    home.addKnownDevice(PKDevice("Garmin", "EDGE520", "77"));
    home.setLibraryItem("workoutdocument", "Ride.zeq4chart", {});
    home.setAthleteLink("Smith, Ann", "Smith, A.");
}

template <class Document> void testFile(const std::string& invalidText)
{
    Document original, copy;
    fill(original);
    const std::string first = written(original);
    std::string error;
    ASSERT_TRUE(load(copy, first, error)) << error;
    // Compares two writings instead of two documents, so whatever is written is covered without a
    // comparison of its own.
    EXPECT_EQ(written(copy), first);

    // Build 19 is the oldest whose files still load. 18 is refused, with a message that differs
    // from the one for damage.
    ASSERT_TRUE(load(copy, edited(first, "19"), error)) << error;
    EXPECT_FALSE(load(copy, edited(first, "18"), error));
    EXPECT_EQ(error,
        "Your data was created by build 18, which is not supported by this version of "
            + PKApp::current()->buildText() + ".");
    EXPECT_FALSE(load(copy, "zeq4chart\x1A", error));
    EXPECT_EQ(error, invalidText);
    // Cuts the file at each length from 0, which is an empty file, to one byte short.
    for (size_t at = 0; at < first.size(); ++at) {
        // What loads in part would never give way to its backup.
        EXPECT_FALSE(load(copy, first.substr(0, at), error)) << at;
        EXPECT_EQ(error, invalidText);
        std::string overwritten = first;
        // Whether this loads is left open; the point is that load returns and that the document
        // can still be written afterwards.
        overwritten[at] = '\xFF';
        load(copy, overwritten, error);
        written(copy);
    }
}

} // namespace

TEST(DocumentFiles, SettingsComeBackAsTheyWere)
{
    testFile<PKSettingsDocument>("Invalid settings file.");
}

TEST(DocumentFiles, LibrariesComeBackAsTheyWere)
{
    testFile<PKHomeDocument>("Invalid home file.");
}

TEST(DocumentFiles, NoChangedBitAndNoZeroedTailPassesAsData)
{
    TestLibrary library;
    PKSettingsDocument settings;
    fill(settings);
    PKHomeDocument home;
    fill(home);
    PKAthleteDocument athlete;
    athlete.setDatedValue(250, AthleteSetting::sftp, { 2020, 5, 1 });
    PKWorkoutDocument workout;
    auto frame = std::make_unique<PKDataFrame>();
    frame->createVector(Channel::elapsedtime, 3, 3)->setValues(std::vector<double> { 1, 2, 3 });
    frame->createVector(Channel::power, 3, 3)->setValues(std::vector<double> { 200, 210, 190 });
    ASSERT_TRUE(workout.addDataFrame(std::move(frame)));
    PKExprCacheDocument cache;
    cache.setExpression("max(power)");
    cache.itemForKey("2020/Ride.zeq4").sport = "Run";

    for (PKDocumentBase* document :
        std::initializer_list<PKDocumentBase*> { &settings, &home, &athlete, &workout, &cache }) {
        const std::string file = written(*document);
        std::string error;
        const auto loads = [&](const std::string& bytes) {
            PKMemoryReader reader(bytes);
            return document->loadDocument(reader, workoutExtension, error);
        };
        // Each byte costs nine loads, eight for its bits and one for the zeroed tail, so a file of
        // 1000 bytes takes 9000. The documents above have to stay small.
        for (size_t at = 0; at < file.size(); ++at) {
            for (int bit = 0; bit < 8; ++bit) {
                std::string flipped = file;
                flipped[at] ^= char(1 << bit);
                ASSERT_FALSE(loads(flipped))
                    << document->documentType() << ", byte " << at << ", bit " << bit;
                ASSERT_FALSE(document->isRefusedForBuild()) << "then no backup would be tried";
            }
            // A crash can leave a file with its full length but zeros at the end. Where the file
            // itself ends in zeros, zeroing them changes nothing, and the result has to load.
            const std::string zeroed = file.substr(0, at) + std::string(file.size() - at, '\0');
            ASSERT_EQ(loads(zeroed), zeroed == file) << document->documentType() << ", byte " << at;
        }
        EXPECT_TRUE(loads(file)) << error;
    }
}

TEST(DocumentFiles, AnAthleteComesBackFromHerBackup)
{
    auto& app = *PKApp::current();
    TestLibrary library;
    const std::string path = library.addAthlete("Smith", "Ann")->path();
    library.restart();
    ASSERT_TRUE(OpenedDocument<PKAthleteDocument>(path)); // what loads becomes a backup
    for (const bool isGone : { false, true }) {
        waitUntilIdle();
        library.restart();
        std::string bytes, error;
        ASSERT_TRUE(app.readFile(path, bytes, error));
        // Relies on 381 standing in her file as text. One changed character is enough for the file
        // to count as damaged.
        bytes[bytes.find("381")] = '#';
        ASSERT_TRUE(isGone ? app.deleteFile(path, error) : app.writeFile(path, bytes, error));
        testing::internal::CaptureStderr();
        // The list is updated while her file is damaged or gone, and must not drop her: the size
        // at the end of the round is still 1.
        library.home->updateAthleteList(nullptr);
        EXPECT_TRUE(OpenedDocument<PKAthleteDocument>(path));
        // The message may come after the opening has returned, so the program gets a moment before
        // the capture ends.
        app.waitSeconds(0.01f);
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_TRUE(told.starts_with(path + (isGone ? " was gone." : " was damaged."))) << told;
        EXPECT_EQ(library.home->athletes().size(), 1);
    }
    waitUntilIdle();
}

TEST(DocumentFiles, NobodyElseReadsTheServicePassword)
{
    TestLibrary library;
    fill(*library.home);
    library.restart();
    const std::string home = library.home->path();
    // The numbered copy beside the file has to be as private as the file.
    for (const std::string& file : { home, home + ".1" }) {
        struct stat status;
        ASSERT_EQ(stat(file.c_str(), &status), 0) << file;
        EXPECT_EQ(status.st_mode & 0777, 0600u) << file;
        std::string bytes, error;
        ASSERT_TRUE(PKApp::current()->readFile(file, bytes, error)) << error;
        EXPECT_EQ(bytes.find("secret"), std::string::npos);
    }
    PKCobaltMeadowsAccount account;
    ASSERT_TRUE(library.home->serviceAccount("ann", account));
    // The account is still in the library, but its password has to come from the separate store.
    EXPECT_EQ(PKApp::current()->storedPassword("ann", PKThread()), "secret");
}

// When a file can't be saved, its owner is told of what she has edited, and of nothing else. Nor does an edit
// on another computer wipe out what the program has written down of her on this one.
TEST(DocumentFiles, EditsAreToldFromBookkeeping)
{
    TestLibrary library;
    PKHomeDocument& home = *library.home;
    PKSettingsDocument& settings = *library.settings;
    PKAthleteDocument& ann = *library.addAthlete("Smith", "Ann");
    home.setChartTags(DocumentKind::workout, "Map.zeq4chart", { "Hills" });
    waitUntilIdle();
    // One ride changes both the list in the library and the athlete's own file, so two cases below
    // use it. The wait lets those changes arrive before the document is written for comparison.
    const auto addRide = [&] {
        std::string handle;
        PKWorkoutDocument* const ride = ann.newWorkoutDocument(PKApp::current()->now());
        ride->setCompletedTotals({ .stress = 100 });
        EXPECT_TRUE(ride->saveDocumentAsNew(handle)) << handle;
        ride->closeDocument(handle);
        waitUntilIdle();
    };
    // One chart has a record already and the other has none: a record made only because a chart
    // was looked at isn't an edit either.
    const auto useChart = [&] {
        for (const char* chart : { "Map.zeq4chart", "Never seen before.zeq4chart" }) {
            PKChartLibraryItem item = home.libraryItem(DocumentKind::workout, chart);
            item.lastUsed = PKApp::current()->now();
            ++item.useCount;
            home.setLibraryItem(DocumentKind::workout, chart, item);
        }
    };
    // Of her bookkeeping the program works out some again. The rest must be among the changes below.
    const std::vector<uint32_t> workedOut { Field::writtenBuild, Field::workoutCache, Field::athleteMetrics,
        Field::athleteMetricsDay, Field::rangeStart, Field::rangeLength };
    // Starts with the athlete's bookkeeping fields that aren't worked out again. A bookkeeping
    // case that changes one strikes it out, so a field added to the bookkeeping later makes the
    // last check fail until a case here covers it.
    std::vector<uint32_t> untried = findDocumentKind(athleteExtension)->bookkeeping;
    std::erase_if(untried, [&](uint32_t field) { return std::ranges::count(workedOut, field) > 0; });
    // The cases run in this order on the same documents, and one can build on another: the copy
    // needs a watch in the list, which the case before it makes sure of.
    const struct {
        const char* change;
        PKDocumentBase& document;
        std::string_view extension;
        bool isEdit;
        std::function<void()> make;
    } cases[] = {
        { "a start", settings, settingsExtension, false, [&] { settings.setCrashCounter(2); } },
        { "the colours", settings, settingsExtension, true, [&] { settings.setAppearance(1); } },
        { "a ride in the list of athletes", home, homeExtension, false, addRide },
        { "a look at a chart", home, homeExtension, false, useChart },
        { "another watch", home, homeExtension, false,
            [&] {
                home.addKnownDevice({ "Garmin", "FR", "8" });
            } },
        { "a split", home, homeExtension, false, [] { storeViewSetting("split", "width", "200"); } },
        { "the week", home, homeExtension, true, [&] { home.setWeekStart(0); } },
        { "a chart's tag", home, homeExtension, true,
            [&] { home.setChartTags(DocumentKind::workout, "Map.zeq4chart", { "Flats" }); } },
        { "a ride", ann, athleteExtension, false, addRide },
        { "her weight", ann, athleteExtension, true,
            [&] { ann.setDatedValue(61.25, AthleteSetting::weight, PKDate::today()); } },
        { "a sync", ann, athleteExtension, false,
            [&] {
                ann.editFields([](PKAthleteFields& fields) {
                    fields.lastFullSync = fields.lastQuickSync = PKApp::current()->now();
                    fields.daysToSyncAgain = { PKDate::today() };
                });
            } },
        { "her watch", ann, athleteExtension, true,
            [&] { ann.editFields([](auto& fields) { fields.devices.emplace_back("Garmin", "FR", "7"); }); } },
        { "a copy from it", ann, athleteExtension, false,
            [&] { ann.editFields([](auto& fields) { fields.devices[0].copiedFiles = { "1.fit" }; }); } },
        { "a range", ann, athleteExtension, true, [&] { ann.ranges().front()->setFromText("today - 12"); } },
    };
    for (const auto& [change, document, extension, isEdit, make] : cases) {
        const std::vector<uint32_t>& bookkeeping = findDocumentKind(extension)->bookkeeping;
        const std::string before = written(document);
        make();
        const std::string after = written(document);
        // Without this, a case that changed nothing would pass as bookkeeping.
        EXPECT_NE(after, before) << change;
        EXPECT_EQ(DocumentFile::contentsWithout(bookkeeping, after)
                != DocumentFile::contentsWithout(bookkeeping, before),
            isEdit)
            << change;
        if (&document != &ann || isEdit)
            continue;
        // One document stands for this computer after the change, the other for a computer that
        // hasn't heard of it. Taking over the latter's edits must leave the bookkeeping here as it
        // was.
        PKAthleteDocument here, elsewhere;
        std::string error;
        ASSERT_TRUE(load(here, after, error) && load(elsewhere, before, error)) << error;
        here.takeEdits(elsewhere, [] { return true; });
        EXPECT_EQ(DocumentFile::contentsWithout(workedOut, written(here)),
            DocumentFile::contentsWithout(workedOut, after))
            << "An edit elsewhere wipes out " << change;
        // Leaves out all bookkeeping but one field. The edits are equal before and after in these
        // cases, so a difference can only come from that field, which then counts as tried.
        std::erase_if(untried, [&](uint32_t field) {
            std::vector<uint32_t> others = bookkeeping;
            std::erase(others, field);
            return DocumentFile::contentsWithout(others, before)
                != DocumentFile::contentsWithout(others, after);
        });
    }
    EXPECT_EQ(untried, std::vector<uint32_t>());
}
