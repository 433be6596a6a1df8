#pragma once

#include <QObject>

// Minimizes "Configure" when she brings it back before she has answered a box of the main window: it would
// cover the box, and no window would take a click.
class PAFrontFilter : public QObject {
public:
    PAFrontFilter();

protected:
    bool eventFilter(QObject*, QEvent*) override;
};
