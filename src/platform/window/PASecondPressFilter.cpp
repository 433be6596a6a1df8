#include "platform/window/PASecondPressFilter.h"

#include <QApplication>
#include <QMouseEvent>

#include <utility>

PASecondPressFilter::PASecondPressFilter()
{
    qApp->installEventFilter(this);
}

// Drops a second press before its window looks for a widget. The window hears of it as a press and as a
// double click: after the press alone, the widget that was laid bare would keep the mouse until the next
// click.
bool PASecondPressFilter::eventFilter(QObject* receiver, QEvent* event)
{
    const bool isForWindow = receiver->isWindowType();
    switch (event->type()) {
    case QEvent::MouseButtonPress: {
        const auto& press = static_cast<QMouseEvent&>(*event);
        if (isForWindow)
            return _drops = press.flags() & Qt::MouseEventCreatedDoubleClick && hasTakerGone();
        if (receiver->isWidgetType())
            noteTaker(static_cast<QWidget&>(*receiver), press);
        return false;
    }
    case QEvent::MouseButtonDblClick:
        return isForWindow && _drops;
    case QEvent::MouseButtonRelease:
        return isForWindow && std::exchange(_drops, false);
    default:
        return false;
    }
}

// Hears of a press from each widget that it is offered to; the last of them takes it. A menu also gets the
// press beside it, which closes it.
void PASecondPressFilter::noteTaker(QWidget& widget, const QMouseEvent& press)
{
    const bool isBeside = !widget.rect().contains(press.position().toPoint());
    _taker = isBeside ? std::nullopt : std::optional<QPointer<QWidget>>(&widget);
}
