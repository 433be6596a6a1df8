/*
 * Declares the slider peer, whose range and value are kept in the Qt slider alone.
 */
#pragma once

#include "platform/controls/PANativePeer.h"

#include <QSlider>

// Whole numbers only.
class PANativeSliderWidget : public PANativePeer<PKNativeSliderWidget, QSlider> {
public:
    void setRange(double minimum, double maximum) override;
    void setValue(double) override;
    // Gives the rounded value: 3 after setValue(2.6), if the range allows it.
    double value() const override { return control() ? control()->value() : 0; }

protected:
    QSlider* makeWindow(QWidget& parent) override;
    HeightRule heightRule() const override { return HeightRule::Standard; }
};
