/*
 * Turns the texts of expressions into values for a workout. A boundary that is a plain duration is
 * read directly, and anything else goes through the expression parser, whose failure yields a
 * missing value or null. A separate check of the text alone tells callers whether evaluating it
 * would open other workouts.
 */
#include "workout/evaluation.h"

#include "core/text/text.h"
#include "core/units/timeUnits.h"
#include "expression/builtins.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/PKWorkoutExpressionParser.h"

#include <algorithm>

bool needsOtherWorkouts(std::string_view text)
{
    // The openers are in lower case and match anywhere, even within a longer name.
    const std::string lower = toLowerCase(text);
    // Names of levels made from her best efforts, and of what spans other workouts
    constexpr std::string_view openers[] = { "vantreloptimized", "ilevels", "athleterange" };
    return needsOfCallsIn(text).otherWorkouts || std::ranges::any_of(openers, [&](std::string_view opener) {
        return lower.find(opener) != lower.npos;
    });
}

double evaluateWorkoutTime(const PKWorkoutDocument& workout, std::string_view text, PKThread* thread)
{
    if (text.empty())
        return missingValue;
    const PKUnits& units = expressionDurationUnits();
    const double seconds = units.parse(text);
    // Only a text that formatting gives back exactly is a plain duration. Had "10+5" been read as
    // 10, the formatted 10 would differ, and the parser would decide.
    if (!isMissingValue(seconds) && units.format(seconds) == text)
        return seconds;
    // Evaluating changes nothing, but parsers take any document that charts may edit.
    auto& document = const_cast<PKWorkoutDocument&>(workout);
    PKWorkoutExpressionParser parser(thread);
    const auto value = parser.evaluate(text, &document, workout.entireRange().get());
    return value && !parser.hasFailed() ? singleNumber(*value) : missingValue;
}

std::unique_ptr<PKDataFrame> PKWorkoutDocument::evaluateExpression(PKThread* thread,
    const PKRangeItemBase* range, const std::vector<std::string>& selection, std::string_view text)
{
    PKWorkoutExpressionParser parser(thread);
    auto value = parser.evaluate(text, this, range, selection);
    // A failed parser may still have returned something, which is dropped here.
    return parser.hasFailed() ? nullptr : std::move(value);
}
