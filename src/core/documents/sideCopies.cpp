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
    for (int number = 2; PKApp::current()->fileExists(path); ++number)
        path = start + '-' + std::to_string(number) + end;
    return path;
}

std::string damagedFilePath(const std::string& file)
{
    return freeFilePath(file + ".damaged", {});
}
