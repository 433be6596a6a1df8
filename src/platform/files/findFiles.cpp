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
        const auto isSame = [&](const std::string& known) { return compareNoCase(known, path) == 0; };
        if (app.fileExists(path) && std::ranges::none_of(paths, isSame))
            paths.push_back(path);
    };
    look(std::string(folder));
    for (const PKFileAttributes& below : app.listFolder(folder, {}, unsigned(-1), ListKinds::Folders))
        look(app.joinPath(folder, below.path));
}

std::vector<std::string> findOlderDataFiles()
{
    std::vector<std::string> paths;
    const std::string documents
        = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation).toStdString();
    for (const char* product : { "CobaltMeadows", "Marrowbright" })
        findFilesRecursive(PKApp::current()->joinPath(documents, product), "data/Marrowbright.dat", paths);
    return paths;
}
