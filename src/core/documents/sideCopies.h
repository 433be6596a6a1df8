#pragma once

#include <string>
#include <string_view>

// The names of the copies that lie beside a document's file.

inline constexpr int backupGenerations = 3;
std::string backupPath(const std::string& file, int generation); // ".1" is the newest
bool hasBackup(const std::string& file);

// Whether there is a library in a folder, also one whose home file is lost or cannot be read.
bool holdsLibrary(std::string_view folder);

// "Ride" and ".zeq4" give "Ride-2.zeq4" when the first name is taken.
std::string freeFilePath(const std::string& start, const std::string& end);
std::string damagedFilePath(const std::string& file); // a free one

// Renames the file to its damagedFilePath, to make room for another, and tells the user what is lost.
[[nodiscard]] bool putDamagedFileAside(const std::string& file, std::string_view loss, std::string& error);
