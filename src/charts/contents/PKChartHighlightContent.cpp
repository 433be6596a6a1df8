/*
 * Takes its fill from the palette when made and on each refresh, so a changed palette shows.
 */
#include "charts/contents/PKChartHighlightContent.h"

#include "core/app/PKApp.h"
#include "widgets/interfaceColors.h"

PKChartHighlightContent::PKChartHighlightContent(PKContent* parent)
    : PKContent(parent)
{
    PKChartHighlightContent::refresh();
}

void PKChartHighlightContent::refresh()
{
    setFillColor(PKApp::current()->paletteColor(InterfaceColor::chartHighlight));
}
