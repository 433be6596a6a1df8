/*
 * Works out where the program keeps its things, from Qt's standard folders and the place of the
 * running executable. These methods only return paths and create nothing, so a caller has to make
 * the folder itself.
 */
#include "platform/app/PACoreApp.h"
#include "platform/files/findFiles.h"

#include <QStandardPaths>

#include <filesystem>

namespace {

std::string standardFolder(QStandardPaths::StandardLocation location)
{
    return QStandardPaths::writableLocation(location).toStdString();
}

} // namespace

std::string PACoreApp::dataFolder() const
{
    const std::string folder = standardFolder(QStandardPaths::GenericDataLocation);
    // Qt gives an empty text when it knows no such folder. The executable's own folder then
    // serves, without "ZEQ4" below it.
    return folder.empty() ? parentFolder(executablePath()) : joinPath(folder, "ZEQ4");
}

std::string PACoreApp::desktopFolder() const
{
    return standardFolder(QStandardPaths::DesktopLocation);
}

std::string PACoreApp::programDataFolder() const
{
    return joinPath(parentFolder(executablePath()), "../share/zeq4");
}

std::string PACoreApp::settingsFilePath() const
{
    return joinPath(dataFolder(), "ZEQ4.zeq4settings");
}

std::string PACoreApp::newLibraryFolder() const
{
    std::string base = standardFolder(QStandardPaths::DocumentsLocation);
    if (base.empty())
        base = parentFolder(executablePath());
    std::string candidate = joinPath(base, "ZEQ4");
    // With "ZEQ4" and "ZEQ4(2)" taken, the result is "ZEQ4(3)". "ZEQ4(100)" is the last name
    // tried; if that is taken too, the result is empty.
    for (unsigned number = 2; fileExists(candidate); ++number) {
        if (number > 100)
            return {};
        candidate = joinPath(base, formatString("ZEQ4(%u)", number));
    }
    return candidate;
}

std::string PACoreApp::olderProductDataFolder() const
{
    const std::vector<std::string> files = findOlderDataFiles();
    return files.empty() ? std::string() : parentFolder(files.front());
}

std::string PACoreApp::executablePath() const
{
    std::error_code error;
    // With the error argument a failure throws nothing and gives an empty path.
    return std::filesystem::read_symlink("/proc/self/exe", error);
}

std::string PACoreApp::versionString() const
{
    return updateChannel() == 88 ? ZEQ_BUILD " BETA" : ZEQ_BUILD;
}

std::string PACoreApp::buildText() const
{
    return "ZEQ4 Build " + versionString();
}
