#pragma once

#include <QRect>

// Where the inside of a window may lie on a screen with that free area. How much the desktop adds around it
// is known only once it is shown, so this is enough for the highest of the usual title bars.
QRect roomOnScreen(const QRect& available);
// The window, moved no further than it must be. Of one that is too large, the left and the top stay in reach.
QRect movedInto(const QRect& room, QRect window);
