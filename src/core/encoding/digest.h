#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Lowercase hexadecimal digits, two a byte: how digests stand in file names and lists.
std::string hexDigest(std::string_view digest);
// The first eight bytes, for sums of many digests.
uint64_t digestNumber(std::string_view digest);
