#pragma once

#include <string>
#include <string_view>
#include <vector>

// Appends what stands at that relative path in the folder or in any folder below it, unless the list has it.
void findFilesRecursive(
    std::string_view folder, std::string_view relativePath, std::vector<std::string>& paths);

// The data files of the maker's older products, where people who come from Windows have copied them: the
// likeliest first.
std::vector<std::string> findOlderDataFiles();
