/*
 * Thins a stream of points to what a plot can show. An added point is clipped against the plot and
 * gathered into its pixel column; the column is written out when x changes or the piece ends. The
 * finished line is moved out, so finishing comes last.
 */
#include "charts/contents/plots/PolylineBuilder.h"

#include "widgets/contents/PKDrawingContext.h"

#include <algorithm>
#include <utility>

// Width and height of this rectangle are the last column and row, 99 for a plot of 100, hence the
// inclusive tests against them.
PolylineBuilder::PolylineBuilder(PKSize plot, bool outlinesArea)
    : _plot(0, 0, plot.width - 1, plot.height - 1)
    , _outlinesArea(outlinesArea)
    , _previous(noPoint)
    , _columnEnd(noPoint)
{
}

bool PolylineBuilder::isInside(PKPoint point) const
{
    return point.x >= 0 && point.x <= _plot.width && point.y >= 0 && point.y <= _plot.height;
}

void PolylineBuilder::add(PKPoint point)
{
    const PKPoint from = std::exchange(_previous, point);
    if (from == noPoint)
        _stretches.push_back({ point, {} });
    else
        _stretches.back().unionWith({ point, {} });
    if (isInside(point) && (isInside(from) || from == noPoint)) {
        addVisible(point);
        return;
    }

    // For clipping, the width and height carry the end point of the segment, not a size.
    PKRect segment(from.x, from.y, point.x, point.y);
    if (from != noPoint && _plot.clipLine(segment)) {
        // A line that comes back in begins a new piece, or it would be joined straight to where it
        // left.
        if (!isInside(from) && !_outlinesArea)
            endPiece();
        addVisible({ std::round(segment.x), std::round(segment.y) });
        addVisible({ std::round(segment.width), std::round(segment.height) });
    }
    // A point of an area at (40, -15) is pinned to the edge at (40, 0).
    if (_outlinesArea && (point.y < 0 || point.y > _plot.height))
        addVisible({ std::max(0.0f, std::min(point.x, _plot.width)), point.y < 0 ? 0 : _plot.height });
}

void PolylineBuilder::addVisible(PKPoint point)
{
    if (point.x != _columnEnd.x) {
        flushColumn();
        append(point);
        _columnTop = _columnBottom = point.y;
    } else if (point.y < _columnTop)
        _columnTop = point.y;
    else if (point.y > _columnBottom)
        _columnBottom = point.y;
    _columnEnd = point;
}

void PolylineBuilder::flushColumn()
{
    if (_columnEnd == noPoint || _columnTop == _columnBottom)
        return;
    // The nearer end first: dashes are measured along the line.
    const bool downwards = _points.back().y <= _columnEnd.y;
    append({ _columnEnd.x, downwards ? _columnTop : _columnBottom });
    append({ _columnEnd.x, downwards ? _columnBottom : _columnTop });
    // A column entered at 5 that visits 9 and 2 and is left at 6 becomes 5, 2, 9, 6, so the next
    // segment starts from the right height.
    append(_columnEnd);
}

void PolylineBuilder::append(PKPoint point)
{
    const size_t count = _points.size();
    if (count && _points.back() == point)
        return;
    // Only a level run that keeps its direction is merged; one that turns back keeps its turning
    // point.
    const bool continuesRun = count > 1 && _points[count - 1].y == point.y && _points[count - 2].y == point.y
        && (_points[count - 2].x < _points[count - 1].x) == (_points[count - 1].x < point.x);
    if (continuesRun)
        _points.back() = point;
    else
        _points.push_back(point);
}

void PolylineBuilder::endPiece()
{
    flushColumn();
    // Without a pending column nothing was drawn since the last break, and a second separator
    // would make an empty piece.
    if (std::exchange(_columnEnd, noPoint) == noPoint)
        return;
    const PKPoint last = _points.back();
    const bool isLone = _points.size() == 1 || _points[_points.size() - 2] == noPoint;
    if (isLone && !_outlinesArea) // a line needs two ends to be seen
        _points.push_back({ last.x < _plot.width ? last.x + 1 : last.x - 1, last.y });
    _points.push_back(noPoint);
}

void PolylineBuilder::breakLine()
{
    endPiece();
    _previous = noPoint;
}

std::vector<PKPoint> PolylineBuilder::finish()
{
    endPiece();
    if (!_points.empty())
        _points.pop_back();
    return std::move(_points);
}
