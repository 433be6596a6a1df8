/*
 * Works through the Import folder in batches, each of one athlete, until no untried file is left
 * or the thread has to quit. importNextBatch() chooses the athlete by the newest file name and
 * opens the document, and importBatch() imports the files in the order that ImportOrder gives.
 * Whatever becomes of a file, finishFile() enters it in _tried and in the counts. remainingFiles()
 * leaves out what was tried, which lets the loop in run() end although some files stay in the
 * folder. From the counts run() makes its closing message.
 */
#include "import/intake/PKImportFilesThread.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/documents/OpenedDocument.h"
#include "core/text/countOf.h"
#include "core/text/nameOrder.h"
#include "core/text/text.h"
#include "import/intake/ImportOrder.h"
#include "import/intake/QueuedJob.h"
#include "import/intake/sideFiles.h"
#include "workout/workoutFileNames.h"

#include <algorithm>

using Result = PKImportReport::Result;

PKImportFilesThread::PKImportFilesThread()
    : PKThread(importTask)
{
}

void PKImportFilesThread::run()
{
    if (shouldQuit())
        return;
    auto& app = *PKApp::current();
    app.log("[IMPORTFILES] Starting import");
    _progress.minimum = 0;
    _progress.maximum = 0;
    _progress.recurringTask = importTask;
    const QueuedJob job(*this, importTask, _progress);

    _importFolder = app.homeDocument() ? app.homeDocument()->importFolder() : std::string();
    deleteLeftSideFiles(_importFolder);
    if (const auto fileCount = unsigned(remainingFiles().size())) {
        app.log("[IMPORTFILES] Found %u files to import", fileCount);
        _progress.title = "Importing Files";
        _progress.message = "Starting...";
        _progress.value = 0;
        _progress.maximum = fileCount;
        // Each round either finishes at least one file or was stopped by a request to quit, so
        // this cannot go round for ever.
        while (!shouldQuit() && importNextBatch()) { }

        const auto tell = [&](std::string_view format, unsigned count, std::string_view noun) {
            const std::string text = formatString(format, countOf(count, noun));
            _progress.message += (_progress.message.empty() ? "" : "\n") + text + '.';
            app.log("[IMPORTFILES] %s", text);
        };
        // Until now this held the number and name of the last file, and tell() would have added
        // its lines below them.
        _progress.message.clear();
        tell("Imported %s", _counts[Result::Imported], "workout");
        float readingTime = 5;
        if (_hasOlderWorkout && _counts[Result::Imported] > 1) {
            _progress.message += " Older ones are in \"All Workouts\".";
            readingTime = 15; // at first she looks at the workout that opens
        }
        if (_updated)
            tell("Added new words to %s", _updated, "workout");
        if (_counts[Result::Duplicate])
            tell("Skipped %s", _counts[Result::Duplicate], "duplicate");
        if (_counts[Result::Failed]) // a line of their own names them on the screen
            app.log("[IMPORTFILES] Failed to import %s", countOf(_counts[Result::Failed], "file"));
        if (!shouldQuit() && !_tried.empty())
            _progress.removalDelay = readingTime;
    }
    // Has to follow the block above, as it replaces the removal delay set there.
    if (!shouldQuit() && _counts[Result::Waiting])
        tellOfWaitingFiles();
    app.log(shouldQuit() ? "[IMPORTFILES] Quit import in %f seconds."
                         : "[IMPORTFILES] Finished import in %f seconds.",
        job.seconds());
}

// Tells it once for all of them, and the next run takes the line away or repeats it.
void PKImportFilesThread::tellOfWaitingFiles()
{
    _progress.removalDelay = missingFloat;
    _progress.error = formatString("%s could not be saved yet. %s What waits in %s is tried again at each "
                                   "start and with each import.",
        countOf(_counts[Result::Waiting], "recording"), asSentence(_reasonForWaiting), _importFolder);
}

// Reads the folder anew at each call, so files that arrive during a run are found too. Those in
// _tried are left out, as a waiting one would otherwise be offered again and again.
std::vector<std::string> PKImportFilesThread::remainingFiles() const
{
    std::vector<std::string> names;
    for (auto& file : PKApp::current()->listFolder(_importFolder, {}, 0, ListKinds::Files))
        if (!isSideFile(file.path) && !_tried.contains(file.path))
            names.push_back(std::move(file.path));
    // importNextBatch() takes the first name for the newest, and ImportOrder is handed the names
    // in this order.
    std::ranges::stable_sort(names, compareDatedFileNames);
    return names;
}

// The path of an athlete's document, also where her folder is newer than the last scan. Empty when there is
// none.
static std::string findAthlete(std::string_view uniqueName, PKThread* thread)
{
    auto& home = *PKApp::current()->homeDocument();
    const std::string path = home.athletePathFromUniqueName(uniqueName);
    // The scan runs only when the first look finds nothing, and the second look only when the scan
    // answers true.
    return path.empty() && home.updateAthleteList(thread) ? home.athletePathFromUniqueName(uniqueName) : path;
}

// Imports the newest file, and those of the same athlete from the year before it.
bool PKImportFilesThread::importNextBatch()
{
    auto& app = *PKApp::current();
    std::string athletePath, athleteName;
    PKDateTime newest;
    std::vector<std::string> batch;
    for (const std::string& name : remainingFiles()) {
        std::string owner;
        PKDateTime start;
        const bool isNamed = parseWorkoutFileName(name, owner, start);
        // Until one file finds its athlete, each that does not goes to the fail folder and the
        // loop passes to the next. The first that does sets the athlete and the newest day for the
        // whole batch.
        if (batch.empty()) {
            athletePath = isNamed ? findAthlete(owner, this) : std::string();
            if (athletePath.empty()) {
                if (shouldQuit()) // the search may not have come to her folder
                    return false;
                const std::string reason = formatString("Unable to match %s to an existing athlete.", name);
                app.log("IMPORT:     %s", reason);
                const std::string path = moveToFailFolder(app.joinPath(_importFolder, name), reason);
                finishFile({ Result::Failed, {}, name, reason, path });
                continue;
            }
            athleteName = owner;
            newest = start;
        }
        constexpr uint32_t longestSpan = 365;
        // With the newest on day 1000, day 635 still belongs to the batch, as 635 + 365 = 1000,
        // while day 634 is left for a later one. The span is added to the older day, as it is
        // unsigned and a difference below zero would wrap round. Files of other athletes are
        // passed over and lead a batch of their own later.
        if (isNamed && owner == athleteName
            && start.date.dayNumber() + longestSpan >= newest.date.dayNumber())
            batch.push_back(name);
    }
    // The loop has then seen every name and matched none, so another round would bring nothing.
    if (batch.empty())
        return false;

    const OpenedDocument<PKAthleteDocument> athlete(athletePath);
    if (athlete) {
        importBatch(*athlete, batch);
        return true;
    }
    // The recordings of an athlete whose own file does not open wait in the Import folder until it does.
    for (const std::string& name : batch) {
        app.log("IMPORT:        FAILED TO IMPORT: %s (%s)", name, athlete.error());
        finishFile({ Result::Waiting, {}, name, athlete.error(), app.joinPath(_importFolder, name) });
    }
    // True although nothing was imported: these names are in _tried now, and the next call goes on
    // to other files.
    return true;
}

void PKImportFilesThread::importBatch(PKAthleteDocument& athlete, const std::vector<std::string>& names)
{
    auto& app = *PKApp::current();
    const HeldUpdates held(athlete);
    // A workout that no scan has listed yet would come in a second time.
    athlete.updateWorkoutCache(this, _progress, PKAthleteDocument::FilesToRead::New);
    // Each takeNext() asks the athlete again whether the day has an open plan. So a file is
    // imported before the next one is taken, as its import may change the answer.
    ImportOrder waiting(athlete, _importFolder, names);
    while (!waiting.isEmpty() && !shouldQuit()) {
        const std::string name = waiting.takeNext();
        // A file that arrived after run() had counted is imported as well. With a maximum of 5, a
        // sixth leaves the value at 5.
        _progress.value = std::min(_progress.maximum, _progress.value + 1);
        _progress.message
            = formatString("(%u / %u)\n%s", unsigned(_progress.value), unsigned(_progress.maximum), name);
        app.postProgressHint(_progress);
        const auto report = importWorkoutFile(athlete, name);
        // The file does not go through finishFile(), so it is not counted and stays for the next
        // run.
        if (!report)
            break;
        if (report->result != Result::Imported)
            app.log("IMPORT:        FAILED TO IMPORT: %s (%s)", name,
                report->reason.empty() ? "Unspecified error." : report->reason);
        finishFile(*report);
    }
    // Both numbers are those of the whole run so far, not of this batch alone.
    app.log("IMPORT:     Imported %u of %u files for %s", _counts[Result::Imported], unsigned(_tried.size()),
        athlete.athleteName());
}

// The list of workouts shows the last 30 days until the user chooses others.
static bool isOlderThanFirstList(std::string_view importName)
{
    constexpr uint32_t daysShown = 30;
    std::string athlete;
    PKDateTime start;
    // If today is day 1000, day 970 is older than the list and day 971 is not. A name that cannot
    // be read counts as not older.
    return parseWorkoutFileName(importName, athlete, start)
        && start.date.dayNumber() + daysShown <= PKDate::today().dayNumber();
}

void PKImportFilesThread::finishFile(const PKImportReport& report)
{
    _tried.insert(report.importName);
    // A file goes into one of the two, never both: of three duplicates, one with new words, one
    // counts as updated and two as skipped.
    ++(report.hasNewWords ? _updated : _counts[report.result]);
    _hasOlderWorkout |= report.result == Result::Imported && isOlderThanFirstList(report.importName);
    if (report.result == Result::Waiting && _reasonForWaiting.empty())
        _reasonForWaiting = report.reason;
    reportImport(report);
}

// False also when either file cannot be read, so moveToFailFolder() leaves such a target alone and
// takes another number.
static bool haveSameBytes(const std::string& a, const std::string& b)
{
    std::string bytesOfA, bytesOfB, error;
    return PKApp::current()->readFile(a, bytesOfA, error) && PKApp::current()->readFile(b, bytesOfB, error)
        && bytesOfA == bytesOfB;
}

// Where the file cannot be moved, the answer is its old path, so that the report still names the
// place where it lies.
std::string PKImportFilesThread::moveToFailFolder(const std::string& path, std::string_view reason)
{
    auto& app = *PKApp::current();
    const std::string folder = app.joinPath(_importFolder, "fail");
    std::string error;
    app.log("IMPORT: Error importing %s: %s", path, reason);
    if (!app.makeFolder(folder, error)) {
        app.log("IMPORT: Unable to create %s. %s", folder, error);
        return path;
    }
    const std::string stem = app.removeExtension(app.fileName(path));
    // Has no upper limit: it ends at the first number that is free or whose equal file could be
    // deleted, or when a move fails for another reason.
    for (unsigned number = 1;; ++number) {
        const std::string target
            = app.joinPath(folder, numberedFileName(stem, number, app.fileExtension(path)));
        // Another recording of that name stays; an equal one is replaced, as it need not lie there twice.
        if (app.fileExists(target) && (!haveSameBytes(path, target) || !app.deleteFile(target, error)))
            continue;
        if (!app.moveFile(path, target, error)) {
            // The name was taken after the check above, so the next number is tried.
            if (app.fileExists(target))
                continue;
            app.log("IMPORT: Unable to move %s to %s. %s", path, target, error);
            return path;
        }
        if (const std::string side = sideFilePath(path); app.fileExists(side)) {
            // An equal recording that was replaced above may have left its side file under this
            // name, and it would belong to the wrong file. If moving the new one fails, that is
            // only logged, as the recording itself has already moved.
            app.deleteFile(sideFilePath(target), error);
            if (!app.moveFile(side, sideFilePath(target), error))
                app.log("IMPORT: Unable to move %s to %s. %s", side, folder, error);
        }
        return target;
    }
}
