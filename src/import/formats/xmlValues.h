#pragma once

#include "import/formats/fillWorkout.h"

#include <string>
#include <string_view>

namespace tinyxml2 {
class XMLDocument;
class XMLElement;
} // namespace tinyxml2

// The text that an element begins with; empty for null and for elements that begin with another one.
std::string_view elementText(const tinyxml2::XMLElement*);
// The same without the white space around it, which programs that indent their files put there.
std::string_view trimmedElementText(const tinyxml2::XMLElement*);

inline double numberOf(const tinyxml2::XMLElement* element)
{
    return outsideNumber(elementText(element));
}

// Parses a whole file. False and a text for the user when it is no XML.
bool parseXml(const std::string& bytes, tinyxml2::XMLDocument&, std::string& error);
