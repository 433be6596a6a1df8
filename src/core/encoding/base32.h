#pragma once

#include <string>
#include <string_view>

// "hello" gives "NBSWY3DP": letters and the digits 2 to 7, without padding. Empty above 256 MB.
std::string base32Encode(std::string_view bytes);
