#pragma once

#include "expression/PKExpressionParser.h"

#include <span>

// A handler with its number of arguments. The three functions also pick one of several handlers of a name.
struct BuiltinHandler {
    using One = PKExpressionValue (PKExpressionParser::*)(const PKDataFrame&);
    using Two = PKExpressionValue (PKExpressionParser::*)(const PKDataFrame&, const PKDataFrame&);
    using Three = PKExpressionValue (PKExpressionParser::*)(
        const PKDataFrame&, const PKDataFrame&, const PKDataFrame&);

    unsigned arity = 0;
    One one = nullptr;
    Two two = nullptr;
    Three three = nullptr;
};
constexpr BuiltinHandler one(BuiltinHandler::One handler)
{
    return { 1, handler, nullptr, nullptr };
}
constexpr BuiltinHandler two(BuiltinHandler::Two handler)
{
    return { 2, nullptr, handler, nullptr };
}
constexpr BuiltinHandler three(BuiltinHandler::Three handler)
{
    return { 3, nullptr, nullptr, handler };
}

// What stands in a row's units when it is no units key.
inline constexpr std::string_view argumentUnits = "as given"; // those of the first argument
inline constexpr std::string_view derivedUnits = "derived"; // from the arguments, case by case

// What a function asks for beside its arguments. When that changes, kept results are stale; what opens other
// workouts must not run under a lock.
struct BuiltinNeeds {
    bool settings = false; // the athlete's, on the day of the workout
    bool gender = false;
    bool weekStart = false; // the day on which weeks begin
    bool otherWorkouts = false;
    bool otherDays = false; // the athlete's settings and levels on the dates of an argument
    bool wholeHistory = false; // of the first argument, whatever range is asked for

    void add(const BuiltinNeeds&);
};

// One built-in function. Dispatch and the expression reference both read this table, and a test runs every
// example and holds every result to its row's units and needs.
struct Builtin {
    std::string_view name; // lower case
    BuiltinHandler handler;
    std::string_view units; // of the result
    std::string_view help; // one line
    std::string_view example;
    BuiltinNeeds needs = {};
};

// A family keeps its rows beside its handlers:
//     constexpr Builtin rows[] = { { "avg", one(&PKExpressionParser::avg), argumentUnits, "...", "..." } };
//     constinit const std::span<const Builtin> aggregateBuiltins = rows;
// and takes its place in the list of builtinTable.cpp.
extern const std::span<const Builtin> arithmeticBuiltins; // add ... power, logicaland, logicalor, if
extern const std::span<const Builtin> elementwiseBuiltins; // abs ... trunc, sin ... grad2deg, logarithms, li
extern const std::span<const Builtin> calendarBuiltins; // day ... yearval, date, startof..., formatdate
extern const std::span<const Builtin>
    unitsAndLinkBuiltins; // english, metric, from, to, filename, displayname
extern const std::span<const Builtin> aggregateBuiltins; // avg ... variance, first ... least, unique, string
extern const std::span<const Builtin> meanMaxBuiltins; // meanmax, meanmaxgaps, meanmaxfrom, meanmaxto
extern const std::span<const Builtin> powerDurationBuiltins; // pmax ... fibertype, pdcurve ... pdprofile
extern const std::span<const Builtin> targetBuiltins; // targetname, targetduration, targetpower
extern const std::span<const Builtin> trainingLoadBuiltins; // tl, ewma
extern const std::span<const Builtin> levelBuiltins; // levelfrom, levelto, levelname, levelcount, bin
extern const std::span<const Builtin> seriesBuiltins; // cumsum ... isvalid, rev, shift, sort ..., xx, yx
extern const std::span<const Builtin> regressionBuiltins; // slr, slrb, slrm, slrrsq
extern const std::span<const Builtin> smoothingBuiltins; // delta, filter, gaussian, isef, resample ...
extern const std::span<const Builtin> intervalBuiltins; // findintervals
extern const std::span<const Builtin> linkBuiltins; // cross, has, hastag, range

// All rows, by name and then by number of arguments.
std::span<const Builtin* const> allBuiltins();
std::span<const Builtin* const> builtinsNamed(std::string_view name); // in any letter case

// avg, count, max, min and sum, which group their first argument by a second one
bool groupsByValues(std::string_view function);

// The needs of a function's rows together: the name alone does not tell which one a call takes.
BuiltinNeeds needsOf(std::string_view function);
// The needs of all calls in an expression.
BuiltinNeeds needsOfCallsIn(std::string_view expression);
