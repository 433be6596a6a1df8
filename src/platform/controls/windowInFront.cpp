#include "platform/controls/windowInFront.h"

#include <QApplication>
#include <QWidget>
#include <QWindow>

// Passes over a box that was just answered: it still counts as active, and would take the next one with it
// when deleted.
static QWidget* activeWindow()
{
    QWidget* window = QApplication::activeWindow();
    while (window && !window->isVisible())
        window = window->parentWidget();
    return window;
}

QWidget* windowInFront()
{
    QWidget* const active = activeWindow();
    if (QGuiApplication::platformName() == "xcb")
        return active;
    if (QWidget* const dialog = QApplication::activeModalWidget())
        return dialog;
    if (active && active->windowType() == Qt::Dialog) // of several "Configure"
        return active;
    QWidget* outOfSight = nullptr;
    for (const Qt::WindowType type : { Qt::Dialog, Qt::Window }) {
        for (QWidget* const window : QApplication::topLevelWidgets()) {
            if (!window->isVisible() || window->windowType() != type)
                continue;
            if (type == Qt::Window || window->windowHandle()->isExposed())
                return window;
            outOfSight = window;
        }
    }
    return outOfSight; // such as the wizard, which has no main window yet
}
