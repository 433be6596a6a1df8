#pragma once

#include <sys/types.h>

#include <string>

// What the administrator makes in somebody's folder belongs to that person, who could not even open it
// otherwise. For everybody else this does nothing. The file must be one that the caller has just made:
// another may have come by a link that leads out of the folder, to a file that is none of that person's
// business.
void giveToOwnerOf(const std::string& folder, int newFile);

// Makes an empty file for the owner of its folder, where nothing has that name yet, not even a link.
void makeFileForOwner(const std::string& path, mode_t mode);
