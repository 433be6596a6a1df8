#pragma once

#include "core/graphics/PKPoint.h"

struct PKSize {
    float width = 0;
    float height = 0;
    bool operator==(const PKSize& other) const; // within the last digits of a double
};

struct PKRect {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;

    PKRect() = default;
    PKRect(float x, float y, float width, float height)
        : x(x)
        , y(y)
        , width(width)
        , height(height)
    {
    }
    PKRect(PKPoint origin, PKSize size)
        : PKRect(origin.x, origin.y, size.width, size.height)
    {
    }

    float right() const { return x + width; }
    float bottom() const { return y + height; }
    PKPoint origin() const { return { x, y }; }
    PKSize size() const { return { width, height }; }
    bool contains(PKPoint p) const { return p.x >= x && p.x < right() && p.y >= y && p.y < bottom(); }

    // Never negative.
    void setWidth(float w) { width = w > 0 ? w : 0; }
    void setHeight(float h) { height = h > 0 ? h : 0; }

    void unionWith(const PKRect&);
    bool intersectWith(const PKRect&); // false and unchanged when they only touch
    void subtractRect(const PKRect&); // removes whole strips only
    void inflateCentered(PKSize);
    // The segment is given as x1, y1, x2, y2.
    bool clipLine(PKRect& segment) const;

    bool operator==(const PKRect& other) const
    {
        return origin() == other.origin() && size() == other.size();
    }
};
