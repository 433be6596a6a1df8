/*
 * Notes key and time of the last release that a window heard. A press of the same key and moment
 * is swallowed and sent again as a marked copy.
 */
#include "platform/window/PAHeldKeyFilter.h"

#include <QGuiApplication>

PAHeldKeyFilter::PAHeldKeyFilter()
{
    if (QGuiApplication::platformName() == "xcb")
        qApp->installEventFilter(this);
}

bool PAHeldKeyFilter::eventFilter(QObject* receiver, QEvent* event)
{
    if (!receiver->isWindowType())
        return false;
    switch (event->type()) {
    case QEvent::KeyRelease:
        _key = static_cast<QKeyEvent&>(*event).key();
        _time = static_cast<QKeyEvent&>(*event).timestamp();
        return false;
    case QEvent::ShortcutOverride: {
        // Escape is a shortcut of dialogs, which would take the repeat for a new press. So it comes as a key.
        const auto& key = static_cast<QKeyEvent&>(*event);
        const bool isTaken = key.key() == Qt::Key_Escape && isUnmarkedRepeat(key);
        if (isTaken)
            event->accept();
        return isTaken;
    }
    case QEvent::KeyPress: {
        const auto& key = static_cast<QKeyEvent&>(*event);
        if (!isUnmarkedRepeat(key))
            return false;
        QKeyEvent repeat(key.type(), key.key(), key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(),
            key.nativeModifiers(), key.text(), true, quint16(key.count()), key.device());
        repeat.setTimestamp(key.timestamp());
        // The copy comes through this filter again, and passes because it is already marked.
        QCoreApplication::sendEvent(receiver, &repeat);
        // Whoever sent the press must learn what became of the copy, as the press itself goes no
        // further.
        event->setAccepted(repeat.isAccepted());
        return true;
    }
    default:
        return false;
    }
}

bool PAHeldKeyFilter::isUnmarkedRepeat(const QKeyEvent& press) const
{
    // After a release at 5000, the same key pressed at 5000 is a repeat, and at 5030 a new press.
    return !press.isAutoRepeat() && press.key() == _key && press.timestamp() == _time;
}
