/*
 * Declares a one-line field and its password variant, which differ only in the peer class named to
 * the protected constructor; text and colours take the same path through the peer for both.
 */
#pragma once

#include "widgets/entries/PKEntryWidget.h"

// One line of text.
class PKTextFieldWidget : public PKEntryWidget {
public:
    explicit PKTextFieldWidget(PKCustomWidget* parent);

    PKNativeTextFieldWidget* nativeWidget() const { return peerAs<PKNativeTextFieldWidget>(); }
    std::string text() const override;
    void setText(std::string_view) override; // raises "changed" when it is another text
    void refresh() override;

protected:
    PKTextFieldWidget(std::string_view peerClass, PKCustomWidget* parent);
};

// A password.
class PKSecureTextWidget : public PKTextFieldWidget {
public:
    explicit PKSecureTextWidget(PKCustomWidget* parent)
        : PKTextFieldWidget("PANativeSecureTextWidget", parent)
    {
    }
};
