/*
 * Defines built-in functions of the expression language that pair two series, search texts, mark
 * tagged workouts and link to stretches. The table binds each name to a parser method by its
 * number of arguments, and linkBuiltins hands the table out. Results are data frames whose
 * channels, such as y, x and link, run in parallel, one row for each item. When _unitsOnly is set,
 * cross, hastag and the longer range leave their data empty and still return a frame. The shorter
 * range only composes names and then calls the longer one, which builds the links.
 */
#include "core/app/PKApp.h"
#include "core/samples/vectorOperations.h"
#include "core/text/text.h"
#include "expression/builtins.h"
#include "expression/linkText.h"
#include "expression/PKAthleteDocumentBase.h"
#include "expression/PKWorkoutDocumentBase.h"
#include "expression/unlessQuitting.h"
#include "metrics/builtins/builtinArguments.h"

#include <algorithm>

namespace {
using P = PKExpressionParser;

// The units of cross come from its two arguments, so its entry says derivedUnits where the others
// have a fixed key.
constexpr Builtin linkTable[] = {
    { "cross", two(&P::cross), derivedUnits, "One series over another: the first as x, the second as y",
        "cross(power, heartrate)" },
    { "has", two(&P::has), UnitsKey::none, "1 where a text contains another one, in capitals or not",
        "has(\"Road Bike\", \"bike\")" },
    { "hastag", one(&P::hastag), UnitsKey::none, "1 for every workout that has the tag, 0 for the others",
        "hastag(\"race\")" },
    { "range", two(&P::range), UnitsKey::none, "Links to the stretches between starts and ends",
        "range({60, 300}, {120, 360})" },
    { "range", three(&P::range), UnitsKey::none, "Links to the stretches between starts and ends, with names",
        "range({60, 300}, {120, 360}, {\"Start\", \"Hill\"})" },
};
} // namespace
constinit const std::span<const Builtin> linkBuiltins = linkTable;

// Merging brings the values of both series side by side as y1 and y2. These become x and y, so
// power against heart rate loses its time axis except for the copy kept as "x'".
PKExpressionValue PKExpressionParser::cross(const PKDataFrame& first, const PKDataFrame& second)
{
    auto result = std::make_unique<PKDataFrame>();
    PKVector x;
    PKVector y;
    // In a units-only pass x and y stay empty, but they are still added below so that the units
    // reach the caller.
    if (_unitsOnly) {
        foreseeMerging(first, second);
    } else {
        const Value merged = mergeDataFrames(first, second);
        if (!merged || !merged->findVector("y1") || !merged->findVector("y2"))
            return nullptr;
        // Copied, because merged ends with this block and its vectors must not be used after that.
        x = *merged->findVector("y1");
        y = *merged->findVector("y2");
        // "x'" tells where the pairs stem from: the time of the workout, say.
        if (const PKVector* common = merged->findVector("x"))
            result->addVector("x'", *common);
        if (const PKVector* link = merged->findVector("link"); link && wantsLinks())
            result->addVector("link", *link);
    }
    // The units of the first argument's values become those of the x axis. Without them the result
    // gets no x at all.
    if (const PKVector* units = first.findVector("unitsy")) {
        result->addVector("x", x);
        result->addVector("unitsx", *units);
    }
    if (const PKVector* units = second.findVector("unitsy")) {
        result->addVector("y", y);
        result->addVector("unitsy", *units);
    }
    return result;
}

PKExpressionValue PKExpressionParser::has(const PKDataFrame& texts, const PKDataFrame& searched)
{
    // A null from combineSeries is passed on; otherwise the answers 1 and 0 are marked as having
    // no units.
    Value result = combineSeries(texts, searched, vectorHas);
    if (result)
        result->addVector("unitsy", unitsVector(UnitsKey::none));
    return result;
}

PKExpressionValue PKExpressionParser::hastag(const PKDataFrame& tag)
{
    // Only an athlete document has a list of workouts to visit. Elsewhere the answer is null
    // without an error text, even when only the units are wanted.
    const auto* athlete = dynamic_cast<const PKAthleteDocumentBase*>(_document);
    if (!athlete)
        return nullptr;
    std::vector<double> dates;
    std::vector<double> answers;
    std::vector<std::string> links;
    if (!_unitsOnly) {
        if (!_rangeItem)
            return nullptr;
        const auto name = singleText(tag);
        if (!name)
            return fail("Must specify a tag name.");
        // The tag is put in lower case once, before the visit: "Race" is looked up as "race".
        athlete->visitWorkouts(_rangeItem, [&, key = toLowerCase(*name)](const PKListedWorkout& workout) {
            // A workout of a sport that is not selected gets no row, not even a 0. The test comes
            // before the first push_back, so dates, answers and links stay in step.
            if (!isSelected(workout.sportType()))
                return;
            const PKDateTime start = workout.startDateTime();
            dates.push_back(start.fractionalDayNumber());
            answers.push_back(workout.hasTag(key));
            if (wantsLinks())
                links.push_back(PKLinkText { PKApp::current()->toUniformPath(workout.relativePath()),
                    start.shortDateTimeString(), 0, 0 }
                                    .text());
        });
    }
    Value result = makeValue(PKVector(std::move(answers)));
    result->addVector("x", PKVector(std::move(dates)));
    result->addVector("unitsx", unitsVector(unitsOfVariable(*this, Attribute::date, UnitsKey::date)));
    if (!_unitsOnly && wantsLinks())
        result->addVector("link", PKVector(std::move(links)));
    return result;
}

// Without values or units on either side the names stay empty, and the call at the end then makes
// no links.
PKExpressionValue PKExpressionParser::range(const PKDataFrame& starts, const PKDataFrame& ends)
{
    const PKVector* from = starts.findVector("y");
    const PKVector* to = ends.findVector("y");
    std::vector<std::string> names;
    std::string key = unitsText(starts);
    if (from && to && !key.empty() && !unitsText(ends).empty()) {
        // Plain numbers take their meaning from the document: times in a workout, dates for an
        // athlete. The key of the starts is used to format both sides.
        if (key == UnitsKey::none && workoutDocument())
            key = UnitsKey::hhmmss;
        else if (key == UnitsKey::none && athleteDocument())
            key = UnitsKey::date;
        const PKUnits& units = PKApp::current()->allUnits().unitsForKey(key);
        // The surplus of the longer list is ignored: three starts and two ends give two names.
        const size_t count = std::min(from->count(), to->count());
        constexpr double charactersOfLink = 64; // the least that a path, a name and two times take
        // Asked before the texts are built: 1000 pairs are estimated at 64000 characters. Working
        // in doubles keeps the product from overflowing.
        if (!allowsTexts(double(count), double(count) * charactersOfLink))
            return nullptr;
        const std::vector<double> first = valuesUnlessQuitting(*this, *from);
        const std::vector<double> last = valuesUnlessQuitting(*this, *to);
        names.reserve(count);
        // count comes from the vectors and not from first and last, so shouldQuit is asked before
        // each read of those lists.
        for (size_t i = 0; i < count && !shouldQuit(); ++i)
            names.push_back(formatString("%s to %s", units.format(first[i]), units.format(last[i])));
    }
    return range(starts, ends, *makeValue(PKVector(std::move(names))));
}

PKExpressionValue PKExpressionParser::range(
    const PKDataFrame& starts, const PKDataFrame& ends, const PKDataFrame& names)
{
    const PKVector* from = starts.findVector("y");
    const PKVector* to = ends.findVector("y");
    const PKVector* name = names.findVector("y");
    std::vector<std::string> links;
    if (!_unitsOnly) {
        // Incomplete arguments give an empty frame and no error.
        if (!from || !to || !name || !starts.findVector("unitsy") || !ends.findVector("unitsy"))
            return std::make_unique<PKDataFrame>();
        PKLinkText link;
        if (const std::string path = _document ? _document->relativePath() : std::string(); !path.empty())
            link.path = PKApp::current()->toUniformPath(path);
        const std::vector<double> first = valuesUnlessQuitting(*this, *from);
        const std::vector<double> last = valuesUnlessQuitting(*this, *to);
        const std::vector<std::string> titles = textsUnlessQuitting(*this, *name);
        const size_t count = std::min({ first.size(), last.size(), titles.size() });
        links.reserve(count);
        double characters = 0;
        // Each pair gets its entry before it is examined. One without a path, a start or an end
        // keeps an empty text, so that later links do not move up a row.
        for (size_t i = 0; i < count; ++i) {
            links.emplace_back();
            if (link.path.empty() || isMissingValue(first[i]) || isMissingValue(last[i]))
                continue;
            link.name = titles[i];
            link.start = first[i];
            // An end before its start gives a stretch of no length: from 300 to 120 would be -180
            // and becomes 0.
            link.length = std::max(last[i] - first[i], 0.0);
            links[i] = link.text();
            // The limit is tested against the running total after each link, so a long list stops
            // early instead of being built in full.
            if (shouldQuit() || !allowsTexts(double(count), characters += double(links[i].size())))
                return nullptr;
        }
    }
    // A link has no value of its own, so y is filled with missing values to give every link a row.
    // The size must be read before the next line moves links away.
    Value result = makeValue(PKVector::makeFilled(uint32_t(links.size()), missingValue));
    result->addVector("link", PKVector(std::move(links)));
    return result;
}
