#include "platform/window/PATypingFilter.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QWindow>

PATypingFilter::PATypingFilter()
{
    qApp->installEventFilter(this);
}

// Begins the second anew. Where another program has the keyboard, what she types is not known here, so the
// second waits for her to leave it.
void PATypingFilter::wait()
{
    const bool hasKeyboard = QGuiApplication::applicationState() == Qt::ApplicationActive;
    _pause = hasKeyboard ? QDeadlineTimer(std::chrono::seconds(1)) : QDeadlineTimer(QDeadlineTimer::Forever);
}

bool PATypingFilter::eventFilter(QObject* receiver, QEvent* event)
{
    switch (event->type()) {
    case QEvent::Show:
        if (receiver->isWindowType() && static_cast<QWindow&>(*receiver).isModal())
            wait();
        return false;
    case QEvent::ApplicationActivate:
    case QEvent::ApplicationDeactivate:
        if (!_pause.hasExpired())
            wait();
        return false;
    case QEvent::MouseButtonPress:
        _pause = {}; // she is here, also where the desktop tells of the keyboard only after the press
        return false;
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress: {
        if (!receiver->isWindowType() || _pause.hasExpired())
            return false;
        event->accept(); // or Escape and its like would go on as shortcuts
        // Return and Escape are what an impatient user presses again and again.
        const int key = static_cast<QKeyEvent&>(*event).key();
        if (key != Qt::Key_Return && key != Qt::Key_Enter && key != Qt::Key_Escape)
            wait();
        return true;
    }
    default:
        return false;
    }
}
