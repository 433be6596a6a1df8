#pragma once

#include <string>
#include <string_view>

class PKDateTime;
class PKWorkoutDocument;

// A file in the Import folder may have another beside it, "NAME.meta", with what is known of the workout from
// elsewhere: its local start, its first one, its number at the online service, its training stress.

std::string sideFilePath(std::string_view path);
bool isSideFile(std::string_view path);
[[nodiscard]] bool writeSideFile(
    std::string_view path, const PKDateTime& start, const PKDateTime& firstStart, std::string& error);
[[nodiscard]] bool writeStressSideFile(std::string_view path, double stress, std::string& error);
// Without a side file, or with one that says nothing useful, the workout stays as its reader left it.
void applySideFile(std::string_view path, PKWorkoutDocument&);
// The start that a workout had when its file was made, which the file's name keeps, whenever it was done. A
// copy in the Import folder has a new name, so its side file tells. Not set when neither does.
PKDateTime firstStartOf(std::string_view path);
// Deletes side files that a killed program has left in the Import folder: they would speak of the next
// recording of that name. Fresh ones may still wait for their recording.
void deleteLeftSideFiles(std::string_view importFolder);
