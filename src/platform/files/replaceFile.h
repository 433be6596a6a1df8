#pragma once

#include <sys/types.h>

#include <functional>
#include <string>
#include <string_view>

// Writes a whole file. Whatever happens meanwhile (a full disk, a crash, a power cut), afterwards the file
// holds either all of its old bytes or all of the new ones. A link stays where it may be followed (links.h),
// and a replaced file keeps its mode and, where the system allows it, its owner and group.
inline constexpr mode_t onlyForOwner = 0600;
[[nodiscard]] bool replaceFile(
    std::string_view path, std::string_view bytes, std::string& error, mode_t modeOfNew = onlyForOwner);

// The same for a file that must not be there yet, also when somebody makes one of that name meanwhile.
[[nodiscard]] bool writeNewFile(std::string_view path, std::string_view bytes, std::string& error);

// The same for contents that come piece by piece. They may be asked for twice, each time from the start; the
// function answers false when it cannot write them, and leaves the reason in errno.
using FileContents = std::function<bool(int descriptor)>;
[[nodiscard]] bool replaceFile(std::string_view path, const FileContents&, std::string& error);
[[nodiscard]] bool writeNewFile(std::string_view path, const FileContents&, std::string& error);

bool writeAll(int descriptor, std::string_view bytes); // the reason is in errno
