#pragma once

#include "charts/definitions/seriesUnits.h"
#include "expression/PKTokenizer.h"

// What can be told of an expression without computing a value. Positions count UTF-16 units, as editors do.
struct ExpressionCheck {
    std::string error; // empty when there is none
    // Empty where any fit: on the x axis for one value and for a formula of x, on both for a plain number.
    SeriesUnits units;
    std::vector<PKExpressionToken> tokens;
    std::vector<std::pair<int, int>> bracketPairs; // inner ones first
};

// Where the tokenizer's characters begin in the typed text, in UTF-16 units, and where the last ends: a
// letter with a separate accent is one character of two units.
std::vector<int> utf16Offsets(std::string_view);

// Checks over a whole athlete or workout; answers nothing for other documents.
std::optional<ExpressionCheck> checkExpression(std::string_view, PKDocumentBase*);
