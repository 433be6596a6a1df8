/*
 * Keeps the table of ways to draw a series and hands it out whole, or one entry by its word. An
 * entry pairs the traits that callers ask about with a function that builds the plot. These
 * functions share one signature, and each passes on what its plot needs: only the square line
 * takes the x units, only the stacked bar the totals.
 */
#include "charts/contents/plots/seriesTypes.h"

#include "charts/contents/plots/PKSquareLinePlotContent.h"
#include "charts/contents/plots/PKStackedBarPlotContent.h"

namespace {

template <bool filled>
PKPlotContent& makeLine(
    PKContent& facet, const PKPlotSource& source, const PKLineLook& look, std::string_view, PKStackTotals&)
{
    return PKContent::make<PKLinePlotContent>(facet, source, look, filled);
}

PKPlotContent& makeSquareLine(PKContent& facet, const PKPlotSource& source, const PKLineLook& look,
    std::string_view xUnitsKey, PKStackTotals&)
{
    return PKContent::make<PKSquareLinePlotContent>(facet, source, look, xUnitsKey);
}

PKPlotContent& makeBar(
    PKContent& facet, const PKPlotSource& source, const PKLineLook&, std::string_view, PKStackTotals&)
{
    return PKContent::make<PKBarPlotContent>(facet, source);
}

PKPlotContent& makeStackedBar(
    PKContent& facet, const PKPlotSource& source, const PKLineLook&, std::string_view, PKStackTotals& totals)
{
    return PKContent::make<PKStackedBarPlotContent>(facet, source, totals);
}

constexpr PKSeriesType types[] = {
    // word, caption, has line, is stacked, suits channels
    { "line", "Line", true, false, true, makeLine<false> },
    { "area", "Area", true, false, true, makeLine<true> },
    { "squareline", "Square Line", true, false, false, makeSquareLine },
    { "bar", "Bar", false, false, false, makeBar },
    { "stackedbar", "Stacked Bar", false, true, false, makeStackedBar },
};

} // namespace

std::span<const PKSeriesType> seriesTypes()
{
    // The table is constant and lasts as long as the program, so spans and pointers into it stay
    // good.
    return types;
}

const PKSeriesType* findSeriesType(std::string_view word)
{
    if (word == "scatter") // of old files: symbols, and a line whose style is "none"
        word = "line";
    // Words must match exactly, capitals included.
    const auto* const found = std::ranges::find(types, word, &PKSeriesType::word);
    return found == std::end(types) ? nullptr : found;
}
