/*
 * Connects the token field of the widget layer to a Qt line edit. What is read through control()
 * comes out empty while there is no window.
 */
#pragma once

#include "platform/controls/entries/PATokenFieldWindow.h"

class PANativeTokenFieldWidget : public PANativePeer<PKNativeTokenFieldWidget, PATokenFieldWindow> {
public:
    // Text that is still being typed is missing here until commitPending() makes a token of it.
    PKTagSet tokens() const override { return control() ? control()->tokens() : PKTagSet(); }
    void setTokens(const PKTagSet&) override;
    void setCompletions(const PKTagSet&) override;
    void setFont(const PKFont*) override;
    void setTokenColor(const PKColor&) override;
    void setBackgroundColor(const PKColor&) override;
    void setEnabled(bool) override; // a disabled field can still be read and copied
    PKSize contentSize() const override;
    void commitPending() override;
    // Blanks alone count as pending, too, though committing them only empties the line.
    bool hasPendingEdit() const override { return control() && !control()->text().isEmpty(); }

protected:
    PATokenFieldWindow* makeWindow(QWidget& parent) override
    {
        return new PATokenFieldWindow(*this, &parent);
    }
    HeightRule heightRule() const override { return HeightRule::AtLeastStandard; }
};
