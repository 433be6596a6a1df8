#include "platform/controls/roomOnScreen.h"

#include <QGuiApplication>

#include <algorithm>

QRect roomOnScreen(const QRect& available)
{
    constexpr QMargins windowFrame(4, 38, 4, 6);
    // On Wayland no program is told what the desktop keeps for itself. In GNOME that is the panel at the top.
    const int panel = QGuiApplication::platformName().startsWith("wayland") ? 32 : 0;
    const QRect screen = available.isEmpty() ? QRect(0, 0, 1024, 768) : available;
    return screen.marginsRemoved(windowFrame).adjusted(0, panel, 0, 0);
}

QRect movedInto(const QRect& room, QRect window)
{
    window.moveRight(std::min(window.right(), room.right()));
    window.moveBottom(std::min(window.bottom(), room.bottom()));
    window.moveLeft(std::max(window.left(), room.left()));
    window.moveTop(std::max(window.top(), room.top()));
    return window;
}
