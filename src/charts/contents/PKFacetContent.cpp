/*
 * Lays out and draws one facet of a chart: its legend, axes, plots and annotations. The layout
 * passes one rectangle from step to step, each cutting off what it takes, and what is left becomes
 * the common frame of the plots. Linked axes are not laid out anew for the x direction; their
 * frames are read as they stand, so their masters have to be laid out first. Child frames are
 * relative to the facet, and drawing shifts the origin to match and paints the children in layers.
 */
#include "charts/contents/PKFacetContent.h"

#include "charts/contents/childrenOfType.h"
#include "charts/contents/PKChartHighlightContent.h"
#include "charts/contents/placeAnnotations.h"
#include "charts/contents/plots/PKBarPlotContent.h"
#include "charts/contents/plots/PKGridlinePlotContent.h"
#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"
#include "widgets/interfaceColors.h"

#include <ranges>

namespace {
// The margins are the same whatever the size of the chart's own font.
const PKFont& marginFont()
{
    return *PKApp::current()->standardFont();
}

void takeFromTop(PKRect& area, float height)
{
    area.y += height;
    area.setHeight(area.height - height);
}

void takeFromLeft(PKRect& area, float width)
{
    area.x += width;
    area.setWidth(area.width - width);
}

// In a narrow chart the last of many axes get no width and are not drawn. Their plots stay.
void layoutYAxes(const std::vector<PKYAxisGraphContent*>& axes, const PKRect& area, float gap)
{
    // With a width of 300 the limit is 180: axes of 70 with gaps of 10 add up to 80, 160 and 240,
    // so the third gets no width. A dropped axis still counts, so those after it are dropped too.
    // The first one stays, however wide.
    constexpr float largestShareOfAxes = 0.6f;
    float taken = 0;
    for (PKYAxisGraphContent* axis : axes) {
        axis->setFrame({ area.x, area.y, axis->frame().width, area.height });
        axis->layout();
        // The width is read after the axis's own layout, which may change it.
        taken += axis->frame().width + gap;
        if (axis != axes.front() && taken > area.width * largestShareOfAxes)
            axis->setFrame({ area.x, area.y, 0, area.height });
    }
}

enum class Layer { Behind, Filled, Lines, Texts };

// Gridlines are tested before plots, so they stay behind whatever isFilled() would say. Children
// that are no plots, such as axes and the legend, come last and lie on top.
Layer layerOf(const PKContent* content)
{
    if (dynamic_cast<const PKGridlinePlotContent*>(content)
        || dynamic_cast<const PKChartHighlightContent*>(content))
        return Layer::Behind;
    const auto* plot = dynamic_cast<const PKPlotContent*>(content);
    return !plot ? Layer::Texts : plot->isFilled() ? Layer::Filled : Layer::Lines;
}
} // namespace

PKFacetContent::PKFacetContent(PKContent* parent)
    : PKContent(parent)
{
    PKFacetContent::refresh();
}

std::vector<PKPlotContent*> PKFacetContent::plots() const
{
    return childrenOfType<PKPlotContent>(*this);
}

std::vector<PKYAxisGraphContent*> PKFacetContent::yAxes() const
{
    return childrenOfType<PKYAxisGraphContent>(*this);
}

PKYAxisGraphContent* PKFacetContent::findYAxis(std::string_view unitsKey) const
{
    for (PKYAxisGraphContent* axis : yAxes()) {
        if (axis->unitsOf().name() == unitsKey)
            return axis;
    }
    return nullptr;
}

PKXAxisGraphContent* PKFacetContent::xAxis() const
{
    const auto axes = childrenOfType<PKXAxisGraphContent>(*this);
    // With several x axes the last child counts.
    return axes.empty() ? nullptr : axes.back();
}

void PKFacetContent::addLegendItem(PKPlotContent& plot, const PKUnits& units, int precision,
    std::string_view rowName, std::string_view rowKey, std::string_view columnText,
    std::string_view columnKey)
{
    // Made with the first item, so a facet without items has no legend and gives it no room.
    if (!_legend)
        _legend = &make<PKLegendGraphContent>(*this);
    _legend->addItem(plot, units, precision, rowName, rowKey, columnText, columnKey);
}

// A facet without data lays its axes out all the same: those of other facets may be linked to them.
void PKFacetContent::layout()
{
    const PKRect outside = frame();
    if (outside.width <= 0 || outside.height <= 0)
        return;

    const float line = marginFont().lineHeight();
    // Starts at zero and not at the frame's origin, as the children's frames are relative to the
    // facet.
    PKRect area({}, outside.size());
    area.inflateCentered({ -2 * marginFont().averageCharacterWidth(), -line });
    area = pixelAlignedRect(area);
    placeLegend(area);
    takeFromTop(area, std::round(line));
    placeAxes(area);

    const auto all = plots();
    if (std::ranges::none_of(all, &PKPlotContent::hasData)) {
        _plotRect = {};
        // The title doubles as the message that drawMessage shows, so it is cleared below once
        // there is data.
        setTitle(noDataMessage);
        return;
    }
    setTitle({});
    _plotRect = area;
    // The plots share one frame and lie over each other, so they all agree with the same axes.
    for (PKPlotContent* plot : all) {
        plot->setFrame(area);
        plot->layout();
    }
    placeAnnotations(*this);

    // The facet grows when the x axis needs more than it was given, and does not shrink. With a
    // height of 200, an axis that ends at 215 and a line of 16, it becomes 223 high.
    const float bottom = xAxis() ? xAxis()->frame().bottom() : area.bottom();
    setFrame(
        PKRect(outside.origin(), { outside.width, std::max(outside.height, bottom + std::floor(line / 2)) }));
}

void PKFacetContent::placeLegend(PKRect& area)
{
    if (!_legend)
        return;
    const float line = _legend->font()->lineHeight();
    // Starts with one line; the height is read again after the layout, as items may need more
    // rows.
    _legend->setFrame(PKRect(area.origin(), { area.width, line }));
    _legend->layout();
    takeFromTop(area, std::round(_legend->frame().height + line * 0.1f));
}

// Places the axes twice if needed: the y axes narrow the x axis, whose names may then need a second row,
// which shortens the y axes.
void PKFacetContent::placeAxes(PKRect& area)
{
    // Kept so that the second pass starts from the full rectangle and not from what the first
    // left.
    const PKRect room = area;
    const auto place = [&](float expectedWidth) {
        area = room;
        reserveXAxis(area, expectedWidth);
        placeYAxes(area);
        placeXAxis(area);
    };
    place(room.width);
    // The first pass leaves the plots' rectangle in the area, so its width is now the one the x
    // axis really has. An axis without categories is not placed again.
    if (xAxis() && !xAxis()->categories().empty() && xAxis()->frame().bottom() > room.bottom())
        place(area.width);
}

// Takes the x axis's height off the bottom before the y axes are laid out, as that height limits
// theirs. The width is an estimate until the y axes have theirs.
void PKFacetContent::reserveXAxis(PKRect& area, float width)
{
    if (PKXAxisGraphContent* const axis = xAxis()) {
        if (!axis->linkedMaster()) {
            const auto hasX = [](const PKPlotContent* plot) { return !plot->samples()->x.isEmpty(); };
            // Without an x value in its plots the axis has nothing to label.
            axis->setShowLabels(std::ranges::any_of(axis->plots(), hasX));
            axis->setFrame(PKRect(area.origin(), { width, area.height }));
            axis->layout();
        }
        area.setHeight(area.height - axis->frame().height);
    }
    // A linked axis has the height of its master, and the plots have to agree with it.
    for (const PKYAxisGraphContent* axis : yAxes()) {
        if (axis->linkedMaster() && axis->isVisible())
            area.height = axis->frame().height;
    }
}

// Half of the y axes, rounded up, stand on the left; on either side the first to be placed is the outermost.
void PKFacetContent::placeYAxes(PKRect& area)
{
    auto axes = yAxes();
    const float gap = font()->averageCharacterWidth();
    // A single y axis of fixed size keeps its room even while it is hidden, so the plots do not
    // move. Other hidden axes give up theirs.
    const bool keepsLane = axes.size() == 1 && axes.front()->sizingMode() == SizingMode::Fixed;
    if (!keepsLane)
        std::erase_if(axes, [](const PKYAxisGraphContent* axis) { return !axis->isVisible(); });
    for (size_t i = 0; i < axes.size(); ++i) {
        // Of three axes the first two go left and the third right. A linked axis keeps the side it
        // has.
        if (!axes[i]->linkedMaster())
            axes[i]->setSide(i <= (axes.size() - 1) / 2 ? AxisSide::Left : AxisSide::Right);
    }

    layoutYAxes(axes, area, gap);
    // Axes that got no width would otherwise still take a gap.
    std::erase_if(axes, [](const PKYAxisGraphContent* axis) { return axis->frame().width <= 0; });
    for (PKYAxisGraphContent* axis : axes) {
        if (axis->side() == AxisSide::Left) {
            takeFromLeft(area, std::round(gap / 2));
            axis->setFrame(PKRect(area.origin(), axis->frame().size()));
            takeFromLeft(area, axis->frame().width);
        }
    }
    float gapOnRight = 0;
    // Goes backwards, so that the last axis stands outermost on the right.
    for (PKYAxisGraphContent* axis : axes | std::views::reverse) {
        if (axis->side() == AxisSide::Right) {
            // The exchange yields zero for the outermost axis and the gap for those after it. With
            // a right edge at 400, widths of 50 and 40 and a gap of 8, the axes start at 350 and
            // 302, and 8 stay free between them.
            area.setWidth(area.width - axis->frame().width - std::exchange(gapOnRight, std::round(gap)));
            axis->setFrame(PKRect({ area.right(), area.y }, axis->frame().size()));
        }
    }
    takeFromLeft(area, gapBesidePlots);
    // On the left the plots keep their distance in any case, on the right only when there are y
    // axes.
    if (!axes.empty())
        area.setWidth(area.width - gapBesidePlots);
}

void PKFacetContent::placeXAxis(PKRect& area)
{
    PKXAxisGraphContent* const axis = xAxis();
    if (!axis)
        return;
    axis->setFrame({ area.x, area.bottom(), area.width, axis->frame().height });
    if (axis->linkedMaster()) {
        // The plots must not be wider than the axis they share with the master.
        area.width = std::min(area.width, axis->frame().width);
        return;
    }
    constexpr float edge = 2;
    // Labels may reach past the ends of the axis, under the y axes. With the plots starting at 60,
    // that leaves 58 on the left.
    axis->setLabelRoom(area.x - edge, frame().width - area.right() - edge);
    axis->layout();
}

// Within a layer the first child lies on top, as everywhere. Bars and areas would hide the lines of the
// series after them.
void PKFacetContent::draw(PKDrawingContext& context)
{
    const PKPoint origin = context.origin;
    const PKRect area = frame();
    // The frame is moved by the current origin first, as the clip is compared in those
    // coordinates.
    if (!isVisible()
        || !PKRect({ origin.x + area.x, origin.y + area.y }, area.size()).intersectWith(context.clip))
        return;

    context.setFillColor(_fillColor);
    context.fillRect(area);
    if (isBlank()) {
        drawMessage(context);
        return;
    }
    context.origin = { origin.x + area.x, origin.y + area.y };
    PKBarPlotContent::makeRoomForLowerBars(*this, context);
    // The children are gone through once per layer, so the layer counts before their order.
    for (const Layer layer : { Layer::Behind, Layer::Filled, Layer::Lines, Layer::Texts }) {
        for (PKContent* child : children() | std::views::reverse) {
            if (layerOf(child) == layer)
                child->draw(context);
        }
    }
    // Put back for the siblings, whose frames are relative to the same origin as this one.
    context.origin = origin;
}

// Runs before the origin is shifted, so it uses the facet's frame as it is.
void PKFacetContent::drawMessage(PKDrawingContext& context) const
{
    PKRect area = frame();
    area.inflateCentered({ -4 * marginFont().averageCharacterWidth(), 0 });
    context.setFont(&marginFont());
    context.setTextColor(PKApp::current()->paletteColor(InterfaceColor::text));
    context.setHorizontalTextAlignment(HorizontalAlignment::Center);
    context.setVerticalTextAlignment(VerticalAlignment::Middle);
    context.setTextWrap(TextWrap::Words);
    context.drawText(area, _title);
}

PKContent* PKFacetContent::hitTest(PKPoint point)
{
    PKContent* const hit = PKContent::hitTest(point);
    // The axes of a blank facet have frames but are not drawn, so the facet answers in their
    // place.
    return hit && isBlank() ? this : hit;
}

void PKFacetContent::refresh()
{
    PKContent::refresh();
    setFillColor(PKApp::current()->paletteColor(InterfaceColor::view));
}
