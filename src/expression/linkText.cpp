#include "expression/linkText.h"

#include <charconv>

namespace {
// A tab in a name would shift the fields after it, a line break would end the row of a report.
void appendField(std::string& text, std::string_view field)
{
    for (char c : field)
        text += c == '\t' || c == '\r' || c == '\n' ? ' ' : c;
}

void appendNumber(std::string& text, double number)
{
    char buffer[400]; // room for every finite double
    const auto end = std::to_chars(buffer, buffer + sizeof buffer, number, std::chars_format::fixed, 6).ptr;
    text.append(buffer, end);
}
} // namespace

std::string PKLinkText::text() const
{
    std::string text;
    appendField(text, path);
    text += '\t';
    appendField(text, name);
    text += '\t';
    appendNumber(text, start);
    text += '\t';
    appendNumber(text, length);
    return text;
}
