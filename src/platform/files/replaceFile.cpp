#include "platform/files/replaceFile.h"

#include "platform/files/giveToPeopleOf.h"
#include "platform/files/links.h"
#include "platform/files/systemReason.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <mutex>

namespace fs = std::filesystem;

namespace {

enum class Existing { Goes, Stays };

// A file with the new contents, beside its target. Where the file system can do that, it has no name until
// complete, so that a killed program leaves no litter.
class NewFile {
public:
    enum Naming { Late, AtOnce };
    NewFile(const fs::path& folder, Naming naming)
        : _folder(folder)
        , _descriptor(naming == Late ? open(folder.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600) : -1)
    {
        if (_descriptor >= 0)
            return;
        std::string name = folder / ".zeq4-XXXXXX";
        _descriptor = mkostemp(name.data(), O_CLOEXEC);
        if (_descriptor >= 0)
            _name = name;
    }
    ~NewFile()
    {
        if (_descriptor >= 0)
            close(_descriptor);
        if (!_name.empty())
            unlink(_name.c_str());
    }
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    bool isOpen() const { return _descriptor >= 0; }
    int descriptor() const { return _descriptor; }

    // The next three accept a file system without owners, modes or syncing: that is no reason to lose the
    // contents.
    void setMode(mode_t mode) { (void)!fchmod(_descriptor, mode); }
    // Call this before setMode, as a new owner costs a part of the mode. Only the administrator may give
    // files away; others set at least the group, by which people share a library.
    void setOwner(uid_t user, gid_t group)
    {
        if (fchown(_descriptor, user, group) != 0)
            (void)!fchown(_descriptor, uid_t(-1), group);
    }
    bool sync() { return fsync(_descriptor) == 0 || errno == EINVAL || errno == ENOTSUP; }

    bool moveTo(const fs::path& target, Existing existing)
    {
        if (_name.empty())
            return existing == Existing::Stays ? giveName(target) : giveNameOf(target);
        if (!(existing == Existing::Stays ? moveToFreeName(target)
                                          : rename(_name.c_str(), target.c_str()) == 0))
            return false;
        _name.clear();
        return true;
    }

    // Naming an open file takes a mounted /proc and a file system with links.
    bool cannotBeNamed() const { return _cannotBeNamed; }

private:
    bool moveToFreeName(const fs::path& target)
    {
        if (renameat2(AT_FDCWD, _name.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) == 0)
            return true;
        if (errno != EINVAL)
            return false;
        // File systems that cannot rename without replacing mostly know second names, which never replace a
        // file.
        if (link(_name.c_str(), target.c_str()) == 0) {
            unlink(_name.c_str());
            return true;
        }
        // File systems without second names, such as shares that the desktop mounts, get an empty file first,
        // which keeps the place.
        const int place = open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (place < 0)
            return false;
        close(place);
        if (rename(_name.c_str(), target.c_str()) == 0)
            return true;
        const int reason = errno;
        unlink(target.c_str());
        errno = reason;
        return false;
    }

    bool giveName(const fs::path& name)
    {
        const std::string self = "/proc/self/fd/" + std::to_string(_descriptor);
        const bool isNamed = linkat(AT_FDCWD, self.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0;
        // EXDEV: the folder's disk has gone, and the one that is now at its path must not get the file.
        _cannotBeNamed = !isNamed && errno != EEXIST && errno != EXDEV;
        return isNamed;
    }

    // Gives the file a name first, as only a named file can replace another. The name is always the same for
    // a target: should the program be killed in between, the next save removes that file.
    bool giveNameOf(const fs::path& target)
    {
        static std::mutex mutex;
        std::lock_guard lock(mutex);
        const fs::path name
            = _folder / (".zeq4-" + std::to_string(std::hash<std::string>()(target.filename())));
        unlink(name.c_str());
        if (!giveName(name))
            return false;
        if (rename(name.c_str(), target.c_str()) == 0)
            return true;
        const int reason = errno;
        unlink(name.c_str());
        errno = reason;
        return false;
    }

    fs::path _folder;
    int _descriptor;
    std::string _name;
    bool _cannotBeNamed = false;
};

// The new name itself must survive a power cut, too.
void syncFolder(const fs::path& folder)
{
    const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return;
    fsync(descriptor);
    close(descriptor);
}

// 0 when there is no file yet or it may be replaced; else the error that says why not. A link that is still
// there after resolvedPath counts as no file: nothing of its target's is kept.
int reasonAgainstReplacing(const fs::path& target, struct stat& old, bool& exists)
{
    const bool isTaken = lstat(target.c_str(), &old) == 0;
    exists = isTaken && !S_ISLNK(old.st_mode);
    if (!exists)
        return isTaken || errno == ENOENT ? 0 : errno;
    if (!S_ISREG(old.st_mode))
        return S_ISDIR(old.st_mode) ? EISDIR : EINVAL;
    // Renaming needs only rights to the folder, but a file that its owner protected stays.
    return faccessat(AT_FDCWD, target.c_str(), W_OK, AT_EACCESS) == 0 ? 0 : errno;
}

} // namespace

bool writeAll(int descriptor, std::string_view bytes)
{
    while (!bytes.empty()) {
        const ssize_t written = write(descriptor, bytes.data(), bytes.size());
        if (written >= 0)
            bytes.remove_prefix(size_t(written));
        else if (errno != EINTR)
            return false;
    }
    return true;
}

static bool writeWholeFile(std::string_view path, const FileContents& write, Existing existing,
    std::string& error, mode_t modeOfNew = onlyForOwner)
{
    const fs::path target = resolvedPath(path);
    struct stat old;
    bool exists;
    int reason = reasonAgainstReplacing(target, old, exists);
    if (exists && existing == Existing::Stays)
        reason = EEXIST;
    if (reason) {
        error = systemReason(reason);
        return false;
    }
    for (const auto naming : { NewFile::Late, NewFile::AtOnce }) {
        NewFile file(target.parent_path(), naming);
        if (file.isOpen() && exists) {
            file.setOwner(old.st_uid, old.st_gid);
            file.setMode(old.st_mode & 07777);
            copyAccessList(target, file.descriptor());
        } else if (file.isOpen()) {
            file.setMode(modeOfNew);
            giveToPeopleOf(target.parent_path(), file.descriptor());
        }
        if (file.isOpen() && write(file.descriptor()) && file.sync() && file.moveTo(target, existing)) {
            syncFolder(target.parent_path());
            return true;
        }
        reason = errno;
        if (!file.cannotBeNamed())
            break;
    }
    error = systemReason(reason);
    return false;
}

bool replaceFile(std::string_view path, std::string_view bytes, std::string& error, mode_t modeOfNew)
{
    return writeWholeFile(
        path, [bytes](int file) { return writeAll(file, bytes); }, Existing::Goes, error, modeOfNew);
}

bool replaceFile(std::string_view path, const FileContents& write, std::string& error)
{
    return writeWholeFile(path, write, Existing::Goes, error);
}

bool writeNewFile(std::string_view path, std::string_view bytes, std::string& error)
{
    return writeNewFile(
        path, [bytes](int file) { return writeAll(file, bytes); }, error);
}

bool writeNewFile(std::string_view path, const FileContents& write, std::string& error)
{
    return writeWholeFile(path, write, Existing::Stays, error);
}
