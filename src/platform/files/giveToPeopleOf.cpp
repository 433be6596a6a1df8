#include "platform/files/giveToPeopleOf.h"

#include "platform/files/PathRules.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

void giveToPeopleOf(const std::string& folder, int newFile)
{
    struct stat shared, made;
    if (stat(folder.c_str(), &shared) != 0)
        return;
    if (geteuid() == 0)
        (void)!fchown(newFile, shared.st_uid, shared.st_gid);
    // With the sticky bit people share a folder, but not what is in it.
    if (!(shared.st_mode & S_IWGRP) || (shared.st_mode & S_ISVTX))
        return;
    // A new file has its maker's own group, unless the folder hands down another.
    (void)!fchown(newFile, uid_t(-1), shared.st_gid);
    if (fstat(newFile, &made) == 0 && made.st_gid == shared.st_gid)
        fchmod(newFile, (made.st_mode & 07777) | (shared.st_mode & (S_ISDIR(made.st_mode) ? 0070 : 0060)));
}

void makeFileForPeople(const std::string& path, mode_t mode)
{
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (file < 0)
        return;
    giveToPeopleOf(PathRules::posix.parentFolder(path), file);
    close(file);
}
