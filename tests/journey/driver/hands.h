#pragma once

#include "journey/driver/eyes.h"

#include <QKeyCombination>

class QMimeData;

// Mouse and keyboard, fed in where the window system would: Qt itself finds the widget under the pointer, the
// one with the focus, a shortcut, and what a dialog blocks. For the thread of the user interface. A gesture
// is made in one go, so nothing moves under it; where it opens a dialog or a menu, it returns after that.

// Scrolls there and activates its window. False while it is not there, disabled or covered.
bool reach(const FoundSpot&);
bool activate(QWidget* window); // false until it is active

void moveMouseTo(const Spot&);
void clickAt(const Spot&, Qt::MouseButton = Qt::LeftButton);
void doubleClickAt(const Spot&);
void dragMouse(const Spot& from, const Spot& to);
bool dropAt(const Spot&, const QMimeData&); // whether it was taken

void pressKey(QKeyCombination);
void typeText(const QString&);
