#pragma once

#include <string_view>

// Has the desktop open the folder around a file or folder, with that one selected where it can. Returns at
// once.
void showInFileManager(std::string_view path);
