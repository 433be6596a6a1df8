/*
 * Keeps the look of a text edit in step with its expression. Each text change straightens the
 * quotes, checks the expression and keeps the result, from which bracket underlines and token
 * colours are drawn until the next change. Caret moves and new color settings can thus be shown
 * without another check.
 */
#include "chartlibrary/config/series/ExpressionEditor.h"

#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKApp.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/interfaceColors.h"

namespace {

struct TokenColors {
    std::string_view kind;
    std::string_view onDark;
    std::string_view onLight;
};
constexpr TokenColors tokenColors[] = {
    { "operator", "#BBBBBB", "#444444" },
    { "string", "#FF483D", "#D93D34" },
    { "number", "#FF9900", "#D98200" },
    { "date", "#FFFF00", "#836C28" },
    { "time", "#FFFF00", "#836C28" },
    { "function", "#0077FF", "#0065D9" },
    { "variable", "#00FFFF", "#009B9B" },
};
constexpr int darkAppearance = 0;
constexpr std::string_view coloringSetting = "syntax";

} // namespace

bool isSyntaxColoringOn()
{
    // Any stored value but "no" counts as on.
    return storedViewSetting(coloringSetting, coloringSetting) != "no";
}

void toggleSyntaxColoring()
{
    storeViewSetting(coloringSetting, coloringSetting, isSyntaxColoringOn() ? "no" : "yes");
}

ExpressionEditor::ExpressionEditor(PKTextEditWidget& edit, PKDocumentBase* document)
    : _edit(edit)
    , _document(document)
{
    edit.nativeWidget()->setWantsReturn(true);
    edit.nativeWidget()->setFont(PKApp::current()->font(100, false, false, true));
}

void ExpressionEditor::textChanged()
{
    // The check must read the straightened text, and the last two calls draw from its result.
    // Where it gives none, an empty check clears the old marks.
    straightenQuotes();
    _check = checkExpression(_edit.text(), _document).value_or(ExpressionCheck());
    markBrackets();
    color();
}

// Texts pasted from word processors and web pages have curled quotes, which no expression knows.
void ExpressionEditor::straightenQuotes()
{
    const std::string text = _edit.text();
    PKNativeTextEditWidget& peer = *_edit.nativeWidget();
    const int caret = peer.caretPosition();
    for (const std::string_view quote : { "“", "”" })
        for (size_t at = text.find(quote); at != text.npos; at = text.find(quote, at + 1)) {
            // Curled and plain quotes both take one UTF-16 unit, so offsets from the old text, and
            // the caret, still hold after each replacement.
            peer.setSelection(utf16Offsets(std::string_view(text).substr(0, at)).back(), 1);
            peer.insertText("\"");
            peer.setSelection(caret, 0);
        }
}

void ExpressionEditor::markBrackets()
{
    PKNativeTextEditWidget& peer = *_edit.nativeWidget();
    // The size in bytes is never below that in UTF-16 units, so the range reaches the end.
    peer.setRangeUnderline(0, int(_edit.text().size()), false);
    const int caret = peer.caretPosition();
    // Both ends count: with brackets at 3 and 8, the carets 3 to 8 mark them and 9 does not. The
    // first such pair wins.
    for (const auto& [open, close] : _check.bracketPairs)
        if (open <= caret && caret <= close) {
            peer.setRangeUnderline(open, open, true);
            peer.setRangeUnderline(close, close, true);
            return;
        }
}

void ExpressionEditor::color()
{
    const PKApp& app = *PKApp::current();
    PKNativeTextEditWidget& peer = *_edit.nativeWidget();
    // Tokens of a kind that is not in the table keep this color, as does the whole text when
    // coloring is off.
    peer.setRangeTextColor(0, int(_edit.text().size()), app.paletteColor(InterfaceColor::fieldText));
    if (!isSyntaxColoringOn())
        return;
    const bool isDark = app.settingsDocument()->appearance() == darkAppearance;
    for (const TokenColors& colors : tokenColors) {
        const PKColor color = PKColor::fromHex(isDark ? colors.onDark : colors.onLight);
        for (const PKExpressionToken& token : _check.tokens)
            if (token.name() == colors.kind)
                peer.setRangeTextColor(token.first, token.last, color);
    }
}
