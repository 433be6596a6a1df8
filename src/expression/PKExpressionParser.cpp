#include "expression/PKExpressionParser.h"

#include "core/PKApp.h"
#include "core/PKThread.h"
#include "core/PKVectorReader.h"
#include "core/text.h"
#include "expression/ChannelBuilder.h"
#include "expression/PKAthleteDocumentBase.h"
#include "expression/PKWorkoutDocumentBase.h"

#include <algorithm>

namespace {
constexpr int unaryPrecedence = 9;

struct BinaryOperator {
    std::string_view text;
    int precedence;
    bool rightAssociative = false;
};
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

void replaceVector(PKDataFrame& frame, std::string_view name, PKVector vector)
{
    frame.deleteVector(name);
    frame.addVector(name, std::move(vector));
}
} // namespace

PKExpressionHooks& expressionHooks()
{
    static PKExpressionHooks hooks;
    return hooks;
}

PKAthleteDocumentBase* athleteOf(PKDocumentBase* document)
{
    if (!document)
        return nullptr;
    if (auto* athlete = dynamic_cast<PKAthleteDocumentBase*>(document))
        return athlete;
    return dynamic_cast<PKAthleteDocumentBase*>(document->parentDocument());
}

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
    _currentToken.reset();
    _symbols.clear();

    Value value = evaluateStatements();
    _symbols.clear(); // the samples would live as long as the parser
    _indexes.reset();
    if (shouldQuit()) {
        // Whatever gave up on the way may have left a value with rows missing, or complaints about them.
        _errorText.clear();
        return nullptr;
    }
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
    _tokenStart = _position;
    _currentToken = nextToken();
}

PKExpressionValue PKExpressionParser::evaluateStatements()
{
    skipBlanks();
    if (_position >= _characters.size())
        return makeValue();
    for (;;) {
        advance();
        Value value = parseBinary(1);
        if (!value || !currentIs(TokenKind::Comma))
            return value;
    }
}

// The characters after the current token, which is the name.
bool PKExpressionParser::startsAssignment() const
{
    uint32_t position = _position;
    while (isBlankAt(position))
        ++position;
    return characterText(position, 2) == ":=";
}

PKExpressionValue PKExpressionParser::parseBinary(int minimumPrecedence)
{
    const Nesting nesting(*this);
    if (_nesting > maximumNesting)
        return fail("The expression is nested too deeply.");

    Value left;
    std::string assignedName;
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
        while (left && currentIs(TokenKind::OpenBracket))
            left = parseIndexing(std::move(left));
        if (!left)
            break;
        if (currentIs(TokenKind::String)) {
            // By its name, since a unit of the user's own has the key of the one it was made from.
            const PKUnits& units = PKApp::current()->allUnits().unitsForLabel(_currentToken->text);
            replaceVector(*left, "unitsy", unitsVector(units.name()));
            advance();
        }
        if (!currentIs(TokenKind::Operator))
            break;
        const BinaryOperator binary = binaryOperator(_currentToken->text);
        if (binary.precedence < minimumPrecedence)
            break;
        advance();
        const Value right = parseBinary(binary.precedence + !binary.rightAssociative);
        if (!right)
            return nullptr;
        left = applyOperator(binary.text, *left, *right, assignedName);
    }
    return left;
}

PKExpressionValue PKExpressionParser::applyOperator(
    std::string_view text, const PKDataFrame& left, const PKDataFrame& right, std::string_view assignedName)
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
    if (text == ":=")
        return assign(assignedName, right);
    const auto* found = std::ranges::find(handlers, text, &std::pair<std::string_view, Handler>::first);
    return (this->*found->second)(left, right);
}

PKExpressionValue PKExpressionParser::assign(std::string_view name, const PKDataFrame& value)
{
    if (name.size() < 2 || name.front() != '@')
        return fail("Unable to assign to %s.", name.empty() ? "null" : name);
    _variables[toLowerCase(name)] = value;
    return std::make_unique<PKDataFrame>(value);
}

PKExpressionValue PKExpressionParser::evaluateUnaryOperator()
{
    const std::string text = _currentToken->text;
    advance();
    const bool isUnary = text == "+" || text == "-" || text == "!" || text == "not";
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
    if (shouldQuit())
        return nullptr;
    if (!_currentToken)
        return fail("Expected number or symbol.");

    const std::string text = _currentToken->text;
    switch (_currentToken->kind) {
    case TokenKind::Number:
        advance();
        return makeNumber(parseDouble(text));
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
        const int open = int(_position) - 1;
        std::vector<std::string> argumentTexts;
        Value value = evaluateFunctionCall(argumentTexts);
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
    const int open = int(_tokenStart);
    advance();
    Value value = currentIs(TokenKind::Comma) ? makeValue() : parseBinary(1);
    if (!value)
        return nullptr;
    if (currentIs(TokenKind::Comma)) {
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
    _bracketPairs.emplace_back(open, int(_tokenStart));
    advance();
    return value;
}

PKExpressionValue PKExpressionParser::parseBraces()
{
    const int open = int(_tokenStart);
    ++_bracketDepth;
    Value value = parseList(TokenKind::CloseBrace, nullptr);
    --_bracketDepth;
    if (!value)
        return nullptr;
    if (!currentIs(TokenKind::CloseBrace))
        return fail("Expected '}'.");
    _bracketPairs.emplace_back(open, int(_tokenStart));
    advance();
    return value;
}

// What an omitted start or end of a range means; negative positions count from the end.
struct PKExpressionParser::IndexDefaults {
    int low;
    int high;

    double position(double value) const { return value < 0 ? value + high + 1 : value; }
};

namespace {
// The elements at these positions; missing ones where there are none.
PKVector elementsAt(const PKVector& source, const std::vector<double>& positions)
{
    const auto pick = [&](const auto& elements, const auto& missing) {
        std::vector picked(positions.size(), missing);
        for (size_t i = 0; i < positions.size(); ++i)
            if (const int index = roundToInt(positions[i]); index >= 0 && uint32_t(index) < source.count())
                picked[i] = elements[uint32_t(index)];
        return picked;
    };
    const PKVectorLock lock(source);
    if (source.isText())
        return PKVector(pick(PKTextReader(source), std::string()));
    const PKVectorReader numbers(source);
    const int first = positions.empty() ? -1 : roundToInt(positions.front());
    const double previous = first == 0                  ? source.previousValue()
        : first > 0 && uint32_t(first) < source.count() ? numbers[uint32_t(first) - 1]
                                                        : missingValue;
    return PKVector(pick(numbers, missingValue), previous);
}
} // namespace

PKExpressionValue PKExpressionParser::parseIndexing(Value value)
{
    const int open = int(_tokenStart);
    uint32_t longest = 0;
    for (const auto& [name, vector] : value->channels())
        longest = std::max(longest, vector.count());

    ++_bracketDepth;
    Value list;
    if (const PKVector* y = value->findVector("y")) {
        // An expression that repeats indexes the same series again and again.
        if (_indexes.count() != longest)
            _indexes = longest ? PKVector::makeRange(0, longest - 1, 1) : PKVector();
        _indexStack.push_back(_indexes);
        const IndexDefaults defaults { 0, int(std::max(y->count(), 1u)) - 1 };
        list = parseList(TokenKind::CloseBracket, &defaults);
        _indexStack.pop_back();
    }
    --_bracketDepth;
    if (!currentIs(TokenKind::CloseBracket))
        return fail("Expected ']'.");
    _bracketPairs.emplace_back(open, int(_tokenStart));
    advance();
    const PKVector* positions = list ? list->findVector("y") : nullptr;
    if (!positions)
        return nullptr;

    auto chosen = positions->values();
    std::erase(chosen, missingValue);
    const uint32_t rows = value->findVector("y")->count();
    for (std::string_view name : { "y", "x", "x'", "link" }) {
        const PKVector* source = value->findVector(name);
        if (!source || (source->count() != rows && name != "x"))
            continue;
        if (!allowsRepeating(*source, double(chosen.size())))
            return nullptr;
        replaceVector(*value, name, elementsAt(*source, chosen));
    }
    return value;
}

// The inside of braces, and of brackets, which have defaults: values, ranges "from:to:step" and repetitions
// "value;count", between commas.
PKExpressionValue PKExpressionParser::parseList(TokenKind close, const IndexDefaults* defaults)
{
    advance();
    if (currentIs(close))
        return makeValue();

    auto list = std::make_unique<PKDataFrame>();
    ChannelBuilder y;
    ChannelBuilder x;
    while (_currentToken && !currentIs(close)) {
        const Value element
            = currentIs(TokenKind::Colon) && defaults ? makeNumber(defaults->low) : parseBinary(1);
        if (!element)
            return nullptr;
        const PKVector* elementY = element->findVector("y");
        const PKVector* elementX = element->findVector("x");

        // The first element with a channel decides its kind and units.
        const auto startChannel = [&](ChannelBuilder& channel, const PKVector* source, std::string_view units,
                                      size_t countSoFar) {
            if (!source || channel.isStarted())
                return;
            channel.start(source->isText());
            channel.appendMissing(countSoFar);
            if (const std::string key = unitsText(*element, units); !key.empty())
                list->addVector(units, unitsVector(key));
        };
        startChannel(y, elementY, "unitsy", x.count());
        startChannel(x, elementX, "unitsx", y.count());

        bool succeeded = true;
        if (currentIs(TokenKind::Colon))
            succeeded = parseRange(*element, close, defaults, y);
        else if (currentIs(TokenKind::Semicolon))
            succeeded = parseRepetition(*element, y);
        else if (!_unitsOnly && y.isStarted())
            succeeded = appendElement(elementY, elementX, defaults, y, x);

        if (!currentIs(TokenKind::Comma) && !currentIs(close))
            return fail("Expected ',' or '}'.");
        if (currentIs(TokenKind::Comma))
            advance();
        if (!succeeded)
            return nullptr;
    }
    if (x.count())
        x.extendTo(y.count());
    if (y.isStarted())
        list->addVector("y", y.take());
    if (x.isStarted())
        list->addVector("x", x.take());
    return list;
}

bool PKExpressionParser::appendElement(const PKVector* elementY, const PKVector* elementX,
    const IndexDefaults* defaults, ChannelBuilder& y, ChannelBuilder& x)
{
    const uint32_t countY = elementY ? elementY->count() : 0;
    const uint32_t countX = elementX ? elementX->count() : 0;
    if (!allowsElements(double(y.weight()) + std::max(countY, countX)))
        return false;
    if (countX) // behind what has none, like a range
        x.extendTo(y.count());
    if (!elementY || elementY->isText() != y.isText()) {
        y.appendMissing(countX);
    } else if (defaults && !y.isText()) {
        for (double value : elementY->values())
            y.append(defaults->position(value));
    } else {
        y.appendAll(*elementY);
    }
    if (countX)
        x.appendAll(*elementX);
    return true;
}

bool PKExpressionParser::parseRange(
    const PKDataFrame& start, TokenKind close, const IndexDefaults* defaults, ChannelBuilder& y)
{
    advance();
    if (!start.findVector("y")) {
        fail("Y value is required with :\n");
        return false;
    }
    const bool endIsOmitted
        = defaults && (currentIs(TokenKind::Comma) || currentIs(TokenKind::Colon) || currentIs(close));
    const Value end = endIsOmitted ? makeNumber(defaults->high) : _currentToken ? parseBinary(1) : nullptr;
    if (!end || !end->findVector("y")) {
        if (_currentToken)
            fail("Unexpected '%s' after :.\n", _currentToken->text);
        else
            fail("Missing number after :\n");
        return false;
    }
    double step = 1;
    if (currentIs(TokenKind::Colon)) {
        advance();
        const Value stepValue = parseBinary(1);
        if (!stepValue)
            return false;
        const PKVector* stepY = stepValue->findVector("y");
        if (stepY && stepY->count() == 1)
            step = stepY->valueAt(0);
    }
    if (_unitsOnly)
        return true;

    double from = singleNumber(start);
    double to = singleNumber(*end);
    if (defaults) {
        from = defaults->position(from);
        to = defaults->position(to);
    }
    if (isMissingValue(from) || isMissingValue(to) || isMissingValue(step) || step == 0)
        return true;
    const double steps = std::floor((to - from) / step);
    if (steps < 0)
        return true;
    if (!allowsElements(double(y.count()) + steps + 1))
        return false;
    // The end belongs to the range although 0.1 + 0.2 falls beside 0.3.
    const bool missesEnd
        = !nearlyEqual(from + steps * step, to) && nearlyEqual(from + (steps + 1) * step, to);
    const uint32_t last = uint32_t(steps) + missesEnd;
    for (uint32_t i = 0; i <= last; ++i)
        y.append(from + i * step);
    return true;
}

bool PKExpressionParser::parseRepetition(const PKDataFrame& repeated, ChannelBuilder& y)
{
    advance();
    const PKVector* source = repeated.findVector("y");
    if (!source) {
        fail("Y value is required with ;\n");
        return false;
    }
    const Value times = _currentToken ? parseBinary(1) : nullptr;
    if (!times || !times->findVector("y")) {
        if (_currentToken)
            fail("Unexpected '%s' after ;.\n", _currentToken->text);
        else
            fail("Missing number after ;\n");
        return false;
    }
    if (_unitsOnly)
        return true;
    const double number = std::ceil(singleNumber(*times));
    if (isMissingValue(number)) {
        fail("Expected one number after ;");
        return false;
    }
    if (number <= 0 || (source->isText() && source->count() != 1))
        return true;
    if (!allowsRepeating(*source, double(y.weight()) + number))
        return false;
    const uint32_t count = uint32_t(number);
    y.appendAll(source->isText() ? PKVector::makeFilledText(count, source->textAt(0))
                                 : PKVector::makeFilled(count, source->valueAt(0)));
    return true;
}
