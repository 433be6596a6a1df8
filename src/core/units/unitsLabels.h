#pragma once

#include <string_view>
#include <vector>

// The labels of all units that PKAllUnits has from the start; some are empty.
std::vector<std::string_view> builtInUnitsLabels();
