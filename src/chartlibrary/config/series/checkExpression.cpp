/*
 * Parses an expression with the parser that suits the document and reports its error, the units of
 * both axes, and the tokens and bracket pairs for an editor. checkExpression chooses the parser;
 * checkWith runs it once over the whole document and then reads every answer from that same
 * parser. The parser counts positions in characters while the answer counts UTF-16 units, so each
 * position passes through the table of utf16Offsets.
 */
#include "chartlibrary/config/series/checkExpression.h"

#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "core/app/PKApp.h"
#include "core/documents/PKRangeItemBase.h"
#include "core/keys.h"
#include "core/text/characters.h"
#include "core/text/text.h"
#include "expression/values.h"
#include "workout/PKWorkoutExpressionParser.h"

#include <algorithm>

namespace {

// Whether it is drawn along whatever x axis there is.
bool isFormulaOfX(std::string_view text, const std::vector<PKExpressionToken>& spans)
{
    // Token positions index characters, not bytes, so the text must be split before one of them is
    // looked up.
    const std::vector<std::string> characters = PKApp::current()->characters(text);
    return std::ranges::any_of(spans, [&](const PKExpressionToken& span) {
        return span.name() == "variable" && span.first == span.last
            && equalsIgnoreCase(characters[span.first], "x");
    });
}

// Whether it has a value without any athlete or workout.
bool isPlainNumber(std::string_view text)
{
    PKExpressionParser parser({});
    return parser.evaluateUnits(text, nullptr, nullptr) && !parser.hasFailed();
}

SeriesUnits unitsOf(
    const PKDataFrame& result, std::string_view text, const std::vector<PKExpressionToken>& spans)
{
    SeriesUnits units { unitsText(result, "unitsx"), unitsText(result, "unitsy") };
    // Clearing a unit means that any axis fits, while UnitsKey::none is still a definite answer.
    if (isFormulaOfX(text, spans))
        units.x.clear();
    if (units.y == UnitsKey::none && isPlainNumber(text))
        units.y.clear();
    return units;
}

// The parser's own message wins over a missing result, and that over a merging error, which a
// formula of x may have. Units are filled only without an error, but tokens and brackets are
// filled either way.
ExpressionCheck checkWith(PKExpressionParser&& parser, std::string_view text, PKDocumentBase& document)
{
    ExpressionCheck check;
    const auto whole = document.findRange(RangeId::all);
    const auto result = parser.evaluateUnits(text, &document, whole.get());
    if (!parser.errorText().empty())
        check.error = parser.errorText();
    else if (!result)
        check.error = "Unspecified error.";
    else if (!parser.mergingError().empty() && !isFormulaOfX(text, parser.spans()))
        check.error = parser.mergingError();
    else
        check.units = unitsOf(*result, text, parser.spans());

    const std::vector<int> offsets = utf16Offsets(text);
    // The table holds at least its leading 0, so the upper bound is never negative and a position
    // past the end gives the length of the text.
    const auto offset
        = [&](int position) { return offsets[std::clamp(position, 0, int(offsets.size()) - 1)]; };
    // A token's last character may span two units, so its end is the start of the next character
    // less one.
    for (const PKExpressionToken& token : parser.spans())
        check.tokens.emplace_back(token.name(), offset(token.first), offset(token.last + 1) - 1);
    for (const auto& [open, close] : parser.bracketPairs())
        check.bracketPairs.emplace_back(offset(open), offset(close));
    return check;
}

} // namespace

// Takes one code point at a time and splits the current stretch again, because a code point may
// join the character before it. For "e", a separate accent and "x" the table grows from 0 to 0, 1,
// then becomes 0, 2 as the accent joins, and ends as 0, 2, 3.
std::vector<int> utf16Offsets(std::string_view text)
{
    constexpr unsigned char firstOfFourBytes = 0xF0;
    const PKApp& app = *PKApp::current();
    std::vector<int> offsets { 0 };
    // Counts from the last ASCII character, which, unlike an accent, never joins the letter before it.
    size_t stretch = 0;
    size_t charactersBefore = 0;
    int end = 0;
    for (size_t at = 0; at < text.size();) {
        const auto lead = uint8_t(text[at]);
        if (lead < 0x80) {
            stretch = at;
            charactersBefore = offsets.size() - 1;
        }
        // UTF-8 needs four bytes just for the code points that take a surrogate pair in UTF-16.
        end += lead >= firstOfFourBytes ? 2 : 1;
        nextCharacter(text, at);
        const size_t characters = app.characters(text.substr(stretch, at - stretch)).size();
        offsets.resize(charactersBefore + characters + 1, end);
        offsets.back() = end;
    }
    return offsets;
}

std::optional<ExpressionCheck> checkExpression(std::string_view text, PKDocumentBase* document)
{
    if (document && document->documentType() == DocumentKind::workout)
        return checkWith(PKWorkoutExpressionParser(), text, *document);
    if (document && document->documentType() == DocumentKind::athlete)
        return checkWith(PKAthleteExpressionParser(), text, *document);
    return std::nullopt;
}
