/*
 * Drives the import of workout files from end to end and checks both what it reports and what it
 * leaves on disk. Tests build FIT, TCX, PWX, CSV or ZEQ4 bytes, put them into a folder outside the
 * library or straight into its "Import" folder, and queue a copying or importing thread through
 * the fixture. The fixture's listener collects the reports, from which run() picks the results of
 * the import. Tests then compare paths, reasons and the workouts that were saved. Since the work
 * is done by queued threads, helpers wait until the program is idle before anything is looked at.
 */
#include "import/FitRecording.h"

#include "core/app/PKCoreHooks.h"
#include "core/app/PKNotices.h"
#include "core/app/waitUntilIdle.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKWriter.h"
#include "core/objects/PKClassRegistry.h"
#include "core/text/paragraphs.h"
#include "import/fit/fitFiles.h"
#include "import/intake/importReport.h"
#include "import/intake/PKCopyFilesThread.h"
#include "import/LoadedWorkout.h"
#include "import/olderProductFiles.h"
#include "support/editElsewhere.h"
#include "support/SaveCounter.h"
#include "support/soakRounds.h"
#include "support/TestLibrary.h"
#include "workout/workoutFileNames.h"

#include <sys/resource.h>

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <numeric>
#include <random>

namespace fs = std::filesystem;

namespace {

// A file that cannot be opened gives an empty string, as the iterator is at its end at once. A
// comparison with bytes that are not empty therefore also proves that the file exists.
std::string readAll(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return { std::istreambuf_iterator<char>(file), {} };
}

// Power and heart rate from one second to another, all of them different from those of another seed.
std::string fitRide(int from, int to, int seed = 0, double start = fitStart)
{
    // Records are given in seconds after `start`, so two rides with the same start but another
    // seed cover the same time with other values.
    FitRecording fit;
    fit.start = start;
    fit.fileId(1, 2067, 77);
    fit.session(to, 2);
    fit.timer(0, 0);
    // Both ends count: fitRide(1, 40) has 40 records. At second 1 seed 0 gives 150 + 7 = 157 W and
    // 111 beats, seed 1 gives 150 + 38 = 188 W and 112 beats. As 97 is prime and does not divide
    // 31, the power differs at each second unless the seeds are a multiple of 97 apart; for the
    // heart rate that distance is 40.
    for (int second = from; second <= to; ++second)
        fit.record(second,
            { { FitRecord::power, UInt16, 150. + (second * 7 + seed * 31) % 97 },
                { FitRecord::heartRate, UInt8, 110. + (second + seed) % 40 } });
    // The offset of local time in seconds. fitStart is 01:46:40 UTC, so that with 7200 the ride
    // begins at 03:46:40, which is where the 03_46 in the expected file names comes from.
    fit.activity(7200);
    return fit.finish();
}

// The start is that of fitRide in local time.
std::string tcxRide(int watts)
{
    // Sixty points from 03:46:00 to 03:46:59, with power that rises by 1 W each second:
    // tcxRide(300) goes from 300 to 359 W. More points would need a carry into the minute, which
    // is a fixed part of the text.
    std::string points;
    for (int second = 0; second < 60; ++second)
        points += formatString(
            "<Trackpoint><Time>2021-09-08T03:46:%02dZ</Time><Extensions><TPX><Watts>%d</Watts>"
            "</TPX></Extensions></Trackpoint>",
            second, watts + second);
    return "<TrainingCenterDatabase><Activities><Activity Sport=\"Biking\"><Id>2021-09-08T03:46:00Z</Id><Lap "
           "StartTime=\"2021-09-08T03:46:00Z\"><Track>"
        + points + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>";
}

// A library with one athlete, "Rider_One", and the files that come into it.
class Importing : public testing::Test {
protected:
    using Result = PKImportReport::Result;

    Importing()
    {
        registerImport();
        athlete = library.addAthlete("One", "Rider");
        // The listener holds `this`, so it must be taken away before the fixture is gone; the
        // destructor does that.
        setImportListener([this](const PKImportReport& report) { reports.push_back(report); });
    }
    ~Importing() override
    {
        // This has to come first. A thread that is still at work may report, and the listener
        // would then write into `reports`, which is destroyed after this body.
        waitUntilIdle();
        setImportListener(nullptr);
    }

    // Writes over an earlier file of the same name, which tests use to bring in one "ride.fit"
    // after another. The name may contain folders, but they have to exist, since a stream creates
    // none. The unnamed stream is closed at the end of its statement, so the bytes are on disk
    // before the path is returned.
    std::string addFile(std::string_view name, std::string_view bytes)
    {
        const std::string path = outside / name;
        std::ofstream(path, std::ios::binary) << bytes;
        return path;
    }
    // Only puts the path together; nothing has to exist there. Without a name it is the folder
    // itself.
    fs::path inImport(std::string_view name = {}) const { return fs::path(library.path("Import")) / name; }
    // Goes around the copying thread. The import then has nothing but the file's name, its side
    // file and its content to tell whose it is and when it began.
    void putIntoImport(std::string_view name, std::string_view bytes)
    {
        fs::create_directories(inImport());
        std::ofstream(inImport(name), std::ios::binary) << bytes;
    }

    // On the day of the others.
    std::string addPlan(const PKDateTime& start = { 2021, 9, 8, 12, 0, 0 }, double duration = missingValue,
        double distance = missingValue)
    {
        // What makes it a plan is that it has planned totals at most, and neither samples nor
        // completed totals. With the default arguments even the planned numbers are missing, so
        // that only day, hour and title can lead a ride to it.
        auto* plan = athlete->newWorkoutDocument(start);
        plan->setSportType(Sport::roadBike);
        plan->setTitle("Hills");
        plan->setPlannedTotals({ .duration = duration, .distance = distance });
        // Printed if saving fails, and then handed on to closeDocument().
        std::string handle;
        EXPECT_TRUE(plan->saveDocumentAsNew(handle)) << handle;
        // Taken while the document is still open, since it is not touched any more after
        // closeDocument().
        const std::string path = plan->path();
        plan->closeDocument(handle);
        // Lets the work that the save set going come to its end, so that a test does not import
        // while the plan is still on its way into the athlete's list.
        waitUntilIdle();
        return path;
    }

    // The results of the import, in its order.
    std::vector<Result> copyAndImport(std::set<std::string> paths)
    {
        // Only the copying is queued here. The results of the import that follows are there
        // because run() waits until nothing is left to do. The paths are a set, so they are handed
        // over sorted and without repetition, whatever the order in which a test wrote them.
        return run(std::make_unique<PKCopyFilesThread>("Rider_One", std::move(paths)));
    }
    // From the device that is plugged in there.
    std::vector<Result> importFrom(const std::string& mountPath)
    {
        // Filled by the hook below while volumeMounted() runs, and only then handed to run(). The
        // hook takes the place of the page that would ask the user, and makes the job from what it
        // is given.
        std::unique_ptr<PKThread> job;
        coreHooks().runDeviceImportPage
            = [&](std::string_view folder, const PKDevice& device, std::string_view extension) {
                  job = std::make_unique<PKCopyFilesThread>("Rider_One", device, folder, extension);
              };
        PKApp::current()->volumeMounted(mountPath);
        auto results = run(std::move(job));
        // Only after run(), which returns when the copying has ended: until then the files are
        // read from the mounted folder.
        PKApp::current()->volumeUnmounted(mountPath);
        // The hook refers to `job`, a local variable, and must not outlive this call.
        coreHooks().runDeviceImportPage = nullptr;
        return results;
    }
    // Takes what already lies in the Import folder, with no copying before it. Tests also use it
    // to try again what waited there, or to show that nothing was left.
    std::vector<Result> import() { return run(createByName<PKThread>("PAImportFilesThread")); }

    // As on a full disk.
    std::vector<Result> importWithFilesUpTo(size_t size)
    {
        // The limit holds for the whole process, thus also for the thread that imports. A write
        // beyond it raises SIGXFSZ, and only where that signal is ignored or handled does the
        // write fail with an error instead of ending the process.
        rlimit before;
        getrlimit(RLIMIT_FSIZE, &before);
        // Only the soft limit is lowered. The hard one stays as it was, because without privileges
        // it could not be raised again afterwards.
        const rlimit small { size, before.rlim_max };
        setrlimit(RLIMIT_FSIZE, &small);
        auto results = import();
        // By now run() has waited for the threads, so no write of the import escapes the limit,
        // and none of the test's later writes falls under it.
        setrlimit(RLIMIT_FSIZE, &before);
        return results;
    }

    // Counts files directly in the folder and leaves out its "fail" folder: after a duplicate was
    // put aside there, tests still expect 0.
    unsigned filesInImport() const
    {
        return unsigned(PKApp::current()->listFolder(inImport().string(), {}, 0, ListKinds::Files).size());
    }

    TestLibrary library;
    // Stands for the user's own disk, or for a device that is plugged in: the place from which
    // files are copied.
    TestFolder outside;
    PKAthleteDocument* athlete;
    // All reports since the last run() began, those of the copying and those of the import. One
    // file that is copied and imported gives two: front() has its `source`, back() the result and
    // the path in the library.
    std::vector<PKImportReport> reports;

private:
    // Empties `reports` first, so that indexes into it refer to this job alone. A test that needs
    // something from an earlier run has to take it out before the next one.
    std::vector<Result> run(std::unique_ptr<PKThread> job)
    {
        reports.clear();
        PKApp::current()->queueThread(std::move(job));
        waitUntilIdle();
        std::vector<Result> results;
        // A report with a source is about the copying and is left out. For two files that are
        // copied, reports[0] and [1] are of the copies, [2] and [3] of the import, and the vector
        // returned has two entries. After putIntoImport() and import() there are no copies, and
        // the indexes of both vectors agree.
        for (const auto& report : reports)
            if (report.source.empty())
                results.push_back(report.result);
        return results;
    }
};

// A minute as a ZEQ4 workout.
std::string nativeRide(
    int watts, const std::string& title = {}, const std::function<void(PKWorkoutDocument&)>& edit = {})
{
    PKWorkoutDocument ride;
    // The same second at which fitRide() begins, in local time.
    ride.setStartDateTime({ 2021, 9, 8, 3, 46, 40 });
    ride.setSportType(Sport::roadBike);
    ride.setTitle(title);
    auto frame = std::make_unique<PKDataFrame>();
    for (const auto channel : { Channel::elapsedtime, Channel::latitude, Channel::power }) {
        // The latitude is there as a channel, but without a single value, which
        // RidesWithoutAPlaceAreNotInTheSamePlace needs. Elapsed time is filled with the watts at
        // first, too, and then overwritten with 1 to 60.
        std::vector<double> values(60, channel == Channel::latitude ? missingValue : watts);
        if (channel == Channel::elapsedtime)
            std::iota(values.begin(), values.end(), 1);
        frame->createVector(channel, 60, 60)->setValues(values);
    }
    EXPECT_TRUE(ride.addDataFrame(std::move(frame)));
    // Runs after everything else was set, so an edit can replace the start, the title or the
    // totals.
    if (edit)
        edit(ride);
    PKMemoryWriter file;
    EXPECT_TRUE(ride.writeDocument(file));
    return file.bytes();
}

// What a workout of the library holds.
template <class Check> void withWorkout(const std::string& path, Check check)
{
    std::string handle;
    auto* workout = dynamic_cast<PKWorkoutDocument*>(PKApp::current()->openDocument(path, handle));
    // On failure this returns from withWorkout() only; the calling test goes on. The cast also
    // gives null for a document of another type.
    ASSERT_TRUE(workout) << handle;
    check(*workout);
    // Reached even if an ASSERT in `check` fails, because that leaves only the lambda.
    workout->closeDocument(handle);
}

using Edit = std::function<void(PKWorkoutDocument&)>;

// Unlike plain withWorkout(), this saves at once, checks that it worked, and waits. The next
// import thus meets the edited workout both on disk and in the athlete's list.
void editWorkout(const std::string& path, const Edit& edit)
{
    withWorkout(path, [&](PKWorkoutDocument& workout) {
        edit(workout);
        std::string error;
        EXPECT_TRUE(workout.saveDocumentNow(error)) << error;
    });
    waitUntilIdle();
}

// As a coach sends it.
std::string planFile(const PKDateTime& start, const Edit& edit = {}, std::string_view type = "zeq4")
{
    PKWorkoutDocument plan;
    plan.setStartDateTime(start);
    plan.setSportType(Sport::roadBike);
    plan.setTitle("Hills");
    plan.setDescription("Warm up\n\nSix hills");
    // One hour is not meant to matter here, only that the numbers are known: tests compare them
    // with 61, 30 or a distance that was rounded.
    plan.setPlannedTotals({ .duration = 60, .distance = 21.0975 });
    // After the defaults, so that an edit replaces what it needs to and keeps the rest.
    if (edit)
        edit(plan);
    PKMemoryWriter file;
    // Every type but "pwx" gives a ZEQ4 file.
    EXPECT_TRUE(type == "pwx" ? plan.exportPWX(file) : plan.writeDocument(file));
    return file.bytes();
}

// The ZEQ4 file of a workout, as somebody else gives it back.
std::string editedCopy(const std::string& path, const Edit& edit)
{
    // Works on a document that belongs to no library, so the file at `path` stays as it is. What
    // the file holds comes along, the ids of its notes included, and tests rely on that to change
    // a certain note in the copy.
    PKWorkoutDocument copy;
    const std::string bytes = readAll(path);
    PKMemoryReader reader(bytes, path);
    std::string error;
    // The type is fixed: `path` must be a ZEQ4 file, be it one of the library or one that
    // planFile() made.
    EXPECT_TRUE(copy.loadDocument(reader, "zeq4", error)) << error;
    edit(copy);
    PKMemoryWriter file;
    EXPECT_TRUE(copy.writeDocument(file));
    return file.bytes();
}

// Keeps the order of the notes and drops all else, so that a test can compare what is read without
// knowing ids.
std::vector<std::string> textsOfNotes(const PKWorkoutDocument& workout)
{
    std::vector<std::string> texts;
    for (const PKWorkoutNote& note : workout.notes())
        texts.push_back(note.text());
    return texts;
}

// The day is relative, the time is not: from 8 September 18:00, moveTo(workout, 1, 07:00) leads to
// 9 September 07:00. With 0 the day stays.
void moveTo(PKWorkoutDocument& workout, int daysLater, const PKTime& time)
{
    workout.setStartDateTime({ workout.startDateTime().date + daysLater, time });
}

} // namespace

// The first run checks the whole way of a file: the name that it gets in the Import folder, the
// path of its workout, and the recording that is kept inside. The second run drops the same file
// and expects it in the "fail" folder, with the library unchanged.
TEST_F(Importing, ARideComesInOnce)
{
    const std::string ride = fitRide(1, 40);
    const std::string path = addFile("ride.fit", ride);
    // An ASSERT, since front() and back() of an empty vector would be undefined.
    ASSERT_EQ(copyAndImport({ path }), std::vector { Result::Imported });
    EXPECT_EQ(reports.front().source, path);
    // The name is made of the athlete's and of the start to the minute. The 40 seconds are missing
    // from it, which is why several rides of a minute need other means to get files of their own.
    EXPECT_EQ(reports.front().importName, "Rider_One_2021_09_08_03_46.fit");
    EXPECT_EQ(reports.back().path, library.path("Rider_One/2021/Rider_One_2021_09_08_03_46.zeq4"));
    withWorkout(reports.back().path, [&](const PKWorkoutDocument& workout) {
        EXPECT_EQ(workout.startDateTime().isoString(), "2021-09-08T03:46:40");
        EXPECT_EQ(workout.originalFileData(), ride);
        // Records 1 to 40 make 40 s.
        EXPECT_EQ(workout.recordedLength(), 40);
    });
    EXPECT_EQ(filesInImport(), 0u);
    EXPECT_EQ(athlete->countWorkouts(), 1u);

    ASSERT_EQ(copyAndImport({ path }), std::vector { Result::Duplicate });
    EXPECT_EQ(reports.back().path, inImport("fail/Rider_One_2021_09_08_03_46.fit"));
    EXPECT_EQ(readAll(reports.back().path), ride);
    EXPECT_EQ(filesInImport(), 0u);
    EXPECT_EQ(athlete->countWorkouts(), 1u);
}

// She has copied it into her folder, and the scan has not come to it yet.
TEST_F(Importing, AWorkoutThatIsNotListedIsKnown)
{
    const std::string path = addFile("ride.fit", fitRide(1, 40));
    ASSERT_EQ(copyAndImport({ path }), std::vector { Result::Imported });
    // Takes away only the entry in the list and leaves the file. With a count of 0 the list can no
    // longer help, so the Duplicate below has to come from what lies in the folder.
    athlete->safeRemoveWorkoutFromCache("2021/Rider_One_2021_09_08_03_46.zeq4");
    ASSERT_EQ(athlete->countWorkouts(), 0u);
    EXPECT_EQ(copyAndImport({ path }), std::vector { Result::Duplicate });
}

// Her folder came from another computer, and the scan has not come to it yet.
TEST_F(Importing, AnAthleteWhoIsNotListedIsKnown)
{
    std::string error;
    // Without this the athlete's file might not yet be on disk with all that the copy below needs.
    ASSERT_TRUE(athlete->saveDocumentNow(error)) << error;
    const fs::path folder = fs::path(athlete->folderPath()).parent_path() / "Bea_Two";
    fs::create_directory(folder);
    // The content is still that of Rider_One. Only the names of the folder and the file make an
    // athlete of it to whom "Bea_Two_2021_..." can belong.
    fs::copy(athlete->path(), folder / "Bea_Two.zeq4athlete");
    putIntoImport("Bea_Two_2021_09_08_03_46.fit", fitRide(1, 40));
    EXPECT_EQ(import(), std::vector { Result::Imported });
}

// Three recordings begin within 03:46 of one day: a FIT file, a TCX file and a CSV file that is
// dated by its name. One of them fills the plan, and the other two need paths of their own
// although their names would be the same.
TEST_F(Importing, APlanTakesOneOfTheRidesOfAMinute)
{
    const std::string planPath = addPlan();
    FitRecording fit;
    fit.session(60, 2);
    for (int second = 1; second <= 60; ++second)
        fit.record(second, { { FitRecord::power, UInt16, 100. + second } });
    fit.activity(7200);
    const std::string rides[] = { fit.finish(), tcxRide(300) };
    // It lies in the Import folder before the others are copied, so the same import takes it as
    // well. That is why two copied files give three results.
    putIntoImport("Rider_One_2021_09_08_03_46.csv", "seconds,power\n1,700\n2,710\n");
    ASSERT_EQ(copyAndImport({ addFile("a.fit", rides[0]), addFile("b.tcx", rides[1]) }),
        std::vector(3, Result::Imported));
    std::set<std::string> paths, originals;
    for (const auto& report : reports)
        if (report.source.empty())
            withWorkout(report.path, [&](const PKWorkoutDocument& workout) {
                paths.insert(report.path);
                // value() throws if the workout kept no recording, so this also checks that there
                // is one.
                originals.insert(workout.originalFileData().value());
                EXPECT_EQ(workout.startDateTime().time.minute(), 46u);
                // Compares two truths: the title is "Hills" exactly where the path is that of the
                // plan. A plan that lost its title fails here, and so does a ride that got one
                // without filling the plan.
                EXPECT_EQ(workout.title() == "Hills", report.path == planPath);
            });
    EXPECT_EQ(paths.size(), 3u);
    EXPECT_TRUE(paths.contains(planPath));
    for (const std::string& ride : rides)
        EXPECT_TRUE(originals.contains(ride));
}

// Saving is made to fail in three ways, and each time the recording has to stay in the Import
// folder, whole, with nothing half written in the library. At the end nothing stands in the way,
// and the file that waited is imported without being copied again.
TEST_F(Importing, WhatCannotBeSavedWaitsForTheNextRun)
{
    const std::string ride = fitRide(1, 2000);
    const std::string path = addFile("ride.fit", ride);

    // A file where the folder of the year should be: no workout can be written below it, whatever
    // the user's rights.
    std::ofstream(library.path("Rider_One/2021")) << "a file in the folder's place";
    EXPECT_EQ(copyAndImport({ path }), std::vector { Result::Waiting });
    EXPECT_EQ(reports.back().path, inImport("Rider_One_2021_09_08_03_46.fit"));
    fs::remove(library.path("Rider_One/2021"));

    // The recording fits, its workout does not.
    EXPECT_EQ(importWithFilesUpTo(ride.size()), std::vector { Result::Waiting });
    EXPECT_EQ(readAll(reports.back().path), ride);
    EXPECT_EQ(athlete->countWorkouts(), 0u);
    // Neither a cut-off workout nor a temporary file may be left from the attempt.
    EXPECT_TRUE(fs::is_empty(library.path("Rider_One/2021")));

    // Nor does half of it stay in a plan.
    const std::string planPath = addPlan();
    // The bytes of the plan before the attempt. A comparison of the whole file notices any change,
    // not just one that a loaded document would show.
    const std::string plan = readAll(planPath);
    EXPECT_EQ(importWithFilesUpTo(ride.size()), std::vector { Result::Waiting });
    EXPECT_EQ(readAll(reports.back().path), ride);
    EXPECT_EQ(readAll(planPath), plan);

    // The limit is lifted again. The same waiting file now goes into the plan that was made in the
    // meantime.
    EXPECT_EQ(import(), std::vector { Result::Imported });
    EXPECT_EQ(reports.back().path, planPath);
    EXPECT_EQ(filesInImport(), 0u);
}

// Each file is put aside into "fail" together with its side file, and the Import folder is empty
// before the next case begins. A file left behind would show up as a second result in the next
// run.
TEST_F(Importing, FilesThatAreNoneGoAside)
{
    // `reason` needs to be only a part of what is reported, while `cause` is compared as a whole;
    // an empty one says that there must be none.
    struct Case {
        const char* name;
        std::string bytes;
        const char* reason;
        const char* cause = "";
    };
    // Moves the start to 91 days after today, whenever the test runs. On 18 September 2021 the
    // bracket would be 10 + 91, so the ride would begin 101 days after fitStart.
    const std::string future = fitRide(1, 40, 0,
        fitStart + (double(PKDate::today().dayNumber()) - PKDate(2021, 9, 8).dayNumber() + 91) * 86400);
    // The first two have the same name and different bytes, so that the second finds its place in
    // "fail" taken. The bytes tell afterwards which of them is where.
    const Case cases[] = {
        { "x.fit", "1", "Unable to match x.fit to an existing athlete." },
        { "x.fit", "2", "Unable to match x.fit to an existing athlete." },
        { "x", "3", "Unable to match x to an existing athlete." },
        { "Nobody_2018_04_27_10_30.fit", "3", "Unable to match Nobody_2018_04_27_10_30.fit to an existing" },
        { "Rider_One_2018_04_27_10_30.fit", "4", "Unable to load contents of", "This is not a FIT file." },
        { "Rider_One_2018_04_27_10_30.zeq4athlete", "5", "is not a recognized workout file." },
        { "Rider_One_2018_04_27_10_31.fit", future, "Invalid date" },
    };
    for (const auto& [name, bytes, reason, cause] : cases) {
        putIntoImport(name, bytes);
        putIntoImport(std::string(name) + ".meta", "{}");
        EXPECT_EQ(import(), std::vector { Result::Failed }) << name;
        EXPECT_NE(reports.back().reason.find(reason), std::string::npos) << reports.back().reason;
        EXPECT_EQ(reports.back().cause, cause);
        EXPECT_EQ(readAll(reports.back().path), bytes) << name;
        // The side file has to follow its recording under the name that the recording got there,
        // also when that is not its old one.
        EXPECT_TRUE(fs::exists(reports.back().path + ".meta")) << name;
        EXPECT_EQ(filesInImport(), 0u) << name;
    }
    EXPECT_EQ(readAll(inImport("fail/x.fit")), "1"); // the second one did not take its place
    EXPECT_EQ(readAll(inImport("fail/x")), "3");
}

// For the last weeks before a race. A recording from then would come from a wrong clock.
TEST_F(Importing, APlanMayLieTwoYearsAhead)
{
    const PKTime morning(7, 0, 0);
    const PKDate today = PKDate::today();
    // Two years are about 730 days, so 700 lie within and 800 beyond. The days are counted from
    // today, as the limit moves with the clock.
    for (const auto& [day, result] :
        { std::pair(today + 700, Result::Imported), { today + 800, Result::Failed } })
        EXPECT_EQ(
            copyAndImport({ addFile("plan.zeq4", planFile({ day, morning })) }), std::vector { result });
}

// Nothing can be put aside here, because a file called "fail" has the place of the folder. Each of
// the three files has to stay as it is and be reported once, rather than being taken up again and
// again within the run.
TEST_F(Importing, WhatHasToStayIsTriedOnce)
{
    std::string handle;
    auto* bea = library.home->addAthlete("Two", "Bea", handle);
    const std::string beasFile = bea->path();
    bea->closeDocument(handle);
    waitUntilIdle();
    // Written after she was closed and the program is idle, so that no later save replaces the
    // damaged content. The file beside it that ends in ".1" goes, too.
    std::ofstream(beasFile) << "damaged";
    fs::remove(beasFile + ".1");

    const std::pair<const char*, const char*> files[] = {
        { "Bea_Two_2018_04_27_10_30.fit", "1" },
        { "x.fit", "2" },
        { "fail", "a file in the folder's place" },
    };
    for (const auto& [name, bytes] : files)
        putIntoImport(name, bytes);
    // Three files, three results: a second attempt would add a fourth.
    EXPECT_EQ(import(), (std::vector { Result::Failed, Result::Waiting, Result::Failed }));
    for (const auto& [name, bytes] : files)
        EXPECT_EQ(readAll(inImport(name)), bytes) << name;
}

// They come with a stranger's library, as do the files that wait in it.
TEST_F(Importing, LinksInTheLibraryLeadNothingToWhereItWouldRun)
{
    for (const char* name : { "run.desktop", "settings.json" })
        putIntoImport(name, "his commands");
    putIntoImport("Rider_One_2021_09_08_03_46.fit", fitRide(1, 400));
    // What is put aside into "fail" would land in the outside folder through this link.
    fs::create_directory_symlink(outside.path(), inImport("fail"));
    fs::create_directories(library.path("Rider_One/2021"));
    // The link points to a file that does not exist, at the very path which the ride's workout
    // would get. Writing through it would create that file.
    fs::create_symlink(outside / ".profile", library.path("Rider_One/2021/Rider_One_2021_09_08_03_46.zeq4"));
    import();
    // The two files that are no recordings stay where they are.
    EXPECT_EQ(filesInImport(), 2u);
    // Only recordings may have come here. For std::filesystem ".profile" is a name without an
    // extension, so it would be noticed just like the two other files.
    for (const auto& entry : fs::directory_iterator(outside.path()))
        EXPECT_EQ(entry.path().extension(), ".fit") << entry.path();
}

// Checks which source of the start counts. The side file goes before the recording, and the name
// serves where the recording has no time: for the CSV file, and for a FIT file that holds nothing
// but the length of a lap.
TEST_F(Importing, ItsNameAndItsSideFileTellOfARecording)
{
    putIntoImport("Rider_One_2018_04_27_10_30.csv", "seconds,power\n1,200\n2,210\n3,220\n");
    putIntoImport("Rider_One_2019_04_27_10_30.fit", fitRide(1, 40));
    // Three times compete here: 2021 in the recording, 27 April 2019 in the name and 1 May 2019 in
    // the side file, which wins. The id that is an empty string has to become 0.
    putIntoImport("Rider_One_2019_04_27_10_30.fit.meta",
        R"({"dateTime":"2019-05-01T07:00:01","cobaltMeadowsId":12,"cobaltMeadowsAthleteId":"","tssOverride":55.5})");
    FitRecording timeless;
    timeless.add(FitMessageNumber::lap, { { FitLap::totalElapsedTime, UInt32, 60000 } });
    putIntoImport("Rider_One_2018_04_26_10_30.fit", timeless.finish());
    // The newest comes first, not the one that was written first: reports[0] is of 2019,
    // reports[1] of 27 April 2018 and reports[2] of the day before. The indexes below depend on
    // that order.
    ASSERT_EQ(import(), std::vector(3, Result::Imported));
    withWorkout(reports[0].path, [](const PKWorkoutDocument& workout) {
        EXPECT_EQ(workout.startDateTime().isoString(), "2019-05-01T07:00:01");
        EXPECT_EQ(workout.serviceWorkoutId(), 12);
        EXPECT_EQ(workout.serviceAthleteId(), 0);
        EXPECT_EQ(workout.stressOverride(), 55.5);
    });
    withWorkout(reports[1].path, [](const PKWorkoutDocument& workout) {
        EXPECT_EQ(workout.startDateTime().isoString(), "2018-04-27T10:30:00");
    });
    withWorkout(reports[2].path, [](const PKWorkoutDocument& workout) {
        EXPECT_EQ(workout.startDateTime().isoString(), "2018-04-26T10:30:00");
    });
    EXPECT_EQ(filesInImport(), 0u);
}

// Neither side file has a recording beside it, and neither gives a result. The one that was
// written 25 hours ago is deleted, while the new one stays, as its recording may still be on the
// way.
TEST_F(Importing, SideFilesGoSomeTimeAfterTheirRecordings)
{
    for (const char* name : { "a.fit.meta", "b.fit.meta" })
        putIntoImport(name, "{}");
    fs::last_write_time(inImport("a.fit.meta"), fs::file_time_type::clock::now() - std::chrono::hours(25));
    EXPECT_EQ(import(), std::vector<Result>());
    EXPECT_FALSE(fs::exists(inImport("a.fit.meta")));
    EXPECT_TRUE(fs::exists(inImport("b.fit.meta")));
}

// Adds a device to the fixture: the outside folder gets the folders of a Garmin device, and the
// athlete knows that device, with an empty list of copied files. importFrom(device) then plugs it
// in. What was copied is remembered in the athlete's fields by the paths of the files, so the
// tests look at that list as well as at the results.
class ImportingFromDevice : public Importing {
protected:
    ImportingFromDevice()
    {
        // addRide() writes into this folder and does not create it.
        fs::create_directories(outside / activity);
        // The 77 in the file id that fitRide() writes is also the "77" of the athlete's device
        // below.
        addFile("Garmin/Device.fit", fitRide(1, 1));
        athlete->editFields(
            [&](PKAthleteFields& fields) { fields.devices = { PKDevice("Garmin", "EDGE520", "77") }; });
    }
    std::string addRide(std::string_view name, int seed, double start)
    {
        return addFile(activity + std::string(name), fitRide(1, 400, seed, start));
    }
    // The constructor sets exactly one device, so the index is valid as long as a test keeps it.
    std::set<std::string> copiedFiles() const { return athlete->fields().devices[0].copiedFiles; }

    // Both have their values before the constructor's body uses them, and `outside` belongs to the
    // base class, which is complete by then.
    const std::string activity = "Garmin/Activity/", device = outside.path();
};

// One device is plugged in again and again, with something changed each time. What is on the list
// is not copied again, entries of files that are gone from the device disappear, and what could
// not be kept is tried again the next time.
TEST_F(ImportingFromDevice, OnlyWhatIsNew)
{
    const std::string first = addRide("1.fit", 1, fitStart);
    EXPECT_EQ(importFrom(device), std::vector { Result::Imported });
    const std::string second = addRide("2.fit", 2, fitStart + 7200);
    // It gives no result of an import and does not get onto the list, so it counts neither as
    // copied nor as failed.
    const std::string broken = addFile(activity + "broken.fit", "broken");
    EXPECT_EQ(importFrom(device), std::vector { Result::Imported });
    EXPECT_EQ(copiedFiles(), (std::set { first, second }));
    // The next import finds only 2.fit on the device, so the entry of 1.fit leaves the list.
    // Otherwise the list would grow for as long as the device is used.
    fs::remove(first);
    fs::remove(broken);
    EXPECT_EQ(importFrom(device), std::vector<Result>());
    EXPECT_EQ(copiedFiles(), std::set { second });

    // The next day the device has another drive letter.
    const TestFolder otherPlace;
    fs::copy(device, otherPlace.path(), fs::copy_options::recursive);
    EXPECT_EQ(importFrom(otherPlace.path()), std::vector<Result>());
    // The entry was carried over to the new path instead of standing beside the old one.
    EXPECT_EQ(copiedFiles(), std::set { otherPlace / activity + "2.fit" });
    // Neither the drive nor the folder is that of the device here. Only the name 2.fit agrees, and
    // that has to be enough for it not to be copied again.
    athlete->editFields(
        [](PKAthleteFields& fields) { fields.devices[0].copiedFiles = { "E:\\Garmin\\Activities\\2.fit" }; });
    EXPECT_EQ(importFrom(device), std::vector<Result>());

    // Another computer, which has the athlete open, too, has copied it, and the ride was deleted there.
    const std::string deleted = addRide("0.fit", 4, fitStart + 14400);
    // The entry is made in the athlete's file behind the back of the open document. If only the
    // list in memory counted, the deleted ride would come back.
    editElsewhere(*athlete, [&](PKAthleteDocument& theirs) {
        theirs.editFields([&](PKAthleteFields& fields) { fields.devices[0].copiedFiles.insert(deleted); });
    });
    EXPECT_EQ(importFrom(device), std::vector<Result>());

    // The disk is full, for a workout or already for what is known of its copy, until the device comes again.
    addRide("3.fit", 3, fitStart + 400 * 86400);
    // 400 days after 8 September 2021 is 13 October 2022, hence the year of the folder and the
    // date in the name.
    const fs::path workouts = library.path("Rider_One/2022"),
                   side = inImport("Rider_One_2022_10_13_03_46.fit.meta");
    // A folder in the place of the side file: what is known of the copy cannot be written. Then
    // the recording may not stay in the Import folder either, nor may it be remembered as copied.
    fs::create_directory(side);
    EXPECT_EQ(importFrom(device), std::vector<Result>());
    EXPECT_EQ(filesInImport(), 0u);
    fs::remove(side);
    std::ofstream(workouts) << "a file in the folder's place";
    // Now the copy succeeds and only its workout cannot be saved, so the recording waits in the
    // Import folder.
    EXPECT_EQ(importFrom(device), std::vector { Result::Waiting });
    fs::remove(workouts);
    // Exactly one result: the recording that waited is imported, and no second copy of it comes
    // from the device.
    EXPECT_EQ(importFrom(device), std::vector { Result::Imported });
}

// The device vanishes right after the first file was copied. The two others fail, and the list has
// to hold the one that arrived, so that it is not copied again.
TEST_F(ImportingFromDevice, WhatWasCopiedIsRememberedWhenItIsPulledOff)
{
    const std::string old = device + "/old.fit"; // as if the list had been cut short before it
    athlete->editFields([&](PKAthleteFields& fields) { fields.devices[0].copiedFiles = { old }; });
    const std::string first = addRide("1.fit", 1, fitStart);
    addRide("2.fit", 2, fitStart + 7200);
    // fitStart + 21600 s is 07:46:40 UTC, which is 09:46:40 in the ride's local time, as the name
    // says.
    addRide("2021-09-08-09-46-40.fit", 3, fitStart + 21600); // whose name tells its start
    std::vector<std::string> reasons;
    // Replaces the listener of the fixture, so `reports` stays empty and the return value of
    // importFrom() says nothing here. Only `reasons` counts.
    setImportListener([&](const PKImportReport& report) {
        // Renaming the folder while the first copy is being reported has the effect of pulling the
        // device off at that moment: later paths below it lead nowhere.
        if (report.result == Result::Copied)
            fs::rename(device + "/Garmin", device + "/away");
        if (report.result == Result::NotCopied)
            reasons.push_back(report.reason);
    });
    importFrom(device);
    EXPECT_EQ(reasons, std::vector<std::string>(2, "There is no such file."));
    // `old` does not exist on the device either, yet it stays. Entries may only be dropped after a
    // device was seen as a whole; compare OnlyWhatIsNew, where the entry of a deleted file goes.
    EXPECT_EQ(copiedFiles(), (std::set { old, first }));
}

// The list of workouts shows the last 30 days at first.
TEST_F(Importing, TellsWhereTheOlderOnesOfSeveralRidesAre)
{
    // The days since the date of fitStart. With it a ride can be put any number of days before
    // today.
    const int today = int(PKDate::today().dayNumber() - PKDate(2021, 9, 8).dayNumber());
    // The last 30 days are today and the 29 before it, so 29 is within and 30 is not. A single
    // ride gets no hint, even at 40 days. No day occurs twice, as the cases share one library and
    // a ride would else meet that of an earlier case.
    const std::pair<std::vector<int>, const char*> cases[] = {
        { { 29, 0 }, "Imported 2 workouts." },
        { { 30, 1 }, "Imported 2 workouts. Older ones are in \"All Workouts\"." },
        { { 40 }, "Imported 1 workout." },
    };
    for (const auto& [daysAgo, line] : cases) {
        std::set<std::string> paths;
        for (const int days : daysAgo)
            paths.insert(addFile(
                formatString("%d.fit", days), fitRide(1, 400, days, fitStart + 86400. * (today - days))));
        // Throws away what was told before, so that the line below can only come from this import.
        TestApp::takeNotices();
        copyAndImport(paths);
        EXPECT_THAT(TestApp::takeNotices(), testing::Contains(std::pair(Notice::progress, line)));
    }
}

// Looks for the border between a copy and another ride. Of 1,000 s, 190 with other values (19 %)
// still make a copy, and 210 (21 %) do not. In a ride of 30 s a single other value is enough to
// tell them apart.
TEST_F(Importing, SimilarRidesAreOne)
{
    // A ride of 1,000 s is known. Others of that day have some of its power values changed.
    const auto ride = [](int seconds, int changed, bool hasPower = true) {
        // The first `changed` seconds get 500 W more, far beyond the 100 to 149 W of the others.
        // Without power there is only a constant temperature, so that nothing but the length is
        // left to tell two such rides apart.
        FitRecording fit;
        for (int second = 1; second <= seconds; ++second)
            fit.record(second,
                { { hasPower ? FitRecord::power : FitRecord::temperature, hasPower ? UInt16 : Int8,
                    hasPower ? 100. + second % 50 + (second <= changed ? 500 : 0) : 20. } });
        fit.activity(7200);
        return fit.finish();
    };
    struct Case {
        std::string known, next;
        Result result;
    };
    const Case cases[] = {
        { ride(1000, 0), ride(1000, 190), Result::Duplicate },
        { ride(1000, 0), ride(1000, 210), Result::Imported },
        { ride(30, 0), ride(30, 1), Result::Imported },
        { ride(30, 0), ride(30, 0), Result::Duplicate },
        { ride(40, 0), ride(40, 0, false), Result::Imported }, // nothing in common to compare
        { ride(40, 0, false), ride(40, 0, false), Result::Duplicate },
        { ride(40, 0, false), ride(41, 0, false), Result::Imported },
    };
    // Each case has a year of its own, so that its rides are compared with each other and not with
    // those of the cases before.
    int year = 2000;
    for (const auto& [known, next, result] : cases) {
        // All recordings have the same start inside, so the side file moves them into the year of
        // the case. The name and the side file have to agree on that year, and "#2" keeps the
        // second file from having the name of the first.
        const auto at = [&](const char* number, const std::string& bytes) {
            const std::string name = formatString("Rider_One_%d_09_08_03_46%s.fit", year, number);
            putIntoImport(name, bytes);
            putIntoImport(name + ".meta", formatString("{\"dateTime\":\"%d-09-08T03:46:40\"}", year));
            return import();
        };
        EXPECT_EQ(at("", known), std::vector { Result::Imported }) << year;
        EXPECT_EQ(at("#2", next), std::vector { result }) << year;
        ++year;
    }
}

// The other program keeps fewer digits of a position, and writes empty samples while somebody pauses.
TEST_F(Importing, TheSameRideFromAnotherProgramIsKnown)
{
    const auto walk = [](bool isOfOtherProgram, int day) {
        FitRecording fit;
        // 80,000 s are 22:13:20 h, so the next walk begins at midnight UTC and not at the same
        // time of day.
        fit.start += day * 80000;
        std::string points;
        for (int second = 1; second <= 300; ++second) {
            // On the same pavement every day, but not in the same steps.
            const double north = 47.1234567 + 2e-5 * std::sin(second / 20. + day);
            const double east = 8.1234567 + 1.4e-5 * second;
            // Seconds 51 to 250. The FIT file has no records there, so it has 100 in all, while
            // the TCX file has 300 points, 200 of them without a position.
            const bool isPause = second > 50 && second <= 250;
            if (!isPause)
                fit.record(second,
                    { { FitRecord::latitude, Int32, std::round(north * 0x1p31 / 180) },
                        { FitRecord::longitude, Int32, std::round(east * 0x1p31 / 180) } });
            // FIT stores positions in steps of 180 / 2^31, about 8.4e-8 degrees. Six decimals are
            // coarser than that: 47.1234567 becomes 47.123457, so the positions of the two files
            // are almost never equal.
            const std::string place
                = formatStringLocale("<Position><LatitudeDegrees>%.6f</LatitudeDegrees><LongitudeDegrees>%.6f"
                                     "</LongitudeDegrees></Position>",
                    north, east);
            // The time in seconds after 01:00 UTC. Second 300 gives 3,100, which is 51:40, so the
            // hour in the text stays right. The date is fixed, however: the TCX form is only good
            // for day 0.
            const int time = 46 * 60 + 40 + second;
            points += formatString("<Trackpoint><Time>2021-09-08T01:%02d:%02dZ</Time>%s</Trackpoint>",
                time / 60, time % 60, isPause ? "" : place);
        }
        return isOfOtherProgram ? "<TrainingCenterDatabase><Activities><Activity><Lap><Track>" + points
                + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>"
                                : fit.finish();
    };
    EXPECT_EQ(copyAndImport({ addFile("watch.fit", walk(false, 0)) }), std::vector { Result::Imported });
    EXPECT_EQ(copyAndImport({ addFile("program.tcx", walk(true, 0)) }), std::vector { Result::Duplicate });
    EXPECT_EQ(copyAndImport({ addFile("next day.fit", walk(false, 1)) }), std::vector { Result::Imported });
}

// Its rows are lengths, those of the other program's copy seconds.
TEST_F(Importing, APoolSwimFromAnotherProgramIsKnown)
{
    // Makes both files of one swim and brings in the one that the ending of `name` asks for. The
    // FIT file has pulses by the second and four lengths of 50 s, the TCX file has everything by
    // the second.
    const auto swim = [this](const char* name, int day, int seed = 0) {
        constexpr int swimming = 5, seconds = 200;
        FitRecording fit;
        fit.start += day * 86400;
        std::string points;
        for (int second = 0; second < seconds; ++second) {
            // A seed changes the pulse from second 40 on. There seed 0 gives 110 + 280 % 37 = 131,
            // and seed 5 gives 110 + 285 % 37 = 136.
            const int pulse = 110 + (second * 7 + second / 40 * seed) % 37;
            fit.record(second, { { FitRecord::heartRate, UInt8, double(pulse) } });
            points += formatString("<Trackpoint><Time>%sZ</Time><HeartRateBpm><Value>%d</Value>"
                                   "</HeartRateBpm><Cadence>%d</Cadence></Trackpoint>",
                dateTimeFromFitTime(int64_t(fit.start) + second).isoString(), pulse, 20 + second / 50);
        }
        // Lengths 0 to 3 have the cadences 20 to 23, the same as the points of the TCX file in
        // those 50 s. FIT counts the elapsed time in milliseconds.
        for (int second = 0; second < seconds; second += 50)
            fit.add(FitMessageNumber::length,
                { { FitLength::startTime, UInt32, fit.start + second },
                    { FitLength::totalElapsedTime, UInt32, 50000 },
                    { FitLength::averageCadence, UInt8, 20. + second / 50 },
                    { FitLength::lengthType, Enum, 1 } });
        fit.session(seconds, swimming);
        return copyAndImport({ addFile(name,
            std::string_view(name).ends_with("fit")
                ? fit.finish()
                : "<TrainingCenterDatabase><Activities><Activity><Lap><Track>" + points
                    + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>") });
    };
    const std::vector isNew { Result::Imported }, isKnown { Result::Duplicate };
    // The order matters, since each call meets what the calls before left in the library. On day 0
    // the watch's file comes first and on day 2 the other program's, so the copy is known both
    // ways round. The last swim has the same start and lengths as that of day 2 and differs only
    // in its pulse.
    EXPECT_EQ(swim("watch.fit", 0), isNew);
    EXPECT_EQ(swim("program.tcx", 0), isKnown);
    EXPECT_EQ(swim("program.tcx", 2), isNew);
    EXPECT_EQ(swim("watch.fit", 2), isKnown);
    EXPECT_EQ(swim("another.fit", 2, 5), isNew);
}

// The watch counts half steps, the other program's copy whole ones. The runs begin at the same minute of
// their hours and are equally long, so that only the heart rates tell them apart.
TEST_F(Importing, TreadmillRunsFromAnotherProgramAreKnown)
{
    constexpr int running = 1, runs = 5, seconds = 900;
    // A fixed seed, so the runs are the same each time and a failure can be repeated.
    std::mt19937 random(1);
    std::set<std::string> files;
    for (int run = 0; run < runs; ++run) {
        FitRecording fit;
        fit.start += run * 3600;
        std::string points;
        int pulse = 130;
        for (int second = 1; second <= seconds; ++second) {
            // Changes by -1, 0 or 1 each second, as a real pulse would. Each run thus gets a
            // course of its own out of much the same values.
            pulse += int(random() % 3) - 1;
            const int halfSteps = 166 + int(random() % 8);
            // FIT stores the fraction in steps of 1/128, so 64 is a half. For 167 half steps the
            // watch has 83 + 0.5 and the TCX file has 83.
            fit.record(second,
                { { FitRecord::heartRate, UInt8, double(pulse) },
                    { FitRecord::cadence, UInt8, double(halfSteps / 2) },
                    { FitRecord::fractionalCadence, UInt8, halfSteps % 2 * 64. } });
            points += formatString("<Trackpoint><Time>%sZ</Time><HeartRateBpm><Value>%d</Value>"
                                   "</HeartRateBpm><Extensions><TPX><RunCadence>%d</RunCadence></TPX>"
                                   "</Extensions></Trackpoint>",
                dateTimeFromFitTime(int64_t(fit.start) + second).isoString(), pulse, halfSteps / 2);
        }
        fit.session(seconds, running);
        fit.activity(7200);
        files.insert(addFile(formatString("%d.fit", run), fit.finish()));
        files.insert(addFile(formatString("%d.tcx", run),
            "<TrainingCenterDatabase><Activities><Activity Sport=\"Running\"><Lap><Track>" + points
                + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>"));
    }
    // All ten files come in at once. Whichever file of a run is taken first is imported, and the
    // other has to be recognised as its copy: five duplicates, five workouts.
    const std::vector<Result> results = copyAndImport(files);
    EXPECT_EQ(std::ranges::count(results, Result::Duplicate), runs);
    EXPECT_EQ(athlete->countWorkouts(), size_t(runs));
}

// They began and ended together. Taken for a copy of the watch's, the trainer's ride would be lost with its
// power.
TEST_F(Importing, OtherCadencesTellTheTrainersRideFromThatOfTheWatch)
{
    std::set<std::string> files;
    for (const bool isTrainer : { false, true }) {
        FitRecording fit;
        for (int second = 1; second <= 400; ++second) {
            // Start, length and heart rates agree at every second. Only the cadence differs, 90 to
            // 96 for the watch and 70 to 76 for the trainer, and this has to be enough.
            fit.record(second,
                { { FitRecord::heartRate, UInt8, 110. + second % 40 },
                    { FitRecord::cadence, UInt8, (isTrainer ? 70. : 90.) + second % 7 } });
        }
        fit.session(400, 2);
        fit.activity(7200);
        files.insert(addFile(isTrainer ? "trainer.fit" : "watch.fit", fit.finish()));
    }
    EXPECT_EQ(copyAndImport(files), std::vector(2, Result::Imported));
}

// Other programs do not know when the timer stood.
TEST_F(Importing, ARideIsKnownWithWhatWasRecordedInItsPause)
{
    // Kinds of timer events. The twoDays keep the rides of the second round away from those of the
    // first.
    constexpr int start = 0, stop = 4, twoDays = 2 * 86400;
    // The file with timer events has to come first, as the one without them is to be recognised as
    // its copy. Both have all 400 records.
    for (const int endOfPause : { 300, 400 })
        for (const bool hasTimer : { true, false }) {
            FitRecording ride;
            ride.start += endOfPause == 400 ? twoDays : 0;
            for (int second = 1; second <= 400; ++second) {
                // The distance stands still from second 150 on, as if she had stopped there while
                // the recording went on.
                ride.record(second,
                    { { FitRecord::power, UInt16, 150. + second * 7 % 97 },
                        { FitRecord::distance, UInt32, std::min(second, 150) * 500. } });
                // With 300 the timer stops at 150 and starts again at 300. With 400 both events
                // are stops, so the pause lasts until the end of the ride.
                if (hasTimer && (second == 150 || second == endOfPause))
                    ride.timer(second, second == 300 ? start : stop);
            }
            EXPECT_EQ(copyAndImport({ addFile("ride.fit", ride.finish()) }),
                std::vector { hasTimer ? Result::Imported : Result::Duplicate })
                << endOfPause;
        }
}

// A shorter recording of the same ride is already in the library. The longer one still counts as a
// duplicate, but the report names the workout that is kept and says how much of the ride it lacks.
TEST_F(Importing, TheUserLearnsThatOnlyAPartOfARideIsThere)
{
    const std::string whole = addFile("whole.fit", fitRide(1, 1200));
    ASSERT_EQ(copyAndImport({ addFile("part.fit", fitRide(1, 1070)) }), std::vector { Result::Imported });
    const std::string part = reports.back().path;
    EXPECT_EQ(copyAndImport({ whole }), std::vector { Result::Duplicate });
    EXPECT_EQ(reports.back().original, part);
    // 1,200 - 1,070 = 130 s, told in whole minutes.
    EXPECT_NE(reports.back().cause.find("2 minutes less"), std::string::npos) << reports.back().cause;
    // As long as the one that is known, so nothing is missing and there is nothing to tell.
    EXPECT_EQ(copyAndImport({ addFile("again.fit", fitRide(1, 1070)) }), std::vector { Result::Duplicate });
    EXPECT_EQ(reports.back().cause, "");
}

// Indoors an app records the trainer's power, and the watch beside it the same heart strap.
TEST_F(Importing, TheUserLearnsThatARideIsThereWithoutItsPower)
{
    constexpr int running = 1, cycling = 2;
    constexpr std::string_view begin = "The library has this workout already, but ";
    struct Part {
        // Seconds of a common time line. Both parts are cut from the same ride, and the one with
        // the later `from` began to record later.
        int from, to;
        int power = -1; // none
        bool hasCourse = false;
    };
    const struct {
        const char* name;
        Part known, next;
        // What has to follow `begin` in the report. An empty one means that no cause may be given
        // at all: for power that is only zeros, for a known workout that has power or a course
        // which the new file lacks, for two files of exactly the same time, and for a run.
        std::string_view lacking;
        int sport = cycling;
    } cases[] = {
        { "the app's after the watch's", { 20, 1200 }, { 1, 1190, 200 }, "without its power." },
        { "cut off, too", { 150, 1200 }, { 1, 1200, 200 }, "2 minutes less of it and without its power." },
        { "the app's is shorter", { 1, 1200 }, { 150, 1200, 200 },
            "without its power. To have the power, but 2 minutes less, delete" },
        { "only the watch's has the course", { 20, 1200, -1, true }, { 1, 1190, 200 }, "" },
        { "the watch's after the app's", { 150, 1200, 200 }, { 1, 1200 }, "" },
        { "the watch's after the watch's", { 20, 1200 }, { 1, 1190 }, "" },
        { "without a power meter", { 20, 1200 }, { 1, 1190, 0 }, "" },
        { "a service's copy with guessed power", { 1, 1200 }, { 1, 1200, 200 }, "" },
        { "a run", { 20, 1200 }, { 1, 1190, 200 }, "", running },
    };
    double start = fitStart;
    for (const auto& [name, known, next, lacking, sport] : cases) {
        // Ten days further, so that no case meets the workouts of another.
        start += 10 * 86400;
        const auto file = [&, sport = sport](const Part& part) {
            FitRecording fit;
            // Start and records are shifted against each other by `from`. The record of one
            // `second` thus has the same absolute time and the same heart rate in both parts, also
            // if one began 149 s later.
            fit.start = start + part.from;
            for (int second = part.from; second <= part.to; ++second) {
                std::vector<FitStoredField> fields { { FitRecord::heartRate, UInt8, 110. + second % 40 } };
                // -1 leaves the channel out, 0 writes it with nothing but zeros, as an app without
                // a power meter would, and 200 gives 200 to 249 W.
                if (part.power >= 0)
                    fields.push_back(
                        { FitRecord::power, UInt16, double(part.power ? part.power + second % 50 : 0) });
                if (part.hasCourse)
                    fields.push_back({ FitRecord::latitude, Int32, 5e8 + 1000 * second });
                fit.record(second - part.from, fields);
            }
            fit.session(part.to - part.from, sport);
            fit.activity(7200);
            return addFile("ride.fit", fit.finish());
        };
        EXPECT_EQ(copyAndImport({ file(known) }), std::vector { Result::Imported }) << name;
        EXPECT_EQ(copyAndImport({ file(next) }), std::vector { Result::Duplicate }) << name;
        const std::string cause = reports.back().cause;
        // In the second case the parts are 1,050 and 1,199 s long. The difference of 149 s is told
        // as 2 minutes, ahead of the missing power.
        EXPECT_TRUE(lacking.empty() ? cause.empty() : cause.starts_with(formatString("%s%s", begin, lacking)))
            << name << ": " << cause;
    }
}

// Programs that make TCX files of others leave out the power, or the lengths of a pool. Indoors it is the
// app's TCX file that has power and distance, and the watch's FIT file only the pulse.
TEST_F(Importing, OfARideInTwoFilesTheOneThatTellsMoreStays)
{
    // What one of the two files of a ride contains. Both are made from the same formulas, so that
    // where both have a channel, their values agree.
    struct File {
        int from, to; // s
        bool hasPower;
        bool hasDistance = false; // which the TCX file always has
        std::string_view notes = {};
        bool hasZeros = false; // for the power
    };
    const struct {
        const char* name;
        File fit, tcx;
        std::string_view kept;
        // If given, a plan is made for that day first. Closeness to the plan must not decide
        // between copies: a TCX file of seconds 0 to 899 fits the 899 s exactly and the FIT file
        // is a second longer, yet the FIT file, which has the power, is kept.
        std::optional<PKTime> plan = {}; // of 899 s
        bool isPwx = false; // in place of TCX
        int localOffset = 0; // s; of the place where she rode
    } cases[] = {
        { "a copy", { 0, 900, true }, { 0, 900, false }, "fit" },
        { "a PWX copy", { 0, 900, true }, { 0, 900, false }, "fit", {}, true },
        { "named a minute later", { 0, 900, true }, { 30, 900, false }, "fit" },
        { "a ride abroad", { 0, 900, true }, { 0, 900, false }, "fit", {}, false, -3600 },
        { "the watch's beside the app's", { 0, 900, false }, { 0, 900, true }, "tcx" },
        { "only the app's knows the distance", { 0, 900, false }, { 0, 900, false }, "tcx" },
        { "the watch began later", { 70, 900, false }, { 0, 900, false }, "tcx" },
        { "the watch's is nearer to the plan", { 1, 900, false }, { 0, 900, false }, "tcx", noTimeOfDay },
        { "a copy without power of its own", { 0, 900, false, true }, { 0, 892, false }, "fit" },
        { "a copy with zeros", { 0, 900, false, true }, { 0, 900, false, true, {}, true }, "fit" },
        { "a longer one is no copy", { 0, 900, false, true }, { 0, 915, false }, "tcx" },
        { "with notes", { 0, 900, false, true }, { 0, 900, false, true, "Windy" }, "tcx" },
        { "with a plan abroad", { 0, 900, true }, { 0, 900, false }, "fit", PKTime(2, 0, 0), false, -3600 },
        { "the watch went off early", { 0, 2400, false }, { 0, 2800, false }, "tcx" },
        { "a copy that is nearer to the plan", { 0, 900, true }, { 0, 899, false }, "fit", noTimeOfDay },
        { "a copy that begins nearer to it", { 0, 900, true }, { 1, 900, false }, "fit", PKTime(9, 0, 0) },
    };
    double start = fitStart;
    for (const auto& [name, fit, tcx, kept, plan, isPwx, localOffset] : cases) {
        // Rides of different cases stay ten days apart in the common library.
        start += 10 * 86400;
        FitRecording ride;
        ride.start = start;
        for (int second = fit.from; second <= fit.to; ++second) {
            std::vector<FitStoredField> fields { { FitRecord::heartRate, UInt8, 110. + second * 7 % 40 } };
            if (fit.hasPower)
                fields.push_back({ FitRecord::power, UInt16, 150. + second % 97 });
            // In centimetres: 300 a second are the 3 m a second that the TCX file has in metres
            // below.
            if (fit.hasDistance)
                fields.push_back({ FitRecord::distance, UInt32, 300. * second });
            ride.record(second, fields);
        }
        ride.session(fit.to, 2);
        ride.activity(localOffset);
        std::string points;
        for (int second = tcx.from; second <= tcx.to; ++second)
            points += formatString("<Trackpoint><Time>%sZ</Time><DistanceMeters>%d</DistanceMeters>"
                                   "<HeartRateBpm><Value>%d</Value></HeartRateBpm>%s</Trackpoint>",
                dateTimeFromFitTime(uint32_t(start) + uint32_t(second)).isoString(), 3 * second,
                110 + second * 7 % 40,
                tcx.hasPower || tcx.hasZeros
                    ? formatString("<Extensions><TPX><Watts>%d</Watts></TPX></Extensions>",
                        tcx.hasPower ? 150 + second % 97 : 0)
                    : std::string());
        // The second lap has no distance and empty notes. Only the notes of the activity itself
        // may count as something that the file tells beyond the other.
        const std::string track = formatString(
            "<TrainingCenterDatabase><Activities><Activity Sport=\"Biking\"><Lap><Track>%s</Track></Lap>"
            "<Lap><DistanceMeters>0</DistanceMeters><Notes></Notes></Lap><Notes>%s</Notes>"
            "</Activity></Activities></TrainingCenterDatabase>",
            points, tcx.notes);
        // The PWX file is made from the TCX file by reading and exporting it. This is done in
        // every case, although its bytes are used only where isPwx is set.
        PKMemoryWriter pwx;
        EXPECT_TRUE(LoadedWorkout(track, "tcx").document.exportPWX(pwx));
        const std::set<std::string> files { addFile("ride.fit", ride.finish()),
            isPwx ? addFile("ride.pwx", pwx.bytes()) : addFile("ride.tcx", track) };
        if (plan)
            addPlan({ dateTimeFromFitTime(uint32_t(start)).date, *plan }, 899);
        // The file that stays has to be imported first and the other to be found a duplicate of
        // it, no matter which name comes first in the set.
        EXPECT_EQ(copyAndImport(files), (std::vector { Result::Imported, Result::Duplicate })) << name;
        // `original` is the workout of which the last file is a copy. The type of the recording
        // inside it tells which file was kept.
        withWorkout(reports.back().original,
            [&](const PKWorkoutDocument& workout) { EXPECT_EQ(workout.originalFileType(), kept) << name; });
    }
}

// The cadence is 0 throughout in all of these rides. Two channels without any change agree, but
// that says nothing, so the decision has to come from the other channels or, if there are none,
// from start and length.
TEST_F(Importing, WhatStandsStillTellsNoWorkoutsApart)
{
    // The numbers are factors that give each programme another course: at second 1 power 1 gives
    // 151 W, and at second 50 it gives 200 W while power 2 gives 150 + 100 % 97 = 153 W.
    struct Ride {
        int power = 0; // the number of a programme, 0 for no channel
        int heart = 0;
        double later = 0; // s
        int length = 400;
    };
    const struct {
        Ride known, next;
        // The last three cases have nothing but the still cadence. One hour and 1 s later with 2 s
        // more is taken for a copy, whereas 10 minutes later, or 3 s longer, is another workout.
        // With an equal heart rate even 10 minutes later is a copy.
        Result result;
    } cases[] = {
        // Without power the cadence stands at 0.
        { { .heart = 1 }, { .heart = 2 }, Result::Imported },
        { { .heart = 1 }, { .heart = 1, .later = 600 }, Result::Duplicate },
        { { .power = 1, .heart = 1 }, { .power = 1, .heart = 2 }, Result::Imported },
        { { .power = 1, .heart = 1 }, { .power = 1, .heart = 1 }, Result::Duplicate },
        { { .power = 1, .heart = 1 }, { .power = 1 }, Result::Duplicate },
        { {}, { .later = 3601, .length = 402 }, Result::Duplicate },
        { {}, { .later = 600 }, Result::Imported },
        { {}, { .length = 403 }, Result::Imported },
    };
    double start = fitStart;
    for (const auto& [known, next, result] : cases) {
        start += 10 * 86400;
        const auto file = [&](const Ride& ride) {
            FitRecording fit;
            fit.start = start + ride.later;
            for (int second = 1; second <= ride.length; ++second) {
                std::vector<FitStoredField> fields { { FitRecord::cadence, UInt8, 0 } };
                if (ride.power)
                    fields.push_back({ FitRecord::power, UInt16, 150. + second * ride.power % 97 });
                if (ride.heart)
                    fields.push_back({ FitRecord::heartRate, UInt8, 100. + second * ride.heart * 7 % 61 });
                fit.record(second, fields);
            }
            fit.activity(7200);
            return addFile("ride.fit", fit.finish());
        };
        EXPECT_EQ(copyAndImport({ file(known) }), std::vector { Result::Imported });
        // Each case moves `start` by 864,000 s, ten days, so the quotient printed on failure is
        // the number of the case, beginning with 1.
        EXPECT_EQ(copyAndImport({ file(next) }), std::vector { result })
            << "case " << (start - fitStart) / 864000;
    }
}

// Date, sport and totals of each workout are changed after its import, and samples are added where
// there were none. The same file must still be known, although a comparison of these values would
// no longer find it.
TEST_F(Importing, AWorkoutStaysKnownAfterItWasCorrected)
{
    FitRecording swim; // without a channel that could be compared
    for (int second = 1; second <= 400; ++second)
        swim.record(second, { { FitRecord::distance, UInt32, 100. * second } });
    swim.session(400, 5);
    swim.activity(7200);
    FitRecording strength; // without any
    strength.timer(0, 0);
    strength.session(400, 10, 20);
    const std::string plan = "<pwx><workout><time>2021-09-08T00:00:00</time></workout></pwx>";
    for (const auto& [name, bytes] : { std::pair("ride.fit", fitRide(1, 400)), { "swim.fit", swim.finish() },
             { "strength.fit", strength.finish() }, { "plan.pwx", plan } }) {
        const std::string path = addFile(name, bytes);
        ASSERT_EQ(copyAndImport({ path }), std::vector { Result::Imported });
        withWorkout(reports.back().path, [](PKWorkoutDocument& workout) {
            // Three days before the recording, so that a search on the day of the file alone would
            // miss it.
            workout.setStartDateTime({ 2021, 9, 5, 3, 46, 40 });
            workout.setSportType(Sport::other);
            workout.setCompletedTotals({ .duration = 300 });
            auto frame = std::make_unique<PKDataFrame>(); // an earlier version may have read more
            frame->addVector(Channel::elapsedtime, PKVector({ 1., 2. }));
            frame->addVector(Channel::heartrate, PKVector({ 120., 130. }));
            (void)workout.addDataFrame(std::move(frame)); // the ride has these already
            std::string error;
            EXPECT_TRUE(workout.saveDocumentNow(error)) << error;
        });
        waitUntilIdle();
        EXPECT_EQ(copyAndImport({ path }), std::vector { Result::Duplicate }) << name;
    }
}

// The first file tells of 600 s but has no samples. If it were taken for a plan, the ride of the
// same day would fill it, and one workout would be left instead of two.
TEST_F(Importing, ARecordingWithoutSamplesIsNoPlan)
{
    FitRecording empty;
    empty.timer(0, 0);
    empty.lap(0, 600);
    empty.session(600, 2);
    empty.activity(7200);
    ASSERT_EQ(copyAndImport({ addFile("a.fit", empty.finish()) }), std::vector { Result::Imported });
    ASSERT_EQ(copyAndImport({ addFile("b.fit", fitRide(1, 400)) }), std::vector { Result::Imported });
    ASSERT_EQ(athlete->countWorkouts(), 2u);
    for (const auto& workout : athlete->workouts())
        EXPECT_TRUE(workout->hasWorkoutData);
}

// The three files have the same day and no numbers. Only the title is left, so the third, "Hills"
// once more, is a copy of the first.
TEST_F(Importing, PlansOfOneDayAreToldApartByTheirTitles)
{
    const std::pair<const char*, Result> plans[]
        = { { "Hills", Result::Imported }, { "Sprints", Result::Imported }, { "Hills", Result::Duplicate } };
    for (const auto& [title, result] : plans) {
        const std::string plan = formatString(
            "<pwx><workout><title>%s</title><time>2021-09-08T00:00:00</time></workout></pwx>", title);
        EXPECT_EQ(copyAndImport({ addFile("plan.pwx", plan) }), std::vector { result });
    }
}

// A plan comes in, she changes hers, and then her coach's file arrives, changed by him or not. It
// is a duplicate if the one in the library already says everything that it says. Any new word,
// note, number or completion makes it a workout of its own.
TEST_F(Importing, APlanIsKnownWhereOneSaysAllThatItSays)
{
    const PKTime morning(7, 0, 0), evening(18, 0, 0);
    // Completed totals turn the plan into a finished workout, without any recording.
    const auto setDone = [](PKWorkoutDocument& plan) { plan.setCompletedTotals({ .duration = 50 }); };
    const auto nextMorning = [&](PKWorkoutDocument& plan) { moveTo(plan, 1, morning); };
    // The recording kept inside is the same for every copy of such a plan, so equal originals
    // alone must not make two of them duplicates.
    const auto wasPwxFile = [](PKWorkoutDocument& plan) { plan.setOriginalFile("pwx", "<pwx/>"); };
    const struct {
        const char* name;
        Edit hers, coachs; // of what she has, and of what comes in then
        Result result;
        const char* type = "zeq4";
    } cases[] = {
        { "moved", [&](auto& plan) { moveTo(plan, 2, evening); }, {}, Result::Duplicate },
        { "done",
            [&](auto& plan) {
                setDone(plan);
                moveTo(plan, 0, evening);
                plan.setDescription("Great\n\n" + plan.description());
                // 21.098 km are only half a metre more than the 21.0975 km of the coach's file and
                // count as the same. The 0.05 km between 1.95 and 2 further below do not. A stress
                // that only she has does not matter either.
                plan.setPlannedTotals(
                    { .stress = 50, .duration = 60, .distance = 21.098 }); // rounded by a sync
            },
            {}, Result::Duplicate },
        { "from a program that writes titles only", {}, {}, Result::Duplicate, "pwx" },
        { "with blanks that nobody sees",
            [](auto& plan) {
                plan.setTitle("Hills ");
                plan.setDescription("Warm up \n\nSix hills");
            },
            {}, Result::Duplicate },
        { "shortened", {}, [](auto& plan) { plan.setDescription("Warm up"); }, Result::Duplicate },
        { "new number", {}, [](auto& plan) { plan.setPlannedTotals({ .duration = 61 }); }, Result::Imported },
        { "two lengths of the pool more", [](auto& plan) { plan.setPlannedTotals({ .distance = 1.95 }); },
            [](auto& plan) { plan.setPlannedTotals({ .distance = 2 }); }, Result::Imported },
        { "new words", {}, [](auto& plan) { plan.setDescription("Warm up\n\nTen hills"); },
            Result::Imported },
        { "new note", {}, [](auto& plan) { plan.addNote({}, "Take a gel"); }, Result::Imported },
        { "second of a day", {}, [&](auto& plan) { moveTo(plan, 0, evening); }, Result::Imported },
        { "of the day on which she did another",
            [&](auto& plan) {
                // What she did lies on the next morning now, where the coach plans an equal
                // workout. That one is still to be done, so it may not be swallowed by the
                // finished one.
                setDone(plan);
                nextMorning(plan);
            },
            nextMorning, Result::Imported },
        { "made by her, who gave it its day later", nextMorning, nextMorning, Result::Duplicate },
        { "done elsewhere", {}, setDone, Result::Imported },
        { "changed since it was a PWX file", wasPwxFile,
            [&](auto& plan) {
                wasPwxFile(plan);
                plan.setPlannedTotals({ .duration = 61 });
            },
            Result::Imported },
        { "done since it was a PWX file", wasPwxFile,
            [&](auto& plan) {
                wasPwxFile(plan);
                setDone(plan);
            },
            Result::Imported },
    };
    PKDateTime start(2021, 9, 8, 7, 0, 0);
    for (const auto& [name, hers, coachs, result, type] : cases) {
        // The edits move a plan by two days at most, so ten days keep the cases apart.
        start.date += 10;
        ASSERT_EQ(copyAndImport({ addFile("plan.zeq4", planFile(start)) }), std::vector { Result::Imported });
        if (hers)
            editWorkout(reports.back().path, hers);
        const std::string file = addFile(std::string("plan.") + type, planFile(start, coachs, type));
        EXPECT_EQ(copyAndImport({ file }), std::vector { result }) << name;
        // Whatever the file was the first time, it is in the library now, be it as a workout of
        // its own or within hers.
        EXPECT_EQ(copyAndImport({ file }), std::vector { Result::Duplicate }) << name;
    }
}

// The folder of a week is dropped again, after she has lived by it.
TEST_F(Importing, AWeekOfPlansAndRidesComesInOnce)
{
    // A fixed seed: each run of the test makes the same weeks, and `week` in a failure message is
    // enough to find the case again.
    std::mt19937 random(1);
    const auto roll = [&](int count) { return int(random() % unsigned(count)); };
    // One of these is done to each workout between the two drops of the folder. The first leaves
    // it alone.
    const Edit deeds[] = {
        [](auto&) {},
        [](auto& plan) { plan.setCompletedTotals({ .duration = 50 }); },
        [](auto& plan) { plan.setDescription(joinParagraphs("Great", plan.description())); },
        [](auto& plan) { moveTo(plan, 1, plan.startDateTime().time); },
        [](auto& plan) {
            moveTo(plan, 0, { 16, 0, 0 });
        },
        [](auto& plan) { plan.addNote({}, "Yes"); },
    };
    for (int week = 0; week < soakRounds(2); ++week) {
        std::set<std::string> known, folder;
        // The name holds all five rolls, so `known` refuses a plan that would be equal to an
        // earlier one; two equal plans would not both be imported. There are 5 * 3 * 2 * 2 * 2 =
        // 120 different ones, so twelve are always found.
        while (folder.size() < 12) {
            const PKTime times[] = { noTimeOfDay, { 7, 0, 0 }, { 18, 0, 0 } };
            const int day = 7 * week + roll(5), time = roll(3), title = roll(2), text = roll(2),
                      length = roll(2);
            const std::string name = formatString("%d %d %d %d %d", day, time, title, text, length);
            if (known.insert(name).second)
                folder.insert(addFile(
                    name + ".zeq4", planFile({ PKDate(2021, 9, 6) + day, times[time] }, [&](auto& plan) {
                        plan.setTitle(title ? "Hills" : "Easy");
                        plan.setDescription(text ? "Warm up\n\nEasy" : "4 x 5 min");
                        plan.setPlannedTotals({ .duration = 60. + 30 * length });
                    })));
        }
        for (int day = 7 * week; day < 7 * week + 5; ++day) {
            FitRecording fit;
            // 6 September is day 0, and fitStart is on the 8th, hence the -2.
            fit.start += 86400 * (day - 2);
            for (int second = 1; second <= 60; ++second)
                fit.record(second, { { FitRecord::power, UInt16, 100. + second * (day + 2) % 97 } });
            fit.session(60, 2);
            folder.insert(addFile(formatString("%d.fit", day), fit.finish()));
        }
        // Twelve plans and five rides are 17 results, though rides may fill plans: each file is
        // reported on its own.
        ASSERT_EQ(copyAndImport(folder), std::vector(folder.size(), Result::Imported)) << week;
        // Goes through a copy, because editWorkout() lets queued work run, and a report that the
        // listener adds then would invalidate the iterators of `reports`.
        for (const PKImportReport& report : std::vector(reports))
            if (report.source.empty())
                editWorkout(report.path, deeds[roll(int(std::size(deeds)))]);
        EXPECT_EQ(copyAndImport(folder), std::vector(folder.size(), Result::Duplicate)) << week;
    }
}

// Without samples and with nothing else that differs, the description decides: "To work" and
// "Home" are two commutes, and the second "Home" is a copy.
TEST_F(Importing, TypedWorkoutsOfTheOlderProductAreToldApartByTheirDescriptions)
{
    const std::pair<const char*, Result> commutes[]
        = { { "To work", Result::Imported }, { "Home", Result::Imported }, { "Home", Result::Duplicate } };
    for (const auto& [description, result] : commutes) {
        const OlderWorkoutFile file { .samples = {}, .description = description };
        EXPECT_EQ(copyAndImport({ addFile("commute.zeq", file.bytes()) }), std::vector { result });
    }
}

// Each plan goes to the ride that an athlete would have meant, whatever else was recorded on that day.
TEST_F(Importing, RidesFindTheirPlans)
{
    struct Plan {
        // Together with the plan's numbers this is all that a ride can be matched by, apart from
        // the day; filledBy says which ride of the case has to end up in it, counted from 0.
        PKTime time;
        int filledBy; // the number of a ride
        double duration = missingValue;
        double distance = missingValue;
    };
    struct Ride {
        // Hours after midnight of the day, with decimals: 7.1 is 7:06. A negative one lies on the
        // day before, -4 being 20:00.
        double hour;
        int length = 600;
        // A ride at 8 with 1,190 s and a pause of 30,000 s has records until 8:09:55 and again up
        // to 16:39:50. From start to end that is far more than the planned 3,600 s, and yet only
        // 1,190 s were ridden.
        int pause = 0; // after half of it
        // Times the length it gives the distance: 2,500 s at 4 m/s are the 10 km of the race,
        // 3,900 s at 3 m/s are 11.7 km, and a jog of 1,000 s is 3 km.
        double metresPerSecond = 0;
        bool isPwx = false; // in place of FIT
    };
    // For plans that are not bound to an hour. Rides at 7, 12 and 18 o'clock may all fill such a
    // plan, and the length decides: for 3,600 s it is the one of 3,500 s.
    const PKTime noTime(0, 0, 1);
    const struct {
        std::vector<Plan> plans;
        std::vector<Ride> rides;
        bool areOfOneFolder = false; // which comes in as a whole
    } cases[] = {
        { { { { 7, 0, 0 }, 0 }, { { 18, 0, 0 }, 1 } }, { { 7.1 }, { 18.2 } } },
        { { { { 7, 0, 0 }, 0 }, { { 18, 0, 0 }, 1 } }, { { 7.1 }, { 18.2 }, { 5 }, { 6 } } },
        { { { { 7, 0, 0 }, 0 }, { { 18, 0, 0 }, 1 } }, { { 7.1 }, { 18.2 }, { 11 }, { 13 } } },
        { { { { 7, 0, 0 }, 0 }, { { 18, 0, 0 }, 1 } }, { { 7.1 }, { 18.2 }, { 20 }, { 22 } } },
        { { { { 7, 0, 0 }, 0 }, { { 18, 0, 0 }, 1 } }, { { 7.1 }, { 16 }, { 7.3 } } },
        { { { { 18, 0, 0 }, 0 } }, { { 6 } } }, // one of each meet at any hour
        { { { noTime, 1, 3600 } }, { { 7, 1200 }, { 12, 3500 }, { 18, 1200 } } },
        { { { { 18, 0, 0 }, 1 } }, { { 18, 8 }, { 18.1 } } }, // started by mistake
        { { { { 9, 0, 0 }, 1, 3600 } }, { { 8, 1190 }, { 14, 3500 } } }, // to work, and the long ride
        { { { { 9, 0, 0 }, 1, 3600 } }, { { 8, 1190, 30000 }, { 17, 3500 } } }, // to work and home again
        // A race of 10 km, with a jog before and after
        { { { { 9, 0, 0 }, 1, missingValue, 10 } }, { { 9, 1000, 0, 3 }, { 10, 2500, 0, 4 } } },
        { { { noTime, 1, missingValue, 10 } },
            { { 8, 3900, 0, 3 }, { 10, 2500, 0, 4 }, { 13, 1200, 0, 3 } } },
        { { { noTime, 1 } }, { { 8, 1000 }, { 10, 2500 }, { 13, 1200 } } },
        { { { noTime, 1 } }, { { 8, 1000 }, { 10, 2500 }, { 13, 1200 } }, true },
        { { { { 7, 0, 0 }, 0 }, { { 18, 0, 0 }, 1 } }, { { 7.1 }, { 18.2 }, { 5 }, { 20 } }, true },
        // The evening before she rode as long, and that file tells more.
        { { { noTime, 0, 1200 } }, { { 18, 1200 }, { 8.12, 1000 }, { -4, 1190, 0, 9, true } } },
    };
    PKDate day(2021, 9, 8);
    // fitStart is 1:46:40 after midnight UTC. The recordings are written with a local offset of 0,
    // so the hours of the rides are both UTC and local. This and `day` have to move together in
    // the loop.
    double midnight = fitStart - (3600 + 46 * 60 + 40);
    for (const auto& [plans, rides, areOfOneFolder] : cases) {
        day += 10;
        midnight += 10 * 86400;
        std::set<std::string> files;
        for (const Ride& ride : rides) {
            FitRecording fit;
            fit.start = midnight + std::round(ride.hour * 3600);
            for (int second = 1; second <= ride.length; ++second)
                fit.record(second > ride.length / 2 ? second + ride.pause : second,
                    { { FitRecord::power, UInt16, 100. + second * int(files.size() + 2) % 97 },
                        { FitRecord::distance, UInt32, 100 * second * ride.metresPerSecond } });
            fit.session(ride.length + ride.pause, 2);
            fit.activity(0);
            const std::string recording = fit.finish();
            PKMemoryWriter pwx;
            EXPECT_TRUE(!ride.isPwx || LoadedWorkout(recording, "fit").document.exportPWX(pwx));
            files.insert(ride.isPwx ? addFile("ride.pwx", pwx.bytes())
                                    : addFile(formatString("%g.fit", ride.hour), recording));
        }
        // Counted before the plans are made, so that the check below can tell whether a plan was
        // left over.
        const size_t before = athlete->countWorkouts();
        std::vector<std::string> paths;
        for (const Plan& plan : plans) {
            const PKDateTime start(day, plan.time);
            paths.push_back(addPlan(start, plan.duration, plan.distance));
            // The plan is made in the library as usual, then its file is moved out and its entry
            // removed. After that the library knows nothing of it, and it comes in again among the
            // rides. Its old path is still the one at which it is looked for afterwards.
            if (areOfOneFolder) {
                const std::string name = fs::path(paths.back()).filename();
                fs::rename(paths.back(), outside / name);
                athlete->safeRemoveWorkoutFromCache(formatString("%d/%s", day.year(), name));
                files.insert(outside / name);
            }
        }
        EXPECT_EQ(copyAndImport(files), std::vector(files.size(), Result::Imported));
        // Each plan must be filled by one ride and so adds nothing of its own: two plans and four
        // rides make four workouts, not six.
        EXPECT_EQ(athlete->countWorkouts(), before + rides.size());
        for (size_t plan = 0; plan < plans.size(); ++plan)
            withWorkout(paths[plan], [&](const PKWorkoutDocument& workout) {
                const double hour = workout.startDateTime().time.millisecondsOfDay() / 3600000.;
                // 0.001 h are 3.6 s. A workout that is found at a plan's path but still has the
                // plan's time, or that of another ride, is further away than that.
                EXPECT_NEAR(hour, rides[size_t(plans[plan].filledBy)].hour, 0.001) << day.isoString();
            });
    }
}

// Both rides have a latitude channel without a value, the same start and the same length. If two
// missing places counted as equal, the second would be a copy of the first; the power, 100 and 200
// W, shows that it is not.
TEST_F(Importing, RidesWithoutAPlaceAreNotInTheSamePlace)
{
    for (const int watts : { 100, 200 }) {
        putIntoImport("Rider_One_2021_09_08_03_46.zeq4", nativeRide(watts));
        EXPECT_EQ(import(), std::vector { Result::Imported }) << watts;
    }
}

// She looks at the plan while her other computer brings the first ride.
TEST_F(Importing, APlanThatIsFilledElsewhereTakesNoSecondRide)
{
    // Keeps the plan open during the whole test, so the import meets a document in memory that is
    // older than its file.
    const OpenedDocument<PKWorkoutDocument> plan(addPlan());
    editElsewhere(*plan, [](PKWorkoutDocument& theirs) {
        const std::string bytes = fitRide(1, 600, 1);
        PKMemoryReader reader(bytes);
        PKWorkoutDocument ride;
        std::string error;
        ASSERT_TRUE(ride.loadDocument(reader, "fit", error)) << error;
        theirs.copySensorDataFrom(ride);
    });
    // Were the plan judged by the open document, it would still look empty and the second ride
    // would replace the first one. It has to get a file of its own.
    EXPECT_EQ(copyAndImport({ addFile("second.fit", fitRide(1, 900, 2)) }), std::vector { Result::Imported });
    waitUntilIdle();
    // The open document shows the 600 s of the first ride, not the 900 s of the second.
    EXPECT_EQ(plan->recordedLength(), 600);
    ASSERT_EQ(athlete->workouts().size(), 2u);
}

// One that is taken back from the trash, for instance, while there is another plan for its day.
TEST_F(Importing, AWorkoutWithATitleFillsNoPlanOfAnotherName)
{
    const std::string hills = addPlan({ 2021, 9, 8, 12, 0, 0 }, 3600);
    // "Threshold" comes first and finds a plan of its day that is still free, but of another name.
    // Only "Hills" after it may fill that plan, whose planned hour does not fit the ride's 3:46
    // either.
    for (const auto& [title, watts] : { std::pair { "Threshold", 100 }, { "Hills", 200 } }) {
        putIntoImport("Rider_One_2021_09_08_03_46.zeq4", nativeRide(watts, title));
        ASSERT_EQ(import(), std::vector { Result::Imported });
        EXPECT_EQ(reports[0].path == hills, title == std::string("Hills"));
        withWorkout(
            reports[0].path, [&](const PKWorkoutDocument& workout) { EXPECT_EQ(workout.title(), title); });
    }
}

// Of two equal plans she has done one on the day of the other, and her backup goes into an empty library. The
// file's name tells for which day it was planned.
TEST_F(Importing, AFinishedWorkoutFillsNoPlanThatComesInBesideIt)
{
    const PKTime morning(7, 0, 0), evening(18, 0, 0);
    PKDate day(2021, 9, 8);
    for (const int daysLater : { 0, -1, 1 }) {
        day += 10;
        // The name is for the day of the plan, which is the same as that of the ride, the day
        // before or the day after. The ride itself stays on `day` in all three cases.
        const std::string name = workoutFileStem("Rider_One", { day + daysLater, morning }) + ".zeq4";
        // 100, 99 and 101 W, so that no ride is a copy of an earlier one.
        const std::string done = nativeRide(100 + daysLater, "Hills", [&](auto& ride) {
            ride.setStartDateTime({ day, morning });
        });
        EXPECT_EQ(copyAndImport({ addFile(name, done), addFile("missed.zeq4", planFile({ day, evening })) }),
            std::vector(2, Result::Imported));
        // reports[0] and [1] are of the two copies, so these are the paths of the two workouts.
        // Equal paths would mean that the finished one had filled the plan which she missed.
        EXPECT_NE(reports[2].path, reports[3].path) << daysLater;
        // From here it may go to the coach who has its plan.
        EXPECT_TRUE(reports[2].path.ends_with(name) || reports[3].path.ends_with(name)) << name;
    }
}

// "+" makes each of them for the day after the race, until she gives it its own. Its file keeps that name.
TEST_F(Importing, SessionsTypedBeforeARaceComeIn)
{
    constexpr unsigned sessions = 25;
    const PKDate race(2021, 11, 7);
    std::set<std::string> files;
    for (unsigned session = 0; session < sessions; ++session) {
        // All 25 files are named after 8 November and told apart by their number only, while the
        // sessions in them go from 7 November back to 14 October. The last is thus 25 days away
        // from the day in its name.
        const std::string stem = workoutFileStem("Ann", { race + 1, noTimeOfDay });
        files.insert(addFile(numberedFileName(stem, session + 1, workoutExtension),
            planFile({ race - int(session), noTimeOfDay }, [](auto& gym) {
                gym.setTitle("Gym");
                // Takes the numbers of planFile() away, so that a session has only what was done.
                gym.setPlannedTotals({});
                gym.setCompletedTotals({ .duration = 3600 });
            })));
    }
    EXPECT_EQ(copyAndImport(files), std::vector(sessions, Result::Imported));
    // Nothing may be left waiting in the Import folder by the first run.
    EXPECT_EQ(import(), std::vector<Result>());
    EXPECT_EQ(copyAndImport(files), std::vector(sessions, Result::Duplicate));
    EXPECT_EQ(athlete->countWorkouts(), sessions);
}

// Its file is named after the day for which it was planned, or only after the race before which it was typed
// in.
TEST_F(Importing, AWorkoutFillsThePlanOfItsNameOnlyWithinAFewDays)
{
    // How far the day in the file's name may lie from the workout depends on how much else agrees.
    // Typed in, 3 days are fine and 7 are too many, unless the planned numbers are those of the
    // plan. With a recording 14 days are fine and 15 are not.
    const struct {
        const char* name;
        int daysEarly;
        bool isFilled, isRecorded = false;
        double planned = missingValue; // s
    } cases[] = {
        { "typed", 3, true },
        { "typed, beside next week's plan of the same title", 7, false },
        { "typed, with the numbers of the plan", 7, true, false, 60 },
        { "recorded", 14, true, true },
        { "recorded, weeks before", 15, false, true },
    };
    PKDateTime start(2021, 9, 8, 7, 0, 0);
    for (const auto& [name, daysEarly, isFilled, isRecorded, planned] : cases) {
        // More than twice the largest distance in the table, so that neither the plan nor the
        // workout of a case gets near those of another.
        start.date += 40;
        const std::string plan = addPlan(start, planned);
        const PKDateTime done { start.date - daysEarly, start.time };
        // Both forms are made, and `isRecorded` chooses between them below. They have the same
        // day, title and planned duration, and differ in that this one has samples and the other
        // only a completed duration.
        const std::string file = nativeRide(100 + daysEarly, "Hills", [&, planned = planned](auto& workout) {
            workout.setStartDateTime(done);
            workout.setPlannedTotals({ .duration = planned });
        });
        const std::string typed = planFile(done, [&, planned = planned](auto& workout) {
            workout.setPlannedTotals({ .duration = planned });
            workout.setCompletedTotals({ .duration = 50 });
        });
        // Gets the name of the plan's file, which is what may lead it there in spite of the
        // earlier day.
        const std::string path = addFile(fs::path(plan).filename().string(), isRecorded ? file : typed);
        ASSERT_EQ(copyAndImport({ path }), std::vector { Result::Imported }) << name;
        // A workout that fills the plan keeps the plan's file name, though it was done earlier.
        // Otherwise it is filed under its own day.
        EXPECT_EQ(fs::path(reports.back().path).stem(), workoutFileStem("Rider_One", isFilled ? start : done))
            << name;
        EXPECT_EQ(reports.back().path == plan, isFilled) << name;
    }
}

// Plan and ride both have words, notes and numbers. After the import the one workout has to hold
// all of them, and what both said only once.
TEST_F(Importing, APlanLosesNeitherItsWordsNorThoseOfItsWorkout)
{
    const std::string hills = addPlan({ 2021, 9, 8, 12, 0, 0 }, 180);
    withWorkout(hills, [](PKWorkoutDocument& plan) {
        plan.setDescription("Warm up\n\nSix hills");
        plan.addNote({}, "Take care");
    });
    waitUntilIdle();
    putIntoImport("Rider_One_2021_09_08_03_46.zeq4", nativeRide(200, {}, [](PKWorkoutDocument& ride) {
        ride.setDescription("Six hills\n\nFelt great");
        ride.addNote({}, "My knee hurts");
        ride.setCode("VO2");
        ride.setPlannedTotals({ .duration = 1800, .distance = 30 });
        ride.setCompletedTotals({ .stress = 70, .distance = 31 });
    }));
    ASSERT_EQ(import(), std::vector { Result::Imported });
    ASSERT_EQ(reports[0].path, hills);
    withWorkout(hills, [](const PKWorkoutDocument& workout) {
        // "Six hills" is in both and appears once, at its place in the plan. What only the ride
        // says goes to the front.
        EXPECT_EQ(workout.description(), "Felt great\n\nWarm up\n\nSix hills");
        ASSERT_EQ(workout.notes().size(), 2u);
        EXPECT_EQ(workout.notes()[0].text() + '/' + workout.notes()[1].text(), "Take care/My knee hurts");
        EXPECT_EQ(workout.code(), "VO2");
        // The plan's 180 stays against the ride's 1,800, while the distance, which the plan does
        // not have, comes from the ride. The completed totals are the ride's alone.
        EXPECT_EQ(workout.plannedTotals(), (PKWorkoutTotals { .duration = 180, .distance = 30 }));
        EXPECT_EQ(workout.completedTotals(), (PKWorkoutTotals { .stress = 70, .distance = 31 }));
    });
}

// Her coach has her ride, too, writes on it and gives her the file; or she gives it to him.
TEST_F(Importing, WhatOthersWriteOnARideArrivesOnce)
{
    const std::string ride = addFile("ride.fit", fitRide(1, 400));
    ASSERT_EQ(copyAndImport({ ride }), std::vector { Result::Imported });
    const std::string path = reports.back().path;
    std::string id;
    const std::string first = addFile("first.zeq4", editedCopy(path, [&](PKWorkoutDocument& his) {
        // The id stays the same in the file and in the library. Below it serves to find this very
        // note again in her workout.
        id = his.addNote({}, "Well paced");
        his.addNote({}, {}); // one that he has deleted
        his.setTitle("Race");
        his.setDescription("10 km");
    }));
    const std::string before = readAll(path);
    putIntoImport("Rider_One_2021_09_08_03_46.zeq4", readAll(first));
    // Half the size of the workout is too little to write it again. The file has to wait, and the
    // ride in the library has to keep every byte.
    EXPECT_EQ(importWithFilesUpTo(before.size() / 2), std::vector { Result::Waiting });
    EXPECT_EQ(readAll(path), before);

    // Opened before the words arrive, so that the checks below also show that an open document
    // takes them in.
    const OpenedDocument<PKWorkoutDocument> shown(path);
    EXPECT_EQ(textsOfNotes(*shown), std::vector<std::string>());
    // The recording is the one she has, so the result is Duplicate all the same; only hasNewWords
    // tells that something was added.
    EXPECT_EQ(import(), std::vector { Result::Duplicate });
    EXPECT_TRUE(reports.back().hasNewWords);
    EXPECT_EQ(textsOfNotes(*shown), std::vector<std::string> { "Well paced" });
    EXPECT_EQ(shown->title() + ", " + shown->description(), "Race, 10 km");

    // She changes the note and the title that came from him. The next files still have the old
    // wording, which must not return.
    editWorkout(path, [&](PKWorkoutDocument& hers) {
        hers.setNoteText(id, "Well paced, but for the end");
        hers.setTitle("My race");
    });
    EXPECT_EQ(copyAndImport({ first }), std::vector { Result::Duplicate });
    EXPECT_FALSE(reports.back().hasNewWords);
    // Made from `first`, so it also has the old text of the first note and the title "Race". Only
    // "Now rest" is new in it, and the start that he moved must not make another workout of it.
    const std::string second
        = addFile(fs::path(path).filename().string(), editedCopy(first, [](PKWorkoutDocument& his) {
              his.addNote({}, "Now rest");
              moveTo(his, 3, { 8, 0, 0 }); // as he takes her watch to be wrong
          }));
    EXPECT_EQ(copyAndImport({ second, ride }), std::vector(2, Result::Duplicate));
    // Her wording of the first note has stayed, and the new note stands beside it once.
    EXPECT_EQ(textsOfNotes(*shown), (std::vector<std::string> { "Well paced, but for the end", "Now rest" }));
    EXPECT_EQ(shown->title(), "My race");
    EXPECT_EQ(athlete->countWorkouts(), 1u);
}

// Her coach has planned some workouts for a Wednesday, and equal ones for the next days. She does one of
// them.
TEST_F(Importing, WhatSheHasDoneGoesBackToItsPlan)
{
    const Edit retitle = [](auto& hers) { hers.setTitle("With Bea"); };
    // 17:00 of the day after, which is 32 hours after the 9:00 that every finished workout gets at
    // first.
    const Edit oneDayLater = [](auto& hers) { moveTo(hers, 1, { 17, 0, 0 }); };
    struct Plan {
        std::string title;
        int day = 0;
        double duration = 60;
        std::string description = {};
    };
    const struct {
        const char* name;
        std::vector<Plan> plans; // she does the first
        Edit hers;
        // The place in `plans` of the one that has to be filled. As she does the first plan in all
        // cases, it is 0 or, where she has made something of her own out of it, -1.
        int filled = 0; // the number of a plan, -1 for none
        bool isRenamed = false;
        bool isTyped = false;
    } cases[] = {
        { "moved", { { "Easy" } }, oneDayLater },
        { "moved, with another title", { { "Easy" } },
            [&](auto& hers) {
                oneDayLater(hers);
                retitle(hers);
            } },
        { "moved to the day of an equal one", { { "Easy" }, { "Easy", 1 } }, oneDayLater },
        { "one of two of a day", { { "Easy" }, { "Intervals" } }, {} },
        { "with another title, but all his words",
            { { "Easy", 0, 60, "Chat" }, { "Intervals", 0, 60, "Sprint" } }, retitle },
        { "without its title", { { "Easy" } }, [](auto& hers) { hers.setTitle({}); } },
        { "typed", { { "Easy" } }, retitle, 0, false, true },
        { "her own, on the day of one that she has missed", { { "Intervals", 0, 60 } },
            [](auto& hers) {
                // The file is still named like the plan's. With another title and 30 in place of
                // the planned 60 that is not enough, and the plan has to stay free.
                hers.setTitle("Easy");
                hers.setPlannedTotals({ .duration = 30 });
            },
            -1 },
        { "her own, beside one without numbers", { { "Intervals", 0, missingValue } }, retitle, -1 },
        { "in a renamed file", { { "Easy" } }, {}, 0, true },
    };
    PKDate wednesday(2021, 9, 8);
    for (const auto& [name, plans, hers, filled, isRenamed, isTyped] : cases) {
        // Two weeks, as the plans of a case reach into the next day and the finished workout may,
        // too.
        wednesday += 14;
        std::vector<std::string> paths;
        for (const Plan& plan : plans) {
            const std::string file = planFile({ wednesday + plan.day, noTimeOfDay }, [&](auto& his) {
                his.setTitle(plan.title);
                his.setDescription(plan.description);
                his.setPlannedTotals({ .duration = plan.duration });
            });
            ASSERT_EQ(copyAndImport({ addFile("plan.zeq4", file) }), std::vector { Result::Imported })
                << name;
            paths.push_back(reports.back().path);
        }
        std::string title;
        // What she has done is a copy of the first plan with something completed in it, like the
        // file that an athlete sends back.
        const std::string done = editedCopy(paths[0], [&](PKWorkoutDocument& workout) {
            if (isTyped) {
                workout.setCompletedTotals({ .duration = 50 });
            } else {
                auto frame = std::make_unique<PKDataFrame>();
                // The same power for the whole minute, but the number of the day as its value, so
                // that it differs from case to case.
                std::vector<double> seconds(60), watts(60, wednesday.dayNumber());
                std::iota(seconds.begin(), seconds.end(), 1);
                frame->addVector(Channel::elapsedtime, PKVector(seconds));
                frame->addVector(Channel::power, PKVector(watts));
                EXPECT_TRUE(workout.addDataFrame(std::move(frame)));
            }
            // Before `hers` is called, because some of her edits move the workout on from this
            // time.
            workout.setStartDateTime({ wednesday, PKTime(9, 0, 0) });
            if (hers)
                hers(workout);
            // Read after her edit, as it is her title that is expected below.
            title = workout.title();
        });
        const std::string file
            = addFile(isRenamed ? "ride.zeq4" : fs::path(paths[0]).filename().string(), done);
        ASSERT_EQ(copyAndImport({ file }), std::vector { Result::Imported }) << name;
        const auto found = std::ranges::find(paths, reports.back().path);
        // Turns the path into the number of the plan that was filled, or into -1 if the workout
        // got a file of its own.
        EXPECT_EQ(found == paths.end() ? -1 : int(found - paths.begin()), filled) << name;
        withWorkout(reports.back().path, [&](const PKWorkoutDocument& workout) {
            // If she has removed the title, the plan's is kept; any other title of hers replaces
            // it.
            EXPECT_EQ(workout.title(), title.empty() ? "Easy" : title) << name;
            EXPECT_FALSE(workout.isPlan()) << name;
        });
        EXPECT_EQ(copyAndImport({ file }), std::vector { Result::Duplicate }) << name;
    }
}

// Else he has two, and one of them comes back to her.
TEST_F(Importing, ANoteOfAPlanThatSheHasChangedStaysOne)
{
    const struct {
        // The note as the coach wrote it, as she left it, and as it has to read in the end. If her
        // text contains his, hers is enough. If it does not, both are kept, hers first. An empty
        // one of hers does not delete his.
        const char *his, *hers, *result;
    } cases[] = {
        { "Take a gel", "Take a gel\nTook two", "Take a gel\nTook two" },
        { "Take two gels", "Took one", "Took one\n\nTake two gels" }, // changed by him, too
        { "Take a gel", "", "Take a gel" },
    };
    PKDateTime start(2021, 9, 8, 7, 0, 0);
    for (const auto& [his, hers, result] : cases) {
        start.date += 10;
        std::string id;
        ASSERT_EQ(copyAndImport({ addFile(
                      "plan.zeq4", planFile(start, [&](auto& plan) { id = plan.addNote({}, his); })) }),
            std::vector { Result::Imported });
        const std::string path = reports.back().path;
        // Made from the file in the library and under its name, so the note has the same id there
        // and in the plan that it goes back to.
        const std::string done
            = addFile(fs::path(path).filename().string(), editedCopy(path, [&](auto& workout) {
                  workout.setNoteText(id, hers);
                  workout.setCompletedTotals({ .duration = 50 });
              }));
        ASSERT_EQ(copyAndImport({ done }), std::vector { Result::Imported });
        ASSERT_EQ(reports.back().path, path);
        withWorkout(path, [&](const PKWorkoutDocument& workout) {
            // The vector has one element, so a second note with the old text fails as well as a
            // wrong text.
            EXPECT_EQ(textsOfNotes(workout), std::vector<std::string> { result });
        });
    }
}

// Her coach has a workout that she has typed in, and she gives him another file.
TEST_F(Importing, WhatIsTypedInStaysKnownByAnotherTitle)
{
    // Takes away the two things by which the workout could still be recognised, since the start
    // and the duration of 50 may well be those of another one of that day.
    const Edit setOtherTitle = [](auto& hers) {
        hers.setTitle("Stretching");
        hers.clearNotes();
    };
    const struct {
        const char* name;
        Edit hers;
        Result result;
        const char* original = "<pwx/>"; // every copy of a plan that was a PWX file has it
    } cases[] = {
        { "without its title", [](auto& hers) { hers.setTitle({}); }, Result::Duplicate },
        { "renamed, with a note that he has", [](auto& hers) { hers.setTitle("With Bea"); },
            Result::Duplicate },
        { "another one of that day", setOtherTitle, Result::Imported },
        { "of the PWX file of a finished workout", setOtherTitle, Result::Duplicate,
            "<pwx><workout><time>2021-09-08T07:00:00</time><summarydata><duration>50</duration></summarydata>"
            "</workout></pwx>" },
    };
    PKDateTime start(2021, 9, 8, 7, 0, 0);
    for (const auto& [name, hers, result, original] : cases) {
        start.date += 10;
        // The original is set here for both, as editedCopy() below takes it along. "<pwx/>" says
        // nothing about what was done, so it does not prove that two files are the same workout.
        // The PWX file with a completed duration does, even when title and notes differ.
        const std::string known
            = addFile("known.zeq4", planFile(start, [&, original = original](auto& workout) {
                  workout.setOriginalFile("pwx", original);
                  workout.setCompletedTotals({ .duration = 50 });
                  workout.addNote({}, "Done");
              }));
        ASSERT_EQ(copyAndImport({ known }), std::vector { Result::Imported });
        EXPECT_EQ(copyAndImport({ addFile("hers.zeq4", editedCopy(known, hers)) }), std::vector { result })
            << name;
    }
}

// Else the service would send the plan once more.
TEST_F(Importing, ARideAndAPlanThatHaveTheirOwnRecordsStayTwo)
{
    constexpr int ofPlan = 11, ofRide = 12;
    athlete->editFields([](PKAthleteFields& fields) {
        fields.deletedServiceWorkoutIds = { ofPlan, ofRide };
    });
    const std::string hills = addPlan();
    withWorkout(hills, [](PKWorkoutDocument& plan) { plan.setServiceWorkoutId(ofPlan); });
    waitUntilIdle();
    // The ride with the number 12 comes first and must leave the plan, which has 11, alone
    // although it fits the day. The one with 11 then fills it. Their power is 120 and 110 W, so
    // the second is no copy of the first.
    for (const int record : { ofRide, ofPlan }) {
        putIntoImport("Rider_One_2021_09_08_03_46.zeq4",
            nativeRide(record * 10, {}, [&](PKWorkoutDocument& ride) { ride.setServiceWorkoutId(record); }));
        ASSERT_EQ(import(), std::vector { Result::Imported });
        EXPECT_EQ(reports[0].path == hills, record == ofPlan);
    }
}

// Thirty rides of thirty days come in with one run, and the file of the athlete may be written
// once, not after each ride.
TEST_F(Importing, ABatchSavesTheAthleteOnce)
{
    for (int ride = 0; ride < 30; ++ride)
        putIntoImport(formatString("Rider_One_2021_09_08_03_%02d.fit", ride),
            fitRide(1, 40, ride, fitStart + ride * 86400.));
    // Saves that are still under way from setting up the fixture must be over before the counter
    // starts.
    waitUntilIdle();
    SaveCounter saves(library.path("Rider_One"));
    EXPECT_EQ(import(), std::vector(30, Result::Imported));
    EXPECT_EQ(saves.count("Rider_One.zeq4athlete"), 1);
}

// What a user does who drops files again and again: imports stop for copies, and go on after them.
TEST_F(Importing, ThreadsLoseNothing)
{
    constexpr int drops = 12;
    // run() is not used here, so nothing else clears it. The reports of all drops add up until the
    // end.
    reports.clear();
    for (int drop = 0; drop < drops; ++drop) {
        // Another seed and two days between the drops: each is a ride of its own, and all twelve
        // have to be there in the end.
        const std::string path
            = addFile(formatString("%d.fit", drop), fitRide(1, 400, drop, fitStart + drop * 2 * 86400.));
        auto& app = *PKApp::current();
        // Does not wait for the drop before. The new copy and the scan are queued while an import
        // may be in the middle of its work.
        app.queueThread(std::make_unique<PKCopyFilesThread>("Rider_One", std::set { path }));
        app.queueThread(createByName<PKThread>("PAScanFilesThread"));
        // Ten milliseconds let the threads get some way, so that the next drop meets them at
        // different points.
        app.sleepSeconds(0.01f);
    }
    waitUntilIdle();
    EXPECT_EQ(athlete->countWorkouts(), size_t(drops));
    EXPECT_EQ(filesInImport(), 0u);
    // Copies are reported with another result than Imported, so there is no need to sort out
    // reports by their source here.
    EXPECT_EQ(std::ranges::count(reports, Result::Imported, &PKImportReport::result), drops);
}

// The thread is told to quit before it starts and is then run directly, without the queue. It has
// to return without having copied the file and without queueing an import, which would hold up the
// program's end.
TEST_F(Importing, TheProgramsEndWaitsForNoDrop)
{
    PKCopyFilesThread copy("Rider_One", { addFile("ride.fit", fitRide(1, 400)) });
    copy.requestQuit();
    copy.run();
    EXPECT_EQ(filesInImport(), 0u);
    EXPECT_FALSE(PKApp::current()->hasQueuedThreads());
}

// A workout that cannot be read just now is not the same as one that is damaged. In the first case
// the recording waits; in the second it is imported anew at the same path, and the damaged file is
// kept under another name.
TEST_F(Importing, ARecordingTakesThePlaceOfItsDamagedWorkout)
{
    const std::string ride = addFile("ride.fit", fitRide(1, 600));
    ASSERT_EQ(copyAndImport({ ride }), std::vector { Result::Imported });
    const std::string path = reports.back().path;
    // Remembered from the intact workout, to be compared with that of the restored one.
    const double stress = athlete->workouts()[0]->metricValue(Metric::tss);

    // A folder in its place stands for a file that the disk does not hand out just now.
    fs::rename(path, outside / "away");
    fs::create_directory(path);
    EXPECT_EQ(copyAndImport({ ride }), std::vector { Result::Waiting });
    EXPECT_TRUE(reports.back().reason.starts_with("Unable to read " + path)) << reports.back().reason;
    fs::remove(path);
    fs::rename(outside / "away", path);

    // Half of the file is missing, so it can be opened but not loaded.
    fs::resize_file(path, fs::file_size(path) / 2);
    testing::internal::CaptureStderr();
    // Two scans meet the damaged file, and the import does so a third time, yet the message may
    // appear only once.
    for (int scan = 0; scan < 2; ++scan) {
        PKProgressHint hint;
        athlete->updateWorkoutCache(nullptr, hint);
    }
    // No copying is needed: the recording has been waiting in the Import folder since the attempt
    // above.
    EXPECT_EQ(import(), std::vector { Result::Imported });
    const std::string told = testing::internal::GetCapturedStderr();
    EXPECT_TRUE(told.starts_with("Unable to read this workout:\n" + path)) << told;
    // The last occurrence is at 0, so it is also the first and only one.
    EXPECT_EQ(told.rfind("Unable to read"), 0) << "once a run";
    EXPECT_NE(told.find("is kept as " + path + ".damaged."), told.npos) << told;
    EXPECT_TRUE(fs::exists(path + ".damaged"));
    ASSERT_EQ(athlete->countWorkouts(), 1);
    EXPECT_EQ(athlete->workouts()[0]->metricValue(Metric::tss), stress);

    // Her list may be one from a backup, older than the ride.
    fs::resize_file(path, fs::file_size(path) / 2);
    // Now neither the list nor the content of the file can tell of the ride. Only the path at
    // which its workout would be saved leads to the damaged one.
    athlete->safeRemoveWorkoutFromCache(athlete->workouts()[0]->path);
    EXPECT_EQ(copyAndImport({ ride }), std::vector { Result::Imported });
    EXPECT_EQ(reports.back().path, path);
    // The number keeps the first damaged file from being overwritten by the second.
    EXPECT_TRUE(fs::exists(path + ".damaged-2"));
}

// The two names differ in a single byte, and neither is valid UTF-8. If such bytes were replaced
// by a common sign on the way, both names would become one and the wrong file could be read.
TEST_F(Importing, NamesThatAreNoUtf8StayApart)
{
    addFile("M\xF6ller.fit", fitRide(1, 100));
    EXPECT_FALSE(PKApp::current()->fileExists(outside / "M\xFCller.fit"));
    // Another length and seed than the file above, so that the recording in the workout shows
    // which of the two was copied.
    const std::string ride = fitRide(1, 200, 1);
    ASSERT_EQ(copyAndImport({ addFile("M\xFCller.fit", ride) }), std::vector { Result::Imported });
    withWorkout(reports.back().path,
        [&](const PKWorkoutDocument& workout) { EXPECT_EQ(workout.originalFileData(), ride); });
}
