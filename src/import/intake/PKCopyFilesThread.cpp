/*
 * Brings recordings into the Import folder, from given paths or from a mounted device, and then
 * queues the import unless the thread has to quit. For a device, run() first lists its folder,
 * opens the athlete's document and takes out the files that this already names as copied. Each
 * path that is left goes through copyFile(), which copies it, writes a side file next to the copy
 * and reports the outcome. The document's list of copied files is edited only after that, so that
 * a failed copy is not entered.
 */
#include "import/intake/PKCopyFilesThread.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/documents/OpenedDocument.h"
#include "core/objects/PKClassRegistry.h"
#include "import/intake/importReport.h"
#include "import/intake/sideFiles.h"
#include "workout/workoutFileNames.h"

#include <algorithm>
#include <iterator>

namespace {

// Answers null when no device matches. The pointer leads into the vector and holds only until that
// changes.
PKDevice* findDevice(std::vector<PKDevice>& devices, const PKDevice& wanted)
{
    const auto found = std::ranges::find_if(
        devices, [&](const PKDevice& device) { return device.compareObjects(wanted); });
    return found == devices.end() ? nullptr : &*found;
}

} // namespace

bool copyToImportFolder(std::string_view source, std::string_view athleteName, const PKDateTime& start,
    std::string& destination, std::string& error)
{
    constexpr unsigned mostNames = 30;
    auto& app = *PKApp::current();
    auto* home = app.homeBase();
    const std::string folder = home ? home->importFolder() : std::string();
    if (folder.empty()) {
        if (!home || app.makeFolder(home->folderPath(), error)) // otherwise the error says why
            error = "There is no Import folder.";
        return false;
    }
    const std::string stem = workoutFileStem(athleteName, start);
    for (unsigned number = 1; number <= mostNames; ++number) {
        // Set before each try, so after a failed copy it names the last file tried, and copyFile()
        // puts it into its message. Without a folder it stays as the caller passed it.
        destination = app.joinPath(folder, numberedFileName(stem, number, app.fileExtension(source)));
        if (app.copyFile(source, destination, error))
            return true;
        // Where nothing lies at the destination, the name was not taken but the copying itself
        // failed. Another number would not help, and the error of that copy goes to the caller.
        // Where a file lies there, the next number is tried, up to 30.
        if (!app.fileExists(destination))
            return false;
    }
    error = formatString("Unable to generate a unique filename for %s.", source);
    return false;
}

// _device keeps its default value here, and by that isForDevice() tells this kind of job from the
// other.
PKCopyFilesThread::PKCopyFilesThread(std::string_view athleteName, std::set<std::string> paths)
    : PKThread("CopyFiles")
    , _athleteName(athleteName)
    , _paths(std::move(paths))
{
}

// _paths is still empty here; listDevice() fills it once the thread runs.
PKCopyFilesThread::PKCopyFilesThread(
    std::string_view athleteName, const PKDevice& device, std::string_view folder, std::string_view extension)
    : PKThread("CopyFiles")
    , _athleteName(athleteName)
    , _device(device)
    , _folder(folder)
    , _extension(extension)
{
}

std::string PKCopyFilesThread::deviceText() const
{
    return formatString("%s/%s/%s", _device.manufacturer, _device.model, _device.serialNumber);
}

bool PKCopyFilesThread::listDevice()
{
    auto& app = *PKApp::current();
    // Another device may have taken its place since, and its rides are somebody else's.
    const auto devices = app.mountedDevices();
    if (std::ranges::none_of(devices, [&](const auto& it) { return it.second.compareObjects(_device); })) {
        app.log("[COPYFILES] %s is gone.", deviceText());
        return false;
    }
    for (const PKFileAttributes& file : app.listFolder(_folder, _extension, 0, ListKinds::Files, this))
        _paths.insert(app.joinPath(_folder, file.path));
    if (_paths.empty())
        app.log("[COPYFILES] There are no files in %s", _folder);
    // After a request to quit the list may be incomplete, so it is not used even if it has files.
    return !_paths.empty() && !shouldQuit();
}

std::set<std::string> PKCopyFilesThread::removeKnownFiles(const PKAthleteDocument& athlete)
{
    std::set<std::string> known;
    // A copy, as findDevice() wants a vector that can be changed and the athlete is const here.
    auto devices = athlete.fields().devices;
    if (const PKDevice* device = findDevice(devices, _device)) {
        // Files are known by name, as the device may have been mounted elsewhere, or on Windows.
        const auto nameOf = [](const std::string& path) { return path.substr(path.find_last_of("/\\") + 1); };
        // Example: a stored D:\Rides\a.fit and a present /media/gps/a.fit both give a.fit, so the
        // file counts as known. The answer holds the present path, and run() stores that one. A
        // path without a separator is its own name, as npos + 1 is 0.
        std::set<std::string> names;
        std::ranges::transform(device->copiedFiles, std::inserter(names, names.end()), nameOf);
        std::ranges::copy_if(_paths, std::inserter(known, known.end()),
            [&](const std::string& path) { return names.contains(nameOf(path)); });
        std::erase_if(_paths, [&](const std::string& path) { return known.contains(path); });
    }
    return known;
}

void PKCopyFilesThread::run()
{
    if (shouldQuit() || (isForDevice() && !listDevice()))
        return;
    auto& app = *PKApp::current();
    _progress.title = "Copying Files";
    _progress.message = "Starting...";
    _progress.minimum = 0;
    _progress.value = 0;
    _progress.recurringTask = importTask;
    _progress.reportingThread = control();

    std::set<std::string> knownFiles;
    const std::string athletePath = isForDevice() && app.homeDocument()
        ? app.homeDocument()->athletePathFromUniqueName(_athleteName)
        : "";
    const auto athlete = isForDevice() ? OpenedDocument<PKAthleteDocument>(athletePath)
                                       : OpenedDocument<PKAthleteDocument>();
    if (athlete) {
        // A save joins what another computer has copied: rides that she has deleted there would come back.
        if (std::string error; !athlete->saveDocumentNow(error))
            app.log("Error saving %s: %s", athletePath, error);
        knownFiles = removeKnownFiles(*athlete);
    } else if (isForDevice()) {
        // The job goes on without the document: no file is taken out as known, and none is
        // remembered afterwards.
        app.log("Unable to open athlete %s (%s)", _athleteName, athletePath);
    }

    // Counted after the known files are gone, so the progress covers new ones only. copyFile()
    // divides by this number, but with no files the loop below never calls it.
    const auto fileCount = unsigned(_paths.size());
    _progress.maximum = fileCount;
    if (!isForDevice()) {
        app.log("[COPYFILES] Preparing to copy %u files.", fileCount);
    } else if (_paths.empty()) {
        app.log("[COPYFILES] No new files from %s.", deviceText());
    } else {
        _progress.title = formatString(
            "Copying Files from %s", _device.model.empty() ? _device.manufacturer : _device.model);
        app.log("[COPYFILES] Preparing to copy %u new files from %s.", fileCount, deviceText());
    }

    unsigned copied = 0;
    for (const std::string& path : _paths) {
        if (shouldQuit())
            break;
        if (copyFile(path)) {
            ++copied;
            // A path that failed, or that a request to quit left over, is not entered and so
            // counts as new the next time.
            knownFiles.insert(path);
        }
    }
    // Without files no progress has been posted, so there is none to finish.
    if (fileCount) {
        _progress.message = "Finished.";
        _progress.removalDelay = 0;
        _progress.reportingThread = nullptr;
        app.postProgressHint(_progress);
    }

    if (athlete) {
        // What is gone from the device is forgotten: should it come back, it is copied again. But of a device
        // that is gone itself nobody knows what is on it.
        const bool isDeviceThere = app.fileExists(_folder);
        bool isHers = false;
        athlete->editFields([&](PKAthleteFields& fields) {
            // Looked up again in the fields being edited, as removeKnownFiles() searched a copy.
            // If the athlete no longer has the device, nothing is remembered.
            PKDevice* device = findDevice(fields.devices, _device);
            isHers = device;
            if (!device)
                return;
            if (isDeviceThere)
                device->copiedFiles.clear();
            // Example: a and b were stored, the device holds b and c, and c has just been copied.
            // knownFiles is then b and c, and a is dropped. Had the device been unplugged, a would
            // have stayed beside them.
            device->copiedFiles.merge(knownFiles);
        });
        if (isHers)
            app.log(
                "[COPYFILES] Finished copying %u of %u new files from %s.", copied, fileCount, deviceText());
        athlete->startUpdateDocument();
    } else {
        app.log("[COPYFILES]  Copied %u of %u files to the Import folder for %s", copied, fileCount,
            _athleteName);
    }
    // Comes also when no file was copied, so that recordings left in the Import folder by earlier
    // runs get another try.
    if (!shouldQuit())
        app.queueThread(createByName<PKThread>("PAImportFilesThread"));
}

// The start has to be read first, as the name of the copy is made from it. Every way out sends one
// report, either through refuse() or at the end.
bool PKCopyFilesThread::copyFile(const std::string& source)
{
    auto& app = *PKApp::current();
    PKImportReport report { .result = PKImportReport::Result::NotCopied, .source = source };
    const auto refuse = [&] {
        // With the source gone, whatever the reader or the copying complained of is only a
        // consequence, so this reason replaces it.
        if (!app.fileExists(source)) // the device may have been unplugged
            report.reason = "There is no such file.";
        report.path.clear();
        reportImport(report);
        return false;
    };
    PKDateTime start;
    if (!app.workoutDateTimeFromFile(source, start)) {
        app.log("[COPYFILES] Unable to read date/time from file %s", source);
        report.reason = reasonOfReader(source);
        if (report.reason.empty())
            report.reason = formatString("Unable to get workout date/time for %s.", source);
        return refuse();
    }
    ++_progress.value;
    _progress.message = formatString("%u%%", unsigned(_progress.value / _progress.maximum * 100));
    app.postProgressHint(_progress);

    const bool isCopied = copyToImportFolder(source, _athleteName, start, report.path, report.reason);
    // The side file is written only when the copy is there. If writing it fails, the copy is
    // deleted again below and the recording counts as not copied.
    if (!isCopied || !writeSideFile(report.path, start, firstStartOf(source), report.reason)) {
        app.log("[COPYFILES] Error copying %s to the Import folder. %s", source, report.reason);
        // Has to be put together before refuse(), which clears the path.
        if (!report.path.empty()) // else the reason is that there is no folder
            report.reason = formatString(
                "It could not be copied to %s. %s", app.parentFolder(report.path), report.reason);
        std::string ignored;
        if (isCopied) // without its first start it would not find its plan
            app.deleteFile(report.path, ignored);
        return refuse();
    }
    report.result = PKImportReport::Result::Copied;
    report.importName = app.fileName(report.path);
    reportImport(report);
    return true;
}
