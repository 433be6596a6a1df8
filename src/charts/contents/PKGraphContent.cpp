/*
 * Arranges the facets of a chart in columns or rows and keeps the lists of master axes. The create
 * methods make an axis in a facet and list it under its key; the lookups return null for a key
 * without an axis. A layout reads the frame it was given, places and lays out the children, and
 * then sets the frame again to the room they took.
 */
#include "charts/contents/PKGraphContent.h"

#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/axes/PKYAxisGraphContent.h"
#include "charts/contents/childrenOfType.h"
#include "charts/contents/PKFacetContent.h"
#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"
#include "widgets/interfaceColors.h"

namespace {
constexpr float fewestLinesOfFacet = 12;
} // namespace

PKGraphContent::PKGraphContent()
{
    PKGraphContent::refresh();
}

std::vector<PKFacetContent*> PKGraphContent::facets() const
{
    return childrenOfType<PKFacetContent>(*this);
}

PKYAxisGraphContent& PKGraphContent::createYAxis(PKFacetContent& facet, const PKUnits& units)
{
    auto& axis = make<PKYAxisGraphContent>(facet, units);
    axis.setShowLabels(false);
    // Units without a name are filed under the name of unitlessUnits(), while masterYAxis() looks
    // up the key just as given. A second axis with the same key replaces the first one here.
    _yAxisMasters[units.name().empty() ? unitlessUnits().name() : units.name()] = &axis;
    return axis;
}

PKYAxisGraphContent* PKGraphContent::masterYAxis(std::string_view unitsKey) const
{
    const auto found = _yAxisMasters.find(unitsKey);
    return found == _yAxisMasters.end() ? nullptr : found->second;
}

PKXAxisGraphContent& PKGraphContent::createXAxis(
    PKFacetContent& facet, const PKUnits& units, std::string_view rangeName)
{
    auto& axis = make<PKXAxisGraphContent>(facet, units);
    _xAxisMasters[XAxisKey(units.name(), rangeName)] = &axis;
    return axis;
}

PKXAxisGraphContent* PKGraphContent::masterXAxis(std::string_view unitsKey, std::string_view rangeName) const
{
    const auto found = _xAxisMasters.find(XAxisKey(unitsKey, rangeName));
    return found == _xAxisMasters.end() ? nullptr : found->second;
}

void PKGraphContent::layout()
{
    const PKRect area = pixelAlignedRect(frame());
    if (children().empty())
        setFrame({ 0, 0, area.width, 0 });
    else if (_horizontal || facets().empty())
        layoutSideBySide(area);
    else
        layoutBelowEachOther(area);
}

// Shares are rounded down, here as below: one pixel too many would bring a scroll bar.
void PKGraphContent::layoutSideBySide(const PKRect& area)
{
    // Three children in a width of 1000 get 333 each, and one pixel stays free.
    const float width = std::floor(area.width / float(children().size()));
    float x = area.x;
    float bottom = area.bottom();
    for (PKContent* child : children()) {
        child->setFrame({ x, area.y, width, area.height });
        child->layout();
        x += width;
        // Starts from the bottom of the area, so a child that became taller extends the chart and
        // a shorter one doesn't shrink it.
        bottom = std::max(bottom, child->frame().bottom());
    }
    setFrame({ 0, 0, area.right(), bottom });
}

void PKGraphContent::layoutBelowEachOther(const PKRect& area)
{
    const auto all = facets();
    const bool shares = _facetHeight == 0;
    // With lines of 16 pixels a sharing facet gets at least 192: three facets in a height of 900
    // get 300 each, but six get 192 instead of 150, and the chart outgrows its area.
    float height = std::round(!shares ? _facetHeight
                                      : std::max(fewestLinesOfFacet * font()->lineHeight(),
                                          std::floor(area.height / float(all.size()))));
    float y = area.y;
    for (PKFacetContent* facet : all) {
        facet->setFrame({ area.x, y, area.width, height });
        facet->layout();
        // Read back because a facet may change its height in its layout; the next facet starts
        // with the height found here.
        height = facet->frame().height;
        y += height;
    }
    setFrame({ 0, 0, area.width, shares ? std::max(y, area.bottom()) : y });
}

void PKGraphContent::refresh()
{
    PKContent::refresh();
    setFillColor(PKApp::current()->paletteColor(InterfaceColor::view));
}
