#pragma once

#include <QRect>

// Where the inside of a window may lie on a screen with that free area. It leaves enough for the highest of
// the usual title bars, as the real one is known only once the window is shown.
QRect roomOnScreen(const QRect& available);
// The window, moved no further than it must be. Of one that is too large, the left and the top stay in reach.
QRect movedInto(const QRect& room, QRect window);
