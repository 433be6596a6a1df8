/*
 * Colours a selectable part of a chart by the state of its master: selected wins over highlighted,
 * and highlighted over the colour at rest.
 */
#include "charts/contents/PKSelectableGraphContent.h"

#include "core/app/PKApp.h"
#include "core/graphics/colorConstants.h"
#include "widgets/interfaceColors.h"

void PKSelectableGraphContent::refresh()
{
    // Does nothing for a linked copy; only a master is recoloured here.
    if (!linkedMaster())
        updateColors();
}

void PKSelectableGraphContent::updateColors()
{
    setTextColorRecursive(colorForState(PKApp::current()->paletteColor(InterfaceColor::text)));
    setFillColor(Colors::clear);
}

PKColor PKSelectableGraphContent::colorForState(const PKColor& atRest) const
{
    if (master().isSelected())
        return PKApp::current()->paletteColor(InterfaceColor::selectedText);
    return master().isHighlighted() ? PKApp::current()->paletteColor(InterfaceColor::hoverText) : atRest;
}
