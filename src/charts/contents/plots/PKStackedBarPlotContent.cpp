/*
 * Lifts the bars of a series onto shared totals while the plot is constructed, and takes the base
 * off again when a value is read.
 */
#include "charts/contents/plots/PKStackedBarPlotContent.h"

PKStackedBarPlotContent::PKStackedBarPlotContent(
    PKContent* parent, PKPlotSource source, PKStackTotals& totals)
    : PKBarPlotContent(parent, std::move(source))
{
    if (!samples()->base.empty())
        return;
    setSamples(samples()->stackedOn(totals));
    setOffset(offset());
}

std::optional<PKPlotValue> PKStackedBarPlotContent::valueAt(uint32_t index) const
{
    auto value = PKBarPlotContent::valueAt(index);
    // A top of 8 on a base of 5 reads as 3.
    if (value && !isMissingValue(value->y) && index < samples()->base.size())
        value->y -= samples()->base[index];
    return value;
}
