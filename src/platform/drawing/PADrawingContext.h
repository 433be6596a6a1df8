#pragma once

#include "platform/drawing/PAFont.h"
#include "platform/drawing/SymbolStamps.h"
#include "widgets/contents/PKDrawingContext.h"

#include <QColor>

#include <span>

class PixelLine;
class QPainter;

QColor qtColor(const PKColor&);

// For all painters that write: each text runs as its first letters do, or the words of a Hebrew title with
// Latin ones among them would change places. Where it stands is up to its alignment alone.
constexpr Qt::LayoutDirection textDirection = Qt::LayoutDirectionAuto;
// Writes a line from the left edge of its place on, and cuts it to the width.
void drawLineOfText(QPainter&, const QRect& place, const QString& text);

// Draws with a QPainter that somebody else has begun; without one it only measures texts, on any thread.
// Lines and rectangles fill whole pixels of the device; round shapes and texts are smooth.
class PADrawingContext : public PKDrawingContext {
public:
    PADrawingContext() = default;
    PADrawingContext(QPainter&, const PKRect& bounds, const PKRect& clip);

    PKRect measureText(PKSize maximum, std::string_view text) override;
    void drawText(const PKRect&, std::string_view text, float angle) override;

    void drawLine(float x1, float y1, float x2, float y2) override;
    void drawPolyline(const std::vector<PKPoint>&, float base) override;
    void fillRect(float x, float y, float width, float height) override;
    void strokeRect(float x, float y, float width, float height) override;
    void drawRoundRect(float x, float y, float width, float height, float topLeft, float topRight,
        float bottomRight, float bottomLeft) override;
    void fillCircle(float x, float y, float radius) override;
    void fillSquare(float x, float y, float s) override;
    void fillTriangle(float x, float y, float radius) override;
    void drawImage(const PKImage&, float x, float y, float width, float height) override;

    void setFillColor(const PKColor&) override;
    void setGradient(const PKColor& start, const PKColor& end, float angle) override;
    void setStrokeColor(const PKColor&) override;
    void setTextColor(const PKColor&) override;
    void setLineWidth(float width) override { _lineWidth = width; }
    void setLineStyle(LineStyle style) override { _lineStyle = style; }
    void setHorizontalTextAlignment(HorizontalAlignment alignment) override
    {
        _horizontalAlignment = alignment;
    }
    void setVerticalTextAlignment(VerticalAlignment alignment) override { _verticalAlignment = alignment; }
    void setFont(const PKFont* font) override { _font = font; }
    void setTextWrap(TextWrap wrap) override { _textWrap = wrap; }
    const PKFont* font() const override { return &platformFont(_font); }

private:
    int textFlags() const;
    int straightPen() const; // pens count pixels of the device
    void drawLineThrough(std::span<const PKPoint>, float base, int pen);
    QRect visiblePixels() const;
    void fillBars(const PixelLine&, const QColor&);
    void fillSymbol(SymbolStamps::Shape, QPointF center, double radius);

    QPainter* _painter = nullptr;
    double _scale = 1; // device pixels in one of ours
    QColor _fillColor = Qt::transparent;
    QColor _gradientEndColor = Qt::transparent;
    float _gradientAngle = -1; // none
    QColor _strokeColor = Qt::black;
    QColor _textColor = Qt::white;
    float _lineWidth = 1;
    LineStyle _lineStyle = LineStyle::Solid;
    HorizontalAlignment _horizontalAlignment = HorizontalAlignment::Left;
    VerticalAlignment _verticalAlignment = VerticalAlignment::Top;
    TextWrap _textWrap = TextWrap::SingleLine;
    const PKFont* _font = nullptr;
    SymbolStamps _stamps;
};
