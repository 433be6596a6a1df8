#pragma once

#include <QImage>

#include <array>

class QPainter;

// Smooth circles and triangles. A chart has them by the ten thousand, all alike: a small one is drawn once,
// and then copied to each place.
class SymbolStamps {
public:
    enum class Shape { Circle, Triangle };

    // The scale counts the device's pixels in one of the painter's.
    void fill(QPainter&, double scale, Shape, QPointF center, double radius, const QColor&);

private:
    Shape _shape = Shape::Circle;
    double _radius = 0;
    QColor _color;
    std::array<QImage, 4> _stamps; // with the centre on the edge or in the middle of a pixel, in x and in y
};
