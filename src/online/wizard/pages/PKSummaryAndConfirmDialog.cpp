/*
 * Shows the last page of the wizard: a text for the chosen mode and, where there is a service, a
 * login that may have to succeed before the page is valid. onVisible reads the mode page on each
 * visit, because the user can go back and change it, and decides in _showLogin whether to ask for
 * the login. validate follows that flag, and the login itself runs in PKLoginPage.
 */
#include "online/wizard/pages/PKSummaryAndConfirmDialog.h"

#include "core/app/PKApp.h"
#include "online/dialogs/preferenceChoices.h"
#include "online/wizard/pages/PKInstallModeDialog.h"

namespace {
constexpr std::string_view summaryLayout
    = R"(title, PKStaticTextFieldWidget, 5, 1, 60, 1, center, "Confirm Installation of ZEQ4"
    summary, PKStaticWidget, 5, 3, 60, 8, left
    userlabel, PKStaticTextFieldWidget, 3, 12, 26, 1, right|middle, "CobaltMeadows Username"
    user, PKTextFieldWidget, 30, 12, 30, 1
    passlabel, PKStaticTextFieldWidget, 3, 13.5, 26, 1, right|middle, "CobaltMeadows Password"
    pass, PKSecureTextWidget, 30, 13.5, 30, 1
    status, PKStaticWidget, 5, 15, 60, 3, center|top)";

// Only the text for a new install depends on the service; in the other two modes hasService makes
// no difference.
std::string_view summaryText(std::string_view mode, bool hasService)
{
    if (mode == InstallMode::upgrade)
        return "ZEQ4 Installer has enough information to begin upgrading your files.  After a brief file "
               "review, ZEQ4 will begin upgrading data files.  Progress can be viewed in the lower left "
               "hand corner of the application. You can begin using ZEQ4 during the upgrade but please be "
               "aware, if you have a large number of files to be upgraded, it can take some time to finish.";
    if (mode == InstallMode::sync)
        return "ZEQ4 Installation has enough information to begin syncing your files.  After a brief file "
               "review, ZEQ4 will begin syncing data files.  Progress can be viewed in the lower left hand "
               "corner of the application. You can start using ZEQ4 during the initial data sync but please "
               "be aware, if you have a significant amount of files to be synced, it can take some time to "
               "finish.";
    if (hasService)
        return "ZEQ4 is ready to create your athlete and save your initial settings.  Enter your "
               "CobaltMeadows username and password, then click the Finish button to begin using ZEQ4.  This "
               "step will not sync any files from CobaltMeadows.";
    return "ZEQ4 is ready to create your athlete and save your initial settings.  Click Finished to begin "
           "using ZEQ4.  Then drop your recordings on its window.  F1 opens the user's guide.";
}
} // namespace

PKSummaryAndConfirmDialog::PKSummaryAndConfirmDialog(
    PKCustomWidget* frame, const PKInstallModeDialog& modePage, const PKLoginPage& syncPage)
    : PKLoginPage(frame, summaryLayout, 6)
    , _modePage(modePage)
    , _syncPage(syncPage)
{
}

bool PKSummaryAndConfirmDialog::validate()
{
    // A hidden login can't hold up the wizard: the base check runs only while the fields are
    // shown.
    return _valid = !_showLogin || PKLoginPage::validate();
}

void PKSummaryAndConfirmDialog::onVisible()
{
    const bool hasService = PKApp::current()->addresses().hasService();
    const bool isSync = _modePage.mode() == InstallMode::sync;
    // True only if the first visit to this page is in sync mode, when the sync page has just asked
    // for the account. If the first visit was for a new install and the user goes back and chooses
    // sync, this is false and the login is asked for here too.
    const bool hasJustLoggedIn = isSync && _firstVisit;
    _firstVisit = false;
    _showLogin = hasService && !hasJustLoggedIn;

    setTextForName("summary", summaryText(_modePage.mode(), hasService));
    // Only an empty user field is filled, so a name typed here on an earlier visit is kept. It
    // happens even while the login is hidden.
    if (isSync && textForName("user").empty()) {
        setTextForName("user", _syncPage.login().account().userName);
        setTextForName("pass", _syncPage.login().account().password);
    }
    showWidgets({ "userlabel", "user", "passlabel", "pass", "status" }, _showLogin);
    // Checks anew on each visit that shows the login, without the test for unchanged fields that
    // the base onVisible makes.
    if (_showLogin)
        startLogin();
}

std::string_view PKSummaryAndConfirmDialog::promptText() const
{
    return "Enter your CobaltMeadows username and password to Continue.";
}

std::unique_ptr<PKCobaltMeadowsLoginThread> PKSummaryAndConfirmDialog::makeThread(
    std::string_view userName, std::string_view password) const
{
    // The thread name must be one that the action map of PKLoginPage lists, or the answer would
    // not reach onThreadCompleted.
    return std::make_unique<PKCobaltMeadowsLoginThread>(loginThreadName, mailbox(), userName, password);
}

bool PKSummaryAndConfirmDialog::judgeAccount()
{
    // Unlike the sync page, this one accepts an account of any type once its login has succeeded.
    showStatus(*this, "The username and password are valid. Now click Finished.", true);
    return true;
}
