/*
 * Measures what an athlete with 5,000 workouts costs when she is opened, loaded, saved, scanned,
 * asked for expressions and shown on a page. A benchmark times its `measured` function, while
 * `prepare` sets the scene outside the clock. They share the one library of largeLibrary(), and
 * their edits stay in it. That is why the edited values count up or alternate: a value that was
 * there already would leave nothing to do.
 */
#include "charts/definitions/panelKinds.h"
#include "core/app/PKNotices.h"
#include "core/app/waitUntilIdle.h"
#include "core/documents/saveChanged.h"
#include "core/encoding/PKReader.h"
#include "core/keys.h"
#include "LargeLibrary.h"
#include "registerRooms.h"
#include "support/editElsewhere.h"
#include "support/TestPane.h"
#include <filesystem>

namespace {

// Looked up at every call, because close() and open() replace the document. A reference kept
// across them would point to the closed one.
PKAthleteDocument& athlete()
{
    return *largeLibrary().athlete;
}

// The two functions are a pair: prepare closes the library and the measured one opens it, so the
// other benchmarks find it open again.
const Benchmark start({
    .name = "athlete-open",
    .what = "the library and an athlete with 5,000 workouts",
    .measured = [] { largeLibrary().open(); },
    .prepare = [] { largeLibrary().close(); },
    .milliseconds = 150,
});

const Benchmark load({
    .name = "athlete-load",
    .what = "an athlete with 5,000 workouts, from her file",
    .measured =
        [] {
            // The file is read into a second document, so the shared athlete keeps her state.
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
            // Her updates are on hold, so the steps are called by hand and in this order: take
            // over the changed workout, update what depends on it, write the file.
            std::string error;
            athlete().updateFromChildDocument(*largeLibrary().openWorkout());
            athlete().updateDocument(nullptr);
            keep(athlete().saveDocumentNow(error));
        },
    .prepare =
        [] {
            // A new title in every round, "Ride 1", "Ride 2" and so on, so the workout really
            // differs from what she knows of it.
            static unsigned number = 0;
            largeLibrary().openWorkout()->setTitle("Ride " + std::to_string(++number));
        },
    .milliseconds = 150,
});

// Another computer has typed a threshold, and this one saves her with a ride.
const Benchmark takeover({
    .name = "athlete-takeover-stall",
    .what = "the longest stall while what another computer has typed is taken over",
    .measured =
        [] {
            // Work may go on after the save has been asked for. Waiting until the program is idle
            // keeps those stalls inside the measurement too.
            saveChanged(athlete());
            waitUntilIdle();
        },
    .prepare =
        [] {
            // Counts up across rounds, 251 first and then 252. The same number again would be no
            // change to take over.
            static double power = 250;
            editElsewhere(athlete(), [](PKAthleteDocument& theirs) {
                theirs.setDatedValue(++power, AthleteSetting::sftp, PKDate::today());
            });
        },
    .stallMilliseconds = 100,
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
            // Moves the times of the first 1,000 files back by a minute and leaves the contents
            // alone. Each round moves them a minute further, so they differ again from what the
            // last scan saw.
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
            // This date lies before the first of the workouts, so the value reaches back over all
            // of them.
            const PKDate start(1980, 1, 1);
            const double old = athlete().datedValue(AthleteSetting::sftp, start);
            // Alternates: 250 becomes 260, and anything else becomes 250, so the threshold is a
            // different one in every round.
            athlete().setDatedValue(old == 250 ? 260 : 250, AthleteSetting::sftp, start);
            athlete().updateDocument(nullptr);
        },
    .milliseconds = 100,
});

const Benchmark levels({
    .name = "athlete-levels",
    .what = "a model-based level on every day of 14 years, after the stress of one workout was typed",
    .measured =
        [] {
            // The range is kept in a variable because the evaluation gets a bare pointer to it.
            const auto range = athlete().findRange(RangeId::all);
            keep(
                athlete().evaluateExpression(nullptr, range.get(), {}, "levelfrom(\"vantreloptimized\", 4)"));
        },
    .prepare =
        [] {
            // The first round types 101, the next 102. Handing the workout to the athlete happens
            // here, outside the clock, so the evaluation alone is measured.
            static double stress = 100;
            largeLibrary().openWorkout()->setCompletedTotals({ .stress = ++stress });
            athlete().updateFromChildDocument(*largeLibrary().openWorkout());
        },
    .milliseconds = 300,
});

const Benchmark trainingLoad({
    .name = "athlete-training-load",
    .what = "tl(tss, ctlconstant) over 14 years",
    .measured =
        [] {
            const auto range = athlete().findRange(RangeId::all);
            const auto load = athlete().evaluateExpression(nullptr, range.get(), {}, "tl(tss, ctlconstant)");
            // At least one value for each of the 5,000 days has to come back. Otherwise a failed
            // or short evaluation would pass for a quick one.
            if (!load || load->findVector("y")->count() < LargeLibrary::workouts)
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
            // Today counts as one of the 90 days, so the range starts 89 days before it.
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

// Returns a reference that the callers keep in a static, so the pane has to outlive this call.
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
            // This runs at the first call only: it writes the photo of 4,000 x 3,000 pixels,
            // enters it in her fields and then shows the page. Later calls measure just the update
            // below.
            static TestPane& pane = []() -> TestPane& {
                QImage photo(4000, 3000, QImage::Format_RGB32);
                photo.fill(Qt::darkCyan);
                photo.save(QString::fromStdString(athlete().folderPath() + "/photo.png"));
                athlete().editFields([](PKAthleteFields& fields) { fields.photoFileName = "photo.png"; });
                return paneWith(athlete(), PKAthleteSettingsPanelConfig());
            }();
            // The notice goes straight to the pane although no field was edited, so what counts is
            // the time the page takes to find nothing to do.
            pane.onUpdate(Notice::documentChanged, nullptr);
        },
    .milliseconds = 5,
});

const Benchmark workoutPage({
    .name = "page-workout",
    .what = "refresh a workout's page when nothing changed",
    .measured =
        [] {
            static TestPane& pane = paneWith(*largeLibrary().openWorkout(), PKWorkoutSettingsPanelConfig());
            pane.onUpdate(Notice::documentChanged, nullptr);
        },
    .milliseconds = 5,
});

} // namespace
