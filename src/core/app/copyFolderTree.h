#pragma once

#include <string>
#include <string_view>

// Copies what the destination lacks.
[[nodiscard]] bool copyFolderTree(std::string_view source, std::string_view destination, std::string& error);
