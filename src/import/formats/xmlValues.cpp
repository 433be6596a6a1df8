/*
 * Reads text from tinyxml2 elements without asking callers to check for null, and turns a file's
 * bytes into a parsed document by way of UTF-8.
 */
#include "import/formats/xmlValues.h"

#include "core/app/PKApp.h"

#include <tinyxml2.h>

std::string_view elementText(const tinyxml2::XMLElement* element)
{
    const tinyxml2::XMLNode* first = element ? element->FirstChild() : nullptr;
    const tinyxml2::XMLText* text = first ? first->ToText() : nullptr;
    // The view points into the document's own memory, so it must not outlive the document or a
    // change to this text.
    return text ? text->Value() : std::string_view();
}

std::string_view trimmedElementText(const tinyxml2::XMLElement* element)
{
    constexpr std::string_view blanks = " \t\r\n";
    const std::string_view text = elementText(element);
    const size_t first = text.find_first_not_of(blanks);
    // In " 12\n" the digits stand at 1 and 2, so 2 - 1 + 1 = 2 characters stay.
    return first == text.npos ? std::string_view()
                              : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

bool parseXml(const std::string& bytes, tinyxml2::XMLDocument& document, std::string& error)
{
    if (bytes.empty()) {
        error = "File is empty.";
        return false;
    }
    // The parser takes every file for UTF-8, also those that say that they are not.
    const std::string text = PKApp::current()->textFromLegacyBytes(bytes);
    if (document.Parse(text.data(), text.size()) == tinyxml2::XML_SUCCESS)
        return true;
    error = "The file is damaged or cut short.";
    return false;
}
