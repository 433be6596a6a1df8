/*
 * Finds the units of an expression by asking the parser that fits the kind of document, and
 * translates units keys between the metric and the english system. Both directions of the
 * translation share one search through a table of pairs.
 */
#include "charts/definitions/seriesUnits.h"

#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "core/documents/PKDocumentBase.h"
#include "core/documents/PKRangeItemBase.h"
#include "workout/PKWorkoutExpressionParser.h"

namespace {

struct UnitsPair {
    std::string_view metric;
    std::string_view english;
};
constexpr UnitsPair unitsPairs[] = {
    { "KM", "MI" },
    { "PACEKM", "PACEMI" },
    { "METERS", "FT" },
    { "KG", "LB" },
    { "KPH", "MPH" },
    { "CELSIUS", "FAHRENHEIT" },
    { "CM", "IN" },
    { "NM", "LBIN" },
    { "N", "LBSFORCE" },
};

// The member pointers choose the direction. From metric to english, "KM" gives "MI", while "MI"
// matches nothing in the metric column and comes back unchanged.
std::string counterpart(
    std::string_view key, std::string_view UnitsPair::*from, std::string_view UnitsPair::*to)
{
    for (const UnitsPair& pair : unitsPairs)
        if (pair.*from == key)
            return std::string(pair.*to);
    return std::string(key);
}

SeriesUnits unitsByParser(PKExpressionParser&& parser, std::string_view expression, PKDocumentBase& document)
{
    // Kept in a local because the parser gets a bare pointer to the range.
    const auto whole = document.findRange(RangeId::all);
    const auto result = parser.evaluateUnits(expression, &document, whole.get());
    // A result counts only when the parser reports no failure either; otherwise both keys stay
    // empty.
    if (!result || parser.hasFailed())
        return {};
    return { unitsText(*result, "unitsx"), unitsText(*result, "unitsy") };
}

} // namespace

SeriesUnits evaluateSeriesUnits(std::string_view expression, PKDocumentBase* document)
{
    if (document && document->documentType() == DocumentKind::workout)
        return unitsByParser(PKWorkoutExpressionParser(), expression, *document);
    if (document && document->documentType() == DocumentKind::athlete)
        return unitsByParser(PKAthleteExpressionParser(), expression, *document);
    return {};
}

std::string englishUnitsKey(std::string_view key)
{
    return counterpart(key, &UnitsPair::metric, &UnitsPair::english);
}

std::string metricUnitsKey(std::string_view key)
{
    return counterpart(key, &UnitsPair::english, &UnitsPair::metric);
}
