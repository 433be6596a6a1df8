#include "platform/window/PAExposureFilter.h"

#include <QApplication>
#include <QExposeEvent>
#include <QWidget>
#include <QWindow>

PAExposureFilter::PAExposureFilter()
{
    if (QGuiApplication::platformName().startsWith("wayland"))
        qApp->installEventFilter(this);
}

bool PAExposureFilter::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() != QEvent::Expose || !event->spontaneous())
        return false;
    auto& window = static_cast<QWindow&>(*receiver);
    if (!window.isExposed())
        return false;
    // Each part by itself: a window leaves out its lists and texts, which cover it.
    for (QWidget* part : QApplication::allWidgets()) {
        if (part->window()->windowHandle() == &window)
            part->update();
    }
    // With the frame, where a strip of the last picture would stay.
    QExposeEvent all(QRect(QPoint(), window.size()).marginsAdded(window.frameMargins()));
    QCoreApplication::sendEvent(&window, &all);
    return true;
}
