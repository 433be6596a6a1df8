/*
 * Creates an empty file and, when the process runs as root, passes it to the user and group of its
 * folder.
 */
#include "platform/files/giveToOwnerOf.h"

#include "platform/files/PathRules.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

void giveToOwnerOf(const std::string& folder, int newFile)
{
    struct stat owner;
    // A refused fchown is ignored: the file then stays with root.
    if (geteuid() == 0 && stat(folder.c_str(), &owner) == 0)
        (void)!fchown(newFile, owner.st_uid, owner.st_gid);
}

void makeFileForOwner(const std::string& path, mode_t mode)
{
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (file < 0)
        return;
    giveToOwnerOf(PathRules::posix.parentFolder(path), file);
    close(file);
}
