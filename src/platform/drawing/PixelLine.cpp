/*
 * Turns lines into upright bars of pixels. addLine() cuts a line into runs that go one way in x;
 * findColumns() then notes the rows that a run crosses in each visible column, and addRun() widens
 * them by the pen. addDashes() cuts a line into pieces for addLine(), while addArea() fills from
 * the noted rows to a level. _columns and _firstColumn serve the latest run only, whereas _bars
 * grows over all calls.
 */
#include "platform/drawing/PixelLine.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {
constexpr int nowhere = std::numeric_limits<int>::max();
} // namespace

PixelLine::PixelLine(const QRect& visible, int penWidth)
    // A line that runs just outside still reaches in with its pen.
    : _visible(visible.adjusted(-penWidth, -penWidth, penWidth, penWidth))
    , _penWidth(penWidth)
{
    const double radius = penWidth / 2.0;
    for (int column = 0; column < penWidth; ++column) {
        const double across = column + 0.5 - radius;
        const double reach = std::sqrt(radius * radius - across * across);
        // At width 5 the two outer columns cover rows 1 to 3 and the three inner ones 0 to 4; at
        // width 3 all cover 0 to 2.
        const int corner = int(std::ceil(radius - 0.5 - reach)); // a wide pen is round
        _penColumns.push_back({ corner, penWidth - 1 - corner });
    }
}

void PixelLine::addLine(std::span<const Point> points)
{
    size_t begin = 0;
    int direction = 0;
    for (size_t i = 1; i < points.size(); ++i) {
        const int step = points[i].x - points[i - 1].x;
        const int turn = (step > 0) - (step < 0);
        if (turn && direction && turn != direction) {
            addRun(points.subspan(begin, i - begin));
            // The turning point belongs to both runs: x = 0, 5, 3 gives 0 to 5 and 5 to 3.
            // findColumns() takes its range from a run's two ends and would lose what goes beyond
            // them. Vertical steps have no direction and stay in the run.
            begin = i - 1;
            direction = turn;
        } else if (turn)
            direction = turn;
    }
    addRun(points.subspan(begin));
}

// Leaves in _columns which rows the line crosses in each visible column, without the pen's width.
bool PixelLine::findColumns(std::span<const Point> points)
{
    if (points.empty())
        return false;
    const auto [left, right] = std::minmax(points.front().x, points.back().x);
    _firstColumn = std::max(left, _visible.left());
    const int lastColumn = std::min(right, _visible.right());
    if (lastColumn < _firstColumn)
        return false;
    _columns.assign(size_t(lastColumn - _firstColumn) + 1, { nowhere, -nowhere });

    const auto add = [this](int x, int from, int to) {
        Column& column = _columns[size_t(x - _firstColumn)];
        column.top = std::min({ column.top, from, to });
        column.bottom = std::max({ column.bottom, from, to });
    };
    // The first step thus leads from the first point to itself, so that a single point marks its
    // pixel too.
    Point start = points.front();
    for (const Point& end : points) {
        if (start.x == end.x) {
            if (end.x >= _firstColumn && end.x <= lastColumn)
                add(end.x, start.y, end.y);
        } else {
            // Counts in whole numbers: where halves are rounded now up, now down, steep lines have gaps.
            const int64_t width = std::abs(end.x - start.x);
            const int64_t height = std::abs(end.y - start.y);
            const int down = end.y > start.y ? 1 : -1;
            const auto row = [&](int x, int64_t ahead) {
                const int64_t steps = std::abs(x - start.x);
                // With ahead at 0 this rounds to the nearest row, halves towards the end. From (0,
                // 0) to (2, 6) ahead is 4, and the columns get rows 0 to 1, 2 to 4 and 5 to 6.
                // Coordinates up to farthest make products that need 64 bits.
                return start.y + down * int((2 * steps * height + width + ahead) / (2 * width));
            };
            // Steep lines meet the next column's rows without sharing one.
            const int64_t ahead = std::max<int64_t>(0, height - width);
            const int first = std::max(std::min(start.x, end.x), _firstColumn);
            const int last = std::min(std::max(start.x, end.x), lastColumn);
            for (int x = first; x <= last; ++x)
                add(x, x == start.x ? start.y : row(x, -ahead), x == end.x ? end.y : row(x, ahead));
        }
        start = end;
    }
    for (Column& column : _columns) {
        // A row far above moves to the first row of the margin. A pen that starts there ends just
        // above the visible area, so the moved row does not show.
        if (column.top != nowhere)
            column = { std::clamp(column.top, _visible.top(), _visible.bottom()),
                std::clamp(column.bottom, _visible.top(), _visible.bottom()) };
    }
    return true;
}

void PixelLine::addBar(int x, Column column)
{
    if (column.bottom < column.top)
        return;
    if (!_bars.empty()) {
        QRect& last = _bars.back();
        if (last.right() == x - 1 && last.top() == column.top && last.bottom() == column.bottom) {
            last.setRight(x);
            return;
        }
    }
    _bars.emplace_back(QPoint(x, column.top), QPoint(x, column.bottom));
}

void PixelLine::addRun(std::span<const Point> points)
{
    if (!findColumns(points))
        return;
    const int count = int(_columns.size());
    for (int x = 0; x < count + _penWidth - 1; ++x) {
        Column covered { nowhere, -nowhere };
        // Pen column 0 lies on line column x, pen column 1 on x - 1. With 10 line columns and a
        // pen of 3, x runs to 11, where just pen column 2 meets line column 9.
        for (int pen = std::max(0, x - count + 1); pen < _penWidth && pen <= x; ++pen) {
            const Column& line = _columns[size_t(x - pen)];
            if (line.top == nowhere)
                continue;
            covered.top = std::min(covered.top, line.top + _penColumns[size_t(pen)].top);
            covered.bottom = std::max(covered.bottom, line.bottom + _penColumns[size_t(pen)].bottom);
        }
        addBar(_firstColumn + x, covered);
    }
}

void PixelLine::addDashes(std::span<const Point> points, double dash, double gap)
{
    std::vector<Point> piece;
    bool drawing = true;
    double left = dash; // of this dash or gap
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Point from = points[i];
        const double width = points[i + 1].x - from.x;
        const double height = points[i + 1].y - from.y;
        const double length = std::hypot(width, height);
        if (drawing)
            piece.push_back(from);
        double done = 0;
        // The rest of a dash or gap carries over to the next point. With dash 4 and gap 2, a level
        // line from 0 to 10 gives 0 to 4 and 6 to 10. Dash and gap must add up to more than zero
        // for this loop to end.
        while (length - done > left) {
            done += left;
            // Ends the dash, or begins the next one, since the piece is empty during a gap.
            piece.push_back({ from.x + int(std::lround(width * done / length)),
                from.y + int(std::lround(height * done / length)) });
            if (drawing) {
                addLine(piece);
                piece.clear();
            }
            drawing = !drawing;
            left = drawing ? dash : gap;
        }
        left -= length - done;
    }
    if (drawing && !points.empty()) {
        piece.push_back(points.back());
        addLine(piece);
    }
}

void PixelLine::addArea(std::span<const Point> points, int base)
{
    if (!findColumns(points))
        return;
    const int level = std::clamp(base, _visible.top(), _visible.bottom());
    for (int i = 0; i < int(_columns.size()); ++i) {
        const Column& line = _columns[size_t(i)];
        if (line.top == nowhere)
            continue;
        // With level 10, a column with rows 3 to 5 fills 5 to 9, and one with rows 12 to 14 fills
        // 10 to 11. Where the line touches or crosses the level there is no bar.
        if (line.bottom < level)
            addBar(_firstColumn + i, { line.bottom, level - 1 });
        else if (line.top > level)
            addBar(_firstColumn + i, { level, line.top - 1 });
    }
}
