/*
 * Reads a function call from the token stream and runs the handler that fits its name and number
 * of arguments. Special forms take over before any argument is read, while for other functions
 * readCall evaluates the arguments in order and records the text of each beside its value. A
 * failure shows as a null value or an empty optional, and an earlier, more precise message is
 * kept.
 */
#include "core/documents/PKDocumentBase.h"
#include "core/text/text.h"
#include "expression/builtins.h"

#include <algorithm>
#include <utility>

PKExpressionValue PKExpressionParser::evaluateFunctionCall(std::vector<std::string>& argumentTexts)
{
    argumentTexts.clear();
    if (const SpecialForm form = specialForm(_currentToken->text))
        return (this->*form)(argumentTexts);
    const auto call = readCall(argumentTexts);
    return call ? evaluateBuiltinFunction(call->name, call->arguments) : nullptr;
}

std::optional<PKExpressionParser::Call> PKExpressionParser::readCall(std::vector<std::string>& argumentTexts)
{
    Call call { _currentToken->text, {}, {} };
    const auto refuse = [this](const std::string& reason) {
        if (!hasFailed()) // the scanner may have said more, such as "2018-11-31 is no date."
            fail("%s", reason);
        return std::nullopt;
    };
    const auto callStart = uint32_t(_spans.back().first);
    // Averages that look back need every earlier value, whatever range is asked for.
    const bool needsHistory = _document && needsOf(call.name).wholeHistory;
    uint32_t start = _position;
    advance();
    // An empty argument list skips the loop. So does the end of the input, which the check after
    // the loop then refuses.
    bool isComplete = !_currentToken || currentIs(TokenKind::CloseParenthesis);
    while (!isComplete) {
        Value argument;
        // An omitted argument still counts: both "f(,300)" and "f(300,)" have two, one of them an
        // empty value with empty text.
        if (currentIs(TokenKind::Comma) || currentIs(TokenKind::CloseParenthesis)) {
            argument = makeValue();
            argumentTexts.emplace_back();
        } else {
            // The whole range applies to the first argument, the data; later ones keep the current
            // range.
            argument = needsHistory && call.arguments.empty() ? parseOverWholeRange() : parseBinary(1);
            argumentTexts.push_back(characterText(start, _position - start - 1));
        }
        if (!argument)
            return refuse(formatString(
                "Invalid parameter #%u to '%s'. ", unsigned(call.arguments.size() + 1), call.name));
        call.arguments.push_back(std::move(argument));
        isComplete = currentIs(TokenKind::CloseParenthesis);
        if (!isComplete && !currentIs(TokenKind::Comma))
            return refuse("Expected ',' or ')'.");
        // Refuses decimal commas: "max(5,3)" has two numbers, but "sum(tss*0,5)" only one.
        const bool isNumber = argumentTexts.back().find_first_not_of(" -.0123456789") == std::string::npos;
        // Looked at when another argument follows. In "max(5,3)" the text "5" is a plain number
        // and passes, but "tss*0" is not and gets tested.
        const bool hasDecimals
            = isShareOf(argumentTexts.back()) || (groupsByValues(call.name) && isInNumber());
        if (!isComplete && !isNumber && hasDecimals)
            return refuse(std::string(decimalComma));
        if (!isComplete) {
            start = _position;
            advance();
        }
    }
    if (!currentIs(TokenKind::CloseParenthesis))
        return refuse("Expected ')'.");
    advance();
    // No token after the parenthesis may simply be the end of the text; a recorded failure tells
    // that the scanner stopped on an error.
    if (!_currentToken && hasFailed())
        return std::nullopt;
    call.source = characterText(callStart, _tokenStart - callStart);
    return call;
}

PKExpressionValue PKExpressionParser::parseOverWholeRange()
{
    // Needs a document. The local keeps hold of the range while the parser has a plain pointer to
    // it.
    const auto wholeRange = _document->findRange(RangeId::all);
    const PKRangeItemBase* range = std::exchange(_rangeItem, wholeRange.get());
    // A counter and not a flag, so that a nested call that ends does not end the outer one.
    ++_wholeRangeDepth;
    Value value = parseBinary(1);
    --_wholeRangeDepth;
    // Put back even if parsing gave null.
    _rangeItem = range;
    return value;
}

PKExpressionValue PKExpressionParser::evaluateBuiltinFunction(
    std::string_view name, std::span<const Value> arguments)
{
    const auto rows = builtinsNamed(name);
    for (const Builtin* row : rows) {
        const BuiltinHandler& handler = row->handler;
        if (handler.arity != arguments.size())
            continue;
        if (handler.one)
            return (this->*handler.one)(*arguments[0]);
        if (handler.two)
            return (this->*handler.two)(*arguments[0], *arguments[1]);
        // A row with neither of the other two handlers must have this one.
        return (this->*handler.three)(*arguments[0], *arguments[1], *arguments[2]);
    }
    // Rows without a match mean that the name is known but the count is wrong.
    return fail(
        rows.empty() ? "Unrecognized function '%s'." : "Incorrect number of arguments to '%s'.", name);
}
