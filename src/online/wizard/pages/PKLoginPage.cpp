/*
 * Checks a user name and password with the service on a thread and makes the page valid once they
 * are accepted. startLogin sends off the two fields, onThreadCompleted takes the answer, and
 * judgeAccount of the derived page decides whether the account will do. validate compares the
 * fields again, so an edit after the acceptance makes the page invalid.
 */
#include "online/wizard/pages/PKLoginPage.h"

#include "online/dialogs/preferenceChoices.h"

const PKActionMap& PKLoginPage::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { athleteThreadName, "completed", actionHandler<&PKLoginPage::onThreadCompleted> },
        { loginThreadName, "completed", actionHandler<&PKLoginPage::onThreadCompleted> },
        { "user", "completed", actionHandler<&PKLoginPage::onLoginEdited> },
        { "pass", "completed", actionHandler<&PKLoginPage::onLoginEdited> },
    };
    static const PKActionMap map { &PKWizardPage::actionMap(), entries };
    return map;
}

bool PKLoginPage::validate()
{
    return _valid = _isAccepted && showsLogin();
}

void PKLoginPage::startLogin()
{
    // Both are cleared before the test for empty fields, so that emptying one also takes back an
    // earlier acceptance.
    _login.forget();
    _isAccepted = false;
    const std::string userName = textForName("user");
    const std::string password = textForName("pass");
    if (userName.empty() || password.empty())
        return showStatus(*this, promptText(), false);
    showStatus(*this, ServiceLogin::progressText, true);
    _login.start(makeThread(userName, password));
}

void PKLoginPage::onLoginEdited(std::string_view)
{
    if (!showsLogin())
        startLogin();
}

void PKLoginPage::onThreadCompleted(std::string_view requestId)
{
    if (showsLogin())
        commitPending(); // or leaving the field would try the same words again
    // An answer that _login does not take changes neither the acceptance nor the status.
    if (!_login.takeAnswer(requestId))
        return;
    if (_login.hasSucceeded())
        _isAccepted = judgeAccount();
    else
        showStatus(*this, _login.errorText(), false);
    updateNextButton();
}
