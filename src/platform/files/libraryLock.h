#pragma once

#include <string>
#include <string_view>

// One program at a time works in a library. False when another one does, with the name of its computer. On a
// disk that knows no locks, or lets nobody write, there is nothing to take.
[[nodiscard]] bool lockLibrary(std::string_view folder, std::string& computer);
void unlockLibrary();
// Takes the library for a user who opens it all the same. False only when the program that has it runs on
// this computer.
[[nodiscard]] bool takeOverLibrary(std::string_view folder);

void registerLibraryLock(); // for the wizard
