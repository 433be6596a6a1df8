/*
 * Compares, searches, cuts and changes UTF-8 text by characters instead of bytes. Searching,
 * counting, cutting and replacing first pass their text through composedText, so that a letter
 * with a separate accent matches the same letter in one piece. Positions and counts therefore
 * belong to the composed text, not to the caller's bytes. Trimming, blank tests and changes of
 * case take the text as it is.
 */
#include "core/text/characters.h"
#include "core/text/text.h"
#include "platform/app/PACoreApp.h"
#include "platform/qtTexts.h"

namespace {
// Sorts like UTF-16, which puts the characters above U+FFFF in front of U+E000.
int wideOrder(char byte)
{
    // U+E000 starts with EE and counts as 494, U+1F600 starts with F0 and counts as 240, so the
    // second sorts first. Other bytes keep their value.
    const auto lead = uint8_t(byte);
    return lead == 0xEE || lead == 0xEF ? lead + 0x100 : lead;
}
} // namespace

std::string PACoreApp::composed(std::string_view text) const
{
    // Bytes that are no UTF-8 would all become the same character, and two names the same.
    const QString decoded = toQString(text);
    if (decoded.contains(QChar::ReplacementCharacter))
        return std::string(text);
    return decoded.normalized(QString::NormalizationForm_C).toStdString();
}

int PACoreApp::compareNoCase(std::string_view a, std::string_view b) const
{
    return ::compareNoCase(a, b);
}

int PACoreApp::compare(std::string_view a, std::string_view b) const
{
    // The views a and b may point into these buffers from here on, so the buffers have to live
    // until the last comparison.
    std::string bufferA, bufferB;
    a = composedText(a, bufferA);
    b = composedText(b, bufferB);
    const auto [inA, inB] = std::mismatch(a.begin(), a.end(), b.begin(), b.end());
    // Where one text is the beginning of the other, the shorter sorts first: "ab" and "abc" give 0
    // - 1 = -1, equal texts 0 - 0.
    if (inA == a.end() || inB == b.end())
        return int(inA != a.end()) - int(inB != b.end());
    return wideOrder(*inA) - wideOrder(*inB);
}

int PACoreApp::find(std::string_view text, std::string_view part) const
{
    std::string textBuffer, partBuffer;
    text = composedText(text, textBuffer);
    const size_t found = text.find(composedText(part, partBuffer));
    // The byte offset becomes a character index: in "née" the "e" is at byte 3, behind two
    // characters, which gives 2.
    return found == text.npos ? -1 : int(::characterCount(text.substr(0, found)));
}

int PACoreApp::findNoCase(std::string_view text, std::string_view part) const
{
    std::string textBuffer, partBuffer;
    text = composedText(text, textBuffer);
    part = composedText(part, partBuffer);
    // An empty part is never found here, whereas find() reports it at 0.
    if (part.empty())
        return -1;
    // Tries the start of each character only, so that no match begins inside one.
    for (size_t position = 0; position < text.size(); nextCharacter(text, position))
        if (startsWithFolded(text.substr(position), part))
            return int(::characterCount(text.substr(0, position)));
    return -1;
}

int PACoreApp::characterCount(std::string_view text) const
{
    std::string buffer;
    return int(::characterCount(composedText(text, buffer)));
}

std::string PACoreApp::substring(std::string_view text, int start, int count) const
{
    std::string buffer;
    // A negative start counts as 0, and a negative count takes all the rest.
    return std::string(characterRange(
        composedText(text, buffer), uint32_t(std::max(start, 0)), count < 0 ? noLimit : uint32_t(count)));
}

std::vector<std::string> PACoreApp::characters(std::string_view text) const
{
    std::string buffer;
    text = composedText(text, buffer);
    std::vector<std::string> all;
    for (size_t position = 0; position < text.size();) {
        const size_t start = position;
        nextCharacter(text, position);
        all.emplace_back(text.substr(start, position - start));
    }
    return all;
}

std::string PACoreApp::removeCharacters(std::string_view text, std::string_view unwanted) const
{
    std::string result;
    // Both texts are split by characters(), so they are compared in composed form, and the result
    // is composed as well.
    const auto unwantedCharacters = characters(unwanted);
    for (const std::string& character : characters(text))
        if (std::find(unwantedCharacters.begin(), unwantedCharacters.end(), character)
            == unwantedCharacters.end())
            result += character;
    return result;
}

void PACoreApp::replace(std::string& text, std::string_view from, std::string_view to) const
{
    std::string textBuffer, fromBuffer;
    // Another address means that the composed text is in the buffer. Otherwise the view is the
    // text itself, and there is nothing to copy.
    if (const std::string_view whole = composedText(text, textBuffer); whole.data() != text.data())
        text = whole;
    replaceAll(text, composedText(from, fromBuffer), to);
}

void PACoreApp::trimLeft(std::string& text) const
{
    trimTextLeft(text);
}

void PACoreApp::trimRight(std::string& text) const
{
    trimTextRight(text);
}

bool PACoreApp::isBlank(std::string_view text) const
{
    // Stops at the first character that is not blank; an empty text counts as blank.
    for (size_t position = 0; position < text.size();)
        if (!isBlankCharacter(nextCharacter(text, position)))
            return false;
    return true;
}

std::string PACoreApp::lower(std::string_view text) const
{
    return toQString(text).toLower().toStdString();
}

std::string PACoreApp::upper(std::string_view text) const
{
    return toQString(text).toUpper().toStdString();
}

std::string PACoreApp::textFromLegacyBytes(std::string_view bytes) const
{
    // Windows-1252 from 80 to 9F; the five bytes without a meaning stay control characters.
    static constexpr char16_t specials[] = { 0x20AC, 0x81, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
        0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D, 0x017D, 0x8F, 0x90, 0x2018, 0x2019, 0x201C, 0x201D,
        0x2022, 0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D, 0x017E, 0x0178 };
    std::string text;
    for (size_t position = 0; position < bytes.size();) {
        const size_t start = position;
        const char32_t character = nextCharacter(bytes, position);
        // A step of several bytes was a UTF-8 character and is kept as it is, like ASCII. What
        // remains are single bytes from 80 up, read as legacy characters: a lone E9 becomes
        // U+00E9.
        if (position - start > 1 || character < 0x80)
            text += bytes.substr(start, position - start);
        else if (const auto byte = uint8_t(bytes[start]); byte < 0xA0)
            text += QString(QChar(specials[byte - 0x80])).toStdString();
        else
            text += QString(QChar(byte)).toStdString();
    }
    return text;
}
