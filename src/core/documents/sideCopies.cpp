#include "core/documents/sideCopies.h"

#include "core/app/PKApp.h"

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
