#pragma once

#include "online/wizard/pages/PKLoginPage.h"

class PKInstallModeDialog;

// What Finished will do, and, where there is a service, the account that the library keeps.
class PKSummaryAndConfirmDialog : public PKLoginPage {
public:
    PKSummaryAndConfirmDialog(PKCustomWidget* frame, const PKInstallModeDialog&, const PKLoginPage& syncPage);
    bool validate() override;

private:
    void onVisible() override;
    std::string_view promptText() const override;
    std::unique_ptr<PKCobaltMeadowsLoginThread> makeThread(
        std::string_view userName, std::string_view password) const override;
    bool judgeAccount() override;

    const PKInstallModeDialog& _modePage;
    const PKLoginPage& _syncPage;
    bool _showLogin = true;
    bool _firstVisit = true;
};
