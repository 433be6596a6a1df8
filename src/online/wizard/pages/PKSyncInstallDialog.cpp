/*
 * Asks for the account from which a new library is synced and accepts only one whose type may
 * download. PKLoginPage runs the login; this page supplies the thread and, once the login has
 * succeeded, the verdict on the account.
 */
#include "online/wizard/pages/PKSyncInstallDialog.h"

#include "online/dialogs/preferenceChoices.h"
#include "online/service/accountTypes.h"

namespace {
constexpr std::string_view syncLayout
    = R"(title, PKStaticTextFieldWidget, 3, 1, 65, 1, center, "Sync With CobaltMeadows"
    instructions, PKStaticWidget, 3, 3, 64, 5, left, "To sync all data from CobaltMeadows please enter your CobaltMeadows account login and password"
    userlabel, PKStaticTextFieldWidget, 12, 8, 10, 1, right|middle, Username
    user, PKTextFieldWidget, 23, 8, 30, 1
    passlabel, PKStaticTextFieldWidget, 12, 9.5, 10, 1, right|middle, Password
    pass, PKSecureTextWidget, 23, 9.5, 30, 1
    status, PKStaticWidget, 23, 10.9, 40, 3, left|top)";
} // namespace

PKSyncInstallDialog::PKSyncInstallDialog(PKCustomWidget* frame)
    : PKLoginPage(frame, syncLayout, 5)
{
}

std::unique_ptr<PKCobaltMeadowsLoginThread> PKSyncInstallDialog::makeThread(
    std::string_view userName, std::string_view password) const
{
    // The name must match an entry in the action map of PKLoginPage, or the end of the login would
    // go unnoticed.
    return std::make_unique<PKCobaltMeadowsAthleteThread>(athleteThreadName, mailbox(), userName, password);
}

bool PKSyncInstallDialog::judgeAccount()
{
    const int type = login().account().userType;
    // The account is judged for its own data, so its type is passed for both sides.
    const bool isAllowed = mayDownload(type, type);
    showStatus(*this,
        isAllowed ? ServiceLogin::successText : "Download is allowed only from premium and coach accounts.",
        isAllowed);
    return isAllowed;
}
