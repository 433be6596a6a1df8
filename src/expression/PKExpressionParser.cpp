/*
 * Evaluates expressions in one pass by precedence climbing, without building a tree. run prepares
 * the state and hands over to evaluateStatements, which takes the statements between commas;
 * parseBinary joins the operands that parsePrimary reads, and applyOperator finds the handler. The
 * rules share one token of lookahead in _currentToken, and the source positions around it serve
 * for error checks, bracket pairs and the texts of assignments. A null value ends each rule that
 * meets it and so travels up to run. Symbols and whole channels are dropped after a run, while the
 * "@" variables stay.
 */
#include "expression/PKExpressionParser.h"

#include "core/app/PKApp.h"
#include "core/objects/PKThread.h"
#include "core/text/text.h"
#include "expression/PKAthleteDocumentBase.h"
#include "expression/PKWorkoutDocumentBase.h"

#include <algorithm>

namespace {
// Lies between "*" and "^": -2^2 takes in the power first and gives -4, while -2*3 negates 2
// before it multiplies.
constexpr int unaryPrecedence = 9;

struct BinaryOperator {
    std::string_view text;
    int precedence;
    bool rightAssociative = false;
};
// A higher number binds tighter. Each operator here except ":=" also needs a row in applyOperator.
constexpr BinaryOperator binaryOperators[] = {
    { ":=", 1, true },
    { "or", 2 },
    { "||", 2 },
    { "and", 3 },
    { "&&", 3 },
    { "in", 4 },
    { "=", 5 },
    { "==", 5 },
    { "<>", 5 },
    { "!=", 5 },
    { "<", 6 },
    { "<=", 6 },
    { ">", 6 },
    { ">=", 6 },
    { "+", 7 },
    { "-", 7 },
    { "*", 8 },
    { "/", 8 },
    { "^", 10, true },
};

// A prefix operator in the place of a binary one binds to nothing and ends the expression.
BinaryOperator binaryOperator(std::string_view text)
{
    const auto* found = std::ranges::find(binaryOperators, text, &BinaryOperator::text);
    return found == std::end(binaryOperators) ? BinaryOperator { text, 0 } : *found;
}
} // namespace

PKExpressionHooks& expressionHooks()
{
    // Built at the first call, so start-up code can set the hooks whatever the order in which
    // static objects are made.
    static PKExpressionHooks hooks;
    return hooks;
}

// Counts one level of parseBinary for as long as it lives. The destructor takes the level back on
// every return and also when an exception passes, so run need not reset _nesting.
class PKExpressionParser::Nesting {
public:
    explicit Nesting(PKExpressionParser& parser)
        : _parser(parser)
    {
        ++_parser._nesting;
    }
    ~Nesting() { --_parser._nesting; }
    Nesting(const Nesting&) = delete;
    Nesting& operator=(const Nesting&) = delete;

private:
    PKExpressionParser& _parser;
};

PKExpressionParser::PKExpressionParser(std::string_view xChannel, PKThread* thread)
    : _thread(thread)
    , _xChannel(xChannel)
{
}

PKExpressionParser::~PKExpressionParser() = default;

std::unique_ptr<PKExpressionParser> PKExpressionParser::clone() const
{
    // The "@" variables, the x range and the range of dates do not go along.
    return std::make_unique<PKExpressionParser>(_xChannel, _thread);
}

bool PKExpressionParser::shouldQuit() const
{
    return _thread && _thread->shouldQuit();
}

PKWorkoutDocumentBase* PKExpressionParser::workoutDocument() const
{
    return dynamic_cast<PKWorkoutDocumentBase*>(_document);
}

PKAthleteDocumentBase* PKExpressionParser::athleteDocument() const
{
    return athleteOf(_document);
}

bool PKExpressionParser::isSelected(std::string_view sport) const
{
    // An empty selection lets every sport pass.
    return _selection.empty() || std::ranges::find(_selection, sport) != _selection.end();
}

PKExpressionValue PKExpressionParser::evaluate(std::string_view text, PKDocumentBase* document,
    const PKRangeItemBase* rangeItem, const std::vector<std::string>& selection)
{
    return run(text, document, rangeItem, selection, false, true);
}

PKExpressionValue PKExpressionParser::evaluateUnits(std::string_view text, PKDocumentBase* document,
    const PKRangeItemBase* rangeItem, const std::vector<std::string>& selection)
{
    return run(text, document, rangeItem, selection, true, true);
}

PKExpressionValue PKExpressionParser::evaluateUnitsUnchecked(std::string_view text, PKDocumentBase* document,
    const PKRangeItemBase* rangeItem, const std::vector<std::string>& selection)
{
    return run(text, document, rangeItem, selection, true, false);
}

PKExpressionValue PKExpressionParser::run(std::string_view text, PKDocumentBase* document,
    const PKRangeItemBase* rangeItem, const std::vector<std::string>& selection, bool unitsOnly,
    bool checkEnd)
{
    setText(text);
    _document = document;
    _rangeItem = rangeItem;
    _selection = selection;
    _unitsOnly = unitsOnly;
    _mergingError.clear();
    _currentToken.reset();
    _symbols.clear();
    _ownWholeChannels.clear();

    Value value;
    try {
        value = evaluateStatements();
    } catch (const std::bad_alloc&) {
        // The exception may have come from inside brackets, a repeat or a whole-range argument, so
        // these go back to their idle state, or the next run would start as if it were still
        // inside.
        _indexStack.clear();
        _repeatStack.clear();
        _bracketDepth = 0;
        _wholeRangeDepth = 0;
        fail("There is not enough memory for the result.");
    }
    _symbols.clear(); // the samples would live as long as the parser
    _ownWholeChannels.clear();
    _indexes.reset();
    if (shouldQuit()) {
        // A handler told to quit may have left a value with rows missing, or complaints about them.
        _errorText.clear();
        return nullptr;
    }
    // Text left over counts only after a success; otherwise this message would replace the one
    // that tells the real reason.
    if (checkEnd && value && _currentToken && !hasFailed())
        return fail("Unexpected '%s' at end.", _currentToken->text);
    return value;
}

bool PKExpressionParser::currentIs(TokenKind kind) const
{
    return _currentToken && _currentToken->kind == kind;
}

void PKExpressionParser::advance()
{
    // This is where the previous token ended, so the text from the start of a rule up to
    // _tokenStart is what the rule has consumed, without the current token.
    _tokenStart = _position;
    _currentToken = nextToken();
}

PKExpressionValue PKExpressionParser::evaluateStatements()
{
    // A blank text is no error: it gives an empty value.
    if (positionAfterBlanks() >= _characters.size())
        return makeValue();
    // Refuses decimal commas: "@a := 3,2 * @a" has two statements, but the 5 in "@a := 0,5, power" does
    // nothing.
    for (bool mayBeDecimals = false;;) {
        const uint32_t start = _position;
        advance();
        Value value = parseBinary(1);
        // The last statement gives the result. Values of earlier ones are dropped, and only their
        // assignments have an effect.
        if (!value || !currentIs(TokenKind::Comma))
            return value;
        // In "@a := 0,5, power" the first statement assigns, so its comma is only remembered in
        // mayBeDecimals; the second, "5", assigns nothing and is refused at the next comma.
        const bool assigns = characterText(start, _position - start).find(":=") != std::string::npos;
        if (!assigns && (mayBeDecimals || isInNumber()))
            return fail(decimalComma);
        mayBeDecimals = isInNumber();
    }
}

bool PKExpressionParser::isShareOf(std::string_view text) const
{
    if (!isInNumber() || !text.ends_with('0'))
        return false;
    // Without its last 0, "power*0" ends in an operator and is a share, whereas "power*10" ends in
    // 1 and is not. A lone "0" leaves nothing and answers false, which is why parseParentheses
    // tests for it separately.
    text.remove_suffix(1);
    const size_t last = text.find_last_not_of(' ');
    return last != text.npos && std::string_view("+-*/^").find(text[last]) != text.npos;
}

// Reads one operand, then takes in operators as long as they bind at least as tightly as the
// minimum. In 2+3*4 the call for the right side of "+" has the minimum 8, so it takes "*" too and
// answers 12, and the outer call adds 2.
PKExpressionValue PKExpressionParser::parseBinary(int minimumPrecedence)
{
    const Nesting nesting(*this);
    if (_nesting > maximumNesting)
        return fail("The expression is nested too deeply.");

    Value left;
    std::string assignedName;
    // Has to be known before the left side is evaluated, as the variable may not have a value yet.
    // The empty value stands in for it until the loop reaches ":=", and the name is kept in lower
    // case.
    if (startsAssignment()) {
        if (!currentIs(TokenKind::Variable) || !_currentToken->text.starts_with('@'))
            return fail("Unable to assign to \"%s\".",
                _currentToken && !_currentToken->text.empty() ? _currentToken->text : "(null");
        assignedName = toLowerCase(_currentToken->text);
        advance();
        left = makeValue();
    } else {
        left = parsePrimary();
    }

    while (left) {
        // Indexes and units belong to the nearest operand: in a + b[0] the call for the right side
        // has already used up the bracket.
        while (left && currentIs(TokenKind::OpenBracket))
            left = parseIndexing(std::move(left));
        if (!left)
            break;
        if (currentIs(TokenKind::String)) {
            // The unit is stored by name, since a unit of the user's own has the key of the one that it was
            // made from.
            const PKUnits& units = PKApp::current()->allUnits().unitsForLabel(_currentToken->text);
            // Only the units are replaced; the numbers in "y" stay as they are.
            replaceVector(*left, "unitsy", unitsVector(units.name()));
            advance();
        }
        if (!currentIs(TokenKind::Operator))
            break;
        // binary.text is still needed after advance has replaced the token. For a known operator
        // it points to the table's own text; an unknown one has precedence 0 and leaves at the
        // next test.
        const BinaryOperator binary = binaryOperator(_currentToken->text);
        if (binary.precedence < minimumPrecedence)
            break;
        // Taken before advance moves on, so that the stored source of an assignment begins right
        // behind ":=" and ends before the token that follows the value.
        const uint32_t operand = _position;
        advance();
        // One more for left-associative operators keeps an equal one out of the right side: 8-3-2
        // is (8-3)-2 = 3. "^" keeps its own precedence, so 2^3^2 is 2^9 = 512.
        const Value right = parseBinary(binary.precedence + !binary.rightAssociative);
        if (!right)
            return nullptr;
        left = binary.text == ":="
            ? assign(assignedName, *right, characterText(operand, _tokenStart - operand))
            : applyOperator(binary.text, *left, *right);
    }
    return left;
}

PKExpressionValue PKExpressionParser::applyOperator(
    std::string_view text, const PKDataFrame& left, const PKDataFrame& right)
{
    using Handler = Value (PKExpressionParser::*)(const PKDataFrame&, const PKDataFrame&);
    static constexpr std::pair<std::string_view, Handler> handlers[] = {
        { "+", &PKExpressionParser::add },
        { "-", &PKExpressionParser::subtract },
        { "*", &PKExpressionParser::multiply },
        { "/", &PKExpressionParser::divide },
        { "^", &PKExpressionParser::power },
        { "=", &PKExpressionParser::equalTo },
        { "==", &PKExpressionParser::equalTo },
        { "!=", &PKExpressionParser::notEqualTo },
        { "<>", &PKExpressionParser::notEqualTo },
        { "<", &PKExpressionParser::lessThan },
        { "<=", &PKExpressionParser::lessOrEqual },
        { ">", &PKExpressionParser::greaterThan },
        { ">=", &PKExpressionParser::greaterOrEqual },
        { "and", &PKExpressionParser::logicaland },
        { "&&", &PKExpressionParser::logicaland },
        { "or", &PKExpressionParser::logicalor },
        { "||", &PKExpressionParser::logicalor },
        { "in", &PKExpressionParser::isIn },
    };
    // The result is used without a test, so text must be one of the rows. parseBinary sees to
    // that: it passes on operators of its table only and sends ":=" to assign.
    const auto* found = std::ranges::find(handlers, text, &std::pair<std::string_view, Handler>::first);
    return (this->*found->second)(left, right);
}

PKExpressionValue PKExpressionParser::assign(
    std::string_view name, const PKDataFrame& value, const std::string& source)
{
    if (name.size() < 2 || name.front() != '@')
        return fail("Unable to assign to %s.", name.empty() ? "null" : name);
    _variables[toLowerCase(name)] = { value, source };
    // An assignment is a value itself, so "@a := @b := 3" sets both variables.
    return std::make_unique<PKDataFrame>(value);
}

PKExpressionValue PKExpressionParser::evaluateUnaryOperator()
{
    // A copy, because advance replaces the token.
    const std::string text = _currentToken->text;
    advance();
    const bool isUnary = text == "+" || text == "-" || text == "!" || text == "not";
    // An operator that cannot be a prefix, as in "* 3", still has its operand read. If that fails,
    // its own message stands; if not, the operator is reported below.
    const Value operand = parseBinary(isUnary ? unaryPrecedence : 1);
    if (!operand)
        return nullptr;
    if (text == "+")
        return unaryPlus(*operand);
    if (text == "-")
        return unaryMinus(*operand);
    if (isUnary)
        return logicalNot(*operand);
    return fail("Unexpected operator '%s'.", text);
}

PKExpressionValue PKExpressionParser::parsePrimary()
{
    // Asked at every operand, so a long expression stops soon after the request.
    if (shouldQuit())
        return nullptr;
    if (!_currentToken) // the scanner may have said why
        return hasFailed() ? nullptr : fail("Expected number or symbol.");

    const std::string text = _currentToken->text;
    switch (_currentToken->kind) {
    case TokenKind::Number:
        advance();
        if (currentIs(TokenKind::Colon) && !_bracketDepth) // only lists and indexes have ranges
            return fail("Write a time with its hours: 0:20:00 for instance.");
        return makeNumber(parseDouble(text));
    // Dates and times are parsed like plain numbers and differ from them only in the units they
    // carry.
    case TokenKind::Date:
        advance();
        return makeNumber(parseDouble(text), UnitsKey::date);
    case TokenKind::Time:
        advance();
        return makeNumber(parseDouble(text), UnitsKey::hhmmss);
    case TokenKind::String:
        advance();
        return makeText(text);
    case TokenKind::Operator:
        return evaluateUnaryOperator();
    case TokenKind::Variable:
        advance();
        return evaluateSymbol(text);
    case TokenKind::Function: {
        // The function's token ends with its opening parenthesis, whose position is lost once the
        // arguments are read.
        const int open = bracketPosition();
        std::vector<std::string> argumentTexts;
        Value value = evaluateFunctionCall(argumentTexts);
        if (shouldQuit()) // what was cut short must not reach the next handler
            return nullptr;
        // The token after the call is current by now, so the closing parenthesis is the character
        // before _tokenStart: for "avg(x)" the pair is 3 and 5.
        if (value)
            _bracketPairs.emplace_back(open, int(_tokenStart) - 1);
        return value;
    }
    case TokenKind::OpenParenthesis:
        return parseParentheses();
    case TokenKind::OpenBrace:
        return parseBraces();
    default:
        return fail("Unexpected '%s'.", text);
    }
}

// "(value)", or "(x, y)", which plots one value against the other.
PKExpressionValue PKExpressionParser::parseParentheses()
{
    const int open = bracketPosition();
    const uint32_t start = _position;
    advance();
    // Either side of the comma may be left out, and an empty value takes its place.
    Value value = currentIs(TokenKind::Comma) ? makeValue() : parseBinary(1);
    if (!value)
        return nullptr;
    if (currentIs(TokenKind::Comma)) {
        const std::string x = trimmedText(characterText(start, _tokenStart - start));
        // Refuses "(power*0,95)" and "(0,5)", but "(1,5)" remains a pair. This must come before
        // advance, while the comma is still the current token.
        if (isShareOf(x) || (x == "0" && isInNumber()))
            return fail(decimalComma);
        advance();
        const Value second = currentIs(TokenKind::CloseParenthesis) ? makeValue() : parseBinary(1);
        if (!second)
            return nullptr;
        value = cross(*value, *second);
        if (!value)
            return nullptr;
    }
    if (!currentIs(TokenKind::CloseParenthesis))
        return fail("Unmatched '('.");
    // Recorded only once closed, so inner pairs come before the outer one. The parenthesis is
    // still current here, unlike after a function call.
    _bracketPairs.emplace_back(open, bracketPosition());
    advance();
    return value;
}
