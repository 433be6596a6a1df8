#pragma once

#include <string_view>

// Logs a click that nobody takes, in debug builds: a mistyped key of a button or menu item would go
// unnoticed.
void reportUntakenClick(std::string_view sender, std::string_view key = {});
