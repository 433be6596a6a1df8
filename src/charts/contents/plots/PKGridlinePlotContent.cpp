/*
 * Draws a horizontal line for the ticks of the y axis, in the axis color at a strength of its own,
 * across the plot and the gap beside it. It stays in the parent's coordinates, where annotation
 * frames and line ends can be compared as they are. The annotations are gathered once per paint,
 * and each line is then drawn as the pieces between them.
 */
#include "charts/contents/plots/PKGridlinePlotContent.h"

#include "charts/contents/childrenOfType.h"
#include "charts/contents/PKAnnotationContent.h"

namespace {
// From left to right
std::vector<PKRect> annotationFrames(const PKContent& facet)
{
    std::vector<PKRect> frames;
    for (const PKAnnotationContent* annotation : childrenOfType<PKAnnotationContent>(facet)) {
        if (annotation->isVisible())
            frames.push_back(annotation->frame());
    }
    // drawLineAround moves its start from one text to the next, so it needs them in this order.
    std::ranges::sort(frames, {}, &PKRect::x);
    return frames;
}

// A grid line leaves out the annotations on its way: it would strike them out.
void drawLineAround(
    PKDrawingContext& context, const std::vector<PKRect>& texts, float x, float right, float y)
{
    // On a line from 0 to 300, a text from 100 to 140 leaves the pieces 0 to 95 and 145 to 300.
    constexpr float clearance = 5;
    for (const PKRect& text : texts) {
        if (y < text.y || y >= text.bottom())
            continue;
        if (x < text.x - clearance)
            context.drawLine(x, y, text.x - clearance, y);
        x = text.right() + clearance;
    }
    if (x < right)
        context.drawLine(x, y, right, y);
}
} // namespace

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
    const auto texts = annotationFrames(*parent());
    context.setLineWidth(1);
    context.setStrokeColor({ color.red(), color.green(), color.blue(), gridStrength });
    for (const PKTickContent* tick : yAxis()->ticks()) {
        // A grid line in the last row would only thicken the x axis.
        if (const float y = area.y + tick->markPosition(); y < area.bottom() - 1)
            drawLineAround(context, texts, area.x, area.right() - 1, y);
    }
}
