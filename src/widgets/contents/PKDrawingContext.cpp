/*
 * Builds two helpers on the device's drawing calls: a pen that remembers its last point, and
 * borders made of up to four lines.
 */
#include "widgets/contents/PKDrawingContext.h"

void PKDrawingContext::lineTo(PKPoint point)
{
    // noPoint lifts the pen: the next real point only starts a new run.
    if (currentPoint != noPoint && point != noPoint)
        drawLine(currentPoint.x, currentPoint.y, point.x, point.y);
    currentPoint = point;
}

// Draws each line wholly inside the edge.
void PKDrawingContext::strokeEdges(const PKRect& rect, float left, float top, float right, float bottom)
{
    const auto edge = [this](float width, float x1, float y1, float x2, float y2) {
        if (width <= 0)
            return;
        setLineWidth(width);
        drawLine(x1, y1, x2, y2);
    };
    const float lowest = rect.bottom() - 1;
    const float rightmost = rect.right() - 1;
    // Lines are centred on their path: a left border of 2 at x 10 runs at 11 and covers 10 to 12.
    edge(left, rect.x + left / 2, rect.y, rect.x + left / 2, lowest);
    edge(top, rect.x, rect.y + top / 2, rightmost, rect.y + top / 2);
    edge(right, rect.right() - right / 2, rect.y, rect.right() - right / 2, lowest);
    edge(bottom, rect.x, rect.bottom() - bottom / 2, rightmost, rect.bottom() - bottom / 2);
}
