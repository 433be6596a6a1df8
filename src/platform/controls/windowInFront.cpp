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

// Wayland does not tell what is minimized. Qt only notices that nothing of it is on the screen any more, as
// of what another program covers.
static bool isMinimized(const QWidget& dialog)
{
    const QWindow& window = *dialog.windowHandle();
    return !window.isExposed() && !window.property(isCovered).toBool();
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
    for (const Qt::WindowType type : { Qt::Dialog, Qt::Window }) {
        for (QWidget* const window : QApplication::topLevelWidgets()) {
            if (window->isVisible() && window->windowType() == type
                && (type == Qt::Window || !isMinimized(*window)))
                return window;
        }
    }
    return nullptr;
}
