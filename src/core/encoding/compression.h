#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// What comes from outside may inflate to at most this much: a small file can claim any size.
inline constexpr size_t largestInflatedSize = size_t(256) << 20;

inline constexpr std::string_view gzipMagic = "\x1F\x8B";

// With normal effort a recording takes three to four times as long and becomes 3 to 7 % smaller.
enum class PackingEffort { Low = 1, Normal = 6 };

// gzip, whole texts in memory. On failure the output is empty.
[[nodiscard]] bool gzipString(
    std::string_view bytes, std::string& compressed, PackingEffort = PackingEffort::Normal);
// Reads the first member and ignores what follows it.
[[nodiscard]] bool gunzipString(
    std::string_view compressed, std::string& bytes, size_t largestSize = largestInflatedSize);
// Inflates gzip data; any other bytes, and damaged ones, come back as they are.
std::string inflateIfGzipped(std::string bytes);
