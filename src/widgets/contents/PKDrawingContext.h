#pragma once

#include "core/graphics/PKColor.h"
#include "core/graphics/PKRect.h"
#include "core/text/formatString.h"
#include "core/text/numbers.h"

#include <vector>

class PKFont;
class PKImage;

// Ends a run of a polyline.
inline constexpr PKPoint noPoint { missingFloat, missingFloat };
// As a maximum size: no limit.
inline constexpr PKSize unlimitedSize { missingFloat, missingFloat };

enum class LineStyle { None = 0, Solid = 1, Dashed = 2, Dotted = 3 };
enum class HorizontalAlignment { Left = 0, Right = 1, Center = 2 };
enum class VerticalAlignment { Top = 0, Middle = 1, Bottom = 2 };
enum class TextWrap { Words = 0, SingleLine = 1, Ellipsis = 2, PathEllipsis = 3 };

// Draws what the program paints itself. Each paint has its own context; one made by the name
// "PADrawingContext" measures text. Units are pixels; every coordinate is shifted by the origin, which
// contents move as they descend into their children.
class PKDrawingContext : public PKObject {
public:
    PKRect bounds; // the whole device
    PKRect clip; // what must be painted; subtrees outside it are skipped
    PKPoint origin;
    PKPoint currentPoint; // where lineTo goes on

    virtual PKRect measureText(PKSize maximum, std::string_view text) = 0;
    virtual void drawText(const PKRect&, std::string_view text, float angle = 0)
        = 0; // 0, 90 (upwards) or 270
    template <class... Values>
    void drawTextFormat(const PKRect& rect, std::string_view format, const Values&... values)
    {
        drawText(rect, formatString(format, values...));
    }

    virtual void drawLine(float x1, float y1, float x2, float y2) = 0;
    void lineTo(PKPoint);
    // With a base the area down to it is filled in the stroke colour.
    virtual void drawPolyline(const std::vector<PKPoint>&, float base = -missingFloat) = 0;
    virtual void fillRect(float x, float y, float width, float height) = 0;
    void fillRect(const PKRect& rect) { fillRect(rect.x, rect.y, rect.width, rect.height); }
    virtual void strokeRect(float x, float y, float width, float height) = 0;
    virtual void drawRoundRect(float x, float y, float width, float height, float topLeft, float topRight,
        float bottomRight, float bottomLeft)
        = 0;
    virtual void fillCircle(float x, float y, float radius) = 0;
    virtual void fillSquare(float x, float y, float s) = 0; // centred, side 2s
    virtual void fillTriangle(float x, float y, float radius) = 0;
    void strokeEdges(const PKRect&, float left, float top, float right, float bottom);
    virtual void drawImage(const PKImage&, float x, float y, float width, float height) = 0;

    virtual void setFillColor(const PKColor&) = 0;
    virtual void setGradient(const PKColor& start, const PKColor& end, float angle) = 0;
    virtual void setStrokeColor(const PKColor&) = 0;
    virtual void setTextColor(const PKColor&) = 0;
    virtual void setLineWidth(float) = 0;
    virtual void setLineStyle(LineStyle) = 0;
    virtual void setHorizontalTextAlignment(HorizontalAlignment) = 0;
    virtual void setVerticalTextAlignment(VerticalAlignment) = 0;
    virtual void setFont(const PKFont*) = 0;
    virtual void setTextWrap(TextWrap) = 0;
    virtual const PKFont* font() const = 0;
};
