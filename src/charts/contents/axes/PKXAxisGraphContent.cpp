/*
 * Lays out an x axis and converts between its values and pixels. A layout widens the range for
 * bars, deletes the old children, builds ticks, cursor label and title, and takes the height they
 * need; a linked copy skips all of this. The scale is computed from range and frame whenever it is
 * asked for, so both must be set before anything is placed. Moving the cursor needs no layout:
 * setCursorValue() adjusts the label that the last one made.
 */
#include "charts/contents/axes/PKXAxisGraphContent.h"

#include "charts/contents/axes/ticks.h"
#include "charts/contents/plots/PKBarPlotContent.h"
#include "charts/contents/readableValue.h"
#include "core/app/PKApp.h"
#include "core/keys.h"
#include "widgets/contents/PKFont.h"

namespace {
constexpr float axisLineHeight = 1;
} // namespace

PKXAxisGraphContent::PKXAxisGraphContent(PKContent* parent, const PKUnits& units)
    : PKAxisGraphContent(parent, "xaxis", units)
{
    setMargins({ .top = axisLineHeight });
}

PKXAxisGraphContent::PKXAxisGraphContent(PKContent* parent, PKXAxisGraphContent& master)
    : PKAxisGraphContent(parent, master)
{
}

void PKXAxisGraphContent::registerPlot(PKPlotContent& plot)
{
    plot._xAxis = &shown();
    state().plots.emplace_back(&plot);
}

void PKXAxisGraphContent::setRange(double minimum, double maximum)
{
    PKAxisGraphContent::setRange(minimum, maximum);
    // A range set anew counts as not yet widened for bars.
    shown()._barPadded = false;
}

void PKXAxisGraphContent::setLabelRoom(float before, float after)
{
    shown()._roomBefore = std::max(before, 0.0f);
    shown()._roomAfter = std::max(after, 0.0f);
}

double PKXAxisGraphContent::span() const
{
    // Counted in powers of ten when logarithmic: 1 to 1000 spans 3. A span of nearly zero becomes
    // 1, as computeScale() divides by it.
    const double span = isLogarithmic() ? std::log10(maximum() / minimum()) : maximum() - minimum();
    return nearlyEqual(span, 0) ? 1 : span;
}

double PKXAxisGraphContent::computeScale() const
{
    // Both ends of the range lie on pixels, so there is one step less than pixels: 0 to 50 in a
    // width of 101 gives 2 per unit, and 50 falls on pixel 100.
    const double scale = (frame().width - 1) / span();
    return frame().width > 0 && !isMissingValue(minimum()) && std::isfinite(scale) ? scale : 0;
}

AxisScale PKXAxisGraphContent::scale() const
{
    if (isMissingValue(minimum()))
        return {};
    return { .minimum = minimum(),
        .pixelsPerUnit = sizingMode() == SizingMode::Fixed ? computeScale() : 1,
        .lastPixel = frame().width - 1,
        .logarithmic = isLogarithmic(),
        .reversed = isInverted() };
}

double PKXAxisGraphContent::pixelToValue(float pixel) const
{
    // The scale may be 0, and dividing by it can give an infinity or a NaN.
    return isMissingValue(minimum()) ? missingValue : finiteOrMissing(scale().toValue(pixel));
}

bool PKXAxisGraphContent::setWidthForScale(double pixelsPerUnit)
{
    PKRect resized = master().frame();
    const float before = resized.width;
    // The inverse of computeScale(): a span of 50 at 2 pixels per unit needs a width of 101.
    resized.setWidth(float(std::round(span() * pixelsPerUnit + 1)));
    master().setFrame(resized);
    return resized.width != before;
}

bool PKXAxisGraphContent::hasBars() const
{
    return std::ranges::any_of(
        plots(), [](const PKPlotContent* plot) { return dynamic_cast<const PKBarPlotContent*>(plot); });
}

bool PKXAxisGraphContent::hasBarsOfDays() const
{
    // Whole numbers are midnights on an axis of dates. A plot with a missing end doesn't count
    // against the others.
    const auto isMidnight = [](double x) { return isMissingValue(x) || nearlyEqual(x, std::round(x)); };
    return unitsOf().hasKey(UnitsKey::date) && hasBars()
        && std::ranges::all_of(plots(),
            [&](const PKPlotContent* plot) { return isMidnight(plot->minX()) && isMidnight(plot->maxX()); });
}

void PKXAxisGraphContent::makeRoomForBars()
{
    if (_barPadded || !hasBars())
        return;
    _barPadded = true;
    // A range of 1 to 12 becomes 0.5 to 12.5, which leaves half a unit beside the outermost
    // values.
    panTo(minimum() - 0.5, maximum() + 0.5);
}

void PKXAxisGraphContent::layout()
{
    if (linkedMaster())
        return;
    // Must come before the tests of the range: a single value, 5 to 5, has none until it is
    // widened to 4.5 to 5.5.
    makeRoomForBars();
    // Deletes the cursor's label too. Without new ticks there is none, and setCursorValue() then
    // just stores the value.
    deleteChildren();
    if (frame().width <= 0)
        return;
    // A logarithmic scale can't start at zero or below, so a range of -5 to 1000 is shown from 1.
    if (_logarithmic && (minimum() <= 0 || (minimum() < 1 && unitsOf().hasKey(UnitsKey::hmsshort))))
        panTo(1, maximum());

    const float line = std::round(font()->lineHeight());
    PKRect area = pixelAlignedRect(frame());
    if (sizingMode() == SizingMode::FitToContent && hasRange())
        area.setWidth(float(std::round(span())));
    area.height = axisLineHeight + line;
    // The scale reads the width from the frame, so this comes before the ticks; the height is
    // provisional.
    setFrame(area);

    if (state().showLabels && hasRange() && scale().pixelsPerUnit > 0) {
        const auto ticks = xTicks({ unitsOf(), *font(), scale(), maximum(), area.width, -_roomBefore,
            area.width + _roomAfter, _categories });
        area.height = axisLineHeight;
        if (ticks) {
            addTicks(*ticks);
            // With a line of 16 and a mark room of 6 the height is 23, or 39 with a lowered row; a
            // title adds 16.
            area.height += labelHeight() + (std::ranges::any_of(*ticks, &XTick::isLowered) ? line : 0);
        }
    }
    if (hasTitle()) {
        addTitle({ 0, area.height, area.width, line }, 0);
        area.height += line;
    }
    setFrame(area);
    updateColors();
    // Comes last, as the new label needs its text and place, which depend on the final frame and
    // the ticks.
    setCursorValue(cursorValue());
}

float PKXAxisGraphContent::labelHeight() const
{
    return PKTickContent::markRoom(*font()) + std::round(font()->lineHeight());
}

void PKXAxisGraphContent::addTicks(const std::vector<XTick>& ticks)
{
    for (const XTick& found : ticks) {
        PKTickContent& tick = addTick(TickKind::XAxis, found.text);
        tick.setMarkPosition(found.mark);
        const float lowered = found.isLowered ? std::round(font()->lineHeight()) : 0;
        tick.lowerLabel(lowered);
        // A lowered label makes the frame taller instead of moving it, so the mark still starts at
        // the axis.
        tick.setFrame({ found.left, axisLineHeight, found.width, labelHeight() + lowered });
    }
    addCursorLabel(TickKind::XAxis, "cursorX");
}

std::string PKXAxisGraphContent::cursorText(double value) const
{
    if (const unsigned index = roundToUnsigned(value); index < categories().size())
        return categories()[index];
    if (unitsOf().hasKey(UnitsKey::hmsshort) && isLogarithmic())
        return PKApp::current()->unitsByName(UnitsKey::hhmmss).format(value);
    // Dates are cut to the whole day, so the time of day doesn't round them up.
    return unitsOf().format(unitsOf().hasKey(UnitsKey::date)
            ? std::floor(value)
            : readableX(value, unitsOf(), automaticPrecision));
}

void PKXAxisGraphContent::setCursorValue(double value, std::string_view text)
{
    state().cursorValue = value;
    PKTickContent* const label = cursorLabel();
    if (!label)
        return;
    // The ends are also compared loosely, so a rounding error there doesn't hide the label.
    label->setVisible((value >= minimum() && value <= maximum()) || nearlyEqual(value, minimum())
        || nearlyEqual(value, maximum()));
    if (!label->isVisible())
        return;

    label->setTitle(text.empty() ? cursorText(value) : std::string(text));
    const float mark = std::round(valueToPixel(value));
    const float leftmost = -shown()._roomBefore;
    const float rightmost = frame().width + shown()._roomAfter;
    const float width = std::min(label->boxWidth(), rightmost - leftmost);
    label->setMarkPosition(mark);
    // Lowers the label into the row of the name that it repeats.
    const auto marked = ticks();
    // Matches only when the cursor is on the very pixel of a tick; otherwise the label stays in
    // the upper row.
    const auto tick = std::ranges::find(marked, mark, &PKTickContent::markPosition);
    label->lowerLabel(tick != marked.end() ? (*tick)->lowered() : 0);
    // Keeps the label within the room while its mark stays put: in a width of 300 without extra
    // room, a label of 60 for pixel 290 starts at 240, not 260.
    label->setFrame({ std::max(leftmost, std::min(std::round(mark - width / 2), rightmost - width)),
        axisLineHeight, width, labelHeight() + label->lowered() });
}

PKRect PKXAxisGraphContent::displayRect() const
{
    const PKRect own = frame();
    const float before = shown()._roomBefore;
    // The cursor's box reaches one pixel below its label, hence the extra height.
    return { own.x - before, own.y, before + own.width + shown()._roomAfter + 1, own.height + 1 };
}
