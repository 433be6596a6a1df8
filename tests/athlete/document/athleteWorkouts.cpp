/*
 * Checks that an athlete's list of workouts follows the files in her folder, and that metrics,
 * notices and saves follow the list. Rides get there through the app or as files copied behind its
 * back, which a scan by updateWorkoutCache() then finds. Much of the work is done in the
 * background, so tests wait for quiet before they compare. Several count saves or notices, and
 * these have to drop what came earlier before they make their change. The last tests look at a
 * single cached workout without any athlete.
 */
#include "athlete/support.h"
#include "support/SaveCounter.h"

#include "core/app/PKNotices.h"
#include "core/documents/DocumentFile.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKReader.h"
#include "core/text/text.h"
#include "workout/rows.h"

#include <sys/resource.h>

#include <filesystem>

using namespace std::chrono_literals;

namespace {

// Writes a name in an athlete's file in another way that takes as many bytes.
void respell(const std::string& path, std::string_view name, std::string_view spelling)
{
    // The name is replaced inside the encoded record, whose stored lengths stay as they are. That
    // is why both spellings need the same number of bytes.
    auto& app = *PKApp::current();
    std::string bytes, error;
    ASSERT_TRUE(app.readFile(path, bytes, error)) << error;
    PKMemoryReader reader(bytes);
    const DocumentFile file(reader, athleteExtension, Field::athleteRoot);
    ASSERT_TRUE(file.rootRecord());
    std::string record(*file.rootRecord());
    replaceAll(record, name, spelling);
    // The record is already encoded, so it goes into the new root as it is, and only the file
    // around it is written anew.
    PKEncoder root(Field::athleteRoot);
    root.writeRawBytes(record.data(), record.size());
    PKMemoryWriter writer;
    ASSERT_TRUE(DocumentFile::write(writer, athleteExtension, root));
    ASSERT_TRUE(app.writeFile(path, writer.bytes(), error)) << error;
}

} // namespace

TEST_F(AthleteTest, AWorkoutIsInTheListWithTheLoadOfItsDay)
{
    const PKDateTime start(2020, 5, 1, 10, 30, 0);
    closeRide(start);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));

    // Looked up again at each use, since an update may put another item in the list.
    const auto metrics = [&] { return athlete->findWorkoutByDateTime(start); };
    ASSERT_TRUE(metrics());
    // An hour at 250 watts with a threshold of 250: the intensity is 1, the tss 100 and the work
    // 250 * 3600 = 900000 joules.
    const std::pair<std::string_view, double> expected[] = { { Metric::np, 250 }, { Metric::if_, 1 },
        { Metric::tss, 100 }, { Metric::work, 900000 }, { Metric::vi, 1 } };
    for (const auto& [metric, value] : expected)
        EXPECT_NEAR(metrics()->metricValue(metric), value, 1e-9 * value) << metric;

    // No workout is opened for a new threshold.
    std::string error;
    // With the file gone, the new load can only come from what the list has kept.
    ASSERT_TRUE(PKApp::current()->deleteFile(library.path("Ann/" + metrics()->path), error)) << error;
    athlete->setDatedValue(200, AthleteSetting::sftp, start.date);
    athlete->startUpdateDocument();
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // 100 * (250 / 200)^2 is 156.25.
    EXPECT_NEAR(metrics()->metricValue(Metric::tss), 156.25, 1e-9);
}

// A sync or an import holds her updates for many minutes.
TEST_F(AthleteTest, WhatSheEntersWaitsForNoWorkouts)
{
    const PKDateTime start(2020, 5, 1, 10, 30, 0);
    closeRide(start);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    const auto load = [&] { return athlete->findWorkoutByDateTime(start)->metricValue(Metric::tss); };
    {
        // Holds her updates to the end of this block, so the load has to change and be saved while
        // they are still held.
        const HeldUpdates held(*athlete);
        athlete->setDatedValue(200, AthleteSetting::sftp, start.date);
        athlete->startUpdateDocument();
        EXPECT_TRUE(waitUntil([&] { return isQuiet(); })) << "and is saved";
        EXPECT_NEAR(load(), 156.25, 1e-9);
    }
}

// Also while a hundred come in a second.
TEST_F(AthleteTest, AllWorkoutsShowsWhatALongSyncHasBrought)
{
    PKDateTime start(2020, 5, 1, 10, 30, 0);
    const auto everything = std::static_pointer_cast<PKAthleteRangeItem>(athlete->findRange(RangeId::all));
    const HeldUpdates sync(*athlete);
    const auto begin = std::chrono::steady_clock::now();
    // Each try closes one more ride of two samples with a later start. The range must reach the
    // newest one while rides keep coming, not only once they stop.
    EXPECT_TRUE(waitUntil([&] {
        closeRide(start = start + 1, std::vector<double>(2, 250));
        return everything->contains(start);
    }));
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
}

TEST_F(AthleteTest, FitnessGrowsAndFades)
{
    const PKDate today = PKDate::today();
    closeRide(PKDateTime(today, PKTime(8, 0, 0)));
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // One day with a tss of 100 after none gives 100 / 42 for ctl and 100 / 7 for atl. Their
    // difference is the tsb, 2.381 - 14.286 = -11.905.
    EXPECT_NEAR(athlete->metricValue(AthleteMetric::ctl), 2.381, 0.0005);
    EXPECT_NEAR(athlete->metricValue(AthleteMetric::atl), 14.286, 0.0005);
    EXPECT_NEAR(athlete->metricValue(AthleteMetric::tsb), -11.905, 0.0005);
    EXPECT_NEAR(athlete->metricValue(AthleteMetric::ramp), 2.381 / 3, 0.0005);
    EXPECT_EQ(athlete->metricsDay(), today);

    const auto load = athlete->loadTable();
    EXPECT_EQ(load->firstDay, today.dayNumber());
    // Today is at index 0, and 90 days follow.
    EXPECT_EQ(load->ctl.size(), 91u) << "for charts that look ahead";
    // On a day without training ctl loses a 42nd and atl a seventh: 2.381 * 41 / 42 = 2.324 and
    // 14.286 * 6 / 7 = 12.245.
    EXPECT_NEAR(load->ctl[1], 2.324, 0.0005);
    EXPECT_NEAR(load->atl[1], 12.245, 0.0005);
}

TEST_F(AthleteTest, KnowsWhatSheIsCapableOf)
{
    const auto powers = everythingOfARider();
    std::string handle;
    // Today - 89 is the first of the 90 days that count. The ride of the day before has 400 watts
    // for an hour, so it would show in the results if it were included.
    addRide(PKDateTime(PKDate::today() - 89u, PKTime(8, 0, 0)), handle, powers)->closeDocument(handle);
    closeRide(PKDateTime(PKDate::today() - 90u, PKTime(8, 0, 0)), 400); // too long ago
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // The best average is that of the first seconds, which is right only as long as the powers of
    // this ride do not rise.
    const auto best = [&](ptrdiff_t seconds) {
        return std::accumulate(powers.begin(), powers.begin() + seconds, 0.) / double(seconds);
    };
    // The averages can be computed exactly from the samples. The others are estimates from a
    // model, so they get wider tolerances.
    const std::tuple<std::string_view, double, double> expected[] = {
        { AthleteMetric::ftp, 245, 0.5 },
        { AthleteMetric::frc, 18.75, 0.1 },
        { AthleteMetric::stamina, 0.88, 0.005 },
        { AthleteMetric::meanmax5, best(5), 1e-6 },
        { AthleteMetric::meanmax1200, best(1200), 1e-6 },
        { AthleteMetric::meanmax3600, best(3600), 1e-6 },
        { AthleteMetric::meanmax3600NP, 274.73, 0.01 },
    };
    for (const auto& [metric, value, tolerance] : expected)
        EXPECT_NEAR(athlete->metricValue(metric), value, tolerance) << metric;
}

TEST_F(AthleteTest, ListsHearOfNewSportsAndLoads)
{
    // Takes all notices since the last call and so empties the list. Each call speaks only of what
    // has happened in between.
    const auto hears = [&](int notice, std::string_view text) {
        EXPECT_TRUE(waitUntil([&] { return isQuiet(); }));
        return std::ranges::count(TestApp::takeNotices(), std::pair(notice, std::string(text))) > 0;
    };
    closeRide({ 2000, 5, 1, 10, 30, 0 });
    EXPECT_TRUE(hears(Notice::sportsChanged, ""));
    // Another ride of the same sport, so the list of sports stays the same.
    closeRide(PKDateTime(PKDate::today(), PKTime(8, 0, 0)));
    EXPECT_FALSE(hears(Notice::sportsChanged, ""));

    // Loads of long ago change none of today's metrics, and the new threshold may have been saved before.
    athlete->setDatedValue(250, AthleteSetting::sftp, PKDate(2001, 1, 1));
    // The 250 entered for 2001 ends the effect of this value, so only the ride of 2000 gets a new
    // load.
    athlete->setDatedValue(200, AthleteSetting::sftp, PKDate(2000, 5, 1));
    std::string error;
    ASSERT_TRUE(athlete->saveDocumentNow(error)) << error;
    // Drops the notices of the save, so that the one expected below can only come from the update.
    TestApp::takeNotices();
    athlete->startUpdateDocument();
    EXPECT_TRUE(hears(Notice::documentChanged, athlete->path()));
}

// The page of a workout also shows what her list says, such as training levels.
TEST_F(AthleteTest, HasListedAChangedWorkoutWhenThePanesHearOfIt)
{
    std::string handle;
    auto* ride = addRide({ 2020, 5, 1, 10, 30, 0 }, handle, everythingOfARider());
    // Takes the place of the fixture's check, as the ride stays open here: there are two users,
    // and neither document has unsaved changes.
    const auto isQuiet = [&] {
        PKSharedLock lock("test", PKApp::current()->documentMutex());
        return users() == 2 && !athlete->isModified() && !ride->isModified();
    };
    ASSERT_TRUE(waitUntil(isQuiet));
    TestApp::takeNotices();
    // Without power the metrics of the ride change, and with them its entry in her list.
    ride->cutSamples(*ride->entireRange(), Channel::power);
    ride->setModified(true);
    ride->startUpdateDocument();
    ASSERT_TRUE(waitUntil(isQuiet));

    const TestApp::Notices notices = TestApp::takeNotices();
    const auto heard = [&](const PKDocumentBase& document) {
        return std::ranges::find(notices, std::pair(Notice::documentChanged, document.path()));
    };
    // Positions in the list are compared, so her notice has to come first. If the ride had none,
    // it would be at the end and this would still hold, hence the next check.
    EXPECT_LT(heard(*athlete), heard(*ride));
    EXPECT_NE(heard(*ride), notices.end());
    ride->closeDocument(handle);
}

TEST_F(AthleteTest, OneChangeIsSavedOnce)
{
    const PKDateTime start(2020, 5, 1, 10, 30, 0);
    std::string handle;
    auto* workout = addRide(start, handle);
    const auto isQuiet = [&] {
        PKSharedLock lock("test", PKApp::current()->documentMutex());
        return users() == 2 && !athlete->isModified() && !workout->isModified();
    };
    ASSERT_TRUE(waitUntil(isQuiet));
    // File times have whole seconds. Her last save shall not have been in this one.
    PKAthleteCacheItem listed = *library.home->findAthleteByPath(athlete->path());
    // Without a time on record the file time of the next save differs in any case, even within the
    // same second.
    listed.fileTime = {};
    library.home->setAthlete(listed);
    library.home->setAthleteCacheFlag(athlete->path(), true);
    // Created only after all is quiet, so they count just the saves that the new title causes: in
    // the folder of the ride, in hers and in that of the library.
    SaveCounter year(workout->folderPath()), folder(athlete->folderPath()), store(library.home->folderPath());
    workout->setTitle("Hills");
    std::string error;
    ASSERT_TRUE(workout->saveDocument(error)) << error;
    ASSERT_TRUE(waitUntil(isQuiet));
    EXPECT_EQ(athlete->findWorkoutByDateTime(start)->title(), "Hills");
    // Nothing may be left that would start the next round.
    PKApp::current()->sleepSeconds(0.3f);
    EXPECT_TRUE(isQuiet());
    EXPECT_EQ(year.count(workout->fileName()), 1);
    EXPECT_EQ(folder.count(athlete->fileName()), 1);
    EXPECT_EQ(store.count(library.home->fileName()), 1);
    EXPECT_FALSE(library.home->findAthleteByPath(athlete->path())->visited);
    workout->closeDocument(handle);
}

// Results are kept by the time of the content, and files tell theirs to the second.
TEST_F(AthleteTest, OtherContentIsAlwaysNewer)
{
    const PKDateTime start(2020, 5, 1, 10, 30, 0);
    std::string handle, error;
    auto* workout = addRide(start, handle, std::vector<double>(10, 200));
    // The last title equals the first, and all three saves may fall into one second. The time of
    // the content must rise nevertheless.
    for (const auto* title : { "Hills", "Flat", "Hills" }) {
        const PKDateTime before = athlete->findWorkoutByDateTime(start)->contentTime;
        workout->setTitle(title);
        ASSERT_TRUE(workout->saveDocumentNow(error)) << error;
        EXPECT_GT(athlete->findWorkoutByDateTime(start)->contentTime, before);
    }
    workout->closeDocument(handle);
}

TEST_F(AthleteTest, TheListFollowsTheFiles)
{
    auto& app = *PKApp::current();
    const PKDateTime starts[]
        = { { 2019, 1, 1, 8, 0, 0 }, { 2020, 5, 1, 10, 30, 0 }, { 2020, 5, 1, 17, 0, 0 } };
    for (const auto& start : starts)
        closeRide(start);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // Returns how many workouts were unread until now, here all three.
    EXPECT_EQ(athlete->setWorkoutRead({}), 3u);

    std::string error;
    const auto pathOf = [&](size_t index) { return library.path("Ann/" + athlete->workouts()[index]->path); };
    // Three changes behind her back: the first file is gone, the second has a copy and a damaged
    // one is added.
    ASSERT_TRUE(app.deleteFile(pathOf(0), error)) << error;
    const std::string copy = library.path("Ann/2021/Copy.zeq4");
    ASSERT_TRUE(app.makeFolder(app.parentFolder(copy), error) && app.copyFile(pathOf(1), copy, error))
        << error;
    ASSERT_TRUE(app.writeFile(library.path("Ann/2021/Damaged.zeq4"), "zeq4\x1A", error)) << error;

    PKProgressHint hint;
    EXPECT_TRUE(athlete->updateWorkoutCache(nullptr, hint));
    // The two are the copy and the damaged file.
    EXPECT_EQ(hint.message, "2/2") << "those that had not changed stay closed";
    // One fewer for the deleted file and one more for the copy. The damaged file is not listed.
    ASSERT_EQ(athlete->countWorkouts(), 3u);
    const auto found = athlete->findWorkoutByPath("2021/copy.zeq4");
    ASSERT_TRUE(found);
    EXPECT_FALSE(found->isRead);
    EXPECT_EQ(athlete->firstWorkoutDate(), PKDate(2020, 5, 1));

    // All else keeps its mark.
    EXPECT_EQ(athlete->setWorkoutRead({}), 1u);
    ASSERT_TRUE(waitUntil([&] { return !app.hasPendingSaves(); }));
    // The damaged file is still there, but it is no change and does not start another round.
    EXPECT_FALSE(athlete->updateWorkoutCache(nullptr, hint));

    // There, but unreadable
    ASSERT_TRUE(app.deleteFile(copy, error)) << error;
    // A link to nowhere still has its name in the folder, as a file on a missing disk would. Its
    // workout must not be taken for deleted.
    std::filesystem::create_symlink("/dead/disk", copy);
    EXPECT_FALSE(athlete->updateWorkoutCache(nullptr, hint));
    EXPECT_EQ(athlete->countWorkouts(), 3u);
}

// A Mac writes "ü" as a "u" and an accent, and a library may go through one on its way to a new computer.
TEST_F(AthleteTest, AWorkoutIsListedOnceHoweverItsPathIsSpelled)
{
    // In UTF-8 the single character takes two bytes, while "u" and the accent take three, as "u__"
    // does. So sameLength can hold the place of onMac until respell() swaps them.
    const std::string name = "M\u00FCller", onMac = "Mu\u0308ller", sameLength = "Mu__ller";
    const struct {
        const char* library;
        bool hasOldFile, isListedTwice;
    } cases[] = {
        { "came through a Mac", false, false },
        { "was copied back over the old one", true, false },
        { "came through a Mac and was scanned by an older version", false, true },
        { "was copied back, and scanned by an older version", true, true },
    };
    for (const auto& [description, hasOldFile, isListedTwice] : cases) {
        SCOPED_TRACE(description);
        athlete = library.addAthlete(name, "");
        const std::string file = athlete->path(), folder = athlete->folderPath();
        closeRide(PKDateTime(PKDate::today(), PKTime(8, 0, 0)));
        ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
        const std::string listed = athlete->workouts()[0]->path;
        // Changes the name only in the path below her folder, since the folder itself keeps its
        // spelling.
        const auto spelled = [&, listed](const std::string& spelling) {
            std::string path = listed;
            replaceAll(path, name, spelling);
            return folder + '/' + path;
        };
        ASSERT_NE(listed.find(name), listed.npos);
        PKProgressHint hint;
        std::filesystem::copy(folder + '/' + listed, spelled(sameLength));
        // A scan puts the second file in her list too. The || skips it in the cases where the file
        // is to be listed once.
        EXPECT_TRUE(!isListedTwice || athlete->updateWorkoutCache(nullptr, hint));
        // Her file may only be rewritten while she is closed, or the open document could replace
        // it again.
        library.restart();
        if (isListedTwice)
            respell(file, sameLength, onMac);
        std::filesystem::rename(spelled(sameLength), spelled(onMac));
        // An hour ago is not the time she has on record, so the time alone cannot tell her that
        // this is the same ride.
        std::filesystem::last_write_time(spelled(onMac), std::filesystem::file_time_type::clock::now() - 1h);
        if (!hasOldFile)
            std::filesystem::remove(spelled(name));

        const OpenedDocument<PKAthleteDocument> opened(file);
        ASSERT_TRUE(opened);
        // The fixture's members work on this pointer, so it has to point to the reopened document
        // before isQuiet() is called.
        athlete = &*opened;
        hint.message.clear();
        athlete->updateWorkoutCache(nullptr, hint);
        ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
        ASSERT_EQ(athlete->countWorkouts(), 1u);
        // Counted twice, the ride would give 4.762.
        EXPECT_NEAR(athlete->metricValue(AthleteMetric::ctl), 2.381, 0.0005);
        const std::string path = athlete->workouts()[0]->path;
        // If both spellings were in the list, either of them may remain.
        EXPECT_TRUE(isListedTwice || path == listed);

        // Once she is settled, further scans must find no change and save nothing, or the two
        // spellings would replace each other for ever.
        SaveCounter saves(folder);
        for (int scan = 0; scan < 2; ++scan)
            EXPECT_FALSE(athlete->updateWorkoutCache(nullptr, hint));
        ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
        EXPECT_EQ(saves.count(athlete->fileName()), 0);
        EXPECT_EQ(athlete->workouts()[0]->path, path);
        EXPECT_EQ(hint.message, "") << "The same bytes need not be read again.";

        std::string error;
        EXPECT_TRUE(PKApp::current()->trashFile(folder + '/' + path, error)) << error;
        athlete->safeRemoveWorkoutFromCache(path);
        athlete->updateWorkoutCache(nullptr, hint);
        // The bool counts as 0 or 1: the file under the old spelling comes back into the list if
        // there is one.
        EXPECT_EQ(athlete->countWorkouts(), hasOldFile) << "The other file is still there.";
    }
}

TEST_F(AthleteTest, AScanOfAFullDiskLetsGoWhatItOnlyMeasured)
{
    auto& app = *PKApp::current();
    // Written without an update, so the file has the typed totals but no metrics yet, and a scan
    // has to measure it.
    PKWorkoutDocument unmeasured;
    unmeasured.setStartDateTime({ 2020, 5, 1, 10, 30, 0 });
    unmeasured.setCompletedTotals({ .stress = 81, .duration = 3600 });
    PKMemoryWriter bytes;
    ASSERT_TRUE(unmeasured.writeDocument(bytes));
    std::string error;
    for (const char* name : { "Ann/Measured.zeq4", "Ann/Edited.zeq4" })
        ASSERT_TRUE(app.writeFile(library.path(name), bytes.bytes(), error)) << error;
    // Up to date means that the metrics were made by the present version of the rules, not just
    // that the tss is right.
    const auto isUpToDate = [&](std::string_view name) {
        const auto workout = athlete->findWorkoutByPath(name);
        return workout && workout->metricValue(Metric::tss) == 81
            && workout->rulesVersion == metricRulesVersion;
    };

    PKProgressHint hint;
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    {
        const OpenedDocument<PKWorkoutDocument> edited(library.path("Ann/Edited.zeq4"));
        ASSERT_TRUE(edited) << edited.error();
        edited->setTitle("Hills");
        // With one byte allowed, every save of a document fails.
        const rlimit full { 1, usual.rlim_max };
        setrlimit(RLIMIT_FSIZE, &full);
        // The scan still succeeds, as the list in memory has the results even if no file can take
        // them.
        EXPECT_TRUE(athlete->updateWorkoutCache(nullptr, hint));
    }
    // The failing saves have to be over before the limit is lifted, or a late one would still
    // succeed.
    EXPECT_TRUE(waitUntil([&] { return !app.hasPendingSaves(); }));
    setrlimit(RLIMIT_FSIZE, &usual);
    // Measurements can be made again, so that document may close unsaved. The edited one has to
    // stay open, as its new title exists nowhere else.
    EXPECT_FALSE(app.findOpenDocument(library.path("Ann/Measured.zeq4")));
    ASSERT_TRUE(app.findOpenDocument(library.path("Ann/Edited.zeq4")));
    EXPECT_EQ(athlete->findWorkoutByPath("Measured.zeq4")->metricValue(Metric::tss), 81);

    // The next scan saves what it measures, and that brings the edit to the disk.
    EXPECT_TRUE(athlete->updateWorkoutCache(nullptr, hint));
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    EXPECT_TRUE(isUpToDate("Measured.zeq4") && isUpToDate("Edited.zeq4"));
    EXPECT_EQ(OpenedDocument<PKWorkoutDocument>(library.path("Ann/Edited.zeq4"))->title(), "Hills");
}

TEST_F(AthleteTest, TellsOnceOfCopiesThatACloudMade)
{
    auto& app = *PKApp::current();
    athlete = library.addAthlete("M\u00FCller", "");
    closeRide({ 2020, 5, 1, 10, 30, 0 });
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    const std::string ride = app.removeExtension(athlete->workouts()[0]->path);
    std::string rideOnMac = ride, error;
    replaceAll(rideOnMac, "\u00FC", "u\u0308");
    // Names that sync services give to a second version of a file. The third is a copy of the
    // second workout of that minute, and the last also has the other spelling of the "ü".
    const std::string copies[] = { ride + " (conflicted copy)", ride + ".sync-conflict-20200502-ABC",
        ride + "#2 (1)", rideOnMac + " (1)" };
    const auto pathOf = [&](const std::string& name) { return athlete->folderPath() + '/' + name + ".zeq4"; };
    // Besides the four copies there are "#2" and "#21", which are names for further workouts of
    // the same minute and no copies.
    for (const std::string& copy : { copies[0], copies[1], copies[2], copies[3], ride + "#2", ride + "#21" })
        ASSERT_TRUE(app.copyFile(pathOf(ride), pathOf(copy), error)) << error;

    PKProgressHint hint;
    testing::internal::CaptureStderr();
    EXPECT_TRUE(athlete->updateWorkoutCache(nullptr, hint));
    const std::string told = testing::internal::GetCapturedStderr();
    EXPECT_TRUE(told.starts_with("These copies of workouts count a second time:\n")) << told;
    // The line break makes sure that the path ends there and is not just the start of a longer
    // one.
    for (const std::string& copy : copies)
        EXPECT_NE(told.find(pathOf(copy) + '\n'), told.npos) << told;
    EXPECT_EQ(told.find("#2.zeq4"), told.npos) << "the next workout of that minute";
    EXPECT_EQ(told.find("#21.zeq4"), told.npos);
    // The ride itself and six files. Copies are reported, but they stay in the list.
    EXPECT_EQ(athlete->countWorkouts(), 7u);

    testing::internal::CaptureStderr();
    // Everything is read again, and still nothing may be told a second time.
    athlete->forceRecalculate();
    athlete->updateWorkoutCache(nullptr, hint);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(AthleteTest, ATrashedWorkoutStaysAway)
{
    const PKDateTime start(2020, 5, 1, 10, 30, 0);
    std::string handle;
    auto* workout = addRide(start, handle);
    const auto item = athlete->findWorkoutByDateTime(start);
    ASSERT_TRUE(item);
    // Leaves an unsaved change, which must not bring the file or its entry back after the workout
    // is trashed.
    workout->setTitle("Never mind");
    athlete->safeRemoveWorkoutFromCache(item->path);
    workout->trashDocument(handle);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    EXPECT_EQ(athlete->countWorkouts(), 0u);
}

TEST_F(AthleteTest, FindsTheNearestStartWithinASecond)
{
    // The two rides start at 0 and at 1.5 seconds, as the last number is in milliseconds.
    closeRide({ 2020, 5, 1, 10, 30, 0 });
    closeRide({ 2020, 5, 1, 10, 30, 1, 500 });
    const auto secondsOf = [&](const PKDateTime& start) {
        const auto item = athlete->findWorkoutByDateTime(start);
        return item ? int(item->fields.start.time.second()) : -1;
    };
    EXPECT_EQ(secondsOf({ 2020, 5, 1, 10, 30, 0 }), 0);
    // The first ride is 0.6 seconds away and the second 0.9, so the nearer one wins.
    EXPECT_EQ(secondsOf({ 2020, 5, 1, 10, 30, 0, 600 }), 0);
    EXPECT_EQ(secondsOf({ 2020, 5, 1, 10, 30, 1 }), 1);
    // The second ride is exactly one second away, which is already too far.
    EXPECT_EQ(secondsOf({ 2020, 5, 1, 10, 30, 2, 500 }), -1);
}

TEST(CachedWorkout, WhatItsOwnerTypedWins)
{
    PKWorkoutDocument workout;
    workout.setStartDateTime({ 2020, 5, 1, 10, 30, 0 });
    workout.setSportType(Sport::roadBike);
    workout.setCompletedTotals({ .stress = 81, .duration = 3600 });
    workout.fastUpdateDocument();
    PKWorkoutCacheItem item;
    item.updateFromDocument(workout, {});
    // The typed stress of 81 stays as it is, and the intensity follows from it: over one hour it
    // is the root of 81 / 100, or 0.9. The threshold does not matter here.
    item.updateLoad({ .thresholdPower = 250 });
    EXPECT_TRUE(item.hasWorkoutData);
    EXPECT_EQ(item.metricValue(Metric::tss), 81);
    EXPECT_DOUBLE_EQ(item.metricValue(Metric::if_), 0.9);
    EXPECT_EQ(item.metricValue(Metric::duration), 3600);
}

TEST(CachedWorkout, TellsHowWellAPlanWasKept)
{
    const PKDate today = PKDate::today();
    // Without a plan there is nothing to judge, and a plan for today may still be carried out, but
    // yesterday's counts as missed. Of 100 planned, 80 is good, 121 a warning and 49 an alert. If
    // the tss is missing, a planned duration is compared instead, and without one there is no
    // verdict.
    const struct {
        PKWorkoutTotals planned;
        double tss, duration;
        PKDate day;
        bool done;
        std::string_view key;
    } cases[] = {
        { {}, 100, 3600, today, true, Setting::compliancenone },
        { { .stress = 100 }, missingValue, missingValue, today, false, Setting::compliancenone },
        { { .stress = 100 }, missingValue, missingValue, today - 1u, false, Setting::compliancealert },
        { { .stress = 100 }, 80, 3600, today, true, Setting::compliancegood },
        { { .stress = 100 }, 121, 3600, today, true, Setting::compliancewarn },
        { { .stress = 100 }, 49, 3600, today, true, Setting::compliancealert },
        { { .stress = 100, .duration = 3600 }, missingValue, 3600, today, true, Setting::compliancegood },
        { { .stress = 100 }, missingValue, 3600, today - 1u, true, Setting::compliancenone },
    };
    for (const auto& [planned, tss, duration, day, done, key] : cases) {
        PKWorkoutCacheItem item;
        item.fields.start.date = day;
        item.fields.planned = planned;
        item.hasWorkoutData = done;
        item.setMeasuredValue(Metric::tss, tss);
        item.setMeasuredValue(Metric::duration, duration);
        EXPECT_EQ(item.complianceKey(), key) << planned.stress << ' ' << tss << ' ' << duration;
    }
}
