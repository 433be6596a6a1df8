/*
 * Copies a listed folder tree entry by entry and stops at the first failure, leaving what it has
 * copied so far.
 */
#include "core/app/copyFolderTree.h"

#include "core/app/PKApp.h"
#include "core/text/text.h"

bool copyFolderTree(std::string_view source, std::string_view destination, std::string& error)
{
    error.clear();
    const PKApp* app = PKApp::current();
    if (!app)
        return false;
    const auto entries = app->listFolder(source, "", noLimit, ListKinds::Both);
    // A source without entries counts as a failure, too, and then the error stays empty.
    if (entries.empty() || !app->makeFolder(destination, error))
        return false;
    for (const PKFileAttributes& entry : entries) {
        const std::string target = app->joinPath(destination, entry.path);
        // Files already at the target are skipped, not compared, so a repeated call goes on where
        // a failed one stopped.
        if (entry.isFolder()) {
            if (!app->makeFolder(target, error))
                return false;
        } else if (PKFileAttributes there; !app->fileAttributes(target, there)
                   && !app->copyFile(app->joinPath(source, entry.path), target, error)) {
            return false;
        }
    }
    return true;
}
