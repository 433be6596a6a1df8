#include "expression/builtins.h"

#include <algorithm>
#include <vector>

namespace {
// Whoever adds a family of functions puts it on this list, beside the file that has its rows.
const std::vector<const std::span<const Builtin>*> families = {
    // expression/arithmetic.cpp
    &operatorBuiltins,
    // expression/elementwise.cpp
    &mathBuiltins,
    // expression/calendar.cpp
    &calendarBuiltins,
    // expression/unitsAndLinks.cpp
    &unitsAndLinkBuiltins,
    // metrics/aggregateBuiltins.cpp
    &aggregateBuiltins,
    // metrics/meanMaxBuiltins.cpp
    &meanMaxBuiltins,
    // metrics/powerDurationBuiltins.cpp
    &powerDurationBuiltins,
    // metrics/targetBuiltins.cpp
    &targetBuiltins,
    // metrics/trainingLoadBuiltins.cpp
    &trainingLoadBuiltins,
    // metrics/levelBuiltins.cpp
    &levelBuiltins,
    // metrics/seriesBuiltins.cpp
    &seriesBuiltins,
    // metrics/regressionBuiltins.cpp
    &regressionBuiltins,
    // metrics/smoothingBuiltins.cpp
    &smoothingBuiltins,
    // metrics/intervalBuiltins.cpp
    &intervalBuiltins,
    // metrics/linkBuiltins.cpp
    &linkBuiltins,
};
} // namespace

std::span<const Builtin* const> allBuiltins()
{
    static const std::vector<const Builtin*> sorted = [] {
        std::vector<const Builtin*> rows;
        for (const auto* family : families)
            for (const Builtin& row : *family)
                rows.push_back(&row);
        std::ranges::sort(
            rows, {}, [](const Builtin* row) { return std::pair(row->name, row->handler.arity); });
        return rows;
    }();
    return sorted;
}
