#pragma once

#include <string>

// The file "accounts" in the data folder, for desktops without a keyring. It hides a password from a glance
// and does not protect it; only its owner may read it.
std::string passwordInAccountsFile(const std::string& userName); // empty when there is none
// An empty password takes the entry out, and the file goes with its last one.
void setPasswordInAccountsFile(const std::string& userName, const std::string& password);
