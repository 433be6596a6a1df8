#include "widgets/PKSplitterWidget.h"

#include "core/app/PKApp.h"
#include "widgets/contents/PKImageContent.h"
#include "widgets/interfaceColors.h"
#include "widgets/PKNativeWidgets.h"

#include <algorithm>

PKSplitterWidget::PKSplitterWidget(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
{
    setRootContent(std::make_unique<PKSplitterContent>());
}

void PKSplitterWidget::refresh()
{
    rootContent()->refresh();
    PKCustomWidget::refresh();
}

bool PKSplitterWidget::mouseDown(PKPoint point, unsigned modifiers)
{
    _dragStart = point;
    if (parent())
        parent()->splitterDragBegan();
    return PKCustomWidget::mouseDown(point, modifiers);
}

bool PKSplitterWidget::mouseDrag(PKPoint point)
{
    if (!parent() || !PKApp::current()->homeBase())
        return false;
    const PKRect bar = frame();
    const float position
        = bar.width > bar.height ? bar.y + point.y - _dragStart.y : bar.x + point.x - _dragStart.x;
    // Repaints at once, or the panes would follow only when the pointer rests.
    const PKWeakPointer<PKWidgetBase> panes(parent());
    parent()->splitterMoved(std::round(position));
    if (panes && panes->nativeWidget())
        panes->nativeWidget()->updateNow();
    return true;
}

bool PKSplitterWidget::mouseUp(PKPoint point, unsigned modifiers)
{
    const auto alive = life().watch();
    if (parent())
        parent()->splitterDragEnded();
    return alive && PKCustomWidget::mouseUp(point, modifiers);
}

bool PKSplitterWidget::mouseDoubleClick(PKPoint point, unsigned modifiers)
{
    PKCustomWidget::mouseDoubleClick(point, modifiers);
    raise("doubleclicked");
    return false;
}

PKSplitterContent::PKSplitterContent()
    : _grabber(make<PKImageContent>(*this))
{
    loadGrabber();
}

void PKSplitterContent::loadGrabber()
{
    _grabber.loadNamedImage(_direction == BarDirection::Vertical ? "VertGrabber" : "HorzGrabber",
        PKApp::current()->paletteColor(InterfaceColor::rule));
}

void PKSplitterContent::refresh()
{
    loadGrabber();
    PKBevelContent::refresh();
}

void PKSplitterContent::layout()
{
    const PKRect bar = frame();
    const bool vertical = bar.height > bar.width;
    if (const auto direction = vertical ? BarDirection::Vertical : BarDirection::Horizontal;
        direction != _direction) {
        _direction = direction;
        loadGrabber();
    }

    const PKImage* image = _grabber.image();
    if (!image || image->width() <= 0 || image->height() <= 0) {
        _grabber.setFrame({});
        return;
    }
    const float proportion = image->width() / image->height();
    PKRect place(2, 2, 0, 0);
    if (vertical) {
        place.setWidth(bar.width - 3);
        place.setHeight(place.width / proportion);
        place.y = (bar.height - place.height) / 2;
    } else {
        place.setHeight(bar.height - 3);
        place.setWidth(place.height * proportion);
        place.x = (bar.width - place.width) / 2;
    }
    _grabber.setFrame(place);
}
