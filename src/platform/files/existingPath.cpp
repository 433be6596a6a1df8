#include "platform/files/existingPath.h"

#include "core/text/text.h"
#include "platform/files/PathRules.h"
#include "platform/qtTexts.h"

#include <dirent.h>
#include <sys/stat.h>

#include <memory>

namespace {

std::string inFolder(const std::string& folder)
{
    return folder.empty() ? "" : PathRules::posix.withSeparator(folder);
}

struct FolderCloser {
    void operator()(DIR* folder) const { closedir(folder); }
};

// Finds a name whose accents are letters of their own on the disk, or here. A library that went through a Mac
// has thousands, and to open one of them would otherwise mean to read its folder several times.
std::string findInOtherForm(const std::string& folder, const std::string& name)
{
    const QString text = toQString(name);
    for (const auto form : { QString::NormalizationForm_C, QString::NormalizationForm_D }) {
        const std::string spelling = text.normalized(form).toStdString();
        struct stat status;
        if (spelling != name && lstat((inFolder(folder) + spelling).c_str(), &status) == 0)
            return spelling;
    }
    return {};
}

// Of several entries with that name the first by its bytes, whatever their order on the disk.
std::string findInOtherCase(const std::string& folder, const std::string& name)
{
    std::string found;
    const std::unique_ptr<DIR, FolderCloser> entries(opendir(folder.empty() ? "." : folder.c_str()));
    while (const dirent* entry = entries ? readdir(entries.get()) : nullptr)
        if (compareNoCase(entry->d_name, name) == 0 && (found.empty() || entry->d_name < found))
            found = entry->d_name;
    return found;
}

} // namespace

std::string existingPath(std::string_view path)
{
    const std::string asWritten(path);
    struct stat status;
    if (path.empty() || lstat(asWritten.c_str(), &status) == 0)
        return asWritten;
    const std::string& name = PathRules::posix.fileName(path);
    if (name.empty() || name == "." || name == "..")
        return asWritten;
    const std::string writtenFolder = PathRules::posix.parentFolder(path);
    const std::string folder = existingPath(writtenFolder);
    std::string found = findInOtherForm(folder, name);
    if (found.empty())
        found = findInOtherCase(folder, name);
    if (found.empty() && folder == writtenFolder)
        return asWritten;
    return inFolder(folder) + (found.empty() ? name : found);
}
