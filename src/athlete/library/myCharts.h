#pragma once

#include <memory>
#include <string>
#include <string_view>

class PKPanelConfig;

// Where My Charts keeps that chart for a kind of document; empty without a library.
std::string myChartsPath(std::string_view kind, std::string_view fileName);
// A copy of its definition. Null when My Charts has none that opens.
std::unique_ptr<PKPanelConfig> myChartsDefinition(std::string_view kind, std::string_view fileName);
