#pragma once

class QWidget;

// What a new dialog belongs to, so that it stays in front of it: the dialog that is open, also "Configure"
// unless that is minimized, or else the main window. On X11 it is the window with the keyboard, if that is
// ours. There a dialog without a parent stays in front, too, while one with a parent would bring that before
// the program that she uses.
QWidget* windowInFront();

// The property of a window that went out of sight while she was in another program
inline constexpr const char* isCovered = "isCovered";
