/*
 * Splits, joins, trims, compares, replaces and wraps UTF-8 texts, and reads numbers from them.
 * Searching for ASCII bytes needs no decoding, since such a byte never occurs inside a longer
 * character. Where whole characters matter, as in startsWithNoCase, leftCharacters and the second
 * stage of compareNoCase, the text first goes through composedText with a local buffer.
 */
#include "core/text/text.h"

#include "core/text/characters.h"
#include "core/text/numbers.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>

namespace {
bool isSpace(char byte)
{
    // Bytes of longer UTF-8 characters fail both tests, whether char is signed or not.
    return byte == ' ' || (byte >= '\t' && byte <= '\r');
}

char lowerByte(char byte)
{
    return byte >= 'A' && byte <= 'Z' ? char(byte + 32) : byte;
}

int order(char32_t a, char32_t b)
{
    return a < b ? -1 : a > b;
}
} // namespace

std::vector<std::string> splitString(std::string_view text, char delimiter, unsigned maximum)
{
    std::vector<std::string> pieces;
    size_t start = 0;
    // "a,,b," gives "a", an empty piece and "b": after the last comma start equals the size, so
    // nothing more is added.
    for (size_t end; (end = text.find(delimiter, start)) != text.npos; start = end + 1) {
        pieces.emplace_back(text.substr(start, end - start));
        // The count is tested after a piece is added, so a maximum of 0 works like 1.
        if (pieces.size() >= maximum)
            return pieces;
    }
    if (start < text.size())
        pieces.emplace_back(text.substr(start));
    return pieces;
}

std::string joinStrings(std::string_view separator, const std::vector<std::string>& pieces)
{
    std::string joined;
    for (size_t i = 0; i < pieces.size(); ++i) {
        if (i > 0)
            joined += separator;
        joined += pieces[i];
    }
    return joined;
}

void splitAtCommaSpace(std::string_view text, std::string& first, std::string& second)
{
    std::string whole(text); // the text may lie in either result
    trimText(whole);
    second.clear();
    // Only the first ", " parts the text: "Smith, Ann, Dr" leaves "Ann, Dr" as the second name.
    if (const size_t comma = whole.find(", "); comma != whole.npos) {
        second = whole.substr(comma + 2);
        whole.resize(comma);
    }
    first = std::move(whole);
}

bool startsWith(std::string_view text, std::string_view prefix)
{
    return !prefix.empty() && text.starts_with(prefix);
}

bool startsWithNoCase(std::string_view text, std::string_view prefix)
{
    std::string textBuffer, prefixBuffer;
    return startsWithFolded(composedText(text, textBuffer), composedText(prefix, prefixBuffer));
}

// Works in two stages: a quick pass over equal ASCII letters and, where the first difference is
// not between plain letters, a second comparison from the start by composed and folded characters.
int compareNoCase(std::string_view a, std::string_view b)
{
    const size_t shared = std::min(a.size(), b.size());
    size_t i = 0;
    while (i < shared && uint8_t(a[i]) < 0x80 && (a[i] == b[i] || lowerByte(a[i]) == lowerByte(b[i])))
        ++i;
    // An accent that follows may still change the letter, so bytes decide only among plain letters.
    const auto isPlain = [](std::string_view text, size_t at) {
        // Combining accents begin at U+0300, whose first byte is 0xCC, so a lower byte after a
        // letter cannot change that letter. The end of a text counts as plain too.
        return at >= text.size()
            || (uint8_t(text[at]) < 0x80 && (at + 1 == text.size() || uint8_t(text[at + 1]) < 0xCC));
    };
    if (isPlain(a, i) && isPlain(b, i)) {
        // One text begins with the other here, and the shorter one comes first.
        if (i == shared)
            return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
        return order(uint8_t(lowerByte(a[i])), uint8_t(lowerByte(b[i])));
    }

    std::string bufferA, bufferB;
    a = composedText(a, bufferA);
    b = composedText(b, bufferB);
    size_t inA = 0, inB = 0;
    // nextCharacter moves inA and inB on separately, as equal characters may differ in their
    // number of bytes.
    while (inA < a.size() && inB < b.size())
        if (const int difference
            = order(foldCharacter(nextCharacter(a, inA)), foldCharacter(nextCharacter(b, inB))))
            return difference;
    // The text that has characters left is the greater one; with none left in either they are
    // equal.
    return int(inA < a.size()) - int(inB < b.size());
}

bool equalsIgnoreCase(std::string_view a, std::string_view b)
{
    // Only ASCII letters are folded, which never changes a length, so different sizes settle it.
    if (a.size() != b.size())
        return false;
    for (size_t i = 0; i < a.size(); ++i)
        if (lowerByte(a[i]) != lowerByte(b[i]))
            return false;
    return true;
}

bool containsTag(std::string_view word, std::string_view data)
{
    data = data.substr(0, 1000);
    // A zero byte ends the search; without one find gives npos and substr keeps everything.
    data = data.substr(0, data.find('\0'));
    if (word.empty())
        return false;
    // For "svg" in "<?xml?><svg>" the '?' differs, the search goes on behind the next '>', and the
    // second tag matches. Without a '>' tag becomes npos, the next find fails and the loop ends.
    for (size_t tag = data.find('<'); tag != data.npos; tag = data.find('<', tag)) {
        size_t matched = 0;
        for (++tag; tag < data.size() && lowerByte(data[tag]) == lowerByte(word[matched]); ++tag)
            if (++matched == word.size())
                return true;
        // The byte that differs counts as part of the tag, even a '>'.
        tag = data.find('>', std::min(tag + 1, data.size()));
    }
    return false;
}

std::string toLowerCase(std::string_view text)
{
    std::string lower(text);
    for (char& byte : lower)
        byte = lowerByte(byte);
    return lower;
}

void trimText(std::string& text)
{
    trimTextRight(text);
    trimTextLeft(text);
}

std::string trimmedText(std::string_view text)
{
    std::string trimmed(text);
    trimText(trimmed);
    return trimmed;
}

std::string asSentence(std::string_view reason)
{
    return std::string(reason) + (reason.ends_with('.') ? "" : ".");
}

void replaceAll(std::string& text, std::string_view searched, std::string_view replacement)
{
    // An empty search text would be found at every position without moving on, so it counts as no
    // hit.
    size_t hit = searched.empty() ? text.npos : text.find(searched);
    if (hit == text.npos)
        return;
    std::string result;
    size_t copied = 0;
    // The search continues behind each hit in the old text and never enters a replacement, so "a"
    // can become "aa" without an endless loop.
    for (; hit != text.npos; hit = text.find(searched, copied)) {
        result.append(text, copied, hit - copied);
        result += replacement;
        copied = hit + searched.size();
    }
    result.append(text, copied);
    // The text is overwritten last, so searched and replacement may be views into it.
    text = std::move(result);
}

std::string leftCharacters(std::string_view text, unsigned characters)
{
    std::string buffer;
    return std::string(characterRange(composedText(text, buffer), 0, characters));
}

std::string stripNumberSuffix(std::string_view name)
{
    // Digits go only together with a '#': "Chart 2" stays whole, while "Chart #" loses its mark. A
    // name of digits alone gives npos and stays.
    const size_t last = name.find_last_not_of("0123456789");
    std::string stripped(last != name.npos && name[last] == '#' ? name.substr(0, last) : name);
    trimText(stripped);
    return stripped;
}

// For the following line the caller passes start + length and the wanted length again. A length of
// 0 on return means that no text is left.
void nextWrappedLine(std::string_view text, unsigned& start, unsigned& length)
{
    size_t first = std::min<size_t>(start, text.size());
    // Line ends count as blanks, so empty lines before the next text are skipped as well.
    while (first < text.size() && isSpace(text[first]))
        ++first;

    size_t end = text.size(); // past the line's last byte
    const size_t lineBreak = std::min(text.find_first_of("\r\n", first), first + length);
    if (lineBreak < text.size()) {
        // lineBreak is the first byte that no longer fits, so a blank right there lets the full
        // line stand: "one two three" with length 7 gives "one two", with 6 only "one".
        size_t blank = lineBreak;
        while (blank > first && !isSpace(text[blank]))
            --blank;
        end = (blank > first ? blank : lineBreak) + 1;
        // A word longer than a line is cut, but never inside a character.
        while (end < text.size() && (uint8_t(text[end]) & 0xC0) == 0x80)
            ++end;
    }
    // This also takes off the line end that the + 1 above let in.
    while (end > first && isSpace(text[end - 1]))
        --end;
    start = unsigned(first);
    length = unsigned(end - first);
}

std::string trimTrailingZeros(std::string_view number)
{
    // Only zeros behind a point may go: "1.50" gives "1.5" and "2.00" gives "2", but "100" stays.
    if (number.find('.') != number.npos) {
        number = number.substr(0, number.find_last_not_of('0') + 1);
        if (number.ends_with('.'))
            number.remove_suffix(1);
    }
    return std::string(number);
}

double parseDouble(std::string_view text)
{
    while (!text.empty() && isSpace(text.front()))
        text.remove_prefix(1);
    // from_chars accepts no plus sign. The sign in "+-5" is left in place, so that the text fails
    // below and does not become -5.
    if (text.size() > 1 && text[0] == '+' && text[1] != '-')
        text.remove_prefix(1);
    // "inf" and "nan" are words here, not numbers.
    const size_t digits = text.find_first_not_of("-.");
    if (digits == text.npos || text[digits] < '0' || text[digits] > '9')
        return 0;
    double value = 0;
    // A text such as "--5" passes the check above but fails here, and value keeps its 0.
    const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), value);
    // from_chars leaves value alone here and does not tell too large from too small; strtod does,
    // with infinity for the former.
    if (failure == std::errc::result_out_of_range) {
        // Too large is missing, too small is 0.
        value = std::strtod(std::string(text.data(), end).c_str(), nullptr);
        return finiteOrMissing(value);
    }
    return value;
}
