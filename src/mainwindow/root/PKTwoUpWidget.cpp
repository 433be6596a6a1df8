/*
 * Lays out two views with a splitter between them, and gives the whole area to one when the other
 * is missing or has too little room. Calls such as setPaneSize change the panes' sizes and ask for
 * a layout; layoutContent then shares out the room and decides which views show. A pane's size is
 * the current one, while savedSize remembers the last division that showed both, for expand to
 * return to. "changed" tells that a pane collapsed, came back or was dragged.
 */
#include "mainwindow/root/PKTwoUpWidget.h"

#include "mainwindow/lineHeights.h"
#include "widgets/PKSplitterWidget.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr float splitterLines = 0.58333f;
constexpr float leastPaneLines = 5;
} // namespace

PKTwoUpWidget::PKTwoUpWidget(PKCustomWidget* parent, Orientation orientation, Resizing resizing)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _orientation(orientation)
    , _resizing(resizing)
    , _thickness(std::round(lineHeights(splitterLines)))
    , _minimumSize(std::round(lineHeights(leastPaneLines)))
    , _splitter(make<PKSplitterWidget>("splitter"))
{
}

void PKTwoUpWidget::setName(std::string_view name)
{
    PKCustomWidget::setName(name);
    // The splitter shares the name, so its own actions reach the handlers that are registered for
    // the split.
    _splitter.setName(name);
}

float PKTwoUpWidget::room() const
{
    return (_orientation == Orientation::SideBySide ? size().width : size().height) - _thickness;
}

PKRect PKTwoUpWidget::strip(float start, float length) const
{
    return _orientation == Orientation::SideBySide ? PKRect(start, 0, length, size().height)
                                                   : PKRect(0, start, size().width, length);
}

void PKTwoUpWidget::setView(Side side, PKWidgetBase* view)
{
    Pane& pane = _panes[side];
    // Null is not skipped: the pane also reads null once its view was deleted, and the other view
    // must still be given the room.
    if (view && view == pane.view.get())
        return;
    if (pane.view)
        pane.view->setVisible(false);
    pane.view = view;
    relayout(true);
}

void PKTwoUpWidget::setSecondView(PKWidgetBase* view)
{
    const PKWeakPointer<PKWidgetBase> before = _panes[second].view;
    if (view == before.get())
        return;
    if (before)
        before->raise("hide");
    setView(second, view);
    if (view)
        view->raise("show");
}

void PKTwoUpWidget::setPaneSize(Side side, float size)
{
    _panes[side].size = std::max(0.f, std::round(size));
    otherPane(side).size = std::max(0.f, room() - _panes[side].size);
    relayout();
}

void PKTwoUpWidget::setSplitRatio(float ratio)
{
    // Without room the ratio is kept as sizes that add up to 1: 0.3 is stored as 0.3 and 0.7, and
    // a proportional split makes the first pane 180 once the room is 600.
    const float whole = room() > 0 ? room() : 1;
    _panes[first].size = whole * std::clamp(ratio, 0.f, 1.f);
    _panes[second].size = whole - _panes[first].size;
    relayout();
}

bool PKTwoUpWidget::isCollapsed(Side side) const
{
    const Pane& pane = _panes[side];
    return (pane.view && !pane.view->isVisible()) || pane.size < _minimumSize;
}

void PKTwoUpWidget::collapse(Side side)
{
    if (!hasBothViews() || isCollapsed(side))
        return;
    // Makes sure that one pane stays open, and does nothing if the other already is. Setting the
    // size to 0 leaves savedSize alone, so expand can find it.
    expand(side == first ? second : first);
    setPaneSize(side, 0);
    raise("changed");
}

void PKTwoUpWidget::expand(Side side)
{
    if (!hasBothViews() || !isCollapsed(side) || room() <= 0)
        return;
    for (Pane& pane : _panes)
        pane.size = pane.savedSize;
    distributeSizes();
    // The saved size may be under the minimum, or be squeezed below it by a smaller room, and the
    // layout would then collapse the pane again.
    setPaneSize(side, std::max(_panes[side].size, _minimumSize));
    raise("changed");
}

void PKTwoUpWidget::splitterDragBegan()
{
    _isDragging = true;
    _firstSizeBeforeDrag = firstSize();
}

void PKTwoUpWidget::splitterDragEnded()
{
    _isDragging = false;
    if (firstSize() == _firstSizeBeforeDrag) // it was only a click
        return;
    relayout();
    raise("changed", dragged);
}

void PKTwoUpWidget::distributeSizes()
{
    if (_resizing == Resizing::InProportion) {
        // Sizes of 100 and 300 in a room of 600 make the first pane 150; two zeros make it half
        // the room.
        const float both = firstSize() + secondSize();
        _panes[first].size = std::round(room() * (both > 0 ? firstSize() / both : 0.5f));
    }
    otherPane(keptSide()).size = std::max(0.f, room() - keptSize());
}

void PKTwoUpWidget::layoutContent()
{
    // A new size of the widget can also collapse a pane or bring it back, so the states are
    // compared around the layout.
    const std::pair before(isFirstCollapsed(), isSecondCollapsed());
    _splitter.setVisible(hasBothViews() && room() > 0);
    if (hasBothViews())
        placeViews();
    else
        showAlone(_panes[first].view ? first : second);
    if (before != std::pair(isFirstCollapsed(), isSecondCollapsed()))
        raise("changed");
}

void PKTwoUpWidget::placeViews()
{
    if (room() <= 0) {
        for (Pane& pane : _panes)
            pane.view->setVisible(false);
        return;
    }
    distributeSizes();
    // Tested first, so when both panes are too small the first view is the one that stays.
    if (secondSize() < _minimumSize)
        return showAlone(first);
    if (firstSize() < _minimumSize)
        return showAlone(second);

    _panes[first].view->setFrame(strip(0, firstSize()));
    _splitter.setFrame(strip(firstSize(), _thickness));
    _panes[second].view->setFrame(strip(firstSize() + _thickness, secondSize()));
    for (Pane& pane : _panes) {
        if (!pane.view->isVisible())
            pane.view->setVisible(true);
        // Sizes passed through in a drag are not saved, so a pane that was dragged to the edge can
        // still come back at its former size.
        if (!_isDragging)
            pane.savedSize = pane.size;
    }
}

void PKTwoUpWidget::showAlone(Side side)
{
    // The splitter shrinks to nothing and stays visible: hiding it would end a drag, which may yet come back
    // from the edge.
    _splitter.setFrame(strip(0, 0));
    if (const auto& other = otherPane(side).view)
        other->setVisible(false);
    if (const auto& view = _panes[side].view) {
        view->setFrame(bounds());
        if (!view->isVisible())
            view->setVisible(true);
    }
}
