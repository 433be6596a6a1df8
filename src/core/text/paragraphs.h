#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

// Texts of several paragraphs, with blank lines between

// Trimmed, with "\n" at the end of each line: so texts are compared that come from several programs.
std::string comparableText(std::string_view);
std::string joinParagraphs(std::string_view first, std::string_view second);
// Those paragraphs of the text that none of the others has. Blanks at the edges of a line make no difference.
std::string paragraphsNotIn(std::initializer_list<std::string_view> others, std::string_view text);
// Merges what somebody typed with others' changes to the same text: paragraphs that they deleted stay away,
// and their new ones follow at the end.
std::string mergeTyped(std::string_view typed, std::string_view before, std::string_view now);
