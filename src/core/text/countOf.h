/*
 * Joins a number and its noun; zero takes the "s" too.
 */
#pragma once

#include <string>
#include <string_view>

// "1 file", "2 files"
inline std::string countOf(unsigned count, std::string_view noun)
{
    return std::to_string(count) + ' ' + std::string(noun) + (count == 1 ? "" : "s");
}
