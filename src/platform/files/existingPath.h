#pragma once

#include <string>
#include <string_view>

// Gives a path the letter case that it has on the disk: documents, and people, may write another. An exact
// match wins. Where nothing has the name in any case, only its folders are corrected.
std::string existingPath(std::string_view path);
