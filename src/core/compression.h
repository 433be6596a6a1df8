#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// What comes from outside may inflate to at most this much: a small file can claim any size.
inline constexpr size_t largestInflatedSize = size_t(256) << 20;

// gzip, whole texts in memory. On failure the output is empty.
[[nodiscard]] bool gzipString(std::string_view bytes, std::string& compressed);
// Reads the first member and ignores what follows it.
[[nodiscard]] bool gunzipString(
    std::string_view compressed, std::string& bytes, size_t largestSize = largestInflatedSize);
// Anything but sound gzip data comes back as it is.
std::string inflateIfGzipped(std::string bytes);
