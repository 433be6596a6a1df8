#pragma once

#include "widgets/entries/PKEntryWidget.h"
#include "widgets/grids/PKListColors.h"

// A text that is typed or taken from a list.
class PKComboWidget : public PKEntryWidget, public PKListColors {
public:
    explicit PKComboWidget(PKCustomWidget* parent);

    PKNativeComboWidget* nativeWidget() const { return peerAs<PKNativeComboWidget>(); }
    std::string text() const override;
    void setText(std::string_view) override; // raises "changed" and "completed" when it is another text
    std::string placeholderText() const;
    void refresh() override;
};
