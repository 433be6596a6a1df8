#pragma once

#include "online/wizard/pages/PKLoginPage.h"

// The account of the service whose athletes the new library gets.
class PKSyncInstallDialog : public PKLoginPage {
public:
    explicit PKSyncInstallDialog(PKCustomWidget* frame);

private:
    std::string_view promptText() const override { return "Enter your username and password."; }
    std::unique_ptr<PKCobaltMeadowsLoginThread> makeThread(
        std::string_view userName, std::string_view password) const override;
    bool judgeAccount() override;
};
