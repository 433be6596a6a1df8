/*
 * Sorts the paths that the user has dropped by kind and then deals with one kind after the other:
 * chart links, chart archives, single charts and workouts. sortDroppedFiles only judges, and notes
 * a reason for each path that it passes over; openDroppedFiles acts on the result. Workouts are
 * queued by PKDroppedFilesDialog and then followed by _incomingFiles, which is also told of the
 * paths passed over. The window may be gone after any step that asks a question, so the life token
 * is tested before its members are used again.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/chartLinks.h"
#include "core/app/PKCoreHooks.h"
#include "core/app/PKFileAttributes.h"
#include "core/documents/PKChartDocument.h"
#include "core/text/text.h"
#include "mainwindow/import/PKDroppedFilesDialog.h"
#include "mainwindow/import/PKIncomingFiles.h"
#include "mainwindow/root/PKRootWidget.h"
#include "workout/workoutFileNames.h"

#include <algorithm>

namespace {

// Each distinct path ends up in exactly one of these lists.
struct DroppedFiles {
    std::vector<std::string> chartLinks;
    std::vector<std::string> chartArchives;
    std::vector<std::string> charts;
    std::vector<std::string> workouts;
    std::vector<std::pair<std::string, std::string>> passedOver; // and why

    // Workouts do not count here: it decides whether canTakeCharts needs to be asked at all.
    bool haveCharts() const { return !chartLinks.empty() || !chartArchives.empty() || !charts.empty(); }
};

// What to do about a CSV file without a start: it holds no date, but its name may.
std::string adviceForCsv(std::string_view path, const PKAthleteDocument* shown)
{
    constexpr std::string_view whenItComesIn = "It comes in at the next start or with the next import.";
    const PKApp& app = *PKApp::current();
    PKHomeDocument& home = *app.homeDocument();
    std::string owner;
    PKDateTime start;
    // A name that already gives a start and an owner in the library needs no change, so the advice
    // is just to move the file.
    if (parseWorkoutFileName(app.fileName(path), owner, start)
        && !home.athletePathFromUniqueName(owner).empty())
        return formatString("Put it into %s. %s", home.importFolder(), whenItComesIn);

    const auto athletes = home.athletes();
    // The sample name uses the athlete on show, else the first in the library, so that the user
    // can copy it nearly as it stands. The made-up name serves an empty library.
    const std::string athlete = shown ? app.fileName(shown->folderPath())
        : athletes.empty()            ? "Ann_Smith"
                                      : athletes.front()->uniqueName();
    return formatString("Put it into %s under a name that says whose it is and when it began, "
                        "like %s_2018_04_27_10_30.csv. %s",
        home.importFolder(), athlete, whenItComesIn);
}

// What to do about a file that neither a reader nor My Charts can take.
std::string_view adviceForType(std::string_view extension)
{
    // Archives of charts do not get here, as sortDroppedFiles tests isChartArchive first.
    if (equalsIgnoreCase(extension, "gz") || equalsIgnoreCase(extension, "zip"))
        return "It is packed. Unpack it, and drop what comes out.";
    if (equalsIgnoreCase(extension, "gpx"))
        return "ZEQ4 does not read GPX files. The user's guide (F1) has the command that makes TCX files of "
               "them.";
    if (equalsIgnoreCase(extension, athleteExtension))
        return "This is one file of an athlete. The user's guide (F1) tells how a whole athlete comes in.";
    return "ZEQ4 does not know this type of file.";
}

// False for what failed or was deleted, though it lies inside: by dropping it, the user tries again or takes
// it back.
bool isInLibrary(std::string_view path)
{
    const PKApp& app = *PKApp::current();
    // Looks only at the folders between the library and the file. If the library itself lay below
    // a folder named Trash, its files would otherwise all count as deleted.
    const auto folders
        = app.pathComponents(app.relativePath(app.parentFolder(path), app.homeDocument()->folderPath()));
    return app.settingsDocument()->isInDataStore(path)
        && !app.isPathInFolder(path, app.joinPath(app.homeDocument()->importFolder(), "fail"))
        && std::ranges::none_of(
            folders, [](std::string_view folder) { return equalsIgnoreCase(folder, "Trash"); });
}

// The first test that fits decides, so their order matters. The library test stands before the one
// for workouts, or a recording that is in the library already would be imported again. A CSV file
// gets advice only when no workout sniffer is registered for its extension.
DroppedFiles sortDroppedFiles(const std::vector<std::string>& paths, const PKAthleteDocument* shown)
{
    const PKApp& app = *PKApp::current();
    DroppedFiles files;
    // Holds views into paths, which outlives it.
    std::set<std::string_view> seen;
    for (const std::string& path : paths) {
        // A repeat must not reach the workouts: the copy thread gets a set and handles the path
        // once, but PKIncomingFiles awaits each entry. The second one would stay without a report
        // and be shown as a failure when the run ends.
        if (!seen.insert(path).second)
            continue;
        const auto passOver
            = [&](std::string reason) { files.passedOver.emplace_back(path, std::move(reason)); };
        const std::string extension = app.fileExtension(path);
        PKFileAttributes attributes;
        // Tested before the disk is asked, since a link would be turned away there as a file that
        // does not exist.
        if (isChartLink(path))
            files.chartLinks.push_back(path);
        else if (!app.fileAttributes(path, attributes))
            passOver("There is no such file.");
        else if (attributes.isFolder())
            passOver(
                "This is a folder. Open it, select the files in it, and drop those. The user's guide (F1) "
                "tells how a whole athlete comes in.");
        else if (isInLibrary(path))
            passOver("It lies inside the library already.");
        else if (coreHooks().workoutDateSniffers.contains(toLowerCase(extension)))
            files.workouts.push_back(path);
        else if (equalsIgnoreCase(extension, "csv"))
            passOver(adviceForCsv(path, shown));
        else if (extension != chartExtension && !isChartArchive(path))
            passOver(std::string(adviceForType(extension)));
        else
            (extension == chartExtension ? files.charts : files.chartArchives).push_back(path);
    }
    return files;
}

} // namespace

void PKRootWidget::openDroppedFiles(const std::vector<std::string>& paths)
{
    PKApp& app = *PKApp::current();
    // The helpers above use both documents without testing them.
    if (!app.settingsDocument() || !app.homeDocument())
        return;
    DroppedFiles files = sortDroppedFiles(paths, currentAthleteDocument());
    const auto alive = life().watch(); // every import may ask a question
    // A refusal drops the charts alone; workouts and the paths passed over still take their
    // course.
    if (files.haveCharts() && !canTakeCharts()) {
        files.chartLinks.clear();
        files.chartArchives.clear();
        files.charts.clear();
    }
    for (const std::string& link : files.chartLinks)
        app.openChartLink(link);
    for (const std::string& path : files.chartArchives) {
        openChartZip(path, formatString("%s.%s", app.removeExtension(app.fileName(path)), chartExtension));
        if (!alive)
            return;
    }
    for (const std::string& path : files.charts) {
        std::string kind;
        // The import may have asked something, so alive is tested once more before the chart is
        // opened in this window.
        if (importChartFile(path, kind) && alive)
            openChartFile(kind, safeChartName(app.fileName(path)));
        if (!alive)
            return;
    }
    // With no workouts the dialog is not run, so dropping only charts raises no message about
    // missing athletes. An empty answer also means that the files are queued; just "cancel" means
    // that they are not.
    const bool areQueued = !files.workouts.empty() && PKDroppedFilesDialog::run(files.workouts) != "cancel";
    if (!alive)
        return;
    // The copying may have begun by now, but PKIncomingFiles takes its reports through callLater,
    // so the paths are noted before the first report is handled.
    if (areQueued)
        _incomingFiles->await(files.workouts);
    // Reached even when the athlete question was cancelled, so that these files get their reasons
    // all the same. No keptAs is given, because they were not moved.
    for (const auto& [path, reason] : files.passedOver)
        _incomingFiles->fail(path, reason);
}
