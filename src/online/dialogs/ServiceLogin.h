#pragma once

#include "online/service/PKCobaltMeadowsAthleteThread.h"

// The newest login of a dialog page. Starting another drops the one before without waiting for its end.
class ServiceLogin {
public:
    static constexpr const char* progressText = "Logging in to CobaltMeadows...";
    static constexpr const char* successText = "The username and password are valid.";

    void start(std::unique_ptr<PKCobaltMeadowsLoginThread>);
    void forget() { *this = {}; }
    // Whether the service has accepted these words, or is being asked. What has failed is worth another try:
    // the service may be back.
    bool isFor(std::string_view userName, std::string_view password) const;
    bool hasTried(std::string_view userName, std::string_view password) const;
    // Call this at the "completed" of a login thread. False when that login was dropped meanwhile.
    bool takeAnswer(std::string_view requestId);

    bool isRunning() const { return bool(_thread); }
    bool hasSucceeded() const { return _account.userId != 0; }
    const std::string& errorText() const { return _errorText; }
    const std::string& password() const { return _password; } // a stored one is known with the answer
    // Empty until it has succeeded
    const PKCobaltMeadowsAccount& account() const { return _account; }
    const std::vector<PKCobaltMeadowsAthlete>& athletes() const { return _athletes; }

private:
    std::unique_ptr<PKCobaltMeadowsLoginThread, PKQuitAndDelete> _thread;
    std::string _userName;
    std::string _password;
    std::string _errorText;
    PKCobaltMeadowsAccount _account;
    std::vector<PKCobaltMeadowsAthlete> _athletes;
};
