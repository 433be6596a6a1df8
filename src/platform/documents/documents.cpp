#include "platform/app/PACoreApp.h"
#include "platform/documents/PADocumentStore.h"
#include "platform/files/existingPath.h"
#include "platform/files/giveToPeopleOf.h"
#include "platform/files/links.h"
#include "platform/files/PathRules.h"
#include "platform/files/systemReason.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

namespace fs = std::filesystem;

std::shared_ptr<PADocumentStore> PACoreApp::makeDocumentStore(PACoreApp& app)
{
    return std::make_shared<PADocumentStore>(
        [&app](const std::string& text) { app.callWhenNobodyTypes([&app, text] { app.showError(text); }); });
}

// Makes a folder, and those above it that are missing, too.
static void makeFolders(const fs::path& folder, std::error_code& error)
{
    if (folder.empty() || fs::exists(folder, error) || error)
        return;
    makeFolders(folder.parent_path(), error);
    if (error || !fs::create_directory(folder, error))
        return;
    const int made = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (made < 0)
        return;
    giveToPeopleOf(folder.parent_path(), made);
    close(made);
}

PKDocumentBase* PACoreApp::openDocument(std::string_view path, std::string& handle, const PKOpener& opener)
{
    return _documents->open(path, handle, opener);
}

PKDocumentBase* PACoreApp::newDocument(std::string_view extension)
{
    return _documents->create(extension);
}

bool PACoreApp::isDocumentOpen(const PKDocumentBase& document) const
{
    return _documents->contains(document);
}

PKDocumentBase* PACoreApp::findOpenDocument(std::string_view path) const
{
    return _documents->find(path);
}

std::vector<PKDocumentBase*> PACoreApp::openDocuments() const
{
    return _documents->listed();
}

bool PACoreApp::hasPendingSaves() const
{
    return _documents->hasPendingSaves();
}

void PACoreApp::finishSaves()
{
    _documents->finishSaves();
}

// Not beside the other files' operations, because an open document may forbid it.
bool PACoreApp::makeFolder(std::string_view path, std::string& error) const
{
    constexpr const PathRules& rules = PathRules::posix;
    // Without a separator at the end, which would count as a folder without a name.
    const std::string folder = existingPath(fullPath(path));
    // With a separator, a library's own folder counts as lying in it.
    error = _documents->reasonAgainstPlace(
        rules.withSeparator(folder), rules.withSeparator(resolvedPath(folder)));
    if (!error.empty())
        return false;
    std::error_code reason;
    makeFolders(folder, reason);
    if (!reason && fs::is_directory(folder, reason))
        return true;
    error = systemReason(reason ? reason.value() : EEXIST);
    return false;
}

void PACoreApp::destroyDocuments()
{
    _documents->destroyAll();
}
