#pragma once

#include <QObject>

// Paints all of a window that Wayland exposes, such as one that has gone to the other half of the screen.
// Qt 6.8 would show its last picture again, beside its place.
class PAExposureFilter : public QObject {
public:
    PAExposureFilter();

protected:
    bool eventFilter(QObject*, QEvent*) override;
};
