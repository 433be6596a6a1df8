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

// Where the tokenizer's characters begin in the typed text, in UTF-16 units, and where the last ends: a
// letter with a separate accent is one character of two units.
std::vector<int> utf16Offsets(std::string_view);

// Checks over a whole athlete or workout; answers nothing for other documents.
std::optional<ExpressionCheck> checkExpression(std::string_view, PKDocumentBase*);

// Gives a series the units of its new expression. The user's choice stays where the expression has none, or
// the same under another label.
void takeUnits(PKDataSeriesConfig&, const SeriesUnits& answered);
