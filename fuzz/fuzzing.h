#pragma once

#include <string_view>

// Does with the bytes what an import does with a file of that type: reads its date, then loads it.
void importBytes(std::string_view bytes, std::string_view type);
