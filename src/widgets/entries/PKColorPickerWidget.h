/*
 * Wraps the platform's colour picker; the colour is read from the native widget at each call, and
 * is a default PKColor without one.
 */
#pragma once

#include "widgets/PKNativeWidgets.h"
#include "widgets/PKWidgetBase.h"

class PKColorPickerWidget : public PKWidgetBase {
public:
    explicit PKColorPickerWidget(PKCustomWidget* parent)
        : PKWidgetBase("PANativeColorPickerWidget", parent)
    {
    }
    PKNativeColorPickerWidget* nativeWidget() const { return peerAs<PKNativeColorPickerWidget>(); }
    PKColor color() const { return nativeWidget() ? nativeWidget()->color() : PKColor(); }
};
