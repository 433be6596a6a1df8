#include "platform/documents/documentBackups.h"

#include "core/app/PKApp.h"
#include "core/documents/sideCopies.h"
#include "core/encoding/PKWriter.h"
#include "platform/files/replaceFile.h"
#include "platform/files/systemReason.h"

#include <unistd.h>

#include <cerrno>
#include <cmath>
#include <cstdio>

void keepBackup(const std::string& file, std::string_view bytes)
{
    auto& app = *PKApp::current();
    PKFileAttributes newest;
    // A clock that once ran ahead must not stop the backups for years.
    if (app.fileAttributes(backupPath(file, 1), newest)
        && std::fabs(app.utcNow().fractionalDayNumber() - newest.modified.fractionalDayNumber()) < 1)
        return;
    if (std::string error; !addBackup(file, bytes, error))
        app.log("%s", error);
}

bool addBackup(const std::string& file, std::string_view bytes, std::string& error)
{
    const auto& app = *PKApp::current();
    // The older backups move only for a copy that is safely on the disk, and only as far as they must.
    const std::string copy = file + ".new";
    unlink(copy.c_str()); // a stranger's link, if anything (see links.h)
    if (!replaceFile(copy, bytes, error)) {
        error = formatString("Error making backup copy of %s. %s", file, error);
        return false;
    }
    int free = 1;
    while (free < backupGenerations && app.fileExists(backupPath(file, free)))
        ++free;
    for (; free > 1; --free)
        std::rename(backupPath(file, free - 1).c_str(), backupPath(file, free).c_str());
    if (std::rename(copy.c_str(), backupPath(file, 1).c_str()) == 0)
        return true;
    error = formatString("Error making backup copy of %s. %s", file, systemReason(errno));
    return false;
}

bool keepAside(const std::string& file, std::string& keptAs, std::string& error)
{
    keptAs = damagedFilePath(file);
    // Where a file can have one name only, a copy does as well.
    return link(file.c_str(), keptAs.c_str()) == 0 || PKApp::current()->copyFile(file, keptAs, error);
}

bool writeRescueCopy(PKDocumentBase& document, std::string& copy, std::string& error)
{
    auto& app = *PKApp::current();
    const std::string name = app.joinPath(app.dataFolder(), "Rescued " + document.fileName());
    if (copy.empty())
        copy = freeFilePath(app.removeExtension(name), '.' + app.fileExtension(name));
    PKMemoryWriter writer(copy);
    if (document.writeDocument(writer))
        return replaceFile(copy, writer.bytes(), error);
    error = "Unable to write the contents.";
    return false;
}
