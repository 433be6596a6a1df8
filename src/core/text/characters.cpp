/*
 * Reads UTF-8 one character at a time to count, cut, compare and trim texts. The walks rest on
 * nextCharacter, which moves on by at least one byte even over damaged input, so their loops end.
 * Folding and the letter test share one fixed locale for characters beyond ASCII, and composedText
 * alone asks the application object.
 */
#include "core/text/characters.h"

#include "core/app/PKApp.h"

#include <cwctype>
#include <locale.h>

// The position must lie inside the text.
char32_t nextCharacter(std::string_view text, size_t& position)
{
    const auto lead = uint8_t(text[position++]);
    if (lead < 0x80)
        return lead;
    // Damaged bytes land on 0xDC80 to 0xDCFF, lone surrogates that the checks below refuse as
    // decoded characters, so the two cannot be confused: byte 0xFF gives 0xDCFF.
    const char32_t damaged = 0xDC00 + lead;
    const unsigned following = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
    if (lead < 0xC2 || lead > 0xF4 || text.size() - position < following)
        return damaged;
    // The lead keeps five, four or three bits. For "é", C3 A9, 0xC3 & 0x1F is 3, and 3 << 6 | 0x29
    // is 0xE9.
    char32_t character = lead & (0x3F >> following);
    for (unsigned i = 0; i < following; ++i) {
        const auto byte = uint8_t(text[position + i]);
        if ((byte & 0xC0) != 0x80)
            return damaged;
        character = character << 6 | (byte & 0x3F);
    }
    // Indexed by the number of following bytes; refuses longer spellings than needed, as E0 80 80
    // for zero.
    constexpr char32_t shortest[] = { 0, 0x80, 0x800, 0x10000 };
    if (character < shortest[following] || character > 0x10FFFF
        || (character >= 0xD800 && character < 0xE000))
        return damaged;
    position += following;
    return character;
}

namespace {
// Orders stored maps alike on every machine, unlike the user's own locale. Null where it is missing.
locale_t unicodeLocale()
{
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return unicode;
}
} // namespace

char32_t foldCharacter(char32_t character)
{
    if (character < 0x80)
        return character >= 'A' && character <= 'Z' ? character + 32 : character;
    const locale_t unicode = unicodeLocale();
    if (!unicode)
        return character;
    // By way of the upper case, because some letters (the two Greek sigmas) share only that.
    return char32_t(towlower_l(towupper_l(wint_t(character), unicode), unicode));
}

bool isLetterOrDigit(char32_t character)
{
    if (character < 0x80)
        return (character >= '0' && character <= '9') || (character >= 'A' && character <= 'Z')
            || (character >= 'a' && character <= 'z');
    // Without the locale, letters beyond ASCII do not count.
    const locale_t unicode = unicodeLocale();
    return unicode && iswalnum_l(wint_t(character), unicode);
}

bool isBlankCharacter(char32_t c)
{
    return (c >= 9 && c <= 13) || c == 0x20 || c == 0x85 || c == 0xA0 || c == 0x1680
        || (c >= 0x2000 && c <= 0x200B) || c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F
        || c == 0x3000;
}

uint32_t characterCount(std::string_view text)
{
    uint32_t count = 0;
    for (size_t position = 0; position < text.size();)
        count += nextCharacter(text, position) > 0xFFFF ? 2 : 1;
    return count;
}

namespace {
size_t bytesOfCharacters(std::string_view text, uint32_t count)
{
    size_t position = 0;
    while (position < text.size() && count > 0) {
        size_t next = position;
        const uint32_t units = nextCharacter(text, next) > 0xFFFF ? 2 : 1;
        if (units > count)
            break;
        count -= units;
        position = next;
    }
    return position;
}

bool mayNeedComposing(std::string_view text)
{
    for (size_t position = 0; position < text.size();) {
        if (uint8_t(text[position]) < 0xCC) { // nothing below U+0300 joins with its neighbour
            ++position;
            continue;
        }
        const char32_t c = nextCharacter(text, position);
        // The voicing marks of kana, U+3099 and U+309A, fall between two of these ranges and so
        // still lead to composing.
        const bool standsAlone = (c >= 0x370 && c < 0x590) || (c >= 0x2000 && c < 0x2100)
            || (c >= 0x3000 && c < 0x3099) || (c >= 0x30A0 && c < 0xD800) || c == 0xFFFD;
        if (c >= 0x300 && !standsAlone)
            return true;
    }
    return false;
}
} // namespace

std::string_view characterRange(std::string_view text, uint32_t start, uint32_t count)
{
    const size_t first = bytesOfCharacters(text, start);
    // A plain sum would wrap when count is UINT32_MAX, which here reaches to the end.
    const uint32_t end = count > UINT32_MAX - start ? UINT32_MAX : start + count;
    return text.substr(first, bytesOfCharacters(text, end) - first);
}

// The result points into text or into buffer, so both must outlive it.
std::string_view composedText(std::string_view text, std::string& buffer)
{
    const PKApp* app = PKApp::current();
    if (!app || !mayNeedComposing(text))
        return text;
    buffer = app->composed(text);
    return buffer;
}

// Folded, with the apostrophe of keyboards in place of the one that phones write.
static char32_t searchedCharacter(char32_t character)
{
    return character == U'\u2019' ? U'\'' : foldCharacter(character);
}

bool startsWithFolded(std::string_view text, std::string_view prefix)
{
    size_t inText = 0;
    // Each text has its own position, so the order in which the two calls run does not matter.
    for (size_t inPrefix = 0; inPrefix < prefix.size();)
        if (inText == text.size()
            || searchedCharacter(nextCharacter(text, inText))
                != searchedCharacter(nextCharacter(prefix, inPrefix)))
            return false;
    return true;
}

void trimTextLeft(std::string& text)
{
    size_t first = 0;
    // next runs past the first character that is not blank, while first stays behind at its start.
    for (size_t next = 0; next < text.size() && isBlankCharacter(nextCharacter(text, next));)
        first = next;
    text.erase(0, first);
}

void trimTextRight(std::string& text)
{
    size_t end = text.size();
    while (end > 0) {
        size_t start = end - 1;
        while (start > 0 && end - start < 4 && (uint8_t(text[start]) & 0xC0) == 0x80)
            --start;
        size_t next = start;
        // A stray byte after a blank makes next stop short of end; it is kept, and trimming stops.
        if (!isBlankCharacter(nextCharacter(text, next)) || next != end)
            break;
        end = start;
    }
    text.resize(end);
}
