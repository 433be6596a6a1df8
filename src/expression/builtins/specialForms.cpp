/*
 * Evaluates the forms whose last argument is evaluated many times over, once for each range or
 * index, and joins the results in RangeResults. The two range forms read their bounds, let an
 * inner parser read the last argument once without numbers to learn its end and units, and then
 * run a new inner parser on its text for each range. The repeat form uses no inner parser: it goes
 * back in its own characters and reads the argument again for each index. Where only units are
 * wanted, each form stops after the first reading. On success the parser stands behind the closing
 * parenthesis.
 */
#include "core/documents/PKRangeItemBase.h"
#include "core/text/text.h"
#include "expression/ChannelBuilder.h"
#include "expression/PKAthleteDocumentBase.h"
#include "expression/PKExpressionParser.h"
#include "expression/PKWorkoutDocumentBase.h"

namespace {
// From midnight to the last second of a day.
constexpr double lengthOfDay = 0.999988425925926;
// 2099-12-31 23:59:59.999
constexpr double lastMoment = lastDayNumber + 0.99999;

// In days for dateStretch(), in elapsed time for workoutrange(). The defaults make an empty
// stretch at 0.
struct Stretch {
    double start = 0;
    double length = 0;
};

// A range that ends on a whole day includes it. Bounds outside the calendar give its empty first moment.
Stretch dateStretch(double from, double to)
{
    if (from < 0 || from > lastMoment || to < 0 || to > lastMoment)
        return {};
    // Compares with the day of from, not with its time: 100.5 to 100 ends at about 100.99999 and
    // is half a day long, and 100 to 100 is nearly a full day.
    if (to >= floorToInt(from) && nearlyEqual(to, floorToInt(to)))
        to += lengthOfDay;
    return { from, to - from };
}
} // namespace

// Case does not matter. Null tells the caller that the name is none of these forms.
PKExpressionParser::SpecialForm PKExpressionParser::specialForm(std::string_view name)
{
    if (equalsIgnoreCase(name, "athleterange"))
        return &PKExpressionParser::evaluateAthleteRange;
    if (equalsIgnoreCase(name, "workoutrange"))
        return &PKExpressionParser::evaluateWorkoutRange;
    if (equalsIgnoreCase(name, "repeat"))
        return &PKExpressionParser::evaluateRepeat;
    return nullptr;
}

// One value out of the values of many evaluations. The first one decides kinds and units.
class PKExpressionParser::RangeResults {
public:
    // One row an evaluation, whatever it gave.
    void appendSingle(const PKDataFrame& value)
    {
        start(value);
        _y.appendSingle(value.findVector("y"));
        // Channels that the first value lacked are not started, so one that turns up in a later
        // value is left out.
        for (Optional& channel : _others)
            if (channel.builder.isStarted())
                channel.builder.appendSingle(value.findVector(channel.name));
    }

    // All rows of the evaluation; one missing row when it has none.
    void appendWhole(const PKDataFrame& value)
    {
        start(value);
        const size_t before = _y.count();
        const PKVector* y = value.findVector("y");
        if (y && !y->isEmpty())
            _y.appendAll(*y);
        else
            _y.appendMissing();
        // The rows that y has just gained set the number for the other channels: when y gains 3
        // rows and x has only 2, x gets 3 missing ones.
        const size_t added = _y.count() - before;
        for (Optional& channel : _others) {
            const PKVector* source = value.findVector(channel.name);
            if (!channel.builder.isStarted())
                continue;
            if (source && source->count() == added)
                channel.builder.appendAll(*source);
            else
                channel.builder.appendMissing(added);
        }
    }

    bool isEmpty() const { return !_y.isStarted(); }
    // The room that the rows take, in elements.
    double weight() const
    {
        double weight = double(_y.weight());
        for (const Optional& channel : _others)
            weight = std::max(weight, double(channel.builder.weight()));
        return weight;
    }

    // Without any evaluation the value is empty, with its expression's units.
    Value take(Value units)
    {
        // The channels stay but lose their numbers, and the units are kept. Null units give a null
        // result.
        if (isEmpty()) {
            // A literal has its number even where only units were asked for.
            for (std::string_view channel : { "y", "x", "x'", "link" })
                if (units && units->deleteVector(channel))
                    units->addEmptyVector(channel);
            return units;
        }
        // Moves the collected data out, so the results can be taken only once.
        auto value = std::make_unique<PKDataFrame>(std::move(_units));
        value->addVector("y", _y.take());
        for (Optional& channel : _others)
            if (channel.builder.isStarted())
                value->addVector(channel.name, channel.builder.take());
        return value;
    }

private:
    struct Optional {
        std::string_view name;
        ChannelBuilder builder;
    };

    void start(const PKDataFrame& value)
    {
        // y also marks that the first value has been seen. It is therefore started even when that
        // value has no y, and then holds numbers.
        if (_y.isStarted())
            return;
        const PKVector* y = value.findVector("y");
        _y.start(y && y->isText());
        for (Optional& channel : _others)
            if (const PKVector* source = value.findVector(channel.name))
                channel.builder.start(source->isText());
        for (std::string_view units : { "unitsy", "unitsx" })
            if (const PKVector* source = value.findVector(units))
                _units.addVector(units, *source);
    }

    ChannelBuilder _y;
    Optional _others[3] = { { "x", {} }, { "x'", {} }, { "link", {} } };
    PKDataFrame _units;
};

// The last argument of a range form: its text and what to evaluate before it, its value without any numbers,
// and why the latest evaluation gave none.
struct PKExpressionParser::SubExpression {
    std::string text;
    std::string assignments;
    Value units;
    std::string error;
};

std::unique_ptr<PKExpressionParser> PKExpressionParser::makeSubParser(bool athlete) const
{
    // A hook may supply the parser; without one, a plain parser for dates or elapsed time is made.
    const auto& make = athlete ? expressionHooks().makeAthleteParser : expressionHooks().makeWorkoutParser;
    auto parser = make ? make(_thread)
                       : std::make_unique<PKExpressionParser>(athlete ? "date" : "elapsedtime", _thread);
    // The inner parser counts on from the nesting reached here, and gets the indexes of enclosing
    // brackets and repetitions.
    parser->_nesting = _nesting;
    parser->_indexStack = _indexStack;
    parser->_repeatStack = _repeatStack;
    // Hands the variables on. One with values along seconds or dates belongs to this range, and is empty in
    // the inner one, unless it is the single value of a date. Sources stay behind: they may say something
    // else there.
    for (const auto& [name, variable] : _variables) {
        const PKVector* y = variable.value.findVector("y");
        const std::string unitsX = unitsText(variable.value, "unitsx");
        // The entry is made before the checks, so a variable that is not handed on still exists in
        // the inner parser, with an empty value.
        PKDataFrame& value = parser->_variables[name].value;
        if (unitsX == UnitsKey::hhmmss)
            continue;
        // Without numbers there are no rows to count, so variables along dates are then passed
        // whole.
        if (_unitsOnly || unitsX != UnitsKey::date)
            value = variable.value;
        else if (y && y->count() == 1)
            value = *makeValue(*y, unitsText(variable.value));
    }
    if (!athlete)
        parser->_wholeChannels = _wholeChannels;
    return parser;
}

// Reads "from, to," and answers them lined up.
PKExpressionValue PKExpressionParser::readBounds(
    std::string_view form, std::string_view boundKind, std::vector<std::string>& argumentTexts)
{
    Value bounds[2];
    for (int i = 0; i < 2; ++i) {
        // After "athleterange(" start is 13. When "10," has been read, _position is 16, and the
        // text has 16 - 13 - 1 = 2 characters: the 1 takes off the comma.
        const uint32_t start = _position;
        advance();
        bounds[i] = parseBinary(1);
        const PKVector* y = bounds[i] ? bounds[i]->findVector("y") : nullptr;
        const bool isUsable
            = bounds[i] && (_unitsOnly || (y && y->isNumeric() && bounds[i]->findVector("unitsy")));
        // A failure inside the bound keeps its own message instead of the general one below.
        if (!bounds[i] && hasFailed())
            return nullptr;
        if (!isUsable)
            return fail("Expected %s %s for %s parameter to %s().", i ? "to" : "from", boundKind,
                i ? "second" : "first", form);
        argumentTexts.push_back(characterText(start, _position - start - 1));
        if (!currentIs(TokenKind::Comma))
            return fail("Expected 3 parameters to %s().", form);
    }
    // The callers find the two bounds as y1 and y2 in the merged value.
    return mergeDataFrames(*bounds[0], *bounds[1]);
}

// Another parser evaluates the last argument, so that parser also finds its end: the closing parenthesis.
std::optional<PKExpressionParser::SubExpression> PKExpressionParser::readSubExpression(bool athlete,
    PKDocumentBase* document, const PKRangeItemBase* range, std::vector<std::string>& argumentTexts)
{
    const uint32_t offset = _position;
    const auto parser = makeSubParser(athlete);
    // The inner parser gets the characters from here on and counts from 0, so each position that
    // comes back from it needs offset added.
    const std::string rest = characterText(offset, uint32_t(_characters.size()) - offset);
    SubExpression expression;
    if (athlete && !_unitsOnly)
        expression.assignments = assignmentsForDates(rest);
    // Evaluated before the expression and in the same parser, in the order that
    // evaluateAthleteRange() uses for each range.
    if (!expression.assignments.empty())
        parser->evaluateUnits(expression.assignments, document, range);
    expression.units = parser->evaluateUnitsUnchecked(rest, document, range);
    for (const PKExpressionToken& span : parser->_spans)
        _spans.emplace_back(span.name(), span.first + int(offset), span.last + int(offset));
    for (const auto& [open, close] : parser->_bracketPairs)
        _bracketPairs.emplace_back(open + int(offset), close + int(offset));
    expression.error = parser->errorText();
    if (_mergingError.empty())
        _mergingError = parser->_mergingError;
    const bool isClosed = parser->currentIs(TokenKind::CloseParenthesis);
    // Where numbers are wanted, a missing value alone is no failure, since the evaluation of a
    // range may still give one. Without the closing parenthesis the end of the argument is
    // unknown, which fails in both modes.
    if (!isClosed || (!expression.units && _unitsOnly)) {
        // Where the inner expression has failed, the missing parenthesis is no error of its own: reading
        // stopped at the failure.
        _errorText = isClosed || parser->hasFailed() ? expression.error : "Expected ')'.";
        return std::nullopt;
    }
    expression.text = characterText(offset, parser->_tokenStart);
    argumentTexts.push_back(expression.text);
    // Puts this parser on the parenthesis where the inner one stopped. The first advance() makes
    // it the current token, the second leaves it behind.
    _position = offset + parser->_tokenStart;
    advance(); // to the parenthesis
    advance();
    return expression;
}

// Fails with the latest reason where every range has failed.
PKExpressionValue PKExpressionParser::joinRanges(RangeResults& results, SubExpression& expression)
{
    // One range with a value is enough to drop the error. The message is passed as an argument
    // because it may contain a % of its own.
    if (results.isEmpty() && !expression.error.empty())
        return fail("%s", expression.error);
    return results.take(std::move(expression.units));
}

PKExpressionValue PKExpressionParser::evaluateAthleteRange(std::vector<std::string>& argumentTexts)
{
    const Value bounds = readBounds("athleterange", "date", argumentTexts);
    if (!bounds)
        return nullptr;
    PKAthleteDocumentBase* athlete = athleteDocument();
    std::unique_ptr<PKRangeItemBase> everything;
    if (athlete) {
        const double first = athlete->firstWorkoutDate().dayNumber();
        const Stretch stretch = dateStretch(first, athlete->lastWorkoutDate().dayNumber());
        everything = athlete->makeRange(stretch.start, stretch.length);
    }
    // Read before the check for a document: units are answered without one, and the parser has to
    // get past the argument in any case.
    auto expression = readSubExpression(true, athlete, everything.get(), argumentTexts);
    if (!expression || shouldQuit())
        return nullptr;
    if (_unitsOnly)
        return std::move(expression->units);
    if (!athlete)
        return fail("Unable to get athlete document.");

    const auto from = bounds->findVector("y1")->values();
    const auto to = bounds->findVector("y2")->values();
    const size_t count = std::min(from.size(), to.size());
    RangeResults results;
    for (size_t i = 0; i < count; ++i) {
        if (shouldQuit())
            return nullptr;
        const Stretch stretch = dateStretch(from[i], to[i]);
        const auto range = athlete->makeRange(stretch.start, stretch.length);
        // Each range has its own parser, so that variables and errors of one do not reach the
        // next.
        const auto parser = makeSubParser(true);
        if (!expression->assignments.empty())
            parser->evaluate(expression->assignments, athlete, range.get(), _selection);
        Value value = parser->evaluate(expression->text, athlete, range.get(), _selection);
        if (parser->hasFailed())
            expression->error = parser->errorText();
        // A single range gives its value with all rows, while each of several ranges gives one
        // row.
        if (count == 1) {
            if (parser->hasFailed())
                _errorText = expression->error;
            return value;
        }
        if (value)
            results.appendSingle(*value);
        // Checked after each range, so that the results stop growing at the first one beyond the
        // limit.
        if (!allowsElements(results.weight()))
            return nullptr;
    }
    return joinRanges(results, *expression);
}

PKExpressionValue PKExpressionParser::evaluateWorkoutRange(std::vector<std::string>& argumentTexts)
{
    const Value bounds = readBounds("workoutrange", "time", argumentTexts);
    if (!bounds)
        return nullptr;
    PKWorkoutDocumentBase* workout = workoutDocument();
    // The first reading is only for the end of the argument and its units, so an empty range will
    // do.
    const auto nothing = workout ? workout->makeRange(0, 0) : nullptr;
    auto expression = readSubExpression(false, workout, nothing.get(), argumentTexts);
    if (!expression || shouldQuit())
        return nullptr;
    if (_unitsOnly)
        return std::move(expression->units);
    if (!workout)
        return fail("Unable to get a workout document.");
    const PKVector* y1 = bounds->findVector("y1");
    const PKVector* y2 = bounds->findVector("y2");
    if (!y1 || !y2)
        return fail("Invalid from/to in workoutrange().");

    const auto from = y1->values();
    const auto to = y2->values();
    const auto whole = workout->findRange(RangeId::all);
    const double end = whole ? whole->length() : missingValue;
    RangeResults results;
    Stretch stretch;
    for (size_t i = 0; i < std::min(from.size(), to.size()); ++i) {
        if (shouldQuit())
            return nullptr;
        if (!isMissingValue(from[i]) && !isMissingValue(to[i])) {
            // Cuts the range to the workout: with a length of 15, -5 to 20 gives start 0 and
            // length 15. Bounds in the wrong order give length 0.
            stretch.start = std::max(from[i], 0.);
            stretch.length = std::max(std::min(std::max(to[i], 0.), end) - stretch.start, 0.);
        }
        const auto range = workout->makeRange(stretch.start, stretch.length);
        const auto parser = makeSubParser(false);
        parser->setRangeDateTimes(rangeStartDateTime(), rangeEndDateTime());
        const Value value = parser->evaluate(expression->text, workout, range.get());
        if (parser->hasFailed())
            expression->error = parser->errorText();
        // Unlike in athleterange(), each range adds all its rows, one range behind the other.
        if (value)
            results.appendWhole(*value);
        if (!allowsElements(results.weight()))
            return nullptr;
    }
    return joinRanges(results, *expression);
}

PKExpressionValue PKExpressionParser::evaluateRepeat(std::vector<std::string>& argumentTexts)
{
    const uint32_t start = _position;
    advance();
    const Value indexes = parseBinary(1);
    const PKVector* indexesY = indexes ? indexes->findVector("y") : nullptr;
    if (!indexes || (!_unitsOnly && !(indexesY && indexesY->isNumeric())))
        return fail("Expected indexes for first parameter to repeat().");
    argumentTexts.push_back(characterText(start, _position - start - 1));
    if (!currentIs(TokenKind::Comma))
        return fail("Expected 2 parameters to repeat().");

    // The repeated argument is read once without numbers, to find its end. That must leave no trace in the
    // variables.
    const uint32_t repeatedStart = _position;
    const auto variables = _variables;
    const bool unitsOnly = std::exchange(_unitsOnly, true);
    advance();
    Value units = parseBinary(1);
    // Restored before any return, so that a failed reading does not leave the parser without
    // numbers.
    _unitsOnly = unitsOnly;
    if (!units || shouldQuit())
        return nullptr;
    if (!currentIs(TokenKind::CloseParenthesis))
        return fail("Expecting )");
    argumentTexts.push_back(characterText(repeatedStart, _position - repeatedStart - 1));
    // The parenthesis is the current token and one character long, so it starts one before
    // _position.
    const uint32_t close = _position - 1;
    if (_unitsOnly) {
        advance();
        return units;
    }

    _variables = variables;
    // The first reading has already recorded the spans and brackets of the repeated text. Those of
    // the later readings are cut off again, or each index would add them once more.
    const auto spans = _spans.size();
    const auto pairs = _bracketPairs.size();
    RangeResults results;
    for (double index : indexesY->values()) {
        if (shouldQuit())
            return nullptr;
        // The index is on the stack only while its expression is read. It is popped before the
        // value is looked at, so each way out of the loop leaves the stack balanced.
        _repeatStack.emplace_back(std::vector<double> { index });
        _position = repeatedStart;
        advance();
        const Value value = parseBinary(1);
        _repeatStack.pop_back();
        if (value)
            results.appendSingle(*value);
        if (!allowsElements(results.weight()))
            return nullptr;
        _spans.erase(_spans.begin() + ptrdiff_t(spans), _spans.end());
        _bracketPairs.resize(pairs);
    }
    // Puts the parser back on the closing parenthesis, wherever the last evaluation stopped.
    _position = close;
    advance(); // to the parenthesis
    advance();
    return results.take(std::move(units));
}
