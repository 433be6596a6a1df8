/*
 * Forwards a range and the theme to a native slider peer, and leaves both out when there is no
 * peer.
 */
#pragma once

#include "widgets/PKNativeWidgets.h"
#include "widgets/PKWidgetBase.h"

// Its value is read and set through the peer.
class PKSliderWidget : public PKWidgetBase {
public:
    explicit PKSliderWidget(PKCustomWidget* parent)
        : PKWidgetBase("PANativeSliderWidget", parent)
    {
    }
    PKNativeSliderWidget* nativeWidget() const { return peerAs<PKNativeSliderWidget>(); }
    void setRange(double minimum, double maximum)
    {
        if (nativeWidget())
            nativeWidget()->setRange(minimum, maximum);
    }
    // The base class refreshes first, and the peer then takes the theme.
    void refresh() override
    {
        PKWidgetBase::refresh();
        if (nativeWidget())
            nativeWidget()->applyTheme();
    }
};
