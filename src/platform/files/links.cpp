#include "platform/files/links.h"

#include "core/app/PKCoreHooks.h"
#include "core/documents/PKDocumentKind.h"
#include "core/text/text.h"
#include "platform/files/existingPath.h"
#include "platform/files/PathRules.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace {

bool isLink(const fs::path& path)
{
    std::error_code ignored;
    return fs::is_symlink(fs::symlink_status(path, ignored));
}

std::string typeOf(const fs::path& file)
{
    return toLowerCase(PathRules::posix.fileExtension(file.native()));
}

// Recordings may be JSON, but in such files other programs look for their settings.
constexpr std::string_view typeOfSettings = "json";

// Documents, recordings, and the side files of these
bool belongsInLibrary(const fs::path& file)
{
    const std::string type = typeOf(file);
    const auto* kind = findDocumentKind(type);
    return (kind && kind->extension == type) || type == "csv" || type == "meta"
        || (type != typeOfSettings && coreHooks().workoutDateSniffers.contains(type));
}

// The path with its first link replaced by the place where that leads.
fs::path withoutDeadLink(const fs::path& path)
{
    fs::path followed;
    std::error_code error;
    bool isFound = false;
    for (const fs::path& name : path) {
        const fs::path part = followed / name;
        const bool isDead = !isFound && isLink(part);
        followed = isDead ? followed / fs::read_symlink(part, error) : part;
        isFound |= isDead;
    }
    return followed;
}

fs::path withLinksFollowed(const fs::path& path)
{
    std::error_code error;
    fs::path resolved = fs::weakly_canonical(path, error);
    if (error)
        return path.lexically_normal();
    // Follows links whose target is not there yet, or whose disk is away for a while.
    for (int links = 0; links < 40 && !fs::exists(resolved, error); ++links) {
        const fs::path next = withoutDeadLink(resolved);
        if (next == resolved)
            break;
        resolved = fs::weakly_canonical(next, error);
    }
    return resolved;
}

} // namespace

std::string resolvedPath(std::string_view path)
{
    std::error_code error;
    const fs::path named = fs::absolute(existingPath(path), error);
    const fs::path target = withLinksFollowed(named);
    const std::string type = typeOf(target);
    if (!isLink(named) || fs::is_directory(target, error)
        || (type == typeOf(named) && type != typeOfSettings))
        return target;
    return withLinksFollowed(named.parent_path()) / named.filename();
}

bool mayMoveTo(const std::string& from, const std::string& to)
{
    const fs::path source = from, target = to;
    std::error_code error;
    if (!isLink(target.parent_path()) || fs::equivalent(source.parent_path(), target.parent_path(), error))
        return true;
    return fs::is_directory(source, error) ? source.filename() != target.filename()
                                           : belongsInLibrary(target);
}
