/*
 * Takes paths apart and puts them together as text, the separator deciding between the two sets of
 * rules. rootLength() finds the part at the start that is kept whole, and resolveDots() works
 * through the names after it; fullPath() and joinPath() both pass their result through it. The
 * objects never change, and results come back as new strings.
 */
#include "platform/files/PathRules.h"

#include "core/text/text.h"

#include <algorithm>

// The constexpr constructor sets both before any dynamic initialisation, so static objects in
// other files can use them.
const PathRules PathRules::posix('/');
const PathRules PathRules::windows('\\');

namespace {
constexpr std::string_view uniformPrefix = "UNIFORM:";
}

size_t PathRules::rootLength(std::string_view path) const
{
    const size_t drive = isWindows() && path.size() > 1 && path[1] == ':' ? 2 : 0;
    const bool isNetwork = isWindows() && path.starts_with("\\\\");
    // By the rules of Windows C:\a gives 3, C:a gives 2, \\host\a gives 2, \a gives 1 and a bare
    // name 0. The host of a network path counts as a name, not as part of the root.
    return isNetwork ? 2 : drive + (path.size() > drive && path[drive] == _separator);
}

std::string_view PathRules::withoutLastSeparator(std::string_view path) const
{
    if (path.size() > rootLength(path) && path.back() == _separator)
        path.remove_suffix(1);
    return path;
}

std::string PathRules::resolveDots(std::string_view path) const
{
    const size_t root = rootLength(path);
    // Nothing lies above a root, so /../a becomes /a. Without one the step up must stay: a/../../b
    // becomes ../b. A drive without a separator, as in C:..\a, keeps its step up as well.
    const bool isRooted = root && path[root - 1] == _separator;
    std::vector<std::string_view> components;
    for (size_t start = root; start < path.size();) {
        const size_t end = std::min(path.find(_separator, start), path.size());
        const std::string_view component = path.substr(start, end - start);
        start = end + 1;
        if (component != "..") {
            if (!component.empty() && component != ".")
                components.push_back(component);
        } else if (!components.empty() && components.back() != "..") {
            components.pop_back();
        } else if (!isRooted) {
            components.push_back(component);
        }
    }
    std::string resolved(path.substr(0, root));
    for (std::string_view component : components)
        resolved.append(component) += _separator;
    // A separator at the end stays if the path had one: a/./b/ gives a/b/.
    if (!components.empty() && path.back() != _separator)
        resolved.pop_back();
    return resolved;
}

std::string PathRules::fullPath(std::string_view path, std::string_view currentFolder) const
{
    if (path.empty())
        return {};
    std::string full(path);
    if (isWindows())
        std::ranges::replace(full, '/', _separator);
    // In the folder /a, the path b/../c/ becomes /a/b/../c/ and in the end /a/c.
    if (!rootLength(full))
        full = withSeparator(currentFolder) + full;
    return std::string(withoutLastSeparator(resolveDots(full)));
}

std::string PathRules::joinPath(std::string_view folder, std::string_view name) const
{
    // A network path as the name takes the place of the folder; it must be caught before its
    // separators are stripped.
    if (isWindows() && name.starts_with("\\\\"))
        return resolveDots(name);
    name.remove_prefix(std::min(name.find_first_not_of(_separator), name.size()));
    if (folder.empty() || name.empty())
        return resolveDots(folder.empty() ? name : folder);
    return resolveDots(withSeparator(folder).append(name));
}

std::string PathRules::parentFolder(std::string_view path) const
{
    path = withoutLastSeparator(path);
    const size_t root = rootLength(path);
    if (path.size() <= root)
        return {};
    const size_t last = path.rfind(_separator);
    return std::string(path.substr(0, last == std::string_view::npos ? root : std::max(last, root)));
}

std::string PathRules::fileName(std::string_view path) const
{
    path = withoutLastSeparator(path);
    return std::string(path.substr(path.find_last_of(isWindows() ? "\\/:" : "/") + 1));
}

std::vector<std::string> PathRules::pathComponents(std::string_view path) const
{
    std::vector<std::string> components;
    const size_t root = rootLength(path);
    if (root)
        components.emplace_back(path.substr(0, path[0] == _separator ? 1 : root));
    for (size_t start = root; start < path.size();) {
        const size_t end = std::min(path.find(_separator, start), path.size());
        if (end > start)
            components.emplace_back(path.substr(start, end - start));
        start = end + 1;
    }
    return components;
}

// The dot before the extension, else the end. A blank after the dot means that it ends a word.
size_t PathRules::extensionStart(std::string_view path) const
{
    // The last of these signs decides: a.tar.gz has the extension gz, while "v1.2 final" and a.b/c
    // have none.
    const size_t last = path.find_last_of(isWindows() ? ". \\" : ". /");
    return last != std::string_view::npos && path[last] == '.' ? last : path.size();
}

std::string PathRules::removeExtension(std::string_view path) const
{
    return std::string(path.substr(0, extensionStart(path)));
}

std::string PathRules::fileExtension(std::string_view path) const
{
    // Without an extension the start is already the end, and one position more would make substr
    // throw.
    return std::string(path.substr(std::min(extensionStart(path) + 1, path.size())));
}

std::string PathRules::withSeparator(std::string_view folder) const
{
    std::string result(folder);
    // An empty folder turns into the root here, which is why joinPath() and pathBelow() treat it
    // separately.
    if (!folder.ends_with(_separator))
        result += _separator;
    return result;
}

std::optional<std::string> PathRules::pathBelow(std::string_view path, std::string_view folder) const
{
    // The separator keeps /ab from counting as below /a. For the folder /music, the path
    // /Music/a/b gives a/b.
    const std::string start = withSeparator(folder);
    const std::string_view beginning = path.substr(0, start.size());
    if (folder.empty() || path.size() < start.size()
        || (beginning != start && compareNoCase(beginning, start) != 0))
        return {};
    return std::string(path.substr(start.size()));
}

std::string PathRules::toUniform(std::string_view path) const
{
    std::string text(uniformPrefix);
    text += path;
    std::ranges::replace(text, _separator, '/');
    return text;
}

std::string PathRules::fromUniform(std::string_view text) const
{
    // The prefix may be missing; the separators are converted either way.
    if (text.starts_with(uniformPrefix))
        text.remove_prefix(uniformPrefix.size());
    std::string path(text);
    std::ranges::replace(path, '/', _separator);
    return path;
}
