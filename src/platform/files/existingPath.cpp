#include "platform/files/existingPath.h"

#include "core/text/text.h"
#include "platform/files/PathRules.h"

#include <dirent.h>
#include <sys/stat.h>

#include <memory>

namespace {

struct FolderCloser {
    void operator()(DIR* folder) const { closedir(folder); }
};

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
    const std::string found = findInOtherCase(folder, name);
    if (found.empty() && folder == writtenFolder)
        return asWritten;
    return (folder.empty() ? "" : PathRules::posix.withSeparator(folder)) + (found.empty() ? name : found);
}
