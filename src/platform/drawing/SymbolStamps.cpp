/*
 * Draws small filled symbols by copying prepared images. fill() rounds the centre to half a device
 * pixel, so that four stamps suffice, and drawSymbol() paints a stamp when it is first needed.
 * Large symbols, and those under a scaling transform, are drawn directly. The stamps hold one
 * shape, radius and colour at a time, so symbols that alternate in these are painted anew.
 */
#include "platform/drawing/SymbolStamps.h"

#include <QPainter>

#include <cmath>

namespace {
constexpr double largestStampRadius = 8;

void drawSymbol(
    QPainter& painter, SymbolStamps::Shape shape, QPointF center, double radius, const QColor& color)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    if (shape == SymbolStamps::Shape::Circle) {
        painter.drawEllipse(center, radius, radius);
    } else {
        const QPointF corners[] = { center + QPointF(0, -radius), center + QPointF(radius, radius),
            center + QPointF(-radius, radius) };
        painter.drawPolygon(corners, 3);
    }
    painter.setRenderHint(QPainter::Antialiasing, false);
}
} // namespace

void SymbolStamps::fill(
    QPainter& painter, double scale, Shape shape, QPointF center, double radius, const QColor& color)
{
    if (!(radius > 0 && radius <= largestStampRadius) || painter.worldTransform().isScaling()) {
        drawSymbol(painter, shape, center, radius, color);
        return;
    }
    if (shape != _shape || radius != _radius || color != _color) {
        _shape = shape;
        _radius = radius;
        _color = color;
        _stamps = {};
    }

    const QPointF nearestHalf(std::round(center.x() * scale * 2) / 2, std::round(center.y() * scale * 2) / 2);
    // At scale 2 a centre at x = 3.3 lies at 6.6 device pixels and is rounded to 6.5: pixel 6, and
    // 0.5 within it.
    const QPointF pixel(std::floor(nearestHalf.x()), std::floor(nearestHalf.y()));
    const QPointF within = nearestHalf - pixel;
    const int reach = int(std::ceil(radius * scale));
    QImage& stamp = _stamps[(within.x() > 0) + 2 * (within.y() > 0)];
    if (stamp.isNull()) {
        // The odd pixel gives room to a centre that is shifted by a half.
        stamp = QImage(2 * reach + 1, 2 * reach + 1, QImage::Format_ARGB32_Premultiplied);
        stamp.fill(Qt::transparent);
        QPainter onStamp(&stamp);
        drawSymbol(onStamp, shape, within + QPointF(reach, reach), radius * scale, color);
        onStamp.end();
        stamp.setDevicePixelRatio(scale);
    }
    painter.drawImage((pixel - QPointF(reach, reach)) / scale, stamp);
}
