#pragma once

#include <string>
#include <string_view>

class PKThread;

// Fetches a public file, without a token. Call it in the thread's body: it waits, and ends early when the
// thread should quit.
[[nodiscard]] bool downloadFile(
    std::string_view address, const PKThread&, std::string& bytes, std::string& error);
