#pragma once

#include "widgets/PKNativeWidgets.h"
#include "widgets/PKWidgetBase.h"

// The picture of a person, fetched in the background.
class PKImageWidget : public PKWidgetBase {
public:
    explicit PKImageWidget(PKCustomWidget* parent)
        : PKWidgetBase("PANativeImageWidget", parent)
    {
    }
    PKNativeImageWidget* nativeWidget() const { return peerAs<PKNativeImageWidget>(); }
};
