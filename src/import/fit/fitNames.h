#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// What the numbers in FIT files are called. Makers and models without a name give an empty text.
std::string_view fitManufacturerName(uint16_t manufacturer);
std::string_view fitProductName(uint16_t manufacturer, uint16_t product);
std::string fitSwimStrokeName(uint8_t stroke);
