/*
 * Runs one login in the background and keeps its outcome for a dialog: run() completes the
 * password if asked to, logIn() fills the account or the error text, and the message to the
 * mailbox goes out last, when both are final.
 */
#include "online/service/PKCobaltMeadowsLoginThread.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "online/service/CobaltMeadows.h"
#include "widgets/PKMailbox.h"

PKCobaltMeadowsLoginThread::PKCobaltMeadowsLoginThread(std::string_view name,
    std::shared_ptr<PKMailbox> target, std::string_view userName, std::string_view password)
    : PKThread(name)
    , _target(std::move(target))
{
    _account.userName = userName;
    _account.password = password;
}

void PKCobaltMeadowsLoginThread::run()
{
    if (_usesStoredPassword && _account.password.empty() && !_account.userName.empty())
        _account.password = PKApp::current()->storedPassword(_account.userName, *this);
    logIn();
    if (_target && !shouldQuit())
        _target->post(name(), Action::completed, requestId());
}

void PKCobaltMeadowsLoginThread::logIn()
{
    if (_account.userName.empty() || _account.password.empty()) {
        _errorText = "Username and password are required.";
        return;
    }
    if (!PKApp::current()->isNetworkAvailable()) {
        _errorText = "Not connected. Please check your internet connection.";
        return;
    }
    CobaltMeadows client(*this);
    PKJson user;
    if (!client.login(_account.userName, _account.password, _errorText) || !client.getUser(user, _errorText))
        return;
    // Works on a copy, so that a record that fails the checks below leaves the user id in _account
    // at 0.
    PKCobaltMeadowsAccount found = _account;
    readUser(user, found);
    // Numbers that the record lacks read as INT_MAX. One of the two names is enough.
    if (!isServiceId(found.userId) || found.userType == INT_MAX
        || (found.firstName.empty() && found.lastName.empty()))
        return;
    _account = found;
    userFound(user);
}
