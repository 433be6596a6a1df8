#include "core/text/text.h"
#include "platform/app/PACoreApp.h"
#include "platform/files/existingPath.h"
#include "platform/files/giveToPeopleOf.h"
#include "platform/files/links.h"
#include "platform/files/PathRules.h"
#include "platform/files/replaceFile.h"
#include "platform/files/systemReason.h"

#include "core/objects/PKThread.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <set>

namespace fs = std::filesystem;

namespace {

class Descriptor {
public:
    explicit Descriptor(int number)
        : _number(number)
    {
    }
    ~Descriptor()
    {
        if (_number >= 0)
            ::close(_number);
    }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    operator int() const { return _number; }

private:
    int _number;
};

bool failWith(int reason, std::string& error)
{
    error = systemReason(reason);
    return false;
}

// Opens without waiting: a pipe that somebody left in a folder must not stop a scan for ever.
int openToRead(std::string_view path)
{
    const int descriptor = open(existingPath(path).c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    struct stat status;
    if (descriptor < 0 || (fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode)))
        return descriptor;
    ::close(descriptor);
    errno = S_ISDIR(status.st_mode) ? EISDIR : EINVAL;
    return -1;
}

// Gives each piece of the file to the consumer, which returns false, with errno set, to stop.
template <class Consumer> bool readPieces(int descriptor, Consumer consume)
{
    char piece[1 << 16];
    while (const ssize_t length = read(descriptor, piece, sizeof piece)) {
        if (length < 0 && errno != EINTR)
            return false;
        if (length > 0 && !consume(std::string_view(piece, size_t(length))))
            return false;
    }
    return true;
}

// Makes a whole copy or none, and flushes it to the disk: its source may be a device that goes away.
bool copyToNewFile(const std::string& from, const std::string& to, std::string& error)
{
    const Descriptor source(openToRead(from));
    struct stat status;
    if (source < 0 || fstat(source, &status) != 0)
        return failWith(errno, error);
    return writeNewFile(
        to,
        [&](int target) {
            const timespec times[] = { status.st_atim, status.st_mtim };
            return lseek(source, 0, SEEK_SET) == 0
                && readPieces(source, [&](std::string_view piece) { return writeAll(target, piece); })
                && (futimens(target, times), true);
        },
        error);
}

bool moveToNewPlace(const std::string& from, const std::string& to, std::string& error)
{
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0)
        return true;
    // Many disks cannot rename without replacing, but a folder replaces at most an empty one.
    struct stat source;
    if (lstat(from.c_str(), &source) == 0 && S_ISDIR(source.st_mode))
        return (errno == EINVAL && rename(from.c_str(), to.c_str()) == 0) || failWith(errno, error);
    const bool mayReplace = errno == EINVAL;
    const bool isLinked = mayReplace && link(from.c_str(), to.c_str()) == 0;
    // A file is copied to another disk, and on one that knows neither way to move: mounted clouds refuse a
    // second name with errors of all kinds.
    const bool mayCopy = mayReplace ? errno != EEXIST : errno == EXDEV || errno == EPERM || errno == ENOTSUP;
    if (!isLinked && !mayCopy)
        return failWith(errno, error);
    if (!isLinked && !copyToNewFile(from, to, error))
        return false;
    if (unlink(from.c_str()) == 0)
        return true;
    // A file that cannot leave its place, as on a write-protected card, must not be in two places: the copy
    // goes.
    const int reason = errno;
    unlink(to.c_str());
    return failWith(reason, error);
}

PKFileAttributes attributesOf(std::string_view path, const struct stat& status)
{
    PKFileAttributes attributes;
    attributes.path = path;
    attributes.size = S_ISDIR(status.st_mode) ? 0 : uint64_t(status.st_size);
    attributes.modified.setFromUnixTime(status.st_mtim.tv_sec);
    attributes.kind = S_ISDIR(status.st_mode) ? PKFileAttributes::Kind::Folder : PKFileAttributes::Kind::File;
    return attributes;
}

} // namespace

bool PACoreApp::fileAttributes(std::string_view path, PKFileAttributes& attributes) const
{
    struct stat status;
    if (stat(existingPath(path).c_str(), &status) != 0)
        return false;
    attributes = attributesOf(path, status);
    return true;
}

bool PACoreApp::isMissing(std::string_view path) const
{
    struct stat status;
    return lstat(existingPath(path).c_str(), &status) != 0 && (errno == ENOENT || errno == ENOTDIR);
}

bool PACoreApp::canListFolder(std::string_view folder, std::string& error) const
{
    // Reads "folder/.", which also fails when the folder cannot be entered: its names alone are of no use.
    std::error_code reason;
    const fs::directory_iterator entries(existingPath(folder) + "/.", reason);
    return !reason || failWith(reason.value(), error);
}

std::vector<PKFileAttributes> PACoreApp::listFolder(std::string_view folder, std::string_view extension,
    unsigned depth, ListKinds kinds, const PKThread* thread) const
{
    const std::string ending = extension.empty() || extension.starts_with('.') ? std::string(extension)
                                                                               : '.' + std::string(extension);
    const auto wants = [&](const PKFileAttributes& entry) {
        const std::string_view path = entry.path;
        return (unsigned(kinds) & unsigned(entry.isFolder() ? ListKinds::Folders : ListKinds::Files))
            && path.size() >= ending.size()
            && equalsIgnoreCase(path.substr(path.size() - ending.size()), ending);
    };

    struct Folder {
        std::string path; // below the root, with a separator at the end
        unsigned depth;
    };
    std::vector<PKFileAttributes> list;
    if (folder.empty())
        return list;
    const std::string root = PathRules::posix.withSeparator(existingPath(folder));
    std::vector<Folder> waiting { { {}, 0 } };
    std::set<std::pair<dev_t, ino_t>> entered; // links may lead around in a circle
    while (!waiting.empty() && !(thread && thread->shouldQuit())) {
        const Folder current = std::move(waiting.back());
        waiting.pop_back();
        struct stat status;
        if (stat((root + current.path).c_str(), &status) != 0
            || !entered.emplace(status.st_dev, status.st_ino).second)
            continue;

        std::vector<std::string> names;
        std::error_code error;
        for (fs::directory_iterator entry(root + current.path, error), end; !error && entry != end;
             entry.increment(error))
            names.push_back(entry->path().filename());
        // Every disk has an order of its own; callers see the same one everywhere.
        std::ranges::sort(names);
        for (const std::string& name : names) {
            const std::string path = current.path + name;
            // Hidden files are not listed, nor pipes and devices: opening one may wait for ever.
            if (name.starts_with('.') || stat((root + path).c_str(), &status) != 0
                || !(S_ISREG(status.st_mode) || S_ISDIR(status.st_mode)))
                continue;
            PKFileAttributes entry = attributesOf(path, status);
            if (entry.isFolder() && current.depth < depth && !equalsIgnoreCase(name, "trash"))
                waiting.push_back({ path + '/', current.depth + 1 });
            if (wants(entry))
                list.push_back(std::move(entry));
        }
    }
    return list;
}

bool PACoreApp::copyFile(std::string_view from, std::string_view to, std::string& error) const
{
    return copyToNewFile(existingPath(from), std::string(to), error);
}

bool PACoreApp::moveFile(std::string_view from, std::string_view to, std::string& error) const
{
    const std::string source = existingPath(from);
    const std::string target = PathRules::posix.joinPath(
        existingPath(PathRules::posix.parentFolder(to)), PathRules::posix.fileName(to));
    // Refuses a name that some file has in another letter case. The file itself may change its case.
    const std::string there = existingPath(target);
    std::error_code ignored;
    if (there != target && !fs::equivalent(there, source, ignored))
        return failWith(EEXIST, error);
    return mayMoveTo(source, target) ? moveToNewPlace(source, target, error) : failWith(EPERM, error);
}

bool PACoreApp::deleteFile(std::string_view path, std::string& error) const
{
    return unlink(existingPath(path).c_str()) == 0 || failWith(errno, error);
}

bool PACoreApp::setFileAttributes(std::string_view path, bool readOnly) const
{
    const std::string file = existingPath(path);
    struct stat status;
    return stat(file.c_str(), &status) == 0
        && chmod(file.c_str(), (readOnly ? status.st_mode & ~0222u : status.st_mode | 0200u) & 07777u) == 0;
}

std::FILE* PACoreApp::openFile(std::string_view path, std::string_view mode) const
{
    const std::string access = std::string(mode) + 'e';
    if (!mode.starts_with('r')) {
        const std::string target = existingPath(path);
        makeFileForPeople(target, 0666);
        return std::fopen(target.c_str(), access.c_str());
    }
    const int descriptor = openToRead(path);
    return descriptor < 0 ? nullptr : fdopen(descriptor, access.c_str());
}

bool PACoreApp::readFile(std::string_view path, std::string& bytes, std::string& error) const
{
    bytes.clear();
    error.clear();
    try {
        const Descriptor file(openToRead(path));
        struct stat status;
        if (file < 0 || fstat(file, &status) != 0)
            return failWith(errno, error);
        bytes.reserve(size_t(status.st_size));
        return readPieces(file, [&](std::string_view piece) { return bytes.append(piece), true; })
            || failWith(errno, error);
    } catch (const std::exception& exception) { // a file larger than the memory
        error = exception.what();
        return false;
    }
}

bool PACoreApp::writeFile(std::string_view path, std::string_view bytes, std::string& error) const
{
    error.clear();
    if (replaceFile(path, bytes, error))
        return true;
    current()->log("Unable to write %s. %s", path, error);
    return false;
}
