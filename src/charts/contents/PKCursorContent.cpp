/*
 * Draws one cursor line, dotted or solid, in a palette color that refresh renews.
 */
#include "charts/contents/PKCursorContent.h"

#include "core/app/PKApp.h"
#include "widgets/interfaceColors.h"

PKCursorContent::PKCursorContent()
{
    PKCursorContent::refresh();
}

void PKCursorContent::draw(PKDrawingContext& context)
{
    const PKRect line = frame();
    if (!isVisible() || line.width == 0 || line.height == 0)
        return;
    context.setLineWidth(1);
    context.setLineStyle(_dotted ? LineStyle::Dotted : LineStyle::Solid);
    context.setStrokeColor(_fillColor);
    // A frame 1 wide and 200 high gives a vertical line; a square one gives a horizontal line.
    if (line.height > line.width)
        context.drawLine(line.x, line.y, line.x, line.bottom() - 1);
    else
        context.drawLine(line.x, line.y, line.right() - 1, line.y);
    // Otherwise the dots would carry over to whatever is drawn next.
    context.setLineStyle(LineStyle::Solid);
}

void PKCursorContent::refresh()
{
    setFillColor(PKApp::current()->paletteColor(InterfaceColor::chartCursor));
}
