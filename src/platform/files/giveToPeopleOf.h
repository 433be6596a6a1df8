#pragma once

#include <sys/types.h>

#include <string>

// Gives a file or folder that was just made to the people of the folder that it lies in. Where a group may
// write, or everybody, they may all use it: two accounts of one computer can share a library. And what the
// administrator makes in somebody's folder belongs to that person, who could not even open it otherwise. In a
// folder with an access list, only that list says who else may use what is new.
// Only for what the caller has just made: any other file may lie behind a link out of the folder, and be none
// of these people's business.
void giveToPeopleOf(const std::string& folder, int newFile);

// Gives a new file the access list of the file that it is to replace, or of a folder whose rights it is to
// have. Without the list, its whole group would get what the mode says of a guest.
void copyAccessList(const std::string& from, int newFile);

// Makes an empty file for the people of its folder, where nothing has that name yet, not even a link.
void makeFileForPeople(const std::string& path, mode_t mode);
