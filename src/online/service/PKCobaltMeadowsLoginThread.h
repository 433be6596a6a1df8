#pragma once

#include "athlete/library/PKCobaltMeadowsAccount.h"
#include "core/objects/PKThread.h"

class PKJsonMember;
class PKMailbox;

// Checks a user's name and password with the service, for a dialog. At its end it posts (its name,
// "completed", its request id), unless it was told to quit; from then on its results may be read.
class PKCobaltMeadowsLoginThread : public PKThread {
public:
    PKCobaltMeadowsLoginThread(std::string_view name, std::shared_ptr<PKMailbox> target,
        std::string_view userName, std::string_view password);
    void run() override;

    // Call this before the start to use the stored password where none was given; the account then holds it.
    void useStoredPassword() { _usesStoredPassword = true; }

    const std::string& requestId() const { return identifier(); }
    const std::string& errorText() const { return _errorText; }
    // Its user id stays 0 when the login failed, also where the service said no reason.
    const PKCobaltMeadowsAccount& account() const { return _account; }

protected:
    virtual void userFound(const PKJsonMember&) { }

private:
    void logIn();

    std::shared_ptr<PKMailbox> _target;
    bool _usesStoredPassword = false;
    std::string _errorText;
    PKCobaltMeadowsAccount _account;
};
