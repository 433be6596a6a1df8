/*
 * Gathers the rows of the function families into one sorted list and answers from it which rows a
 * name has and what they need beside their arguments. allBuiltins builds the list on its first
 * call, builtinsNamed searches it, and needsOf joins the needs of the rows found. needsOfCallsIn
 * goes over the tokens of an expression instead and counts the arguments of its calls, so that
 * only rows with a fitting arity add their needs.
 */
#include "core/text/text.h"
#include "expression/builtins.h"
#include "expression/PKTokenizer.h"

#include <algorithm>
#include <vector>

namespace {
// Whoever adds a family of functions puts it on this list, beside the file that has its rows.
const std::vector<const std::span<const Builtin>*> families = {
    // expression/builtins/arithmetic.cpp
    &arithmeticBuiltins,
    // expression/builtins/elementwise.cpp
    &elementwiseBuiltins,
    // expression/builtins/calendar.cpp
    &calendarBuiltins,
    // expression/builtins/unitsAndLinks.cpp
    &unitsAndLinkBuiltins,
    // metrics/builtins/aggregateBuiltins.cpp
    &aggregateBuiltins,
    // metrics/builtins/meanMaxBuiltins.cpp
    &meanMaxBuiltins,
    // metrics/builtins/powerDurationBuiltins.cpp
    &powerDurationBuiltins,
    // metrics/builtins/targetBuiltins.cpp
    &targetBuiltins,
    // metrics/builtins/trainingLoadBuiltins.cpp
    &trainingLoadBuiltins,
    // metrics/builtins/levelBuiltins.cpp
    &levelBuiltins,
    // metrics/builtins/seriesBuiltins.cpp
    &seriesBuiltins,
    // metrics/builtins/regressionBuiltins.cpp
    &regressionBuiltins,
    // metrics/builtins/smoothingBuiltins.cpp
    &smoothingBuiltins,
    // metrics/builtins/intervalBuiltins.cpp
    &intervalBuiltins,
    // metrics/builtins/linkBuiltins.cpp
    &linkBuiltins,
};

class CallFinder : private PKTokenizer {
public:
    BuiltinNeeds needsIn(std::string_view expression)
    {
        struct Bracket {
            std::string function; // or none
            unsigned arguments = 1;
        };
        // The brackets still open, the innermost last. In max(avg(a), [1, 2]) the comma between 1
        // and 2 counts for the square bracket, so max is left with two arguments.
        std::vector<Bracket> open;
        BuiltinNeeds needs;
        setText(expression);
        while (const auto token = nextToken())
            switch (token->kind) {
            case TokenKind::Function:
                open.push_back({ token->text });
                break;
            case TokenKind::OpenParenthesis:
            case TokenKind::OpenBracket:
            case TokenKind::OpenBrace:
                open.emplace_back();
                break;
            case TokenKind::Comma:
                if (!open.empty())
                    ++open.back().arguments;
                break;
            case TokenKind::CloseParenthesis:
            case TokenKind::CloseBracket:
            case TokenKind::CloseBrace:
                if (open.empty())
                    break;
                // The count is complete only at the closing bracket: if(a, b) takes the row with
                // arity 2 and if(a, b, c) the one with 3.
                for (const Builtin* row : builtinsNamed(open.back().function))
                    if (row->handler.arity == open.back().arguments)
                        needs.add(row->needs);
                open.pop_back();
                break;
            default:
                break;
            }
        return needs;
    }
};
} // namespace

std::span<const Builtin* const> allBuiltins()
{
    static const std::vector<const Builtin*> sorted = [] {
        std::vector<const Builtin*> rows;
        for (const auto* family : families)
            for (const Builtin& row : *family)
                rows.push_back(&row);
        // builtinsNamed searches by halves and needs this order by name; the arity puts the if
        // with two arguments before the one with three.
        std::ranges::sort(
            rows, {}, [](const Builtin* row) { return std::pair(row->name, row->handler.arity); });
        return rows;
    }();
    return sorted;
}

std::span<const Builtin* const> builtinsNamed(std::string_view name)
{
    // An unknown name gives an empty span. The result points into the static list, so it outlives
    // the lowered name.
    const auto rows = std::ranges::equal_range(
        allBuiltins(), toLowerCase(name), {}, [](const Builtin* row) { return row->name; });
    return { rows.begin(), rows.end() };
}

bool groupsByValues(std::string_view function)
{
    static constexpr std::string_view names[] = { "avg", "count", "max", "min", "sum" };
    return std::ranges::any_of(
        names, [function](std::string_view name) { return equalsIgnoreCase(name, function); });
}

void BuiltinNeeds::add(const BuiltinNeeds& more)
{
    // A new field of BuiltinNeeds must be joined here too, or it is lost on the way to needsOf and
    // needsOfCallsIn.
    settings |= more.settings;
    gender |= more.gender;
    weekStart |= more.weekStart;
    otherWorkouts |= more.otherWorkouts;
    otherDays |= more.otherDays;
    wholeHistory |= more.wholeHistory;
}

BuiltinNeeds needsOf(std::string_view function)
{
    BuiltinNeeds needs;
    for (const Builtin* row : builtinsNamed(function))
        needs.add(row->needs);
    return needs;
}

BuiltinNeeds needsOfCallsIn(std::string_view expression)
{
    return CallFinder().needsIn(expression);
}
