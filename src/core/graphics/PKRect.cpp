/*
 * Does the arithmetic of rectangles kept as a corner and a size. The far edges are derived from x
 * + width and y + height, so a method that moves the corner has to work out the far edges first.
 * clipLine alone leaves the rectangle as it is and alters its argument, whose width and height
 * hold the second end point.
 */
#include "core/graphics/PKRect.h"

#include "core/text/numbers.h"

#include <algorithm>

bool PKSize::operator==(const PKSize& other) const
{
    return nearlyEqual(width, other.width) && nearlyEqual(height, other.height);
}

void PKRect::unionWith(const PKRect& other)
{
    // Taken before x and y change, as right() depends on x. An empty default rectangle still
    // counts and stretches the union to 0, 0.
    const float farRight = std::max(right(), other.right());
    const float farBottom = std::max(bottom(), other.bottom());
    x = std::min(x, other.x);
    y = std::min(y, other.y);
    setWidth(farRight - x);
    setHeight(farBottom - y);
}

bool PKRect::intersectWith(const PKRect& other)
{
    // Negated so that a NaN, for which these comparisons are false, ends here as well.
    if (!(x < other.right() && right() > other.x && y < other.bottom() && bottom() > other.y))
        return false;
    const float nearRight = std::min(right(), other.right());
    const float nearBottom = std::min(bottom(), other.bottom());
    x = std::max(x, other.x);
    y = std::max(y, other.y);
    width = nearRight - x;
    height = nearBottom - y;
    return true;
}

// Cuts from..to off one end of start..start + length.
static void cutStrip(float& start, float& length, float from, float to)
{
    // With 0..10, cutting 6..12 leaves length 6; cutting 3..5 matches neither branch, since one
    // strip cannot hold a hole.
    const float end = start + length;
    if (from <= start && start < to && to < end) {
        length -= to - start;
        start = to;
    } else if (start < from && from < end && end <= to)
        length = from - start;
}

void PKRect::subtractRect(const PKRect& other)
{
    const bool fullWidth = other.x <= x && other.right() >= right();
    const bool fullHeight = other.y <= y && other.bottom() >= bottom();
    if (fullWidth && fullHeight)
        *this = PKRect();
    else if (fullWidth)
        cutStrip(y, height, other.y, other.bottom());
    else if (fullHeight)
        cutStrip(x, width, other.x, other.right());
}

void PKRect::inflateCentered(PKSize size)
{
    if (size.width != 0) {
        // A width of 10 inflated by 4 becomes 14, and x moves left by 2.
        setWidth(width + size.width);
        x -= size.width * 0.5f;
    }
    if (size.height != 0) {
        setHeight(height + size.height);
        y -= size.height * 0.5f;
    }
}

bool PKRect::clipLine(PKRect& segment) const
{
    enum : unsigned { Left = 1, Right = 2, Above = 4, Below = 8 };
    const auto sides = [this](PKPoint p) {
        return (p.x < x ? Left : 0u) | (p.x > right() ? Right : 0u) | (p.y < y ? Above : 0u)
            | (p.y > bottom() ? Below : 0u);
    };

    PKPoint a { segment.x, segment.y };
    PKPoint b { segment.width, segment.height };
    // Each end moves twice at most. Only rounding at a corner could ask for more, again and again.
    constexpr int mostMoves = 8;
    for (int moves = 0;; ++moves) {
        const unsigned sidesA = sides(a);
        const unsigned sidesB = sides(b);
        if ((sidesA & sidesB) || moves > mostMoves)
            return false;
        if (!(sidesA | sidesB))
            break;

        const unsigned outside = sidesA ? sidesA : sidesB;
        PKPoint moved;
        if (outside & (Below | Above)) {
            moved.y = outside & Below ? bottom() : y;
            // The divisor is not zero: the ends share no outer side, so only one of them lies
            // beyond this edge.
            moved.x = a.x + (b.x - a.x) * (moved.y - a.y) / (b.y - a.y);
        } else {
            moved.x = outside & Right ? right() : x;
            moved.y = a.y + (b.y - a.y) * (moved.x - a.x) / (b.x - a.x);
        }
        (sidesA ? a : b) = moved;
    }
    segment = PKRect(a.x, a.y, b.x, b.y);
    return true;
}
