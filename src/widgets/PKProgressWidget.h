#pragma once

#include "widgets/PKCustomWidget.h"
#include "widgets/PKNativeWidgets.h"

class PKProgressWidget : public PKCustomWidget {
public:
    explicit PKProgressWidget(PKCustomWidget* parent)
        : PKCustomWidget("PANativeProgressWidget", parent)
    {
    }
    PKNativeProgressWidget* nativeWidget() const { return peerAs<PKNativeProgressWidget>(); }
};
