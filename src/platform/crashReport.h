#pragma once

#include <string>

// From now on a crash leaves its backtrace at the end of that file, for the user to send in; nothing is sent
// from here. The folder must exist. False when the file's name is too long.
bool installCrashReport(const std::string& path, const std::string& version);
