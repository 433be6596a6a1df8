/*
 * Tries one relative path in a folder and in the folders that listFolder reports below it, adding
 * hits to the caller's list. The search for older data files passes one list through all its
 * calls, so their order is the order of the result.
 */
#include "platform/files/findFiles.h"

#include "core/text/text.h"
#include "platform/app/PACoreApp.h"
#include "platform/files/existingPath.h"

#include <QStandardPaths>

#include <algorithm>

void findFilesRecursive(
    std::string_view folder, std::string_view relativePath, std::vector<std::string>& paths)
{
    const PKApp& app = *PKApp::current();
    const auto look = [&](const std::string& place) {
        const std::string path = existingPath(app.joinPath(place, relativePath));
        // Paths that differ only in letter case count as one file, and the first one found stays.
        const auto isSame = [&](const std::string& known) { return compareNoCase(known, path) == 0; };
        if (app.fileExists(path) && std::ranges::none_of(paths, isSame))
            paths.push_back(path);
    };
    look(std::string(folder));
    // The largest unsigned number sets no practical limit to the depth. Hidden folders are left
    // out, and one named "trash" is tried itself but not entered.
    for (const PKFileAttributes& below : app.listFolder(folder, {}, unsigned(-1), ListKinds::Folders))
        look(app.joinPath(folder, below.path));
}

std::vector<std::string> findOlderDataFiles()
{
    std::vector<std::string> paths;
    const PKApp& app = *PKApp::current();
    const auto folderOf = [](QStandardPaths::StandardLocation location) {
        return QStandardPaths::writableLocation(location).toStdString();
    };
    std::vector<std::string> bases { folderOf(QStandardPaths::DocumentsLocation) };
    // A copy from Windows has this name, also where the desktop calls its own folder "Dokumente".
    const std::string copied = app.joinPath(folderOf(QStandardPaths::HomeLocation), "Documents");
    // Where both names mean one folder, it would otherwise be searched twice.
    if (app.comparePaths(copied, bases.front()) != 0)
        bases.push_back(copied);
    for (const char* product : { "CobaltMeadows", "Marrowbright" })
        for (const std::string& base : bases)
            findFilesRecursive(app.joinPath(base, product), "data/Marrowbright.dat", paths);
    return paths;
}
