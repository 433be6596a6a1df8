/*
 * Evaluates expressions over an athlete's workouts by reading each ordinary function call up to
 * twice. A first reading for units alone shows whether the arguments involve samples; then the
 * call is evaluated workout by workout, as a rolling model, or read again for its values by the
 * base class. _sampledName carries the name of samples up to the call that has to bring them down,
 * and _unitsOnly tells nested calls that no values are wanted yet. Dated series that meet pass
 * through mergeDataFrames, which puts them on common dates before the base class joins them. It
 * knows settings from loads by _stepDates, so every step series has to be entered there before it
 * is merged.
 */
#include "athlete/expressions/PKAthleteExpressionParser.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/expressions/calendarPeriods.h"
#include "core/app/PKApp.h"
#include "core/text/text.h"
#include "core/units/PKUnits.h"
#include "expression/builtins.h"
#include "expression/linkText.h"

#include <algorithm>

namespace {
using Value = PKExpressionValue;

// Some 9 milliseconds (1e-7 * 86400 s), so that a date that rounding has put just short of
// midnight still counts for the day that begins there.
constexpr double tolerance = 1e-7; // days

// mergeDataFrames asks this before it aligns anything, since atDates reads x and y without further
// checks. An empty series is not dated and goes to the plain merge.
bool isDated(const PKDataFrame& series)
{
    const PKVector* x = series.findVector("x");
    const PKVector* y = series.findVector("y");
    return x && y && !y->isEmpty() && y->isNumeric() && x->count() == y->count()
        && unitsText(series, "unitsx") == UnitsKey::date;
}

// Tells loads by day from series by workout: a single date with a time of day, such as 25.3, is
// enough to make it false.
bool hasWholeDays(const std::vector<double>& dates)
{
    return std::ranges::all_of(dates, [](double date) { return nearlyEqual(date, std::floor(date)); });
}

// The series at other dates: the value of the same day, or the latest one up to then.
enum class Holds { ForItsDay, FromThenOn };
// Expects a series that passed isDated, with x ascending, as the search is by bisection. The
// answer has one row for each of the given dates, and keeps no columns but x, y and their units.
PKDataFrame atDates(const PKDataFrame& series, const PKVector& dates, Holds holds)
{
    const std::vector<double> x = series.findVector("x")->values();
    const std::vector<double> y = series.findVector("y")->values();
    std::vector<double> result;
    for (double date : dates.values()) {
        const auto after = std::ranges::upper_bound(x, date + tolerance);
        const size_t row = size_t(after - x.begin());
        // row counts the entries up to the date, so row - 1 is the latest of them, and 0 means
        // that the date lies before the first. With x = {10, 20} and the date 15.5, row is 1:
        // FromThenOn answers y[0], ForItsDay a missing value, because 10 is not day 15.
        const bool holdsStill
            = row && (holds == Holds::FromThenOn || std::floor(x[row - 1]) == std::floor(date + tolerance));
        result.push_back(holdsStill ? y[row - 1] : missingValue);
    }
    PKDataFrame moved;
    moved.addVector("x", dates);
    moved.addVector("y", PKVector(std::move(result)));
    for (std::string_view units : { "unitsx", "unitsy" })
        if (const PKVector* vector = series.findVector(units))
            moved.addVector(units, *vector);
    return moved;
}

// Compares dates exactly. That suffices because the day to move was either found by the same
// comparison in periodBegunBefore or put there by an earlier move.
PKDataFrame withDateMoved(const PKDataFrame& series, double from, double to)
{
    PKDataFrame moved(series);
    std::vector<double> dates = moved.takeVector("x")->values();
    std::ranges::replace(dates, from, to);
    moved.addVector("x", PKVector(std::move(dates)));
    return moved;
}

// Always in a storage of its own, by which isSteps knows copies.
PKVector datesOfBoth(const PKVector& a, const PKVector& b)
{
    std::vector<double> dates;
    // Both lists have to be ascending. A date that is in both comes once: {1, 5} and {5, 9} give
    // {1, 5, 9}.
    std::ranges::set_union(a.values(), b.values(), std::back_inserter(dates));
    PKVector both(uint32_t(dates.size()), uint32_t(dates.size()), ElementKind::Double);
    both.setValues(dates);
    return both;
}
} // namespace

PKAthleteExpressionParser::PKAthleteExpressionParser(PKThread* thread)
    : PKExpressionParser(Attribute::date, thread)
{
}

// Only the thread is carried over. The copy starts without step dates or a sampled name, and gets
// its athlete when it evaluates.
std::unique_ptr<PKExpressionParser> PKAthleteExpressionParser::clone() const
{
    return std::make_unique<PKAthleteExpressionParser>(thread());
}

void registerAthleteExpressions()
{
    expressionHooks().makeAthleteParser
        = [](PKThread* thread) { return std::make_unique<PKAthleteExpressionParser>(thread); };
}

// Each call has a parser of its own, so variables and step dates never pass from one expression to
// the next. Callers learn of a failure by null alone.
std::unique_ptr<PKDataFrame> PKAthleteDocument::evaluateExpression(PKThread* thread,
    const PKRangeItemBase* range, const std::vector<std::string>& selection, std::string_view text)
{
    PKAthleteExpressionParser parser(thread);
    auto value = parser.evaluate(text, this, range, selection);
    return parser.hasFailed() ? nullptr : std::move(value);
}

// A start that was set explicitly comes first, then the range item, then the athlete's range of
// everything; without any of them the answer stays unset. The local whole keeps the found range
// alive while range points to it.
PKDateTime PKAthleteExpressionParser::rangeStartDateTime() const
{
    const auto whole = _athlete && !_rangeItem ? _athlete->findRange(RangeId::all) : nullptr;
    const PKRangeItemBase* range = _rangeItem ? _rangeItem : whole.get();
    return _rangeStart.isSet() || !range ? _rangeStart : PKDateTime(range->start());
}

// Follows the same order as the start. A range that starts on day 100 with a length of 7 ends at
// 107.
PKDateTime PKAthleteExpressionParser::rangeEndDateTime() const
{
    const auto whole = _athlete && !_rangeItem ? _athlete->findRange(RangeId::all) : nullptr;
    const PKRangeItemBase* range = _rangeItem ? _rangeItem : whole.get();
    return _rangeEnd.isSet() || !range ? _rangeEnd : PKDateTime(range->start() + range->length());
}

PKAthleteExpressionParser::Workouts PKAthleteExpressionParser::selectedWorkouts(
    const PKWorkouts& workouts, const PKRangeItemBase* range) const
{
    Workouts selected;
    // Null, or a range of another kind, sets no limit to the dates, while the sports still count.
    // evaluateRollingPowerDuration passes null to reach the workouts before the range.
    const auto* dates = dynamic_cast<const PKAthleteRangeItem*>(range);
    const PKDateRange span = dates ? dates->dateRange() : PKDateRange();
    for (const auto& workout : workouts)
        if ((!dates || span.containsToMinute(workout->fields.start)) && isSelected(workout->fields.sport))
            selected.push_back(workout);
    return selected;
}

std::string PKAthleteExpressionParser::linkTo(const PKWorkoutCacheItem& workout) const
{
    return PKLinkText { PKApp::current()->toUniformPath(workout.path),
        workout.fields.start.shortDateTimeString() }
        .text();
}

Value PKAthleteExpressionParser::evaluateStatements()
{
    // Null for any other document, and then the overrides for symbols and function calls leave the
    // work to the base class.
    _athlete = dynamic_cast<PKAthleteDocument*>(_document);
    _sampledName.clear();
    Value value = PKExpressionParser::evaluateStatements();
    // A name that is still here has met no call that brings its samples down, as in "power" alone
    // or "power * 2". An earlier error is left as it is.
    if (value && !hasFailed() && !_sampledName.empty())
        return fail("%s needs a function at the athlete level.", _sampledName);
    return value;
}

// Where the parser reads, and what reading leaves behind.
struct PKAthleteExpressionParser::Place {
    // The variables are copied whole, so that nothing assigned during a reading for units alone
    // remains when the values are read.
    explicit Place(const PKAthleteExpressionParser& parser)
        : token(*parser._currentToken)
        , position(parser._position)
        , tokenStart(parser._tokenStart)
        , spans(parser._spans.size())
        , bracketPairs(parser._bracketPairs.size())
        , variables(parser._variables)
    {
    }
    // Relies on spans and bracket pairs only having been added since the place was noted: whatever
    // lies beyond the old counts is dropped.
    void restore(PKAthleteExpressionParser& parser) const
    {
        parser._currentToken = token;
        parser._position = position;
        parser._tokenStart = tokenStart;
        parser._spans.erase(parser._spans.begin() + ptrdiff_t(spans), parser._spans.end());
        parser._bracketPairs.resize(bracketPairs);
        parser._variables = variables;
    }

    PKToken token;
    uint32_t position;
    uint32_t tokenStart;
    size_t spans;
    size_t bracketPairs;
    decltype(_variables) variables;
};

// "ftp(curve, 90)": a value of the model for every day, from the workouts of a window before it.
static bool isRollingModel(std::string_view function, size_t argumentCount)
{
    // Each name also has to be known to parameterOf, which looks up what it does not treat itself
    // in a table and expects to find it. With another number of arguments these names are ordinary
    // functions.
    static constexpr std::string_view parameters[] = { "pmax", "ftp", "frc", "tte", "vo2max", "fibertype" };
    return argumentCount == 2 && std::ranges::any_of(parameters, [&](std::string_view name) {
        return equalsIgnoreCase(name, function);
    });
}

// Whether a function makes fewer values of a workout's samples, but more than one.
static bool bringsDownToFewer(std::string_view function)
{
    // The answers of these have an x of their own, but no longer lie along the samples. Without
    // this list evaluateFunctionCall would take them for samples and pass them on to the enclosing
    // call.
    static constexpr std::string_view names[] = { "bin", "meanmax", "meanmaxgaps" };
    return groupsByValues(function) || std::ranges::any_of(names, [&](std::string_view name) {
        return equalsIgnoreCase(name, function);
    });
}

// In max(max(power), "week"), the outer call first reads its arguments for units. The inner one
// finds "power" in _sampledName and, as only units are wanted, answers an empty series by date.
// The outer call therefore sees no samples, goes back and reads again; now the inner call runs for
// each workout, and the outer one groups its answers by week.
Value PKAthleteExpressionParser::evaluateFunctionCall(std::vector<std::string>& argumentTexts)
{
    if (!_athlete || specialForm(_currentToken->text))
        return PKExpressionParser::evaluateFunctionCall(argumentTexts);

    // The arguments are read for their units alone first. Then _sampledName tells which samples are involved,
    // if any, before an inner call opens hundreds of workouts for a number that only means something within
    // each of them.
    const Place place(*this);
    // Set aside because an earlier argument of the enclosing call may have left its name here,
    // while this call must see only what its own arguments leave.
    const std::string outerName = std::exchange(_sampledName, {});
    const std::string mergingError = _mergingError;
    // A nested call that finds this set stops after its first reading, so the effort grows with
    // the depth and does not double at each level: the innermost of three calls is read at most
    // three times for units and once for values.
    const bool unitsOnly = std::exchange(_unitsOnly, true);
    argumentTexts.clear();
    auto call = readCall(argumentTexts);
    Value units = call ? evaluateBuiltinFunction(call->name, call->arguments) : nullptr;
    // Both members are put back before the check for null, so that a failed reading leaves them as
    // the enclosing call had them.
    _unitsOnly = unitsOnly;
    const std::string sampledName = std::exchange(_sampledName, outerName);
    if (!units)
        return nullptr;
    // Stands for one value per workout or day that has not been computed yet. The empty x with
    // units of dates is what enclosing calls and groupings look at.
    const auto overDates = [this](Value value) {
        value->addEmptyVector("x");
        value->addVector("unitsx", unitsVector(_athlete->unitsForVariable(Attribute::date).key()));
        return value;
    };
    if (!sampledName.empty()) {
        _mergingError = mergingError; // that of the arguments is none: a workout has one weight, and no dates
        // Smoothed samples are still samples, and so are those that lie over another channel.
        if (unitsText(*units, "unitsx") == UnitsKey::hhmmss
            || (units->findVector("x") && !bringsDownToFewer(call->name))) {
            // Leaves the samples to the enclosing call or, if there is none, to the check in
            // evaluateStatements.
            _sampledName = sampledName;
            return units;
        }
        // The innermost call whose answer is no longer samples. The arguments in call were read
        // for units alone and hold no values.
        if (!unitsOnly)
            return evaluateSampledCall(*call, *units);
        // A curve keeps the x it has; a plain number becomes a series by date, as there will be
        // one for each workout.
        return units->findVector("x") ? std::move(units) : overDates(std::move(units));
    }
    // The builtin function answers without regard to days here, so a rolling model is marked as a
    // series by date.
    if (unitsOnly)
        return isRollingModel(call->name, call->arguments.size()) ? overDates(std::move(units))
                                                                  : std::move(units);

    // Back to the function's name. Now that no samples need an enclosing call, the arguments are
    // evaluated for their values.
    place.restore(*this);
    argumentTexts.clear();
    call = readCall(argumentTexts);
    if (!call)
        return nullptr;
    // Takes the curve as text, too, because it is evaluated anew for each workout in the windows.
    // The name is lower-cased since parameterOf compares it exactly.
    if (isRollingModel(call->name, call->arguments.size()))
        return evaluateRollingPowerDuration(
            toLowerCase(call->name), argumentTexts.front(), *call->arguments[0], *call->arguments[1], *units);
    return evaluateBuiltinFunction(call->name, call->arguments);
}

Value PKAthleteExpressionParser::evaluateBuiltinFunction(
    std::string_view name, std::span<const Value> arguments)
{
    static constexpr std::string_view periods[] = { "day", "week", "month", "year" };
    if (arguments.size() == 2 && groupsByValues(name)) {
        // A second argument that is no single text becomes "", which is none of the periods, and
        // the call goes to the base class as usual.
        const std::string period = toLowerCase(singleText(*arguments[1]).value_or(""));
        if (std::ranges::count(periods, period) && arguments[0]->findVector("x")) {
            // Samples and power curves lie along seconds, which would pass for days.
            if (unitsText(*arguments[0], "unitsx") != UnitsKey::date)
                return fail("Only values with dates have a %s: max(max(power), \"%s\") for instance.", period,
                    period);
            return groupByPeriod(name, *arguments[0], period);
        }
    }
    return PKExpressionParser::evaluateBuiltinFunction(name, arguments);
}

// The tolerance keeps a start of 99.99999999 on day 100. Without a range the answer is 0.
double PKAthleteExpressionParser::firstDayOfRange() const
{
    return _rangeItem ? std::floor(_rangeItem->start() + tolerance) : 0;
}

// The answers lie on the first day of each period.
Value PKAthleteExpressionParser::groupByPeriod(
    std::string_view function, const PKDataFrame& series, std::string_view period)
{
    const PKVector& dates = *series.findVector("x");
    // Suppose the range begins on Wednesday, May 1, and weeks on Monday. The sum of its first week
    // lies on April 29 and would count for April; moved to May 1 before the month is taken, it
    // counts for May.
    auto firstDays = dates.values();
    // Of sums by week, the first one belongs to the month in which the range begins, not to the one before.
    if (const auto week = periodBegunBefore(firstDayOfRange(), firstDays))
        std::ranges::replace(firstDays, *week, firstDayOfRange());
    for (double& date : firstDays)
        date = firstDayOf(period, date);
    Value days = makeValue(PKVector(std::move(firstDays)), UnitsKey::date);
    // The first days get the same x as the series, so that values and groups correspond row by
    // row.
    days->addVector("x", dates);
    if (const PKVector* unitsx = series.findVector("unitsx"))
        days->addVector("unitsx", *unitsx);
    const Value arguments[] = { std::make_unique<PKDataFrame>(series), std::move(days) };
    return PKExpressionParser::evaluateBuiltinFunction(function, arguments);
}

// Goes by the storage of x and not by its dates, which a series of loads might share by chance. An
// x that is built anew is no longer known as steps unless it is entered in _stepDates.
bool PKAthleteExpressionParser::isSteps(const PKDataFrame& series) const
{
    const PKVector* x = series.findVector("x");
    return x && std::ranges::any_of(_stepDates, [x](const PKVector& known) {
        return known.sharesStorageWith(*x);
    });
}

Value PKAthleteExpressionParser::mergeDataFrames(const PKDataFrame& left, const PKDataFrame& right)
{
    // Calls the base class by name; a plain call would come back to this override.
    const auto merge = [this](const PKDataFrame& a, const PKDataFrame& b) {
        return PKExpressionParser::mergeDataFrames(a, b);
    };
    // A reading for units has no dates to align, and series without dates are joined as they are.
    if (_unitsOnly || !isDated(left) || !isDated(right))
        return merge(left, right);
    const PKVector& datesLeft = *left.findVector("x");
    const PKVector& datesRight = *right.findVector("x");
    if (datesLeft.equals(datesRight))
        return merge(left, right);

    // Settings and loads begin with the range. The month in which it begins lies before them, on its own
    // first day, and meets them on the range's.
    const double rangeBegin = firstDayOfRange();
    const auto monthLeft = periodBegunBefore(rangeBegin, datesLeft.values());
    const auto monthRight = periodBegunBefore(rangeBegin, datesRight.values());
    if (monthLeft || monthRight) {
        // Monthly sums on April 1 and a range from April 15: the sum is moved to the 15th, meets
        // the setting that holds there, and the result goes back to the 1st. Each move takes away
        // a date before the range, so the recursion ends. If both sides were moved, the result
        // lies on the day of the left one.
        const Value merged = mergeDataFrames(monthLeft ? withDateMoved(left, *monthLeft, rangeBegin) : left,
            monthRight ? withDateMoved(right, *monthRight, rangeBegin) : right);
        return merged ? std::make_unique<PKDataFrame>(
                   withDateMoved(*merged, rangeBegin, monthLeft ? *monthLeft : *monthRight))
                      : nullptr;
    }

    const bool hasStepsLeft = isSteps(left);
    const bool hasStepsRight = isSteps(right);
    if (hasStepsLeft && hasStepsRight) {
        // Entered in _stepDates, so that the joined series counts as steps itself when it meets a
        // third one. With changes on days 10 and 30 on one side and 20 on the other, there are
        // rows for 10, 20 and 30; the second side is missing on day 10.
        const PKVector& dates = _stepDates.emplace_back(datesOfBoth(datesLeft, datesRight));
        return merge(atDates(left, dates, Holds::FromThenOn), atDates(right, dates, Holds::FromThenOn));
    }
    // The dates of the other series stay, and each takes the setting of its time: a workout at
    // 25.3 gets the one from day 20. The sides keep their order, which matters for differences and
    // quotients.
    if (hasStepsLeft)
        return merge(atDates(left, datesRight, Holds::FromThenOn), right);
    if (hasStepsRight)
        return merge(left, atDates(right, datesLeft, Holds::FromThenOn));

    // A load on day 25 meets each workout of that day, at 25.3 as well as at 25.8. A day without a
    // load gives a missing value, not the load of an earlier day.
    const bool isWholeLeft = hasWholeDays(datesLeft.values());
    const bool isWholeRight = hasWholeDays(datesRight.values());
    if (isWholeLeft && !isWholeRight)
        return merge(atDates(left, datesRight, Holds::ForItsDay), right);
    if (isWholeRight && !isWholeLeft)
        return merge(left, atDates(right, datesLeft, Holds::ForItsDay));
    return merge(left, right);
}
