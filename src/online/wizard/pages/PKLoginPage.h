#pragma once

#include "online/dialogs/ServiceLogin.h"
#include "online/wizard/pages/PKWizardPage.h"

// A page with "user", "pass" and "status". It is valid only while the service has accepted what they show.
class PKLoginPage : public PKWizardPage {
public:
    using PKWizardPage::PKWizardPage;
    const PKActionMap& actionMap() const override;
    bool validate() override;
    const ServiceLogin& login() const { return _login; }

protected:
    static constexpr std::string_view athleteThreadName = "CobaltmeadowsAthleteThread";
    static constexpr std::string_view loginThreadName = "CobaltmeadowsLoginThread";

    void onVisible() override { onLoginEdited({}); }
    virtual std::string_view promptText() const = 0;
    virtual std::unique_ptr<PKCobaltMeadowsLoginThread> makeThread(
        std::string_view userName, std::string_view password) const = 0;
    virtual bool judgeAccount() = 0; // after a login that succeeded; says why in "status"
    void startLogin();

private:
    void onLoginEdited(std::string_view);
    void onThreadCompleted(std::string_view requestId);
    bool showsLogin() const { return _login.isFor(textForName("user"), textForName("pass")); }

    ServiceLogin _login;
    bool _isAccepted = false;
};
