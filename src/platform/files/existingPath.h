#pragma once

#include <string>
#include <string_view>

// Documents, and people, may write a name in another letter case than the disk has it. When there is nothing
// at the path, but an entry that differs only in case, this is that entry's path; else the path as it came,
// below folders that exist.
std::string existingPath(std::string_view path);
