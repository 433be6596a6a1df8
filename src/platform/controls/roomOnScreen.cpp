#include "platform/controls/roomOnScreen.h"

#include <algorithm>

QRect roomOnScreen(const QRect& available)
{
    constexpr QMargins windowFrame(4, 38, 4, 6);
    return available.marginsRemoved(windowFrame);
}

QRect movedInto(const QRect& room, QRect window)
{
    window.moveRight(std::min(window.right(), room.right()));
    window.moveBottom(std::min(window.bottom(), room.bottom()));
    window.moveLeft(std::max(window.left(), room.left()));
    window.moveTop(std::max(window.top(), room.top()));
    return window;
}
