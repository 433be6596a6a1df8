#pragma once

#include <string>

// What the administrator makes in somebody's folder belongs to that person, who could not even open it
// otherwise. For everybody else this does nothing.
void giveToOwnerOf(const std::string& folder, int newFile);
