#pragma once

#include <QRect>

#include <span>
#include <vector>

// The pixels of a line, as one bar per column from its highest to its lowest pixel there. A recording of six
// hours has twenty points in each column of the screen: stroking each takes a hundred times as long and looks
// the same. No pixel comes twice in a run from left to right, so that translucent lines keep one colour.
class PixelLine {
public:
    struct Point { // the first pixel that the pen covers there
        int x;
        int y;
    };
    static constexpr int farthest = 1 << 20; // in every direction

    PixelLine(const QRect& visible, int penWidth);
    void addLine(std::span<const Point>);
    // Dashes and gaps are measured along the line, in pixels.
    void addDashes(std::span<const Point>, double dash, double gap);
    // What lies between the line and a level, for a line that runs from left to right or back.
    void addArea(std::span<const Point>, int base);

    const std::vector<QRect>& bars() const { return _bars; }

private:
    struct Column {
        int top;
        int bottom;
    };
    void addRun(std::span<const Point>); // to the right or to the left only
    bool findColumns(std::span<const Point>);
    void addBar(int x, Column);

    const QRect _visible;
    const int _penWidth;
    std::vector<Column> _penColumns; // which rows the pen covers in each of its columns
    int _firstColumn = 0;
    std::vector<Column> _columns;
    std::vector<QRect> _bars;
};
