#include "platform/files/libraryLock.h"

#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "platform/qtTexts.h"

#include <sys/stat.h>
#include <unistd.h>

#include <QFileInfo>
#include <QLockFile>

namespace {

std::unique_ptr<QLockFile> heldLock;

std::string lockPath(std::string_view folder)
{
    return PKApp::current()->joinPath(folder, ".ZEQ4.lock");
}

// Everybody who may write there must be able to read who has the library, and to take over from the dead.
void shareWithFolder(const std::string& path, const std::string& folder)
{
    struct stat status;
    if (stat(folder.c_str(), &status) != 0)
        return;
    (void)!chown(path.c_str(), uid_t(-1), status.st_gid);
    chmod(path.c_str(), status.st_mode & 0666);
}

std::string computerOf(const QLockFile& lock)
{
    qint64 process;
    QString computer, program;
    return lock.getLockInfo(&process, &computer, &program) ? computer.toStdString() : "another computer";
}

} // namespace

bool lockLibrary(std::string_view folder, std::string& computer)
{
    unlockLibrary();
    const std::string plainFolder(folder);
    if (access(plainFolder.c_str(), W_OK) != 0)
        return true; // who cannot write overwrites nothing
    const std::string path = lockPath(folder);
    auto lock = std::make_unique<QLockFile>(toQString(path));
    lock->setStaleLockTime(0); // never by its age: a training camp offline may last for weeks
    bool isTaken = lock->tryLock();
    // A program that was killed before it had written its name left an empty one.
    if (!isTaken && QFileInfo(lock->fileName()).size() == 0) {
        lock->removeStaleLockFile();
        isTaken = lock->tryLock();
    }
    if (isTaken) {
        shareWithFolder(path, plainFolder);
        heldLock = std::move(lock);
        return true;
    }
    if (lock->error() != QLockFile::LockFailedError)
        return true; // a disk without locks
    computer = computerOf(*lock);
    return false;
}

void unlockLibrary()
{
    heldLock.reset();
}

void removeLibraryLock(std::string_view folder)
{
    QLockFile(toQString(lockPath(folder))).removeStaleLockFile();
}

void registerLibraryLock()
{
    coreHooks().lockLibrary = lockLibrary;
    coreHooks().unlockLibrary = unlockLibrary;
}
