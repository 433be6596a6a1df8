/*
 * Turns lines, dashes and areas into pixel rectangles, which gather in _bars. addLine cuts a line
 * into runs that go one way in x, findColumns notes the rows that a run crosses in each column,
 * addRun widens these by the pen, and addBar joins equal neighbours. Each findColumns that gets
 * past its early returns overwrites _columns, so its caller must use them before the next call.
 */
#include "platform/PixelLine.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {
constexpr int nowhere = std::numeric_limits<int>::max();
} // namespace

PixelLine::PixelLine(const QRect& visible, int penWidth)
    // Whatever starts outside and reaches in counts.
    : _visible(visible.adjusted(-penWidth, -penWidth, penWidth, penWidth))
    , _penWidth(penWidth)
{
    const double radius = penWidth / 2.0;
    // Notes the pen's first and last row in each of its columns. A pen of 4 has rows 1 to 2 in the
    // outer columns and 0 to 3 in the inner ones.
    for (int column = 0; column < penWidth; ++column) {
        const double across = column + 0.5 - radius;
        const double reach = std::sqrt(radius * radius - across * across);
        const int corner = int(std::ceil(radius - 0.5 - reach)); // a wide pen is round
        _penColumns.push_back({ corner, penWidth - 1 - corner });
    }
}

// Splits where x turns back, since findColumns takes its extent from the first and last point
// alone. With x at 0, 5, 3 the runs are 0 to 5 and 5 to 3, which share the turning point. Vertical
// steps end no run.
void PixelLine::addLine(std::span<const Point> points)
{
    size_t begin = 0;
    int direction = 0;
    for (size_t i = 1; i < points.size(); ++i) {
        const double step = points[i].x - points[i - 1].x;
        const int turn = (step > 0) - (step < 0);
        if (turn && direction && turn != direction) {
            addRun(points.subspan(begin, i - begin));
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
    if (right < _visible.left() || left > _visible.right())
        return false;
    _firstColumn = int(std::lround(std::max<double>(left, _visible.left())));
    const int lastColumn = int(std::lround(std::min<double>(right, _visible.right())));
    _columns.assign(size_t(std::max(lastColumn - _firstColumn, 0)) + 1, { nowhere, -nowhere });

    // Rows outside move to the edge of _visible, so addArea still knows the line's side. The
    // margin hides them: with a view from row 0, a pen of 4 puts them on rows -4 to -1.
    const auto add = [this](int x, double from, double to) {
        const double top = _visible.top();
        const double bottom = _visible.bottom();
        Column& column = _columns[size_t(x - _firstColumn)];
        column.top = std::min(column.top, int(std::lround(std::clamp(std::min(from, to), top, bottom))));
        column.bottom
            = std::max(column.bottom, int(std::lround(std::clamp(std::max(from, to), top, bottom))));
    };
    for (size_t i = 0; i < points.size(); ++i) {
        const Point& end = points[i];
        const Point& start = points[i ? i - 1 : 0];
        // Stopping one column beyond the edge keeps a far point from passing for one in the edge
        // column, where its own y would count.
        const int startX = int(std::lround(std::clamp<double>(start.x, _firstColumn - 1, lastColumn + 1)));
        const int endX = int(std::lround(std::clamp<double>(end.x, _firstColumn - 1, lastColumn + 1)));
        if (startX == endX) {
            if (endX >= _firstColumn && endX <= lastColumn)
                add(endX, start.y, end.y);
            continue;
        }
        const double slope = (end.y - start.y) / (end.x - start.x);
        const auto height = [&](double x) {
            return std::clamp(
                start.y + (x - start.x) * slope, std::min(start.y, end.y), std::max(start.y, end.y));
        };
        const int first = std::max(std::min(startX, endX), _firstColumn);
        const int last = std::min(std::max(startX, endX), lastColumn);
        for (int x = first; x <= last; ++x) {
            // Steep lines meet the next column's rows without sharing one.
            const double half = std::fabs(slope) > 1 ? 0.5 - 0.5 / std::fabs(slope) : 0;
            // At slope 3, half is 1/3: a line through the origin covers rows 29 to 31 in column 10
            // and 32 to 34 in column 11.
            add(x, x == startX ? start.y : height(x - half), x == endX ? end.y : height(x + half));
        }
    }
    return true;
}

// Expects columns from left to right, as it compares only with the last bar: row 5 in columns 3, 4
// and 5 becomes one rectangle.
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
    ++_runs;
    const int count = int(_columns.size());
    for (int x = 0; x < count + _penWidth - 1; ++x) {
        Column covered { nowhere, -nowhere };
        // The limits keep x - pen inside _columns: 10 columns and a pen of 4 give 13 bars' worth,
        // the last from pen column 3 alone.
        for (int pen = std::max(0, x - count + 1); pen < _penWidth && pen <= x; ++pen) {
            const Column& line = _columns[size_t(x - pen)];
            // Adding a pen offset to nowhere could overflow.
            if (line.top == nowhere)
                continue;
            covered.top = std::min(covered.top, line.top + _penColumns[size_t(pen)].top);
            covered.bottom = std::max(covered.bottom, line.bottom + _penColumns[size_t(pen)].bottom);
        }
        addBar(_firstColumn + x, covered);
    }
}

// The pattern runs on across corners, as left carries the rest of the current dash or gap into the
// next segment. With dash 4 and gap 2, a line of 10 is drawn from 0 to 4 and 6 to 10. One of the
// two must be above zero, or the inner loop would use up no length.
void PixelLine::addDashes(std::span<const Point> points, double dash, double gap)
{
    std::vector<Point> piece;
    bool drawing = true;
    double left = dash;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        Point from = points[i];
        const Point& to = points[i + 1];
        double length = std::hypot(to.x - from.x, to.y - from.y);
        if (drawing)
            piece.push_back(from);
        while (length > left) {
            const double part = left / length;
            from = { from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part };
            length -= left;
            if (drawing) {
                piece.push_back(from);
                addLine(piece);
                piece.clear();
            } else
                piece.push_back(from);
            drawing = !drawing;
            left = drawing ? dash : gap;
        }
        left -= length;
    }
    if (drawing && !points.empty()) {
        piece.push_back(points.back());
        addLine(piece);
    }
}

// Points must go one way in x, since nothing splits them here. With the base at row 100, a line on
// rows 40 to 42 fills 42 to 99, and one on rows 120 to 122 fills 100 to 119. A column where the
// line touches the base gets no bar.
void PixelLine::addArea(std::span<const Point> points, double base)
{
    if (!findColumns(points))
        return;
    const int level = int(std::lround(std::clamp<double>(base, _visible.top(), _visible.bottom())));
    for (int i = 0; i < int(_columns.size()); ++i) {
        const Column& line = _columns[size_t(i)];
        if (line.top == nowhere)
            continue;
        if (line.bottom < level)
            addBar(_firstColumn + i, { line.bottom, level - 1 });
        else if (line.top > level)
            addBar(_firstColumn + i, { level, line.top - 1 });
    }
}
