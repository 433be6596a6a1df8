#include "platform/files/giveToOwnerOf.h"

#include <sys/stat.h>
#include <unistd.h>

void giveToOwnerOf(const std::string& folder, int newFile)
{
    struct stat owner;
    if (geteuid() == 0 && stat(folder.c_str(), &owner) == 0)
        (void)!fchown(newFile, owner.st_uid, owner.st_gid);
}
