/*
 * Writes 5,000 small ride files into a test library, one for each day back from today, and keeps
 * the open documents that the benchmarks share. The constructor writes the files, lets the athlete
 * scan them, saves, and then holds her updates back, so that from there on a measurement asks for
 * an update itself. close() and open() belong together: between them `athlete` points to a
 * document that has been closed, and open() sets it again. Callers go through largeLibrary(),
 * which builds everything at its first call.
 */
#pragma once

#include "core/app/PKNotices.h"
#include "core/encoding/PKWriter.h"
#include "harness.h"
#include "registerRooms.h"
#include "support/TestLibrary.h"
#include "workout/document/PKWorkoutDocument.h"

#include <fstream>
#include <random>

// Ann has trained every day for almost 14 years.
class LargeLibrary {
public:
    // 5,000 / 365.25 is about 13.7 years. openWorkout() takes the workout at index 2500, so the
    // number can't go below 2,501.
    static constexpr unsigned workouts = 5000;

    LargeLibrary()
    {
        registerRooms();
        athlete = _library.home->addAthlete("Ann", {}, _athleteHandle);
        // The fixed seed gives the same powers in every run, from 150 to 249 watts.
        std::mt19937 random(1);
        for (unsigned day = 0; day < workouts; ++day)
            writeWorkout(PKDate::today() - day, 150 + random() % 100);
        PKProgressHint hint;
        // writeWorkout() puts the files on disk without telling the athlete; this scan is how she
        // learns of them.
        athlete->updateWorkoutCache(nullptr, hint);
        athlete->updateDocument(nullptr);
        PKApp::current()->finishSaves();
        athlete->holdUpdates(true); // the measurements say when
    }

    PKWorkoutDocument* openWorkout()
    {
        // Opened at the first call and then reused, so an edit made by one benchmark is still
        // there for the next, until close() clears the pointer.
        if (!_workout)
            _workout = dynamic_cast<PKWorkoutDocument*>(PKApp::current()->openDocument(
                athlete->folderPath() + '/' + athlete->workouts()[2500]->path, _workoutHandle));
        return _workout;
    }

    // As at the program's exit and start
    void close()
    {
        auto& app = *PKApp::current();
        // The exchange empties pointer and handle, so the next openWorkout() opens the file
        // afresh.
        if (auto* workout = std::exchange(_workout, nullptr))
            workout->closeDocument(std::exchange(_workoutHandle, {}));
        // Read while she is still open: open() finds her again by this path.
        _athletePath = athlete->path();
        athlete->closeDocument(std::exchange(_athleteHandle, {}));
        app.finishSaves();
        app.closeHomeDocument();
        app.finishSaves();
    }
    void open()
    {
        auto& app = *PKApp::current();
        _library.home = dynamic_cast<PKHomeDocument*>(app.openHomeDocument());
        athlete = dynamic_cast<PKAthleteDocument*>(app.openDocument(_athletePath, _athleteHandle));
        // The hold of the constructor was set on the document that close() has closed, so the new
        // one needs its own.
        athlete->holdUpdates(true);
    }

    PKAthleteDocument* athlete;

private:
    void writeWorkout(const PKDate& date, double power)
    {
        PKWorkoutDocument workout;
        workout.setStartDateTime(PKDateTime(date, PKTime(17, 30, 0)));
        workout.setSportType(Sport::roadBike);
        workout.setTitle("Endurance ride " + date.isoString());
        workout.setDescription("Two hours in the hills, steady, high cadence on the climbs, easy home.");
        workout.setTags({ "endurance", "hills" });
        workout.setPlannedTotals({ .stress = 90, .duration = 7200 });
        auto frame = std::make_unique<PKDataFrame>();
        // Twenty rows, 360 s apart: 360, 720 and so on to 7,200, the two hours of the planned
        // duration.
        std::vector<double> time(20);
        for (size_t row = 0; row < time.size(); ++row)
            time[row] = 360. * double(row + 1);
        const auto add = [&](std::string_view name, const std::vector<double>& values) {
            frame->createVector(name, uint32_t(values.size()), uint32_t(values.size()))->setValues(values);
        };
        add(Channel::elapsedtime, time);
        add(Channel::power, std::vector(time.size(), power));
        // 150 watts give a heart rate of 115, 249 watts one of 164.5.
        add(Channel::heartrate, std::vector(time.size(), power / 2 + 40));
        add(Channel::speed, std::vector(time.size(), 30.));
        // Without its frame the workout is left out, and that day gets no file.
        if (!workout.addDataFrame(std::move(frame)))
            return;
        // As they were saved last time: the scan then only reads them.
        workout.editFields([&](PKWorkoutFields& fields) { fields.athleteValues = athlete->valuesOn(date); });
        workout.updateDocument(nullptr);
        PKMemoryWriter writer;
        // One folder a year. With one workout a day, the date alone keeps the file names apart.
        const std::string folder = athlete->folderPath() + '/' + std::to_string(date.year());
        std::string error;
        if (PKApp::current()->makeFolder(folder, error) && workout.writeDocument(writer))
            std::ofstream(folder + "/Ann_" + date.isoString() + ".zeq4") << writer.bytes();
    }

    TestLibrary _library;
    std::string _athletePath;
    std::string _athleteHandle;
    PKWorkoutDocument* _workout = nullptr;
    std::string _workoutHandle;
};

inline LargeLibrary& largeLibrary()
{
    static LargeLibrary& library = makeLasting<LargeLibrary>();
    return library;
}
