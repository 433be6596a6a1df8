/*
 * Finds names for the copies beside a document and asks the disk, through the current PKApp, which
 * of them exist. A damaged file is renamed to a free name, then logged and shown to the user.
 */
#include "core/documents/sideCopies.h"

#include "core/app/PKApp.h"

#include <algorithm>

std::string backupPath(const std::string& file, int generation)
{
    return file + '.' + std::to_string(generation);
}

bool hasBackup(const std::string& file)
{
    for (int generation = 1; generation <= backupGenerations; ++generation)
        if (PKApp::current()->fileExists(backupPath(file, generation)))
            return true;
    return false;
}

bool holdsLibrary(std::string_view folder)
{
    const auto& app = *PKApp::current();
    const std::string home = app.joinPath(folder, homeFileName);
    if (!app.isMissing(home) || hasBackup(home))
        return true;
    return std::ranges::any_of(app.listFolder(folder, athleteExtension, 1, ListKinds::Files),
        [&](const PKFileAttributes& file) { return !app.parentFolder(file.path).empty(); });
}

std::string freeFilePath(const std::string& start, const std::string& end)
{
    std::string path = start + end;
    // With "Ride.zeq4" and "Ride-2.zeq4" there, the result is "Ride-3.zeq4". The name is not
    // reserved: until a file is made, the next call gives the same one.
    for (int number = 2; PKApp::current()->fileExists(path); ++number)
        path = start + '-' + std::to_string(number) + end;
    return path;
}

std::string damagedFilePath(const std::string& file)
{
    return freeFilePath(file + ".damaged", {});
}

bool putDamagedFileAside(const std::string& file, std::string_view loss, std::string& error)
{
    auto& app = *PKApp::current();
    const std::string keptAs = damagedFilePath(file);
    if (!app.moveFile(file, keptAs, error)) {
        // The right side is built before the assignment, so the reason in error becomes the end of
        // the new message.
        error = formatString("Unable to put the damaged file %s aside. %s", file, error);
        return false;
    }
    const std::string report
        = formatString("%s was damaged. %s The damaged file is kept as %s.", file, loss, keptAs);
    // Passed as an argument, as a percent sign in a path must not be read as a format.
    app.log("%s", report);
    app.showError(report);
    return true;
}
