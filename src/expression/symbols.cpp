/*
 * Turns names in an expression into values: indices, constants, athletes' names, variables and the
 * grid of x, as frames with units. Results that pass through symbolOnce and wholeChannel are kept,
 * symbols together with their context and channels by name, so that a second use reads the stored
 * frame. In units-only mode some paths give an empty y that still has its units key, while athlete
 * attributes keep their numbers. An unknown symbol goes through fail; athleteAttribute answers
 * null for a name it does not handle.
 */
#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/text/text.h"
#include "core/units/PKUnits.h"
#include "expression/PKAthleteDocumentBase.h"
#include "expression/PKExpressionParser.h"

PKExpressionValue PKExpressionParser::evaluateSymbol(std::string_view name)
{
    // Case does not matter in a symbol. The built-in names are tested before _variables, so a
    // variable called "e" or "n" is not reached here.
    const std::string key = toLowerCase(name);
    // The back of the stack is the innermost one, so nested uses see their own. An empty stack
    // gives an empty y, not an error.
    const auto innermost = [this](const std::vector<PKVector>& stack) {
        return makeValue(_unitsOnly || stack.empty() ? PKVector() : stack.back());
    };
    if (key == "n")
        return innermost(_indexStack);
    if (key == "r")
        return innermost(_repeatStack);
    if (key == "pi")
        return makeNumber(3.141592653589793);
    if (key == "e")
        return makeNumber(2.718281828459045);
    if (key == "g")
        return makeNumber(9.80665, UnitsKey::meterspersecond);
    if (key == "na")
        return makeNumber(missingValue);
    if (key == "today")
        return makeNumber(PKDate::today().dayNumber(), UnitsKey::date);
    if (key == "x")
        return xGrid();
    if (key == "athletes") {
        const PKHomeDocumentBase* home = PKApp::current()->homeBase();
        return makeValue(PKVector(home ? home->athleteNames() : std::vector<std::string>()));
    }
    // Without an athlete document these two names fall through to the variables, and from there to
    // the unknown symbol.
    if (const PKAthleteDocumentBase* athlete = athleteDocument()) {
        if (key == "firstworkoutdate")
            return makeNumber(athlete->firstWorkoutDate().dayNumber(), UnitsKey::date);
        if (key == "lastworkoutdate")
            return makeNumber(athlete->lastWorkoutDate().dayNumber(), UnitsKey::date);
    }
    if (const auto variable = _variables.find(key); variable != _variables.end()) {
        // The name is known, but its frame has no channels to hand out, so the message differs
        // from that for an unknown symbol.
        if (variable->second.value.channels().empty())
            return fail("Inside a range, write out what %s stands for.", name);
        return std::make_unique<PKDataFrame>(variable->second.value);
    }
    return fail("Unknown symbol '%s'.", name);
}

PKExpressionValue PKExpressionParser::symbolOnce(std::string_view name, const std::function<Value()>& compute)
{
    // The key holds the range item and both modes beside the name, because the same name can give
    // another result under each of them.
    SymbolUse use { toLowerCase(name), _rangeItem, _unitsOnly, wantsLinks() };
    auto known = _symbols.find(use);
    if (known == _symbols.end()) {
        const Value value = compute();
        // A failure is not stored, so the next use computes again.
        if (!value)
            return nullptr;
        known = _symbols.emplace(std::move(use), *value).first;
    }
    return std::make_unique<PKDataFrame>(known->second);
}

const PKDataFrame& PKExpressionParser::wholeChannel(
    std::string_view name, const std::function<PKDataFrame()>& read)
{
    // read runs only when the name has no entry yet. The reference returned points into the map,
    // so it lasts no longer than that entry.
    auto known = _wholeChannels->find(name);
    if (known == _wholeChannels->end())
        known = _wholeChannels->emplace(name, read()).first;
    return known->second;
}

PKExpressionValue PKExpressionParser::displayValue(std::string_view variable, const PKVector& stored) const
{
    const PKUnits& units = _document->unitsForVariable(variable);
    // Texts pass unconverted. The units key goes out in each case, also with the empty y of
    // units-only mode.
    return makeValue(_unitsOnly ? PKVector()
            : stored.isText()   ? stored
                                : stored.toDisplayUnits(units),
        units.key());
}

static double ageOn(const PKDate& day, const PKDate& birthDate)
{
    if (!birthDate.isSet() || day < birthDate)
        return missingValue;
    // Compares the month first, then the day. Born on 15 June 1990, she is 2020 - 1990 - 1 = 29 on
    // 14 June 2020 and 30 the day after.
    const bool hadBirthday
        = std::pair(day.month(), day.day()) >= std::pair(birthDate.month(), birthDate.day());
    return double(day.year()) - birthDate.year() - !hadBirthday;
}

PKExpressionValue PKExpressionParser::athleteAttribute(std::string_view name, const PKDate& day) const
{
    const PKAthleteDocumentBase* athlete = athleteDocument();
    // Functions check constants before they compute, so these have a value even where only units are asked
    // for.
    const auto number
        = [&](double value) { return makeNumber(value, _document->unitsForVariable(name).key()); };
    if (name == AthleteSetting::gender)
        return makeText(athlete ? athlete->gender() : std::string());
    if (name == AthleteSetting::age)
        return number(athlete ? ageOn(day, athlete->birthDate()) : missingValue);
    if (name == AthleteSetting::ctlconstant || name == AthleteSetting::atlconstant
        || name == AthleteSetting::rampconstant)
        return number(athlete ? athlete->loadConstant(name) : missingValue);
    if (name == AthleteSetting::begindate)
        return number(rangeStartDateTime().fractionalDayNumber());
    if (name == AthleteSetting::enddate)
        return number(rangeEndDateTime().fractionalDayNumber());
    // No error is raised here: null leaves it to the caller to try the name elsewhere.
    return nullptr;
}

// The points at which a chart draws a function of x: round numbers, and the ends of the axis.
PKExpressionValue PKExpressionParser::xGrid() const
{
    std::vector<double> points;
    // An axis of no width gives one point. A missing _xMin, or one above _xMax, leaves the grid
    // empty.
    if (!isMissingValue(_xMin) && _xMin == _xMax) {
        points.push_back(_xMin);
    } else if (!isMissingValue(_xMin) && _xMin < _xMax) {
        const double step = niceStep((_xMax - _xMin) / 500);
        // The first multiple of the step on the axis. From 0.5 to 100.5 with a step of 0.2 it is 3
        // * 0.2 = 0.6, and the points are 0.5, 0.6, 0.8 and so on to 100.4 and 100.5.
        const double start = ceilKeepMissing(_xMin / step) * step;
        if (!nearlyEqual(start, _xMin))
            points.push_back(_xMin);
        // Multiplying instead of adding the step again and again keeps rounding errors from piling
        // up.
        for (uint32_t i = 0; start + i * step < _xMax; ++i)
            points.push_back(start + i * step);
        points.push_back(_xMax);
    }
    const PKVector grid(std::move(points));
    // The grid is both y and x, as x is here a function of itself.
    Value value = makeValue(grid);
    value->addVector("x", grid);
    value->addVector("unitsx", unitsVector(UnitsKey::none));
    return value;
}
