#pragma once

#include "charts/definitions/seriesUnits.h"
#include "expression/PKTokenizer.h"

class PKDataSeriesConfig;

// What can be told of an expression without computing a value. Positions count UTF-16 units, as editors do.
struct ExpressionCheck {
    std::string error; // empty when there is none
    SeriesUnits units;
    std::vector<PKExpressionToken> tokens;
    std::vector<std::pair<int, int>> bracketPairs; // inner ones first
};

// 0, and where each character of the tokenizer ends in the text as it was typed: a letter and its separate
// accent are one character and two units.
std::vector<int> utf16Offsets(std::string_view);

// Over a whole athlete or workout; nothing for any other document.
std::optional<ExpressionCheck> checkExpression(std::string_view, PKDocumentBase*);

// For a series with a new expression. What the user has chosen stays where the expression has no units, or
// the same under another label.
void takeUnits(PKDataSeriesConfig&, const SeriesUnits& answered);
