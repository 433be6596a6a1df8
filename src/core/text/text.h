#pragma once

#include <string>
#include <string_view>
#include <vector>

// Texts are UTF-8; positions and lengths are bytes unless a name says characters.

inline constexpr unsigned noLimit = 0xFFFFFFFF;

// An empty piece at the end is dropped; with a maximum, so is the rest of the text.
std::vector<std::string> splitString(std::string_view text, char delimiter, unsigned maximum = noLimit);
std::string joinStrings(std::string_view separator, const std::vector<std::string>& pieces);
// "Smith, Ann" gives the two names; without ", " the second is empty.
void splitAtCommaSpace(std::string_view text, std::string& first, std::string& second);

bool startsWith(std::string_view text, std::string_view prefix); // false for an empty prefix
bool startsWithNoCase(std::string_view text, std::string_view prefix); // true for an empty prefix
int compareNoCase(std::string_view a, std::string_view b); // by folded characters, all of Unicode
bool equalsIgnoreCase(std::string_view a, std::string_view b); // ASCII letters only
// Whether one of the first 1000 bytes starts an XML tag that begins with the word.
bool containsTag(std::string_view word, std::string_view data);

std::string toLowerCase(std::string_view); // ASCII letters only
void trimText(std::string&);
std::string trimmedText(std::string_view);
std::string asSentence(std::string_view reason); // with the full stop that most of the system's texts lack
void replaceAll(std::string& text, std::string_view searched, std::string_view replacement);
std::string leftCharacters(std::string_view text, unsigned characters);
std::string stripNumberSuffix(std::string_view name); // "Chart #2" gives "Chart"
// On entry length is the longest line wanted; on return start and length select the next line.
void nextWrappedLine(std::string_view text, unsigned& start, unsigned& length);
std::string trimTrailingZeros(std::string_view number); // "C" numbers; the user's go through trimNumberZeros

// In the "C" locale: leading blanks skipped, stops at the first byte that does not fit, 0 when nothing does.
double parseDouble(std::string_view);
