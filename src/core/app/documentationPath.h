#pragma once

#include <string>
#include <string_view>

// Where a page of the program's own documentation lies; without a name, the folder of them all.
std::string documentationPath(std::string_view page = {});
