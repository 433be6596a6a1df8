#pragma once

#include <string>

// Sends the crashes that earlier runs have left in that file, in the background, where an address is set.
// Deletes the file once they have arrived.
void sendCrashReport(const std::string& path);
