#pragma once

#include <string>
#include <string_view>

// Keeps the service password from being read over a shoulder; it is no encryption. Applying it twice gives
// the text back.
std::string scrambleText(std::string_view text);
