#pragma once

#include <sys/types.h>

#include <string>

// Gives a file that the administrator has made in somebody's folder to that person, who could not even open
// it otherwise. For everybody else this does nothing. Only for a file that the caller has just made: any
// other may lie behind a link out of the folder, and be none of that person's business.
void giveToOwnerOf(const std::string& folder, int newFile);

// Makes an empty file for the owner of its folder, where nothing has that name yet, not even a link.
void makeFileForOwner(const std::string& path, mode_t mode);
