#include "platform/window/PATypingFilter.h"

#include <QGuiApplication>
#include <QKeyEvent>

PATypingFilter::PATypingFilter()
{
    wait();
    qApp->installEventFilter(this);
}

void PATypingFilter::wait()
{
    _pause.setRemainingTime(std::chrono::seconds(1));
}

bool PATypingFilter::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() == QEvent::ApplicationActivate)
        wait(); // what she has typed in the other program until now is not known here
    if (_pause.hasExpired() || !receiver->isWindowType())
        return false;
    switch (event->type()) {
    case QEvent::ShortcutOverride:
        event->accept(); // so Escape and its like come as keys, too
        return true;
    case QEvent::KeyPress: {
        // Return is what an impatient user presses again and again.
        const int key = static_cast<QKeyEvent&>(*event).key();
        if (key != Qt::Key_Return && key != Qt::Key_Enter)
            wait();
        return true;
    }
    default:
        return false;
    }
}
