/*
 * Outside X11, checks each window that gets the focus against the modal box that is open, if any.
 */
#include "platform/window/PAFrontFilter.h"

#include <QApplication>
#include <QWidget>
#include <QWindow>

PAFrontFilter::PAFrontFilter()
{
    if (QGuiApplication::platformName() != "xcb")
        qApp->installEventFilter(this);
}

// Climbs from the box through its parents; a box that is the window's own counts, and no box gives
// false.
static bool belongsTo(const QWidget* box, const QWindow& window)
{
    while (box && box->windowHandle() != &window)
        box = box->parentWidget();
    return box;
}

bool PAFrontFilter::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() != QEvent::FocusIn || !receiver->isWindowType())
        return false;
    auto& window = static_cast<QWindow&>(*receiver);
    const QWidget* const box = QApplication::activeModalWidget();
    if (box && window.type() == Qt::Dialog && !window.isModal() && !belongsTo(box, window))
        window.showMinimized();
    return false;
}
