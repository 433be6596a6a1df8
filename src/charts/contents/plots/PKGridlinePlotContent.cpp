#include "charts/contents/plots/PKGridlinePlotContent.h"

PKGridlinePlotContent::PKGridlinePlotContent(PKContent* parent)
    : PKPlotContent(parent, {})
{
}

PKRect PKGridlinePlotContent::displayRect() const
{
    PKRect area = frame();
    area.width += gapBesidePlots;
    if (yAxis() && yAxis()->side() == AxisSide::Left)
        area.x -= gapBesidePlots;
    return area;
}

void PKGridlinePlotContent::draw(PKDrawingContext& context)
{
    if (!yAxis() || !areaToPaint(context, gapBesidePlots))
        return;
    const PKColor color = yAxis()->color();
    const PKRect area = displayRect();
    context.setLineWidth(1);
    context.setStrokeColor({ color.red(), color.green(), color.blue(), 0.5f });
    for (const PKTickContent* tick : yAxis()->ticks()) {
        // In the last row it would only thicken the x axis.
        if (const float y = area.y + tick->markPosition(); y < area.bottom() - 1)
            context.drawLine(area.x, y, area.right() - 1, y);
    }
}
