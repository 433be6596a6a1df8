/*
 * Turns XML from outside into text and numbers, with missingValue standing for readings that are
 * unusable.
 */
#include "import/xmlValues.h"

#include "core/text.h"

#include <algorithm>

#include <tinyxml2.h>

std::string_view elementText(const tinyxml2::XMLElement* element)
{
    // The result points into the document's memory, so it must not outlive the document.
    const tinyxml2::XMLNode* first = element ? element->FirstChild() : nullptr;
    const tinyxml2::XMLText* text = first ? first->ToText() : nullptr;
    return text ? text->Value() : std::string_view();
}

double outsideNumber(double value)
{
    constexpr double largest = 1e15;
    // The sign does not matter to the limit: -1e15 is kept, while 2e15 becomes missing.
    return std::isfinite(value) && std::fabs(value) <= largest ? value : missingValue;
}

double outsideNumber(std::string_view text)
{
    const double value = parseDouble(text);
    // A zero is ambiguous, as it may be a real reading or a word, so only zeros go on to the check
    // below.
    if (value != 0)
        return outsideNumber(value);
    // What devices write without a reading: words as any other to parseDouble, and so 0.
    const std::string_view word = text.substr(std::min(text.find_first_not_of(" \t\r\n+-"), text.size()), 3);
    // For " -NaN" the word is "NaN", giving missing; for "0.0" it is "0.0", and the zero stays.
    return equalsIgnoreCase(word, "nan") || equalsIgnoreCase(word, "inf") ? missingValue : value;
}

bool parseXml(const std::string& bytes, tinyxml2::XMLDocument& document, std::string& error)
{
    if (bytes.empty()) {
        error = "File is empty.";
        return false;
    }
    if (document.Parse(bytes.data(), bytes.size()) == tinyxml2::XML_SUCCESS)
        return true;
    const char* detail = document.ErrorStr();
    error = detail && *detail ? detail : "Invalid file contents, unable to parse XML.";
    return false;
}
