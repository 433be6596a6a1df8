/*
 * Answers questions about paths through the POSIX rules. A relative path is completed with the
 * current directory, and links are followed when the plain texts show no match. The tests against
 * a folder make both sides full paths first, then share one helper that tries text before links.
 */
#include "platform/app/PACoreApp.h"
#include "platform/files/links.h"
#include "platform/files/PathRules.h"

#include <filesystem>

namespace {

constexpr const PathRules& rules = PathRules::posix;

// Follows links when the texts alone say that the path lies elsewhere, as a library may lie behind a link.
std::optional<std::string> pathBelow(std::string_view path, std::string_view folder)
{
    // The text decides first, so a path written below the folder counts as inside even if a link
    // on its way leads out. With an empty side no links are followed.
    if (auto rest = rules.pathBelow(path, folder); rest || path.empty() || folder.empty())
        return rest;
    return rules.pathBelow(resolvedPath(path), resolvedPath(folder));
}

} // namespace

std::string PACoreApp::fullPath(std::string_view path) const
{
    if (path.starts_with('/'))
        return rules.fullPath(path, {});
    std::error_code error;
    // If the current directory cannot be read, the error argument keeps this from throwing, and
    // the base is empty.
    return rules.fullPath(path, std::filesystem::current_path(error).native());
}

std::string PACoreApp::joinPath(std::string_view folder, std::string_view name) const
{
    return rules.joinPath(folder, name);
}

std::string PACoreApp::parentFolder(std::string_view path) const
{
    return rules.parentFolder(path);
}

std::string PACoreApp::fileName(std::string_view path) const
{
    return rules.fileName(path);
}

std::vector<std::string> PACoreApp::pathComponents(std::string_view path) const
{
    return rules.pathComponents(path);
}

std::string PACoreApp::removeExtension(std::string_view path) const
{
    return rules.removeExtension(path);
}

std::string PACoreApp::fileExtension(std::string_view path) const
{
    return rules.fileExtension(path);
}

std::string PACoreApp::relativePath(std::string_view path, std::string_view folder) const
{
    // A relative path already counts from that folder, and not from where the program was started.
    if (!path.starts_with('/'))
        return std::string(path);
    const std::string full = fullPath(path);
    const std::string fullFolder = fullPath(folder);
    if (fullFolder.empty())
        return full;
    // The folder itself gives an empty text, which callers must tell from a failure.
    if (comparePaths(full, fullFolder) == 0)
        return {};
    // A path outside the folder, even with links followed, comes back as it was passed, so the
    // result may still be absolute.
    return pathBelow(full, fullFolder).value_or(std::string(path));
}

bool PACoreApp::isPathInFolder(std::string_view path, std::string_view folder) const
{
    // Whether there is a rest decides, not what it says: an empty one counts as inside too.
    return pathBelow(fullPath(path), fullPath(folder)).has_value();
}

std::string PACoreApp::toUniformPath(std::string_view path) const
{
    return rules.toUniform(path);
}

std::string PACoreApp::fromUniformPath(std::string_view text) const
{
    return rules.fromUniform(text);
}
