/*
 * Shows one value with text before and after it, above a strip in the colour of the first plot.
 * Texts are shown and measured by way of the same valueText, so that the width found from the
 * plots' extremes suits the values shown later. The format must be set before a value or a layout,
 * since both build on it. A layout measures only when the frame has no width yet.
 */
#include "charts/contents/legend/PKLegendItem.h"

#include "charts/contents/plots/PKPlotContent.h"
#include "charts/contents/readableValue.h"
#include "widgets/contents/PKFont.h"

#include <algorithm>

namespace {
constexpr float swatchHeight = 2;

// Values between the extremes have other digits, and in some fonts a 4 is much wider than a 1.
std::string withWidestDigits(std::string number, const PKContent& shownBy)
{
    constexpr std::string_view digits = "0123456789";
    // Ten digits of 6.2 and 6.4 pixels make 62 and 64, where single ones could both be measured as
    // 6.
    const auto widthOf = [&](char digit) { // in whole pixels, so that one alone tells too little
        return shownBy.measureText(unlimitedSize, std::string(10, digit)).width;
    };
    const char widest = *std::ranges::max_element(digits, {}, widthOf);
    // Signs, points and separators stay: if 4 is the widest digit, "-10.5" becomes "-44.4".
    std::ranges::replace_if(
        number, [&](char letter) { return digits.find(letter) != digits.npos; }, widest);
    return number;
}
} // namespace

PKLegendItem::PKLegendItem(PKContent* parent, PKPlotContent& plot, std::string_view rowKey,
    std::string_view columnKey, const PKUnits& units, int precision)
    : PKSelectableGraphContent(parent)
    , _swatch(make<PKContent>(*this))
    , _text(make<PKContent>(*this))
    , _units(units)
    , _precision(precision)
{
    setName(formatString("legend|%s|%s", rowKey, columnKey));
    // The strip is opaque even where the plot's colour is translucent.
    _swatch.setFillColor({ plot.color().red(), plot.color().green(), plot.color().blue(), 1 });
    _text.setVerticalAlignment(VerticalAlignment::Middle);
    _text.setTextWrap(TextWrap::Ellipsis);
    addPlot(plot);
}

void PKLegendItem::addPlot(PKPlotContent& plot)
{
    _plots.emplace_back(&plot);
}

void PKLegendItem::setText(std::string_view valueText)
{
    _text.setTitle(_before + std::string(valueText) + _after);
}

void PKLegendItem::setValue(double value)
{
    setText(valueText(value));
}

// The largest magnitude among all plots goes along with each value, so that all are formatted on
// the same footing. Plots from -30 to 12 and from 5 to 20 give 30. Plots that are gone, hold text
// or have no maximum do not count.
std::string PKLegendItem::valueText(double value) const
{
    double largest = 0;
    for (const auto& plot : _plots) {
        const PKPlotSamples::Column* const y = plot ? &plot->samples()->y : nullptr;
        if (y && !y->isText && !isMissingValue(y->maximum))
            largest = std::max({ largest, std::fabs(y->minimum), std::fabs(y->maximum) });
    }
    return _units.format(readableValue(value, largest, _units, _precision), _precision);
}

// Leaves the text on screen as it is until the next setText or setValue.
void PKLegendItem::setFormat(std::string before, std::string after)
{
    _before = std::move(before);
    _after = std::move(after);
}

float PKLegendItem::widthOf(double value) const
{
    return _text.measureText(unlimitedSize, _before + withWidestDigits(valueText(value), _text) + _after)
        .width;
}

float PKLegendItem::widestText() const
{
    // Even without any data there is room for what stands in for a missing value.
    float widest = widthOf(missingValue);
    for (const auto& plot : _plots) {
        if (plot)
            widest = std::max(widest, widestTextOf(*plot.get()));
    }
    return widest;
}

// Measures the extremes and a third beyond each, where every decimal shows. A balance may have no value
// there.
float PKLegendItem::widestTextOf(const PKPlotContent& plot) const
{
    // For whole extremes 0 and 250 this measures -0.33 and 250.33 too, and so makes room for a
    // sign and decimals that neither extreme has.
    constexpr double third = 0.3333333333;
    // Not the plot's extents: a formula of x has none, so that it stretches no axis.
    const PKPlotSamples::Column& y = plot.samples()->y;
    if (y.isText || isMissingValue(y.maximum))
        return 0;
    return std::max(
        { widthOf(y.minimum - third), widthOf(y.minimum), widthOf(y.maximum), widthOf(y.maximum + third) });
}

void PKLegendItem::layout()
{
    const PKEdges& inset = insets();
    const float line = std::round(font()->lineHeight());
    // The height is one line, a pixel of space and the strip: 19 for a line of 16 without insets.
    if (frame().width == 0)
        setFrame({ 0, 0, inset.left + widestText() + inset.right,
            inset.top + line + 1 + swatchHeight + inset.bottom });
    const float width = frame().width - inset.left - inset.right;
    _text.setFrame({ inset.left, inset.top, width, line });
    _swatch.setFrame({ inset.left, inset.top + line + 1, width, swatchHeight });
}
