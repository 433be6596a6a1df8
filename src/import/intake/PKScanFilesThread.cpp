/*
 * Refreshes the home document's athlete list, then opens the athletes one after another and has
 * each update its workout cache. run() gathers the paths and passes them to scanAthlete(). Both
 * write to the same _progress, which QueuedJob refers to and posts a last time when run() ends.
 */
#include "import/intake/PKScanFilesThread.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/documents/OpenedDocument.h"
#include "import/intake/QueuedJob.h"

PKScanFilesThread::PKScanFilesThread()
    : PKThread("scanfiles")
{
}

void PKScanFilesThread::run()
{
    // Asked before the QueuedJob exists: a thread that is to quit by now shows no entry and sends
    // no "completed".
    if (shouldQuit())
        return;
    auto& app = *PKApp::current();
    app.log("[SCANFILES] Scanning files");
    const QueuedJob job(*this, "scanfiles", _progress);

    auto* home = app.homeDocument();
    std::vector<std::string> paths;
    if (home) {
        home->updateAthleteList(this);
        for (const auto& athlete : home->athletes())
            paths.push_back(app.joinPath(home->folderPath(), athlete->relativePath));
    }
    if (!paths.empty() && !shouldQuit()) {
        _progress.title = "Scanning Files";
        _progress.message = "Starting...";
        _progress.minimum = 0;
        _progress.value = 0;
        _progress.maximum = double(paths.size());
        app.log("[SCANFILES] Scanning Files for %u athletes.", unsigned(paths.size()));
    }
    for (const auto& path : paths) {
        if (shouldQuit())
            break;
        scanAthlete(path);
    }
    app.log(shouldQuit() ? "[SCANFILES] Quit scan in %f seconds" : "[SCANFILES] Finished scan in %f seconds",
        job.seconds());
}

void PKScanFilesThread::scanAthlete(const std::string& path)
{
    auto& app = *PKApp::current();
    const OpenedDocument<PKAthleteDocument> athlete(path);
    if (!athlete) {
        app.log("[SCANFILES] Error opening %s: %s", path, athlete.error());
        return;
    }
    // Counted before the work: of 4 athletes, the first shows 1 while it is scanned. One that does
    // not open adds nothing; QueuedJob sets the value to the maximum at the end.
    ++_progress.value;
    _progress.message = formatString("Scanning %s...", athlete->athleteName());
    app.postProgressHint(_progress);
    const HeldUpdates held(*athlete);
    athlete->updateWorkoutCache(this, _progress);
}
