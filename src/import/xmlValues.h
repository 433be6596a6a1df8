#pragma once

#include "core/numbers.h"

#include <string>
#include <string_view>

namespace tinyxml2 {
class XMLDocument;
class XMLElement;
} // namespace tinyxml2

// The text that an element begins with; empty for null and for elements that begin with another one.
std::string_view elementText(const tinyxml2::XMLElement*);

// A number from outside: what is not finite, or larger than any measurement, counts as absent.
double outsideNumber(double);
double outsideNumber(std::string_view text);
inline double numberOf(const tinyxml2::XMLElement* element)
{
    return outsideNumber(elementText(element));
}

// Parses a whole file. Null, or a text for the user.
bool parseXml(const std::string& bytes, tinyxml2::XMLDocument&, std::string& error);

// Three decimals, as times are kept.
inline double toMilliseconds(double seconds)
{
    return roundToDecimals(Exponent(-3), seconds);
}
