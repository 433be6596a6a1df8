/*
 * Turns mouse events into moves of the map, of the pane's cursor and of the transient selection.
 * mouseDown chooses between panning and grabbing the marker and keeps the choice in _gesture;
 * mouseDrag acts on it, and mouseUp ends it or takes the press for a click that pins or frees the
 * cursor. setCursorFromPoint goes from a pixel to an elapsed time, updateCursorMarker from the
 * pane's cursor back to a pixel. A notice may cost the panel its life, so after a helper has
 * answered false no member may be touched.
 */
#include "panels/map/PKMapPanel.h"

#include "charts/PKChartPane.h"
#include "core/app/PKNotices.h"
#include "widgets/contents/PKTableContent.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>
#include <cmath>

namespace {
// A chart may have time or distance on either of its axes.
uint32_t rowAtCursor(const PKWorkoutDocument& workout, const PKDataFrame& frame, const PKChartCursor& cursor)
{
    // Time is tried before distance, and for each the x axis before the y axis. Without a usable
    // value for either, the result is noIndex.
    for (const std::string_view channel : { Channel::elapsedtime, Channel::elapseddistance }) {
        const PKUnits& units = workout.unitsForVariable(channel);
        const double shown = units.hasKey(cursor.xUnitsKey) ? cursor.x
            : units.hasKey(cursor.yUnitsKey)                ? cursor.y
                                                            : missingValue;
        const PKVector* const values = frame.findVector(channel);
        if (values && !isMissingValue(shown))
            return values->findLastAtOrBelow(units.fromDisplay(shown));
    }
    return noIndex;
}

double sampleAt(const PKDataFrame& frame, std::string_view channel, uint32_t row)
{
    const PKVector* const values = frame.findVector(channel);
    return values ? values->valueAt(row) : missingValue;
}
} // namespace

void PKMapPanel::updateCursorMarker()
{
    // The old place is invalidated while the marker still has its frame, the new one after place;
    // otherwise the old picture would remain.
    if (_cursorMarker.isVisible())
        invalidateContent(&_cursorMarker);
    _cursorMarker.setVisible(false);
    const auto frame = _mosaic ? _document->findDataFrame(Channel::latitude) : nullptr;
    if (!frame)
        return;
    const uint32_t row = rowAtCursor(*_document, *frame, pane().cursor());
    const PKLatLon position { sampleAt(*frame, Channel::latitude, row),
        sampleAt(*frame, Channel::longitude, row) };
    // mouseDown takes this time as the fixed end of a selection when the marker is grabbed.
    _markerTime = sampleAt(*frame, Channel::elapsedtime, row);
    if (!position.isPosition())
        return;
    _cursorMarker.place(_view.project(worldPoint(position)), pane().isCursorTracking());
    invalidateContent(&_cursorMarker);
}

bool PKMapPanel::notify(int noticeFlags)
{
    // The watch is taken before the notice and is a local, so it can be read even when a receiver
    // has deleted the panel.
    const auto alive = life().watch();
    pane().sendNotice(noticeFlags);
    return bool(alive);
}

bool PKMapPanel::setCursorFromPoint(PKPoint point)
{
    const auto frame = _mosaic ? _document->findDataFrame(Channel::longitude) : nullptr;
    if (!frame)
        return true;
    const auto [latitude, longitude] = _view.positionAt(point);
    const auto row = uint32_t(frame->nearestRowToPosition(latitude, longitude));
    // The cursor is set by time, so a nearest row without one clears it. The notice goes out in
    // both cases.
    if (const double time = sampleAt(*frame, Channel::elapsedtime, row); isMissingValue(time))
        pane().clearCursor();
    else
        pane().setCursor({ time, std::string(UnitsKey::hhmmss), missingValue, {} });
    return notify(Notice::cursorChanged);
}

bool PKMapPanel::clearSelection()
{
    if (!_document->transientRange())
        return true;
    _document->setTransientRange(missingValue, missingValue);
    return notify(Notice::rangesChanged);
}

bool PKMapPanel::selectUpTo(PKPoint point)
{
    if (!setCursorFromPoint(point))
        return false;
    const double time = pane().cursor().x;
    if (isMissingValue(time) || isMissingValue(_selectionAnchorTime)
        || nearlyEqual(time, _selectionAnchorTime))
        return true;
    // The range is given as start and length, so dragging backwards works too: anchor 300 and time
    // 240 give start 240 and length 60.
    _document->setTransientRange(
        std::min(time, _selectionAnchorTime), std::fabs(time - _selectionAnchorTime));
    const auto range = std::dynamic_pointer_cast<PKWorkoutRangeItem>(_document->transientRange());
    return !range || !range->updateMetrics(*_document) || notify(Notice::transientRangeChanged);
}

void PKMapPanel::panTo(PKPoint point)
{
    const PKPoint from = std::exchange(_panPoint, point);
    if (!_box)
        return;
    const double pixels = _view.pixelsPerWorldPixel();
    // The box moves against the pointer, so the ground follows it. At zoom 2 and scale 1, a drag
    // of 100 pixels to the right moves the box by -100 / 4 = -25 world pixels.
    _box->moveBy((from.x - point.x) / pixels, (from.y - point.y) / pixels);
    relayout();
}

bool PKMapPanel::mouseMove(PKPoint point)
{
    PKCustomWidget::mouseMove(point);
    if (pane().isCursorTracking())
        setCursorFromPoint(point);
    return true;
}

void PKMapPanel::contentMouseDown(PKPoint, unsigned, PKContent& content)
{
    if (const auto* cell = dynamic_cast<PKTableCellHyperlinkContent*>(&content);
        cell && !cell->link().empty())
        PKApp::current()->openUrl(cell->link());
}

bool PKMapPanel::mouseDown(PKPoint point, unsigned modifiers)
{
    const auto alive = life().watch();
    PKCustomWidget::mouseDown(point, modifiers);
    // The order matters: the base class may have led to the panel's end, so alive is tested before
    // any member. A tracking cursor then goes to the pressed point, while with a pinned one the
    // press drops the selection.
    if (!alive || !_mosaic || !(pane().isCursorTracking() ? setCursorFromPoint(point) : clearSelection()))
        return true;
    _pressPoint = _panPoint = point;
    _gesture = _cursorMarker.isGrabbedAt(point) ? Gesture::MarkerPressed : Gesture::Pan;
    if (_gesture == Gesture::MarkerPressed) {
        // Stored before clearSelection, after whose notice the panel may be gone.
        _selectionAnchorTime = _markerTime;
        clearSelection();
    }
    return true;
}

bool PKMapPanel::mouseDrag(PKPoint point)
{
    // Until the pointer leaves the pressed pixel, a press on the marker can still end as a click.
    if (_gesture == Gesture::MarkerPressed && point != _pressPoint)
        _gesture = Gesture::MarkerDragged;
    if (_gesture == Gesture::Pan)
        panTo(point);
    else if (_gesture == Gesture::MarkerDragged) {
        // The cursor tracks for as long as the selection is dragged; mouseUp pins it again.
        pane().setCursorTracking(true);
        selectUpTo(point);
    }
    return true;
}

bool PKMapPanel::mouseUp(PKPoint point, unsigned modifiers)
{
    PKCustomWidget::mouseUp(point, modifiers);
    // Reset before the notices below, after which the member may no longer exist.
    const Gesture gesture = std::exchange(_gesture, Gesture::None);
    if (gesture == Gesture::MarkerDragged) {
        pane().setCursorTracking(false);
        if (selectUpTo(point))
            notify(Notice::rangesChanged);
    } else if (gesture != Gesture::None) {
        // A press that ends at most one pixel away on each axis is a click; a longer pan leaves
        // the tracking as it was.
        if (std::fabs(point.x - _pressPoint.x) <= 1 && std::fabs(point.y - _pressPoint.y) <= 1)
            pane().setCursorTracking(!pane().isCursorTracking());
        if (pane().isCursorTracking())
            setCursorFromPoint(point);
        else
            notify(Notice::cursorChanged); // a pinned cursor looks different, in the charts too
    }
    return true;
}
