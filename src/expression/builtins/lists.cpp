/*
 * Parses lists in braces and index lists in brackets. Both go through parseList(), which walks the
 * elements between commas and fills one builder for y and one for x. Ranges and repetitions add to
 * y alone while plain elements may bring x too, so x is filled up with missing values where it
 * falls behind. parseIndexing() then takes the resulting numbers as positions and picks those rows
 * from the channels of the value before the bracket. Null or false tells the caller to give up.
 */
#include "core/samples/PKVectorReader.h"
#include "expression/ChannelBuilder.h"
#include "expression/PKExpressionParser.h"

#include <algorithm>

PKExpressionValue PKExpressionParser::parseBraces()
{
    const int open = bracketPosition();
    ++_bracketDepth;
    Value value = parseList(TokenKind::CloseBrace, nullptr);
    --_bracketDepth;
    if (!value)
        return nullptr;
    if (!currentIs(TokenKind::CloseBrace))
        return fail("Expected '}'.");
    _bracketPairs.emplace_back(open, bracketPosition());
    advance();
    return value;
}

// Positions in a series: a range without a start or an end reaches to that of the series, and negative ones
// count from the end.
struct PKExpressionParser::IndexDefaults {
    int last;

    // With last = 4, -1 gives 4 and -5 gives 0. -6 gives -1, for which elementsAt() later answers
    // a missing value.
    double position(double value) const { return value < 0 ? value + last + 1 : value; }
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
    // The value before the first chosen row goes along: for a first position of 3 it is element 2,
    // for 0 it is the source's own previous value. With no positions, or a first one outside the
    // source, it is missing.
    const double previous = first == 0                  ? source.previousValue()
        : first > 0 && uint32_t(first) < source.count() ? numbers[uint32_t(first) - 1]
                                                        : missingValue;
    return PKVector(pick(numbers, missingValue), previous);
}
} // namespace

PKExpressionValue PKExpressionParser::parseIndexing(Value value)
{
    const int open = bracketPosition();
    uint32_t longest = 0;
    for (const auto& [name, vector] : value->channels())
        longest = std::max(longest, vector.count());

    ++_bracketDepth;
    Value list;
    if (const PKVector* y = value->findVector("y")) {
        // The indexes are kept: an expression that repeats asks for those of the same series again and again.
        if (_indexes.count() != longest)
            _indexes = longest ? PKVector::makeRange(0, longest - 1, 1) : PKVector();
        // The indexes are on the stack only while the list is read, and are popped before any
        // return, so a failed list leaves no entry behind.
        _indexStack.push_back(_indexes);
        // Counting an empty series as one row keeps the unsigned subtraction from wrapping; last
        // is then 0.
        const IndexDefaults defaults { int(std::max(y->count(), 1u)) - 1 };
        list = parseList(TokenKind::CloseBracket, &defaults);
        _indexStack.pop_back();
    }
    --_bracketDepth;
    if (!currentIs(TokenKind::CloseBracket))
        return fail("Expected ']'.");
    _bracketPairs.emplace_back(open, bracketPosition());
    advance();
    const PKVector* positions = list ? list->findVector("y") : nullptr;
    if (!positions)
        return nullptr;

    auto chosen = positions->values();
    // Positions equal to missingValue drop out and shorten the result, while those outside the
    // series stay and give missing rows: of 3 rows, 0 and 7 give row 0 and a missing one.
    std::erase(chosen, missingValue);
    // Taken before the loop, which replaces y first: the other channels have to be compared with
    // the original number of rows. x is picked from even when its length differs.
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
        const uint32_t start = _tokenStart;
        // In brackets a range may begin with its colon, as in [:3]. The start is then 0, and the
        // colon stays current for parseRange().
        const Value element = currentIs(TokenKind::Colon) && defaults ? makeNumber(0) : parseBinary(1);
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
            // The rows so far had no such channel. When the first x comes after three rows of y, x
            // begins with three missing values.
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
        // The text runs from the element's first character up to the comma. This works only while
        // the comma is the current token, so it has to precede advance().
        if (currentIs(TokenKind::Comma) && isShareOf(characterText(start, _tokenStart - start)))
            return fail(decimalComma);
        if (currentIs(TokenKind::Comma))
            advance();
        if (!succeeded)
            return nullptr;
    }
    // Ranges, repetitions and elements without x add to y alone, so x may still be shorter here.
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
    if (!allowsElements(double(y.weight()) + std::max(countY, countX))
        || (y.isText() && !allowsTexts(double(y.weight()) + countY, 0)))
        return false;
    if (countX) // earlier elements may have no x
        x.extendTo(y.count());
    // An element of the other kind than the list, such as a text among numbers, cannot be stored
    // in y. It gets one missing y for each of its x, so that the channels stay in step.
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
    // In brackets the end may be left out before a comma, the closing token or a second colon, as
    // in [2::3], where 3 is the step.
    const bool endIsOmitted
        = defaults && (currentIs(TokenKind::Comma) || currentIs(TokenKind::Colon) || currentIs(close));
    const Value end = endIsOmitted ? makeNumber(defaults->last) : _currentToken ? parseBinary(1) : nullptr;
    if (!end || !end->findVector("y")) {
        if (_currentToken)
            fail("Unexpected '%s' after :.", _currentToken->text);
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
        // Anything but exactly one y value leaves the step at 1.
        const PKVector* stepY = stepValue->findVector("y");
        if (stepY && stepY->count() == 1)
            step = stepY->valueAt(0);
    }
    if (_unitsOnly)
        return true;

    double from = singleNumber(start);
    double to = singleNumber(*end);
    // Both ends are resolved before rows are counted: of 5 rows, [-3:] turns into 2 to 4 and gives
    // three positions.
    if (defaults) {
        from = defaults->position(from);
        to = defaults->position(to);
    }
    // An unknown bound or step adds no rows but is no error. A step of 0 has to stop here because
    // appendRange() divides by it.
    if (isMissingValue(from) || isMissingValue(to) || isMissingValue(step) || step == 0)
        return true;
    return appendRange(from, to, step, y);
}

bool PKExpressionParser::appendRange(double from, double to, double step, ChannelBuilder& y)
{
    // 5:1:-2 gives 2 steps and the rows 5, 3 and 1. A step that leads away from the end, as in
    // 5:1, gives a negative number and no rows.
    const double steps = std::floor((to - from) / step);
    if (steps < 0)
        return true;
    // Has to come before the conversion to uint32_t below, which cannot take every double.
    if (!allowsElements(double(y.count()) + steps + 1))
        return false;
    // The end belongs to the range although 0.1 + 0.2 falls beside 0.3.
    const bool missesEnd
        = !nearlyEqual(from + steps * step, to) && nearlyEqual(from + (steps + 1) * step, to);
    // For 0:0.3:0.1 the division falls just below 3, so steps is 2 and the range would end at 0.2.
    // One more step nearly equals 0.3, so last becomes 3 and there are four rows.
    const uint32_t last = uint32_t(steps) + missesEnd;
    y.makeRoom(size_t(last) + 1);
    // Multiplying the step instead of adding it up keeps rounding errors from growing along the
    // range.
    for (uint32_t i = 0; i <= last && !shouldQuit(); ++i)
        y.append(from + i * step);
    return !shouldQuit();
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
    // Rounded up: 2.5 gives three copies.
    const double number = std::ceil(singleNumber(*times));
    if (isMissingValue(number)) {
        fail("Expected one number after ;");
        return false;
    }
    // These cases add nothing and still succeed, so the rest of the list is read.
    if (number <= 0 || (source->isText() && source->count() != 1))
        return true;
    if (!allowsRepeating(*source, double(y.weight()) + number))
        return false;
    const uint32_t count = uint32_t(number);
    const bool isText = source->isText();
    const std::string text = isText ? source->textAt(0) : std::string();
    // Only the first value is repeated, even when the source has several.
    const double value = isText ? missingValue : source->valueAt(0);
    y.makeRoom(count);
    for (uint32_t i = 0; i < count && !shouldQuit(); ++i) {
        if (isText)
            y.appendText(text);
        else
            y.append(value);
    }
    return !shouldQuit();
}
