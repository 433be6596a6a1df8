/*
 * Builds an axis beside the plots: marks with labels, an optional rotated title at the outer edge,
 * and a label that follows the cursor. layout() throws away the children and makes them again from
 * the range, with addTicks() finding the width that the widest label needs. It ends with
 * setCursorValue(), which places the new cursor label from the value kept in state(). A linked
 * copy skips layout(), and it reads its side from the master.
 */
#include "charts/contents/axes/PKYAxisGraphContent.h"

#include "charts/contents/axes/ticks.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "widgets/contents/PKFont.h"

namespace {
constexpr double largestOnYAxis = 1e10;
// The label of the cursor has more digits than those of the ticks, and may reach that far over the plots.
constexpr float cursorOverhangInCharacters = 5;

// Centred on a row of pixels
PKRect labelAround(float row, float x, float width, const PKFont& font)
{
    const float height = std::round(font.lineHeight());
    return { x, row - std::floor(height / 2), width, height };
}
} // namespace

PKYAxisGraphContent::PKYAxisGraphContent(PKContent* parent, const PKUnits& units)
    : PKAxisGraphContent(parent, "yaxis", units)
{
    setSizingMode(SizingMode::FitToContent);
    updateLine();
}

PKYAxisGraphContent::PKYAxisGraphContent(PKContent* parent, PKYAxisGraphContent& master)
    : PKAxisGraphContent(parent, master)
{
}

void PKYAxisGraphContent::registerPlot(PKPlotContent& plot)
{
    // The plot is tied to the master even when a linked copy registers it.
    plot._yAxis = &static_cast<PKYAxisGraphContent&>(master());
    state().plots.emplace_back(&plot);
}

// Whether any plot on the axis has data. Without that question a ride without elevation would have an axis of
// metres from 0 to 10.
bool PKYAxisGraphContent::measuresAnything() const
{
    return std::ranges::any_of(
        plots(), [](const PKPlotContent* plot) { return plot->isVisible() && plot->hasData(); });
}

void PKYAxisGraphContent::setSide(AxisSide side)
{
    static_cast<PKYAxisGraphContent&>(master())._side = side;
    updateLine();
}

void PKYAxisGraphContent::setShowLabels(bool show)
{
    state().showLabels = show;
    updateLine();
}

void PKYAxisGraphContent::updateLine()
{
    // The line is a margin of one pixel on the side that faces the plots, so it has to be set
    // again whenever the side or the labels change.
    const float width = state().showLabels ? 1 : 0;
    setMargins(side() == AxisSide::Left ? PKEdges { .right = width } : PKEdges { .left = width });
}

TickKind PKYAxisGraphContent::tickKind() const
{
    return side() == AxisSide::Left ? TickKind::LeftAxis : TickKind::RightAxis;
}

float PKYAxisGraphContent::titleWidth() const
{
    // The title is rotated, so it takes the height of a line in width. Without a title this is 0,
    // and callers can add it in either case.
    constexpr float gapToLabels = 3;
    return hasTitle() ? std::round(font()->lineHeight()) + gapToLabels : 0;
}

AxisScale PKYAxisGraphContent::scale() const
{
    // Rows count from 0: at a height of 101 the last one is 100, and a range of 0 to 50 gets 2
    // pixels per unit. Rows grow downwards, so an axis that is not inverted is the reversed one.
    const double lastPixel = frame().height - 1;
    return { .minimum = minimum(),
        .pixelsPerUnit = hasRange() ? lastPixel / (maximum() - minimum()) : 1,
        .lastPixel = lastPixel,
        .reversed = !isInverted() };
}

void PKYAxisGraphContent::layout()
{
    if (linkedMaster())
        return;
    deleteChildren();
    PKRect area = frame();
    const bool fits = sizingMode() == SizingMode::FitToContent;
    // An axis that gets no ticks below stays this narrow; otherwise addTicks() widens it.
    if (fits)
        setFrame(PKRect(area.origin(), { std::round(font()->averageCharacterWidth()), area.height }));
    if (!hasRange() || std::fabs(minimum()) >= largestOnYAxis || std::fabs(maximum()) > largestOnYAxis)
        return;
    const auto values = yTickValues(unitsOf(), minimum(), maximum(), area.height, font()->lineHeight());
    if (values.empty())
        return;

    // Ticks come before the title, since a title on the right is placed from the final width of
    // the frame.
    addTicks(values);
    if (hasTitle()) {
        const float line = std::round(font()->lineHeight());
        const bool left = _side == AxisSide::Left;
        addTitle({ left ? 0 : frame().width - line, 0, line, area.height }, left ? 270 : 90);
    }
    addCursorLabel(tickKind(), "cursorY");
    updateColors();
    setCursorValue(cursorValue());
}

void PKYAxisGraphContent::addTicks(const std::vector<double>& values)
{
    float widest = 0;
    // Far from every row, so that the first tick gets its label.
    float labelledRow = missingFloat;
    for (const double value : values) {
        const float row = std::round(valueToPixel(value));
        // The distance is to the last labelled row, not to the last mark. With lines of 14 pixels
        // and rows 100, 90 and 80, the mark at 90 stays bare and 80 is labelled again.
        const bool hasRoom = std::fabs(row - labelledRow) >= font()->lineHeight();
        PKTickContent& tick = addTick(tickKind(), hasRoom ? tickText(unitsOf(), value) : "");
        tick.setMarkPosition(row);
        widest = std::max(widest, labelWidth(*font(), tick.title()));
        if (hasRoom)
            labelledRow = row;
    }

    const float width = widest + PKTickContent::markRoom(*font());
    // The frame must have its width before x is taken from it, and the labels wait for a second
    // pass because they share the widest width.
    if (sizingMode() == SizingMode::FitToContent)
        setFrame(PKRect(frame().origin(), { titleWidth() + width, frame().height }));
    const float x = _side == AxisSide::Left ? frame().width - width : 0;
    for (PKTickContent* tick : ticks())
        tick->setFrame(labelAround(tick->markPosition(), x, width, *font()));
}

// Rounds to what a pixel tells, a thousandth of the range: units without precision would show seven decimals.
std::string PKYAxisGraphContent::cursorText(double value) const
{
    if (unitsOf().precision() != automaticPrecision)
        return unitsOf().format(value);
    // A range of 250 gives 2 - 3 = -1, one decimal. A range of 50000 would give 1, which is cut to
    // 0, so whole units are kept.
    const int finest = std::clamp(floorToInt(std::log10(maximum() - minimum())) - 3, -7, 0);
    return unitsOf().format(roundToDecimals(Exponent(finest), value));
}

void PKYAxisGraphContent::setCursorValue(double value)
{
    // Kept even when there is no label yet, as layout() reads it back after making one.
    state().cursorValue = value;
    PKTickContent* const label = cursorLabel();
    if (!label)
        return;
    label->setVisible(!isMissingValue(value));
    if (isMissingValue(value))
        return;

    label->setTitle(cursorText(value));
    // A label that fits ends at the plots; a wider one starts beside the title and reaches over
    // them. With a frame of 40 and a title of 17 the room is 23: a label of 15 starts at 25, one
    // of 30 starts at 17 and overhangs by 7. The right side mirrors this.
    const float room = frame().width - titleWidth();
    const float width = std::min(label->boxWidth() + PKTickContent::markRoom(*font()), room + overhang());
    const float fromOutside = titleWidth() + std::max(0.0f, room - width);
    // A value beyond the range holds the label at the nearest end.
    const float row = std::max(0.0f, std::min(std::round(valueToPixel(value)), frame().height - 1));
    label->setMarkPosition(row);
    label->setFrame(labelAround(
        row, side() == AxisSide::Left ? fromOutside : frame().width - fromOutside - width, width, *font()));
}

float PKYAxisGraphContent::overhang() const
{
    return std::round(cursorOverhangInCharacters * font()->averageCharacterWidth());
}

PKRect PKYAxisGraphContent::displayRect() const
{
    // Covers what is drawn outside the frame: the cursor label over the plots, and the half line
    // by which labels on the first and last row stick out.
    PKRect area = frame();
    area.width += overhang();
    if (side() == AxisSide::Right)
        area.x -= overhang();
    area.inflateCentered({ 0, 2 * std::ceil(font()->lineHeight() / 2 + 1) });
    return area;
}
