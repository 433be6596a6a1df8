/*
 * Keeps passwords by user name in one file of encoded account records in the data folder. A lookup
 * decodes the whole file into a map; a change alters that map and writes the whole file anew, or
 * deletes it when no account is left. Failures go to the log, not to the caller.
 */
#include "platform/passwords/accountsFile.h"

#include "athlete/library/PKCobaltMeadowsAccount.h"
#include "core/app/PKApp.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "platform/files/giveToPeopleOf.h"
#include "platform/files/replaceFile.h"
#include "platform/files/systemReason.h"

#include <sys/stat.h>

#include <cerrno>
#include <map>

namespace {

using PasswordsByUser = std::map<std::string, std::string>;

std::string accountsPath()
{
    return PKApp::current()->joinPath(PKApp::current()->dataFolder(), "accounts");
}

// A missing file holds no passwords.
bool readAccounts(PasswordsByUser& passwords, std::string& error)
{
    std::string bytes;
    if (!PKApp::current()->isMissing(accountsPath())
        && !PKApp::current()->readFile(accountsPath(), bytes, error))
        return false;
    PKDecoder records(bytes);
    // Records that do not decode are skipped, and of two with the same user name the later one
    // counts.
    while (records.readNext())
        if (PKCobaltMeadowsAccount account; account.decode(records.valueSpan()))
            passwords[account.userName] = account.password;
    return true;
}

bool writeAccounts(const PasswordsByUser& passwords, std::string& error)
{
    auto& app = *PKApp::current();
    const std::string path = accountsPath();
    if (passwords.empty())
        return app.deleteFile(path, error);
    PKEncoder records(Field::serviceAccounts);
    for (const auto& [userName, password] : passwords) {
        PKCobaltMeadowsAccount account;
        account.userName = userName;
        account.password = password;
        account.encode(records.addObject(Field::value));
    }
    if (!app.makeFolder(app.dataFolder(), error))
        return false;
    // Protects it first: a replaced file keeps its mode, while a new one may be for a group, too.
    makeFileForPeople(path, onlyForOwner);
    // Sets the mode also on a file that was there already; if that fails, no password is written.
    if (chmod(path.c_str(), onlyForOwner) != 0) {
        error = systemReason(errno);
        return false;
    }
    return app.writeFile(path, records.payload(), error);
}

} // namespace

std::string passwordInAccountsFile(const std::string& userName)
{
    PasswordsByUser passwords;
    if (std::string error; !readAccounts(passwords, error))
        PKApp::current()->log("ERROR: Unable to read %s. %s", accountsPath(), error);
    // An unknown user gets an empty string, as does everyone when the file cannot be read.
    return passwords[userName];
}

void setPasswordInAccountsFile(const std::string& userName, const std::string& password)
{
    PasswordsByUser passwords;
    std::string error;
    // After a failed read nothing is written: the map is empty then, and saving it would lose the
    // other accounts.
    if (readAccounts(passwords, error)) {
        const PasswordsByUser before = passwords;
        if (password.empty())
            passwords.erase(userName);
        else
            passwords[userName] = password;
        // An unchanged map leaves the file alone, for instance when an unknown user's password is
        // cleared.
        if (passwords == before || writeAccounts(passwords, error))
            return;
    }
    PKApp::current()->log("ERROR: Unable to change %s. %s", accountsPath(), error);
}
