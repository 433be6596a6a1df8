#pragma once

#include <QRect>

// Where the inside of a window may lie on a screen with that free area. It leaves enough for the highest of
// the usual title bars, as the real one is known only once the window is shown. Qt says 0 × 0 where there is
// no monitor, as in a remote session that nobody is connected to; the window needs a size all the same.
QRect roomOnScreen(const QRect& available);
// The window, moved no further than it must be. Of one that is too large, the left and the top stay in reach.
QRect movedInto(const QRect& room, QRect window);
