#pragma once

#include <string>
#include <string_view>

// Names of files and folders that come from people, services and devices. None of them may lead out of the
// folder that it is meant for, or stand for something that the library keeps there itself.

// The start of the names of an athlete's files, "Ann_Smith": letters, digits, "-" and "_"; never empty.
std::string makeFileNameStem(std::string_view lastName, std::string_view firstName);

// Whether the library uses a folder of that name for something else than an athlete.
bool isReservedFolderName(std::string_view);

// The text as the name of one file: separators, control characters and what other systems refuse become "_".
// Empty when nothing is left of it.
std::string plainFileName(std::string_view text);
