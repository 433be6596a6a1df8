/*
 * Turns dates, held as day numbers in doubles, into calendar parts, period counts, texts and first
 * days of periods, and turns periods back into dates. The calendar parts go through
 * mapCalendarDays and the period counts through toPeriods, both on top of mapDates, which walks
 * the series and carries its x along. Single dates go through startOfPeriod. In those helpers a
 * number that names no day becomes a missing value, not an error. In a units-only pass the
 * functions settle the units of their result without computing elements. The table at the end ties
 * each name to its method and its result units.
 */
#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/objects/PKClassRegistry.h"
#include "core/time/PKDateTimeFormatter.h"
#include "core/units/PKAllUnits.h"
#include "expression/builtins.h"
#include "expression/unlessQuitting.h"

namespace {
// The day that holds a moment; nothing outside the calendar.
std::optional<PKDate> dateOf(double dayNumber)
{
    PKDate date;
    // The tests run in this order because the cast must not see a negative number: -1 would wrap
    // to 4294967295. Flooring drops the time of day, so 45000.75 becomes day 45000.
    if (isMissingValue(dayNumber) || dayNumber < 0 || !date.setDayNumber(uint32_t(floorToInt(dayNumber))))
        return std::nullopt;
    return date;
}

// Gives the missing value when dayNumberFromDate refuses the month, so callers need no check of
// their own. Months count from 1.
double firstOf(uint32_t year, uint32_t month)
{
    uint32_t dayNumber = 0;
    return dayNumberFromDate(year, month, 1, dayNumber) ? dayNumber : missingValue;
}

// The first day of the user's week that holds a date. It may lie before the calendar.
double weekStart(const PKDate& date)
{
    const PKHomeDocumentBase* home = PKApp::current()->homeBase();
    // Without a home document the week starts on weekday 0, the day before the 1 that weekOfYear
    // takes for Monday.
    const int first = home ? home->weekStart() : 0;
    // Adding 7 keeps the remainder from going negative: with a week from weekday 1 and a date on
    // weekday 0, (0 - 1 + 7) % 7 goes back 6 days. The subtraction is done in double, so a date
    // near the start of the calendar gives zero or less instead of wrapping around as an unsigned
    // number.
    return double(date.dayNumber()) - (int(date.weekday()) - first + 7) % 7;
}

// Weeks run from Monday to Sunday here; week 1 begins between 29 December and 4 January.
double weekOfYear(const PKDate& date)
{
    // The first pass tries the week 1 that belongs to the date's own year, the second the one
    // before it, for early January days that still belong to the last week of the old year. 1
    // January 2023 lies before Monday 2 January 2023, so the second pass counts from 3 January
    // 2022: 363 / 7 + 1 = 52.
    for (uint32_t yearsBack = 1; yearsBack <= 2; ++yearsBack) {
        PKDate monday;
        // A refused December counts as no match. If neither year yields a Monday on or before the
        // date, the week is missing.
        if (!monday.setDate(date.year() - yearsBack, 12, 29))
            continue;
        // Takes at most six steps, so the Monday found is 4 January at the latest.
        while (monday.weekday() != 1)
            ++monday;
        // This test also protects the unsigned subtraction below, which would wrap for a date
        // before the Monday.
        if (date >= monday)
            return (date.dayNumber() - monday.dayNumber()) / 7 + 1;
    }
    return missingValue;
}

// Dates to numbers. A text has no dates, and gives no elements at all.
PKExpressionValue mapDates(const PKExpressionParser& parser, const PKDataFrame& dates,
    std::string_view unitsKey, const std::function<double(double)>& function)
{
    const PKVector* y = dates.findVector("y");
    if (!y)
        return nullptr;
    PKVector result;
    // Both a units-only pass and a text leave the result empty, yet it still receives its units
    // and goes through carryX.
    if (!parser.unitsOnly() && y->isNumeric()) {
        auto values = y->values();
        // Missing elements stay as they are and never reach the function. toPeriods relies on
        // this, as it hands values straight to the units.
        for (double& value : values)
            if (!isMissingValue(value))
                value = function(value);
        result = PKVector(std::move(values));
    }
    auto value = makeValue(std::move(result), unitsKey);
    parser.carryX(dates, *value);
    return value;
}

// A value outside the calendar becomes missing on its own; its neighbours are still computed, and
// the number of elements stays the same.
PKExpressionValue mapCalendarDays(
    const PKExpressionParser& parser, const PKDataFrame& dates, double (*function)(const PKDate&))
{
    return mapDates(parser, dates, UnitsKey::none, [function](double value) {
        const auto date = dateOf(value);
        return date ? function(*date) : missingValue;
    });
}

// The counts are not rounded here. Whoever wants the whole period floors them, as the sample for
// "date" in the table does with monthval.
PKExpressionValue toPeriods(
    const PKExpressionParser& parser, const PKDataFrame& dates, std::string_view unitsKey)
{
    const PKUnits& units = PKApp::current()->unitsByName(unitsKey);
    return mapDates(parser, dates, unitsKey, [&units](double value) { return units.toDisplay(value); });
}

// Works on a single date, not on a series, and insists on date units: a plain number gives a
// missing value even if it could be read as a day number.
PKExpressionValue startOfPeriod(
    const PKExpressionParser& parser, const PKDataFrame& date, double (*function)(const PKDate&))
{
    if (!PKApp::current()->homeBase())
        return nullptr;
    // With other units the units-only pass falls through and ends in the same missing value as a
    // full run, so that both passes agree.
    if (parser.unitsOnly() && unitsText(date) == UnitsKey::date)
        return makeValue({}, UnitsKey::date);
    const auto day = unitsText(date) == UnitsKey::date ? dateOf(singleNumber(date)) : std::nullopt;
    const double start = day ? function(*day) : missingValue;
    return isMissingValue(start) ? std::make_unique<PKDataFrame>(missingValue)
                                 : makeNumber(start, UnitsKey::date);
}
} // namespace

PKExpressionValue PKExpressionParser::day(const PKDataFrame& dates)
{
    return mapCalendarDays(*this, dates, [](const PKDate& date) { return double(date.day()); });
}

// Counts from 0 to 6. With a week from Monday (1), a Wednesday (3) lies (3 - 1 + 7) % 7 = 2 days
// after the start.
PKExpressionValue PKExpressionParser::dayofweek(const PKDataFrame& dates)
{
    return mapCalendarDays(
        *this, dates, [](const PKDate& date) { return date.dayNumber() - weekStart(date); });
}

PKExpressionValue PKExpressionParser::month(const PKDataFrame& dates)
{
    return mapCalendarDays(*this, dates, [](const PKDate& date) { return double(date.month()); });
}

PKExpressionValue PKExpressionParser::year(const PKDataFrame& dates)
{
    return mapCalendarDays(*this, dates, [](const PKDate& date) { return double(date.year()); });
}

// Weeks run from Monday here whatever the home document says, unlike in dayofweek and startofweek.
PKExpressionValue PKExpressionParser::week(const PKDataFrame& dates)
{
    return mapCalendarDays(*this, dates, weekOfYear);
}

PKExpressionValue PKExpressionParser::weekval(const PKDataFrame& dates)
{
    return toPeriods(*this, dates, UnitsKey::week);
}

PKExpressionValue PKExpressionParser::monthval(const PKDataFrame& dates)
{
    return toPeriods(*this, dates, UnitsKey::month);
}

PKExpressionValue PKExpressionParser::yearval(const PKDataFrame& dates)
{
    return toPeriods(*this, dates, UnitsKey::year);
}

PKExpressionValue PKExpressionParser::formatdate(const PKDataFrame& dates, const PKDataFrame& pattern)
{
    const PKVector* patterns = pattern.findVector("y");
    const PKVector* days = dates.findVector("y");
    // Absent vectors are reported in a units-only pass too. The checks of content come after that
    // pass has returned, because its vectors may hold no elements.
    if (!patterns)
        return fail("Missing format.");
    if (!days)
        return fail("Missing date.");
    // An empty vector of texts, not a plain empty one, tells the caller that the result will be
    // text.
    if (_unitsOnly)
        return makeValue(PKVector(std::vector<std::string>()));
    if (!patterns->isText() || patterns->isEmpty())
        return fail("Invalid format.");
    if (!days->isNumeric() || days->isEmpty())
        return fail("Invalid date.");
    if (!allowsRepeating(*patterns, days->count()))
        return nullptr;
    const auto formatter = createByName<PKDateTimeFormatter>("PADateTimeFormatter");
    if (!formatter)
        return nullptr;

    const auto formats = patterns->texts();
    std::vector<std::string> texts;
    texts.reserve(days->count());
    // Running total over all texts, tested after each one, so that a long pattern over many rows
    // stops early instead of filling memory first.
    double characters = 0;
    for (double day : valuesUnlessQuitting(*this, *days)) {
        // One text is added per day, so texts.size() is the index of the current row. Three
        // patterns for three days are paired row by row; otherwise the first pattern serves all
        // days.
        const std::string& format = formats[formats.size() == days->count() ? texts.size() : 0];
        // A missing day still gets a text. Skipping it would shift the pairing of patterns and
        // rows.
        texts.push_back(
            isMissingValue(day) ? std::string(missingText) : formatter->format(PKDateTime(day), format));
        if (shouldQuit() || !allowsTexts(days->count(), characters += double(texts.back().size())))
            return nullptr;
    }
    return makeValue(PKVector(std::move(texts)));
}

// The inverse of weekval, monthval and yearval: the units of the argument decide how its numbers
// are read. Numbers in other units could mean anything, so they give a missing value, in a
// units-only pass as well.
PKExpressionValue PKExpressionParser::date(const PKDataFrame& periods)
{
    const PKVector* y = periods.findVector("y");
    const std::string key = unitsText(periods);
    const bool isPeriod
        = key == UnitsKey::date || key == UnitsKey::week || key == UnitsKey::month || key == UnitsKey::year;
    if (!y || !isPeriod)
        return std::make_unique<PKDataFrame>(missingValue);
    if (_unitsOnly)
        return makeValue({}, UnitsKey::date);
    const PKUnits& units = PKApp::current()->unitsByName(key);
    auto values = y->values();
    for (double& value : values)
        if (!isMissingValue(value))
            value = units.fromDisplay(value);
    return makeValue(PKVector(std::move(values)), UnitsKey::date);
}

PKExpressionValue PKExpressionParser::date(
    const PKDataFrame& year, const PKDataFrame& month, const PKDataFrame& day)
{
    if (_unitsOnly)
        return makeValue({}, UnitsKey::date);
    const double y = singleNumber(year);
    const double m = singleNumber(month);
    const double d = singleNumber(day);
    PKDate date;
    // Missing arguments are ruled out before they are rounded to unsigned numbers. A combination
    // that setDate refuses gives a missing value, not an error message.
    if (isMissingValue(y) || isMissingValue(m) || isMissingValue(d)
        || !date.setDate(roundToUnsigned(y), roundToUnsigned(m), roundToUnsigned(d)))
        return std::make_unique<PKDataFrame>(missingValue);
    return makeNumber(date.dayNumber(), UnitsKey::date);
}

PKExpressionValue PKExpressionParser::startofweek(const PKDataFrame& date)
{
    return startOfPeriod(*this, date, [](const PKDate& day) {
        // Day number 3, five days into its week, gives 3 - 5 = -2, which is no date either.
        const double start = weekStart(day);
        return start > 0 ? start : missingValue; // day 0 stands for "no date"
    });
}

// Handles a whole series, unlike startofweek and startofyear, and does not ask for date units.
PKExpressionValue PKExpressionParser::startofmonth(const PKDataFrame& dates)
{
    const PKVector* y = dates.findVector("y");
    if (_unitsOnly || !y || !y->isNumeric())
        return makeValue({}, UnitsKey::date);
    auto values = y->values();
    for (double& value : values) {
        // dateOf turns away missing values itself, so no separate test is needed here.
        const auto date = dateOf(value);
        value = date ? firstOf(date->year(), date->month()) : missingValue;
    }
    return makeValue(PKVector(std::move(values)), UnitsKey::date);
}

PKExpressionValue PKExpressionParser::startofyear(const PKDataFrame& date)
{
    return startOfPeriod(*this, date, [](const PKDate& day) { return firstOf(day.year(), 1); });
}

namespace {
using P = PKExpressionParser;
// "date" has two rows, told apart by the number of arguments. The weekStart flag is absent from
// "week", which fits weekOfYear: it does not use the user's first weekday.
constexpr Builtin calendarTable[] = {
    { "day", one(&P::day), UnitsKey::none, "Day of the month", "day(today)" },
    { "dayofweek", one(&P::dayofweek), UnitsKey::none, "Days since the week began, from 0",
        "dayofweek(today)", { .weekStart = true } },
    { "week", one(&P::week), UnitsKey::none, "Week of the year, from Monday to Sunday", "week(today)" },
    { "month", one(&P::month), UnitsKey::none, "Month, from 1", "month(today)" },
    { "year", one(&P::year), UnitsKey::none, "Year", "year(today)" },
    { "weekval", one(&P::weekval), UnitsKey::week, "Weeks since 1901, for an axis of weeks", "weekval(today)",
        { .weekStart = true } },
    { "monthval", one(&P::monthval), UnitsKey::month, "Months since 1901, for an axis of months",
        "monthval(today)" },
    { "yearval", one(&P::yearval), UnitsKey::year, "Years since 1901, for an axis of years",
        "yearval(today)" },
    { "formatdate", two(&P::formatdate), UnitsKey::none, "Dates as texts, by a pattern",
        "formatdate(today, \"EEE d MMM yyyy\")" },
    { "date", one(&P::date), UnitsKey::date, "The first day of a week, month or year on its axis",
        "date(floor(monthval(today)))", { .weekStart = true } },
    { "date", three(&P::date), UnitsKey::date, "The date of a year, month and day", "date(2024, 2, 29)" },
    { "startofweek", one(&P::startofweek), UnitsKey::date, "The first day of the week", "startofweek(today)",
        { .weekStart = true } },
    { "startofmonth", one(&P::startofmonth), UnitsKey::date, "The first day of the month",
        "startofmonth(today)" },
    { "startofyear", one(&P::startofyear), UnitsKey::date, "The first day of the year",
        "startofyear(today)" },
};
} // namespace
// constinit makes the compiler reject any initialisation at run time, so initialisers of other
// static objects can already read the table.
constinit const std::span<const Builtin> calendarBuiltins = calendarTable;
