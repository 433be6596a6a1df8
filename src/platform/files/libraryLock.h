#pragma once

#include <string>
#include <string_view>

// Takes the library for this program alone. False when another one has it, with the place where that runs.
// True as well on a disk that knows no locks, or lets nobody write.
[[nodiscard]] bool lockLibrary(std::string_view folder, std::string& place);
void unlockLibrary();
// Takes the library for a user who opens it all the same. False only when the program that has it runs on
// this computer.
[[nodiscard]] bool takeOverLibrary(std::string_view folder);

void registerLibraryLock(); // for the wizard
