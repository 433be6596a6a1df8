/*
 * Keeps passwords by user name in memory, for as long as the program runs. One mutex guards both
 * storing and asking, so that several threads may do either.
 */
#include "platform/app/PACoreApp.h"

#include <map>
#include <mutex>

struct PACoreApp::Passwords {
    std::mutex mutex;
    std::map<std::string, std::string, std::less<>> ofThisRun; // by user name
};

std::shared_ptr<PACoreApp::Passwords> PACoreApp::makePasswords()
{
    return std::make_shared<Passwords>();
}

void PACoreApp::storePassword(std::string_view userName, std::string_view password)
{
    // An empty password is ignored, and leaves the one stored before in place.
    if (password.empty())
        return;
    std::lock_guard lock(_passwords->mutex);
    _passwords->ofThisRun[std::string(userName)] = password;
}

std::string PACoreApp::storedPassword(std::string_view userName, const PKThread&)
{
    std::lock_guard lock(_passwords->mutex);
    const auto found = _passwords->ofThisRun.find(userName);
    return found == _passwords->ofThisRun.end() ? std::string() : found->second;
}
