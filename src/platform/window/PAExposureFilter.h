#pragma once

#include <QObject>

// On Wayland, paints all of a window anew that is exposed with a frame of another size, such as one that has
// gone to the other half of the screen. Qt 6.8 would show its last picture again, beside its place.
class PAExposureFilter : public QObject {
public:
    PAExposureFilter();

protected:
    bool eventFilter(QObject*, QEvent*) override;
};
