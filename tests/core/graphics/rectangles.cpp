/*
 * Checks the arithmetic of rectangles that are given as x, y, width and height. The operations
 * change the rectangle they are called on, and those that can fail return false and leave their
 * operand as it was.
 */
#include "core/graphics/PKRect.h"

#include <cmath>
#include <gtest/gtest.h>
#include <ostream>

// GoogleTest finds this by its name and argument type and uses it to show rectangles in failure
// messages.
void PrintTo(const PKRect& r, std::ostream* out)
{
    *out << r.x << ' ' << r.y << ' ' << r.width << ' ' << r.height;
}

TEST(Rect, UnionAndIntersection)
{
    PKRect rect(0, 0, 10, 10);
    EXPECT_FALSE(rect.intersectWith({ 10, 0, 5, 5 })); // they only touch
    EXPECT_EQ(rect, PKRect(0, 0, 10, 10));
    // Horizontally 4 to min(10, 24) remains, vertically 0 to min(10, 3), hence 6 by 3.
    EXPECT_TRUE(rect.intersectWith({ 4, -5, 20, 8 }));
    EXPECT_EQ(rect, PKRect(4, 0, 6, 3));
    rect.unionWith({ -1, 1, 2, 8 });
    EXPECT_EQ(rect, PKRect(-1, 0, 11, 9));
}

TEST(Rect, SubtractsWholeStripsOnly)
{
    // The rest must be a single rectangle, so something is cut off only if the other covers the
    // full width or height and reaches an edge. A hole or a middle strip changes nothing.
    const std::pair<PKRect, PKRect> cases[] = {
        { { -1, -1, 20, 20 }, {} },
        { { 0, -5, 10, 8 }, { 0, 3, 10, 7 } }, // top
        { { 0, 6, 10, 8 }, { 0, 0, 10, 6 } }, // bottom
        { { 0, 0, 4, 10 }, { 4, 0, 6, 10 } }, // left
        { { 7, 0, 3, 10 }, { 0, 0, 7, 10 } }, // right
        { { 0, 4, 10, 2 }, { 0, 0, 10, 10 } }, // across the middle
        { { 4, 4, 2, 2 }, { 0, 0, 10, 10 } },
        { { 0, 12, 10, 2 }, { 0, 0, 10, 10 } },
    };
    for (const auto& [other, expected] : cases) {
        PKRect rect(0, 0, 10, 10);
        rect.subtractRect(other);
        EXPECT_EQ(rect, expected);
    }
}

TEST(Rect, InflatesAboutItsCentre)
{
    PKRect rect(2, 3, 6, 4);
    // The amounts are totals for both sides: the height grows from 4 to 6 and y moves by half of
    // that, from 3 to 2.
    rect.inflateCentered({ 0, 2 });
    EXPECT_EQ(rect, PKRect(2, 2, 6, 6));
    rect.inflateCentered({ -10, 0 });
    EXPECT_EQ(rect, PKRect(7, 2, 0, 6));
}

TEST(Rect, ClipsLines)
{
    // Segments borrow PKRect for their two end points: width and height hold the x and y of the
    // second. The last one runs along y = x + 11 and so misses the corner at (0, 10), although its
    // bounding box overlaps the rectangle.
    const struct {
        PKRect segment;
        bool visible;
        PKRect clipped;
    } cases[] = {
        { { 1, 1, 9, 5 }, true, { 1, 1, 9, 5 } }, { { -5, 1, -1, 9 }, false, { -5, 1, -1, 9 } },
        { { -10, 5, 20, 5 }, true, { 0, 5, 10, 5 } }, { { 5, 20, 5, -20 }, true, { 5, 10, 5, 0 } },
        { { -5, -5, 15, 15 }, true, { 0, 0, 10, 10 } },
        { { -6, 5, 5, 16 }, false, { -6, 5, 5, 16 } }, // past a corner
    };
    for (const auto& c : cases) {
        PKRect segment = c.segment;
        EXPECT_EQ(PKRect(0, 0, 10, 10).clipLine(segment), c.visible);
        EXPECT_EQ(segment, c.clipped);
    }
}

TEST(Rect, SizesCompareWithinADoublesLastDigits)
{
    // Negative zero equals zero, so bytes are not what is compared; one float step above 1, about
    // 1.2e-7, already counts as a difference.
    EXPECT_EQ((PKSize { 0, 1 }), (PKSize { -0.f, 1 }));
    EXPECT_FALSE((PKSize { 1, 1 } == PKSize { std::nextafter(1.f, 2.f), 1 }));
}
