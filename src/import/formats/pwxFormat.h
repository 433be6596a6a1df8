#pragma once

#include "core/keys.h"

#include <span>
#include <string>
#include <string_view>

// What PWX files call the values of a sample, for the reader and the exporter.
struct PwxValue {
    std::string_view element;
    std::string_view channel;
    double stored; // what is stored for a 1 in the file
    enum class Form { Whole, Rounded, Degrees, Plain } form;
};

// In the order in which a sample lists them. Two channels share an element; it is read into the second one.
std::span<const PwxValue> pwxValues();
const PwxValue* pwxValueForElement(std::string_view element);

// How the exporter signs its files. Only these tell how long she stopped: other programs always write 0.
inline constexpr const char* pwxCreator = "ZEQ";

std::string_view pwxSportFromText(std::string_view text);
std::string_view pwxTextFromSport(std::string_view sport);
