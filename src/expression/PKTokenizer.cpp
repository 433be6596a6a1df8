/*
 * Turns the text of an expression into tokens, one at a time, after setText has split it into
 * characters and cleared the state of the text before. nextToken skips blanks, looks at one
 * character and hands longer tokens to a scan function, which moves _position past what it took
 * and notes a span for the editors. Positions count characters, not bytes. An empty result means
 * the end or an error, and only _errorText tells which. _bracketDepth is only reset and read here,
 * so a deriving class that wants ranges inside brackets has to count it.
 */
#include "expression/PKTokenizer.h"

#include "core/app/PKApp.h"
#include "core/text/formatString.h"
#include "core/text/text.h"
#include "core/units/timeUnits.h"

namespace {
bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

bool isLetter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// Whether a text is meant as a date: "2026-11-31" must not pass for 1984.
bool hasYear(std::string_view text, char separator)
{
    const auto groups = splitString(text, separator);
    const auto isYear = [](const std::string& group) {
        return group.size() == 4 && (group.starts_with("19") || group.starts_with("20"));
    };
    // The middle group may go up to 31 as well, since 12/31/2026 has the day there. Groups of two
    // digits compare as text in the order of their numbers.
    const auto isDay
        = [](const std::string& group) { return group.size() == 1 || (group.size() == 2 && group <= "31"); };
    return groups.size() == 3 && isDay(groups[1])
        && ((separator == '-' && isYear(groups[0]) && isDay(groups[2]))
            || (isYear(groups[2]) && isDay(groups[0])));
}
} // namespace

void PKTokenizer::setText(std::string_view text)
{
    _characters = PKApp::current()->characters(text);
    _position = 0;
    _tokenStart = 0;
    _errorText.clear();
    _bracketDepth = 0;
    _spans.clear();
    _bracketPairs.clear();
}

std::string PKTokenizer::characterText(uint32_t first, uint32_t count) const
{
    std::string text;
    // Comparing the distance from first, not first + count, keeps a large count from wrapping
    // around in 32 bits. A range past the end is cut short.
    for (size_t i = first; i < _characters.size() && i - first < count; ++i)
        text += _characters[i];
    return text;
}

char PKTokenizer::byteAt(uint32_t position) const
{
    // The 0 past the end lets callers look ahead without a bounds test, as it is no digit, letter
    // or operator.
    return position < _characters.size() && _characters[position].size() == 1 ? _characters[position][0] : 0;
}

bool PKTokenizer::isBlankAt(uint32_t position) const
{
    return position < _characters.size() && PKApp::current()->isBlank(_characters[position]);
}

uint32_t PKTokenizer::positionAfterBlanks() const
{
    uint32_t position = _position;
    while (isBlankAt(position))
        ++position;
    return position;
}

bool PKTokenizer::startsAssignment() const
{
    return characterText(positionAfterBlanks(), 2) == ":=";
}

bool PKTokenizer::isInNumber() const
{
    // Holds only right after the comma was taken: in "0,5" the number's span ends at 0 and
    // _position is 2. A blank on either side of the comma breaks the match, so "0, 5" stays two
    // values.
    return !_spans.empty() && _spans.back().name() == "number" && _spans.back().last + 2 == int(_position)
        && isDigit(byteAt(_position));
}

void PKTokenizer::addSpan(std::string_view kind, uint32_t first, uint32_t last)
{
    _spans.emplace_back(kind, int(first), int(last));
}

std::optional<PKToken> PKTokenizer::nextToken()
{
    _position = positionAfterBlanks();
    if (_position >= _characters.size())
        return std::nullopt;

    const uint32_t start = _position++;
    const char c = byteAt(start);
    const char next = byteAt(_position);
    // byteAt gives 0 for a character of several bytes, so it is reported here as a whole; the %c
    // below gets single bytes only.
    if (c < 0x20) {
        _errorText = formatString("Unexpected '%s'.", _characters[start]);
        return std::nullopt;
    }
    // Takes the second character only if it matches, so the tests for <> and <= can follow each
    // other.
    const auto longer = [&](char second) { return next == second && ++_position; };

    switch (c) {
    case '(':
        return PKToken { TokenKind::OpenParenthesis, "(" };
    case ')':
        return PKToken { TokenKind::CloseParenthesis, ")" };
    case ',':
        return PKToken { TokenKind::Comma, "," };
    case ';':
        return PKToken { TokenKind::Semicolon, ";" };
    case '[':
        return PKToken { TokenKind::OpenBracket, "[" };
    case ']':
        return PKToken { TokenKind::CloseBracket, "]" };
    case '{':
        return PKToken { TokenKind::OpenBrace, "{" };
    case '}':
        return PKToken { TokenKind::CloseBrace, "}" };
    case '*':
    case '+':
    case '-':
    case '/':
    case '^':
        return operatorToken(start, std::string(1, c));
    case '=':
        return operatorToken(start, longer('=') ? "==" : "=");
    case '!':
        return operatorToken(start, longer('=') ? "!=" : "!");
    case '<':
        return operatorToken(start, longer('>') ? "<>" : longer('=') ? "<=" : "<");
    case '>':
        return operatorToken(start, longer('=') ? ">=" : ">");
    case ':':
        if (longer('='))
            return operatorToken(start, ":=");
        return PKToken { TokenKind::Colon, ":" };
    case '&':
    case '|':
        if (longer(c))
            return operatorToken(start, std::string(2, c));
        break;
    case '"':
        return scanString(start);
    default:
        if (isDigit(c) || c == '.')
            return scanDigits(start);
        if (isLetter(c) || c == '_' || c == '@')
            return scanIdentifier(start);
    }
    _errorText = formatString("Unexpected '%c'.", c);
    return std::nullopt;
}

PKToken PKTokenizer::operatorToken(uint32_t start, std::string text)
{
    addSpan("operator", start, _position - 1);
    return { TokenKind::Operator, std::move(text) };
}

// There is no escape: the next double quote ends the text. The token leaves the quotes out, while
// the span includes both.
std::optional<PKToken> PKTokenizer::scanString(uint32_t start)
{
    std::string text;
    while (_position < _characters.size()) {
        const std::string& character = _characters[_position++];
        if (character == "\"") {
            addSpan("string", start, _position - 1);
            return PKToken { TokenKind::String, std::move(text) };
        }
        text += character;
    }
    _errorText = "Missing matching double quote \".";
    return std::nullopt;
}

// Three groups of digits with one separator may be a date or a time. The units decide, so that a date is
// written here as everywhere else.
std::optional<PKToken> PKTokenizer::scanDigits(uint32_t start)
{
    unsigned groups = 0;
    char separator = 0;
    bool inGroup = false;
    uint32_t end = start;
    for (;; ++end) {
        const char c = byteAt(end);
        if (isDigit(c)) {
            groups += !inGroup;
            inGroup = true;
            continue;
        }
        if (!inGroup || !(c == '-' || c == '.' || c == '/' || c == ':'))
            break;
        if (separator && c != separator) {
            if (c != '.')
                break;
            continue; // the fraction in 1:02:03.5
        }
        if (groups == 3)
            break;
        separator = c;
        inGroup = false;
    }
    // scanNumber goes on from _position, still one past start, so nothing may move _position
    // before a date or time is accepted. With two groups, as in 10-3, only the 10 is taken and the
    // minus follows as an operator.
    if (groups != 3 || (separator == ':' && _bracketDepth))
        return scanNumber(start);

    const std::string text = characterText(start, end - start);
    if (separator == ':') {
        const double seconds = expressionDurationUnits().parseDisplay(text);
        if (isMissingValue(seconds))
            return scanNumber(start);
        _position = end;
        addSpan("time", start, end - 1);
        return PKToken { TokenKind::Time, formatStringLocale("%.3f", seconds) };
    }
    const double day = PKApp::current()->unitsByName("DATE").parseDisplay(text);
    if (isMissingValue(day)) {
        // Without a year, a rejected 10-3-2 goes on as a subtraction, beginning with the number
        // 10.
        if (!hasYear(text, separator))
            return scanNumber(start);
        _errorText = formatString("%s is no date.", text);
        return std::nullopt;
    }
    _position = end;
    addSpan("date", start, end - 1);
    return PKToken { TokenKind::Date, formatStringLocale("%u", roundToUnsigned(day)) };
}

PKToken PKTokenizer::scanNumber(uint32_t start)
{
    bool hasPoint = byteAt(start) == '.';
    // One point at most: 1.2.3, if it is no date, yields 1.2 and then .3.
    for (; isDigit(byteAt(_position)) || (byteAt(_position) == '.' && !hasPoint); ++_position)
        hasPoint = hasPoint || byteAt(_position) == '.';
    addSpan("number", start, _position - 1);
    return { TokenKind::Number, characterText(start, _position - start) };
}

PKToken PKTokenizer::scanIdentifier(uint32_t start)
{
    for (char c = byteAt(_position); isLetter(c) || isDigit(c) || c == '_'; c = byteAt(_position))
        ++_position;
    std::string name = characterText(start, _position - start);
    const std::string keyword = toLowerCase(name);
    // Tested before the parenthesis, so that not (x) is an operator and no function call. The text
    // is passed on in lower case, whatever was typed.
    if (keyword == "and" || keyword == "or" || keyword == "not" || keyword == "in")
        return operatorToken(start, keyword);
    const uint32_t last = _position - 1;
    // The parenthesis is taken along, even after blanks, so no OpenParenthesis token follows and
    // the reader has to count the function itself as the opening one. The span still ends with the
    // name.
    if (const uint32_t next = positionAfterBlanks(); byteAt(next) == '(') {
        _position = next + 1;
        addSpan("function", start, last);
        return { TokenKind::Function, std::move(name) };
    }
    addSpan("variable", start, last);
    return { TokenKind::Variable, std::move(name) };
}
