#include "platform/window/PAExposureFilter.h"

#include <QApplication>
#include <QExposeEvent>
#include <QVariant>
#include <QWidget>
#include <QWindow>

PAExposureFilter::PAExposureFilter()
{
    if (QGuiApplication::platformName().startsWith("wayland"))
        qApp->installEventFilter(this);
}

bool PAExposureFilter::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() != QEvent::Expose)
        return false;
    auto& window = static_cast<QWindow&>(*receiver);
    const QMargins frame = window.frameMargins();
    constexpr const char* paintedFrame = "paintedFrame";
    if (!window.isExposed() || window.property(paintedFrame).value<QMargins>() == frame)
        return false;
    window.setProperty(paintedFrame, QVariant::fromValue(frame));
    // Each part by itself: a window leaves out its lists and texts, which cover it.
    for (QWidget* part : QApplication::allWidgets()) {
        if (part->window()->windowHandle() == &window)
            part->update();
    }
    // With the frame, where a strip of the last picture would stay.
    QExposeEvent all(QRect(QPoint(), window.size()).marginsAdded(frame));
    QCoreApplication::sendEvent(&window, &all);
    return true;
}
