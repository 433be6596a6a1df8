#pragma once

#include <string_view>

// Orders for sorting files and the records that stand for them.

// Newest first, by the date stamp at the end of the name: "Ann-2018-04-27-10-30-00.zeq4", also with "#2"
// before the extension.
bool compareDatedFileNames(std::string_view a, std::string_view b);
bool lessByPathText(std::string_view a, std::string_view b);
