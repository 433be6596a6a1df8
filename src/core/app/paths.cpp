/*
 * Compares paths and moves files of the data store to a trash. comparePaths gives an order that
 * ignores case and goes by folder, then by name, then by extension; isSameExistingPath builds on
 * it and also sees through links. trashFile takes only files that lie inside the data store and
 * are not open, and finds a free name for each in the trash.
 */
#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/text/text.h"

#include <filesystem>

int PKApp::comparePaths(std::string_view a, std::string_view b) const
{
    if (a == b)
        return 0;
    const std::string fullA = fullPath(a);
    const std::string fullB = fullPath(b);
    if (::compareNoCase(fullA, fullB) == 0)
        return 0;

    const std::string folderA = parentFolder(fullA);
    const std::string folderB = parentFolder(fullB);
    if (folderA != folderB) {
        const std::vector<std::string> componentsA = pathComponents(folderA);
        const std::vector<std::string> componentsB = pathComponents(folderB);
        // The folders are compared part by part, and the shorter one comes first when all shared
        // parts agree: a file in "/a" stands before one in "/a/b". Folders that differ only in
        // case fall through to the file names.
        for (size_t i = 0; i < std::min(componentsA.size(), componentsB.size()); ++i)
            if (const int difference = ::compareNoCase(componentsA[i], componentsB[i]))
                return difference;
        if (componentsA.size() != componentsB.size())
            return componentsA.size() < componentsB.size() ? -1 : 1;
    }
    // The extension is left off so that it cannot disturb the order of names: "ride" is compared
    // with "ride 2", not "ride.fit" with "ride 2.fit".
    if (const int difference
        = ::compareNoCase(removeExtension(fileName(fullA)), removeExtension(fileName(fullB))))
        return difference;
    return ::compareNoCase(fileExtension(fullA), fileExtension(fullB));
}

bool PKApp::isSameExistingPath(std::string_view a, std::string_view b) const
{
    std::error_code ignored; // a link may lead to the same file
    // Equal paths count only if the file is there. For a path that does not exist, equivalent sets
    // the error code and returns false.
    return (comparePaths(a, b) == 0 && fileExists(a)) || std::filesystem::equivalent(a, b, ignored);
}

bool PKApp::fileExists(std::string_view path) const
{
    PKFileAttributes attributes;
    return fileAttributes(path, attributes);
}

bool PKApp::trashFile(std::string_view path, std::string& error) const
{
    const std::string dataStore = homeBase() ? homeBase()->folderPath() : std::string();
    if (!isPathInFolder(path, dataStore)) {
        error = formatString("Only files of the data store go to its trash, not %s", path);
        return false;
    }
    if (findOpenDocument(path)) {
        error = formatString("Cannot trash a file while it is open %s", path);
        return false;
    }

    // Each athlete has a trash of her own for her workouts.
    std::string trashParent = dataStore;
    const std::vector<std::string> components = pathComponents(relativePath(path, dataStore));
    const std::string extension = fileExtension(path);
    // "Athlete/Rides/a" goes to "Athlete/Trash" if it is a workout. A workout directly in the data
    // store has only one component and goes to the common trash, as do all other files.
    if (components.size() > 1 && ::compareNoCase(extension, workoutExtension) == 0)
        trashParent = joinPath(dataStore, components.front());
    const std::string trash = joinPath(trashParent, "Trash");
    if (!makeFolder(trash, error)) {
        error = formatString("Unable to create %s. %s", trash, error);
        return false;
    }

    const std::string name = removeExtension(fileName(path));
    const std::string ending = extension.empty() ? "" : "." + extension;
    // Tries "ride.fit", "ride-1.fit", "ride-2.fit" and so on, relying on moveFile to fail where
    // the target exists. A failure with a number and no file at the target has another cause, and
    // ends the loop.
    for (unsigned number = 0;; ++number) {
        const std::string suffix = number ? "-" + std::to_string(number) : "";
        const std::string target = joinPath(trash, name + suffix + ending);
        // Kept apart from error, so that a name already taken leaves no message behind when a
        // later one succeeds.
        std::string reason;
        if (moveFile(path, target, reason))
            return true;
        // A trash behind a link takes a folder only under a new name.
        if (number > 0 && !fileExists(target)) {
            error = reason;
            return false;
        }
    }
}
