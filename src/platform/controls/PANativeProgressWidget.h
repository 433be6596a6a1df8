/*
 * Declares a progress bar that does its own painting, and the peer through which its value and
 * range are set.
 */
#pragma once

#include "platform/controls/PANativePeer.h"

#include <QProgressBar>

// Flat, like the fields
class PAProgressWindow : public QProgressBar {
public:
    using QProgressBar::QProgressBar;

protected:
    void paintEvent(QPaintEvent*) override;
};

class PANativeProgressWidget : public PANativePeer<PKNativeProgressWidget, PAProgressWindow> {
public:
    // The rounded value, not the one given: after 49.6 it is 50.
    double value() const override { return control() ? control()->value() : 0; }
    void setValue(double) override;
    void setRange(double minimum, double maximum) override;

protected:
    PAProgressWindow* makeWindow(QWidget& parent) override;
};
