#pragma once

#include <string_view>

// A mistyped key of a button or of a menu's item would do nothing and say nothing, so debug builds log it.
void reportUntakenClick(std::string_view sender, std::string_view key = {});
