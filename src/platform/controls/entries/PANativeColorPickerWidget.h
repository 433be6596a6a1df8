/*
 * Declares the colour field and its peer. The window keeps the only copy of the colour, which the
 * peer reads and writes there.
 */
#pragma once

#include "platform/controls/PANativePeer.h"

#include <QAbstractButton>

class PAColorWindow : public QAbstractButton {
public:
    using QAbstractButton::QAbstractButton;
    PKColor color { 1, 1, 1, 1 };

protected:
    void paintEvent(QPaintEvent*) override;
};

// Shows a colour; a click opens the dialog to choose another one.
class PANativeColorPickerWidget : public PANativePeer<PKNativeColorPickerWidget, PAColorWindow> {
public:
    // Without a window the answer is transparent black, unlike the opaque white with which a new
    // window begins.
    PKColor color() const override { return control() ? control()->color : PKColor(0, 0, 0, 0); }
    void setColor(const PKColor&) override;

protected:
    PAColorWindow* makeWindow(QWidget& parent) override;
    HeightRule heightRule() const override { return HeightRule::Standard; }

private:
    void openDialog();
};
