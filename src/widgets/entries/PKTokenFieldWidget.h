#pragma once

#include "widgets/entries/PKEntryWidget.h"

// A set of tags.
class PKTokenFieldWidget : public PKEntryWidget {
public:
    explicit PKTokenFieldWidget(PKCustomWidget* parent);

    PKNativeTokenFieldWidget* nativeWidget() const { return peerAs<PKNativeTokenFieldWidget>(); }
    PKTagSet tokens() const;
    std::string text() const override; // the tokens with tabs between them
    PKSize contentSize() const;
    void refresh() override;
};
