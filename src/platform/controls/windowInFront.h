#pragma once

#include <QObject>

class QWidget;

// What a new dialog belongs to, so that it stays in front of it: the dialog that is open, also "Configure",
// or else the main window. A "Configure" that is not on the screen may be minimized, which Wayland does not
// tell, and would hide the box. On X11 it is the window with the keyboard, if that is ours. There a dialog
// without a parent stays in front, too, while one with a parent would bring that before the program that she
// uses.
QWidget* windowInFront();

// Minimizes "Configure" when she brings it back before she has answered a box of the main window: it would
// cover the box, and no window would take a click.
class PAFrontFilter : public QObject {
public:
    PAFrontFilter();

protected:
    bool eventFilter(QObject*, QEvent*) override;
};
