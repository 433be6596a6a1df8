/*
 * Remembers the widget that a drag entered last. When that very widget is hidden, it is told that
 * the drag has left, and the drag is cancelled.
 */
#include "platform/window/PADragFilter.h"

#include <QApplication>
#include <QDrag>
#include <QDragLeaveEvent>

PADragFilter::PADragFilter()
{
    qApp->installEventFilter(this);
}

bool PADragFilter::eventFilter(QObject* receiver, QEvent* event)
{
    switch (event->type()) {
    case QEvent::DragEnter:
        if (receiver->isWidgetType())
            _underMouse = receiver;
        return false;
    case QEvent::DragLeave:
    case QEvent::Drop:
        _underMouse = nullptr;
        return false;
    case QEvent::Hide:
        if (receiver == _underMouse) {
            QDragLeaveEvent leave; // has the toolkit forget the widget, also where another program drags
            // The leave passes through this filter as well, which clears _underMouse.
            QCoreApplication::sendEvent(receiver, &leave);
            QDrag::cancel();
        }
        return false;
    default:
        return false;
    }
}
