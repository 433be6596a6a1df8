#include "platform/window/PAClickFilter.h"

#include <QApplication>
#include <QMenu>
#include <QStyleHints>

#include <cmath>
#include <utility>

namespace {
constexpr double wayOfAClick = 4; // in pixels

bool isWithin(double reach, QPointF way)
{
    return std::abs(way.x()) <= reach && std::abs(way.y()) <= reach;
}
} // namespace

PAClickFilter::PAClickFilter()
{
    qApp->installEventFilter(this);
}

// Decides before the window looks for a widget. The window hears of a second press twice, as a press and as a
// double click. Both are dropped: with one of them, the widget that was laid bare would keep the mouse until
// the next click.
bool PAClickFilter::eventFilter(QObject* receiver, QEvent* event)
{
    if (!receiver->isWindowType()) {
        if (event->type() == QEvent::MouseButtonPress && receiver->isWidgetType())
            noteTaker(static_cast<QWidget&>(*receiver), static_cast<QMouseEvent&>(*event));
        return false;
    }
    switch (event->type()) {
    case QEvent::MouseButtonPress:
        notePress(static_cast<QMouseEvent&>(*event));
        return _isDropped;
    case QEvent::MouseButtonDblClick:
        return _isDropped;
    case QEvent::MouseMove: {
        const auto& move = static_cast<QMouseEvent&>(*event);
        return move.buttons() && (_isDropped || !isDrag(move));
    }
    case QEvent::MouseButtonRelease: {
        auto& release = static_cast<QMouseEvent&>(*event);
        if (!isDrag(release)) {
            const QPointF inWindow = release.position() + _place - release.globalPosition();
            release.point(0) = QMouseEvent(release.type(), inWindow, _place, release.button(),
                release.buttons(), release.modifiers(), release.pointingDevice())
                                   .point(0);
        }
        return std::exchange(_isDropped, false);
    }
    default:
        return false;
    }
}

void PAClickFilter::notePress(const QMouseEvent& press)
{
    _isSecond = isSecondPress(press);
    _isDropped = _isSecond && (hasTakerGone() || hasMenuOpened());
    if (!_isSecond) {
        _taker.reset();
        _popup = QApplication::activePopupWidget();
    }
    _isDrag = _isDrag && press.buttons() != press.button(); // goes on while another button is pressed
    _place = press.globalPosition();
    _time = press.timestamp();
    _button = press.button();
}

// Counts by itself: where a dialog has closed between two presses, Qt may take them for single clicks on two
// windows. A press beside a menu may come twice, to the menu and to the window behind it, at the same time.
bool PAClickFilter::isSecondPress(const QMouseEvent& press) const
{
    const quint64 interval = QApplication::doubleClickInterval();
    return !_isSecond && !_isDrag && press.button() == _button && press.timestamp() > _time
        && press.timestamp() - _time < interval
        && isWithin(QGuiApplication::styleHints()->touchDoubleTapDistance(), press.globalPosition() - _place);
}

// Hears of a press from each widget that it is offered to; the last of them takes it. A menu also gets the
// press beside it, which closes it.
void PAClickFilter::noteTaker(QWidget& widget, const QMouseEvent& press)
{
    if (widget.rect().contains(press.position().toPoint()))
        _taker = &widget;
}

// Asks for menus only: the list of a combo box ignores the rest of a double click by itself.
bool PAClickFilter::hasMenuOpened() const
{
    const QWidget* const popup = QApplication::activePopupWidget();
    return popup != _popup && qobject_cast<const QMenu*>(popup);
}

bool PAClickFilter::isDrag(const QMouseEvent& event)
{
    return _isDrag = _isDrag || !isWithin(wayOfAClick, event.globalPosition() - _place);
}
