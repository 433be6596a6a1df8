#include "platform/files/libraryLock.h"

#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "platform/files/giveToPeopleOf.h"
#include "platform/files/isLockTaken.h"
#include "platform/qtTexts.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include <QFileInfo>
#include <QLockFile>

namespace {

constexpr std::string_view lockName = ".ZEQ4.lock";

// A folder that is found again after it was renamed.
class OpenFolder {
public:
    explicit OpenFolder(const std::string& path)
        : _descriptor(open(path.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC))
    {
    }
    ~OpenFolder() { close(); }
    OpenFolder(const OpenFolder&) = delete;
    OpenFolder& operator=(const OpenFolder&) = delete;

    void close()
    {
        if (_descriptor >= 0)
            ::close(std::exchange(_descriptor, -1));
    }
    std::string pathOf(std::string_view name) const
    {
        return formatString("/proc/self/fd/%d/%s", _descriptor, name);
    }

private:
    int _descriptor;
};

std::string contentsOf(const std::string& path)
{
    std::string bytes, error;
    (void)PKApp::current()->readFile(path, bytes, error);
    return bytes;
}

// Whether a program on this computer has the lock. The system frees the lock of a program that has ended, but
// on a share it also reports locks of other computers. The boot ID in the file tells them apart, even in a
// container, where the computer has another name. On Windows and Samba shares nobody can read it: there a
// lock counts as that of another computer, which may have been switched off.
bool isHeldOnThisComputer(const std::string& path)
{
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC); // read-only: it may belong to somebody else
    const bool isHeld = file >= 0 && flock(file, LOCK_SH | LOCK_NB) != 0 && isLockTaken(errno);
    if (file >= 0)
        close(file);
    if (!isHeld)
        return false;
    const bool isBeingWritten = QFileInfo(toQString(path)).size() == 0;
    return isBeingWritten
        || contentsOf(path).find(QSysInfo::bootUniqueId().toStdString()) != std::string::npos;
}

// The lock of a library. It is removed also when the folder was renamed meanwhile, or its disk pulled out and
// put back: left there, it would keep others out for good.
class LibraryLock {
public:
    explicit LibraryLock(const std::string& folder)
        : _folder(folder)
        , _path(_folder.pathOf(lockName))
        , _pathByName(PKApp::current()->joinPath(folder, lockName))
        , _file(toQString(_path))
    {
        _file.setStaleLockTime(0); // never by its age: a training camp offline may last for weeks
    }
    ~LibraryLock()
    {
        // Leaves the lock to a program that took over meanwhile: with the folder closed, no file is removed.
        if (_file.isLocked() && contentsOf(_path) != _contents)
            _folder.close();
        _file.unlock();
        // The open folder is none of a disk that came back, whose lock still names this process and computer.
        if (!_contents.empty() && contentsOf(_pathByName) == _contents)
            unlink(_pathByName.c_str());
    }

    bool take()
    {
        // A stranger's library may have a link or a pipe there, and to read it might never end.
        struct stat status;
        if (lstat(_path.c_str(), &status) == 0 && !S_ISREG(status.st_mode))
            unlink(_path.c_str());
        bool isTaken = _file.tryLock();
        // Removes the empty lock file of a program that was killed before it had written its name.
        if (!isTaken && QFileInfo(_file.fileName()).size() == 0 && !isHeldOnThisComputer(_path)) {
            unlink(_path.c_str());
            isTaken = _file.tryLock();
        }
        if (isTaken) {
            shareWithFolder();
            _contents = contentsOf(_path);
        }
        return isTaken;
    }
    // Whether another program has the lock. On a disk without locks nobody has.
    bool hasOwner() const { return _file.error() == QLockFile::LockFailedError; }
    std::string placeOfOwner() const
    {
        qint64 process;
        QString computer, program;
        if (!_file.getLockInfo(&process, &computer, &program))
            return "another computer";
        // Not the file's owner: on some disks, all files belong to the administrator.
        const QString account = QFileInfo(QString("/proc/%1").arg(process)).owner();
        if (account.isEmpty() || !isHeldOnThisComputer(_path))
            return computer.toStdString();
        return "this computer, in the session of " + account.toStdString();
    }

private:
    // Gives the lock file the rights of its folder: everybody who may write there must be able to read who
    // has the library, and to take over from a dead program.
    void shareWithFolder() const
    {
        struct stat folder;
        const int file = open(_path.c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC);
        if (file < 0)
            return;
        if (stat(_folder.pathOf(".").c_str(), &folder) == 0) {
            giveToPeopleOf(_folder.pathOf("."), file);
            (void)!fchown(file, uid_t(-1), folder.st_gid);
            copyAccessList(_folder.pathOf("."), file);
            fchmod(file, folder.st_mode & 0666);
        }
        close(file);
    }

    OpenFolder _folder;
    const std::string _path, _pathByName;
    QLockFile _file;
    std::string _contents; // process, program, computer, and the run of its system
};

std::unique_ptr<LibraryLock> heldLock;

} // namespace

bool lockLibrary(std::string_view folder, std::string& place)
{
    unlockLibrary();
    const std::string plainFolder(folder);
    if (access(plainFolder.c_str(), W_OK) != 0)
        return true; // this user can overwrite nothing
    auto lock = std::make_unique<LibraryLock>(plainFolder);
    if (lock->take()) {
        heldLock = std::move(lock);
        return true;
    }
    if (!lock->hasOwner())
        return true;
    place = lock->placeOfOwner();
    return false;
}

void unlockLibrary()
{
    heldLock.reset();
}

bool takeOverLibrary(std::string_view folder)
{
    const std::string path = PKApp::current()->joinPath(folder, lockName);
    if (isHeldOnThisComputer(path))
        return false;
    unlink(path.c_str());
    // A lock file that stays, as in a folder where everybody may remove only his own, keeps nobody out.
    std::string place;
    return lockLibrary(folder, place) || !isHeldOnThisComputer(path);
}

void registerLibraryLock()
{
    coreHooks().lockLibrary = lockLibrary;
    coreHooks().unlockLibrary = unlockLibrary;
}
