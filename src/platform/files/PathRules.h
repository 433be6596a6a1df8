#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// How paths are put together and taken apart. Only the text decides: nothing here looks at a disk. The
// program runs by the rules of POSIX; those of Windows read what documents from there contain.
class PathRules {
public:
    static const PathRules posix;
    static const PathRules windows;

    // Absolute, with "." and ".." resolved, without a separator at the end unless it is a root.
    std::string fullPath(std::string_view path, std::string_view currentFolder) const;
    // Separators at the start of the name do not count: what is joined lies below the folder, or, with "..",
    // beside it.
    std::string joinPath(std::string_view folder, std::string_view name) const;
    std::string parentFolder(std::string_view path) const; // empty for a root or a bare name
    std::string fileName(std::string_view path) const;
    std::vector<std::string> pathComponents(std::string_view path) const; // the root is one
    std::string removeExtension(std::string_view path) const;
    std::string fileExtension(std::string_view path) const; // without the dot
    // What follows the folder in the path, in whatever letter case the folder is written; nothing when the
    // path is not below it. Both are full paths. No folder is below itself.
    std::optional<std::string> pathBelow(std::string_view path, std::string_view folder) const;
    std::string withSeparator(std::string_view folder) const;

    // How documents store paths, on every system alike.
    std::string toUniform(std::string_view path) const;
    std::string fromUniform(std::string_view text) const;

private:
    explicit constexpr PathRules(char separator)
        : _separator(separator)
    {
    }
    bool isWindows() const { return _separator == '\\'; }
    size_t rootLength(std::string_view path) const;
    size_t extensionStart(std::string_view path) const;
    std::string_view withoutLastSeparator(std::string_view path) const;
    std::string resolveDots(std::string_view path) const;

    char _separator;
};
