#pragma once

#include <string>
#include <string_view>

class PKThread;

// Fetches what anybody may have: no token goes with it. It waits, so it is for that thread's body, and ends
// early when the thread should quit.
[[nodiscard]] bool downloadFile(
    std::string_view address, const PKThread&, std::string& bytes, std::string& error);
