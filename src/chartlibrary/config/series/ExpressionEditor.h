#pragma once

#include "chartlibrary/config/series/checkExpression.h"

class PKTextEditWidget;

// The user's choice, for all charts
bool isSyntaxColoringOn();
void toggleSyntaxColoring();

// Makes a text edit one for expressions: plain quotes, coloured tokens, and a line under the brackets around
// the caret.
class ExpressionEditor {
public:
    ExpressionEditor(PKTextEditWidget&, PKDocumentBase*);

    void textChanged();
    // These two use the tokens and brackets that textChanged found.
    void markBrackets();
    void color();

private:
    void straightenQuotes();

    PKTextEditWidget& _edit;
    PKDocumentBase* _document;
    ExpressionCheck _check;
};
