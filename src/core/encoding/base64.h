#pragma once

#include <string>
#include <string_view>

// The standard alphabet, padded with "=", in one line.
std::string encodeBase64(std::string_view bytes);
// Passes over whatever is not of the alphabet; bits that make no whole byte are dropped.
std::string decodeBase64(std::string_view text);
