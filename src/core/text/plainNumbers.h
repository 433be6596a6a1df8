#pragma once

#include <string>
#include <string_view>

// Leaves out the marks between thousands in each cell that is a number and nothing else. Tabs and line ends
// part the cells. This is for copied tables: many a spreadsheet takes "12 345" or "12’345" for a text.
std::string withPlainNumbers(std::string_view table);
