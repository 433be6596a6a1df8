#include "platform/files/giveToPeopleOf.h"

#include "platform/files/PathRules.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

// An access list, as setfacl makes it for a guest. It is there only where it names somebody beside the owner
// and the group.
static constexpr const char* accessList = "system.posix_acl_access";

void giveToPeopleOf(const std::string& folder, int newFile)
{
    struct stat shared, made;
    if (stat(folder.c_str(), &shared) != 0)
        return;
    if (geteuid() == 0)
        (void)!fchown(newFile, shared.st_uid, shared.st_gid);
    // With the sticky bit people share a folder, but not what is in it.
    if (!(shared.st_mode & (S_IWGRP | S_IWOTH)) || (shared.st_mode & S_ISVTX))
        return;
    // Beside an access list the mode tells what its guests may do, and nothing of the group.
    if (getxattr(folder.c_str(), accessList, nullptr, 0) > 0
        && fgetxattr(newFile, accessList, nullptr, 0) <= 0)
        return;
    // A new file has its maker's own group, unless the folder hands down another.
    (void)!fchown(newFile, uid_t(-1), shared.st_gid);
    if (fstat(newFile, &made) != 0)
        return;
    // Where the file keeps its maker's own group, the people of that one are others to the folder.
    const mode_t ofOthers = shared.st_mode & S_IWOTH ? shared.st_mode & 0007 : 0;
    const mode_t ofGroup = made.st_gid == shared.st_gid ? shared.st_mode & 0070 : ofOthers << 3;
    const mode_t forAll = S_ISDIR(made.st_mode) ? 0777 : 0666;
    fchmod(newFile, (made.st_mode & 07777) | ((ofGroup | ofOthers) & forAll));
}

void copyAccessList(const std::string& from, int newFile)
{
    const ssize_t size = getxattr(from.c_str(), accessList, nullptr, 0);
    if (size <= 0)
        return;
    std::string list(size_t(size), '\0');
    if (getxattr(from.c_str(), accessList, list.data(), list.size()) != size
        || fsetxattr(newFile, accessList, list.data(), list.size(), 0) != 0)
        fchmod(newFile, 0600);
}

void makeFileForPeople(const std::string& path, mode_t mode)
{
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (file < 0)
        return;
    giveToPeopleOf(PathRules::posix.parentFolder(path), file);
    close(file);
}
