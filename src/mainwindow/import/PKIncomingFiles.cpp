#include "mainwindow/import/PKIncomingFiles.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/app/PKFileAttributes.h"
#include "core/text/countOf.h"
#include "core/text/shortList.h"
#include "import/intake/importReport.h"
#include "import/intake/sideFiles.h"
#include "mainwindow/root/PKRootWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "widgets/entries/isBeingEdited.h"
#include "workout/workoutFileNames.h"

#include <algorithm>
#include <utility>

namespace {
constexpr std::string_view queueTimer = "incomingfiles";
constexpr size_t mostFailuresNamed = 3;
} // namespace

PKIncomingFiles::PKIncomingFiles(PKRootWidget& root)
    : PKActionTarget("incomingfiles")
    , _root(root)
{
    setImportListener([this, alive = _life.watch()](const PKImportReport& report) {
        PKApp::current()->callLater([this, alive, report] {
            if (alive)
                takeReport(report);
        });
    });
}

PKIncomingFiles::~PKIncomingFiles()
{
    setImportListener(nullptr);
}

const PKActionMap& PKIncomingFiles::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", queueTimer, actionHandler<&PKIncomingFiles::lookAtQueue> },
    };
    static const PKActionMap map { &PKActionTarget::actionMap(), entries };
    return map;
}

void PKIncomingFiles::await(const std::vector<std::string>& paths)
{
    _awaited.insert(paths.begin(), paths.end());
    ++_dropCount;
    _movesBefore = _root.userMoves();
    _hadDocument = _root.document();
    watchQueue();
}

void PKIncomingFiles::fail(std::string_view path, std::string_view reason, std::string_view keptAs)
{
    PKApp& app = *PKApp::current();
    std::string text(reason);
    if (!keptAs.empty())
        text += formatString(" It is kept as %s", keptAs);
    app.log("%s: not imported. %s", path, text);
    // A line that the user has closed does not come back.
    if (std::exchange(_isRunOver, false) || !_root.descendantNamed(_failureLine.name())) {
        _failures.clear();
        _failureLine.setName(PKProgressHint().name());
    }
    text = formatString("%s: %s", path, text);
    replaceAll(text, path, app.fileName(path)); // the line is narrow
    _failures.push_back({ std::string(path), std::string(keptAs), text });
    showFailures();
    watchQueue();
}

void PKIncomingFiles::showFailures()
{
    std::vector<std::string> texts;
    for (const Failure& failure : _failures)
        texts.push_back(failure.text);
    _failureLine.error = shortList(texts, mostFailuresNamed, "\n\n");
    _failureLine.removalDelay = texts.empty() ? 0 : missingFloat;
    _root.onUpdate(Notice::progress, &_failureLine);
}

// The file is on its way again: the user has dropped it once more, or has plugged in its device.
void PKIncomingFiles::forgetFailureOf(std::string_view path)
{
    if (std::erase_if(_failures,
            [path](const Failure& failure) { return failure.path == path || failure.keptAs == path; }))
        showFailures();
}

void PKIncomingFiles::takeReport(const PKImportReport& report)
{
    using enum PKImportReport::Result;
    if (report.result == Copied || report.result == NotCopied) {
        const bool isAwaited = !_awaited.extract(report.source).empty();
        if (report.result == Copied) {
            _copies[report.importName] = { report.source, isAwaited };
            forgetFailureOf(report.source);
        } else {
            fail(report.source, asSentence(report.reason));
        }
    } else {
        takeLastReport(report);
    }
    if (_awaited.empty()
        && std::ranges::none_of(_copies, [](const auto& copy) { return copy.second.isAwaited; }))
        showNewestWorkout();
}

void PKIncomingFiles::takeLastReport(const PKImportReport& report)
{
    using enum PKImportReport::Result;
    PKApp& app = *PKApp::current();
    const auto known = _copies.extract(report.importName);
    const Copy copy = known ? known.mapped() : Copy { report.importName, false }; // or an earlier run left it
    switch (report.result) {
    case Copied:
    case NotCopied:
        return; // first reports, which takeReport keeps
    case Waiting: // its thread tells the user of all of them together
        return app.log(
            "%s: not imported yet. %s It waits as %s", copy.source, asSentence(report.reason), report.path);
    case Failed:
        return fail(
            copy.source, asSentence(report.cause.empty() ? report.reason : report.cause), report.path);
    case Duplicate:
        if (!report.cause.empty())
            fail(copy.source, asSentence(report.cause), report.path);
        app.log("%s: already in the library. The file is kept as %s", copy.source, report.path);
        break;
    case Imported:
        app.log("%s: imported as %s", copy.source, report.path);
        break;
    }
    std::string athlete;
    PKDateTime start;
    if (!copy.isAwaited || !parseWorkoutFileName(report.importName, athlete, start))
        return;
    // What is new ranks before duplicates: a user who drops a device's whole folder wants to see that.
    const std::pair rank(report.result == Imported || report.hasNewWords, start);
    if (_newestWorkout.empty() || rank > _newestRank) {
        _newestRank = rank;
        _newestWorkout = report.result == Imported ? report.path : report.original;
    }
}

void PKIncomingFiles::showNewestWorkout()
{
    const std::string workout = std::exchange(_newestWorkout, {});
    // A dialog may be about what was shown when the files came. The box on a damaged workout's return is not:
    // nothing was shown then, though the pane may have fallen back to the athlete since.
    const bool isInUse = PKApp::current()->isDialogOpen() && _hadDocument;
    // Going to another workout would cut off what the user is typing.
    const bool isTypedIn = _root.mainView() && isBeingEdited(*_root.mainView()->parent());
    // The ride of a plan that is shown is there already, on the tab that the user has chosen.
    const bool isShown
        = _root.document() && PKApp::current()->comparePaths(_root.document()->path(), workout) == 0;
    if (!workout.empty() && !isShown && !isInUse && !isTypedIn && _root.userMoves() == _movesBefore)
        _root.exploreToWorkout(workout);
}

void PKIncomingFiles::watchQueue()
{
    constexpr float interval = 0.2f;
    PKApp::current()->startTimer(queueTimer, *this, interval, false);
}

void PKIncomingFiles::lookAtQueue(std::string_view)
{
    PKApp& app = *PKApp::current();
    if (_stoppedJob && _stoppedJob->ownerGone) {
        _stoppedJob.reset();
        tellOfRest();
    }
    if (_stoppedJob || app.hasQueuedThreads())
        return watchQueue();
    // Ends the run after the reports that are still on their way here.
    app.callLater([this, alive = _life.watch(), drops = _dropCount] {
        if (!alive)
            return;
        if (PKApp::current()->hasQueuedThreads() || _dropCount != drops)
            watchQueue();
        else
            endRun();
    });
}

// Names the files without a report: a job that was stopped, or that the system did not let begin, reports
// nothing.
void PKIncomingFiles::endRun()
{
    for (const std::string& path : std::exchange(_awaited, {}))
        fail(path, "The import stopped before it reached this file.");
    for (auto& [name, copy] : _copies)
        copy.isAwaited = false; // they wait in the Import folder for the next run
    _isRunOver = true;
    showNewestWorkout();
}

void PKIncomingFiles::tellOfRestAfter(std::shared_ptr<PKThreadControl> stoppedJob)
{
    _stoppedJob = std::move(stoppedJob);
    watchQueue();
}

// Without a word the rest would come in with another import, perhaps after a wrong choice of athlete.
void PKIncomingFiles::tellOfRest()
{
    const PKApp& app = *PKApp::current();
    const std::string folder = app.homeDocument()->importFolder();
    const auto files = app.listFolder(folder, {}, 0, ListKinds::Files);
    const auto left
        = std::ranges::count_if(files, [](const PKFileAttributes& file) { return !isSideFile(file.path); });
    if (left == 0)
        return;
    PKProgressHint hint;
    hint.title = "Importing Files";
    hint.message
        = formatString("The import was stopped. What waits in %s (%s) comes in with the next import or "
                       "at the next start, unless you delete it.",
            folder, countOf(unsigned(left), "file"));
    hint.recurringTask = importTask;
    _root.onUpdate(Notice::progress, &hint);
}
