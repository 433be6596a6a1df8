#pragma once

#include "core/objects/PKObject.h"

#include <cstdint>
#include <optional>
#include <vector>

// A stretch of an expression's text for the editors' colours, both ends included; positions count characters.
// The name tells the kind: number, operator, string, variable, function, date or time.
class PKExpressionToken : public PKObject {
public:
    PKExpressionToken(std::string_view kind, int first, int last)
        : PKObject(kind)
        , first(first)
        , last(last)
    {
    }
    int first;
    int last;
};

enum class TokenKind {
    Number,
    Operator,
    OpenParenthesis,
    CloseParenthesis,
    Comma,
    String,
    Variable,
    Function, // with the "(" after it
    OpenBrace,
    CloseBrace,
    Colon,
    Semicolon,
    Date, // the text is the day number
    Time, // the text is the number of seconds
    OpenBracket,
    CloseBracket
};

struct PKToken {
    TokenKind kind;
    std::string text;
};

// Cuts an expression into tokens, one at a time, and keeps what the editors show of it.
class PKTokenizer {
public:
    // Empty when the last evaluation succeeded.
    const std::string& errorText() const { return _errorText; }
    const std::vector<PKExpressionToken>& spans() const { return _spans; }
    const std::vector<std::pair<int, int>>& bracketPairs() const { return _bracketPairs; }

protected:
    void setText(std::string_view text);
    // Nothing at the end of the text and on an error, which then stands in the error text.
    std::optional<PKToken> nextToken();
    std::string characterText(uint32_t first, uint32_t count) const;
    bool isBlankAt(uint32_t position) const;
    uint32_t positionAfterBlanks() const;
    bool startsAssignment() const; // after a name
    bool isInNumber() const; // after a comma between digits: in half the world "0,5" is a half

    std::vector<std::string> _characters; // one UTF-8 character each
    uint32_t _position = 0;
    uint32_t _tokenStart = 0; // right after the token before the current one
    std::string _errorText;
    int _bracketDepth = 0; // inside braces and brackets "1:00:00" is a range, not a time
    std::vector<std::pair<int, int>> _bracketPairs;
    std::vector<PKExpressionToken> _spans;

private:
    // The byte at a position; 0 past the end and for characters of several bytes.
    char byteAt(uint32_t position) const;
    std::optional<PKToken> scanDigits(uint32_t start); // a date, a time or a number
    PKToken scanNumber(uint32_t start);
    PKToken scanIdentifier(uint32_t start);
    std::optional<PKToken> scanString(uint32_t start);
    PKToken operatorToken(uint32_t start, std::string text);
    void addSpan(std::string_view kind, uint32_t first, uint32_t last);
};
