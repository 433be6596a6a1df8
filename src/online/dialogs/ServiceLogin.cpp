/*
 * Keeps the state of one login: start() discards the previous one and runs a thread, and
 * takeAnswer() moves the result of that thread, and of no other, into the fields that tell success
 * from failure.
 */
#include "online/dialogs/ServiceLogin.h"

void ServiceLogin::start(std::unique_ptr<PKCobaltMeadowsLoginThread> thread)
{
    forget();
    _userName = thread->account().userName;
    _password = thread->account().password;
    // The two pointers have different deleters, so ownership passes through release().
    _thread.reset(thread.release());
    _thread->start();
}

bool ServiceLogin::isFor(std::string_view userName, std::string_view password) const
{
    return hasTried(userName, password) && (isRunning() || hasSucceeded());
}

bool ServiceLogin::hasTried(std::string_view userName, std::string_view password) const
{
    return userName == _userName && password == _password;
}

bool ServiceLogin::takeAnswer(std::string_view requestId)
{
    if (!_thread || _thread->requestId() != requestId)
        return false;
    const auto thread = std::move(_thread);
    _password = thread->account().password;
    _errorText = thread->errorText();
    if (_errorText.empty() && thread->account().userId == 0)
        _errorText = "Unspecified error.";
    // A failure is an answer too: `_account` stays empty, so hasSucceeded() gives false.
    if (!_errorText.empty())
        return true;
    _account = thread->account();
    if (const auto* listing = dynamic_cast<const PKCobaltMeadowsAthleteThread*>(thread.get()))
        _athletes = listing->athletes();
    return true;
}
