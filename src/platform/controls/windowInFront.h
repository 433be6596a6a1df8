#pragma once

class QWidget;

// What a new dialog belongs to, so that it stays in front of it: the dialog that is open, also "Configure",
// or else the main window. A "Configure" that is not on the screen may be minimized, which Wayland does not
// tell, and would hide the box. On X11 it is the window with the keyboard, if that is ours. There a dialog
// without a parent stays in front, too, while one with a parent would bring that before the program that she
// uses.
QWidget* windowInFront();
