#pragma once

#include <string>
#include <string_view>

// Lowercase hexadecimal digits, two a byte: how digests stand in file names and lists.
std::string hexDigest(std::string_view digest);
