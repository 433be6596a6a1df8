#pragma once

#include <string>

// Sends what an earlier run has left in that file, in the background, where an address for it is set. The
// file goes once it has arrived.
void sendCrashReport(const std::string& path);
