/*
 * Draws an axis and keeps its range, colour, plots and cursor label in a state that linked copies
 * reach through their master. Ticks and title are children of the axis they are added to, and the
 * cursor's label is a tick that the state points at as well. Drawing walks the master's children
 * with the origin moved to this axis. Changes of colour, highlight or selection end in
 * updateColors(), which hands the new colour on to the children.
 */
#include "charts/contents/axes/PKAxisGraphContent.h"

#include "charts/contents/childrenOfType.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "core/app/PKApp.h"
#include "widgets/interfaceColors.h"

#include <ranges>

PKAxisGraphContent::PKAxisGraphContent(PKContent* parent, std::string_view namePrefix, const PKUnits& units)
    : PKSelectableGraphContent(parent)
{
    _state.units = &units;
    setName(std::string(namePrefix) + units.name());
    PKAxisGraphContent::updateColors();
}

PKAxisGraphContent::PKAxisGraphContent(PKContent* parent, PKAxisGraphContent& master)
    : PKSelectableGraphContent(parent)
{
    setName(master.name());
    setLinkedMaster(&master);
}

void PKAxisGraphContent::setRange(double minimum, double maximum)
{
    state().minimum = minimum;
    state().maximum = maximum;
}

bool PKAxisGraphContent::hasRange() const
{
    // A range of no width, such as 5 to 5, counts as none, and so does one whose difference
    // overflows, such as -1e308 to 1e308.
    return minimum() < maximum() && !isMissingValue(maximum()) && std::isfinite(maximum() - minimum());
}

PKColor PKAxisGraphContent::color() const
{
    return state().color.isSet() ? state().color : PKApp::current()->paletteColor(InterfaceColor::chartAxis);
}

void PKAxisGraphContent::setColor(const PKColor& color)
{
    state().color = color;
    updateColors();
}

std::vector<PKPlotContent*> PKAxisGraphContent::plots() const
{
    std::vector<PKPlotContent*> alive;
    for (const auto& plot : state().plots) {
        // The pointers are weak: a plot that has been deleted leaves an empty entry, which is
        // skipped.
        if (plot)
            alive.push_back(plot.get());
    }
    return alive;
}

std::vector<PKTickContent*> PKAxisGraphContent::ticks() const
{
    auto ticks = childrenOfType<PKTickContent>(master());
    // The cursor's label has the type of a tick too, so it has to be taken out by its address.
    std::erase(ticks, cursorLabel());
    return ticks;
}

PKTickContent& PKAxisGraphContent::addTick(TickKind kind, std::string_view text)
{
    auto& tick = make<PKTickContent>(*this, kind, text);
    tick.setFont(font());
    return tick;
}

void PKAxisGraphContent::addCursorLabel(TickKind kind, std::string_view name)
{
    PKTickContent& label = addTick(kind, {});
    label.setName(name);
    moveChildToFront(label);
    state().cursorLabel = &label;
}

void PKAxisGraphContent::addTitle(const PKRect& frame, float angle)
{
    auto& title = make<PKContent>(*this);
    title.setFrame(frame);
    title.setTitle(unitsOf().label(), angle);
    title.setFont(font());
    title.setHorizontalAlignment(HorizontalAlignment::Center);
    title.setTextWrap(TextWrap::Ellipsis);
}

// Looks at the display rectangle, as labels reach beyond the frame.
void PKAxisGraphContent::draw(PKDrawingContext& context)
{
    const PKPoint origin = context.origin;
    PKRect painted = displayRect();
    painted.x += origin.x;
    painted.y += origin.y;
    if (!isVisible() || frame().width <= 0 || !painted.intersectWith(context.clip))
        return;

    // The margins serve as line widths: the x axis sets only the top one and so gets a line along
    // its top.
    const PKEdges& line = margins();
    context.setStrokeColor(static_cast<PKAxisGraphContent&>(master())._strokeColor);
    context.strokeEdges(frame(), line.left, line.top, line.right, line.bottom);

    const PKTickContent* const cursor = cursorLabel();
    context.origin = { origin.x + frame().x, origin.y + frame().y };
    // From last to first, so the first child is painted last and lies on top.
    for (PKContent* child : master().children() | std::views::reverse) {
        // Omits numbers that touch the cursor's label: half a number would read as part of it.
        const auto* const tick = dynamic_cast<const PKTickContent*>(child);
        if (tick && cursor && tick != cursor && cursor->isVisible()
            && tick->labelRect().intersectWith(cursor->labelRect()))
            tick->drawMark(context);
        else
            child->draw(context);
    }
    context.origin = origin;
}

PKContent* PKAxisGraphContent::hitTest(PKPoint point)
{
    // Returns the axis even where the point is on a tick or the title.
    return isVisible() && frame().contains(point) ? this : nullptr;
}

void PKAxisGraphContent::setHighlighted(bool highlighted)
{
    // Names the base class because a virtual call on the master would come back to this method
    // without end.
    master().PKContent::setHighlighted(highlighted);
    updateColors();
}

void PKAxisGraphContent::setSelected(bool selected)
{
    master().PKContent::setSelected(selected);
    updateColors();
}

void PKAxisGraphContent::updateColors()
{
    const PKColor shown = colorForState(color());
    const PKColor opaque(shown.red(), shown.green(), shown.blue(), 1); // areas may be translucent
    setTextColorRecursive(opaque);
    setStrokeColor(opaque);
    // An opaque fill makes the tick draw itself as the cursor's box, so a newly made label needs
    // this call.
    if (PKTickContent* const label = cursorLabel())
        label->setFillColor(opaque);
}
