#include "athlete/document/PKAthleteDocument.h"
#include "charts/definitions/panelKinds.h"
#include "core/app/PKNotices.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "harness.h"
#include "registerRooms.h"
#include "support/TestLibrary.h"
#include "support/TestPane.h"

#include <filesystem>
#include <fstream>
#include <random>

namespace {

// Ann has trained every day for almost 14 years.
class Library {
public:
    static constexpr unsigned workouts = 5000;

    Library()
    {
        athlete = _library.home->addAthlete("Ann", {}, _athleteHandle);
        std::mt19937 random(1);
        for (unsigned day = 0; day < workouts; ++day)
            writeWorkout(PKDate::today() - day, 150 + random() % 100);
        PKProgressHint hint;
        athlete->updateWorkoutCache(nullptr, hint);
        athlete->updateDocument(nullptr);
        PKApp::current()->finishSaves();
        athlete->holdUpdates(true); // the measurements say when
    }

    PKWorkoutDocument* openWorkout()
    {
        if (!_workout)
            _workout = dynamic_cast<PKWorkoutDocument*>(PKApp::current()->openDocument(
                athlete->folderPath() + '/' + athlete->workouts()[2500]->path, _workoutHandle));
        return _workout;
    }

    // As at the program's exit and start
    void close()
    {
        auto& app = *PKApp::current();
        if (auto* workout = std::exchange(_workout, nullptr))
            workout->closeDocument(std::exchange(_workoutHandle, {}));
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
        std::vector<double> time(20);
        for (size_t row = 0; row < time.size(); ++row)
            time[row] = 360. * double(row + 1);
        const auto add = [&](std::string_view name, const std::vector<double>& values) {
            frame->createVector(name, uint32_t(values.size()), uint32_t(values.size()))->setValues(values);
        };
        add(Channel::elapsedtime, time);
        add(Channel::power, std::vector(time.size(), power));
        add(Channel::heartrate, std::vector(time.size(), power / 2 + 40));
        add(Channel::speed, std::vector(time.size(), 30.));
        if (!workout.addDataFrame(std::move(frame)))
            return;
        // As they were saved last time: the scan then only reads them.
        workout.editFields([&](PKWorkoutFields& fields) { fields.athleteValues = athlete->valuesOn(date); });
        workout.updateDocument(nullptr);
        PKMemoryWriter writer;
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

Library& library()
{
    static Library& library = makeLasting<Library>();
    return library;
}

PKAthleteDocument& athlete()
{
    return *library().athlete;
}

const Benchmark start({
    .name = "library-open",
    .what = "the library and an athlete with 5,000 workouts",
    .measured = [] { library().open(); },
    .prepare = [] { library().close(); },
    .milliseconds = 150,
});

const Benchmark load({
    .name = "athlete-load",
    .what = "an athlete with 5,000 workouts, from her file",
    .measured =
        [] {
            std::string bytes, error;
            PKAthleteDocument copy;
            if (!PKApp::current()->readFile(athlete().path(), bytes, error))
                std::abort();
            PKMemoryReader reader(bytes);
            keep(copy.loadDocument(reader, {}, error));
        },
    .milliseconds = 150,
});

const Benchmark save({
    .name = "athlete-save",
    .what = "update and save her after one of 5,000 workouts changed",
    .measured =
        [] {
            std::string error;
            athlete().updateFromChildDocument(*library().openWorkout());
            athlete().updateDocument(nullptr);
            keep(athlete().saveDocumentNow(error));
        },
    .prepare =
        [] {
            static unsigned number = 0;
            library().openWorkout()->setTitle("Ride " + std::to_string(++number));
        },
    .milliseconds = 150,
});

const Benchmark scanOfCopy({
    .name = "athlete-scan-copy",
    .what = "scan after 1,000 of her workouts got new times and kept their bytes",
    .measured =
        [] {
            PKProgressHint hint;
            athlete().updateWorkoutCache(nullptr, hint);
        },
    .prepare =
        [] {
            for (size_t number = 0; number < 1000; ++number) {
                const std::filesystem::path file
                    = athlete().folderPath() + '/' + athlete().workouts()[number]->path;
                last_write_time(file, last_write_time(file) - std::chrono::minutes(1));
            }
        },
    .milliseconds = 2000,
});

const Benchmark threshold({
    .name = "athlete-threshold",
    .what = "load and intensity of 5,000 workouts under a new threshold power",
    .measured =
        [] {
            const PKDate start(1980, 1, 1);
            const double old = athlete().datedValue(AthleteSetting::sftp, start);
            athlete().setDatedValue(old == 250 ? 260 : 250, AthleteSetting::sftp, start);
            athlete().updateDocument(nullptr);
        },
    .milliseconds = 100,
});

const Benchmark trainingLoad({
    .name = "athlete-training-load",
    .what = "tl(tss, ctlconstant) over 14 years",
    .measured =
        [] {
            const auto range = athlete().findRange(RangeId::all);
            const auto load = athlete().evaluateExpression(nullptr, range.get(), {}, "tl(tss, ctlconstant)");
            if (!load || load->findVector("y")->count() < Library::workouts)
                std::abort();
        },
    .milliseconds = 5,
});

// The first call, outside the clock, fills the cache.
const Benchmark powerCurve({
    .name = "athlete-power-curve",
    .what = "the best powers of the last 90 days, asked for again",
    .measured =
        [] {
            const auto range = athlete().makeRange(PKDate::today().dayNumber() - 89, 90);
            keep(athlete().evaluateExpression(nullptr, range.get(), {}, "meanmax(bikepower)"));
        },
    .milliseconds = 20,
});

const Benchmark filter({
    .name = "athlete-filter",
    .what = "the files of all workouts above a stress, as the list filters them",
    .measured =
        [] {
            const auto range = athlete().findRange(RangeId::all);
            keep(athlete().evaluateExpression(nullptr, range.get(), {}, "if((tss>100)=1,filepath)"));
        },
    .milliseconds = 100,
});

TestPane& paneWith(PKDocumentBase& document, const PKPanelConfig& definition)
{
    registerRooms();
    auto& pane = makeLasting<TestPane>(&document, PKSize { 1000, 800 });
    pane.show(definition);
    return pane;
}

const Benchmark athletePage({
    .name = "page-athlete",
    .what = "refresh her page, with a photo of 12 megapixels, when nothing changed",
    .measured =
        [] {
            static TestPane& pane = []() -> TestPane& {
                QImage photo(4000, 3000, QImage::Format_RGB32);
                photo.fill(Qt::darkCyan);
                photo.save(QString::fromStdString(athlete().folderPath() + "/photo.png"));
                athlete().editFields([](PKAthleteFields& fields) { fields.photoFileName = "photo.png"; });
                return paneWith(athlete(), PKAthleteSettingsPanelConfig());
            }();
            pane.onUpdate(Notice::documentChanged, nullptr);
        },
    .milliseconds = 5,
});

const Benchmark workoutPage({
    .name = "page-workout",
    .what = "refresh a workout's page when nothing changed",
    .measured =
        [] {
            static TestPane& pane = paneWith(*library().openWorkout(), PKWorkoutSettingsPanelConfig());
            pane.onUpdate(Notice::documentChanged, nullptr);
        },
    .milliseconds = 5,
});

} // namespace
