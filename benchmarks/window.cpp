/*
 * Measures the main window over a large library: clicks on rides, a drag of the splitter, a copy
 * to the clipboard, the arrival of 200 rides and the memory that 500 changes of workout take. All
 * of them share one window, made by the first call of largePane, so what one measurement selects
 * or adds is still there for the next. Each preparation therefore ends by waiting until threads,
 * updates and saves are done.
 */
#include "import/intake/PKCopyFilesThread.h"
#include "LargeLibrary.h"
#include "largePane.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/root/PKTwoUpWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "platform/controls/PANativePeer.h"
#include "support/makeFitRide.h"
#include "support/TestRoot.h"
#include "support/waitUntil.h"
#include "widgets/entries/PKComboWidget.h"

#include <QCoreApplication>
#include <QDeadlineTimer>

namespace {

constexpr unsigned sixHours = 21600;

// So that what the last step has started does not count for the next one.
void letThreadsFinish()
{
    waitUntil([] {
        TestRoot::settle();
        // Without a main view the window counts as not finished, and the wait goes on.
        const PKViewWidget* const view = PKApp::current()->rootWidget()->mainView();
        return view && !view->currentPanel()->isBusy() && !largeLibrary().athlete->isUpdating()
            && !PKApp::current()->hasPendingSaves();
    });
    // Qt holds deferred deletions back from an ordinary sendPostedEvents(). Asked for by type they
    // are carried out here, and objects given to deleteLater do not linger into the next step.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

PKRootWidget& makePane()
{
    PKAthleteDocument& athlete = *largeLibrary().athlete;
    athlete.holdUpdates(false);
    PKApp::current()->homeDocument()->fillEmptyChartLibrary();
    TestRoot::addRide(athlete, -1, sixHours);
    const std::string newest = TestRoot::addRide(athlete, -2, sixHours);

    auto& root = makeLasting<PKRootWidget>();
    windowOf(root)->resize(1280, 800);
    windowOf(root)->show();
    root.exploreToWorkout(newest);
    root.explorer().childNamed("filterwidget")->setText("All Workouts");
    letThreadsFinish();
    // A list that came out short would make the later timings look better than they are, so the
    // run ends here. One row fewer than LargeLibrary::workouts still passes.
    if (root.explorer().rowCount() < int(LargeLibrary::workouts) - 1)
        std::abort();
    return root;
}

void clickRow(int row)
{
    largePane().explorer().selectRow(row);
    QCoreApplication::sendPostedEvents(); // opens it, and paints
}

void walkThroughWorkouts(int count)
{
    static int row = 0;
    for (int step = 0; step < count; ++step) {
        // Steps 0, 10, 20 and so on click rows 0 and 1 in turn, the others a row not visited
        // before: steps 1 to 9 take rows 2 to 10, step 11 takes row 11. The counter outlives the
        // call, so a second walk goes on below the first: 50 steps use up rows 2 to 46, and the
        // next 450 begin at row 47.
        clickRow(step % 10 == 0 ? step / 10 % 2 : 2 + row++);
        TestRoot::settle();
    }
    letThreadsFinish();
}

const Benchmark click({
    .name = "window-click-ride",
    .what = "from the click on a ride of 6 h to its tabs, ranges and tiles",
    .measured = [] { clickRow(largePane().explorer().selectedRow() == 0 ? 1 : 0); },
    .prepare =
        [] {
            // Makes the window here if no measurement has needed it yet, so that the click is
            // timed without that.
            largePane();
            letThreadsFinish();
        },
    .milliseconds = 60,
});

const Benchmark drag({
    .name = "window-splitter-drag",
    .what = "one step of the splitter between 5,000 workouts and a chart of 6 h, painted",
    .measured =
        [] {
            static unsigned step = 0;
            // Goes from 250 to 349 and starts again, so the splitter moves at each step.
            dynamic_cast<PKTwoUpWidget&>(*largePane().childNamed("clientsplit"))
                .splitterMoved(250 + step++ % 100);
            // Repaints that the move has asked for are posted events; sent here, they belong to
            // the measured time.
            QCoreApplication::sendPostedEvents();
        },
    .prepare =
        [] {
            largePane();
            letThreadsFinish();
        },
    .milliseconds = 16,
});

// The newest ride, filled up with channels of a made-up sensor
void showFifteenChannels()
{
    constexpr size_t channels = 15;
    clickRow(0);
    letThreadsFinish();
    auto& ride = dynamic_cast<PKWorkoutDocument&>(*largePane().document());
    ride.editFrames([](PKDataFrameList& frames) {
        PKDataFrame& frame = *frames.frames().front();
        const auto isShown = [](const auto& channel) { return !channel.first.starts_with('_'); };
        // Names that begin with an underscore do not count. With 11 shown channels this adds
        // @sensor11 to @sensor14, with 15 or more none, so preparing the same ride again adds
        // nothing. The ride needs a speed channel, as the new ones are clones of it.
        for (size_t count = std::ranges::count_if(frame.channels(), isShown); count < channels; ++count)
            frame.addVector("@sensor" + std::to_string(count), frame.findVector(Channel::speed)->clone());
    });
    largePane().rangeExplorer().selectKeys({ std::string(RangeId::all) });
    letThreadsFinish();
}

const Benchmark copyAll({
    .name = "window-copy-all",
    .what = "21,600 samples of 15 channels to the clipboard",
    .measured = [] { largePane().sendAction("rangepopup_rhe", "clicked", "copyrange_all"); },
    .prepare = showFifteenChannels,
    .milliseconds = 300,
});

// Older than all her others, so that the rows which the other measurements click stay where they are.
struct WaitingRides {
    static constexpr int count = 200;
    WaitingRides()
    {
        for (int day = 0; day < count; ++day) {
            // One ride a day, going back from the age in days that equals the number of workouts:
            // with 5,000 of them, from 5,000 to 5,199 days ago. Different days also give different
            // file names, as those are made of the date.
            const PKDateTime start(PKDate::today() - (int(LargeLibrary::workouts) + day), PKTime(9, 0, 0));
            const std::string path = folder / (start.date.isoString() + ".fit");
            std::ofstream(path) << makeFitRide(start, 3600, 150 + day % 97);
            paths.insert(path);
        }
    }
    TestFolder folder;
    std::set<std::string> paths;
};

const WaitingRides& waitingRides()
{
    static const WaitingRides& rides = makeLasting<WaitingRides>();
    return rides;
}

void bringInRides()
{
    PKApp& app = *PKApp::current();
    const PKAthleteDocument& athlete = *largeLibrary().athlete;
    // Counted before the thread is queued, or rides that have already arrived would be expected
    // twice.
    const int rows = largePane().explorer().rowCount() + WaitingRides::count;
    app.queueThread(std::make_unique<PKCopyFilesThread>(athlete.relativeDirectory(), waitingRides().paths));
    const QDeadlineTimer deadline(std::chrono::minutes(5));
    // The rows alone are not enough: the import is over only when no thread is queued and the
    // athlete has finished updating.
    while (largePane().explorer().rowCount() < rows || app.hasQueuedThreads() || athlete.isUpdating()) {
        if (deadline.hasExpired())
            std::abort();
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
}

const Benchmark incoming({
    .name = "window-rides-stall",
    .what = "the longest stall while 200 rides of 1 h join 5,000 workouts",
    .measured = bringInRides,
    .prepare =
        [] {
            waitingRides();
            // A narrower filter could keep new rides out of the list, and bringInRides waits for
            // the list to grow by all 200.
            largePane().explorer().childNamed("filterwidget")->setText("All Workouts");
            letThreadsFinish();
        },
    .stallMilliseconds = 100,
});

// The 50 changes of the preparation and the 450 measured ones make up the 500 of the description;
// these numbers change together.
const Benchmark memory({
    .name = "window-workouts-memory",
    .what = "memory after 500 changes of workout, beyond that after 50",
    .measured = [] { walkThroughWorkouts(450); },
    .prepare = [] { walkThroughWorkouts(50); },
    .megabytes = 20,
});

} // namespace

PKRootWidget& largePane()
{
    // Built on the first call and shared from then on. Nothing that makePane calls may come back
    // here, as entering the initialization of a static again is undefined; letThreadsFinish
    // therefore asks PKApp for the window.
    static PKRootWidget& pane = makePane();
    return pane;
}
