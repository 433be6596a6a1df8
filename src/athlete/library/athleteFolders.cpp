/*
 * Matches athletes' files on the disk to the folders that hold them, by the rule that a folder X
 * holds X with the athlete extension. One pass over the library opens athletes who have only a
 * backup left, another moves a lone file under a former name to that of its folder. The rename
 * that a caller asks for and the one that follows a folder share a helper, which takes the backups
 * along. Nothing is remembered between calls: each reads the folders anew.
 */
#include "athlete/library/athleteFolders.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/folderNames.h"
#include "core/app/PKApp.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/sideCopies.h"

#include <algorithm>

namespace {

std::string athleteFileIn(std::string_view folder, std::string_view name)
{
    return PKApp::current()->joinPath(folder, formatString("%s.%s", name, athleteExtension));
}

// The athlete's file is renamed before its backups: backups without a file would be restored into its place.
bool renameAthleteFile(
    const std::string& folder, const std::string& name, const std::string& newName, std::string& error)
{
    auto& app = *PKApp::current();
    const std::string file = athleteFileIn(folder, name), newFile = athleteFileIn(folder, newName);
    // Stops before any backup is touched, so that a file that cannot move keeps its backups under
    // the same name.
    if (!app.moveFile(file, newFile, error))
        return false;
    // A backup that stays behind is only logged, and the result is still true: the file itself has
    // moved. The error text may then be filled all the same.
    for (int generation = 1; generation <= backupGenerations; ++generation)
        if (const std::string backup = backupPath(file, generation);
            app.fileExists(backup) && !app.moveFile(backup, backupPath(newFile, generation), error))
            app.log("Unable to rename %s. %s", backup, error);
    return true;
}

// The name of the one athlete's file that a folder holds under another name than its own, or nothing.
std::string nameBeforeRenaming(const std::string& library, const std::string& folderName)
{
    const auto& app = *PKApp::current();
    const std::string folder = app.joinPath(library, folderName), own = athleteFileIn(folder, folderName);
    const auto files = app.listFolder(folder, athleteExtension, 0, ListKinds::Files);
    // The disk answers to a name in any letter case, but the list of athletes wants that of the folder.
    const bool isOnlyInOtherCase = files.size() == 1 && files.front().path != app.fileName(own)
        && compareNoCase(files.front().path, app.fileName(own)) == 0;
    // A file in the wrong case has to skip the test for a missing file: where the disk ignores
    // case, "ann_smith" in the folder "Ann_Smith" answers to both names. Otherwise a file or a
    // backup under the folder's own name means that there is nothing to rename.
    if (isReservedFolderName(folderName) || (!isOnlyInOtherCase && (!app.isMissing(own) || hasBackup(own))))
        return {};
    // With two files it would be open which one is the athlete's, so neither is taken.
    return files.size() == 1 && holdsWorkouts(folder) ? app.removeExtension(files.front().path)
                                                      : std::string();
}

} // namespace

std::string athleteFilePath(std::string_view library, std::string_view folderName)
{
    return athleteFileIn(PKApp::current()->joinPath(library, folderName), folderName);
}

bool holdsWorkouts(std::string_view folder)
{
    // Workouts are recognized by a folder of exactly four digits: "2024" counts, "24" and "2024b"
    // do not.
    const auto isYear = [](const PKFileAttributes& entry) {
        return entry.path.size() == 4 && entry.path.find_first_not_of("0123456789") == std::string::npos;
    };
    return std::ranges::any_of(PKApp::current()->listFolder(folder, {}, 0, ListKinds::Folders), isYear);
}

std::string folderWithoutAthlete(const std::string& library, std::string_view name)
{
    const auto& app = *PKApp::current();
    const auto isOfAthlete = [&](const PKFileAttributes& file) { // under any name, and with any number
        // Searches the whole name instead of comparing its end, so that something after the
        // extension does not hide a file.
        return app.lower(file.path).find('.' + std::string(athleteExtension)) != std::string::npos;
    };
    for (const auto& folder : app.listFolder(library, {}, 0, ListKinds::Folders)) {
        const std::string path = app.joinPath(library, folder.path);
        // The name is compared first, so that only a folder that matches has its contents listed.
        if (compareNoCase(folder.path, name) == 0 && !isReservedFolderName(name) && holdsWorkouts(path)
            && app.isMissing(athleteFileIn(path, folder.path))
            && std::ranges::none_of(app.listFolder(path, {}, 0, ListKinds::Files), isOfAthlete))
            return folder.path;
    }
    return {};
}

void restoreLostAthletes(const std::string& library, const PKThread* thread)
{
    const auto& app = *PKApp::current();
    for (const auto& folder : app.listFolder(library, {}, 0, ListKinds::Folders, thread)) {
        const std::string path = athleteFilePath(library, folder.path);
        // Opening is all that is needed here; the document is released again at once.
        if (app.isMissing(path) && hasBackup(path))
            const OpenedDocument<PKAthleteDocument> restored(path);
    }
}

void renameFilesAfterFolders(const std::string& library, const PKThread* thread)
{
    auto& app = *PKApp::current();
    const auto folders = app.listFolder(library, {}, 0, ListKinds::Folders, thread);
    for (const auto& folder : folders) {
        const std::string name = nameBeforeRenaming(library, folder.path);
        // An athlete who is open under her old name is left alone: her changes wait for the folder to come
        // back.
        if (name.empty() || std::ranges::count(folders, name, &PKFileAttributes::path)
            || app.findOpenDocument(athleteFilePath(library, name)))
            continue;
        std::string error;
        if (renameAthleteFile(app.joinPath(library, folder.path), name, folder.path, error))
            app.log("The athlete in %s was %s before.", folder.path, name);
        else
            app.log("Unable to list the athlete in %s. %s", folder.path, error);
    }
}

bool renameAthleteFolder(
    const std::string& library, const std::string& name, const std::string& newName, std::string& error)
{
    const auto& app = *PKApp::current();
    // The folder moves first, so its file is looked for below the new name. When the folder cannot
    // move, the file is not touched.
    const std::string newFolder = app.joinPath(library, newName);
    return app.moveFile(app.joinPath(library, name), newFolder, error)
        && renameAthleteFile(newFolder, name, newName, error);
}
