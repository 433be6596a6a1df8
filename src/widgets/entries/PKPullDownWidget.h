#pragma once

#include "widgets/grids/PKListColors.h"
#include "widgets/PKNativeWidgets.h"
#include "widgets/PKWidgetBase.h"

// One of several values, each shown by its label. The first item added is selected.
class PKPullDownWidget : public PKWidgetBase, public PKListColors {
public:
    explicit PKPullDownWidget(PKCustomWidget* parent);

    PKNativePullDownWidget* nativeWidget() const { return peerAs<PKNativePullDownWidget>(); }
    std::string text() const override; // the selected value
    void setText(std::string_view value) override; // raises "changed" when it is another item's
    void removeAllItems();
    void addItem(std::string_view value, std::string_view label);
    bool selectValue(std::string_view); // false when no item has it
    bool selectFirstItem();
    int itemCount() const;
    void refresh() override;
};
