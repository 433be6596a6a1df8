#pragma once

#include "core/app/waitUntilIdle.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKReader.h"
#include "core/objects/PKClassRegistry.h"
#include "online/sync/PKCobaltMeadowsThread.h"
#include "support/makeFitRide.h"
#include "support/StandInService.h"
#include "support/TestRoot.h"
#include "workout/workoutFileNames.h"

#include <gmock/gmock.h>

#include <filesystem>

// A library with one athlete, linked to Ann of the stand-in, and synchronised yesterday.
class SyncTest : public testing::Test {
protected:
    using Damage = StandInServer::Damage;
    using Workout = OpenedDocument<PKWorkoutDocument>;
    using Texts = std::vector<std::string>;
    static constexpr int ann = StandInService::ann;
    static constexpr const char* workoutPath = StandInService::workoutPath;

    SyncTest()
    {
        app.setAddresses(service.addresses());
        // athlete() opens the document by this path, so it must be known before link() and
        // setLastSync() edit her fields.
        _relativePath = library.addAthlete("Smith", "Ann")->relativePath();
        link("ann", ann);
        setLastSync(app.now() - 1);
    }
    ~SyncTest() override
    {
        // Work still under way may need the addresses and the library, so it has to end before
        // either goes.
        waitUntilIdle();
        app.setAddresses({});
    }

    OpenedDocument<PKAthleteDocument> athlete() const
    {
        // Only the relative path is kept, because moveTo() can change the folder that the library
        // lies in.
        return OpenedDocument<PKAthleteDocument>(library.path(_relativePath));
    }
    void editAthlete(const std::function<void(PKAthleteFields&)>& change)
    {
        const auto opened = athlete();
        opened->editFields(change);
        std::string error;
        EXPECT_TRUE(opened->saveDocumentNow(error)) << error;
        waitUntilIdle();
    }
    void link(const std::string& login, int athleteId)
    {
        // The login name serves as the password too. It is stored first, so that it is there once
        // her fields name the login.
        app.storePassword(login, login);
        editAthlete([&](PKAthleteFields& fields) {
            fields.serviceLoginName = login;
            fields.serviceAthleteId = athleteId;
        });
    }
    void setLastSync(const PKDateTime& when)
    {
        editAthlete([&](PKAthleteFields& fields) { fields.lastFullSync = fields.lastQuickSync = when; });
    }
    // Another computer of hers: at first a copy of this library as it is now.
    void copyLibraryTo(const std::string& folder)
    {
        library.restart();
        std::filesystem::copy(
            library.settings->dataLocation(), folder, std::filesystem::copy_options::recursive);
    }
    void moveTo(const std::string& folder)
    {
        // Work begun for the old folder must be done before the location changes. The restart then
        // opens the library in the new one.
        waitUntilIdle();
        library.settings->setDataLocation(folder);
        library.restart();
    }

    // Answers the errors that it has told.
    std::string sync()
    {
        // Pending saves come first, and older requests are forgotten, so that server.count()
        // afterwards tells of this run alone.
        waitUntilIdle();
        server.forgetRequests();
        PACobaltMeadowsThread thread;
        thread.start();
        while (!thread.isFinished()) // it may ask the keyring, which answers on this thread
            PKApp::current()->waitSeconds(0.001f);
        waitUntilIdle();
        // An empty text means that nothing went wrong. Tests compare against it directly.
        return joinStrings(" ", thread.errorsForGood()) + thread.progress().error;
    }
    // Another one asks only what it must, and writes no workout.
    void expectSettled()
    {
        // Comparing file times also finds a file that was written again with the same content.
        const auto before = fileTimes();
        EXPECT_EQ(sync(), "");
        // What is streamed here is evaluated only on failure, and names the last request as a hint
        // to what was asked too much.
        EXPECT_EQ(server.count(), 5u)
            << server.requests().back().method << ' ' << server.requests().back().path;
        EXPECT_TRUE(fileTimes() == before);
    }

    static PKDateTime at(int daysFromToday, uint32_t hour = 0)
    {
        // Set by the first call and kept for the whole run, so at(-1, 8) is the same morning in
        // each test.
        static const PKDate today = PKDate::today(); // the long tests may go on past midnight
        return { today + daysFromToday, PKTime(hour, 0, 0) };
    }
    static std::string quoted(const std::string& text)
    {
        // The JSON writer escapes quotes and backslashes, so the result can be put into the
        // members given to addThere().
        PKJson json;
        json.setString(text);
        return json.stringify();
    }

    // Answers its path.
    std::string addHere(const PKDateTime& start, const std::function<void(PKWorkoutDocument&)>& fill = {})
    {
        const auto opened = athlete();
        PKWorkoutDocument* const workout = opened->newWorkoutDocument(start);
        workout->setSportType(Sport::roadBike);
        // The workout is filled before it is updated and saved, so that both take in what was
        // added.
        if (fill)
            fill(*workout);
        workout->fastUpdateDocument();
        std::string handle;
        EXPECT_TRUE(workout->saveDocumentAsNew(handle)) << handle;
        // The path is read while the document is still open.
        const std::string path = workout->path();
        workout->closeDocument(handle);
        return path;
    }
    std::string addRideHere(
        const PKDateTime& start, uint32_t seconds = 3600, double watts = 200, bool hasPower = true)
    {
        // The ride goes through the reader for recordings, as a file from a device would. Its
        // sensor data is then copied into a new workout, and the recording itself is not saved.
        const std::string file = makeFitRide(start, seconds, watts, hasPower);
        PKMemoryReader reader(file, "ride.fit");
        PKWorkoutDocument recording;
        std::string error;
        EXPECT_TRUE(recording.loadDocument(reader, {}, error)) << error;
        return addHere(start, [&](PKWorkoutDocument& workout) { workout.copySensorDataFrom(recording); });
    }
    // A recording that was just read from a device.
    std::string putIntoImportFolder(const PKDateTime& start, const std::string& recording)
    {
        const std::string folder = library.home->importFolder();
        const std::string path
            = app.joinPath(folder, workoutFileStem(athlete()->relativeDirectory(), start) + ".fit");
        // If the folder can't be made, nothing is written, and the error told is that of the
        // folder.
        std::string error;
        EXPECT_TRUE(app.makeFolder(folder, error) && app.writeFile(path, recording, error)) << error;
        return path;
    }
    void importHere()
    {
        // The thread is made by its class name and queued, so the import has ended only when the
        // application is idle.
        app.queueThread(createByName<PKThread>("PAImportFilesThread"));
        waitUntilIdle();
    }
    int addThere(const PKDateTime& start, const std::string& members = R"("title": "Plan")")
    {
        // A start at midnight counts as a day without a time: at(1) is sent as workoutDay, at(1,
        // 8) as startTime. The members are JSON without braces and must not be empty, as a comma
        // goes before them.
        return service.addWorkout(ann,
            formatString(R"({ "%s": "%s", "workoutTypeValueId": 2, %s })",
                start.time == PKTime() ? "workoutDay" : "startTime", start.isoString(), members));
    }
    int addRideThere(const PKDateTime& start, uint32_t seconds = 3600, double watts = 200)
    {
        const int id = addThere(start, R"("title": "")");
        // The decimal divisor keeps parts of an hour: 5400 seconds become 1.5 hours, not 1.
        service.attach(
            id, { "ride.fit.gz", makeFitRide(start, seconds, watts), { .hours = seconds / 3600.0 } });
        return id;
    }

    // The first, or the only one.
    Workout here() const
    {
        // The athlete must have at least one workout, as the first is taken without a check.
        const auto opened = athlete();
        return Workout(app.joinPath(opened->folderPath(), opened->workouts()[0]->path));
    }
    // Saves but does not wait, which sync() and fileTimes() do for themselves.
    void editHere(const std::function<void(PKWorkoutFields&)>& change)
    {
        const Workout workout = here();
        workout->editFields(change);
        std::string error;
        EXPECT_TRUE(workout->saveDocumentNow(error)) << error;
    }
    // Needs a workout in the service. textThere(), numberThere() and notesThere() go by this id as
    // well.
    int idThere() const { return service.workoutIds(ann).at(0); }
    std::string textThere(const char* member) const
    {
        return service.workout(idThere()).lookupMember(member).stringValue();
    }
    double numberThere(const char* member) const
    {
        return service.workout(idThere()).lookupMember(member).numberValue();
    }
    Texts notesHere() const
    {
        // The order is kept here and in notesThere(), so the two lists can be compared as they
        // are.
        Texts texts;
        for (const auto& note : here()->notes())
            texts.push_back(note.text());
        return texts;
    }
    Texts notesThere() const
    {
        const PKJson comments(service.workout(idThere()).lookupMember("workoutComments"));
        Texts texts;
        for (unsigned index = 0; index < comments.size(); ++index)
            texts.push_back(comments.at(index).lookupMember("comment").stringValue());
        return texts;
    }
    std::map<std::string, std::filesystem::file_time_type> fileTimes() const
    {
        // A save still under way would change a time after it was read.
        waitUntilIdle();
        std::map<std::string, std::filesystem::file_time_type> times;
        for (const auto& file :
            std::filesystem::recursive_directory_iterator(library.settings->dataLocation()))
            if (file.path().extension() == ".zeq4")
                times[file.path()] = file.last_write_time();
        return times;
    }
    size_t countFiles() const { return fileTimes().size(); }

    PKApp& app = *PKApp::current();
    // Declared before the server, which refers to a part of it.
    StandInService service;
    StandInServer& server = service.server();
    TestFolder scratch; // outlives the library, which may have moved there
    TestLibrary library;

private:
    std::string _relativePath;
};

// With a pane, which moves files into the trash.
class SyncTestInPane : public SyncTest {
protected:
    // Runs before the base class and its library are taken down, so the pane lets go of its folder
    // while that still exists.
    ~SyncTestInPane() override { root.exploreTo({}); }

    std::string syncAndSettle()
    {
        const std::string error = sync();
        // Lets the pane catch up with what the sync changed. That can start new work, hence the
        // second wait, while the error answered is that of the sync.
        TestRoot::settle();
        waitUntilIdle();
        return error;
    }

    // As a member of the derived class it is destroyed before the library.
    PKRootWidget root;
};
