#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Walking UTF-8 by characters. Positions and counts are those of UTF-16, as selections and tokens keep them.
// None of this needs the application object or the user's language, so that ordering and trimming agree on
// every thread and in every tool.

// Moves past one character. A byte that belongs to none comes out as a character of its own, so that damaged
// texts still differ from each other.
char32_t nextCharacter(std::string_view text, size_t& position);
char32_t foldCharacter(char32_t); // upper and lower case become the same
bool isBlankCharacter(char32_t);
bool isLetterOrDigit(char32_t); // of any script

uint32_t characterCount(std::string_view text);
// Clamped to the text; a limit inside a surrogate pair moves in front of it.
std::string_view characterRange(std::string_view text, uint32_t start, uint32_t count);

// "e" with a separate accent becomes "é". The buffer is used only by the rare text that needs it.
std::string_view composedText(std::string_view text, std::string& buffer);

bool startsWithFolded(std::string_view text, std::string_view prefix); // needs composed texts
void trimTextLeft(std::string&);
void trimTextRight(std::string&);
